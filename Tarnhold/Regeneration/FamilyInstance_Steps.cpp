// The steps that regenerate an instance, and their dependencies.
#define A_SOURCE "Elem\\FamInst"
#include "Adaptive/CutBorderTileGStep.h"
#include "Adaptive/FlexGeomFamRef.h"
#include "Adaptive/ManageFlexGeomFamRef.h"
#include "Adaptive/TilePatternTileFamRef.h"
#include "CurveDrivers/FramingSteps.h"
#include "CurveDrivers/StructCurveDriverBase.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Family/Family.h"
#include "Graphics/FamilyPattern.h"
#include "Hosting/CarryingFaces.h"
#include "Hosting/HostCheckSteps.h"
#include "Hosting/InstanceCuts.h"
#include "Hosting/PhasedHost.h"
#include "Instances/FamilyInstance.h"
#include "Instances/HandleSteps.h"
#include "Instances/InstanceKinds.h"
#include "Instances/SubInstances.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/OffsetPositions.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/CircularInstParams.h"
#include "Parameters/FamInstValueSteps.h"
#include "Placement/InsertableInstTrfRegenStep.h"
#include "Placement/PlacementSteps.h"
#include "Regeneration/InstanceTypeSteps.h"
#include "Regeneration/TitleBlockSchedules.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/PropagatedAtoms.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"
#include "Wallix/WallEmbedWallGStep.h"

