// What stands on the faces of others, such as lamps and signs on walls, and the lamp on a desk that stands on a slab.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <vector>

class ADocument;
class Element;

// Without what is among the given elements itself. Groups and rows see to what is theirs.
std::vector<Element*> findWhatStandsOn(ADocument* doc, const kvo::Set<ElementId>& carriers);

// What lies in planes on walls, ceilings or components that the open transactions have deleted, and on which. It has
// stayed where it was.
kvo::Map<ElementId, ElementId> findWhatLostItsCarrier(const ADocument& doc);
