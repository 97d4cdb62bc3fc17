// The last stage of a paste. The copies still refer to placeholders for elements that were not copied. Each placeholder
// is either replaced with an element of the target or becomes a real element itself. The copies are then moved to their
// new hosts; copies without one are deleted.
#define A_SOURCE "Elem\\RemapHostObjs"
#include "Copying/LevelMatching.h"
#include "Copying/PastedColumns.h"
#include "Family/Family.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Pasting/SketchPlaneHosts.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Journal.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Pasting/RemapHostObjs.h"
#include "TovelDB/Project/ProgressNotifier.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/DebugTexts.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/SketchPlaneInfo.h"

#include <algorithm>
#include <iterator>

namespace {

using IdSet = kvo::Set<ElementId>;
using IdMap = kvo::Map<ElementId, ElementId>;

// Measures the time of a step if the debug mode is on.
struct RemapTimer : BlockTimerToJournal {
    // The label ends up in the journal, and the destructor writes the report, so a step is also
    // timed when it is left early by an error return.
    explicit RemapTimer(const char* label)
        : BlockTimerToJournal(label, DebugModes::JournalDesignOptionsTiming, 1, nullptr, true, 0.1) {}
    ~RemapTimer() override { report(); }
};

// Does the remapping for one paste; all steps share the maps and the list of failed copies. `run`
// first calls `buildMaps` to choose a replacement for each placeholder level and sketch plane it
// can match, then sends the real copies through `remap`, and ends with `finish`, which deletes
// what is left. The order matters: `remap` looks up hosts that `buildMaps` has stored, and
// `finish` relies on `m_failed` being complete except for the copies that lost their level.
class HostRemapper {
public:
    // The context and the host map of the caller are used if given, so the entries made here are
    // visible to the caller afterwards. Otherwise the members of this object take their place. The
    // options are kept by reference and must outlive the object.
    HostRemapper(ADocument* doc, ElementCutting* cutting, const RemapHostObjsOptions& options, const DBView* view)
        : m_doc(doc),
          m_cutting(cutting),
          m_options(options),
          m_view(view),
          m_ownContext(options.m_bAlternateContext ? RemapHostObjsContextType::Alternate
                                                   : RemapHostObjsContextType::Default),
          m_context(options.m_pContext ? options.m_pContext : &m_ownContext),
          m_hosts(options.m_pDummyToHostIdMap ? options.m_pDummyToHostIdMap : &m_ownHosts) {}

    Err run(const IdSet* restrictedTo);

private:
    // If false, no placeholder is brought to life and nothing is deleted, and `finish` returns
    // before its cleanup and regeneration.
    bool mayChange() const { return m_options.m_bModifyElementsIfNoHostFound; }
    // Asks the cutting each time instead of keeping a set, because placeholders leave the set when
    // they become real elements. `run` depends on this when it compares the counts before and
    // after a pass.
    IdSet dummies() const { return m_cutting->pastedTotalParentSet(); }
    // The arguments point to the host map and the level info of this object, so they must not
    // outlive it. The level map is not set here; `remap` adds it for the copies.
    FindNewHostArgs makeArgs(const Element* element) {
        FindNewHostArgs args(m_doc, element, m_hosts, m_cutting, m_context);
        args.setPasteAlignedToLevelId(m_options.m_pasteAlignedToLevelId);
        args.setLevelInfo(&m_levels);
        return args;
    }

    Err buildMaps();
    Err mapLevel(const Level& dummy);
    void mapSketchPlane(SketchPlane* dummy, const IdSet& dummies, IdSet* toLife);
    ElementId findSketchPlane(SketchPlane* dummy, const IdSet& dummies, FindNewHostArgs* args);
    ElementId keepSketchPlane(SketchPlane* dummy, const IdSet& dummies, FindNewHostArgs* args);

    Err remap(Element* element);
    Err remapLevels(Element* element);
    Err remapWorkPlane(Element* element);
    void reportRemainingHosts(const Element& element) const;

    void findCopiesWithoutLevel();
    void removeRemainingDummies();
    void patchAndGroup();
    Err finish();

