// Updates the joins of a driving curve after a neighbour was replaced by other elements.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class Element;

// At one end of an element, the end of a new element has replaced that of an old one.
struct Substitution {
    ElementId elementId;
    int end;
    ElementId oldId;
    int oldEnd;
    ElementId newId;
    int newEnd;
};

// Joins the element to whichever of the new elements ends nearest to it. `substitutions` may be null; otherwise it
// receives the joins that were replaced.
Err updateCurveDriverForSubstitution(ADocument* doc, Element* element, ElementId oldId, const Arr<ElementId>& newIds,
                                     const void* data = nullptr, Arr<Substitution>* substitutions = nullptr);
