// Decides whether a cut can be pasted together with what it depends on, and carries out the paste.
// Creation checks the cut elements and then the parents of the cut, and gives no environment once
// one is refused. The sketch planes recorded during this check are replaced by a plane of the
// target when pasting. A paste maps the parents first, then copies the elements and records their
// new ids, which the touching of the copies and the later move to a new plane rely on.
#define A_SOURCE "Elem\\SymbolCutEnv"
#include "Copying/SymbolCutEnv.h"

#include "Copying/LevelMapping.h"
#include "Family/Family.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Document/ElementAndGRep.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/Surrogate.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Helpers/PartitionTableInterface.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Pasting/ParentMappingForPaste.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Pasting/ProjectStandardsUtils.h"
#include "TovelDB/Project/ProgressNotifier.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/DebugTexts.h"
#include "TovelDB/Views/DBDrawing.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/FindViews.h"
#include "TovelDB/Views/ViewEnvironment.h"
#include "TovelDB/Views/Viewport.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySlaveTrackerGlobal.h"

#include <algorithm>

A_CLASS_DEF(SymbolCutEnv, KrnCuttingEnvironment, A_KIND_ONLY)

namespace {

using IdSet = kvo::Set<ElementId>;
using IdMap = kvo::Map<ElementId, ElementId>;

AString nameOf(const Element* element) { return createElemBasicDebugInfoString(element, true); }

// Reports why a cut is refused.
bool refuse(const AString& reason) {
    // The result is always false, so callers can report and fail in a single return.
    dbgPasteLine("createSymbolCutEnv: " + reason);
    return false;
}

// Whether the element depends on views that are copied, as in a drafting view. It is then copied with its view.
bool dependsOnViews(const ADocument& doc, const Element& copy, const IdSet& parents, const IdSet& views) {
    const auto isOfThem = [&](ElementId id) { return views.count(id) != 0; };
    if (std::any_of(parents.begin(), parents.end(), isOfThem))
        return true;
    if (const auto* viewport = asKindOf<const Viewport>(&copy))
        return isOfThem(viewport->getDBViewId());
    // A drawing is related to a view only through the viewports among the elements that it shows,
    // so these are searched.
    const auto* drawing = doc.getElementAs<DBDrawing>(copy.getId());
    if (!drawing)
        return false;
    const Arr<ElementId> shown = drawing->getElementIds();
    return std::any_of(shown.begin(), shown.end(), [&](ElementId id) {
        const auto* viewport = doc.getElementAs<Viewport>(id);
        return viewport && isOfThem(viewport->getDBViewId());
    });
}

}  // namespace

// ---- Cutting -----------------------------------------------------------------------------------------------------

Owner<SymbolCutEnv> SymbolCutEnv::createSymbolCutEnv(ADocument* doc, const DBView* view, ElementCutting* cutting) {
    Owner<SymbolCutEnv> environment(new SymbolCutEnv(doc, view, cutting));
    // The views are collected in a pass of their own, because an element may come before its view
    // in the cut and would then be judged without it. The accepted ids are shared by the calls
    // below, so that a parent of many elements is checked once.
    IdSet nonModelViews, accepted;
    for (const ElementId id : cutting->cutElements())
        if (const auto* copy = asKindOf<const DBView>(cutting->getCopy(id)); copy && isNonModelView(copy))
            nonModelViews.insert(id);
    for (const ElementId id : cutting->cutElements()) {
        const Element* copy = cutting->getCopy(id);
        if (copy && !nonModelViews.count(id) && !environment->canFollow(*copy, nonModelViews, &accepted))
            return nullptr;
    }
    // Comes last and also changes the environment: it records the sketch planes that findParents
    // looks up.
    if (!environment->acceptParents())
        return nullptr;
    dbgPasteLine("SymbolCutEnv: SUCCESS");
    return environment;
}

