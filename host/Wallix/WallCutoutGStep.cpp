/*
 * Subtracts an inserted instance from the solids of the element that hosts it. A step stores the
 * id of the outermost instance and whether the user chose the host, and the dependencies, the cut
 * and the queries all start from the instance list derived from that id. Regeneration turns the
 * instances' cuts into cutters, subtracts them from each solid of the host and puts back a solid
 * that would vanish. Queries about what was cut read the face history, so they only make sense
 * after regeneration.
 */
#include "Wallix/WallCutoutGStep.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/Outline.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Wallix/HostInfill.h"
#include "Wallix/HostSolids.h"
#include "Wallix/InsertCutters.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/OldCutIndexes.h"
#include "Wallix/VWall.h"

#include <algorithm>

namespace {

// Takes the cut index out of stored steps that still have one. The step itself has no such member,
// so the value is kept in the document's upgrade notes.
struct OldFields {
    int m_cutIdx;

    // The notes are keyed by host and then by step, so two steps in one host don't overwrite each
    // other. Without a document or a host element the value is dropped.
    static void keepCutIdx(const WallCutoutGStepBase& step, int cut, const ClassUpgradeContext& context) {
        const Element* host = context.getTopLevelObjectAsElement();
        if (context.getDocument() && host)
            getUpgradeNotes<OldCutIndexes>(context.getDocument()).ofHosts[host->getId()][step.getId()] = cut;
    }
};

}  // namespace

A_CLASS_DEF(WallCutoutGStepBase, GeomStep, A_ABSTRACT)
A_FIELDS(WallCutoutGStepBase, 1, A_F(m_insertId), A_F(m_isExplicit),
         A_RETIRED(OldFields, m_cutIdx, OldFields::keepCutIdx))
A_CLASS_DEF(WallCutoutGStep, WallCutoutGStepBase, A_CREATE)
A_FIELDS(WallCutoutGStep, 1)

WallCutoutGStepBase::WallCutoutGStepBase(Element* host, ElementId insertId, bool isExplicit)
    : GeomStep(host), m_insertId(insertId), m_isExplicit(isExplicit) {}

// ---- Finding and removing -----------------------------------------------------------------------------------------

const WallCutoutGStepBase* WallCutoutGStepBase::findWallCutoutGStepBase(const Element* host, ElementId insertId,
                                                                        int* stepId, bool implicit, bool chosenByUser) {
    // A null host is allowed and gives null, which also lets remove end at once for it.
    if (!host || !host->hasGeomSteps())
        return nullptr;
    for (const GeomStep* step : host->getGeomSteps().getGList(GStepType::Cut)) {
        const auto* cutout = asKindOf<WallCutoutGStepBase>(step);
        // Each flag admits one kind of step. With implicit true and chosenByUser false, an
        // explicit step of the same insert is skipped; with both false nothing is ever found.
        if (!cutout || cutout->m_insertId != insertId || !(cutout->m_isExplicit ? chosenByUser : implicit))
            continue;
        // The id is written only on success, so callers must test the returned pointer before they
        // use it.
        if (stepId)
            *stepId = cutout->getId();
        return cutout;
    }
    return nullptr;
}

void WallCutoutGStepBase::remove(Element* host, ElementId insertId, bool implicit, bool chosenByUser) {
    // Searches from the start after each removal, because removing a step changes the list that
    // the search walks. An insert can have an implicit and an explicit step here, and the loop
    // ends when no requested kind is left.
    while (const auto* step = findWallCutoutGStepBase(host, insertId, nullptr, implicit, chosenByUser)) {
        host->preTouch();
        host->getGeomStepsForWrite().removeGStep(step->getId());
        if (HostInfill::find(host->getDocument(), host->getId(), insertId))  // there is no hole left to fill
            host->markAtomTouched(AtomType::HostInfills);
    }
}

// Counts only steps of the concrete class; another step derived from the base doesn't make this
// true.
bool WallCutoutGStep::hasWallCutoutGStep(const Element* element) {
    if (element && element->hasGeomSteps())
        for (const GeomStep* step : element->getGeomSteps().getGList(GStepType::Cut))
            if (asKindOf<WallCutoutGStep>(step))
                return true;
    return false;
}

// The return value depends on asError alone: an error gives Err_Failure so that the caller can
// stop, a warning gives Err_Success. The message is handed over to the document in both cases.
Err WallCutoutGStepBase::reportWallCutoutGStepFailure(bool asError, ADocument* doc, bool offerDeletion,
                                                      bool ignoreAtoms, ElementId insertId, ElementId hostId,
                                                      const FailureDefinitionId& failure) {
    Owner<FailureMessage> message(new FailureMessage(failure));
    message->setFailingElement(insertId);
    if (hostId.isValid())
        message->setAdditionalElements({hostId});
    // The insert or its type may not be found; the message is then posted without a type name.
    const Element* insert = doc->getElement(insertId);
    if (const Element* type = insert ? doc->getElement(insert->getTypeId()) : nullptr) {
        AString name;
        message->setMessageString(type->getName(&name));
    }
    message->setShouldIgnoreAtoms(ignoreAtoms);
    if (offerDeletion)
        message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(insertId));
    if (asError)
        doc->postError(std::move(message));
    else
        doc->postFailure(std::move(message));
    return asError ? Err_Failure : Err_Success;
}

