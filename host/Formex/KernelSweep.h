// Sweeps that only the solid kernel can make.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class CurveLoop;
class Geometry;
class Plane;

// Profile loops square on the start of a path that has no corners, along curves of any kind. Faces are named as those
// of createSweptSolid. Outputs nothing on failure.
Err sweepByKernel(Geometry* target, const CurveLoop& path, const Plane& start, const OwnerArr<CurveLoop>& profile);
