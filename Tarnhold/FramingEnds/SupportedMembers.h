// Beams that rest on walls or on other beams.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class FamilyInstance;

// The first wall or beam among `ids` on which an end of the straight beam rests; -1 if there is none.
ElementId findCarrier(const FamilyInstance& member, const kvo::Set<ElementId>& ids);
