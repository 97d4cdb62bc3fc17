// An instance's callbacks for regeneration.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstRegenHelper"
#include "Adaptive/FlexGeomFamRef.h"
#include "Adaptive/TilePatternTileFamRef.h"
#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "Family/Family.h"
#include "Formex/Geometry.h"
#include "Hosting/ExtraHosts.h"
#include "Hosting/InstanceCuts.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/ConcreteJoinGStep.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/InstanceHelpers.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/MakeOnce.h"
#include "Pictal/GFilter.h"
#include "Pictal/GRep.h"
#include "Placement/Placing.h"
#include "Regeneration/GroupMemberTrf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/CutStructureWithPlaneGStep.h"
#include "Wallix/SketchedHost.h"

#include <algorithm>
#include <tuple>

namespace {

// While this is on, shouldNotExecuteStep never holds a step back.
DebugModes::DebugMode s_regenerateDummies("RegenerateDummyFamilyInstances", 5,
                                          "Regenerate the sample components in families like all others.");

// Atoms that may change on a group member without affecting its twins: how it was pasted, and what it is joined to.
constexpr int kOwnInGroups[] = {AtomType::InstancePasted, AtomType::SubInstanceTable, AtomType::StructEndAttachment,
                                AtomType::StructEndJoins, AtomType::Reserved676,      AtomType::ColumnOptionChange};
// The same, except for beams placed by a beam system.
constexpr int kOwnOfOthers[] = {AtomType::Reserved393, AtomType::Reserved394, AtomType::Reserved395,
                                AtomType::Reserved1190, AtomType::DesignProperty1};

// Whether the step concerns joins with other elements, including members that the end is cut to.
bool isAboutOthers(const FamilyInstance& member, int stepId) {
    constexpr unsigned kMadeForOthers = 1u << 7;
    // step is null if the member has no steps or none with this id; the result is false then.
    const GeomStep* step = member.hasGeomSteps() ? member.getGeomSteps().findGStep(stepId) : nullptr;
    // A cut by a plane counts here only if it was made with structural framing. For others the
    // general test below decides, so the flag can still give true.
    if (const auto* cut = asKindOf<const CutStructureWithPlaneGStep>(step)) {
        const Element* other = member.getDocument()->getElement(cut->getWithId());
        if (other && other->getCategoryId() == OST_StructuralFraming)
            return true;
    }
    // The mask is 128, so bit flags of 130 match and 127 don't. Either the flag or one of the step
    // classes is enough.
    return step && ((step->getBitFlags() & kMadeForOthers) || asKindOf<const CleanPairGStep>(step) ||
                    asKindOf<const CutPairGStep>(step) || asKindOf<const ConcreteJoinGStep>(step) ||
                    asKindOf<const AdjustEndGStep>(step) || asKindOf<const CopyGeomToInstGStep>(step));
}

// Answers the questions of the regeneration for one component. Where an override also calls
// InstanceRegenHelper, the place of that call matters, because it decides whose answer or change
// comes first. The instance keeps the helper, see getRegenHelper, and m_instance just points back
// to it.
class FamilyInstanceRegenHelper : public InstanceRegenHelper {
public:
    explicit FamilyInstanceRegenHelper(FamilyInstance* instance)
        : InstanceRegenHelper(instance), m_instance(instance) {}

    // ---- Around a regeneration
    Err preRegenUpdate(ADocument* doc) override {
        // Moves the component to a shared plane if there is one. An invalid id from
        // chooseSharedPlane means that the present plane stays. This happens before the base call,
        // so the base class works with the final plane.
        const auto* plane = doc->getElementAs<SketchPlane>(m_instance->getSketchPlaneIdAny());
        if (const ElementId shared = plane ? chooseSharedPlane(doc, *plane) : ElementId();
            shared.isValid() && shared != plane->getId())
            changePlane(shared);
        return InstanceRegenHelper::preRegenUpdate(doc);
    }

    void postRegenUpdate(ADocument* doc, const kvo::Set<ElementId>& changed) override {
        InstanceRegenHelper::postRegenUpdate(doc, changed);
        // The flag is reset after the first regeneration that included this instance. The driver
        // is read first, and write access is requested only if there is something to reset.
        if (const GenFamInstCurveDriver* driver = m_instance->getGenFamInstCurveDriver();
            driver && driver->shouldSkipAdjTrf() && changed.contains(m_instance->getId()))
            m_instance->getGenFamInstCurveDriverForWrite()->setShouldSkipAdjTrf(false);
        if (FamInstUserData* data = m_instance->getFamInstUserData())
            data->postRegenUpdateIfNeeded(doc, m_instance, changed, FamInstUserData::Access(m_instance, data));
        // From here on only changes of hosts matter. Without the main host or an extra host in
        // changed, there is nothing to adjust.
        const Arr<ElementId>& extra = m_instance->getExtraHostIds();
        if (!changed.contains(m_instance->getHostId()) &&
            std::none_of(extra.begin(), extra.end(), [&](ElementId id) { return changed.contains(id); }))
            return;
        const FamilySymbol* type = m_instance->getComputedSymbol();
        if (!A_ASSERT(type))
            return;
        const FamilyBase* family = type->getSymbolFamilyBase();
        if (family && (family->hasAnyCuts() || family->hasAnyComplexCuts()))
            adjustExtraHosts(doc, m_instance);
    }

