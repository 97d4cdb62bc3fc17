// Solids between two outlines.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

class CurveLoop;
class Geometry;

// Connects the low outline with the high one by straight lines. Both are closed and perpendicular to the normal. If
// they have the same number of curves, these are paired with the least rotation. Otherwise, each corner is connected to
// the point in the same direction from the centre, which fails for outlines that wind about their centre. Histories of
// the faces: (SweepCap, 0) low, (SweepCap, 1) high, and (SweepSide, low key, high key) between two curves. For results
// and the target, see Solids.h.
Err loftLoops(Geometry* target, const CurveLoop& low, const CurveLoop& high, const XYZ& normal);

// The key of a curve is its tag. A closed curve counts as two halves; applying the function again converts the key of
// the second half back to the tag.
constexpr int getLoftKey(int tag, bool isSecondHalf) { return isSecondHalf ? -3 - tag : tag; }
