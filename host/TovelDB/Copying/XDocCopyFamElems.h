// Copies elements into another document, mostly as contents of a family there.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;

struct XDocCopyFamElems {
    // Ids that the map holds already are passed over. The copies get consecutive ids, without gaps, in the order of their
    // originals; each pair is entered in the map. All copies belong to the given family; without one they belong to the
    // copies of their own families. Nothing is told to the family manager. All or nothing.
    //
    // With the flag, whatever the elements need or name comes along, such as the members of a family. Ids of the last set
    // never come along so. References to elements of that set, and to what is neither copied nor mapped, are dropped.
    static Err go(const ADocument* source, const kvo::Set<ElementId>& ids, ElementId familyId,
                  kvo::Map<ElementId, ElementId>* map, ADocument* destination, bool withParents,
                  const kvo::Set<ElementId>* leftBehind);
};
