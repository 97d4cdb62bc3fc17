/*
 * Keeps a single mark in the document's temporary regeneration data, under an atom that belongs to
 * no particular element. The mark carries the stamp of its transaction and counts only while that
 * is still the current one, so a leftover mark has no effect in the next transaction.
 */
#include "TovelDB/Regeneration/OwnRegeneration.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"
#include "TovelDB/Transactions/DocTransactions.h"

namespace {

struct Entry : RegenTempDataEntry {
    explicit Entry(long stamp) : RegenTempDataEntry(true), transaction(stamp) {}
    long transaction;  // the entry may outlive it
};
const Atom kEntry(AtomType::Finish, ElementId());

}  // namespace

void OwnRegeneration::note(ADocument* doc) {
    if (doc->getTransactions().isOpen())
        doc->setRegenTempDataEntry(kEntry, new Entry(doc->getTransactions().getStamp(0)));
}

bool OwnRegeneration::isNoted(const ADocument& doc) {
    const auto* entry = static_cast<const Entry*>(doc.getRegenTempDataEntry(kEntry));
    return entry && entry->transaction == doc.getTransactions().getStamp(0);
}

void OwnRegeneration::forget(ADocument* doc) { doc->setRegenTempDataEntry(kEntry, nullptr); }
