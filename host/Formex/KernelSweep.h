// Sweeps that only the solid kernel can make.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class CurveLoop;
class GeomGenerator;
class Geometry;
class Plane;

// The first ids of a sweep are those of its ends, also when it is a ring and has none.
void reserveEndIds(GeomGenerator* generator);

// Profile loops square on the start of a path that has no corners, along curves of any kind. Faces are named as those
// of createSweptSolid. Outputs nothing on failure.
Err sweepByKernel(Geometry* target, const CurveLoop& path, const Plane& start, const OwnerArr<CurveLoop>& profile);