namespace {

using Steps = Arr<RegenStep*>;

// Every existing reference contributes its own steps, but only the first one decides whether the
// instance is a panel on a tile pattern, whose border must be cut.
void addReferenceSteps(const FamilyInstance& instance, Steps* steps) {
    for (int i = 0; i < instance.getNumRefs(); ++i)
        if (const FamilyRef* ref = instance.getFamilyRef(i))
            ref->getDetermRegenSteps(&instance, steps);
    if (isTilePatternFamRef(instance.getFamilyRef(0), nullptr))
        steps->append(new AddRemoveCutBorderTileGStep(instance.getId()));
}

void addTypeSteps(const FamilyInstance& instance, Steps* steps) {
    steps->append(new FamilyInstanceGoodSymbolStep(instance.getId()));
    steps->append(new FamInstSymbolStep(instance.getId()));
    steps->append(new FamInstSymbolAndTrfStep(instance.getId()));
}

void addOffsetPositionSteps(const FamilyInstance& instance, Steps* steps) {
    // An offset position may need no step, in which case null is returned and skipped.
    for (int i = 0; i < instance.getNumOffsetPos(); ++i)
        if (RegenStep* step = createConstraintKickerStep(&instance, i))
            steps->append(step);
}

// The step does no work itself. It gives the phases an atom that other steps can wait for and that
// is reached when the phases of the whole or the host change.
void addPhaseStep(const FamilyInstance& instance, Steps* steps) {
    const ElementId whole = instance.getSuperInstanceId();
    const ElementId hostId = findPhasedHostId(instance);
    // A component gets the step in any case. Other instances need both a host with phases and
    // permission to have phases of their own.
    if (!whole.isValid() && (!hostId.isValid() || !instance.allowsPhases_()))
        return;
    // The raw host id is used if the instance has a host, and otherwise the host that was found
    // for phases.
    const ElementId rawId = instance.getHostId().isValid() ? instance.getRawHostId() : hostId;
    auto* step = new DoNothingStep(AtomType::HostPhases, instance.getId());
    // A component takes its phases from its whole and not from the host. For instance, a component
    // of whole 7 on host 9 depends on both phase parameters of 7, and 9 isn't mentioned.
    for (const ElementId param : {ElementId(PHASE_CREATED), ElementId(PHASE_DEMOLISHED)})
        step->addParent(Atom(AtomType::Param, whole.isValid() ? whole : rawId, param.getInt()));
    // Moving the instance to another host changes this parameter, which makes the step run
    // although neither host has changed its phases.
    step->addParent(Atom(AtomType::Param, instance.getId(), HOST_ID_PARAM.getInt()));
    steps->append(step);
}

void addScheduleStep(const FamilyInstance& instance, Steps* steps) {
    if (instance.getCategoryId() == OST_TitleBlocks)
        steps->append(new TitleBlockScheduleStep(instance.getId()));
}

void addFittingSteps(const FamilyInstance& instance, Steps* steps) {
    const ElementId category = instance.getCategoryId();
    const DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
    if ((category == OST_CableTrayFitting || category == OST_ConduitFitting))
        systems.appendRegenSteps(&instance, steps);
}

void addFamilySteps(const FamilyInstance& instance, Steps* steps) {
    steps->append(new FamilyInstanceUpdateForFamReloadStep(instance.getId()));
    steps->append(new FamilyInstanceRoomBoundingUpdateStep(instance.getId()));
}

void addValueSteps(const FamilyInstance& instance, Steps* steps) {
    createFamilyInstanceUpdateFormulasStep(&instance, steps);
    createFamilyInstanceSetParamsFromInputSteps(&instance, steps);
}

void addUserDataSteps(const FamilyInstance& instance, Steps* steps) {
    if (const FamInstUserData* data = instance.getFamInstUserData())
        data->getDetermRegenSteps(&instance, steps);
}

// Collects the atoms after which a host has its final shape for this instance: its own cut order,
// then, as far as they exist, the cuts of wall inserts, the step that cuts it with this instance,
// and the walls embedded in it.
void addCutAtoms(const FamilyInstance& instance, const Element* host, Arr<Atom>* atoms) {
    const ElementId id = host->getId();
    atoms->append(Atom(AtomType::HostCutOrder, id));
    // The cuts of inserts matter only in walls, and only if the type of the instance brings simple
    // or complex cuts.
    if (asKindOf<VWall>(host) && (instance.getNumCutsFromSymbol() > 0 || instance.getNumComplexCutsFromSymbol() > 0))
        atoms->append(Atom(AtomType::WallInsertCuts, id));
    int stepId = -1;
    // The step itself isn't needed. The search is made for stepId, which together with the host's
    // id forms the atom.
    if (WallCutoutGStepBase::findWallCutoutGStepBase(host, instance.getId(), &stepId, true, true))
        atoms->append(Atom(AtomType::GeomStep, id, stepId));
    Arr<const WallEmbedWallGStep*> embedded;
    if (WallEmbedWallGStep::hasEmbedWallStepsFromWall(host, ElementId(), &embedded, true))
        for (int i = embedded.size() - 1; i >= 0; --i)
            atoms->append(embedded[i]->getAtom());
}

// Steps that depend on the instance's cuts wait until its hosts have been cut.
void addCutOrderStep(const FamilyInstance& instance, Steps* steps) {
    // Instances for which this holds get no cut order step, so nothing can wait for their hosts
    // through this atom.
    if (familyLoadedBefore1053(&instance))
        return;
    Arr<Atom> parents;
    if (const Element* host = instance.getHostElem())
        addCutAtoms(instance, host, &parents);
    // Extra hosts can be missing from the document and are then skipped.
    for (ElementId id : instance.getExtraHostIds())
        if (const Element* host = instance.getDocument()->getElement(id))
            addCutAtoms(instance, host, &parents);
    // An instance without hosts gets no step, rather than one without parents.
    if (parents.empty())
        return;
    // This atom has the same type as the first one taken from each host. If a host is itself an
    // instance with hosts, the orders therefore form a chain: the innermost instance waits for its
    // host, which waits for its own.
    auto* step = new DoNothingStep(AtomType::HostCutOrder, instance.getId());
    step->setParents(parents);
    steps->append(step);
}

// The step that creates components is listed before the steps of the components themselves, since
// steps that don't depend on each other run in the order of the list.
void addSubInstanceSteps(const FamilyInstance& instance, Steps* steps) {
    steps->append(makeCreateSubInstsStep(&instance));
    if (isValidFamInstForFlexGeomFamRef(&instance))
        steps->append(new ManageFlexGeomFamRefStep(instance.getId()));
    getSubInstRegenSteps(&instance, steps);
}

void addCurveDriverSteps(const FamilyInstance& instance, Steps* steps) {
    if (const CurveDriver* driver = instance.getCurveDriver())
        driver->getDetermRegenSteps(&instance, steps);
    // Framing gets this step even if it has no curve driver.
    if (instance.getCategoryId() == OST_StructuralFraming)
        steps->append(new RefLevelStep(instance.getId()));
}

void addTransformStep(const FamilyInstance& instance, Steps* steps) {
    steps->append(new InsertableInstTrfRegenStep(instance.getId()));
}

void addFaceSteps(const FamilyInstance& instance, Steps* steps) {
    if (instance.getPointOnFaceDriver())
        steps->append(new PointOnFaceDriverRegenStep(instance.getId()));
}

void addColumnStep(const FamilyInstance& instance, Steps* steps) {
    if (instance.getCategoryId() == OST_Columns)
        steps->append(new SetSubstituteFaceMapStep(instance.getId()));
}

// Instances that cut their host need no position check, because they are inside their own opening.
void addHostCheckSteps(const FamilyInstance& instance, Steps* steps) {
    steps->append(new CheckMultiHostCutStep(instance.getId()));
    const FamilyBase* family = instance.getFamInstFamilyBase();
    // Without a family, the instance counts as one that can't cut, so the position check below
    // isn't dropped.
    const bool mayCut = family && (family->hasAnyCuts() || family->hasAnyComplexCuts());
    // One of three reasons is enough for a check: the instance asks for it, a host carries it, or
    // a component does. The check is dropped only if the family has cuts and the instance can
    // really cut its host; a family with cuts whose host can't be cut is still checked.
    if ((needsPositionCheckWRTHost(&instance, false) || getCarryingHostId(&instance).isValid() ||
         getCarryingComponentId(&instance).isValid()) &&
        !(mayCut && canInstanceCutHost(&instance, instance.getDocument()->getElement(instance.getHostId2Cut()))))
        steps->append(new CheckPositionWRTHostStep(instance.getId()));
}

// One step for each parameter that chooses an element type, so that a change of one doesn't need
// the others to be checked.
void addValueCheckSteps(const FamilyInstance& instance, Steps* steps) {
    for (ElementId param : getElementTypeInstanceParamIds(&instance))
        steps->append(new ValidateInstanceParamChangeForElementTypeStep(instance.getId(), param));
}

// Steps are listed in this order and, if they don't depend on each other, also run in it. If there are two steps for
// the same atom, the first one counts: the line of a part is determined by its component.
constexpr void (*s_steps[])(const FamilyInstance&, Steps*) = {
    &addReferenceSteps, &addSubInstanceSteps,  &addCurveDriverSteps, &addTypeSteps,    &addOffsetPositionSteps,
    &addPhaseStep,      &addFaceSteps,         &addColumnStep,       &addScheduleStep, &addFittingSteps,
    &addFamilySteps,    &addValueSteps,        &addUserDataSteps,    &addCutOrderStep, &addTransformStep,
    &addHostCheckSteps, &addTypeFollowUpSteps, &addValueCheckSteps,
};

}  // namespace

