// None of it is stored: a request that travels to another process goes without.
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
// The document in which the changes were made, and the elements that they name there.
ADocument* readRecording(const UndoItemList& items, kvo::Set<ElementId>* ids) {
    ADocument* doc = nullptr;
    for (const auto& item : items) {
        const UndoElement* record = item->getUndoElement();
        if (!record)
            continue;
        if (!doc)
            doc = record->getDocument();
        if (const Element* element = record->getElement())
            collectElementIds(*element, ids);
    }
    return doc;
}
}  // namespace

ReplayItemsHolder::ReplayItemsHolder() = default;
ReplayItemsHolder::~ReplayItemsHolder() = default;

ReplayItemsHolder::ReplayItemsHolder(FamilySymbol* master, bool incremental) {
    if (incremental)
        master->swapReplayItems(&m_items, &m_idMap);
    master->clearReplayItems();
}

void ReplayItemsHolder::startRecording() { m_items = Owner<UndoItemList>(new UndoItemList); }

void ReplayItemsHolder::replay(ADocument* contentDoc, kvo::Map<ElementId, ElementId>* big2Small) {
    if (!m_items || m_items->isEmpty())
        return;
    m_items->repoint(CoreElementUtils::getNeutralDocumentPointer_(), contentDoc);
    big2Small->insert(m_idMap.begin(), m_idMap.end());
}

// Between regenerations the changes belong to no document: the content document may go and come back.
void ReplayItemsHolder::storeOnSymbol(FamilySymbol* master) {
    const FamilyBase* family = master->getSymbolFamilyBase();
    if (!A_ASSERT(family))
        return;
    const FamilyDocument* familyDoc = family->getFamilyDocument();
    kvo::Set<ElementId> needed;
    if (m_items && !m_items->isEmpty() && familyDoc) {
        kvo::Set<ElementId> smallIds;
        if (ADocument* contentDoc = readRecording(*m_items, &smallIds)) {
            m_items->repoint(contentDoc, CoreElementUtils::getNeutralDocumentPointer_());
            for (ElementId id : smallIds)
                if (const auto big = familyDoc->getSmall2BigMap().find(id); big != familyDoc->getSmall2BigMap().end())
                    needed.insert(big->second);
        } else {
            A_WARN("Failed to find the Transient Small Doc ptr.");
            m_items.reset();
        }
    }
    master->clearReplayItems();
    master->swapReplayItems(&m_items, &m_idMap);
    master->setReplayIds(needed);
}
