// Decides which elements of a family can be arrayed, copied and pasted.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;

bool isArrayableElement(const Element* element);  // in a family that is being edited
bool isTypeOrSketchElement(const Element* element);
bool isUncopyableElementType(const Element* element);  // copied only together with an element that needs it
bool isTrackingPreviewElements(const ADocument* doc);  // true if new elements are only for a preview
// True if a copied element belongs to a family nested in the old family, that nested family is copied too, and either
// the old or the new family is an in-place family.
bool elementBelongsToOldFamily(const ADocument* from, const ADocument* to, const Element* element,
                               const kvo::Closure1<ElementId, bool>& isFamilyCopied, ElementId oldFamilyId,
                               ElementId newFamilyId);
