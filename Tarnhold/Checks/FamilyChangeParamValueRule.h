// Tries the family out: changes the numbers of each type and looks whether it can still be made. Nothing of it stays.
#pragma once

#include "Checks/FamilyValidationRulesMgr.h"

class FamilyChangeParamValueRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;

    // Only what each instance has for itself is changed.
    bool isSkipTypeParameter() const { return m_bSkipTypeParameter; }
    void setSkipTypeParameter(bool skip) { m_bSkipTypeParameter = skip; }
    // Lengths and other measures grow by this factor.
    double getParamValueRatio() const { return m_dParamValueRatio; }
    void setParamValueRatio(double ratio) { m_dParamValueRatio = ratio; }

private:
    struct Change;

    Arr<int> getRowsToTry() const;
    Arr<Change> getChanges(int row, const kvo::Set<ElementId>& unused) const;
    bool survives(int row, const Arr<Change>& changes) const;
    bool checkFamilyTypeOneByOne();
    bool checkFamilyParamsOneByOne();
    void handleWarning(const AString& message, const Arr<AString>& items, int row, const Arr<AString>* journalLines);

    bool m_bSkipTypeParameter = false;
    double m_dParamValueRatio = 1.1;
};

FamilyChangeParamValueRule& getFamilyChangeParamValueRule();
