// Making solids. Each operation adds to the target and names what it makes through the target's generator; on failure
// the target is as it was. Results: 0 done, 5 unfit input, 28 the operation failed, 29 an operand is no solid.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class CurveLoop;
class Face;
class Geometry;
struct XYZ;

// Closed loops in a plane, moved along its normal from the start to the end distance. The loops may hold others, which
// are holes. Faces: (201, 0) at the start, (201, 1) at the end, and (202, tag) along the curve with that tag.
Err extrudeLoops(Geometry* target, const OwnerArr<CurveLoop>& loops, const XYZ& normal, double start, double end);
