// None of it is stored: a request that travels to another process goes without.
#include "Regeneration/ReplayItemsHolder.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Transactions/UndoItemList.h"
#include "Types/FamilySymbol.h"

A_RECORD_DEF(ReplayItemsHolder)
A_FIELDS(ReplayItemsHolder, 1)

ReplayItemsHolder::ReplayItemsHolder() = default;
ReplayItemsHolder::~ReplayItemsHolder() = default;

ReplayItemsHolder::ReplayItemsHolder(FamilySymbol* master, bool incremental) {
    if (incremental)
        master->swapReplayItems(&m_items, &m_idMap);
    master->clearReplayItems();
}

void ReplayItemsHolder::startRecording() { m_items = Owner<UndoItemList>(new UndoItemList); }

void ReplayItemsHolder::replay(ADocument*, kvo::Map<ElementId, ElementId>*) {
    notBuilt<void>("ReplayItemsHolder::replay");
}

void ReplayItemsHolder::storeOnSymbol(FamilySymbol*) { notBuilt<void>("ReplayItemsHolder::storeOnSymbol"); }
