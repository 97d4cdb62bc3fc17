// Copies elements into another document, as contents of a family there.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;

struct XDocCopyFamElems {
    // Ids that the map holds already are passed over. The copies get consecutive ids, without gaps, in the order of their
    // originals; each pair is entered in the map. References to elements that are neither copied nor mapped are dropped.
    // Nothing is told to the family manager. All or nothing.
    static Err go(const ADocument* source, const kvo::Set<ElementId>& ids, ElementId familyId,
                  kvo::Map<ElementId, ElementId>* map, ADocument* destination, bool flag,
                  const kvo::Set<ElementId>* skipped);
};