// Types, surrogates and family trackers pass without a look at their parents. Other elements pass
// if their family is cut, if they go with a copied view, or if their parents can follow.
bool SymbolCutEnv::canFollow(const Element& copy, const IdSet& nonModelViews, IdSet* accepted) const {
    if (asKindOf<const ElementType>(&copy) || asKindOf<const Surrogate>(&copy) ||
        asKindOf<const FamilySlaveTrackerElem>(&copy))
        return true;
    // A family counts as its own owner, so a family that is itself cut passes the next test.
    const ElementId ownerId = asKindOf<const Family>(&copy) ? copy.getId() : copy.getFamilyId();
    if (ownerId.isValid() && getCutting()->cutElements().count(ownerId))
        return true;  // a family includes everything that belongs to it
    if (!ProjectStandardsUtils::isProjectStandardsElementForPaste(&copy) && !copy.isUnplaced_()) {
        DeletionParentsArgs args(true);
        IdSet parents;
        copy.addDeletionParentsToSets(&args, &parents, nullptr, nullptr);
        if (!nonModelViews.empty() && dependsOnViews(*m_pDocument, copy, parents, nonModelViews))
            return true;
        // Ids in the accepted set have passed before. A refused parent never gets there, since the
        // first refusal ends the whole check.
        for (const ElementId id : parents) {
            if (accepted->count(id))
                continue;
            if (!canParentFollow(copy, id))
                return false;
            // A family passes canParentFollow at once, so remembering it would save little.
            if (!m_pDocument->getElementAs<Family>(id))
                accepted->insert(id);
        }
    }
    accepted->insert(copy.getId());
    return true;
}

// Apart from families, a parent passes only if it may be copied with settings and the element that
// leads its cluster is a project standard that is cut as well.
bool SymbolCutEnv::canParentFollow(const Element& copy, ElementId parentId) const {
    const Element* parent = m_pDocument->getElement(parentId);
    if (!parent)
        return refuse("elem:" + nameOf(&copy) + AString::format(": no pParentElem: %d", parentId.getInt()));
    if (asKindOf<const Family>(parent))
        return true;
    const AString who = "elem:" + nameOf(&copy) + ": parent:" + nameOf(parent);
    if (!parent->getPartitionHelper())
        return refuse(who + ": no pParentHelper");
    TransferProjectStandardsOptions options;
    PartitionType::Enum partition{};
    // The call fills the options that the second condition reads, so the two can't be swapped.
    if (parent->getPartitionHelper()->goesToSystemPartition(true, &partition, nullptr, &options) &&
        !options.getIncludeWhenCopyingSettings())
        return refuse(who + ": parent goesToSystemPartition but can't copy");
    // The king stands for the whole cluster: if parent 12 has king 10, then 10 must be in the cut
    // and 12 need not be. A parent without a king stands for itself.
    const ElementId kingId =
        ClusterOwnerAccessInterface(m_pDocument).getKingFromElement(ElemRecAccess(m_pDocument, parentId), false);
    const Element* king = kingId.isValid() ? m_pDocument->getElement(kingId) : parent;
    if (!king || !king->getPartitionHelper())
        return refuse(who + ": king " + nameOf(king) + ": no king or partition helper");
    if (!getCutting()->cutElements().count(king->getId()))
        return refuse(who + ": king:" + nameOf(king) + ": king not cut");
    return ProjectStandardsUtils::isProjectStandardsElementForPaste(king) ||
           refuse(who + ": king:" + nameOf(king) + ": isProjectStandardsElementForPaste returns false for king");
}

// Allows several sketch planes only if they coincide, because they are all replaced by one plane.
// If A and B coincide and C differs, A becomes the first, B joins the list and C refuses the cut.
bool SymbolCutEnv::acceptParents() {
    const SketchPlane* first = nullptr;
    Arr<ElementId> same;
    for (const ElementId id : getCutting()->totalParents()) {
        const Element* parent = m_pDocument->getElement(id);
        // Families and surrogates need no check here; findParents matches or copies them.
        if (asKindOf<const Family>(parent) || asKindOf<const Surrogate>(parent))
            continue;
        if (const auto* plane = asKindOf<const SketchPlane>(parent)) {
            if (first && !sketchPlanesPlanesAreSame(first, plane, 1))
                return A_WARNED(false, "Two sketch planes");
            if (first)
                same.push_back(id);
            else
                first = plane;
            // Must precede the check below, which accepts a sketch plane only if it is already
            // recorded. It is therefore repeated for each plane with the list so far.
            setOldSketchPlane(first, &same, false);
        }
        if (!isAllowedSpecialSymbolParent(parent, getCutting(), this))
            return refuse("parent:" + nameOf(parent) + ": !isAllowedSpecialSymbolParent");
    }
    return true;
}

bool SymbolCutEnv::isAllowedSpecialSymbolParent(const Element* parent, const ElementCutting* cutting,
                                                const SymbolCutEnv* environment) {
    if (!parent || !cutting)
        return false;
    if (asKindOf<const Level>(parent) || cutting->specificDBViewIds().count(parent->getId()))
        return true;
    // Without an environment there are no recorded planes to compare with, so any sketch plane is
    // allowed.
    return environment ? environment->isOldSketchPlaneId(parent->getId())
                       : asKindOf<const SketchPlane>(parent) != nullptr;
}

