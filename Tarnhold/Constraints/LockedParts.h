// Places the nested parts of a family that are locked to each other.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class FamilyBase;

// Moves and stretches all parts at once so that their locks are satisfied. Their types must be up to date. If only
// other parts hold them, they follow the ones that were dragged. Returns false if everything was in place.
bool placeLockedParts(const FamilyBase& family, const kvo::Set<ElementId>& dragged);