    // ---- Dependencies of steps
    void addAppearanceParents(Arr<Atom>* parents) const override {
        // Lets callers pass ids without checking them: invalid ones are dropped here instead of
        // becoming parents.
        auto add = [parents](int type, ElementId id) {
            if (id.isValid())
                parents->append(Atom(type, id));
        };
        Arr<ElementId> patterns, walls;
        getCutWallCoarseFillPatternIds(m_instance, &patterns);
        getWallIdsCutByColumn(m_instance, &walls);
        for (const ElementId id : patterns)
            add(AtomType::Finish, id);
        add(AtomType::Appearance, m_instance->getComputedSymbolId());
        add(AtomType::Finish, m_instance->getComputedSymbolId());
        for (const ElementId id : walls) {
            add(AtomType::Appearance, id);
            add(AtomType::HostLayers, id);
        }
        for (const auto& [id, index] : m_instance->getSubInstTable())
            add(AtomType::Appearance, id);
        // A part depends on the family parameters of its super instance, not on its appearance.
        // That would close a circle, because the super instance already depends on the appearance
        // of its parts.
        const FamilyInstance* super = m_instance->getSuperInstance();
        if (super)
            add(AtomType::FamilyParamsChanged, super->getFamInstFamilyId());
        if (isGridMember(*m_instance))
            add(AtomType::Appearance, m_instance->getHostId());
        ElementId dividedSurfaceId, csysId;
        // For a part, the first family reference is read from the super instance, not from the
        // part itself.
        if (isTilePatternFamRef((super ? super : m_instance)->getFamilyRef(0), &dividedSurfaceId))
            add(AtomType::Appearance, dividedSurfaceId);
        if (Arr<ElementId> points; hasFlexGeomPointElems(m_instance, &points, &csysId)) {
            for (const ElementId id : points)
                add(AtomType::Appearance, id);
            add(AtomType::Appearance, csysId);
        }
        if (const FamInstUserData* data = m_instance->getFamInstUserData())
            data->addAppearanceParents(m_instance, parents);
        InstanceRegenHelper::addAppearanceParents(parents);
    }

    bool shouldNotExecuteStep(const Atom& atom) const override {
        const FamInstUserData* data = m_instance->getFamInstUserData();
        // A step is held back only if all conditions agree; the base class is asked last and can't
        // hold back what was excluded before. ConnectorInit, named parameters or user data that
        // insists each let the step run.
        return atom.getType() != AtomType::ConnectorInit && !s_regenerateDummies &&
               m_instance->getInputInstanceParams().getNumNamedParams() == 0 &&
               !(data && data->regenerateEvenIfIsDummy()) && InstanceRegenHelper::shouldNotExecuteStep(atom);
    }

    bool allowAtomToBeTouched(const ADocument* doc, const Atom& atom, const CollectedAtoms& atoms) const override {
        // A yes of the base class is final; the tests below can only allow more.
        if (InstanceRegenHelper::allowAtomToBeTouched(doc, atom, atoms))
            return true;
        if (!m_instance->isElementGroupMember())
            return A_WARNED(false, "This function should only be called for group members");
        // For a GeomStep atom the other data is the step's id, with which isAboutOthers finds the
        // step.
        if (isOneOf(atom.getType(), kOwnInGroups) ||
            (atom.getType() == AtomType::GeomStep && isAboutOthers(*m_instance, atom.getOtherData())))
            return true;
        // Every beam that gets here is decided by this call, so kOwnOfOthers and the truss atoms
        // below don't apply to beams.
        if (m_instance->getStructType() == StructuralType::Beam)
            return DLLAccess_Trussel::getInstance().isConstChild(m_instance, atom);
        return isOneOf(atom.getType(), kOwnOfOthers) ||
               (m_instance->isTrussMember() &&
                (atom.getType() == AtomType::TrussMember || atom.getType() == AtomType::CurveEnd));
    }

    // Instances on structural floors are updated after everything else.
    void getDeferredPropagationParents(kvo::Set<ElementId>* ids) const override {
        const ADocument* doc = m_instance->getDocument();
        if (!doc) {
            A_WARN("Where is the ADocument?");
            return;
        }
        kvo::Set<ElementId> parents, referenced;
        m_instance->addDeletionParentsToSets(nullptr, &parents, nullptr, &referenced);
        // Adds to ids without clearing it. Only structural floors outside of groups count; other
        // parents are passed over.
        for (ElementId id : parents)
            if (const auto* floor = doc->getElementAs<Floor>(id);
                floor && !floor->isElementGroupMember() && floor->isStructuralFloor())
                ids->insert(id);
    }

