// Decides which panels and which of their parts have trimming steps.
#define A_SOURCE "Elem\\CutBorderTileGStep"
#include "Adaptive/CutBorderTileGStep.h"
#include "Formex/Geometry.h"
#include "Formex/SolidQueries.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/CallLater.h"

A_CLASS_DEF(CutBorderTileGStepAdder, FamSubInstGStepAdder, A_CREATE)
A_FIELDS(CutBorderTileGStepAdder, 1, A_F(m_cutterType), A_F(m_oGeom))

namespace {

// The panel's step gets this value, and the steps of its parts take it over from there.
constexpr int kCutterType = 1;

// Returns the first match in list order, or null. Only Join steps are searched, which is the type
// that CutBorderTileGStepBase reports, so a step class that reports another type would not be
// found. Derived classes match as well: asking for the base class finds any of the trimming steps.
template <class Step, class Test>
const Step* findStep(const Element* element, Test test) {
    for (const GeomStep* step : element->getGeomSteps().getGList(GStepType::Join))
        if (const auto* found = asKindOf<Step>(step); found && test(*found))
            return found;
    return nullptr;
}

const CutBorderTileGStep* findCutBorderTileGStep(const Element* panel) {
    return findStep<CutBorderTileGStep>(panel, [](const auto&) { return true; });
}
const CutBorderTileGStepStandalone* findCutBorderTileGStepStandalone(const Element* part) {
    return findStep<CutBorderTileGStepStandalone>(part, [](const auto&) { return true; });
}
// A part can have several replicas, one for each trimming step of its containing instance, so the
// class alone doesn't identify the right one.
const CutBorderTileReplicaGStep* findCutBorderTileReplicaGStep(const Element* part, int superGStepId) {
    return findStep<CutBorderTileReplicaGStep>(
        part, [&](const CutBorderTileReplicaGStep& step) { return step.getSuperGStepId() == superGStepId; });
}

// `superGStepId` is the step of the panel or of the part that contains this one; -1 for the panel itself. Each instance
// is visited once, because parts in a damaged file may contain each other.
void addCutBorderTileGStep(FamilyInstance* instance, int cutterType, int superGStepId, kvo::Set<ElementId>* seen) {
    if (!seen->insert(instance->getId()).second)
        return;
    const GeomStep* step = nullptr;
    if (superGStepId == -1)
        step = findCutBorderTileGStep(instance);
    else
        step = findCutBorderTileReplicaGStep(instance, superGStepId);
    // A step that is already there is kept with its id, and the walk still goes on to the parts.
    // Running this again therefore fills gaps further down without adding anything twice.
    int stepId = step ? step->getId() : -1;
    if (!step) {
        Owner<GeomStep> added;
        if (superGStepId == -1)
            added.reset(new CutBorderTileGStep(instance, cutterType));
        else
            added.reset(new CutBorderTileReplicaGStep(instance, cutterType, superGStepId));
        // The id of the new step is what the replicas one level down refer to. If the panel's step
        // gets id 7, its parts get replicas that point to 7; if such a replica gets id 3, the
        // parts inside that part point to 3. So the containing instance must have its step before
        // its parts are visited.
        stepId = instance->getGeomStepsForWrite().addGStep(std::move(added));
    }
    // Done for existing steps, too, since an instance with a trimming step also needs its copy
    // step; syncCutBorderTileReplicaGSteps counts a lack of it as missing.
    CopyGeomToInstGStep::addCopyGeomToInstGStep(instance);
    for (const auto& [id, index] : instance->getSubInstTable())
        if (auto* part = instance->getDocument()->getElementAs<FamilyInstance>(id))
            addCutBorderTileGStep(part, cutterType, stepId, seen);
}

void addCutBorderTileGSteps(FamilyInstance* panel) {
    // The set lasts for one walk only, so that a later call can visit the same instances again.
    kvo::Set<ElementId> seen;
    addCutBorderTileGStep(panel, kCutterType, -1, &seen);
}

// Called after all steps have run, because a panel may briefly be off the border in the middle of a transaction.
void addOrRemoveCutBorderTileGSteps(FamilyInstance* panel) {
    const CutBorderTileGStep* present = findCutBorderTileGStep(panel);
    // The state is tested again here instead of being passed in, because it may have changed since
    // the call was queued.
    if (isBorderTileToTrim(panel)) {
        addCutBorderTileGSteps(panel);
    } else if (present) {
        // Both removals read the id from `present`, which doesn't outlive removeGStep, so the
        // trimming step must go last. The replicas on the parts aren't touched here: they remove
        // themselves in their own regen once they no longer find this step.
        removeCopyStepFromInst(panel, present->getId());
        panel->getGeomStepsForWrite().removeGStep(present->getId());
    }
}

}  // namespace