    ADocument* m_doc;
    ElementCutting* m_cutting;
    const RemapHostObjsOptions& m_options;
    const DBView* m_view;
    RemapHostObjsContext m_ownContext;
    RemapHostObjsContext* m_context;
    IdMap m_ownHosts;
    IdMap* m_hosts;  // from placeholders to their replacements; to themselves if they are kept
    // Filled by `findExistingLevels` at the start of `buildMaps`; the searches for a matching
    // level need it.
    LevelCutLevelInfoSet m_levels;
    // For each placeholder level that has a match, the level found and the remaining height
    // offset. Unlike `m_hosts`, it also contains matches at another height.
    FindNewHostArgs::LevelMap m_levelMap;
    // Copies without a host. Depending on the options they are deleted or returned to the caller.
    Arr<ElementId> m_failed;
};

Err HostRemapper::run(const IdSet* restrictedTo) {
    const RemapTimer timer("remapHostObjsAfterPasteArch();DOPT;");
    if (dbgPaste(false)) {
        dbgPasteLine("** CP: cutting in remapHostObjsAfterPasteArch: ");
        m_cutting->dumpTemporaries(dbgOut(dbgPasteOutputCode()));
    }
    if (buildMaps())
        return Err_Failure;
    IdSet waiting = m_cutting->pastedElements();
    // The restriction only limits which copies are remapped. `finish` still works on all pasted
    // elements and all remaining placeholders.
    if (restrictedTo)
        std::erase_if(waiting, [&](ElementId id) { return !restrictedTo->count(id); });
    Owner<ProgressNotifierScope> progress;
    if (!waiting.empty())
        progress =
            newProgressNotifierScope(AString::loadStr(ResourceId("String_Family_PastingProgressIndicatorText", 6132)),
                                     0, static_cast<int>(waiting.size()), {}, 2.0);
    const RemapTimer ofCopies("remapHostObjsAfterPasteArch()--update all non-dummies;DOPT;");
    // Placeholders that become real elements during a pass are handled in the next one.
    while (!waiting.empty()) {
        // Suppose three placeholders are deferred and the pass has brought one of them to life.
        // The count falls from 3 to 2, so the three are visited again: one is remapped and two are
        // deferred. If the count then stays at 2, nothing more can change and the loop ends.
        const std::size_t numBefore = dummies().size();
        IdSet deferred;
        for (const ElementId id : waiting) {
            Element* element = m_doc->getElement(id);
            if (element && element->isPlaceholder()) {
                deferred.insert(id);
                continue;
            }
            // Deferred placeholders have not advanced the progress yet, so an element advances it
            // once at most, even if it is visited in several passes. Elements that no longer exist
            // count too, because they are part of the total.
            progress->getProgressNotifier_()->advance();
            if (!element)
                continue;
            // Only a damaged copy gets here. The return skips `finish`, so the remaining
            // placeholders are still in the document and the caller has to deal with the failed
            // paste.
            if (const Err err = remap(element))
                return err;
        }
        waiting = dummies().size() == numBefore ? IdSet() : deferred;
    }
    return finish();
}

// ---- Replacing the placeholders ----------------------------------------------------------------------------------

Err HostRemapper::buildMaps() {
    const RemapTimer timer("remapHostObjsAfterPasteArch()--build map;DOPT;");
    if (findExistingLevels(m_doc, &m_levels))
        return A_WARNED(Err_Failure, "can't remap levels");
    const IdSet parents = dummies();
    IdSet toLife;
    for (const ElementId id : parents) {
        Element* parent = m_doc->getElement(id);
        if (const auto* level = asKindOf<const Level>(parent)) {
            if (mapLevel(*level))
                return A_WARNED(Err_Failure, "can't remap levels");
        } else if (auto* plane = asKindOf<SketchPlane>(parent)) {
            mapSketchPlane(plane, parents, &toLife);
        } else if (asKindOf<const Sketch>(parent) && !m_doc->getElementAs<Sketch>(id)->getUserId().isValid() &&
                   enableDummySketchPlaneCopy() == DummySketchPlaneCopyMode::Copied) {
            (*m_hosts)[id] = id;
            // A sketch without a user has no owner through which it could be handled, so it is
            // mapped to itself and kept. This is done only in the mode that copies sketch planes.
            toLife.insert(id);
        }
    }
    if (dbgPaste(false)) {
        dbgPasteLine("*** CP: remapHostObjsAfterPasteArch: pDummyToHostIdMap: ");
        dumpElementIdMap(dbgOut(dbgPasteOutputCode()), *m_hosts);
        if (!toLife.empty()) {
            dbgPasteLine("pDummyParentsBroughtToLife:");
            dumpElementIds(dbgOut(dbgPasteOutputCode()), m_doc, toLife);
        }
    }
    // Done after the loop, when the whole set is known. Without permission to modify elements the
    // placeholders stay as they are, although `m_hosts` already maps them to themselves.
    if (!toLife.empty() && mayChange())
        m_cutting->bringDummyParentsToLife(m_doc, toLife);
    return Err_Success;
}

// Looks for an existing level at the height of the placeholder. A placed level without a match
// makes the whole remapping fail; an unplaced one merely gets no entry in either map.
Err HostRemapper::mapLevel(const Level& dummy) {
    ElementId found;
    double offset = 0.0;
    if (const Err err = m_levels.findBestLevelMatch(m_doc, dummy.getElevation(), ElementId(), &found, &offset,
                                                    dummy.getUnplacedOwnerId_()))
        return dummy.isUnplaced_() ? Err_Success : err;
    m_levelMap[dummy.getId()] = {found, offset};
    // Only a level at the same height can replace the placeholder directly. For a placeholder at
    // 10.0, a level at 10.0 goes into both maps, but one at 12.0 only into the level map, because
    // swapping the levels without using the offset would shift the copies by 2.0.
    if (almostEqual(offset, 0.0))
        (*m_hosts)[dummy.getId()] = found;
    return Err_Success;
}

void HostRemapper::mapSketchPlane(SketchPlane* dummy, const IdSet& dummies, IdSet* toLife) {
    const auto* sketch = m_doc->getElementAs<Sketch>(dummy->getSketchId_());
    if (sketch && dummies.count(sketch->getUserId()))
        return;  // handled with the owner of its sketch
    FindNewHostArgs args = makeArgs(dummy);
    const ElementId found = findSketchPlane(dummy, dummies, &args);
    // Without an entry in `m_hosts`, `remapWorkPlane` leaves the copies in this plane alone, and
    // the plane remains a placeholder unless something else brings it to life.
    if (!found.isValid())
        return;
    (*m_hosts)[dummy->getId()] = found;
    if (found != dummy->getId())
        return;
    dbgPasteLine("QX_CUR_COPY_SP: pDummyParentsBroughtToLife");
    toLife->insert(found);
    // The kept plane still refers to its sketch. If the sketch has no user, it is brought to life
    // together with the plane.
    if (sketch && !sketch->getUserId().isValid())
        toLife->insert(sketch->getId());
}

// The plane itself if it is kept; -1 if it has no host.
ElementId HostRemapper::findSketchPlane(SketchPlane* dummy, const IdSet& dummies, FindNewHostArgs* args) {
    const AllowUnplacedElemAccess unplaced(m_doc);
    const int mode = enableDummySketchPlaneCopy();
    const ElementId viewId = dummy->getOwnerDBViewId();
    // A plane that belongs to a view and has no sketch is replaced with the current plane of that
    // view, without comparing their positions. This comes before the test for `Off`, so it applies
    // in that mode too.
    if (mode != DummySketchPlaneCopyMode::Copied && viewId.isValid() && !dummy->getSketchId_().isValid()) {
        dbgPasteLine("QX_SP: detail dummySketchPlane");
        const auto* view = m_doc->getElementAs<DBView>(viewId);
        const SketchPlaneInfo* info = getSketchPlaneInfo(m_doc);
        const ElementId current = info && view ? info->getCurSPId(view) : ElementId();
        if (current.isValid() && OneWayRefIterTest(m_doc).testId(m_doc, current)) {
            dbgPasteLine("QX_SP: detail SketchPlane matches");
            return current;
        }
    }
    // In this mode the plane is kept without calling `keepSketchPlane`, so its reference and
    // position are not touched here.
    if (mode == DummySketchPlaneCopyMode::Off)
        return dummy->getId();
    const Arr<ElementId> children = ElemDepFunctions::getChildren(m_doc, dummy->getId());
    const auto isBound = [&](ElementId id) {  // such as a sketch, which stays in its plane
        const Element* element = m_doc->getElement(id);
        ElementId plane;
        return !dummies.count(id) && !WorkPlaneInterface::hasWorkPlaneParam(element, &plane, false) &&
               element->getPasteHelper()->getSketchPlaneParentId() != dummy->getId();
    };
    // One such child is enough to keep the plane. It has no work plane parameter that could be set
    // to another plane, and its paste helper doesn't name this plane as its parent either.
    if (std::any_of(children.begin(), children.end(), isBound))
        return keepSketchPlane(dummy, dummies, args);
    const TwoWayRefIterTest mayRefer(dummy);
    const auto liesInIt = [&](ElementId id) {
        const auto* plane = m_doc->getElementAs<SketchPlane>(id);
        return plane && mayRefer.testId(m_doc, id) && sketchPlanesPlanesAreSame(dummy, plane, 1);
    };
    // The first matching parent wins. With original parents {5, 8} of a child, where 5 is a wall
    // and 8 a sketch plane in the same position, 5 is skipped because it is no sketch plane, and 8
    // is returned.
    if (m_options.m_pChildToOrigParentsMap)
        for (const ElementId child : children)
            if (const IdSet* parents = kvo::find(*m_options.m_pChildToOrigParentsMap, child);
                parents && child != dummy->getId())
                for (const ElementId parent : *parents)
                    if (liesInIt(parent))
                        return parent;
    const IdMap* originals = args->getPastedToOriginalMap(m_doc);
    const ElementId* original = originals ? kvo::find(*originals, dummy->getId()) : nullptr;
    if (original && liesInIt(*original)) {
        dbgPasteLine("QX_SP: originalSP matches");
        return *original;
    }
    return keepSketchPlane(dummy, dummies, args);
}

// If it was pasted above or below its former host, it gets the level there, or no host.
ElementId HostRemapper::keepSketchPlane(SketchPlane* dummy, const IdSet& dummies, FindNewHostArgs* args) {
    // Only `Err_Failure` means that the plane has no host. After any other result the position is
    // still checked below.
    if (findNewHostForSketchPlane(dummy, m_doc, dummies, args) == Err_Failure)
        return ElementId();
    XYZ origin;
    const XYZ normal = dummy->getZVector();
    // Without an origin from the reference there is nothing to compare with, so the plane is kept
    // unchanged.
    if (dummy->getOriginFromPlaneRef(&origin))
        return dummy->getId();
    // Only the distance along the normal counts, since a shift within the plane leaves it the same
    // plane. With the normal (0, 0, 1), the origins (2, 5, 3) and (0, 0, 3) give 0, but (2, 5, 3)
    // and (0, 0, 4) give -1.
    if (almostEqual(vecDot(dummy->getOrigin() - origin, normal), 0.0)) {  // already in position, so it needs no host
        dummy->replacePlaneRefPreservingTrf(copyObject(dummy->getRestrictedPlaneRefAccess().getPlaneRef()));
        return dummy->getId();
    }
    if (asKindOf<Level>(dummy->getRefElem_()) && dummy->followsReference_()) {
        // The level of another project may have another height, even if a different one is at the old height. Elements
        // in the plane follow this last step, because they have already been pasted with it.
        const Trf rise = Trf::translation(vecDot(origin - dummy->getOrigin(), normal) * normal);
        dummy->replacePlaneRefPreservingTrf(copyObject(dummy->getRestrictedPlaneRefAccess().getPlaneRef()));
        dummy->transformPlane(rise, nullptr);
        return dummy->getId();
    }
    ElementId levelId;
    double offset = 0.0;
    // The search returns an error code, hence the negation. A level is accepted only for a
    // horizontal plane and only at exactly its height; with any offset, following the level would
    // change the position of the plane.
    const bool isOnLevel = vecsAreParallel(normal, {0, 0, 1}) &&
                           !m_levels.findBestLevelMatch(m_doc, dummy->getOrigin().z, m_options.m_pasteAlignedToLevelId,
                                                        &levelId, &offset, dummy->getUnplacedOwnerId_()) &&
                           almostEqual(offset, 0.0);
    const auto* level = isOnLevel ? m_doc->getElementAs<Level>(levelId) : nullptr;
    // Without a level the plane gets a reference made from its own frame, so it keeps its place
    // but no longer has a host.
    dummy->replacePlaneRefPreservingTrf(level ? newOnDatumPlaneRef(level)
                                              : Owner<PlaneRef>(new DummyPlaneRef(dummy->getFrame())));
    return dummy->getId();
}

// ---- A single copy -----------------------------------------------------------------------------------------------

// A copy without a host counts as failed, which is not an error. Err_HelperFailed if the copy is damaged.
Err HostRemapper::remap(Element* element) {
    // The steps run from levels to work plane to the remaining parents, and a failure skips the
    // later ones. Such a copy is about to be deleted or reported, so nothing more is done to it.
    bool hasFailed = remapLevels(element) != Err_Success;
    if (!hasFailed && enableDummySketchPlaneCopy() != DummySketchPlaneCopyMode::Off)
        hasFailed = remapWorkPlane(element) != Err_Success;
    // An element without a paste helper is finished at this point and doesn't count as failed.
    if (PasteHelper* helper = hasFailed ? nullptr : element->getPasteHelper()) {
        FindNewHostArgs args = makeArgs(element);
        args.setLevelMap(&m_levelMap);
        args.setCanKeepDummyHost(m_options.m_bCanKeepDummyHost);
        args.setModifyElementsIfNoHostFound(mayChange());
        if (helper->replaceDummyParentsPublic(m_doc, dummies(), &args)) {
            const AString name(element->debugGetClassName());
            dbgWarn(__LINE__, A_SOURCE,
                    "remapHostObjsAfterPasteArch returned error for " + name + ": something is corrupted (!!)", "", "",
                    8, getDbgWarnDontSuppress(), 0, false, "Element Owner: " + name);
            return Err_HelperFailed;
        }
        // The helper can succeed and still find no host. That is reported through the arguments
        // and not through the error code, so it has to be queried separately.
        hasFailed = args.failedToFindNewHost();
        if (args.requestMoribund_deprecated() && mayChange())
            element->setMoribund(true);
    }
    if (hasFailed) {
        m_failed.push_back(element->getId());
        dbgPasteLine("*** CP: QX_CUR_OPTIONS: remapHostObjsAfterPasteArch: remapping failed", element);
    } else if (dbgPaste(false)) {
        reportRemainingHosts(*element);
    }
    return Err_Success;
}

void HostRemapper::reportRemainingHosts(const Element& element) const {
    IdSet parents;
    element.addDeletionParentsToSets(nullptr, &parents, nullptr, nullptr);
    for (const ElementId id : dummies())
        if (parents.count(id)) {
            dbgPasteLine(
                "*** CP: QX_CUR_OPTIONS: remapHostObjsAfterPasteArch: dummy parent deletion will delete a "
                "copied element",
                m_doc->getElement(id));
            dumpElementOneLine(dbgOut(dbgPasteOutputCode()), &element);
        }
}

// Elements with a height helper replace their levels through it, using the offsets of the level
// map. Others have at most one associated level, which is replaced only if `m_hosts` has an entry
// for it, that is, normally a level at the same height.
Err HostRemapper::remapLevels(Element* element) {
    IdSet needed;
    Err err = Err_Success;
    const ElementId levelId = element->getAssocLevelId();
    if (const Owner<HeightHelper> heights = HeightHelper::createHelper(element)) {
        err = heights->remapLevelsForPaste(m_doc, m_levelMap, &needed);
    } else if (const ElementId* host = levelId.isValid() ? kvo::find(*m_hosts, levelId) : nullptr) {
        // An unplaced element keeps its level, so the placeholder itself has to become real.
        if (element->isUnplaced_()) {
            needed.insert(levelId);
        } else {
            // Keeps the change of level from posting regeneration steps while the remapping is
            // still going on.
            const RegenStepRepository::NoSteps noSteps(m_doc->getRegenStepRepository());
            err = element->setAssocLevelIdIfSupported(*host);
            if (err)
                A_WARN("should not happen");
        }
    }
    std::erase_if(needed, [&](ElementId id) { return !ElementCutting::isDummy(m_doc, id); });
    // This lowers the number of placeholders and so makes `run` start another pass, in which the
    // new real elements are remapped as well. It happens even if `err` is set.
    if (!needed.empty() && mayChange())
        m_cutting->bringAllNecessaryDummyParentsToLifeInternal(m_doc, needed);
    return err;
}

Err HostRemapper::remapWorkPlane(Element* element) {
    ElementId workPlane;
    const SketchHelper* sketches = element->getSketchHelper();
    // Elements with a sketch of their own get their plane through the sketch. Setting the
    // parameter here as well would compete with that.
    if ((sketches && sketches->getSketch()) ||
        (enableDummySketchPlaneCopy() == DummySketchPlaneCopyMode::Copied && asKindOf<CurveElem>(element)) ||
        !WorkPlaneInterface::hasWorkPlaneParam(element, &workPlane, false))
        return Err_Success;
    const ElementId* host = kvo::find(*m_hosts, workPlane);
    if (!host || !host->isValid())
        return Err_Success;
    // The plane was kept, so the element already refers to it. The parameter is set again only in
    // a family document and only if the element is in the group being edited, or if there is
    // neither a group nor a current one.
    if (*host == workPlane) {
        ElementId group;
        element->isElementGroupMember(false, &group);
        const ElementId current = DLLAccess_Gathra::getInstance().getCurrentGroupId(m_doc);
        if (!m_doc->getOwnerFamilyId().isValid() || group != current)
            return Err_Success;
    }
    if (!m_doc->getElementAs<SketchPlane>(*host))
        return A_WARNED(Err_Failure, "Couldn't find sketch plane!");
    dbgPasteLine("QX_CUR_COPY_SP: setSketchPlaneParentId");
    if (const Err err = WorkPlaneInterface::setWorkPlaneParam(element, m_doc, *host))
        return err;
    return element->makeConsistent(m_doc);
}

// ---- After the remapping -----------------------------------------------------------------------------------------

// A copy that still refers to the placeholder of its level would be deleted with it silently.
void HostRemapper::findCopiesWithoutLevel() {
    // Placeholders are skipped, as are copies that have already failed, so `m_failed` gets no
    // duplicates.
    const IdSet left = dummies();
    for (const ElementId id : m_cutting->pastedElements()) {
        if (left.count(id) || std::find(m_failed.begin(), m_failed.end(), id) != m_failed.end())
            continue;
        IdSet parents;
        m_doc->getElement(id)->addDeletionParentsToSets(nullptr, &parents, nullptr, nullptr);
        if (std::any_of(parents.begin(), parents.end(),
                        [&](ElementId parent) { return left.count(parent) && m_doc->getElementAs<Level>(parent); }))
            m_failed.push_back(id);
    }
}

// The warning is prepared and posted before the deletion, while the elements can still be
// examined. It is also posted if the failed copies are only returned to the caller.
void HostRemapper::removeRemainingDummies() {
    const IdSet left = dummies();
    RemapHostObjsContext::DeletionReport report;
    m_context->computeDeletionReport(m_doc, left, m_failed, &report, nullptr);
    m_context->postDeletionWarning(m_doc, report);

    bool returnsFailed = m_options.m_bReturnFailedElemIds;
    if (returnsFailed && !m_options.m_pFailedElemIds) {
        A_WARN("remapHostObjsAfterPaste: Bad remap options");
        returnsFailed = false;
    } else if (!returnsFailed && m_options.m_pFailedElemIds) {
        A_WARN("m_pFailedElemIds ignored");
    }
    // With the failed copy 7 and the placeholders 20 and 21, the caller gets {7, 20, 21} and
    // nothing is deleted, so the caller has to do that. If no copy has failed, the placeholders
    // are deleted here even in this mode.
    if (returnsFailed && !m_failed.empty()) {
        m_options.m_pFailedElemIds->insert(m_failed.begin(), m_failed.end());
        m_options.m_pFailedElemIds->insert(left.begin(), left.end());
        return;
    }
    if (!m_failed.empty())
        m_doc->deleteElementsAndChildren(IdSet(m_failed.begin(), m_failed.end()));
    // Queried again, since deleting the failed copies may already have removed some of the
    // placeholders.
    if (const IdSet stillLeft = dummies(); !stillLeft.empty())
        m_doc->deleteElementsAndChildren(stillLeft);
}

void HostRemapper::patchAndGroup() {
    const RemapTimer timer("patchPasteDeficiencies();DOPT;");
    IdSet copies = m_cutting->pastedElements();
    std::erase_if(copies, [&](ElementId id) { return ElementCutting::isDummy(m_doc, id); });
    // The ids come from the cutting and may belong to elements that were just deleted, hence the
    // null check.
    for (const ElementId id : copies)
        if (Element* copy = m_doc->getElement(id))
            if (PasteHelper* helper = copy->getPasteHelper())
                helper->patchPasteDeficiencies();
    DLLAccess_Gathra& groups = DLLAccess_Gathra::getInstance();
    if (!groups.getCurrentGroupId(m_doc).isValid())
        return;
    for (const ElementId id : copies) {
        const Element* copy = m_doc->getElement(id);
        // Copies that belong to a group already, such as members of a pasted group, stay there.
        if (copy && !copy->isMoribund() && !copy->getGroupId().isValid())
            groups.addElementToCurrentGroup(m_doc, id);
    }
}

Err HostRemapper::finish() {
    // Has to come first, so that copies without a level are included in `m_pAnyElementFailed` and
    // in the deletion below.
    findCopiesWithoutLevel();
    if (!m_failed.empty() && m_options.m_pAnyElementFailed)
        *m_options.m_pAnyElementFailed = true;
    // Collected before the deletion, so some of these ids may be invalid later. The loop over the
    // families copes with that, because its lookup then returns null.
    IdSet copies = m_cutting->pastedElements();
    std::erase_if(copies, [&](ElementId id) { return ElementCutting::isDummy(m_doc, id); });
    if (!copies.empty()) {
        UpdateElementsRelations::Context relations(m_doc, copies);
        relations.setUsePostedWarningElements(false);
        relations.setForFinishPaste(true);
        relations.setDBViewHint(m_view);
        relations.setNeedRegeneration(!m_options.m_bNoRegenerate);
        if (UpdateElementsRelations::execute(relations))
            A_WARN("Failed to reassociate pasted curve elems.");
    }
    if (!mayChange())
        return Err_Success;
    removeRemainingDummies();
    patchAndGroup();
    for (const ElementId id : copies)  // its possible hosts depend on the new hosts of its sketches
        if (const auto* family = m_doc->getElementAs<Family>(id); family && family->isInPlace())
            family->markAtomTouched(AtomType::FamilyContents);
    warnOfShortColumns(m_doc, *m_cutting);
    SuspendAtomVerification::untilNextRegeneration(m_doc, m_cutting->pastedElements());
    // The caller has to regenerate in this case; the suspended verification lasts until then.
    if (m_options.m_bNoRegenerate)
        return Err_Success;
    const RemapTimer timer("regenerate remaphosts;DOPT;");
    return m_doc->regenerate(RegenerateOptions("remapHostObjsAfterPasteArch"));
}

// A null `restrictedTo` means all copies. Both operands of the conditional are const lvalues of
// the same type, so no temporary copy is made and the reference in the remapper stays valid during
// `run`.
Err remapHostObjsAfterPasteArch(ADocument* doc, ElementCutting* cutting, const RemapHostObjsOptions* options,
                                const DBView* view, const IdSet* restrictedTo) {
    const RemapHostObjsOptions defaults;
    return HostRemapper(doc, cutting, options ? *options : defaults, view).run(restrictedTo);
}

}  // namespace

Err DLLAccess_TarnholdImpl::remapHostObjsAfterPaste(ADocument* doc, ElementCutting* cutting,
                                                    RemapHostObjsOptions* options, const DBView* view) {
    return remapHostObjsAfterPasteArch(doc, cutting, options, view, nullptr);
}
Err DLLAccess_TarnholdImpl::remapHostObjsAfterPasteRestricted(ADocument* doc, ElementCutting* cutting,
                                                              RemapHostObjsOptions* options, const DBView* view,
                                                              const kvo::Set<ElementId>* restrictedTo) {
    return remapHostObjsAfterPasteArch(doc, cutting, options, view, restrictedTo);
}
