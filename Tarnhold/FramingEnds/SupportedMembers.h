// Beams that rest on walls or on other beams.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <array>

class FamilyInstance;

// The walls or beams among `ids` on which the ends of a straight beam rest. An end that hangs in the air or on
// something else rises with the other one; -1 for an end on a column.
std::array<ElementId, 2> findCarriers(const FamilyInstance& member, const kvo::Set<ElementId>& ids);
