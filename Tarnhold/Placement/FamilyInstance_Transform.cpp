// Computes the position of an instance from what it is placed on or in. The atoms that the result depends on are listed
// by the same way of placing, so a new one has to be added to both.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "Family/Family.h"
#include "Hosting/InplaceHosting.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Instances/RelToGridPosInfo.h"
#include "Instances/SubInstances.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Placement/HeightsOnLevels.h"
#include "Placement/PlacementAdjustments.h"
#include "Placement/Placing.h"
#include "Terrane/DLLAccess_Terrane.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/DBView.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamSubInstDescriptor.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostInfill.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

namespace {

Trf getMirror() {
    Trf mirror;
    FamilySymbol::getMirrorTrf(&mirror);
    return mirror;
}

XYZ getTypeOrigin(const FamilyInstance& instance) {
    XYZ origin;
    if (const FamilySymbol* type = instance.getComputedSymbol())
        type->getOrigin(&origin);
    return origin;
}

// Computes the position of an instance that has its own coordinates or belongs to a host.
class OwnPlacement {
public:
    OwnPlacement(const FamilyInstance& instance, Placing placing, bool postFailure)
        : m_instance(instance),
          m_placing(placing),
          m_family(instance.getComputedSymbol() ? instance.getComputedSymbol()->getSymbolFamily() : nullptr),
          m_host(instance.getHost()),
          m_postFailure(postFailure),
          m_isMirrored(instance.isMirrored()),
          m_typeOrigin(getTypeOrigin(instance)) {}

    Trf compute() {
        setAxes();
        // y is computed before the flips, so that a flip reverses one axis alone. From x = (1, 0,
        // 0) and z = (0, 0, 1), y is (0, 1, 0). With flippedX the frame has x = (-1, 0, 0) and is
        // left-handed; with both flips it is a half turn about z.
        m_axes.y = vecCross(m_axes.z, m_axes.x);
        if (m_instance.flippedX())
            m_axes.x = -m_axes.x;
        if (m_instance.flippedY())
            m_axes.y = -m_axes.y;
        // The origin comes after the axes, because the methods below use them, flips included, to
        // shift the frame. For a grid, setAxes has already asked for the origin of the cell.
        if (m_placing == Placing::InWall)
            placeInWall();
        else if (m_placing == Placing::OnHost)
            placeOnHost();
        else if (m_placing != Placing::InGrid)
            placeFreely();
        return m_axes.getTrf();
    }

private:
    void setAxes() {
        m_axes.x = {1, 0, 0};
        m_axes.z = {0, 0, 1};
        if (m_placing == Placing::InGrid) {
            if (!m_host)
                m_instance.getZAxisForInstTrf(&m_axes.z);
            if (DLLAccess_Mullara::getInstance().getGridCellAxis(&m_instance, &m_axes.origin, &m_axes.x, nullptr)) {
                m_axes.x = {1, 0, 0};
                m_axes.z = {0, 1, 0};
            }
        } else if (m_placing != Placing::InWall) {
            m_instance.getXAxisForInstTrf(&m_axes.x);
            m_instance.getZAxisForInstTrf(&m_axes.z);
        } else if (const auto* wall = asKindOf<VWall>(m_host)) {
            // x follows the wall's curve at the instance's host parameter while z stays vertical,
            // so y points across the wall.
            wall->getCurve_()->evaluate(m_instance.getHostParam(), false, nullptr, nullptr, &m_axes.x);
        }
    }

    // Puts the type's origin at the instance's point on the wall's curve.
    void placeInWall() {
        if (const auto* wall = asKindOf<VWall>(m_host)) {
            Trf correction;
            computeArcWallInsertTrf(&m_instance, wall, m_typeOrigin.x, m_instance.flippedX(), &m_axes.origin,
                                    &correction);
            if (!correction.isIdentity(kVecTolerance)) {
                m_axes.x = correction.mapVector(m_axes.x);
                m_axes.y = correction.mapVector(m_axes.y);
                m_axes.z = correction.mapVector(m_axes.z);
                m_axes.origin = correction.mapPoint(m_axes.origin);
            }
            // Shifts the frame so that the type's origin lands on the point on the curve: with a
            // type origin of (2, 0, 0) and a point at x = 10 on a straight wall along x, the frame
            // starts at 8. This has to follow the correction, because it uses the corrected axes.
            // unmirror allows for the mirror that computeTrf multiplies in later.
            m_axes.origin = m_axes.origin - m_axes.getTrf().mapVector(unmirror(m_typeOrigin));
        }
        // Replaces the z found above: a height of 3 in the model and a type origin at z = 1 put
        // the frame at 2.
        if (m_host)
            m_axes.origin.z = getHeightInModel(m_instance) - m_typeOrigin.z;
    }

