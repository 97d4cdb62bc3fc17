// Copies the parameter values stored in an element itself to another element.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class Element;

// For each kind of value that the source has, replaces all of the destination's values. Element ids are translated; ids
// missing in the map stay as they are.
void copyParamValueSets(Element* destination, const Element* source, const kvo::Map<ElementId, ElementId>& small2Big);
