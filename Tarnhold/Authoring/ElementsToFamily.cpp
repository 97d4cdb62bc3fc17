/*
 * Copies elements of the family being edited through a clipboard into a new family document, loads
 * that document as a nested family and, for a conversion, puts an instance in place of the
 * elements. createNewFamilyFromElements does the copying and loading. convertElementsToComponent
 * builds on it, then places the instance, deletes the originals and regenerates, all inside
 * tryOrRefuse. Both functions reset the caller's id first and fill it only on success.
 */
#include "Authoring/ElementsToFamily.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Pasting/IndependentCutting.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/Refusal.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"
#include "Types/TypeLists.h"

namespace {

constexpr auto kClipboard = ClipboardType::ElementsToNewFamily;

Err copyIntoNewDocument(ADocument* doc, kvo::Set<ElementId> ids, ADocument* familyDoc) {
    // The set is taken by value because the expansion changes it. The caller's own set stays as it
    // was, and a conversion later deletes by that one.
    if (const Err result = IndependentCutting::expandIdsToCopy(doc, &ids, false))
        return result;
    if (const Err result = IndependentCutting::copyElemIdsFromDocToClipboard(doc, ids, nullptr, kClipboard))
        return result;
    const SetPasteClipboard pasting(doc, kClipboard);
    bool isAnythingLeft = false;
    PasteToFileOptions options;
    options.title = familyDoc->getTitle();
    options.isAnythingLeft = &isAnythingLeft;
    // This transaction belongs to the new document, not to doc, whose changes run in the caller's
    // transaction.
    Transaction transaction({"ElementsToFamily", __LINE__}, familyDoc, "Paste");
    // A partial paste counts as a failure: a conversion deletes the originals afterwards, so
    // elements left behind would be lost. The messages are passed on to doc, where the caller
    // works.
    if (!pasting || IndependentCutting::pasteToFile(familyDoc, kClipboard, options) || isAnythingLeft) {
        forwardErrors(familyDoc, doc);
        return Err_Failure;
    }
    // The owner family is checked here because endVersion uses it without a test.
    return transaction.commit() == Err_Success && getOwnerFamily(familyDoc) ? Err_Success : Err_Failure;
}

// Ends the current episode and picks the GUID that identifies this state of the family. With two
// episodes it is that of the last one. With a single episode the stored GUID wins, unless it is
// still the default one. With none, the stored GUID is returned as it is.
GUIDvalue endVersion(ADocument* familyDoc) {
    familyDoc->endEpisode();
    const std::vector<Episode>& episodes = familyDoc->getHistory()->getEpisodes();
    const GUIDvalue stored = getOwnerFamily(familyDoc)->getFamDocGUID();
    const bool isNewer = episodes.size() > 1 || (episodes.size() == 1 && stored == GUIDvalue());
    return isNewer ? episodes.back().guid() : stored;
}

}  // namespace

Err createNewFamilyFromElements(ADocument* doc, const kvo::Set<ElementId>& ids, ElementId* familyId) {
    if (familyId)
        *familyId = ElementId();
    const Family* edited = doc ? getOwnerFamily(doc) : nullptr;
    if (!edited || ids.empty())
        return Err_Failure;
    ProjectRef familyDoc = IndependentCutting::createEmptyDocument(doc);
    if (!familyDoc.isValidProject())
        return Err_Failure;
    const AString name = comeUpWithAUniqueFamName(doc, edited->getFamilyCategoryId());
    const AString title = name + DocTemplateSpec(DocTemplateSpec::FamilyDocument).getStdSuffix();
    familyDoc.getDocument()->setTitle(title);
    familyDoc->setDocumentModelLocation(title);
    if (const Err result = copyIntoNewDocument(doc, ids, familyDoc.getDocument()))
        return result;

    LoadFamAuxData data(nullptr, false, endVersion(familyDoc.getDocument()), false);
    ProjectRef project;
    project.referTo(doc);
    ElementId loaded;
    if (const Err result = ManageDocTemplates::s_pManageDocTemplates()->loadFamilyIntoProject(
            familyDoc, project, ElementId(), &data, name, AString(), false, &loaded))
        return result;
    if (familyId)
        *familyId = loaded;
    return Err_Success;
}

Err convertElementsToComponent(ADocument* doc, const kvo::Set<ElementId>& ids, ElementId* instanceId) {
    const EarlierCalls::Whole call(doc);
    if (instanceId)
        *instanceId = ElementId();
    ElementId placed;
    const auto work = [&] {
        ElementId familyId;
        if (const Err result = createNewFamilyFromElements(doc, ids, &familyId))
            return result;
        Arr<ElementId> types;
        if (const auto* family = doc->getElementAs<const Family>(familyId))
            getAllMasterFamSyms(doc, family, &types, nullptr);
        XYZ origin;
        // If the family can't be found or has no types, the list is still empty here and the
        // conversion fails before anything is deleted.
        FamilyInstance* instance = types.empty() ? nullptr : FamilyInstance::create(doc, origin.data(), types[0]);
        if (!instance)
            return Err_Failure;
        const Arr<DBView*> views = getOwnerFamily(doc)->is2d() ? doc->getAllDBViews() : Arr<DBView*>();
        if (!views.empty())
            instance->setOwnerDBView(views[0]);  // annotation families have a single sheet, which shows all content
        placed = doc->addElement(instance);
        instance->markAtomTouched(AtomType::InstanceTransform);
        if (const Err result = IndependentCutting::deleteElementsAndChildrenSet(doc, ids))
            return result;
        return doc->regenerate(RegenerateOptions("convertElementsToComponent"));
    };
    const Err result = doc ? tryOrRefuse(doc, work) : Err_Failure;
    // The id is set before the deletion and the regeneration, which can still fail, so it is
    // handed out only once everything has succeeded.
    if (result == Err_Success && instanceId)
        *instanceId = placed;
    return result;
}
