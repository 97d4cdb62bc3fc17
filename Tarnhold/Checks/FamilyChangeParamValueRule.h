// Tests the family by changing the numeric values of each type and regenerating it. All changes are rolled back.
#pragma once

#include "Checks/FamilyValidationRulesMgr.h"

class FamilyChangeParamValueRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;

    // Only changes instance parameters.
    bool isSkipTypeParameter() const { return m_bSkipTypeParameter; }
    void setSkipTypeParameter(bool skip) { m_bSkipTypeParameter = skip; }
    // Lengths and other measurements are multiplied by this factor.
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
