// Where the sides of two members that end at the same point intersect.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class Element;
class GCurve;

// The members should not share a mitred face; each is cut off square.
inline constexpr Err Err_SquareCutWanted = static_cast<Err>(2);

// The two corners of the mitre, in the plane of both members.
Err getMiterCorners(const Element* member, int end, const Element* other, int otherEnd, XYZ (&corners)[2]);

// Of the curves that run along a member, the outermost ones at an end: left and right of the centre curve, seen from
// the tip of the normal. Null if there is none on that side.
Err getOutermostCurves(const OwnerArr<GCurve>& curves, const GCurve* center, int end, const XYZ& normal,
                       const GCurve** left, const GCurve** right);
