// The room behind a member, as a solid: what another concrete member that runs into it must not fill.
#pragma once

#include "Ostrel/Err.h"

class FamilyInstance;
class Geometry;

struct FarSideOptions {
    bool isCappedAtEnd = false;  // ends square to the joined member, in plan, where both end
    // One flat face will do where the far side is one: it alone is added then. Not where other solids are to be
    // combined with it.
    bool mayBeFace = false;
};

// Err_NotApplicable: the end lies beyond the other member.
Err buildFarSideSolid(const FamilyInstance* joined, int joinedEnd, const FamilyInstance* member, int end,
                      double setback, Geometry* target, int* tagCounter,
                      const FarSideOptions& options = FarSideOptions());
