// Beams that lie on walls.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class FamilyInstance;

// The wall among the given elements on which a straight beam lies; -1 when there is none.
ElementId findWallBelow(const FamilyInstance& member, const kvo::Set<ElementId>& ids);