    void takeStoredOrigin() {
        // On a work plane the getter returns finished model coordinates. Otherwise the stored
        // numbers are taken raw: for a free instance, adjustOriginToLevelAndHost brings in the
        // level and host afterwards, and their elevation would be counted twice.
        m_instance.getInstanceOrigin(&m_axes.origin, m_placing != Placing::OnPlane);
        const DBView* view = isFlatModelOutsideFamilies() ? m_instance.getOwnerDBView() : nullptr;
        if (view)
            moveIntoView(*view);
    }

    void placeFreely() {
        takeStoredOrigin();
        const bool isOnPlane = m_placing == Placing::OnPlane;
        if (!isOnPlane)
            adjustOriginToLevelAndHost(&m_instance, m_isMirrored, m_postFailure, &m_axes);
        if (const DBView* plan = asKindOf<DBViewPlan>(m_instance.getOwnerDBView()); plan && !m_instance.isInAFamily())
            moveIntoView(*plan);
        if (!isOnPlane) {
            if (const Matrix basis = getForbiddenDirections(); basis.numRows() > 0)
                m_axes.origin = projectPerpToBasis(basis, m_axes.origin);
        }
        if (m_instance.isElementViewSpecific() && !m_family->isModel())
            scaleWithView();
        // The shift runs along the instance's axes, so the flips and the scaling above apply to it
        // as well. With a type origin of (1, 2, 3), an unrotated and unscaled instance moves by
        // (-1, -2, 0). z takes part when the type's host normal is not Default.
        if (m_family->shouldUseFamilyOrigin()) {
            const XYZ shift = unmirror(-m_typeOrigin);
            m_axes.origin = m_axes.origin + shift.x * m_axes.x + shift.y * m_axes.y;
            if (m_instance.getComputedSymbol()->getFaceBasedHostNormal() != FaceBasedHostNormal::Default)
                m_axes.origin = m_axes.origin + shift.z * m_axes.z;
        }
    }

    // These directions rotate with the instance, whose new rotation may not be stored yet.
    Matrix getForbiddenDirections() const {
        Matrix basis;
        m_instance.getMoveRestrictionBasis(&basis);
        Trf now = m_axes.getTrf();
        m_instance.mirrorIfNeeded(&now);
        // Leads from the stored transform to the new one: if the instance turns from 0 to 90
        // degrees about z, the direction (1, 0, 0) becomes (0, 1, 0). The stored transform
        // includes the mirror, so the new one needs it too. mapVector ignores translation, so the
        // origin, which is still unfinished here, has no influence.
        const Trf turn = now * m_instance.getTrf().invert();
        for (int row = 0; row < basis.numRows(); ++row)
            XYZOut{basis[row]} = turn.mapVector(XYZ(basis[row]));
        return basis;
    }

    void placeOnHost() {
        takeStoredOrigin();
        XYZ up, normal, foot = m_axes.origin;
        m_instance.getZAxisForInstTrf(&up);
        if (projectOntoHost(&foot, &normal))
            normal = m_instance.getTrf().getZ();
        // A vertical family gets its own up axis in place of the host's normal, so that a sloping
        // host does not tilt it.
        alignAxesToHostNormal(up, m_family->isVertical() ? up : normal, m_typeOrigin, foot, m_isMirrored, &m_axes);
    }

    // On roofs and infills, all points of the insert's cut-out should have a face below them.
    Err projectOntoHost(XYZ* foot, XYZ* normal) const {
        if (asKindOf<RoofBase>(m_host) || m_host->isInfill()) {
            Arr<XYZ> points;
            // The test points are placed with the axes and the stored origin found so far. If the
            // projection with these points fails, the call at the end tries again with the origin
            // alone.
            const Trf trial = m_axes.getTrf();
            getInsertTestPoints(&m_instance, m_host, &trial, &points);
            if (m_host->projectInsertPosition(m_axes.origin, foot, normal, &points) == Err_Success)
                return Err_Success;
        }
        return m_host->projectInsertPosition(m_axes.origin, foot, normal);
    }

