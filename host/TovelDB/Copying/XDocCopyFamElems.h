// Copies elements into another document, mostly as contents of a family there.
//
// Copy in one call what belongs together: joins and cuts between elements of two calls are not made. And choose whole
// things: a dimension with what it measures, an instance with its type, a family with its members. What could not live
// in its own document without something that stays behind is not copied either.
//
// Copied families still name the content documents of their originals: CopyRelatedContentDocs follows in the same
// transaction.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;

struct XDocCopyFamElems {
    // Ids that the map holds already are passed over. The copies get consecutive ids, without gaps, in the order of
    // their originals; each pair is entered in the map. All copies belong to the given family; without one they belong
    // to the copies of their own families. The family manager is not notified. All or nothing.
    //
    // With the flag, whatever the elements need or name comes along, such as the members of a family, except what the
    // last set holds. References to what is neither copied nor mapped are dropped, as if it had been deleted. Copies
    // that name something else than their originals do are regenerated.
    static Err go(const ADocument* source, const kvo::Set<ElementId>& ids, ElementId familyId,
                  kvo::Map<ElementId, ElementId>* map, ADocument* destination, bool withParents,
                  const kvo::Set<ElementId>* leftBehind);
};
