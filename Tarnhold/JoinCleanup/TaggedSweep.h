// Sweeps solids for join clean-up. Their faces can be identified by the tags of the curves they were created from.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class CurveLoop;
class Geometry;
class Surface;

// Numbers the curves, then calls createSweptSolid. Profile curves are numbered from 0; each sweep into the same target
// uses the next three numbers for its path. `counter` counts these sweeps from 0.
Err createSweptSolidWithTaggedCurves(Geometry* target, CurveLoop* path, int pathCurve, double rawParam,
                                     OwnerArr<CurveLoop>* profiles, int* counter, const Surface* startTrim = nullptr,
                                     const Surface* endTrim = nullptr);
