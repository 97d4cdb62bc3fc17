// Elements repeated by groups and rows may be placed on a carrier that isn't repeated with them, such as lamps on a
// ceiling. Each twin then belongs on the carrier at its own position. Because twins are recreated from their originals,
// they would return to the original's carrier. These functions preserve a twin's own face, or detach the twin and find
// another carrier where it is.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;
class FindNewHostArgs;
class Trf;

using TwinIds = kvo::Map<ElementId, ElementId>;  // by original

// The host of the element, which may be a former state of it; -1 for elements without a host.
ElementId findHost(const ADocument& doc, const Element* element);

// Adds the hosts and faces that twins have of their own, by twin, unless their originals have got other ones. `former`
// contains the originals as they were when their twins matched.
void findOwnCarriers(const ADocument& doc, const TwinIds& twins, const kvo::Map<ElementId, const Element*>& former,
                     TwinIds* hosts, TwinIds* faces);

// Keeps only faces that still carry their twins after these have moved, and adds the originals' faces where those do.
void filterFacesAfterMove(const ADocument& doc, const TwinIds& twins, const Trf& way, TwinIds* faces);

// Moves the twins to free planes, like pasted copies. Returns these planes, which must move with the twins.
kvo::Set<ElementId> detachFromFaces(ADocument* doc, const TwinIds& twins, const kvo::Set<ElementId>& staying);

// Call this after the twins have moved. Puts them at the same height above their own faces as their originals above
// theirs.
Err returnToFaces(ADocument* doc, const TwinIds& twins, const Trf& way, const TwinIds& ownFaces);

// Finds a carrier at the new position of an element that has moved. Faces and floors can only be found after everything
// has been regenerated there: `waits` is set if the function must be called again then.
Err findCarrierAlongPath(Element* element, FindNewHostArgs* args, const Trf& way, bool isRegenerated, bool* waits);