// ---- Pasting -----------------------------------------------------------------------------------------------------

Err SymbolCutEnv::doInitialPasteWithTrf(ADocument* doc, WeakPointer<DBView> view, double*,
                                        ClipboardType::Enum clipboard, bool, const IdMap* initialIds,
                                        const PreservationFlags& flags, const Trf&, const Trf&, ElementId,
                                        const CopyPasteOptions& options, Arr<ElementId>* pastedIds, IdMap* newToOld) {
    if (!getDocument())
        return Err_Failure;
    Owner<ProgressNotifierScope> progress;
    if (clipboard == ClipboardType::TransferStandards)
        progress = newProgressNotifierScope(
            AString::loadStr(ResourceId("ID_TRANSFER_PROJECT_STANDARDS_MESSAGE", 33701)), 0, 5);
    else if (ProgressNotifierManager::isEmptyPIStack_())
        progress = createPasteProgressNotifierScopeContainer();
    // Only a transfer of standards can be cancelled. The clipboard is tested first because the
    // progress may be empty in the other cases.
    const auto isCancelled = [&](int steps) {
        return clipboard == ClipboardType::TransferStandards && !progress->getProgressNotifier_()->advance(steps);
    };
    if (isCancelled(2))
        return Err_Cancelled;

    // The mapping has to be complete before pasteInto, which receives it to connect the copies to
    // their parents in the target.
    ParentMappingForPaste mapping(getDocument(), doc, initialIds);
    mapping.addParents(getCutting()->totalParents());
    if (const Err err = findParents(doc, view.get(), options, &mapping))
        return err;
    IdMap newIds;
    if (const Err err =
            getCutting()->pasteInto(doc, view ? view->getId() : ElementId(), mapping, options, &newIds, flags))
        return err;
    // From here on the target already contains the copies, and this function doesn't remove them
    // when it returns early.
    if (isCancelled(1))
        return Err_Cancelled;
    // Belongs before the loop, which fills in the ids of this paste, and after the steps that can
    // fail without having pasted.
    clearArrays();
    for (const auto& [original, copy] : newIds) {
        addRequestedId(copy);
        if (pastedIds)
            pastedIds->push_back(copy);
        // The map runs from copy to original, the reverse of newIds. If original 7 became 107 and
        // was cut only as a parent, 107 is listed in pastedIds, but 107 to 7 is entered here only
        // if the options ask for parents.
        if (newToOld && (options.areParentsMapped() || !getCutting()->cutParents().count(original)))
            newToOld->emplace(copy, original);
    }
    // The new views were made before the elements were pasted, so only now can it be told which of
    // them stayed empty.
    dropEmptyViews(doc, m_newViewIds);
    if (DebugModes::FamilySlaveTrackersOn)
        FamilySlaveTrackerGlobal::createFamilySlaveTrackerGlobal(doc);
    // Touching precedes the regeneration, so that the touched elements are brought up to date by
    // it.
    if (const Err err = touchPasted(doc))
        return err;
    if (isCancelled(1))
        return Err_Cancelled;
    return doc->regenerate(RegenerateOptions("SymbolCutEnv::doInitialPasteWithTrf"));
}

