// Tables of keys with their texts, such as keynotes. A document gets its tables when they are asked for; they are empty
// here, because no key file is read.
#pragma once

#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Document/UniqueElement.h"

class KeyBasedTreeEntryTable : public UniqueElement {
    A_CLASS(KeyBasedTreeEntryTable)
public:
    explicit KeyBasedTreeEntryTable(ADocument* doc) : UniqueElement(doc) {}
    // Takes the entries over from the table's file. Without a file it keeps what it has.
    virtual Err reload(void* /*results*/, ADocument* /*doc*/, int /*operation*/) { return Err_Success; }

protected:
    KeyBasedTreeEntryTable() = default;
};

class KeynoteTable : public KeyBasedTreeEntryTable {
    A_CLASS(KeynoteTable)
public:
    using KeyBasedTreeEntryTable::KeyBasedTreeEntryTable;
    int getUniqueElementKey() const override { return UniqueElementKind::Keynotes; }
    static KeynoteTable* find(const ADocument* doc);
    // The one that the document has, or a new one.
    static KeynoteTable* createBuiltInKeynoteTable(ADocument* doc);

protected:
    KeynoteTable() = default;
};

class AssemblyCodeTable : public KeyBasedTreeEntryTable {
    A_CLASS(AssemblyCodeTable)
public:
    using KeyBasedTreeEntryTable::KeyBasedTreeEntryTable;
    int getUniqueElementKey() const override { return UniqueElementKind::AssemblyCodes; }
    static AssemblyCodeTable* find(const ADocument* doc);
    static AssemblyCodeTable* create(ADocument* doc, bool = true);

protected:
    AssemblyCodeTable() = default;
};
