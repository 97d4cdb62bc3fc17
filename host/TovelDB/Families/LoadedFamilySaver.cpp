/*
 * Produces a separate document for a loaded family and can make it the family's content document.
 * exec either copies the existing content document or collects the family's elements into a new
 * one, and both ways fill m_idMap. attachToBigDoc relies on that map when the family has no record
 * yet, so exec has to succeed first. The GUID is fixed in the constructor and serves as the key in
 * the content table.
 */
#include "TovelDB/Families/LoadedFamilySaver.h"

#include "TovelDB/Copying/CopyRelatedContentDocs.h"
#include "TovelDB/DLLAccess_FamilySaveUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyDocument.h"

LoadedFamilySaver::LoadedFamilySaver(ADocument* doc, ElementId familyId)
    : m_doc(doc), m_familyId(familyId), m_guid(GUIDvalue::createNew()) {
    const auto* family = doc->getElementAs<FamilyBase>(familyId);
    if (const FamilyDocument* record = family ? family->getFamilyDocument() : nullptr)
        m_guid = record->getGUID();  // so that references to the old document lead to the new one
}

Err LoadedFamilySaver::exec(ProjectRef&, bool fullDocument, Owner<ADocument>* familyDoc, bool* hasProblems) {
    if (hasProblems)
        *hasProblems = false;
    auto* family = m_doc->getElementAs<FamilyBase>(m_familyId);
    // The save utility is checked here because both ways of saving use its instance without a
    // further test.
    if (!family || family->isInPlace() || family->isAdHoc() || !DLLAccess_FamilySaveUtil::getInstance())
        return Err_Failure;
    Owner<ADocument> target;
    // The result stays in `target` until it is known to be good, so after a failure the caller's
    // `familyDoc` is unchanged.
    const Err result =
        family->getFamilyDocument() ? copyContentDocument(family, &target) : collectContents(fullDocument, &target);
    if (hasProblems)
        *hasProblems = result != Err_Success;
    if (result == Err_Success)
        *familyDoc = std::move(target);
    return result;
}

Err LoadedFamilySaver::copyContentDocument(FamilyBase* family, Owner<ADocument>* target) {
    const FamilyDocument& record = *family->getFamilyDocument();
    const ADocument* contentDoc = m_doc->getContentTable()->getDocument(record.getGUID());
    if (!contentDoc)
        return Err_Failure;
    *target = ContentTable::copyDoc(contentDoc);
    // The map has to be in place before copyFamilyIntoDocument, which takes it to match the
    // document's ids with those in the copy.
    m_idMap = ForeignElemRefMapUtil::toIdMap(record.getBig2SmallMap());
    copyNestedDocuments(target->get());
    return DLLAccess_FamilySaveUtil::getInstance()->copyFamilyIntoDocument(m_doc, family, target->get(), m_idMap);
}

Err LoadedFamilySaver::collectContents(bool fullDocument, Owner<ADocument>* target) {
    *target = Owner<ADocument>(new ADocument);
    (*target)->setFamilyOwned(true);
    (*target)->setMainDocument(m_doc->getMainDocument());  // needed to find the documents of nested families
    // The main document is set only for the duration of this call and is cleared again whether or
    // not the save succeeds.
    const Err result = DLLAccess_FamilySaveUtil::getInstance()->saveFamilyToNewDoc(
        m_doc, target->get(), m_familyId, previewViewId, onlyTypeId, &m_idMap, fullDocument);
    (*target)->setMainDocument(nullptr);
    if (result == Err_Success)
        copyNestedDocuments(target->get());
    return result;
}

void LoadedFamilySaver::copyNestedDocuments(ADocument* target) const {
    if (!isSeparating)
        CopyRelatedContentDocs(target, m_doc, true).exec();
}

Err LoadedFamilySaver::attachToBigDoc(Owner<ADocument>& familyDoc) {
    auto* family = m_doc->getElementAs<FamilyBase>(m_familyId);
    if (!family || !familyDoc)
        return Err_Failure;
    if (const Err result = CopyRelatedContentDocs(m_doc, familyDoc.get(), false).exec())
        return result;
    // m_guid is the key of the present content document if the family has a record, so the old
    // entry is removed before the new one is added. Nested documents are copied earlier, so if
    // that fails, this entry is still untouched.
    m_doc->getContentTable()->remove(m_guid);
    m_doc->getContentTable()->add(m_guid, std::move(familyDoc));
    // An existing record already has this GUID and keeps its own id map; only a family without one
    // gets a record, built from the ids that exec collected.
    if (!family->getFamilyDocument()) {
        Owner<FamilyDocument> record(new FamilyDocument(m_guid));
        record->setBig2SmallMap(m_doc, ForeignElemRefMapUtil::fromIdMap(m_idMap));
        family->acquireFamilyDocument(std::move(record));
    }
    return Err_Success;
}

// The result is an empty ProjectRef if `family` is null or the save fails.
ProjectRef LoadedFamilySaver::createStandaloneDoc(FamilyBase* family, bool fullDocument, bool, bool* hasProblems) {
    ProjectRef scratch, project;
    Owner<ADocument> familyDoc;
    if (family && LoadedFamilySaver(family->getDocument(), family->getId())
                          .exec(scratch, fullDocument, &familyDoc, hasProblems) == Err_Success)
        project.acceptToOwn(std::move(familyDoc));
    return project;
}