// Families are found by name, or copied before the types that need them. Levels are matched by height, starting with
// the lowest.
Err SymbolCutEnv::findParents(ADocument* doc, const DBView* view, const CopyPasteOptions& options,
                              ParentMappingForPaste* mapping) {
    ADocument* source = getDocument();
    IdSet missingFamilies;
    LevelCutLevelInfoSet levels;
    // Otherwise dropEmptyViews would also be given the views of an earlier paste.
    m_newViewIds.clear();
    for (const ElementId id : getCutting()->totalParents()) {
        // Within one document, each parent stands for itself, and no levels or missing families
        // are gathered.
        if (doc == source) {
            mapping->addMapping(id, id);
            continue;
        }
        Element* parent = source->getElement(id);
        // The recorded planes coincide, as acceptParents ensured, so one plane in the target
        // serves for each of them.
        if (isOldSketchPlaneId(id)) {
            const ElementId plane = getSketchPlaneIdForPaste(doc, view);
            if (!plane.isValid())
                return A_WARNED(Err_Failure, "DBViewCuttingHelper: no curSketchPlaneId");
            mapping->addMapping(id, plane);
        }
        const auto* surrogate = asKindOf<const Surrogate>(parent);
        // For a surrogate, its king decides whether it represents a family. The match is still
        // sought through the surrogate itself, and it is the surrogate's id that gets mapped.
        if (source->getElementAs<Family>(surrogate ? surrogate->getElementIdOfKing() : id)) {
            PasteHelper::MatchType::Enum match{};
            const ElementId found = parent->getPasteHelper()->getMatchingElementInOtherDocument(doc, nullptr, &match);
            if (found.isValid())
                mapping->addMapping(id, found);
            else
                missingFamilies.insert(id);
        } else if (const auto* level = asKindOf<const Level>(parent)) {
            levels.insert(LevelCutLevelInfo(level, true));
        } else if (const auto* viewOfCut = asKindOf<const DBView>(parent)) {
            m_dbViewInfos.insert(LevelCutDBViewInfo(viewOfCut));
        }
    }
    bool areKept = false;
    if (!levels.empty()) {
        // The set is ordered by height, so its first entry is the lowest level: of levels at 3.0
        // and 6.5, 3.0 is passed. The test for an empty set makes this access valid.
        if (const Err err = mapLevelsOfCut(source, doc, LevelMappingMode::AnchorToLowest, 0.0,
                                           levels.begin()->m_elevation, &levels, &areKept))
            return err;
        addLevelMappings(getCutting()->totalParents(), levels, mapping);
    }
    // Follows the levels, because the views are mapped with their result.
    if (const Err err = mapDBViewParents(doc, getCutting()->totalParents(), false, areKept, m_dbViewInfos, levels,
                                         mapping, &m_newViewIds))
        return err;
    if (missingFamilies.empty())
        return Err_Success;
    // The missing families get a cutting of their own, pasted with the mapping found so far. Their
    // copies then complete the mapping before the main paste uses it.
    ElementCutting families(source, missingFamilies);
    IdMap brought;
    if (const Err err = families.pasteInto(doc, view ? view->getId() : ElementId(), *mapping, options, &brought))
        return err;
    for (const ElementId id : missingFamilies) {
        const ElementId* copy = kvo::find(brought, id);
        // A family without a copy would leave its types without a parent, so the paste ends here.
        if (!copy)
            return Err_Failure;
        mapping->addMapping(id, *copy);
    }
    return Err_Success;
}

// Updates everything that displays or refers to the pasted elements.
Err SymbolCutEnv::touchPasted(ADocument* doc) const {
    for (const ElementId id : getRequestedIdArr()) {
        const Element* element = doc->getElement(id);
        if (element && (element->getPasteHelper()->retainAsParentInCutting() ||
                        ProjectStandardsUtils::isProjectStandardsElementForPaste(element) ||
                        element->isInUserInaccessibleFamily() || asKindOf<const DBView>(element)))
            markAllAtomsTouched(element, doc, nullptr);
    }
    return Err_Success;
}

// The paste of this class maps its parents through findParents, so this override only warns and
// passes the call on.
Err SymbolCutEnv::mapParents(ADocument* doc, const DBView* view, bool mayCreateLevels, ElementId sketchPlaneId,
                             const IdSet& parents, ParentMappingForPaste* mapping) {
    A_WARN("never called so far");
    return KrnCuttingEnvironment::mapParents(doc, view, mayCreateLevels, sketchPlaneId, parents, mapping);
}

// Works on the ids recorded by the last paste, so it has to come after it. Only elements that name
// at least one specific view are updated.
Err SymbolCutEnv::moveToNewPlane(ADocument* doc, const DBView* view, const Trf& trf) {
    if (const Err err = updateGenericParents(doc, view))
        return err;
    if (!view)
        return A_WARNED(Err_Failure, "should not happen");
    IdSet inViews;
    // The set is completed before anything is updated, because each update receives all elements
    // that belong to views.
    for (const ElementId id : getRequestedIdArr()) {
        IdSet views;
        if (const Element* element = doc->getElement(id))
            element->getPasteHelper()->insertSpecificDBViewIds(&views);
        if (!views.empty())
            inViews.insert(id);
    }
    for (const ElementId id : inViews) {
        Element* element = doc->getElement(id);
        // Locked members of a group are left as they are.
        if (element->getGroupId().isValid() && element->isLockedForRegen())
            continue;
        const Err err = element->getPasteHelper()->updateForPasteInView(doc, view, nullptr, inViews, &trf, nullptr);
        // An element to which the update doesn't apply is no failure. Other errors stop the loop
        // and are reported as Err_Failure, whatever their own code was.
        if (err && err != Err_NotApplicable)
            return Err_Failure;
    }
    return Err_Success;
}
