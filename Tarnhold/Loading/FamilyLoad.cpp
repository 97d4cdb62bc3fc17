/*
 * Wraps the loading of a family in two events, one before and one after. An observer of the first
 * can cancel; otherwise AddFamilyToDocument does the work, and the second event reports its
 * outcome. The other function prepares the options and the folder for a document opened for
 * loading, and goes through DLLAccess_FamilySaveUtil.
 */
#include "Loading/FamilyLoad.h"

#include "Ostrel/AString.h"
#include "Ostrel/FileUtil.h"
#include "TovelDB/DLLAccess_FamilySaveUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ProjectRef.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Project/GeneratedEventOwner.h"
#include "TovelDB/Project/TovelApplication.h"

namespace {

// Identifies the source of the events for observers.
constexpr int kSource = 2115, kOccasion = 1;

}  // namespace

Err loadFamilyIntoDocument(ADocument* host, ADocument* familyDoc, const AString* name, const AString* path,
                           ElementId* newFamilyId, LoadFamAuxData* options, bool import) {
    // The events need strings, so null becomes empty here. The load itself gets the original
    // pointers and can still tell a null name from an empty one.
    const AString shownName = name ? *name : AString(), shownPath = path ? *path : AString();
    using Before = FamilyLoadingIntoDocumentEventArgs;
    using After = FamilyLoadedIntoDocumentEventArgs;
    GeneratedEventOwner<Before, After> events(
        Owner<Before>(new Before(host, shownName, shownPath)),
        Owner<After>(new After(TovelAPIEventStatus::Failed, host, shownName, shownPath, ElementId(), ElementId())),
        TovelApplication::getApplication_());
    events.getPreArgs()->m_source = kSource;
    events.getPreArgs()->m_occasion = kOccasion;
    events.raisePreEvent();
    // On this path `newFamilyId` isn't written.
    if (events.isCancelled())
        return Err_LoadCancelled;

    // Local, because the second event needs both ids even if the caller passed no output.
    ElementId earlierId, newId;
    const Err result = AddFamilyToDocument::execute(host, familyDoc, name, path, &earlierId, &newId, options, import);
    if (newFamilyId)
        *newFamilyId = newId;
    // Ids and status must be set before the event is raised, as observers read them then. A failed
    // load raises it too.
    events.getPostArgs()->setEarlierFamilyId(earlierId);
    events.getPostArgs()->setNewFamilyId(newId);
    events.getPostArgs()->m_occasion = kOccasion;
    events.setStatus(result == Err_Success);
    events.raisePostEvent();
    return result;
}

Err addFamilyFromFamilyDocumentToHostDocument(ADocument* host, ADocument* familyDoc, const ProjectRef& storage,
                                              const AString& name, bool import, ElementId* newFamilyId) {
    // The folder comes from `storage`, not from the family document, and is passed on as the path.
    const AString folder = FileUtil::getFolder(storage->getDocumentPathName());
    LoadFamAuxData options(nullptr, false, GUIDvalue::createNew(), false);
    options.confirmReload = options.confirmOverwrite = true;
    return DLLAccess_FamilySaveUtil::getInstance()->loadFamilyIntoDocument(host, familyDoc, &name, &folder, newFamilyId,
                                                                           &options, import);
}
