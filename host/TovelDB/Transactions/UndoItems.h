// The kinds of changes that a document records; see UndoItemList.h for what they have in common.
#pragma once

#include "TovelDB/Transactions/UndoItemList.h"

class ADocument;

std::unique_ptr<UndoItem> makeElementChangedItem(ADocument* doc, const Element& element, long lastSaved);
// An element that was put into the document (null: it is there now) or taken out.
std::unique_ptr<UndoItem> makeElementPresenceItem(ADocument* doc, ElementId id, Owner<Element> removed);
std::unique_ptr<UndoItem> makeElementReplacedItem(ADocument* doc, ElementId id, Owner<Element> previous);
std::unique_ptr<UndoItem> makeAppInfoItem(ADocument* doc, int infoType);
std::unique_ptr<UndoItem> makeWarningsItem(ADocument* doc);
std::unique_ptr<UndoItem> makeOwnerFamilyItem(ADocument* doc);
std::unique_ptr<UndoItem> makeContentDocumentItem(ADocument* contentDoc, UndoItemList::Items items);

// Runs recorded changes backwards or forwards.
void exchangeBackwards(UndoItemList::Items& items, ADocument* doc);
void exchangeForwards(UndoItemList::Items& items, ADocument* doc);
