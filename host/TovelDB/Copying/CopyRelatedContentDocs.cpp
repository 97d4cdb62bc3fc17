/*
 * Brings the content documents that families refer to from one content table into another. It
 * gathers their GUIDs recursively, gives new GUIDs to those already taken in the destination,
 * copies the documents and then registers the copies. Where families were copied, it ends by
 * giving each family that shares a document with another its own. A second path, for a single
 * loaded family document, registers it with captureLoadedDoc and then points the family at it with
 * applySeenFamDataToLoadedFamily; SeenFamData carries the GUID between the two calls.
 */
#include "TovelDB/Copying/CopyRelatedContentDocs.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Copying/CopiedFamilies.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"

#include <algorithm>

namespace {

// The content documents of the document's families, including nested ones.
void collectRelated(const ADocument& doc, const ContentTable* except, ContentTable& table,
                    std::vector<GUIDvalue>* guids) {
    for (const FamilyBase* family : findFamiliesWithContentDoc(doc)) {
        const GUIDvalue& guid = family->getFamilyDocument()->getGUID();
        // A document in the excepted table isn't descended into either. A GUID already listed is
        // skipped, and since each is listed before the recursion, families that share a document
        // or refer back to an outer one can't make it loop.
        if (!table.contains(guid) || (except && except->contains(guid)) || std::ranges::count(*guids, guid))
            continue;
        guids->push_back(guid);
        if (const ADocument* contentDoc = table.getDocument(guid))
            collectRelated(*contentDoc, except, table, guids);
    }
}

// A family that was copied twice, or copied there and back, still refers to its original's document. The first family
// keeps it.
void separateFamilies(const ADocument& doc, ContentTable& from, Arr<GUIDvalue>* guids) {
    kvo::Set<GUIDvalue> taken;
    for (FamilyBase* family : findFamiliesWithContentDoc(doc)) {
        // The insertion fails for a GUID seen before. For example, if families 10 and 20 both
        // refer to the same document, 10 keeps it and 20 gets a copy under a new GUID, together
        // with the documents nested in it.
        if (taken.insert(family->getFamilyDocument()->getGUID()).second)
            continue;
        for (const auto& [before, now] : copyContentDocOfFamily(family, from))
            if (guids && doc.getContentTable()->contains(now))
                guids->append(now);
    }
}

}  // namespace

CopyRelatedContentDocs::CopyRelatedContentDocs(ADocument* destination, ADocument* source, bool areFamiliesCopied)
    : m_destination(destination), m_source(source), m_areFamiliesCopied(areFamiliesCopied) {}

// Copies everything before registering it, so that a failure leaves the destination unchanged. Unreadable documents are
// skipped; their families are as damaged in the destination as in the source.
Err CopyRelatedContentDocs::exec() {
    ContentTable& from = *m_source->getContentTable();
    ContentTable& to = *m_destination->getContentTable();
    // Both documents use the same table, so nothing has to be moved and no GUID can clash between
    // them. Only copied families may need documents of their own.
    if (&from == &to) {
        if (m_areFamiliesCopied)
            separateFamilies(*m_destination, from, guids);
        return Err_Success;
    }
    std::vector<GUIDvalue> related;
    // Documents that the destination already holds are left out here, so no GUID in the list can
    // be taken and the renaming below has nothing to do. It matters in the other case, where every
    // document of the source is listed.
    if (m_areFamiliesCopied)
        collectRelated(*m_destination, &to, from, &related);
    else
        collectRelated(*m_source, nullptr, from, &related);

    // The source is renamed too: it is copied next, and its references must stay valid.
    ContentDocNames newGuids;
    for (const GUIDvalue& guid : related)
        if (to.contains(guid))
            newGuids.emplace(guid, GUIDvalue::createNew());
    if (!newGuids.empty()) {
        followRenamedContentDocs(*m_source, newGuids);
        // Each document is fetched under its old GUID before the table entry is renamed. The list
        // is then updated as well, because the copying below looks documents up by it.
        for (GUIDvalue& guid : related) {
            if (const ADocument* doc = from.getDocument(guid))
                followRenamedContentDocs(*doc, newGuids);
            if (const GUIDvalue* newGuid = kvo::find(newGuids, guid)) {
                from.rename(guid, *newGuid);
                guid = *newGuid;
            }
        }
    }
    std::vector<std::pair<GUIDvalue, Owner<ADocument>>> copies;
    for (const GUIDvalue& guid : related)
        if (const ADocument* doc = from.getDocument(guid))
            copies.emplace_back(guid, ContentTable::copyDoc(doc, true, true));
    for (auto& [guid, copy] : copies) {
        // The copy is remapped while it is still owned here, so the table receives it with its
        // final ids.
        if (coreMap && !coreMap->empty())
            for (ElementId id : copy->getAllElementIds())
                remapElementIds(copy->getElement(id), *coreMap);
        to.add(guid, std::move(copy));
        if (guids)
            guids->append(guid);
    }
    if (m_areFamiliesCopied)
        separateFamilies(*m_destination, from, guids);
    return Err_Success;
}

void CopyRelatedContentDocs::captureLoadedDoc(ADocument* host, Owner<ADocument>& familyDoc, SeenFamData* seen,
                                              const kvo::Map<ElementId, ElementId>& coreMap, const GUIDvalue& guid,
                                              bool) {
    ContentTable& table = *host->getContentTable();
    seen->guid = guid.isValid() && !table.contains(guid) ? guid : GUIDvalue::createNew();
    // Starts afresh, so that the same object can be used for several documents. The elements keep
    // their ids, so each one maps to itself.
    seen->idMap.clear();
    for (ElementId id : familyDoc->getAllElementIds()) {
        if (!coreMap.empty())
            remapElementIds(familyDoc->getElement(id), coreMap);
        seen->idMap.emplace(id, id);
    }
    // Hands the document over: the caller's owner must not be used to reach it afterwards.
    table.add(seen->guid, std::move(familyDoc));
}

void CopyRelatedContentDocs::applySeenFamDataToLoadedFamily(FamilyBase* family, const SeenFamData& seen) {
    // An existing record is changed in place, so that its other data stays. A family without one
    // receives a new record.
    if (FamilyDocument* record = family->getFamilyDocumentFW())
        record->setGUID(seen.guid);
    else
        family->acquireFamilyDocument(new FamilyDocument(seen.guid));
}
