/*
 * Keeps a map from GUID to content document, opens each document on its first request and makes
 * changes to the map undoable. Adding, removing and renaming go through exchange, which puts one
 * entry in the place of another and hands back the old one; the undo item for adding and removing
 * repeats that swap, so undo and redo are the same operation. An entry with index 0 stands for
 * "nothing under this GUID". A document is owned either by the map or by the undo item that holds
 * its entry, and moves between them with each swap.
 */
#include "TovelDB/Document/ContentTable.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/DocumentFileState.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/DrivenTransaction.h"

#define A_SOURCE "TovelDB\\ContentTable"

namespace {

// An added or removed content document. The item owns the document while it isn't in the table.
class ContentTableItem : public UndoItem {
public:
    ContentTableItem(ContentTable* table, const GUIDvalue& guid, ContentTable::Entry entry)
        : m_table(table), m_guid(guid), m_entry(std::move(entry)) {}
    // After the call the item holds what the table had before, so calling it again reverses the
    // effect. For an added document the item starts with an empty entry; undo moves the document
    // from the table into the item, and redo moves it back.
    void exchange(ADocument*) override { m_entry = m_table->exchange(m_guid, std::move(m_entry)); }
    void repoint(ADocument*, ADocument*) override {}

private:
    ContentTable* m_table;
    GUIDvalue m_guid;
    ContentTable::Entry m_entry;
};

class ContentDocRenamedItem : public UndoItem {
public:
    ContentDocRenamedItem(ContentTable* table, const GUIDvalue& now, const GUIDvalue& before)
        : m_table(table), m_now(now), m_before(before) {}
    void exchange(ADocument*) override {
        m_table->rename(m_now, m_before);  // isn't recorded during undo
        // Makes the item its own inverse. After a rename from A to B it holds now = B and before =
        // A; undo renames B to A, and the swapped values then let redo rename A to B.
        std::swap(m_now, m_before);
    }
    void repoint(ADocument*, ADocument*) override {}

private:
    ContentTable* m_table;
    GUIDvalue m_now;
    GUIDvalue m_before;
};

}  // namespace

ContentTable::ContentTable(ADocument* topLevelDoc) : m_topLevelDoc(topLevelDoc) {}
ContentTable::~ContentTable() = default;

std::vector<GUIDvalue> ContentTable::getGUIDs() const {
    std::vector<GUIDvalue> guids;
    for (const auto& [guid, entry] : m_entries)
        guids.push_back(guid);
    return guids;
}

ADocument* ContentTable::findOpenDocument(const GUIDvalue& guid) const {
    auto found = m_entries.find(guid);
    return found == m_entries.end() ? nullptr : found->second.document.get();
}

ADocument* ContentTable::getDocument(const GUIDvalue& guid) {
    auto found = m_entries.find(guid);
    if (found == m_entries.end() || found->second.isDamaged)
        return nullptr;
    Entry& entry = found->second;
    if (!entry.document) {
        AString message;
        try {
            entry.document = DocumentFile::openContentDocument(m_topLevelDoc, guid, entry.index, &message);
            // A null result without an exception marks the entry as damaged, so later calls return
            // null at once and don't warn again. An exception skips this line and leaves the entry
            // as it was.
            entry.isDamaged = !entry.document;
        } catch (const std::exception& error) {
            message = error.what();  // possibly a lock or low memory, so the next request tries again
        }
        if (!entry.document)
            A_WARN(AString("A family's own document can't be read: ") + message);
    }
    return entry.document.get();
}

void ContentTable::add(const GUIDvalue& guid, Owner<ADocument> document) {
    if (!A_ASSERT(document && !contains(guid)))
        return;
    document->setGUID(guid);
    document->setMainDocument(m_topLevelDoc);
    // The number is one above the highest so far, so a removed document's number isn't given to
    // another one. The inner exchange runs first and returns an empty entry, which is what undo
    // has to put back.
    recordExchange(guid, exchange(guid, Entry{++m_lastIndex, std::move(document)}));
}

// Reads the document first: if the file is then saved without it, undo needs it in memory.
void ContentTable::remove(const GUIDvalue& guid) {
    if (!contains(guid))
        return;
    m_topLevelDoc->getTransactions().takeDriven(getDocument(guid));  // its open transaction would never end
    // Index 0 makes exchange erase the entry without inserting another. The old entry, with its
    // number and document, goes to the undo item.
    recordExchange(guid, exchange(guid, Entry{0, nullptr}));
}

