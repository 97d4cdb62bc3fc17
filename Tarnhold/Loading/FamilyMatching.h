// Elements of a family document that another document has as well: they do not arrive there a second time.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class AString;
class Element;
class FamilyBase;

// Enters the counterparts of shared elements in the map; -1 for what means nothing in another document. Settled
// elements have no place there. All but the first two arguments may be null.
void computeHostEquivalentsOfFamilyElems(ADocument* host, const Arr<Element*>& elements, const AString* rebarShapeName,
                                         kvo::Map<ElementId, ElementId>* small2Big, kvo::Set<ElementId>* settled,
                                         const FamilyBase* family);
// What shows a view on the screen or on paper. Each document makes its own.
bool isDrawingOfView(const Element& element);