    // ---- Offset positions
    OffsetPosInfo* getOffsetPosInfoForWrite(int index) override { return m_instance->getOffsetPosForWrite(index); }
    const OffsetPosInfo* getOffsetPosInfo(int index) const override { return m_instance->getOffsetPos(index); }
    int getNumOffsetPos() const override { return m_instance->getNumOffsetPos(); }

    // ---- Geometry
    Err getControlParamTolerance(double* tolerance) const override {
        // The tolerance is a tenth of the curve's length, so a driver of length 20 gives 2.0.
        // Without a driver it is 0.
        const GenFamInstCurveDriver* driver = m_instance->getGenFamInstCurveDriver();
        *tolerance = driver ? 0.1 * driver->getLength() : 0.0;
        return Err_Success;
    }
    // isHostLike is set in every case, even when false is returned. The other outputs are written
    // only if trf isn't null, and then x, y and z must be valid as well.
    bool getTrf(Trf* trf, double* x, double* y, double* z, bool* isHostLike) const override {
        *isHostLike = isColumn(m_instance) || isWallFamilyInstance(m_instance);
        GroupMemberTrf place;
        if (!getGroupMemberTrf(*m_instance, &place))
            return false;
        if (trf) {
            *trf = place.m_trf;
            std::tie(*x, *y, *z) = std::tie(place.m_tolerance.x, place.m_tolerance.y, place.m_tolerance.z);
        }
        return true;
    }
    bool canTakeSnapshot() const override { return instanceHasOwnGeometry(m_instance); }
    // Joining members must be notified when the type changes, because its size may be different.
    bool drawsOnlyReferences() const override {
        return !m_instance->getCurveDriver() && m_instance->getStructType() == StructuralType::NonStructural;
    }
    // Looks at the direct children only and appends them without clearing nodes. The pointers
    // still belong to graphics. A GFilter counts only for instances with geometry of their own.
    void extractGeometryForSteal(const GRep& graphics, Arr<const GNode*>& nodes) const override {
        const bool isOwn = instanceHasOwnGeometry(m_instance);
        for (int i = 0; i < graphics.numSubNodes(); ++i) {
            const GNode* node = graphics.getSubNode(i);
            if (asKindOf<const Geometry>(node) || (isOwn && asKindOf<const GFilter>(node)))
                nodes.append(node);
        }
    }
    // Clears both lists first, so no old entries survive an error. faces is never filled, and
    // typeId is set only on success. Err_NotApplicable stands for a missing or invalid type,
    // Err_NotFound for an instance that yields no geometry.
    Err getElemGeometryData(GStepType::Enum stepType, OwnerArr<ElemGeometry>& geometries, Arr<const Face*>& faces,
                            ElementId& typeId) const override {
        geometries.clear();
        faces.clear();
        const FamilySymbol* type = m_instance->getComputedSymbol();
        if (!type || type->isSymbolInvalid())
            return Err_NotApplicable;
        ElemGeometry::makeElemGeometries(m_instance, &geometries, stepType);
        if (geometries.empty())
            return Err_NotFound;
        typeId = type->getId();
        return Err_Success;
    }

    bool isRoomBounding() const override { return m_instance->isRoomBounding(); }
    bool canChangeCategory() const override { return true; }

private:
    // Curve-driven members use a shared free-standing plane instead of one that belongs to a sketch.
    ElementId chooseSharedPlane(ADocument* doc, const SketchPlane& plane) const {
        // All three must hold: a curve driver, no host, and a plane that belongs to a sketch.
        // Otherwise the invalid id tells preRegenUpdate to keep the plane.
        if (!m_instance->getGenFamInstCurveDriver() || m_instance->getHostId().isValid() ||
            !plane.getSketchId_().isValid())
            return ElementId();
        // A clone is offered as the candidate, so the sketch keeps its own plane.
        Owner<SketchPlane> candidate = cloneSketchPlane(&plane);
        return chooseSketchPlane(doc, 1, ElementId(), candidate, true, m_instance);
    }
    void changePlane(ElementId id) {
        // Braces keep their plane even if a shared one was found.
        if (m_instance->getStructType() != StructuralType::Brace)
            m_instance->setAssocSketchPlaneId(id, false);
    }

    FamilyInstance* m_instance;
};

}  // namespace

// Created at the first call and kept in m_oRegenHelper; later calls return the same object.
RegenHelper* FamilyInstance::getRegenHelper() { return makeOnce<FamilyInstanceRegenHelper>(m_oRegenHelper, this); }

const RegenHelper* FamilyInstance::getRegenHelper() const {
    // Shares the helper with the other overload. Casting const away is needed because the first
    // call stores it in the instance.
    return const_cast<FamilyInstance*>(this)->getRegenHelper();
}
