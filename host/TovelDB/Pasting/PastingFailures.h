// Failures posted by copying and pasting.
#pragma once

#include "TovelDB/Transactions/FailureDefinition.h"

struct PastingFailures {
    static constexpr FailureDefinitionId CopiesWithoutHost{"88A663CE-6E12-4D65-A0C5-EAF11026FEE3"};
};
