// The content documents of all loaded families of a top-level document, at any depth, by GUID. Each holds the elements
// of one family. They are stored in the file of the top-level document and read on first use.
//
// They can only be changed in a driven transaction, which FamilyDocument::startDrivenTransactionIfNeeded starts and
// which ends together with the project's.
#pragma once

#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/Atom.h"

#include <map>
#include <vector>

class ADocument;

class ContentTable {
public:
    struct Entry {
        int index;                  // the document's number in the file
        Owner<ADocument> document;  // null until first used
        bool isDamaged = false;     // unreadable; saving keeps its stored data unchanged
    };

    explicit ContentTable(ADocument* topLevelDoc);
    ~ContentTable();

    bool contains(const GUIDvalue& guid) const { return m_entries.count(guid) != 0; }
    std::vector<GUIDvalue> getGUIDs() const;
    // Null if it doesn't exist or is damaged.
    ADocument* getDocument(const GUIDvalue& guid);
    // Null if it hasn't been read yet.
    ADocument* findOpenDocument(const GUIDvalue& guid) const;

    // The GUID must be free. These changes are undone together with those of the top-level document.
    void add(const GUIDvalue& guid, Owner<ADocument> document);
    void remove(const GUIDvalue& guid);
    void rename(const GUIDvalue& guid, const GUIDvalue& newGuid);

    // A copy of the whole document with the same ids. It isn't in any table yet.
    static Owner<ADocument> copyDoc(const ADocument* doc, bool withHistory = true, bool withWarnings = false);

    // Atoms touched in a content document on behalf of the project, until they are cleared.
    void noteTouchedAtoms(const GUIDvalue& guid, const kvo::Set<Atom>& atoms);
    const kvo::Set<Atom>& getTouchedAtoms(const GUIDvalue& guid) const;
    void clearTouchedAtoms(const GUIDvalue& guid) { m_touchedAtoms.erase(guid); }

    // ---- For files and undo
    const std::map<GUIDvalue, Entry>& getEntries() const { return m_entries; }
    void setStored(const std::map<GUIDvalue, int>& indices);
    // Replaces the entry and returns the previous one.
    Entry exchange(const GUIDvalue& guid, Entry entry);

private:
    void recordExchange(const GUIDvalue& guid, Entry previous);

    ADocument* m_topLevelDoc;
    std::map<GUIDvalue, Entry> m_entries;
    std::map<GUIDvalue, kvo::Set<Atom>> m_touchedAtoms;
    int m_lastIndex = 0;
};
