#include "TovelDB/CopyRelatedContentDocs.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/ContentTable.h"
#include "TovelDB/Element.h"
#include "TovelDB/ElementIdRemap.h"
#include "TovelDB/ElementTable.h"
#include "TovelDB/FamilyBase.h"
#include "TovelDB/FamilyDocument.h"

namespace {

// Families in the document that name one of the old GUIDs follow to the new one.
void repoint(ADocument& doc, const kvo::Map<GUIDvalue, GUIDvalue>& newGuids) {
    for (ElementId id : doc.getElementTable().getIds(FamilyBase::s_GetARunTimeClass())) {
        auto* family = doc.getElementAs<FamilyBase>(id);
        const FamilyDocument* record = family->getFamilyDocument();
        auto found = record ? newGuids.find(record->getGUID()) : newGuids.end();
        if (found != newGuids.end())
            family->getFamilyDocumentFW()->setGUID(found->second);
    }
}

}  // namespace

CopyRelatedContentDocs::CopyRelatedContentDocs(ADocument* destination, ADocument* source, bool)
    : m_destination(destination), m_source(source) {}

// Copies first, then registration: a document that cannot be read stops the work before anything has changed.
Err CopyRelatedContentDocs::exec() {
    ContentTable& from = *m_source->getContentTable();
    ContentTable& to = *m_destination->getContentTable();
    if (&from == &to)
        return Err_Success;
    std::vector<std::pair<GUIDvalue, Owner<ADocument>>> copies;
    kvo::Map<GUIDvalue, GUIDvalue> newGuids;
    for (const GUIDvalue& guid : from.getGUIDs()) {
        const ADocument* doc = from.getDocument(guid);
        if (!doc)
            return Err_Failure;
        copies.emplace_back(guid, ContentTable::copyDoc(doc, true, true));
        if (to.contains(guid))
            newGuids.emplace(guid, GUIDvalue::createNew());
    }
    for (auto& [guid, copy] : copies) {
        repoint(*copy, newGuids);
        if (coreMap)
            for (ElementId id : copy->getAllElementIds())
                remapElementIds(copy->getElement(id), *coreMap);
        auto renamed = newGuids.find(guid);
        const GUIDvalue& target = renamed == newGuids.end() ? guid : renamed->second;
        to.add(target, std::move(copy));
        if (guids)
            guids->append(target);
    }
    repoint(*m_source, newGuids);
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
