// Regenerates the type of a family instance, reports when type and position are settled, and
// brings the instance up to date after its family has changed. The executeOrGetParents() methods
// have two modes: given a list, they append the atoms they depend on and change nothing; without
// one, they do the work, if there is any. The choice of type comes first, and the steps that wait
// for a settled type build on it. Changes that can't be made while the steps of the instance are
// running are left to a callback that is posted for later.
#define A_SOURCE "Elem\\FamInst"
#include "Regeneration/InstanceTypeSteps.h"

#include "Adaptive/ManageFlexGeomFamRef.h"
#include "CurveDrivers/CurvedBeamGStep.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "Placement/HeightsOnLevels.h"
#include "Positioning/GeomPosUtil.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

// ---- Choosing the type -----------------------------------------------------------------------------------------

namespace {

// Collects the dependencies of the choice, in groups.
class TypeChoiceParents {
public:
    // Keeps references to all its arguments, so it is meant to be used within a single call. Atoms
    // are appended to the list, and what is already there stays.
    TypeChoiceParents(const FamilyInstance& instance, const FamilySymbol& computed, const FamilySymbol& master,
                      const Family& family, Arr<Atom>* parents)
        : m_instance(instance), m_computed(computed), m_master(master), m_family(family), m_parents(parents) {}

    void addAll() {
        addValues();
        addReferences();
        addKind();
        addHost();
        add(AtomType::FamilyParamsChanged, m_family.getId());
        if (m_instance.getFamInstCurveDriver())
            addParam(m_family.getId(), FRAMING_LENGTH_ROUNDOFF);
        addLevels();
        addCurve();
    }

private:
    // The index tells apart atoms of one type on the same element, such as the ends 0 and 1 of a
    // column or the id of a parameter. It stays -1 where the element alone is enough.
    void add(int type, ElementId element, int index = -1) { m_parents->append(Atom(type, element, index)); }
    void addParam(ElementId element, ElementId param) { add(AtomType::Param, element, param.getInt()); }
    // For parameters of the instance itself; those of its type or family go through addParam()
    // with their own element.
    template <size_t N>
    void addParams(const ElementId (&params)[N]) {
        for (ElementId param : params)
            addParam(m_instance.getId(), param);
    }

    void addValues() {
        const ElementId id = m_instance.getId();
        // The family supplies the list of parameters, but the dependency is on the values of the
        // instance.
        for (ElementId param : m_family.getDefaultParams()->listFamParams(false, true))
            if (!m_family.isParamIdTrivial(param))
                addParam(id, param);
        for (const int type : {AtomType::GeomRefHandles, AtomType::TypeInUse, AtomType::InstanceFlips,
                               AtomType::InstanceParamSet, AtomType::InstanceRefs})
            add(type, id);
        add(AtomType::TypeParamsAdjusted, m_master.getId());
    }

    // The height of an attached end must be known before the type is chosen.
    void addReferences() {
        // Appends directly to the shared list, as the references below do, so these atoms don't
        // pass through add().
        ColumnAttachment::addGoodSymbolStepParents(&m_instance, m_parents);
        for (int i = 0; i < m_instance.getNumRefs(); ++i)
            if (const FamilyRef* ref = m_instance.getFamilyRef(i))
                ref->addFamInstParentAtoms(&m_family, m_parents);
        // The computed type has references of its own besides those of the instance. Both sets
        // name their atoms with the family of the master type, and empty slots are skipped.
        for (int i = 0; i < m_computed.getNumRefs(); ++i)
            if (const FamilyRef* ref = m_computed.getFamilyRef(i))
                ref->addFamInstParentAtoms(&m_family, m_parents);
    }

