// Rules that find unused and unattached content in a family.
#pragma once

#include "Checks/FamilyValidationRulesMgr.h"

// Finds unused nested families and groups.
class FamilyUnplaceRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;

    // Skips families of categories that a family type parameter can choose from.
    bool isExcludeFamTypeParamCategories() const { return m_bExcludeFamTypeParamCategories; }
    void setExcludeFamTypeParamCategories(bool exclude) { m_bExcludeFamTypeParamCategories = exclude; }

private:
    void getCategoriesOfFamilyTypeParams(kvo::Set<ElementId>* categories) const;

    bool m_bExcludeFamTypeParamCategories = false;
};

// Finds unused user-defined parameters.
class FamilyUserDefinedParameterRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;
};

// Finds elements whose work plane isn't attached to anything.
class FamilyWorkPlaneRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;
};

// Finds problematic characters in the family's name.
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