// ---- The panel -----------------------------------------------------------------------------------------------------

AddRemoveCutBorderTileGStep::AddRemoveCutBorderTileGStep(ElementId panelId)
    : RegenStep(AtomType::BorderTileCut, panelId) {}

void AddRemoveCutBorderTileGStep::getOrderOnlyParents(const ControlledConstDocAccess&, Arr<Atom>* parents) const {
    parents->push_back(Atom(AtomType::SettledType, getElementId()));
}

Err AddRemoveCutBorderTileGStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* panel = doc->getElementAs<FamilyInstance>(getElementId());
    // With a list, the call only reports what the step depends on and changes nothing. Without
    // one, it does the work. The panel may be null in both cases.
    if (parents) {
        parents->push_back(Atom(AtomType::TypeInUse, getElementId()));
        parents->push_back(Atom(AtomType::TypeChoice, getElementId()));
        if (panel)
            addTileAtoms(panel, parents);
        return Err_Success;
    }
    // Work is queued only if the wanted and the present state differ: a border panel without a
    // step, or a step on a panel that no longer needs it. If both agree, or the panel is gone, the
    // step did nothing.
    if (panel && isBorderTileToTrim(panel) != (findCutBorderTileGStep(panel) != nullptr))
        callLater<addOrRemoveCutBorderTileGSteps>(*panel);
    else
        setStepDidNothing();
    return Err_Success;
}

bool addMissingCutBorderTileGStep(FamilyInstance* panel) {
    if (findCutBorderTileGStep(panel) || !isBorderTileToTrim(panel))
        return false;
    // Adds the steps at once, where the regeneration step would queue the work.
    addCutBorderTileGSteps(panel);
    return true;
}

// ---- Parts that use their panel's step -----------------------------------------------------------------------------

namespace {

// Whether the part lacks steps. They are added to `toChange` unless it is null.
bool syncCutBorderTileReplicaGSteps(const FamilyInstance* part, FamilyInstance* toChange) {
    if (!part)
        return A_WARNED(false, "NULL input");
    const FamilyInstance* super = part->getSuperInstance();
    if (!super)
        return A_WARNED(false, "This is not a sub-instance!");
    bool isAnyWanted = false, isAnyMissing = false;
    // Only the directly containing instance is examined, and its replicas count like a panel's own
    // step. Nested parts must therefore be handled from the outside in: while the outer part lacks
    // its replica, the inner part appears to lack nothing.
    for (const GeomStep* step : super->getGeomSteps().getGList(GStepType::Join)) {
        const auto* cut = asKindOf<CutBorderTileGStepBase>(step);
        if (!cut)
            continue;
        isAnyWanted = true;
        // Steps are matched by id. If the containing instance has trimming steps 4 and 9 and the
        // part has a replica for 4, only the one for 9 is missing.
        if (findCutBorderTileReplicaGStep(part, cut->getId()))
            continue;
        isAnyMissing = true;
        if (toChange)
            toChange->getGeomStepsForWrite().addGStep(
                new CutBorderTileReplicaGStep(toChange, cut->getCutterType(), cut->getId()));
    }
    // One copy step serves all replicas, so it is checked once after the loop, and only if there
    // is something to trim.
    if (isAnyWanted && !CopyGeomToInstGStep::getCopyStep(part)) {
        isAnyMissing = true;
        if (toChange)
            CopyGeomToInstGStep::addCopyGeomToInstGStep(toChange);
    }
    return isAnyMissing;
}

}  // namespace

// The part is passed twice, once to read and once to change. The result tells what was missing
// before the call, not what is missing after it.
bool addMissingCutBorderTileReplicaGSteps(FamilyInstance* part) { return syncCutBorderTileReplicaGSteps(part, part); }
bool hasMissingCutBorderTileReplicaGSteps(const FamilyInstance* part) {
    return syncCutBorderTileReplicaGSteps(part, nullptr);
}

