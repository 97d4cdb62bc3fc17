// The kinds of changes that are recorded; see UndoItemList.h.
#pragma once

#include "TovelDB/Transactions/UndoItemList.h"

class ADocument;

std::unique_ptr<UndoItem> makeElementChangedItem(ADocument* doc, const Element& element, long lastSaved);
// An added element (`removed` is null) or a removed one.
std::unique_ptr<UndoItem> makeElementPresenceItem(ADocument* doc, ElementId id, Owner<Element> removed);
std::unique_ptr<UndoItem> makeElementReplacedItem(ADocument* doc, ElementId id, Owner<Element> previous);
std::unique_ptr<UndoItem> makeAppInfoItem(ADocument* doc, int infoType);
std::unique_ptr<UndoItem> makeWarningsItem(ADocument* doc);
std::unique_ptr<UndoItem> makeOwnerFamilyItem(ADocument* doc);
std::unique_ptr<UndoItem> makeContentDocumentItem(ADocument* contentDoc, UndoItemList::Items items);

// Applies recorded changes backwards or forwards.
void exchangeBackwards(UndoItemList::Items& items, ADocument* doc);
void exchangeForwards(UndoItemList::Items& items, ADocument* doc);
