// Finds loaded families and their types by name, and brings in what is missing. A type is looked
// for in the document first; if that fails, it comes from a family file or is created from the
// family's type table. An open family document takes another path: loadFamIntoProject() checks it
// and collects the settings for the load, then loadFamilyCopyIntoProject() loads a copy of it
// inside a transaction. Both the lookups and that load use the bare family name, without folder or
// extension, as the key.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Loading/FamilyLookup.h"

#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Loading/FamilyFit.h"
#include "Loading/FamilyLoad.h"
#include "Loading/FamilyTransplant.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/FileUtil.h"
#include "TovelDB/DLLAccess_FamilySaveUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ContentTable.h"
#include "TovelDB/Document/ProjectRef.h"
#include "TovelDB/Families/IFamilyLoadOptions.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Families/RestrictedSymbolAccess.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/Transaction.h"
#include "Types/FamilySymbol.h"
#include "Types/TypeLists.h"

Family* getFamilyByName(ADocument* doc, const AString& name) {
    const FamilyMgr* manager = getFamilyMgr(doc);
    return manager ? manager->getLoadedFamilyByName(doc, name) : nullptr;
}

Family* getFamilyByFullPathName(ADocument* doc, const AString& path) {
    return getFamilyByName(doc, FileUtil::Split(path).name);
}

// ---- Types ------------------------------------------------------------------------------------------------------

ElementId findFamilySymbolId(const ADocument* doc, const AString& pathOrName) {
    const FamilyMgr* manager = getFamilyMgr(doc);
    const AString name = FileUtil::Split(pathOrName).name;
    // Without a family manager the loop doesn't run, and the result is -1. Case is ignored in the
    // comparison. The first family with the name decides: if it has no type, the search ends with
    // -1 and doesn't go on to another family.
    for (int i = 0; manager && i < manager->getNumLoadedFamilies(); ++i) {
        const auto* family = doc->getElementAs<Family>(manager->getLoadedFamilyId(i));
        if (!family || family->getName().compareNoCase(name) != 0)
            continue;
        const auto isItsType = [&](const ElementRecord& record) {
            return RestrictedSymbolAccess::getSymbolFamilyId(ElemRecAccess(record.getElement())) == family->getId();
        };
        return FilteredElementCollector(doc)
            .ofClass(ElementType::s_GetARunTimeClass())
            .wherePasses(ElementQuickFilterCustom(isItsType))
            .firstElementId();
    }
    return ElementId();
}

ElementId maybeLoadAFamily(ADocument* doc, const AString& pathOrName) {
    if (const ElementId id = findFamilySymbolId(doc, pathOrName); id.isValid())
        return id;
    ManageDocTemplates* files = ManageDocTemplates::s_pManageDocTemplates();
    // A bare name is left to the search of ManageDocTemplates, while a path has to exist as given.
    // The results of both calls are ignored, since the second lookup shows whether a type has
    // arrived.
    if (FileUtil::Split(pathOrName).folder.isEmpty())
        files->tryToLoadFamilyDocument(doc, pathOrName);
    else if (FileUtil::fileExists(pathOrName))
        files->loadFamilyDocument(doc, pathOrName, nullptr);
    return findFamilySymbolId(doc, pathOrName);
}

namespace {

// Creates a type that isn't added to the document yet; null if the family has no type with this name. The type with the
// default name has the name of its family, and so has the only type of a family without a type table.
FamilySymbol* createTypeOfName(const Family& family, const AString& name) {
    const FamilyTypeTable& table = *family.getFamilyTypeTable();
    if (table.isEmpty())
        return name == family.getName() ? family.createSymbol() : nullptr;
    const AString defaultName = AString::loadStr({"IDS_DEFAULT_FAM_TYPE_NAME", 38741});
    // For a family "Door" with the default row and a row "Wide", the name "Door" finds the default
    // row and "Wide" the other; the default name itself finds nothing. Names are compared with ==
    // here, whereas getFamSymByName() ignores case among existing types.
    for (int i = 0; i < table.size(); ++i)
        if (name == (table[i].m_name == defaultName ? family.getName() : table[i].m_name))
            return createNamedFamilySymbol(&family, table[i]);
    return nullptr;
}

}  // namespace

FamilySymbol* getFamSymByName(ADocument* doc, ElementId familyId, const AString& name, bool create) {
    const Arr<FamilySymbol*> types = getOwnTypes(doc, familyId);
    for (int i = types.size() - 1; i >= 0; --i)  // if two names only differ in case, the later type wins
        if (AString typeName; types[i]->getName(&typeName).compareNoCase(name) == 0)
            return types[i];
    if (!create)
        return nullptr;
    const auto* family = doc->getElementAs<Family>(familyId);
    if (!family)
        return A_WARNED(nullptr, "No such family");
    FamilySymbol* type = createTypeOfName(*family, name);
    if (!type)
        return nullptr;
    // createTypeOfName() returns a type that is not in the document yet, so it is added before the
    // tracker is attached and before the regeneration. The name is set explicitly because the
    // default row is stored under another name than the requested one.
    doc->addSymbol(type, ElementId());
    type->attachFamilySlaveTrackerIfNeeded(doc);
    type->setName(name);
    type->markTouchedAfterParamChange();
    return doc->regenerate(RegenerateOptions("getFamSymByName")) == Err_Success ? type : nullptr;
}

