// The space behind a member, as a solid that another concrete member running into it must not fill.
#pragma once

#include "Ostrel/Err.h"

class FamilyInstance;
class Geometry;

struct FarSideOptions {
    bool isCappedAtEnd = false;  // ends perpendicular to the joined member in plan, at the point where both end
    // If the far side is flat, add only that face. Not for targets that are combined with other solids.
    bool mayBeFace = false;
};

// Err_NotApplicable if the end is past the end of the other member.
Err buildFarSideSolid(const FamilyInstance* joined, int joinedEnd, const FamilyInstance* member, int end,
                      double setback, Geometry* target, int* tagCounter,
                      const FarSideOptions& options = FarSideOptions());
