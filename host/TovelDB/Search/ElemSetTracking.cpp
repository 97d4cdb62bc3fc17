/*
 * Maintains a set of the ids for which the derived class's isTracked() returns true. Document
 * notifications update it one id at a time, and the first query after loading rebuilds it
 * completely.
 */
#include "TovelDB/Search/ElemSetTracking.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"

A_CLASS_DEF(ElemSetTracking, AppInfo, A_ABSTRACT)
A_FIELDS(ElemSetTracking, 0)

const kvo::Set<ElementId>& ElemSetTracking::getElemIdSet() const {
    if (!m_isComplete)
        const_cast<ElemSetTracking*>(this)->makeConsistent(getADocument());
    return m_ids;
}

// Also serves replacements and undo: the id is erased if the element is gone or no longer
// qualifies, so the call is right whatever the set held before.
Err ElemSetTracking::onElementAddition(ElementId id, ADocument* doc) {
    const Element* element = doc->getElement(id);
    if (element && isTracked(element))
        m_ids.insert(id);
    else
        m_ids.erase(id);
    return Err_Success;
}

Err ElemSetTracking::onElementDeletion(const Arr<ElementId>& ids, ADocument*) {
    for (const ElementId id : ids)
        m_ids.erase(id);
    return Err_Success;
}

// Either set may be null. Both are handled alike because the current state of the document decides
// whether an id stays.
void ElemSetTracking::rebuildAppInfoAfterUndo(const kvo::Set<ElementId>* back, const kvo::Set<ElementId>* gone) {
    for (const kvo::Set<ElementId>* ids : {back, gone})
        for (const ElementId id : ids ? *ids : kvo::Set<ElementId>())
            onElementAddition(id, getADocument());
}

void ElemSetTracking::makeConsistent(ADocument* doc) {
    m_ids.clear();
    m_isComplete = true;
    for (const ElementId id : doc->getAllElementIds())
        onElementAddition(id, doc);
}