// ---- Names of families ------------------------------------------------------------------------------------------

AString FamilyUtil::getFamilyNameFromPath(const AString& path) {
    if (path.isEmpty())
        return AString();
    // For "Lib\Door.v2.rfa" the separator is at 3 and the last dot at 11, so the name starts at 4,
    // has 7 characters and is "Door.v2". Without a separator the name starts at 0, and without a
    // dot it runs to the end.
    const std::size_t separator = path.find_last_of("\\/"), dot = path.rfind(".");
    const std::size_t start = separator == AString::npos ? 0 : separator + 1;
    const std::size_t end = dot == AString::npos ? path.size() : dot;
    // Catches paths with no name, such as "Lib\" (start 4, end 4) or ".rfa" (both 0). The
    // positions are unsigned, so an end before the start would give a huge length in the
    // subtraction below.
    if (end <= start) {
        A_WARN("Unexpected family name.");
        return AString();
    }
    return path.substr(start, end - start);
}

AString FamilyUtil::getFamilyName(const ProjectRef& familyDoc) {
    if (!familyDoc.isValidProject())
        return AString();
    const AString path = familyDoc->getDocumentPathName();
    return getFamilyNameFromPath(path.isEmpty() ? familyDoc->getDocumentTitle() : path);
}

// ---- Loading an open family document ----------------------------------------------------------------------------

namespace {

// If the document was taken from a project and not changed since, this is the version in the project.
GUIDvalue getVersionOf(const ADocument* familyDoc) {
    // Relies on the caller having ended the current episode, so that recent changes count as
    // finished, and having checked that the document has an owner family.
    const GUIDvalue latest = getLatestFinishedEpisodeGUID(familyDoc);
    return latest.isValid() ? latest : familyDoc->getOwnerFamilyBase()->getFamDocGUID();
}

Err loadFamilyCopyIntoProject(ADocument* project, const ProjectRef& familyDoc, ElementId* familyId,
                              LoadFamAuxData* data) {
    const AString path = familyDoc->getDocumentPathName(), name = FamilyUtil::getFamilyName(familyDoc);
    const AString folder = FileUtil::getFolder(path);
    // Declared before the transaction and therefore destroyed after it, so the copy exists for as
    // long as the transaction does.
    const Owner<ADocument> copy = ContentTable::copyDoc(familyDoc.getDocument());
    Transaction transaction({A_SOURCE, __LINE__}, project, ResourceId("IDS_LOAD_FAMILY"));
    const Err result = DLLAccess_FamilySaveUtil::getInstance()->loadFamilyIntoDocument(project, copy.get(), &name,
                                                                                       &folder, familyId, data, false);
    transaction.setEndOptions(EndUndoTransactionOptions(true));
    if (result == Err_Success)
        return transaction.commit();
    // Runs while the transaction is still open; after it the function returns without a commit.
    // The id is reset because the loader may have set it before it failed, and the caller must not
    // use it then.
    project->getFailures()->process(nullptr);  // shows the reason to the user
    if (familyId)
        *familyId = ElementId();
    return result;
}

}  // namespace

Err FamilyUtil::loadFamIntoProject(ADocument* project, const ProjectRef& familyDoc, ElementId* familyId,
                                   Owner<IFamilyLoadOptions> options) {
    // Done before the checks, so that a rejected call also leaves -1 in the caller's variable.
    if (familyId)
        *familyId = ElementId();
    if (!project || !familyDoc.isValidProject() || !familyDoc.getDocument()->getOwnerFamilyBase())
        return Err_Failure;
    // Must come before getVersionOf(), which asks for the latest finished episode.
    familyDoc.getDocument()->endEpisode();
    LoadFamAuxData data(nullptr, false, getVersionOf(familyDoc.getDocument()), false);
    data.confirmReload = data.confirmOverwrite = true;
    // The data holds a plain pointer to the options, while `options` owns them until this function
    // returns, after the load. Without options, the project isn't searched for a family of the
    // same name that is in use.
    if (options) {
        data.setFamilyLoadOptions(options.get());
        const Family* existing = getFamilyByName(project, getFamilyName(familyDoc));
        if (existing && isFamInUse(project, existing))
            data.existingFamilyInUse = existing->getId();
    }
    return loadFamilyCopyIntoProject(project, familyDoc, familyId, &data);
}
