// Rules that find dimensions which can't keep a family's geometry under control.
#pragma once

#include "Checks/FamilyDimensionData.h"

// Finds dimensions that are neither labelled nor locked.
class FamilyDimensionLockRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;
};

// Finds dimensions between references that may not follow changes of the family.
class FamilyDimensionReferencesRule : public FamilyValidationRuleBase {
public:
    bool execute() override;
    AString getName() const override;
    AString getDescription() const override;
};

FamilyDimensionLockRule& getFamilyDimensionLockRule();
FamilyDimensionReferencesRule& getFamilyDimensionReferencesRule();
