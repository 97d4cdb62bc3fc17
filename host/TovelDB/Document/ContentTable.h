// The content documents of all families of one top-level document, at any depth: each loaded family keeps its own
// elements in a document of its own, found by GUID. They are in the file of the top-level document and are read when
// they are first asked for.
//
// What is in them changes only in a driven transaction, which FamilyDocument::startDrivenTransactionIfNeeded begins and
// which ends with the one of the project.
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
        int index;                  // its number within the file
        Owner<ADocument> document;  // null until it was asked for
        bool isDamaged = false;     // it could not be read; the file keeps it as it is
    };

    explicit ContentTable(ADocument* topLevelDoc) : m_topLevelDoc(topLevelDoc) {}
    ~ContentTable();

    bool contains(const GUIDvalue& guid) const { return m_entries.count(guid) != 0; }
    std::vector<GUIDvalue> getGUIDs() const;
    // Null when there is none, or when it is damaged.
    ADocument* getDocument(const GUIDvalue& guid);
    // Null also when nobody has asked for it yet.
    ADocument* findOpenDocument(const GUIDvalue& guid) const;

    // The GUID must be free. All of this is undone with the rest of the top-level document.
    void add(const GUIDvalue& guid, Owner<ADocument> document);
    void remove(const GUIDvalue& guid);
    void rename(const GUIDvalue& guid, const GUIDvalue& newGuid);

    // A copy of the whole document with the same ids, which belongs to nobody yet.
    static Owner<ADocument> copyDoc(const ADocument* doc, bool withHistory = true, bool withWarnings = false);

    // What was touched in a content document on behalf of the project, until the project has taken notice.
    void noteTouchedAtoms(const GUIDvalue& guid, const kvo::Set<Atom>& atoms);
    const kvo::Set<Atom>& getTouchedAtoms(const GUIDvalue& guid) const;
    void clearTouchedAtoms(const GUIDvalue& guid) { m_touchedAtoms.erase(guid); }

    // ---- For the file and for undo
    const std::map<GUIDvalue, Entry>& getEntries() const { return m_entries; }
    void setStored(const std::map<GUIDvalue, int>& indices);
    // Takes the entry out, or puts one back; returns the one that was there.
    Entry exchange(const GUIDvalue& guid, Entry entry);

private:
    void recordExchange(const GUIDvalue& guid, Entry previous);

    ADocument* m_topLevelDoc;
    std::map<GUIDvalue, Entry> m_entries;
    std::map<GUIDvalue, kvo::Set<Atom>> m_touchedAtoms;
    int m_lastIndex = 0;
};
