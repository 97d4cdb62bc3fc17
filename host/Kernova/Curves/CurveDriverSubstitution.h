// Joins of a driving curve when an element is replaced by others.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class Element;
class SubstitutionNode;

// The substitutions that were made go to the list, which may be null. Not built yet: the joins stay as they are.
Err updateCurveDriverForSubstitution(ADocument* doc, Element* element, ElementId oldId, const Arr<ElementId>& newIds,
                                     const void* data, Arr<ElementId>* substituted);