void ContentTable::rename(const GUIDvalue& guid, const GUIDvalue& newGuid) {
    if (!contains(guid) || !A_ASSERT(!contains(newGuid)))
        return;
    // The entry is taken out and put back whole, so it keeps its number and its damaged mark under
    // the new GUID.
    Entry entry = exchange(guid, Entry{0, nullptr});
    // An open document stores its GUID itself, and the exchange below marks it to be written. One
    // that hasn't been read has no file state to mark, so the top-level document is marked
    // instead.
    if (entry.document)
        entry.document->setGUID(newGuid);
    else
        m_topLevelDoc->getFileState()->mustWriteAll = true;
    exchange(newGuid, std::move(entry));
    // Atoms noted under the old GUID move along, because getTouchedAtoms will be asked with the
    // new one. Nothing happens if none were noted.
    if (auto touched = m_touchedAtoms.extract(guid)) {
        touched.key() = newGuid;
        m_touchedAtoms.insert(std::move(touched));
    }
    DocTransactions& transactions = m_topLevelDoc->getTransactions();
    if (transactions.isRecording())
        transactions.record(std::make_unique<ContentDocRenamedItem>(this, newGuid, guid));
}

void ContentTable::recordExchange(const GUIDvalue& guid, Entry previous) {
    DocTransactions& transactions = m_topLevelDoc->getTransactions();
    // When nothing is being recorded, the previous entry ends here together with any document it
    // still owns.
    if (transactions.isRecording())
        transactions.record(std::make_unique<ContentTableItem>(this, guid, std::move(previous)));
}

ContentTable::Entry ContentTable::exchange(const GUIDvalue& guid, Entry entry) {
    Entry previous{0, nullptr};
    auto found = m_entries.find(guid);
    if (found != m_entries.end()) {
        previous = std::move(found->second);
        m_entries.erase(found);
    }
    if (entry.index > 0) {
        // A document that enters the table has to be written in full: it may be new or have a new
        // GUID, or undo may bring it back after a save that left it out.
        if (entry.document)
            entry.document->getFileState()->mustWriteAll = true;
        m_entries.emplace(guid, std::move(entry));
    }
    return previous;
}

void ContentTable::noteTouchedAtoms(const GUIDvalue& guid, const kvo::Set<Atom>& atoms) {
    // Adds to the atoms noted earlier; they pile up until clearTouchedAtoms.
    m_touchedAtoms[guid].insert(atoms.begin(), atoms.end());
}

const kvo::Set<Atom>& ContentTable::getTouchedAtoms(const GUIDvalue& guid) const {
    // A shared empty set allows returning a reference for an unknown GUID without adding an entry
    // to the map.
    static const kvo::Set<Atom> kNone;
    auto found = m_touchedAtoms.find(guid);
    return found == m_touchedAtoms.end() ? kNone : found->second;
}

void ContentTable::setStored(const std::map<GUIDvalue, int>& indices) {
    for (const auto& [guid, index] : indices) {
        m_entries.emplace(guid, Entry{index, nullptr});
        // Keeps new numbers above the stored ones: after reading 2 and 7, the next added document
        // gets 8.
        m_lastIndex = std::max(m_lastIndex, index);
    }
}

Owner<ADocument> ContentTable::copyDoc(const ADocument* doc, bool withHistory, bool withWarnings) {
    Owner<ADocument> copy(new ADocument);
    const ADocument::LoadingScope loading(copy.get());
    copy->setTitle(doc->getTitle());
    ElementTable& elements = copy->getElementTable();
    for (ElementId id : doc->getAllElementIds()) {
        const Element* element = doc->getElement(id);
        if (element->isTransient())
            continue;
        elements.insert(id, copyObject(element));
        copy->getRegenDependencyIndex().markChanged(id);  // the copy may need different steps in its new role
    }
    // The highest copied id can be lower than the source's next id, because transient and deleted
    // elements are missing. If the source continues at 120 and the last copied element is 90, the
    // copy also continues at 120 or above.
    elements.setNextIdAtLeast(doc->getElementTable().getNextId().getInt());
    for (const auto& [type, info] : doc->getAppInfos()->getAll())
        copy->getAppInfos()->add(copyObject(info.get()));
    // Copies the episodes, but not which element changed in which of them. The first change in the
    // copy starts an episode of its own.
    if (withHistory)
        copy->getHistory()->restore(doc->getHistory()->getEpisodes());
    if (withWarnings)
        copy->getDocWarnings()->setWarnings(doc->getDocWarnings()->getWarnings());
    copy->setFamilyOwned(doc->isFamilyOwned());
    copy->setOwnerFamilyId(doc->getOwnerFamilyId(), doc->getEditedGroupId());
    return copy;
}
