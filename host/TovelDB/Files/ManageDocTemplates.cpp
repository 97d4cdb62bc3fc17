/*
 * Opens or creates documents and brings families into a target document. The two ways of loading a
 * family, from a file and from a document that is already open, meet in loadIntoDocument, which
 * lets the family module do the work and undoes it on failure. Loading by name searches the
 * folders kept in the one manager object and then loads the file it finds. Reasons for refusing a
 * file are posted on the target document; specialOpenDocumentFile has no such document and warns
 * instead.
 */
#include "TovelDB/Files/ManageDocTemplates.h"

#include "Ostrel/DbgWarn.h"
#include "Ostrel/FileUtil.h"
#include "Ostrel/ResourceId.h"
#include "TovelDB/DLLAccess_FamilySaveUtil.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Project/DocTemplateScope.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"

#include <algorithm>
#include <new>
#include <vector>

#define A_SOURCE "TovelDB\\ManageDocTemplates"

namespace {

// Families are named after their files.
AString nameOfFile(const AString& path) { return FileUtil::Split(path).name; }

// Finds a family that was already loaded.
ElementId findLoadedFamily(ADocument* doc, const AString& name) {
    const FamilyMgrBase* manager = getFamilyMgrBase(doc);
    const FamilyBase* family = manager ? manager->getLoadedFamilyBaseByName(doc, name) : nullptr;
    return family ? family->getId() : ElementId();
}

void post(ADocument* doc, const FailureDefinitionId& id, const AString& text) {
    Owner<FailureMessage> message(new FailureMessage(id));
    message->setMessageString(text);
    doc->getFailures()->post(std::move(message));
}

void refuse(ADocument* doc, const AString& reason) {
    // The transaction only carries the message. It is processed while the transaction is open, and
    // the rollback follows because nothing was loaded.
    Transaction transaction({A_SOURCE, __LINE__}, doc, "Load Family");
    post(doc, GeneralFailures::GenericError, reason);
    doc->getFailures()->process(nullptr);
    transaction.rollBack();
}

// If the module refuses the family, everything is rolled back, even within the caller's transaction.
Err loadIntoDocument(ADocument* doc, ADocument* familyDoc, const AString& name, const AString& path,
                     LoadFamAuxData* data, bool import, ElementId* familyId, const std::vector<AString>& leftOut = {}) {
    DLLAccess_FamilySaveUtil* module = DLLAccess_FamilySaveUtil::getInstance();
    // Without a target, a family document or the module, nothing is tried. `familyId` is written
    // only on success, so after a failure it holds what the caller put there.
    if (!doc || !familyDoc || !module)
        return Err_Failure;
    ElementId newFamilyId;
    const auto load = [&] {
        // Running out of memory becomes an ordinary refusal with a message; other exceptions pass
        // through.
        try {
            return module->loadFamilyIntoDocument(doc, familyDoc, &name, &path, &newFamilyId, data, import);
        } catch (const std::bad_alloc&) {
            post(doc, GeneralFailures::GenericError, AString::loadStr("String_TovelDB_NoMemoryToLoad"));
            return Err_Failure;
        }
    };
    Err result = Err_Success;
    if (doc->isLoading()) {  // loaded by an upgrade
        result = doc->getTransactions().tryOrRollBack(load);
    } else {
        Transaction transaction({A_SOURCE, __LINE__}, doc, "Load Family");
        result = load();
        if (result == Err_Success) {
            // Posted before the commit so that the warnings belong to this load. The commit can
            // still fail, and its result then replaces the module's success.
            for (const AString& text : leftOut)
                post(doc, GeneralFailures::DocumentWarning, text);
            result = transaction.commit();
        } else {
            doc->getFailures()->process(nullptr);  // tells the user the reason
            transaction.rollBack();
        }
    }
    // The module can succeed without giving a new id. The family is then looked up by name, which
    // may still yield an invalid id.
    if (result == Err_Success && familyId)
        *familyId = newFamilyId.isValid() ? newFamilyId : findLoadedFamily(doc, name);
    return result;
}

// Content documents are normally read on demand, which would be too late to refuse the family.
bool areNestedFamiliesIntact(ADocument& familyDoc) {
    ContentTable& documents = *familyDoc.getContentTable();
    // Asking for each document forces it to be read now, and a null one makes the family unfit. A
    // family without content documents passes.
    const std::vector<GUIDvalue> guids = documents.getGUIDs();
    return std::ranges::all_of(guids, [&](const GUIDvalue& guid) { return documents.getDocument(guid) != nullptr; });
}

}  // namespace

