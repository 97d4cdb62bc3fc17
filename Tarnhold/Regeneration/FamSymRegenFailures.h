// Failures of a type's regeneration, in addition to those reported by its family.
#pragma once

#include "TovelDB/Transactions/FailureDefinition.h"

struct FamSymRegenFailures {
    static constexpr FailureDefinitionId CantBendGeometry{"A641B8CE-8A87-433C-BF93-201036A2CA97"};
    static constexpr FailureDefinitionId BadUnattachedVoids{"E02E2AF6-BA44-4452-A697-B67DC02199BA"};
    static constexpr FailureDefinitionId ProfileFamilyNoProfiles{"884B54DE-8779-446B-8806-0724AC4AE4C6"};
};
