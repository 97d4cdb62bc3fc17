// What the content of a family may be repeated, copied and pasted as.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;

bool isArrayableElement(const Element* element);  // in a family that is being edited
bool isTypeOrSketchElement(const Element* element);
bool isUncopyableElementType(const Element* element);  // it comes along with what needs it, or not at all
bool isTrackingPreviewElements(const ADocument* doc);  // what is made there is for a preview only
// Whether an element that is copied stands in a family within the old one, which comes along, and one of the two
// families that it goes between is drawn in place.
bool elementBelongsToOldFamily(const ADocument* from, const ADocument* to, const Element* element,
                               const kvo::Closure1<ElementId, bool>& comesAlong, ElementId oldFamilyId,
                               ElementId newFamilyId);
