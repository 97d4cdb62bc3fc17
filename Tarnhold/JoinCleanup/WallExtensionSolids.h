// The space behind walls, as solids that a concrete member ending at them must not fill.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

class FamilyInstance;
class Geometry;
class VWall;

// Adds a flat face through the end of the member. `direction` points into the member.
Err addEndFace(const FamilyInstance* member, int end, const XYZ& direction, Geometry* target);

// Err_NotApplicable if the end is past the end of the wall. `hasOtherPart`: another wall continues this one, and the
// solid ends with it.
Err sweepWallExtensionSolid(const FamilyInstance* member, int end, const VWall* wall, int wallEnd, double setback,
                            Geometry* target, int* tagCounter, bool hasOtherPart);
// For one or two walls. If the member is parallel to them, this is only a flat face. `setback` is how far they extend
// past the end.
Err buildWallExtensionSolids(const FamilyInstance* member, int end, const VWall* first, int firstEnd,
                             const VWall* second, int secondEnd, Geometry* target, double* setback, int* tagCounter);
