// Solids that are swept to clean up joins. Their faces are found again by the tags of the curves that made them.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class CurveLoop;
class Geometry;
class Surface;

// As createSweptSolid, after it has numbered the curves: those of the profiles from 0 on, those of the path three by
// three for each sweep into the same target. The counter counts these, from 0 on.
Err createSweptSolidWithTaggedCurves(Geometry* target, CurveLoop* path, int pathCurve, double rawParam,
                                     OwnerArr<CurveLoop>* profiles, int* counter, const Surface* startTrim = nullptr,
                                     const Surface* endTrim = nullptr);
