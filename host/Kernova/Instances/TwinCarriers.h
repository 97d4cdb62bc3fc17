// What hangs on something that is not repeated with it, such as a lamp on a ceiling, hangs in each place on that which
// is there. Groups and rows make twins like their originals, which would come back to the carriers of these: they keep
// the face that is their own, or leave that of the original and look for another where they are.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;
class FindNewHostArgs;
class Trf;

using TwinIds = kvo::Map<ElementId, ElementId>;  // by original

// In which it stands, also when it is asked as it was before; -1 for others.
ElementId findHost(const ADocument& doc, const Element* element);

// Work planes on such carriers, by twin, where the original has kept its own carrier. `former` has the originals as
// they were when their twins were like them.
TwinIds findOwnFaces(const ADocument& doc, const TwinIds& twins, const kvo::Map<ElementId, const Element*>& former);

// Keeps only those that carry their twins also after these have gone their way, and adds the faces of originals that
// do.
void keepFacesOnWay(const ADocument& doc, const TwinIds& twins, const Trf& way, TwinIds* faces);

// Like pasted copies they lie on free planes afterwards. These are returned, and have to go along.
kvo::Set<ElementId> leaveFaces(ADocument* doc, const TwinIds& twins, const kvo::Set<ElementId>& staying);

bool liesInFreePlane(const Element& element);  // until it has found another face

// When the twins have gone their way: as high above their faces as the originals are above theirs.
Err returnToFaces(ADocument* doc, const TwinIds& twins, const Trf& way, const TwinIds& ownFaces);

// What is there now, for one that has gone its way. Faces and floors are looked for when everything has been
// regenerated in its place: `waits` tells whether to ask again then.
Err findCarrierOnWay(Element* element, FindNewHostArgs* args, const Trf& way, bool isRegenerated, bool* waits);
// The same for all components among twins. Originals and own hosts are by twin: a twin with such a host stays in it.
Err findCarriersOfTwins(ADocument* doc, const TwinIds& originals, const TwinIds& ownHosts, const Trf& way,
                        bool isRegenerated, bool* waits);
