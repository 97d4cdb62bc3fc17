// Dimensions that will not hold a family together.
#pragma once

#include "Checks/FamilyDimensionData.h"

// Finds dimensions that are neither labelled nor locked.
class FamilyDimensionLockRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;
};

// Finds dimensions between references that may not go along when the family changes.
class FamilyDimensionReferencesRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;
};

FamilyDimensionLockRule& getFamilyDimensionLockRule();
FamilyDimensionReferencesRule& getFamilyDimensionReferencesRule();
