// The parameter values that an element keeps itself, handed on to another element.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class Element;

// For each kind of value that the source has, the destination has the source's values afterwards, and no others. Values
// that are elements are translated; an id that the map lacks stays.
void copyParamValueSets(Element* destination, const Element* source, const kvo::Map<ElementId, ElementId>& small2Big);
