// Families that contain each other in a cycle can't be sorted. One of them is saved and loaded again, which gives it
// its own nested families.
#define A_SOURCE "Elem\\FamilyUI"
#include "Family/Family.h"
#include "Loading/FamilyLoadFailures.h"
#include "Loading/FamilySeparation.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Families/FamilySorter.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Families/LoadedFamilySaver.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"

namespace {

// The last non-shared family of the cycle, otherwise the last shared one. A family nested in another one can't be
// replaced, so it is skipped.
ElementId pickFamilyToReloadInCycle(const ADocument* doc, const Arr<ElementId>& cycle,
                                    const kvo::Set<ElementId>* skipped) {
    // Indexed with isShared(), so false selects the first and true the second. The last one is the
    // one with the highest id, not the last in the cycle: with 12 and 40 not shared and 55 shared,
    // the result is 40, because a shared family is used only if there is no other.
    ElementId picked[2];  // not shared, shared
    for (ElementId id : cycle) {
        // A skipped family is treated like a missing one, which saves a separate branch. A family
        // that belongs to the owner family of the document doesn't count as nested.
        const auto* family = skipped && skipped->count(id) ? nullptr : doc->getElementAs<Family>(id);
        if (family && !isOwnerFamilyBase(family) &&
            (!family->isInAFamily() || family->getFamilyId() == doc->getOwnerFamilyId()))
            picked[family->isShared()] = std::max(picked[family->isShared()], id);
    }
    return picked[0].isValid() ? picked[0] : picked[1];
}

// Saves the family to a document of its own and loads that into the project again. The id of the
// loaded family is returned in newFamilyId, and the caller needs it to recognize the family in the
// next pass.
Err reloadFamilyToBreakCycle(ADocument* doc, ElementId familyId, ElementId* newFamilyId) {
    auto* family = doc->getElementAs<Family>(familyId);
    // Copied before the load, which is given both for the new family, so they don't depend on the
    // old element.
    const AString name = family->getName(), path = family->getPath();
    ProjectRef standalone = LoadedFamilySaver::createStandaloneDoc(family, true, false, nullptr);
    if (!standalone.isValidProject())
        return Err_Failure;
    // Creates a new version: an episode of the project would look like damage.
    standalone.getDocument()->endEpisode();
    const DocumentHistory& history = *standalone.getDocument()->getHistory();
    const Episode* episode = history.getEpisode(history.latestEpisodeId());
    // The version comes from the episode that was just ended. If the history doesn't return it, a
    // new GUID is used, so the load doesn't get an invalid version.
    LoadFamAuxData data(nullptr, false, episode ? episode->guid() : GUIDvalue::createNew(), true);
    ProjectRef project;
    project.referTo(doc);
    return ManageDocTemplates::s_pManageDocTemplates()->loadFamilyIntoProject(standalone, project, ElementId(), &data,
                                                                              name, path, false, newFamilyId);
}

AString getNameOf(const ADocument* doc, ElementId id) {
    AString name;
    if (const Element* element = doc->getElement(id))
        return element->getName(&name);
    A_WARN("invalid family id");
    return name;
}

void deleteWithFailure(ADocument* doc, ElementId familyId, const Arr<ElementId>& cycle) {
    // All names are read before the deletion at the end, since the cycle also contains the family
    // that is deleted.
    AString members;
    for (ElementId id : cycle)
        members += "\n" + getNameOf(doc, id);
    Owner<FailureMessage> message(new FailureMessage(FamilyLoadFailures::FamilyCannotBeUpgraded));
    message->setMessageStrings(getNameOf(doc, familyId), members);
    message->setRefsToShow(familyId);
    message->setShouldIgnoreAtoms(true);  // the family is deleted when this is displayed
    // The family is deleted below in any case, so the resolution that is offered has nothing left
    // to do.
    message->addResolution(FailureResolutionType::DeleteElements, new DoNothingResolution);
    doc->postError(std::move(message));
    doc->deleteElementAndChildren(familyId);
}

}  // namespace

// Sorts the families and changes one of them in each pass until the sort succeeds. The order is
// returned in sorted, which is cleared before each attempt, so nothing of a failed sort remains in
// front of the next one.
Err fixFamilyDependencyCycles(ADocument* doc, Arr<ElementId>* sorted) {
    const EarlierCalls::Whole call(doc);
    if (!sorted)
        return A_WARNED(Err_Failure, "null pFamIdsSorted");
    constexpr int kMaxPasses = 10000;
    // Holds the families created by reloading, by their new ids. They aren't reloaded again, which
    // keeps the loop from working on the same family forever.
    kvo::Set<ElementId> reloaded;
    bool isChanged = false;
    for (int pass = 0;; ++pass) {
        Arr<ElementId> cycle;
        sorted->clear();
        if (FamilySorter::sort(doc, sorted, true, &cycle) == Err_Success)
            break;
        if (cycle.empty())
            A_WARN("family sort failed but no cycles");
        // Suppose 10 and 20 form a cycle and neither is shared or nested. 20 is reloaded as 35; if
        // 10 and 35 still form a cycle, 10 is reloaded as 41. If 35 and 41 do so too, both are
        // skipped, the second choice below ignores the set and returns 41, and that family is
        // deleted.
        ElementId picked = pickFamilyToReloadInCycle(doc, cycle, &reloaded);
        Err result = Err_Failure;
        if (picked.isValid()) {
            FYI::fyiComment("Reloading family to resolve dependency cycle: " + getFamDbgStr(doc, picked, true));
            // Limited to this block, so separation is off during the reload and back on before the
            // next sort.
            const TempDisableFamilySeparation noSeparation;
            ElementId newId;
            result = reloadFamilyToBreakCycle(doc, picked, &newId);
            if (result == Err_Success && newId.isValid())
                reloaded.insert(newId);
        } else {
            picked = pickFamilyToReloadInCycle(doc, cycle, nullptr);
        }
        // Either no family can be picked even without the set, or the limit of passes is reached.
        // Otherwise the pass has reloaded a family or deletes it below.
        if (!picked.isValid() || pass == kMaxPasses) {
            if (!picked.isValid())
                A_WARN("empty loop?");
            A_WARN("Could not resolve family dependency cycle");
            break;  // the other families can be separated
        }
        // Also reached when no reload was tried because all candidates had been reloaded before:
        // result still has its initial value, and deletion is the last way to break the cycle.
        if (result != Err_Success)
            deleteWithFailure(doc, picked, cycle);
        isChanged = true;
    }
    // One regeneration covers all passes, and it is skipped if no family was changed. A cycle that
    // couldn't be resolved gives a warning but doesn't itself make the result an error.
    return isChanged ? doc->regenerate(RegenerateOptions("fixFamilyDependencyCycles")) : Err_Success;
}
