// An upright prism that fills the sharp corner of two members.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

class FamilyInstance;
class Geometry;

struct CornerMember {
    const FamilyInstance* inst;
    int end;
    XYZ direction;  // into the member
};

// How far along the first member, from its end, the outer edges of both cross in plan; 0 when they do not.
// Err_InvalidInput: one is no framing.
double getCornerIntersectionOffset(const CornerMember& a, const CornerMember& b, Err* err);
Err buildCornerPrismSolid(const CornerMember& a, const CornerMember& b, double setback, Geometry* target,
                          int* tagCounter);
