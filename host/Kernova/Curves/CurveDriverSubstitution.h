// Joins of a driving curve when an element is replaced by others.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class Element;

// At one end of an element, the end of another has come in the place of that of a third.
struct Substitution {
    ElementId elementId;
    int end;
    ElementId oldId;
    int oldEnd;
    ElementId newId;
    int newEnd;
};

// What the element was joined to, it is joined to that of the new ones whose end lies there. The list, which may be
// null, takes what was joined again.
Err updateCurveDriverForSubstitution(ADocument* doc, Element* element, ElementId oldId, const Arr<ElementId>& newIds,
                                     const void* data = nullptr, Arr<Substitution>* substitutions = nullptr);
