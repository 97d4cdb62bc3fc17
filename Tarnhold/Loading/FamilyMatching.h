// Finds elements of a family document that already exist in another document, so that they aren't copied again.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class AString;
class Element;
class FamilyBase;

// Adds the counterparts of shared elements to `small2Big`; -1 for elements that have no meaning in another document.
// Settled elements are not needed there. All arguments except the first two may be null.
void computeHostEquivalentsOfFamilyElems(ADocument* host, const Arr<Element*>& elements, const AString* rebarShapeName,
                                         kvo::Map<ElementId, ElementId>* small2Big, kvo::Set<ElementId>* settled,
                                         const FamilyBase* family);
// Whether the element only serves to display a view on the screen or on paper. Each document creates its own.
bool isDrawingOfView(const Element& element);
