// Where the sides of two members cross that end at the same place.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class Element;
class GCurve;

// The members are not to share a slanting face: each is cut off square.
inline constexpr Err Err_SquareCutWanted = static_cast<Err>(2);

// The two corners of the joint, in the plane in which both members lie.
Err getMiterCorners(const Element* member, int end, const Element* other, int otherEnd, XYZ (&corners)[2]);

// Of the curves that run along a member, the outermost ones at an end, on either side of its middle one: to the left of
// it, seen from the tip of the normal, and to the right. Null where there is none.
Err getOutermostCurves(const OwnerArr<GCurve>& curves, const GCurve* center, int end, const XYZ& normal,
                       const GCurve** left, const GCurve** right);
