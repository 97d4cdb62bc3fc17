/*
 * Finds the keynote and assembly code tables of a document by their runtime class, and adds an
 * empty one when a table is requested for creation and none is there yet.
 */
#include "TovelDB/Parameters/KeyBasedTables.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemIter.h"

A_CLASS_DEF(KeyBasedTreeEntryTable, UniqueElement, A_ABSTRACT)
A_FIELDS(KeyBasedTreeEntryTable, 0)
A_CLASS_DEF(KeynoteTable, KeyBasedTreeEntryTable, A_CREATE)
A_FIELDS(KeynoteTable, 0)
A_CLASS_DEF(AssemblyCodeTable, KeyBasedTreeEntryTable, A_CREATE)
A_FIELDS(AssemblyCodeTable, 0)

namespace {

template <class Table>
Table* findTable(const ADocument* doc) {
    // Takes the first element of the class; null means that the document has none.
    ElemIter it(*doc, Table::s_GetARunTimeClass());
    return it.isDone() ? nullptr : static_cast<Table*>(it.getElement());
}

// Searches before creating, so repeated calls give the same table instead of adding a second one.
template <class Table>
Table* findOrMakeTable(ADocument* doc) {
    if (Table* table = findTable<Table>(doc))
        return table;
    auto* table = new Table(doc);
    doc->addElement(table);
    return table;
}

}  // namespace

KeynoteTable* KeynoteTable::find(const ADocument* doc) { return findTable<KeynoteTable>(doc); }
KeynoteTable* KeynoteTable::createBuiltInKeynoteTable(ADocument* doc) { return findOrMakeTable<KeynoteTable>(doc); }
AssemblyCodeTable* AssemblyCodeTable::find(const ADocument* doc) { return findTable<AssemblyCodeTable>(doc); }
AssemblyCodeTable* AssemblyCodeTable::create(ADocument* doc, bool) { return findOrMakeTable<AssemblyCodeTable>(doc); }