void FamilyInstance::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    // Without a type, nothing can be built, so no steps are listed, not even those of the base
    // class. This is expected for transient instances; for others, a warning is given.
    if (!getComputedSymbol()) {
        if (!isTransient())
            A_WARN("Non-transient instance without symbol");
        return;
    }
    for (auto addSteps : s_steps)
        addSteps(*this, steps);
    // This step may not be needed, in which case the owner is empty.
    if (Owner<RegenStep> step = createFamInstanceParamsStep())
        steps->append(step.release());
    // The base class comes last. As the first step for an atom counts, the steps listed above take
    // precedence over its own.
    InsertableInst::getDetermRegenSteps(steps);
}

namespace {

// The atoms that the functions below, curve drivers and connectors react to. User data may react to others.
constexpr int kPassedOn[] = {
    AtomType::ShapeHandle,   AtomType::WorkPlaneOrigin,   AtomType::OffsetPositionStep, AtomType::CurveEndPoint,
    AtomType::Curve,         AtomType::ControlJoin,       AtomType::PrimaryBeamJoin,    AtomType::RefLevelHeight,
    AtomType::ColumnEndMove, AtomType::ColumnLevelOffset, AtomType::ConnectorPosition,  AtomType::AirTerminal};
// Host phases appear only in this list, while shape handles and air terminals are in both. An atom
// type missing here is filtered out before the functions in propagateStep can see it in the second
// pass.
constexpr int kPassedOnAgain[] = {AtomType::ShapeHandle, AtomType::HostPhases, AtomType::AirTerminal};

// Tells for which instances the two lists are complete, so that others can know beforehand that an
// atom will lead to nothing.
class InstancePassesOn : public PropagatedAtoms {
public:
    using PropagatedAtoms::PropagatedAtoms;
    // User data with its own propagateStep may react to atom types outside the lists, so the lists
    // don't hold for such instances. The cast relies on the run-time class given to the constant
    // below.
    bool holdsFor(const Element& instance) const override {
        const FamInstUserData* data = static_cast<const FamilyInstance&>(instance).getFamInstUserData();
        return !data || !data->overridesPropagateStep();
    }
};
const InstancePassesOn kInstancePassesOn(FamilyInstance::s_GetARunTimeClass(), kPassedOn, kPassedOnAgain);

}  // namespace