// ---- Cuts of an instance ------------------------------------------------------------------------------------------

Arr<const InsertableInst*> WallCutoutGStepBase::getCuttingInstances() const {
    Arr<const InsertableInst*> instances;
    // If the id doesn't lead to an insertable instance, the list stays empty and the step has no
    // cutters.
    if (const auto* outermost = asKindOf<InsertableInst>(getOtherElement(m_insertId)))
        instances.push_back(outermost);
    // Breadth-first walk over a list that grows meanwhile, hence the index and the size read anew
    // on each pass. A door with nested A and B, where A contains C, gives door, A, B, C. The check
    // for duplicates keeps a shared instance from cutting twice and would also end a cycle.
    for (int i = 0; i < instances.size(); ++i) {
        Arr<ElementId> nested;
        instances[i]->getSubComponentIds(&nested);
        for (ElementId id : nested)
            if (const auto* instance = asKindOf<InsertableInst>(getOtherElement(id)))
                if (!instances.contains(instance))
                    instances.push_back(instance);
    }
    return instances;
}

void WallCutoutGStepBase::getMyCutIdcs(Arr<std::pair<ElementId, int>>* cuts) const {
    for (const InsertableInst* instance : getCuttingInstances())
        for (int i = 0; i < instance->getNumCutsFromSymbol(); ++i) {
            // The reference tells findCutHost which cut is meant. A cut counts if a valid host
            // results for this element and this kind of step; if only the second of three cuts
            // does, the pair added has index 1.
            int reference = -1;
            if (instance->getCutFromSymbol(i, nullptr, nullptr, &reference) &&
                instance->findCutHost(reference, getElement()->getId(), m_isExplicit).isValid())
                cuts->push_back({instance->getId(), i});
        }
}

// Drops the result of the search; regen calls findInsertCutters itself because it has to report a
// failure.
void WallCutoutGStepBase::findCutters(std::vector<InsertCutter>* cutters, GStepType::Enum uncut) const {
    findInsertCutters(*getElement(), getCuttingInstances(), m_isExplicit, cutters, uncut);
}

void WallCutoutGStepBase::makeCutters(OwnerArr<Geometry>* cutters, GStepType::Enum uncut) const {
    Outline box;
    // Outline cutters have no extent of their own that fits the host, so the box of all its uncut
    // solids is gathered before any of them is turned into a solid.
    for (const Geometry* solid : findUncutSolids(*getElement(), uncut))
        solid->addToBBox(&box);
    std::vector<InsertCutter> found;
    findCutters(&found, uncut);
    // Solids are moved out of the local list and now belong to the caller. An outline for which no
    // solid can be made is left out.
    for (InsertCutter& cutter : found)
        if (Owner<Geometry> solid = cutter.solid
                                        ? std::move(cutter.solid)
                                        : makeCutterThrough(box, *cutter.outline, cutter.direction, cutter.span))
            cutters->append(std::move(solid));
}

bool WallCutoutGStepBase::hasTrueBoolean() const {
    for (const InsertableInst* instance : getCuttingInstances())
        for (int i = 0; i < instance->getNumComplexCutsFromSymbol(); ++i) {
            // Complex cuts are numbered separately from the loops in getMyCutIdcs, but their host
            // is resolved in the same way.
            int reference = -1;
            instance->getComplexCutInfoFromSymbol(i, &reference, nullptr);
            if (instance->findCutHost(reference, getElement()->getId(), m_isExplicit).isValid())
                return true;
        }
    return false;
}

// ---- Results ------------------------------------------------------------------------------------------------------

bool anyFacesActiveFromGStep(const Geometry* solid, const GeomStep* step) {
    FaceHist history;
    // A null solid fails the loop condition at once, so the answer is false.
    for (int i = 0; solid && i < solid->getNumFaces(); ++i)
        if (step->getFaceHistForId(solid->getFace(i)->getTag(), &history))
            return true;
    return false;
}

bool WallCutoutGStepBase::didCutSomethingExt(const Element* host, const Geometry* solid) const {
    // A given solid takes precedence and the host is then ignored. The host's geometry is read
    // only if there is no solid; if both are null, null is passed on and the result is false.
    return anyFacesActiveFromGStep(solid || !host ? solid : host->getGeometry(), this);
}
bool WallCutoutGStepBase::didCutSomething() const { return didCutSomethingExt(getElement(), nullptr); }

