// Finds the floor or site that freely placed furniture is on.
#pragma once

#include "Ostrel/ElementId.h"

class FamilyInstance;
class RefIterTest;
class XYZ;

// Returns the nearest element of the same kind as `former`, within less than a storey of the point, or -1 if there is
// none. Prefers `former` if it is equally near.
ElementId findGroundAt(const FamilyInstance& instance, const XYZ& point, ElementId former, const RefIterTest& mayRefer);

// Moves furniture to the floor of another level. If there is no floor, it keeps its height above the level. Everything
// on it, such as a lamp, is assigned to the same storey.
void moveToStoreyLevel(FamilyInstance* instance, ElementId levelId);
// Only changes the storey, for callers that have already determined what the instance is placed on.
void changeStorey(FamilyInstance* instance, ElementId formerLevelId, ElementId levelId);