// Adds the steps that follow from a touched atom and tells whether there were any. Handles,
// placement, the curve driver and the base class take part in both passes, offset positions and
// user data only in the first.
bool FamilyInstance::propagateStep(const Atom& atom, RegenStepRepository* repository, bool secondPass, int mode) const {
    const bool hasPropagatingData = m_oFamInstUserData && m_oFamInstUserData->overridesPropagateStep();
    // A quick exit for atoms that nothing here reacts to. It also skips the base class, so a new
    // reaction in one of the functions below needs its atom type in the lists above.
    if (!hasPropagatingData && !kInstancePassesOn.mayPropagate(atom.getType(), secondPass))
        return false;
    bool added = propagateHandleSteps(this, atom, repository, secondPass);
    // The call stands before the "or", so that it runs even if steps have already been added. The
    // other way round, the first success would suppress the functions after it.
    added = propagatePlacementSteps(this, atom, repository, secondPass) || added;
    if (m_pCurveDriver)
        added = m_pCurveDriver->propagateStep(this, atom, repository, secondPass, mode) || added;
    if (!secondPass) {
        if (!isTransient())
            added = propagateOffsetPosSteps(this, atom, repository) || added;
        // The type is looked up only for user data that propagates. Other instances count as
        // non-structural, which keeps the call below away from data that is missing or doesn't
        // take part.
        const StructuralType::Enum use = hasPropagatingData ? getStructTypeFromSymbol_(getMasterFamilySymbol(), this)
                                                            : StructuralType::NonStructural;
        // Relies on the order of the enumeration: what lies from Beam to Footing is passed to the
        // user data.
        if (use >= StructuralType::Beam && use <= StructuralType::Footing)
            added = m_oFamInstUserData->propagateStep(this, atom, repository, false, mode) || added;
    }
    return InsertableInst::propagateStep(atom, repository, secondPass, mode) || added;
}

// ---- Dependencies between elements -------------------------------------------------------------------------------

void FamilyInstance::getNonDetermPropChildren(kvo::Set<ElementId>* children) const {
    if (m_oFamInstUserData)
        m_oFamInstUserData->getNonDetermPropChildren(this, children);
    // Only the points are wanted here, so null is passed for the coordinate system, whereas the
    // finish depends on both.
    if (Arr<ElementId> points; hasFlexGeomPointElems(this, &points, nullptr))
        children->insert(points.begin(), points.end());
    InsertableInst::getNonDetermPropChildren(children);
}

void FamilyInstance::getDependencyParents(kvo::Set<ElementId>* parents) const {
    if (m_oFamInstUserData)
        m_oFamInstUserData->getDependencyParents(this, parents);
    // The user data adds to the set and doesn't replace what the base class contributes.
    InsertableInst::getDependencyParents(parents);
}

// Hands on the dependencies of the work plane reference. Err_NotApplicable tells the caller that
// there are none to follow: the instance shouldn't have an associated plane, its driver computes
// the plane itself, or the plane isn't in the document.
Err FamilyInstance::getSketchPlaneParents(Arr<Atom>* parents) const {
    const StructCurveDriverBase* driver = getStructCurveDriverBase();
    if (!shouldHaveAssocSketchPlane() || (driver && driver->hasComputedSketchPlane(this)))
        return Err_NotApplicable;
    const ADocument* doc = getDocument();
    const auto* plane = doc->getElementAs<SketchPlane>(m_assocSketchPlaneId);
    return plane ? RestrictedSketchPlaneRefAccess(*plane).getPlaneRefParents(doc, parents) : Err_NotApplicable;
}

// The parameter belongs to the analytical model and not to the instance. Whatever isn't a column
// uses the beam parameter, including instances of other structural types.
Atom FamilyInstance::getRigidLinksAtom() const {
    const bool isColumn = getStructTypeFromSymbol_(getMasterFamilySymbol(), this) == StructuralType::Column;
    const ElementId param(isColumn ? STRUCTURAL_ANALYTICAL_COLUMN_RIGID_LINK : STRUCTURAL_ANALYTICAL_BEAM_RIGID_LINK);
    return Atom(AtomType::Param, getAnalyticalModelIdImpl_(), param.getInt());
}

void FamilyInstance::notifyLengthChange() const {
    // Without a curve driver, there is no curve whose length could change, and without a document,
    // nothing can be touched.
    if (m_pCurveDriver && getDocument())
        markAtomTouched(AtomType::Curve);
}
