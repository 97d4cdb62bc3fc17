// Nothing here is stored, so requests sent to another process don't include it.
#define A_SOURCE "Elem\\ReplayItemsHolder"
#include "Regeneration/ReplayItemsHolder.h"

#include "Family/Family.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Copying/CoreElementUtils.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Transactions/UndoItemList.h"
#include "Types/FamilySymbol.h"

A_RECORD_DEF(ReplayItemsHolder)
A_FIELDS(ReplayItemsHolder, 1)

namespace {
// The document in which the changes were made.
ADocument* findDocument(const UndoItemList& items) {
    // The first item with a document decides, so this relies on all changes having been made in
    // the same one.
    for (const auto& item : items)
        if (const UndoElement* record = item->getUndoElement(); record && record->getDocument())
            return record->getDocument();
    return nullptr;
}

// Collects the ids that the changed elements mention and translates them to project ids. Ids
// without a counterpart are dropped: if the elements name 5 and 9 and the map only has 5 -> 70,
// the result is {70}.
kvo::Set<ElementId> findNeededIds(const UndoItemList& items, const kvo::Map<ElementId, ElementId>& small2Big) {
    kvo::Set<ElementId> named, needed;
    for (const auto& item : items)
        if (const UndoElement* record = item->getUndoElement(); record && record->getElement())
            collectElementIds(*record->getElement(), &named);
    for (ElementId small : named)
        if (const ElementId* big = kvo::find(small2Big, small))
            needed.insert(*big);
    return needed;
}
}  // namespace

ReplayItemsHolder::ReplayItemsHolder() = default;
ReplayItemsHolder::~ReplayItemsHolder() = default;

ReplayItemsHolder::ReplayItemsHolder(FamilySymbol* master, bool incremental) {
    if (incremental) {
        // Taken before the clearing below. The holder is still empty here, so the swap leaves
        // nothing behind on the type.
        m_neededIds = master->getReplayIds();
        master->swapReplayItems(&m_items, &m_idMap);
    }
    master->clearReplayItems();
}

void ReplayItemsHolder::startRecording() {
    m_items = Owner<UndoItemList>(new UndoItemList);
    // The old ids belong to the old changes. Empty makes storeOnSymbol() compute them again.
    m_neededIds.clear();
}

void ReplayItemsHolder::replay(ADocument* contentDoc, kvo::Map<ElementId, ElementId>* big2Small) {
    if (!m_items || m_items->isEmpty())
        return;
    // Reverses the detaching done in storeOnSymbol(), so that the changes refer to the document
    // that is open now.
    m_items->repoint(CoreElementUtils::getNeutralDocumentPointer_(), contentDoc);
    big2Small->insert(m_idMap.begin(), m_idMap.end());
}

// Detaches the changes from their document, because the content document may be closed and reopened between
// regenerations.
void ReplayItemsHolder::storeOnSymbol(FamilySymbol* master) {
    const FamilyBase* family = master->getSymbolFamilyBase();
    if (!A_ASSERT(family))
        return;
    const FamilyDocument* familyDoc = family->getFamilyDocument();
    if (m_items && !m_items->isEmpty() && familyDoc) {
        if (ADocument* contentDoc = findDocument(*m_items)) {
            m_items->repoint(contentDoc, CoreElementUtils::getNeutralDocumentPointer_());
            // Ids that came from the master along with its changes are still valid and are kept.
            if (m_neededIds.empty())
                m_neededIds = findNeededIds(*m_items, familyDoc->getSmall2BigMap());
        } else {
            A_WARN("Failed to find the Transient Small Doc ptr.");
            // Changes that can't be detached must not outlive this run, so only the ids are
            // stored.
            m_items.reset();
        }
    }
    // Clear first, so that the swap hands over the new changes and brings back nothing outdated.
    master->clearReplayItems();
    master->swapReplayItems(&m_items, &m_idMap);
    master->setReplayIds(m_neededIds);
}
