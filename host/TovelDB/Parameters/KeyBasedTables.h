// Tables that map keys to texts, such as keynotes. They are created on first use and stay empty, because this host
// doesn't read key files.
#pragma once

#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Document/UniqueElement.h"

class KeyBasedTreeEntryTable : public UniqueElement {
    A_CLASS(KeyBasedTreeEntryTable)
public:
    explicit KeyBasedTreeEntryTable(ADocument* doc) : UniqueElement(doc) {}
    // Reloads the entries from the table's file, if there is one.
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
    // Returns the existing table if there is one.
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