// ---- Parts with their own cutter -----------------------------------------------------------------------------------

CutBorderTileGStepAdder::CutBorderTileGStepAdder() = default;
CutBorderTileGStepAdder::~CutBorderTileGStepAdder() = default;
CutBorderTileGStepAdder::CutBorderTileGStepAdder(int cutterType, Owner<Geometry> cutter)
    : m_cutterType(cutterType), m_oGeom(std::move(cutter)) {}

// A panel nested in a family has a cutter. So does a part of it, through its panel.
Owner<FamSubInstGStepAdder> getCutBorderTileGeometry(Element* superInstance) {
    // Any kind of trimming step will do, so this works for a panel as well as for a part of one.
    // Null is passed for the solids, which makes a panel's step build a cutter that also spans the
    // parts.
    const auto* step = findStep<CutBorderTileGStepBase>(superInstance, [](const auto&) { return true; });
    Owner<Geometry> cutter;
    bool trimAway = false;
    if (step)
        step->getCutter(&cutter, superInstance, &trimAway, nullptr);
    // `step` can't be null where it is used, since a cutter exists only if a step was found. The
    // adder takes over the cutter.
    return Owner<FamSubInstGStepAdder>(
        cutter && !trimAway ? new CutBorderTileGStepAdder(step->getCutterType(), std::move(cutter)) : nullptr);
}

FamSubInstGStepAdder* CutBorderTileGStepAdder::clone() const {
    // The clone gets its own copy of the cutter, because each adder owns its geometry. An adder
    // without geometry gives a clone without geometry.
    return new CutBorderTileGStepAdder(m_cutterType, m_oGeom ? m_oGeom->copy() : Owner<Geometry>());
}

bool CutBorderTileGStepAdder::needsGSteps(const FamilyInstance* part) const {
    return !findCutBorderTileGStepStandalone(part);
}

void CutBorderTileGStepAdder::addGSteps(FamilyInstance* part) const {
    if (!m_oGeom) {
        A_WARN("No Geometry");
        return;
    }
    CopyGeomToInstGStep::addCopyGeomToInstGStep(part);
    // Each part's step gets its own copy, and the adder keeps its geometry for further parts and
    // for later comparison. The test prevents a second standalone step on the same part.
    if (needsGSteps(part))
        part->getGeomStepsForWrite().addGStep(new CutBorderTileGStepStandalone(part, m_cutterType, m_oGeom->copy()));
}

void CutBorderTileGStepAdder::getGStepIds(Arr<int>* ids, const FamilyInstance* part) const {
    if (const CutBorderTileGStepStandalone* step = findCutBorderTileGStepStandalone(part))
        ids->push_back(step->getId());
    else
        A_WARN("CutBorderTileGStepStandalone is gone");
}

bool CutBorderTileGStepAdder::isGStepInSync(const FamilyInstance* part, int stepId) const {
    const auto* step = asKindOf<CutBorderTileGStepStandalone>(part->getGeomSteps().findGStep(stepId));
    // A step that is gone counts as in sync, because there is nothing left to update; syncGStep
    // returns false for it as well.
    if (!step)
        return A_WARNED(true, "GStep has disappeared.");
    const Geometry* own = step->getOwnCutter();
    // Starts as true so that a missing cutter on either side, which skips the comparison, counts
    // as out of sync. A failed comparison does, too, and syncGStep then replaces the cutter.
    bool differ = true;
    if (m_oGeom && own &&
        compareGeometries(*m_oGeom, *own, m_oGeom->getEpsCntrl().getVertexEps(), &differ) != Err_Success) {
        A_WARN("Geom comparison failed");
        return false;
    }
    return !differ;
}

bool CutBorderTileGStepAdder::syncGStep(FamilyInstance* part, int stepId) const {
    auto* step = asKindOf<CutBorderTileGStepStandalone>(part->getGeomStepsForWrite().findGStepForWrite(stepId));
    if (!step || !m_oGeom)
        return A_WARNED(false, step ? "No Geometry" : "GStep has disappeared.");
    // The result is true only if the cutter was really replaced, so a step that already matches
    // within the vertex tolerance reports no change.
    if (step->getOwnCutter() && isGStepInSync(part, stepId))
        return false;
    step->setOwnCutter(m_oGeom->copy());
    return true;
}
