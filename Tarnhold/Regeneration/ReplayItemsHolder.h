// Holds the changes that the last regeneration of a master made in its family's document. Replaying them saves most of
// the steps of the next regeneration, for instance when a slave starts from its master's shape. During a run, the
// holder takes them from the type.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class FamilySymbol;
class UndoItemList;

class ReplayItemsHolder {
    A_RECORD(ReplayItemsHolder)
public:
    ReplayItemsHolder();
    // Removes the changes from the master. If the run isn't incremental, they are discarded because they would be
    // outdated.
    ReplayItemsHolder(FamilySymbol* master, bool incremental);
    ~ReplayItemsHolder();

    UndoItemList* getItems() const { return m_items.get(); }  // null if there are none
    void startRecording();
    // Applies the changes to the content document and adds the corresponding id pairs to `big2Small`.
    void replay(ADocument* contentDoc, kvo::Map<ElementId, ElementId>* big2Small);
    const kvo::Map<ElementId, ElementId>& getIdMap() const { return m_idMap; }
    void swapIdMap(kvo::Map<ElementId, ElementId>* big2Small) { m_idMap.swap(*big2Small); }
    void storeOnSymbol(FamilySymbol* master);

private:
    Owner<UndoItemList> m_items;
    kvo::Set<ElementId> m_neededIds;         // project elements that the changes refer to; empty: unknown
    kvo::Map<ElementId, ElementId> m_idMap;  // project ids to those of the content document
};
