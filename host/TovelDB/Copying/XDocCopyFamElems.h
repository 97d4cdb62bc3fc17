// Copies elements into another document, usually as contents of a family there.
//
// Copy related elements in one call: joins and cuts between elements of different calls are lost. Also include whatever
// an element needs: a dimension with what it measures, an instance with its type, a family with its members. Elements
// that couldn't exist in their own document without something left out are not copied.
//
// Copied families still refer to the content documents of their originals: run CopyRelatedContentDocs afterwards, in
// the same transaction.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;

struct XDocCopyFamElems {
    // Ids that are already in the map are skipped. The copies get consecutive ids in the order of their originals, and
    // each pair is added to the map. All copies join the given family, or, without one, the copies of their own
    // families. The family manager is not notified. All or nothing.
    //
    // `withParents` also copies everything that the elements need or refer to, such as the members of a family, except
    // the ids in `leftBehind`. References to elements that are neither copied nor mapped are dropped, as if these had
    // been deleted. Copies whose references differ from their originals' are regenerated.
    static Err go(const ADocument* source, const kvo::Set<ElementId>& ids, ElementId familyId,
                  kvo::Map<ElementId, ElementId>* map, ADocument* destination, bool withParents,
                  const kvo::Set<ElementId>* leftBehind);
};