    void addKind() {
        const ElementId id = m_instance.getId();
        const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
        const FamInstUserData* data = m_instance.getFamInstUserData();
        // Climbs from a nested part to the outermost instance. A part two levels deep adds the
        // visibility of itself and of the two instances around it. For an instance that isn't in a
        // family the loop doesn't run at all.
        for (const FamilyInstance* part = m_instance.isInAFamily() ? &m_instance : nullptr; part;
             part = part->getSuperInstance())
            addParam(part->getId(), IS_VISIBLE_PARAM);  // hidden parts may have a type that can't be made
        if (structure.isMemberOfSystem(&m_instance))
            add(AtomType::BeamSystemMember, id);
        if (data && data->isTrussMember(&m_instance, nullptr))
            add(AtomType::TrussMember, id);
        if (isMullion(&m_instance))
            add(AtomType::Mullion, id);
        if (isCurtainPanel(&m_instance)) {
            // These two are read from the master type, not from the instance, so a change there
            // concerns each panel of that type.
            addParam(m_master.getId(), CURTAIN_WALL_SYSPANEL_OFFSET);
            addParam(m_master.getId(), CURTAIN_WALL_SYSPANEL_THICKNESS);
        }
    }

    void addHost() {
        // Added even while there is no host, so that gaining one is noticed as well.
        addParam(m_instance.getId(), HOST_ID_PARAM);
        const Element* hostElem = m_instance.getHostElem();
        const auto* host = asKindOf<HostObj>(hostElem);
        // The host can also be an element that isn't a HostObj; it then adds no layer or type
        // atoms here and is dealt with further down if it is a family instance.
        if (!m_master.isStandAlone()) {
            if (host)
                for (const int type : {AtomType::TypeInUse, AtomType::HostLayers, AtomType::JoinWidth})
                    add(type, host->getId());
            const Owner<ParameterValue> closure = m_master.getParameterValue(TYPE_WALL_CLOSURE);
            if (closure && closure->isInteger())
                addParam(m_master.getId(), TYPE_WALL_CLOSURE);
        }
        // Also covers stand-alone types, which skip the block above. For the others it can repeat
        // the host's TypeInUse atom.
        const FamHost::FamilyHosts kind = m_master.getFamilyHostType(0);
        if (host && (kind == FamHost::Roof || kind == FamHost::Floor || kind == FamHost::Ceiling))
            add(AtomType::TypeInUse, host->getId());
        // With such a host the position is computed before the type, hence the dependency on the
        // instance's own transform. The geometry step is added only if the host has a type with a
        // solid step; otherwise the index is -1 and there is nothing to wait for.
        if (const auto* inPlace = asKindOf<FamilyInstance>(hostElem)) {
            const FamilySymbol* type = inPlace->getComputedSymbol();
            const int step = type ? type->getGeomSteps().firstBRepGStep() : -1;
            if (step >= 0)
                add(AtomType::GeomStep, type->getId(), step);
            add(AtomType::InstanceTransform, m_instance.getId());
        }
    }

    void addLevels() {
        if (hasLevelRefs(&m_instance, true)) {
            addParams({FAMILY_BASE_LEVEL_PARAM, FAMILY_TOP_LEVEL_PARAM, FAMILY_BASE_LEVEL_OFFSET_PARAM,
                       FAMILY_TOP_LEVEL_OFFSET_PARAM});
            // References 0 and 1 are taken to be the two levels, which holds because
            // hasLevelRefs() was checked first.
            for (const int end : {0, 1})  // the two levels can swap places
                add(AtomType::DatumPlane, m_instance.getRefId(end));
            if (isArchColumn(&m_instance) || isStructColumn(&m_instance))
                addParams({SCHEDULE_BASE_LEVEL_OFFSET_PARAM, SCHEDULE_TOP_LEVEL_OFFSET_PARAM});
        }
        if (FamilyInstance::getStructTypeFromSymbol_(&m_master, &m_instance) == StructuralType::Column)
            addParams({SLANTED_COLUMN_TYPE_PARAM});
        // Applies to every instance, whether it has levels or not.
        addParams({ELEM_PARTITION_PARAM});
    }

