#include "TovelDB/Copying/CopyRelatedContentDocs.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Copying/ElementIdRemap.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"

#include <algorithm>

namespace {

std::vector<FamilyBase*> findFamiliesWithDocument(const ADocument& doc) {
    std::vector<FamilyBase*> families;
    for (ElementId id : doc.getElementTable().getIds(FamilyBase::s_GetARunTimeClass()))
        if (auto* family = doc.getElementAs<FamilyBase>(id); family->getFamilyDocument())
            families.push_back(family);
    return families;
}

// The content documents of the document's families, with those of the families in them.
void collectRelated(const ADocument& doc, const ContentTable* except, ContentTable& table, std::vector<GUIDvalue>* guids) {
    for (const FamilyBase* family : findFamiliesWithDocument(doc)) {
        const GUIDvalue& guid = family->getFamilyDocument()->getGUID();
        if (!table.contains(guid) || (except && except->contains(guid)) || std::ranges::count(*guids, guid))
            continue;
        guids->push_back(guid);
        if (const ADocument* contentDoc = table.getDocument(guid))
            collectRelated(*contentDoc, except, table, guids);
    }
}

// Families in the document that name one of the old GUIDs follow to the new one.
void repoint(const ADocument& doc, const kvo::Map<GUIDvalue, GUIDvalue>& newGuids) {
    for (FamilyBase* family : findFamiliesWithDocument(doc))
        if (const GUIDvalue* newGuid = kvo::find(newGuids, family->getFamilyDocument()->getGUID()))
            family->getFamilyDocumentFW()->setGUID(*newGuid);
}

}  // namespace

CopyRelatedContentDocs::CopyRelatedContentDocs(ADocument* destination, ADocument* source, bool areFamiliesCopied)
    : m_destination(destination), m_source(source), m_areFamiliesCopied(areFamiliesCopied) {}

// Copies first, then registration: what fails on the way leaves the destination as it was. A document that cannot be read
// stays behind; its family is as damaged in the destination as it is here.
Err CopyRelatedContentDocs::exec() {
    ContentTable& from = *m_source->getContentTable();
    ContentTable& to = *m_destination->getContentTable();
    if (&from == &to)
        return Err_Success;
    std::vector<GUIDvalue> related;
    if (m_areFamiliesCopied)
        collectRelated(*m_destination, &to, from, &related);
    else
        collectRelated(*m_source, nullptr, from, &related);

    // The source takes part in the renaming: it is copied next, and stays whole for its own sake.
    kvo::Map<GUIDvalue, GUIDvalue> newGuids;
    for (const GUIDvalue& guid : related)
        if (to.contains(guid))
            newGuids.emplace(guid, GUIDvalue::createNew());
    if (!newGuids.empty()) {
        repoint(*m_source, newGuids);
        for (GUIDvalue& guid : related) {
            if (const ADocument* doc = from.getDocument(guid))
                repoint(*doc, newGuids);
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
        if (coreMap && !coreMap->empty())
            for (ElementId id : copy->getAllElementIds())
                remapElementIds(copy->getElement(id), *coreMap);
        to.add(guid, std::move(copy));
        if (guids)
            guids->append(guid);
    }
    return Err_Success;
}

void CopyRelatedContentDocs::captureLoadedDoc(ADocument* host, Owner<ADocument>& familyDoc, SeenFamData* seen,
                                              const kvo::Map<ElementId, ElementId>& coreMap, const GUIDvalue& guid, bool) {
    ContentTable& table = *host->getContentTable();
    seen->guid = guid.isValid() && !table.contains(guid) ? guid : GUIDvalue::createNew();
    seen->idMap.clear();
    for (ElementId id : familyDoc->getAllElementIds()) {
        if (!coreMap.empty())
            remapElementIds(familyDoc->getElement(id), coreMap);
        seen->idMap.emplace(id, id);
    }
    table.add(seen->guid, std::move(familyDoc));
}

void CopyRelatedContentDocs::applySeenFamDataToLoadedFamily(FamilyBase* family, const SeenFamData& seen) {
    if (FamilyDocument* record = family->getFamilyDocumentFW())
        record->setGUID(seen.guid);
    else
        family->acquireFamilyDocument(new FamilyDocument(seen.guid));
}
