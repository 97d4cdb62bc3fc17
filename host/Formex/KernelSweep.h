// Sweeps that require the solid kernel.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class CurveLoop;
class GeomGenerator;
class Geometry;
class Plane;

// The first ids of a sweep are reserved for its ends, even if it is a ring without ends.
void reserveEndIds(GeomGenerator* generator);

// Sweeps profile loops perpendicular to the start of a path without corners, along any kind of curve. Faces are named
// as in createSweptSolid. On failure, the target is unchanged.
Err sweepByKernel(Geometry* target, const CurveLoop& path, const Plane& start, const OwnerArr<CurveLoop>& profile);