Err WallCutoutGStepBase::getCutterTagFromMyTag(int tag, int* cutterTag) const {
    FaceHist history;
    // The third history entry is tested as a cutter key, and only void keys pass. The output stays
    // untouched if the face isn't a copied one or comes from another kind of cutter.
    if (!getFaceHistForIdAndType(tag, FaceHistoryKind::CopiedFace, &history) || !InsertCutter::isVoidKey(history[2]))
        return Err_NotFound;
    *cutterTag = history[1];
    return Err_Success;
}

// ---- The cut ------------------------------------------------------------------------------------------------------

namespace {

// Whether a point is outside an infinite cylinder round the cutter, along its direction.
bool isBeside(const XYZ& point, const InsertCutter& cutter) {
    Outline box;
    if (cutter.solid)
        cutter.solid->addToBBox(&box);
    else
        cutter.outline->getBBox(&box);
    const XYZ away = point - box.getCenter();
    // Half the box diagonal plus a small margin, so that points on the boundary count as possibly
    // cut. A box from (0,0,0) to (3,4,0) has a diagonal of 5 and gives 2.501.
    const double radius = 0.5 * vecDist(box.getMin(), box.getMax()) + 1e-3;
    // For an outline, the cross product gives the distance from the axis, which requires a
    // direction of unit length. A solid cutter is bounded, so the plain distance to its centre is
    // used, which makes the region a sphere.
    return vecLength(cutter.solid ? away : vecCross(away, cutter.direction)) > radius;
}

// False if at least one corner of each solid is certain to remain.
bool mayTakeAll(const std::vector<InsertCutter>& cutters, const GRep& graphics) {
    const auto stays = [&](const Geometry* solid) {
        // One corner beside every cutter is enough. Without cutters the first edge already
        // qualifies, while a solid without edges is never certain to stay; errors therefore only
        // cost an unneeded copy.
        for (int i = 0; i < solid->getNumEdges(); ++i)
            if (std::all_of(cutters.begin(), cutters.end(), [&](const InsertCutter& cutter) {
                    return isBeside(solid->getEdge(i)->getVertex(0), cutter);
                }))
                return true;
        return false;
    };
    const Arr<const Geometry*> solids = findSolids(graphics);
    return !std::all_of(solids.begin(), solids.end(), stays);
}

}  // namespace

// The lookups above walk the host's list for this type, so they find the step only while both
// agree.
int WallCutoutGStepBase::getGStepType() const { return GStepType::Cut; }

// The cut depends on the instance's type and position, and on the other elements there.
void WallCutoutGStepBase::getParents(Arr<Atom>* parents) const {
    for (const InsertableInst* instance : getCuttingInstances()) {
        // Other elements cut by the instance matter in their state after joining. The step's own
        // host is left out, since the step would otherwise depend on its own element.
        for (ElementId host : instance->getCutElements(-1))
            if (host.isValid() && host != getElement()->getId())
                parents->push_back(GeomStepList::snapshotAtom(host, GStepType::Join));
        if (const ElementId host = instance->findCutHost(-1, getElement()->getId(), m_isExplicit);
            host.isValid() && host != getElement()->getId())
            parents->push_back(Atom(AtomType::InstanceTransform, host));
        parents->push_back(Atom(AtomType::ExplicitHosts, instance->getId()));
        parents->push_back(Atom(AtomType::SettledType, instance->getId()));
        parents->push_back(Atom(AtomType::TypeInUse, instance->getId()));
        parents->push_back(Atom(AtomType::InstanceTransform, instance->getId()));
        if (const ElementType* type = instance->getSymbol())
            parents->push_back(CopyGeomToInstGStep::getSolidsAtom(*type));
    }
}

constexpr FailureDefinitionId kNothingLeft{"2E9A6C1D-8F47-4B35-A0D2-5C71E3B8F964"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kNothingLeft, FailureSeverity::Warning, {"String_Wallix_NothingLeft", 60511});

