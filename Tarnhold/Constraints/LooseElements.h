// Places the nested parts, independent lines and flip arrows of a family.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class FamilyBase;

// Call this when planes, outlines and the types of parts are up to date. Returns false if everything was in place.
// Elements that only hold each other follow the ones that were dragged. Dragged outlines that nothing can follow
// return, and are removed from `dragged`.
bool placeLooseElements(const FamilyBase& family, kvo::Set<ElementId>* dragged);
