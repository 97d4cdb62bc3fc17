// The recorded changes that the last regeneration of a master made in its family's document. Applied again they save
// the next one most of its steps: a slave starts from its master's shape. The holder takes them off the type for a run.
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
    // Leaves the master without any; what a run that is not incremental would outdate is dropped.
    ReplayItemsHolder(FamilySymbol* master, bool incremental);
    ~ReplayItemsHolder();

    UndoItemList* getItems() const { return m_items.get(); }  // null when there are none
    void startRecording();
    // Applies the changes to the content document, and adds the id pairs that go with them to the map.
    void replay(ADocument* contentDoc, kvo::Map<ElementId, ElementId>* big2Small);
    const kvo::Map<ElementId, ElementId>& getIdMap() const { return m_idMap; }
    void swapIdMap(kvo::Map<ElementId, ElementId>* big2Small) { m_idMap.swap(*big2Small); }
    void storeOnSymbol(FamilySymbol* master);

private:
    Owner<UndoItemList> m_items;
    kvo::Set<ElementId> m_neededIds;         // elements of the project that the changes name; empty: not known
    kvo::Map<ElementId, ElementId> m_idMap;  // from the project to the content document
};