// Solids stay uncut if nothing would be left or the cut fails. Infills may be removed completely.
Err WallCutoutGStepBase::regen(Element* host) {
    if (!host->getGRep())
        return Err_Success;
    std::vector<InsertCutter> cutters;
    // A failure while collecting doesn't stop the cut: the cutters that were found are still
    // applied, and the warning follows at the end.
    bool failed = !findInsertCutters(*host, getCuttingInstances(), m_isExplicit, &cutters), takesAll = false;
    // The uncut solids are only kept if everything might be removed. Always keeping them would take most of the time in
    // a wall with many inserts.
    const bool mayBeRefused = !asKindOf<HostInfill>(host) && mayTakeAll(cutters, *host->getGRep());
    // Must be taken before the loop below changes the solids. It stays null for infills, which is
    // what allows them to end up empty.
    const SharedConst<GRep> uncut = mayBeRefused ? host->getSharedGRep() : nullptr;
    const Arr<Geometry*> solids = findSolids(host);
    for (int i = 0; i < solids.size(); ++i) {
        // Set before the cut, because the later checks look for faces attributed to this step.
        solids[i]->setGenerator(this);
        // The cut runs for each solid even after one has failed, as this operator doesn't
        // short-circuit.
        failed |= cut(solids[i], cutters) != Err_Success;
        if (solids[i]->hasFaces() || !uncut)
            continue;
        // Solids are matched by index, so both lists must have the same order. If a wall has two
        // solids and the opening swallows the second, the first keeps its hole, the second is
        // restored and the warning appears.
        solids[i]->acquireGeometry(Owner<Geometry>(new Geometry(*findSolids(*uncut)[i])));
        takesAll = true;
    }
    // One message at most per regeneration, and the one about nothing being left wins. The step
    // still returns success, so the host stays usable.
    if (failed || takesAll)
        reportWallCutoutGStepFailure(false, getDocument(), true, false, m_insertId, host->getId(),
                                     takesAll ? kNothingLeft : CutFailures::CannotCutInstanceOutWarn);
    else
        warnIfBeside(*host, !cutters.empty());
    return Err_Success;
}

namespace {

// Whether another insert has already cut there, for instance a window that is being replaced, or one from another
// option.
bool isCutBefore(const WallCutoutGStepBase& cutout, const Element& host) {
    OwnerArr<Geometry> cutters;
    cutout.makeCutters(&cutters);
    // Tests against the uncut solids: if the cutters meet those although this step made no faces,
    // something else has already removed the material.
    const Arr<const Geometry*> uncut = findUncutSolids(host);
    return std::ranges::any_of(cutters, [&](const Geometry* cutter) { return cutsAnyOf(*cutter, uncut); });
}

}  // namespace

// Warns about a door next to its wall, which would otherwise go unnoticed. Inserts that have several hosts or have just
// moved to another one aren't checked here, and neither are copies that views create of the host.
void WallCutoutGStepBase::warnIfBeside(const Element& host, bool hasCutters) const {
    const auto* insert = asKindOf<InsertableInst>(getOtherElement(m_insertId));
    const auto* wall = asKindOf<VWall>(&host);
    if (m_isExplicit || getOtherElement(host.getId()) != &host || !wall || !insert ||
        insert->getCutElements(-1) != Arr<ElementId>{host.getId()})
        return;
    // Without cutters, it either makes no hole or is beyond the end of the wall.
    if (!hasCutters && (insert->getNumCutsFromSymbol() == 0 || instanceOverlapsWall(insert, wall)))
        return;
    const Arr<const Geometry*> solids = findSolids(*host.getGRep());
    const bool cuts = std::any_of(solids.begin(), solids.end(),
                                  [this](const Geometry* solid) { return anyFacesActiveFromGStep(solid, this); });
    // A door placed in the opening of a window makes no faces of its own, but its cutters meet the
    // uncut wall, so false is passed. True needs both tests to fail.
    updateInsertHostWarning(getDocument(), host.getId(), m_insertId, !cuts && !isCutBefore(*this, host));
}

Err WallCutoutGStepBase::cut(Geometry* solid, const std::vector<InsertCutter>& cutters) {
    // Operands only point into the cutters, which must outlive the call. They are used again for
    // the host's next solid, hence the operation that copies its second operands.
    std::vector<SecondOperand> operands;
    for (const InsertCutter& cutter : cutters)
        operands.push_back({.solid = cutter.solid.get(),
                            .outline = cutter.outline.get(),
                            .direction = cutter.direction,
                            .from = cutter.span.low,
                            .to = cutter.span.high,
                            .index = cutter.key});
    BooleanOptions options;
    options.keepFormerLoops = true;
    return booleanSolidsCopySecondOperands(solid, &operands, BooleanOperation::Difference, options);
}

// ---- Deletion -----------------------------------------------------------------------------------------------------

void WallCutoutGStepBase::addDeletionParentsGStep(DeletionParentsArgs*, kvo::Set<ElementId>*,
                                                  kvo::Set<ElementId>* referenced) const {
    // The insert is listed as referenced and not as a parent.
    if (referenced)
        referenced->insert(m_insertId);
}

bool WallCutoutGStepBase::updateForDeletionGStep(UpdateForDeletionArgs*,
                                                 const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    // Only the outermost instance decides; deleting a nested one gives false here.
    return isDeleted(m_insertId);
}

void WallCutoutGStepBase::getGeneratingElementIds(kvo::Set<ElementId>* ids) const { ids->insert(m_insertId); }