    void addCurve() {
        const ElementId id = m_instance.getId();
        // The three kinds of driver exclude each other here: the first one found decides which
        // atoms are added, and an instance with none of them adds nothing.
        if (const FamInstCurveDriver* driver = m_instance.getFamInstCurveDriver()) {
            // A straight curve adds no atoms of its own; only a bent one shapes the type.
            if (driver->getCurve() && driver->getCurve()->curveType() != CurveType::Line)
                for (const int type : {AtomType::Curve, AtomType::InsertionCurve})  // the type is bent along the latter
                    add(type, id);
            addParams({INSTANCE_STRUCT_SETBACK0_PARAM, INSTANCE_STRUCT_SETBACK1_PARAM});
            addCurvedBeamStepAtom(m_instance, m_parents);
        } else if (m_instance.getStructColumnCurveDriver()) {
            add(AtomType::ColumnEndPlane, id, 0);
            add(AtomType::ColumnEndPlane, id, 1);
            // Each end is judged separately. A column attached at its base but free at its top
            // depends on the offset and justification of the base and on the extension of the top.
            if (m_instance.bottomIsAttachedAndActive(true))
                addParams({COLUMN_BASE_ATTACHMENT_OFFSET_PARAM, COLUMN_BASE_ATTACH_JUSTIFICATION_PARAM});
            else
                addParams({SLANTED_COLUMN_BASE_EXTENSION});
            if (m_instance.topIsAttachedAndActive(true))
                addParams({COLUMN_TOP_ATTACHMENT_OFFSET_PARAM, COLUMN_TOP_ATTACH_JUSTIFICATION_PARAM});
            else
                addParams({SLANTED_COLUMN_TOP_EXTENSION});
        } else if (m_instance.getGenFamInstCurveDriver()) {
            add(AtomType::CurveEnd, id, 0);
            add(AtomType::CurveEnd, id, 1);
        }
    }

    const FamilyInstance& m_instance;
    const FamilySymbol& m_computed;
    const FamilySymbol& m_master;
    const Family& m_family;
    Arr<Atom>* m_parents;
};

// The instance is hidden because no type could be created for its references.
bool isAsleep(const FamilyInstance& instance) {
    // Only the first reference is looked at. An instance without one counts as awake.
    const FamilyRef* ref = instance.getFamilyRef(0);
    return ref && ref->wasSuspendedOnFail();
}

}  // namespace

void FamilyInstanceGoodSymbolStep::getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    const auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    // The references need the family of the computed type to name their atoms, so nothing is added
    // until there is a type.
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    if (!type)
        return;
    for (int i = 0; i < instance->getNumRefs(); ++i)
        if (const FamilyRef* ref = instance->getFamilyRef(i))
            ref->addFamInstOrderAtoms(type->getSymbolFamily(), parents);
    type->addOrderAtoms(parents, true);
    if (GeomPosUtil::isGeomJustificationEnabledForElement(instance))
        parents->append(Atom(AtomType::InsertionCurve, getElementId()));
}

Err FamilyInstanceGoodSymbolStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    const FamilySymbol* computed = instance ? instance->getComputedSymbol() : nullptr;
    const FamilySymbol* master = computed ? computed->getMasterSymbol() : nullptr;
    const Family* family = master ? master->getSymbolFamily() : nullptr;
    // Any missing link from instance to computed type, master type and family ends up here. That
    // isn't an error: there is simply nothing to choose a type from.
    if (!family)
        return Err_Success;
    // Must return before anything below is reached, because asking for the parents may not change
    // the instance.
    if (parents) {
        TypeChoiceParents(*instance, *computed, *master, *family, parents).addAll();
        return Err_Success;
    }
    FamInstUserData* data = instance->getFamInstUserData();
    // Runs before the type is chosen. If the data isn't ready, the step won't claim below that it
    // did nothing. An instance without such data counts as ready.
    const bool isDataReady = !data || data->preGoodSymbol(doc.getDocument(), instance);
    warnIfUpsideDown(instance);
    // The old type and the sleeping state have to be noted before the type is chosen, or there
    // would be nothing to compare with afterwards.
    const ElementId before = instance->getComputedSymbolId();
    const bool wasAsleep = isAsleep(*instance);
    Outline section;
    XYZ origin;
    // getFamDefinitionBBoxAndOrigin() returns true on failure, hence the negation. It measures the
    // section of the old type, so it must be called before the type changes; section and origin
    // are valid only if this is true.
    const bool isPositioned = GeomPosUtil::isGeomJustificationEnabledForElement(instance) &&
                              !FamInstCurveDriver::getFamDefinitionBBoxAndOrigin(instance, &section, &origin);
    // Can give the instance another computed type. The code below therefore asks the instance
    // again and doesn't use the pointers fetched at the top.
    instance->makeSymbolConsistentAddSteps(doc.getDocument(), &getAtom());
    const bool changed = instance->getComputedSymbolId() != before;
    if (changed && isPositioned) {
        // Distances from the origin to both sides of the old section. With a section from -1 to 3
        // in y and the origin at 0.5, dy is {1.5, 2.5}. The same is done for z, while x isn't
        // used.
        const XYZ down = origin - section.getMin(), up = section.getMax() - origin;
        const double dy[] = {down.y, up.y}, dz[] = {down.z, up.z};
        GeomPosUtil::checkInsertionLineCalculationNecessity(instance, origin, dy, dz);
    }
    // An instance can keep its type and still have outdated points; that also counts as work to be
    // done.
    const bool lacksPoints = isValidFamInstForFlexGeomFamRef(instance) && !isFlexGeomFamRefUpToDate(instance);
    // All the conditions are needed. An instance can fall asleep or wake up without getting
    // another type, and this must not pass for a step without effect.
    if (!changed && wasAsleep == isAsleep(*instance) && !lacksPoints && isDataReady &&
        !DebugModes::GoodSymbolStepDidNothingOFF)
        setStepDidNothing();
    // If the host has a free shape, the position is computed before the type. Check it again with the new type.
    if (changed && asKindOf<FamilyInstance>(instance->getHostElem()))
        instance->markAtomTouched(AtomType::TypeInUse);
    return Err_Success;
}

// ---- When type and position are settled ------------------------------------------------------------------------

Err FamInstSymbolStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (!instance)
        return Err_Success;
    if (!parents) {
        // Only this mode touches the instance. The type has been chosen by then, because
        // TypeChoice is among the parents below.
        GeomPosUtil::keepInsertionLineToSection(instance);
        return Err_Success;
    }
    parents->append(Atom(AtomType::TypeInUse, getElementId()));
    parents->append(Atom(AtomType::TypeChoice, getElementId()));
    // Waits for the geometry of the chosen type as well as for the choice. Before there is a type,
    // the first two atoms are all it depends on.
    if (const FamilySymbol* type = instance->getComputedSymbol())
        parents->append(Atom(AtomType::GeomStep, type->getId(), type->getGeomSteps().firstBRepGStep()));
    return Err_Success;
}

// Does no work of its own when executed. It gathers several conditions, so that others can wait
// for a single atom.
Err FamInstSymbolAndTrfStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (!parents || !instance)
        return Err_Success;
    for (const int type : {AtomType::InstanceTransform, AtomType::SettledType, AtomType::SubInstances})
        parents->append(Atom(type, getElementId()));
    // Nested instances must have settled too. Each entry of the table adds one atom, and an
    // instance without sub-instances adds none.
    for (const auto& [id, index] : instance->getSubInstTable())
        parents->append(Atom(AtomType::SettledTypeAndTransform, id));
    return Err_Success;
}

// ---- After the family has changed ------------------------------------------------------------------------------

namespace {

// An instance can't be moved to or from a work plane while its own steps are running.
class UpdateFamInstForChangedFamCB : public AfterExecutionCallback {
public:
    // Keeps the id and not a pointer, because the instance may be deleted before the callback
    // runs. The id is looked up again at that point.
    explicit UpdateFamInstForChangedFamCB(ElementId instance) : m_instanceId(instance) {}