    bool isFlatModelOutsideFamilies() const {
        return m_family->isModel() && m_family->is2d() && !m_instance.isInAFamily();
    }
    void moveIntoView(const DBView& view) {
        XYZ towards;
        view.getViewDirections(nullptr, nullptr, &towards);
        // Moves along the view's direction by the signed distance to the view's origin, so the
        // place within the view stays the same. With the direction (0, 0, 1), a view origin at z =
        // 3 and an instance at z = 10, the move is -7.
        m_axes.origin = m_axes.origin + vecDot(view.getDeprecatedViewOrigin() - m_axes.origin, towards) * towards;
    }
    // Annotation keeps its size on paper.
    void scaleWithView() {
        if (!m_family->is2d())
            A_WARN("3d instance is view specific");
        // A view scale of 0.01 makes the axes 100 long. The origin is not scaled, so the instance
        // grows around it.
        const double size = 1.0 / m_instance.getOwnerDBView()->getViewScale_();
        m_axes.x = size * m_axes.x;
        m_axes.y = size * m_axes.y;
        m_axes.z = size * m_axes.z;
    }
    XYZ unmirror(const XYZ& point) const { return m_isMirrored ? getMirror().mapVector(point) : point; }

    const FamilyInstance& m_instance;
    const Placing m_placing;
    const Family* m_family;
    const HostObj* m_host;
    const bool m_postFailure, m_isMirrored;
    const XYZ m_typeOrigin;
    // The frame being built. The steps of compute read and change it in turn, so they can't be
    // reordered freely, and one object serves for one computation.
    InstanceAxes m_axes;
};

}  // namespace

// ---- Computing the transform -------------------------------------------------------------------------------------

// A part of a nested shared family is positioned by the type of its component.
static void computeSubInstanceTrf(const FamilyInstance& instance, Trf* trf, Arr<Atom>* parents) {
    const FamilyInstance* super = instance.getSuperInstance();
    if (!super) {
        A_WARN("Super-inst gone");
        return;
    }
    const FamilySymbol* type = super->getComputedSymbol();
    // When parents are asked for, atoms are listed and trf is left alone. The component's own
    // transform is among them, since the part's is derived from it.
    if (parents) {
        parents->append(Atom(AtomType::SettledType, super->getId()));
        parents->append(Atom(AtomType::InstanceTransform, super->getId()));
        parents->append(Atom(AtomType::SubInstances, super->getId()));
        parents->append(Atom(AtomType::SubInstanceSelfDestroy, instance.getId()));
        if (type)
            parents->append(Atom(AtomType::GeomStep, type->getId(), type->getGeomSteps().firstBRepGStep()));
        return;
    }
    if (!type)
        return;
    // The table gives the part's index, under which the component's type keeps the relative
    // position. A component at (10, 0, 0) and a relative offset of (1, 2, 0), without rotation,
    // put the part at (11, 2, 0). If a lookup fails, trf keeps the present transform that
    // computeTrf put in.
    const int* index = kvo::find(super->getSubInstTable(), instance.getId());
    if (!index) {
        if (!instance.isMoribund())
            A_WARN_SEVERITY(5, "Sub-inst not in table and not moribund - how to compute the Trf?");
        return;
    }
    if (const FamSubInstDescriptor* descriptor = kvo::find(type->getSubInstData(), *index))
        *trf = super->getTrf() * descriptor->m_relTrf;
    else if (!isWaitingForParts(*type))
        A_WARN("Failed to set sub-instance Trf");
}

// One that has no room, or has lost its grid, stays where it is.
static void computeTrfInGrid(const FamilyInstance& instance, bool isFlipped, Trf* trf) {
    // Multiplied from the right, the flip is a half turn about the instance's own z axis: x and y
    // are reversed and z is kept.
    if (DLLAccess_Mullara::getInstance().computeTrf(&instance, trf) == Err_Success && isFlipped)
        *trf = *trf * Trf({-1, 0, 0}, {0, -1, 0}, {0, 0, 1}, XYZ());
}

void FamilyInstance::computeTrf(Trf* trf, Arr<Atom>* parents, bool postFailure) const {
    // The result starts as the present transform, so a way of placing that gives up leaves the
    // instance where it is. A frozen driver stops here, but the parents are still listed when they
    // are asked for.
    if (trf && !parents) {
        *trf = getTrf();
        if (m_oPOFDriver && m_oPOFDriver->isFrozen())
            return;
    }
    const Placing placing = getPlacing(*this);
    switch (placing) {
        case Placing::InWhole:
            return computeSubInstanceTrf(*this, trf, parents);
        case Placing::AlongLine:
            if (parents)
                parents->append(Atom(AtomType::TypeChoice, getId()));
            getGenFamInstCurveDriver()->computeTrfFromLine(this, trf, parents);
            return;
        case Placing::OnShape:
            return computeFamInstTrf(getHostElem(), this, m_flippedX, flippedY(), trf, parents);
        case Placing::InGrid:
            if (isStandaloneCurtainPanel(this)) {
                if (trf)
                    trf->setToIdentity();
                return;
            }
            // If just the parents are wanted, control falls through to the cases below, which do
            // nothing without trf and go on to addTrfParents.
            if (trf && !DLLAccess_Mullara::getInstance().placesInGridCell(this)) {
                computeTrfInGrid(*this, m_flippedX, trf);
                break;
            }
            [[fallthrough]];
        case Placing::InWall:
        case Placing::OnHost:
        case Placing::OnPlane:
        case Placing::Freely:
            if (trf) {
                *trf = OwnPlacement(*this, placing, postFailure).compute();
                mirrorIfNeeded(trf);
                applyPosRelToGrid(trf, nullptr);
            }
            break;
        case Placing::ByPoints:
            if (trf)
                getFamilyRef(0)->computeTrfOrGetParents(getComputedSymbol()->getSymbolFamily(), trf, nullptr);
            break;
    }
    if (parents)
        addTrfParents(parents);
}

