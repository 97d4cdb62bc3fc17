// Beams that lie on walls and on other beams.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class FamilyInstance;

// The wall or beam among the given elements on which a straight beam lies; -1 when there is none.
ElementId findCarrier(const FamilyInstance& member, const kvo::Set<ElementId>& ids);
