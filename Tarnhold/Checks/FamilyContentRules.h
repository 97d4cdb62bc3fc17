// What a family holds without need, and what stands loose in it.
#pragma once

#include "Checks/FamilyValidationRulesMgr.h"

// Finds nested families and groups that nothing uses.
class FamilyUnplaceRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;

    // Leaves out families of a kind that instances of this family choose among.
    bool isExcludeFamTypeParamCategories() const { return m_bExcludeFamTypeParamCategories; }
    void setExcludeFamTypeParamCategories(bool exclude) { m_bExcludeFamTypeParamCategories = exclude; }

private:
    void getCategoriesOfFamilyTypeParams(kvo::Set<ElementId>* categories) const;

    bool m_bExcludeFamTypeParamCategories = false;
};

// Finds parameters that somebody made and nothing uses.
class FamilyUserDefinedParameterRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;
};

// Finds elements whose work plane hangs on nothing.
class FamilyWorkPlaneRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;
};

// Finds characters that cause trouble in the family's name.
class FamilyNameRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;
};

FamilyUnplaceRule& getFamilyUnplaceRule();
FamilyUserDefinedParameterRule& getFamilyUserDefinedParameterRule();
FamilyWorkPlaneRule& getFamilyWorkPlaneRule();
FamilyNameRule& getFamilyNameRule();