void FamilyInstance::mirrorIfNeeded(Trf* trf) const {
    // Multiplied from the right, the mirror acts in the type's coordinates, before the instance is
    // placed.
    if (isMirrored())
        *trf = *trf * getMirror().invert();
}

// ---- Dependencies of the transform -------------------------------------------------------------------------------

void FamilyInstance::addTrfParents(Arr<Atom>* parents) const {
    const ElementId id = getId();
    const FamilySymbol* type = getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    auto add = [&](int atomType, ElementId element, int index = -1) {
        parents->append(Atom(atomType, element, index));
    };

    add(AtomType::TypeInUse, id);
    add(AtomType::CurveSketchPlane, id);
    add(AtomType::TypeOrigin, getComputedSymbolId());
    applyPosRelToGrid(nullptr, parents);
    if (type) {
        const GeomStepList& steps = type->getGeomSteps();
        const bool isInPlace = family && family->isInPlaceForAPI_();
        add(AtomType::GeomStep, type->getId(), isInPlace ? steps.lastBRepGStepFromType(3) : steps.lastBRepGStep());
    }
    // InstancePlacement is the atom that touchPlacement marks, so a new reference direction or z
    // axis leads to a new transform.
    for (const int own : {AtomType::TypeChoice, AtomType::InstancePlacement, AtomType::AssocLevel, AtomType::Elevation})
        add(own, id);
    const DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    if (structure.placesItself(this))
        add(AtomType::BeamSystemPlacement, id);
    if (getAssocLevelId().isValid())
        add(AtomType::DatumPlane, getAssocLevelId());
    // scaleWithView reads the view's scale and moveIntoView its origin and direction. The test for
    // ViewDirection matches isFlatModelOutsideFamilies, and the two have to change together.
    if (isElementViewSpecific()) {
        add(AtomType::ViewFrame, getOwnerDBViewId());
        add(AtomType::Param, getOwnerDBViewId(), ElementId(VIEW_SCALE).getInt());
        if (family && family->is2d() && family->isModel() && !isInAFamily())
            add(AtomType::ViewDirection, getOwnerDBViewId());
    }
    if (m_oFamInstUserData)
        m_oFamInstUserData->getComputeTrfParents(this, parents);
    addPlacementParents(family, parents);
    if (FamilyUtil::isRailingSupport(this))
        add(AtomType::RailingSupport, id);
}

