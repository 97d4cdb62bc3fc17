// A vertical prism that fills the acute corner between two members.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

class FamilyInstance;
class Geometry;

struct CornerMember {
    const FamilyInstance* inst;
    int end;
    XYZ direction;  // pointing into the member
};

// The distance along the first member, from its end, to where the outer edges of both cross in plan; 0 if they don't
// cross. Err_InvalidInput if one of them isn't framing.
double getCornerIntersectionOffset(const CornerMember& a, const CornerMember& b, Err* err);
Err buildCornerPrismSolid(const CornerMember& a, const CornerMember& b, double setback, Geometry* target,
                          int* tagCounter);
