// Joins of a driving curve when an element is replaced by others.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class Element;

// What the element was joined to, it is joined to that of the new ones whose end lies there. The list, which may be
// null, takes the new ones that were joined.
Err updateCurveDriverForSubstitution(ADocument* doc, Element* element, ElementId oldId, const Arr<ElementId>& newIds,
                                     const void* data = nullptr, Arr<ElementId>* substituted = nullptr);
