/*
 * Turns a family of a project into a document of its own and can register that document with the
 * project. Call exec before attachToBigDoc on the same object: it fills the id map that the second
 * call stores in the family's record. createStandaloneDoc needs only the first step and wraps the
 * document in a ProjectRef.
 */
#include "TovelDB/LoadedFamilySaver.h"

#include "TovelDB/ADocument.h"
#include "TovelDB/ContentTable.h"
#include "TovelDB/DLLAccess_FamilySaveUtil.h"
#include "TovelDB/FamilyBase.h"
#include "TovelDB/FamilyDocument.h"

// The GUID is fixed here, so a second attach by the same saver finds it in the content table and
// fails.
LoadedFamilySaver::LoadedFamilySaver(ADocument* doc, ElementId familyId)
    : m_doc(doc), m_familyId(familyId), m_guid(GUIDvalue::createNew()) {}

Err LoadedFamilySaver::exec(ProjectRef&, bool fullDocument, Owner<ADocument>* familyDoc, bool* hasProblems) {
    if (hasProblems)
        *hasProblems = false;
    auto* family = m_doc->getElementAs<FamilyBase>(m_familyId);
    DLLAccess_FamilySaveUtil* module = DLLAccess_FamilySaveUtil::getInstance();
    if (!family || !module)
        return Err_Failure;
    Owner<ADocument> target;
    Err result;
    if (const FamilyDocument* record = family->getFamilyDocument()) {
        const ADocument* contentDoc = m_doc->getContentTable()->getDocument(record->getGUID());
        if (!contentDoc)
            return Err_Failure;
        // Works on a copy, so the document in the content table stays as it is.
        target = ContentTable::copyDoc(contentDoc);
        m_idMap = record->getBig2SmallMap();
        result = module->copyFamilyIntoDocument(m_doc, family, target.get(), m_idMap);
    } else {
        target = Owner<ADocument>(new ADocument);
        target->setFamilyOwned(true);
        result = module->saveFamilyToNewDoc(m_doc, target.get(), m_familyId, ElementId(), ElementId(), &m_idMap, fullDocument);
    }
    if (hasProblems)
        *hasProblems = result != Err_Success;
    // On failure the caller's pointer keeps its previous value and the unfinished document is
    // destroyed.
    if (result == Err_Success)
        *familyDoc = std::move(target);
    return result;
}

Err LoadedFamilySaver::attachToBigDoc(Owner<ADocument>& familyDoc) {
    auto* family = m_doc->getElementAs<FamilyBase>(m_familyId);
    if (!family || !familyDoc || m_doc->getContentTable()->contains(m_guid))
        return Err_Failure;
    m_doc->getContentTable()->add(m_guid, std::move(familyDoc));
    if (!family->getFamilyDocument()) {
        Owner<FamilyDocument> record(new FamilyDocument(m_guid));
        // A later exec starts from this map.
        record->setBig2SmallMap(m_doc, m_idMap);
        family->acquireFamilyDocument(std::move(record));
    }
    return Err_Success;
}

ProjectRef LoadedFamilySaver::createStandaloneDoc(FamilyBase* family, bool fullDocument, bool, bool* hasProblems) {
    ProjectRef scratch, project;
    Owner<ADocument> familyDoc;
    // A null family or a failed exec gives an empty ProjectRef.
    if (family && LoadedFamilySaver(family->getADocument(), family->getId())
                          .exec(scratch, fullDocument, &familyDoc, hasProblems) == Err_Success)
        project.acceptToOwn(std::move(familyDoc));
    return project;
}
