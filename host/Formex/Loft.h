// Solids between two outlines.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

class CurveLoop;
class Geometry;

// Straight lines join the low outline to the high one; both are closed and lie square to the normal. With as many
// curves on both, each goes over into the one that turns least; else each corner meets the place that lies in the same
// direction from the middle, which fails on outlines that wind about theirs. Faces: (201, 0) low, (201, 1) high, and
// (202, low key, high key) between two curves. Results and the target are as with the operations of Solids.h.
Err loftLoops(Geometry* target, const CurveLoop& low, const CurveLoop& high, const XYZ& normal);

// The key of a curve is its tag. One that is closed by itself counts as two halves; asked again, this turns the key of
// the second one back.
constexpr int getLoftKey(int tag, bool isSecondHalf) { return isSecondHalf ? -3 - tag : tag; }