ManageDocTemplates* ManageDocTemplates::s_pManageDocTemplates() {
    static auto* manager = new ManageDocTemplates;
    return manager;
}

Owner<ADocument> ManageDocTemplates::createContentDocumentFile(const DocTemplateSpec& spec) {
    Owner<ADocument> doc(new ADocument);
    const ADocument::LoadingScope loading(doc.get());
    doc->setFamilyOwned(spec.getKind() == DocTemplateSpec::FamilyDocument);
    initStyleSettings(doc.get(), UnitSystem::Metric);
    return doc;
}

ProjectRef ManageDocTemplates::specialOpenDocumentFile(const DocTemplateSpec& spec, const AString& templateFile,
                                                       const AString& file, bool, bool, int unitSystem) {
    ProjectRef project;
    // `file` wins over `templateFile`. Kind and unit system matter only when both are empty and a
    // new document is made.
    const AString& path = file.isEmpty() ? templateFile : file;
    if (!path.isEmpty()) {
        DocumentFile::OpenResult opened = DocumentFile::open(path);
        if (!opened.document)
            A_WARN(AString("The file can't be opened: ") + opened.message);
        else
            project.acceptToOwn(std::move(opened.document));
        return project;
    }
    Owner<ADocument> doc(new ADocument);
    {
        // The braces end this scope before the family module gets the document.
        const ADocument::LoadingScope loading(doc.get());
        doc->setFamilyOwned(spec.getKind() == DocTemplateSpec::FamilyDocument);
        initStyleSettings(doc.get(), static_cast<UnitSystem::Enum>(unitSystem));
    }
    // A family document without a valid category is still returned, but no family is set up in it.
    const ElementId categoryId = docTemplateScope()->getFamCatToUse();
    if (spec.getKind() == DocTemplateSpec::FamilyDocument && categoryId.isValid()) {
        DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
        if (!module || !module->initNewFamilyDocument(doc.get(), AString(), categoryId)) {
            A_WARN("No family can be created for the category");
            return project;
        }
    }
    project.acceptToOwn(std::move(doc));
    return project;
}

Err ManageDocTemplates::loadFamilyDocument(ADocument* doc, const AString& path, ElementId* familyId,
                                           LoadFamAuxData* data, ElementId) {
    const EarlierCalls::Whole call(doc);
    DocumentFile::OpenResult opened = DocumentFile::open(path);
    if (!opened.document) {
        // Without a target document the reason can't be posted, and the caller learns only
        // Err_Failure.
        if (doc)
            refuse(doc, opened.message);
        return Err_Failure;
    }
    if (!areNestedFamiliesIntact(*opened.document)) {
        if (doc)
            refuse(doc, AString::loadStr("String_TovelDB_NestedFamilyDamaged"));
        return Err_Failure;
    }
    // `opened` owns the family document until this returns, so it exists during the whole load.
    return loadIntoDocument(doc, opened.document.get(), FileUtil::Split(path).name, FileUtil::getFolder(path), data,
                            false, familyId, opened.leftOut);
}

Err ManageDocTemplates::loadFamilyIntoProject(ProjectRef& familyDoc, ProjectRef& project, ElementId,
                                              LoadFamAuxData* data, const AString& name, const AString& path,
                                              bool import, ElementId* familyId) {
    return loadIntoDocument(project.getDocument(), familyDoc.getDocument(), name, path, data, import, familyId);
}

// The name may come from a document, so only plain file names are accepted.
ElementId ManageDocTemplates::tryToLoadFamilyDocument(ADocument* doc, const AString& name) {
    const AString plainName = nameOfFile(name);
    if (!FileUtil::isPlainName(plainName))
        return {};
    // Folders are searched in the order they were added, and a file that fails to load doesn't end
    // the search: if the first folder holds a damaged file of this name and the second an intact
    // one, the second is used after the first has been refused.
    for (const AString& folder : m_familyFolders) {
        const AString path =
            folder + AString("\\") + plainName + DocTemplateSpec(DocTemplateSpec::FamilyDocument).getStdSuffix();
        ElementId familyId;
        if (FileUtil::fileExists(path) && loadFamilyDocument(doc, path, &familyId) == Err_Success)
            return familyId;
    }
    return {};
}
