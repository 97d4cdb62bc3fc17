// The failures posted by walls and floors.
#pragma once

#include "TovelDB/Transactions/FailureDefinition.h"

// The ids differ only in their last digit, so a new failure needs one that isn't used here yet.
struct WallixFailures {
    static constexpr FailureDefinitionId CannotMakeHost{"5C2E1B7A-90D4-4F1B-8B63-2D1C7E5A4F90"};
    static constexpr FailureDefinitionId HostHasLostParts{"5C2E1B7A-90D4-4F1B-8B63-2D1C7E5A4F91"};
    static constexpr FailureDefinitionId TypeWithoutLayers{"5C2E1B7A-90D4-4F1B-8B63-2D1C7E5A4F92"};
};
