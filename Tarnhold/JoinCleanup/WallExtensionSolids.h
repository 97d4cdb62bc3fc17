// The room behind walls, as solids: what a concrete member that ends on them must not fill.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

class FamilyInstance;
class Geometry;
class VWall;

// One flat face through the end of the member. The direction leads into it.
Err addEndFace(const FamilyInstance* member, int end, const XYZ& direction, Geometry* target);

// Err_NotApplicable: the end lies beyond the wall. `hasOtherPart`: the wall is continued by another one, and the solid
// ends with it.
Err sweepWallExtensionSolid(const FamilyInstance* member, int end, const VWall* wall, int wallEnd, double setback,
                            Geometry* target, int* tagCounter, bool hasOtherPart);
// Of one or two walls; only a flat face where the member runs along them. Also tells how far they reach past the end.
Err buildWallExtensionSolids(const FamilyInstance* member, int end, const VWall* first, int firstEnd,
                             const VWall* second, int secondEnd, Geometry* target, double* setback, int* tagCounter);