    Err operator()(ADocument* doc) const override {
        auto* instance = doc->getElementAs<FamilyInstance>(m_instanceId);
        if (!instance)
            return A_WARNED(Err_Success, "pFamInst gone - nothing to do!");
        if (instance->useOffsetPos())
            instance->updateOffsetPos(doc, true, nullptr);
        const FamilySymbol* type = instance->getComputedSymbol();
        // The question about the work plane is put only when the type and its family are there,
        // and the instance is updated only if the answer differs from its present state.
        if (!type || !type->getSymbolFamily())
            A_WARN("No family");
        else if (const bool onPlane = instance->shouldBeWorkPlaneBasedInst();
                 onPlane != instance->isWorkPlaneBasedInst())
            instance->updateForWorkPlaneBasedChange(doc, onPlane);
        return Err_Success;
    }
    // The cast relies on being given a callback of this same class. A newer callback replaces an
    // earlier one for the same instance, while those for other instances are kept.
    bool replaces(const AfterExecutionCallback& earlier) const override {
        return static_cast<const UpdateFamInstForChangedFamCB&>(earlier).m_instanceId == m_instanceId;
    }
    ElementId getSubject() const override { return m_instanceId; }

private:
    ElementId m_instanceId;
};

bool isUnaffectedByNewFamily(const FamilyInstance& instance) {
    // An offset position has to be recomputed in the callback, whatever the family looks like.
    if (instance.useOffsetPos())
        return false;
    const FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    // Without a family there is nothing to adapt to. Otherwise the family must not call for
    // reference handles, and the instance must already be on or off a work plane as it should be.
    return !family || (!family->shouldHaveGeomRefHandles() &&
                       instance.isWorkPlaneBasedInst() == instance.shouldBeWorkPlaneBasedInst());
}

}  // namespace

Err FamilyInstanceUpdateForFamReloadStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (!instance)
        return Err_Success;
    if (parents) {
        // The dependency is on the family of the master type, so each change of its parameters
        // brings the step to run.
        if (const FamilySymbol* master = instance->getMasterFamilySymbol())
            parents->append(Atom(AtomType::FamilyParamsChanged, master->getSymbolFamilyId()));
        else
            A_WARN("FamInst has no master?!");
        return Err_Success;
    }
    // clearOffsetPos() is reached only while useOffsetPos() is false, so no offset in use is lost.
    // In the other case the work is put off, because it may move the instance to or from a work
    // plane.
    if (isUnaffectedByNewFamily(*instance))
        instance->clearOffsetPos();
    else
        doc->postAfterExecutionCallback(new UpdateFamInstForChangedFamCB(getElementId()), nullptr);
    // Done in both cases, and before a posted callback has run.
    FamilyHelper::onPossibleListParamChange(instance, true);
    return Err_Success;
}

// Changes nothing when executed; it only reports its dependencies on the family and on the room
// bounding parameter of the instance. Without a master type it warns in either mode and still
// returns success.
Err FamilyInstanceRoomBoundingUpdateStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    const FamilySymbol* master = instance ? instance->getMasterFamilySymbol() : nullptr;
    if (!master)
        A_WARN(instance ? "FamInst has no master?!" : "Null pInst.");
    else if (parents) {
        parents->append(Atom(AtomType::FamilyParamsChanged, master->getSymbolFamilyId()));
        parents->append(Atom(AtomType::Param, getElementId(), ElementId(WALL_ATTR_ROOM_BOUNDING).getInt()));
    }
    return Err_Success;
}

// True for an instance that doesn't bound rooms, and also for a missing one, which gives a
// warning. The other two arguments aren't used.
bool FamilyInstanceRoomBoundingUpdateStep::isAboutToDoNothing(const ControlledConstDocAccess& doc,
                                                              const kvo::Set<Atom>*,
                                                              Owner<IsAboutToDoNothingData>*) const {
    const auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (!instance)
        return A_WARNED(true, "Null pInst.");
    return instance->isNotRoomBoundingFamInstance();
}