void FamilyInstance::addPlacementParents(const Family* family, Arr<Atom>* parents) const {
    const ElementId id = getId(), groundId = getFreeFamilyHostId();
    const ADocument* doc = getDocument();
    auto add = [&](int atomType, ElementId element, int index = -1) {
        parents->append(Atom(atomType, element, index));
    };
    auto addOwnCoordinates = [&] {
        for (int axis = 0; axis < 3; ++axis)
            add(AtomType::OriginCoordinate, id, axis);
        add(AtomType::RefDirection, id);
    };
    switch (getPlacing(*this)) {
        case Placing::InWhole:
        case Placing::AlongLine:
        case Placing::OnShape:
            break;  // computeTrf lists these
        case Placing::ByPoints:
            getFamilyRef(0)->computeTrfOrGetParents(family, nullptr, parents);
            break;
        case Placing::InGrid:
            // The same call as in setAxes, but with parents in place of the axes, so the atoms
            // come from the code that finds the cell.
            if (const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance(); grids.placesInGridCell(this))
                grids.getGridCellAxis(this, nullptr, nullptr, parents);
            else if (const FamilyRef* first = getFamilyRef(0))
                first->addFamInstParentAtoms(family, parents);
            break;
        case Placing::InWall:
            if (const ElementId hostId = getHostId(); hostId.isValid()) {
                add(AtomType::Curve, hostId);
                const auto* host = doc->getElementAs<HostObj>(hostId);
                if (host && host->isInfill())
                    add(AtomType::HostInfill, hostId);
                if (host && host->isHostPanel())
                    add(AtomType::HostPanel, hostId);
            }
            add(AtomType::HostParam, id);
            break;
        case Placing::OnHost:
            addOwnCoordinates();
            // projectOntoHost looks for a place on the host's geometry, so a change of its shape
            // has to reach the insert.
            parents->append(GeomStepList::snapshotAtom(getHostId(), 3));
            break;
        case Placing::OnPlane:
            addOwnCoordinates();
            add(AtomType::WorkPlaneAttach, id);
            // Starts at -1, the default index of add, so four atoms are listed: that one and one
            // for each axis.
            for (int axis = -1; axis < 3; ++axis)
                add(AtomType::WorkPlaneOrigin, id, axis);
            // The same choice as in getWorkPlaneTrf: the driver if there is one, otherwise the
            // sketch plane.
            parents->append(m_oPOFDriver ? Atom(AtomType::PointOnFace, id) : SketchPlane::atom_(groundId));
            break;
        case Placing::Freely: {
            addOwnCoordinates();
            const Element* ground = doc->getElement(groundId);
            if (const auto* floor = asKindOf<CeilingAndFloor>(ground)) {
                parents->append(floor->getCreationAtom());
                parents->append(floor->getTopOrBottomFacesCreationAtom());
            } else if (ground && DLLAccess_Terrane::getInstance().isSurface(ground)) {
                add(AtomType::Finish, groundId);
            }
            break;
        }
    }
}

// ---- Regeneration ------------------------------------------------------------------------------------------------

void FamilyInstance::regenTrf(bool* changed) {
    bool trfChanged = false, gridChanged = false;
    const bool keepsTrf = shouldKeepTrfWhenHostChangedType();
    if (!keepsTrf) {
        Trf trf;
        computeTrf(&trf, nullptr, true);
        setTrfAfterCompute(trf, &trfChanged);
        // The origin of a part is that of its component, plus the way from one to the other. Like the component's, its
        // height is relative to the level.
        if (const FamilyInstance* super = trfChanged && m_superInstanceId.isValid() ? getSuperInstance() : nullptr) {
            preTouch();
            // A component with a stored height of 2 and a transform at 12, and a part whose
            // transform is at 15, give the part a stored height of 5. This needs the part's new
            // transform, so it follows setTrfAfterCompute.
            m_instOrigin = super->m_instOrigin + getTrf().getOrigin() - super->getTrf().getOrigin();
        }
    } else if (m_rehostInstance) {
        postPlacementCallback();
    }
    // Remembered before setPosRelToGridIfNeeded, which can add or remove the position relative to
    // the grid. applyPosRelToGrid takes part in computeTrf, so even a transform that is otherwise
    // kept is computed again after such a change.
    const bool hadGrid = m_posRelToGrid.get();
    setPosRelToGridIfNeeded(&gridChanged);
    if (keepsTrf && hadGrid != bool(m_posRelToGrid.get())) {
        Trf trf;
        computeTrf(&trf, nullptr, true);
        if (!trf.isEqual(getTrf()))
            setTrfAfterCompute(trf, &trfChanged);
    }
    FamilyHelper::postErrIfHeadOnElemHasBadNormal(this);
    if (changed)
        *changed = trfChanged || gridChanged;
}

void FamilyInstance::setTrfAfterCompute(const Trf& trf, bool* changed) {
    const bool differs = !getTrf().isEqual(trf);
    if (differs)
        getInstanceInfoForWrite().setTrf(trf);
    if (changed)
        *changed = differs;
    // followGrid comes before changed in the condition, so it is called even if the caller does
    // not ask for the flag.
    if (m_posRelToGrid && followGrid() && changed)
        *changed = true;
}

void DLLAccess_TarnholdImpl::findPlace(const Element* element, Trf* place) {
    if (const auto* instance = asKindOf<const FamilyInstance>(element))
        instance->computeTrf(place, nullptr, false);
}

void DLLAccess_TarnholdImpl::getFrameOfFamily(const Element* element, Trf* frame) {
    if (const auto* instance = asKindOf<const FamilyInstance>(element)) {
        *frame = instance->getTrf();
        // The stored transform of a mirrored instance already contains the mirror from computeTrf.
        // Multiplying it in once more cancels it if the mirror is a plain reflection, which is its
        // own inverse. For an element that is not an instance, frame is left as it was.
        instance->mirrorIfNeeded(frame);
    }
}
