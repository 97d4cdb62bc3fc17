// Moves, turns and mirrors family instances. transformWithIds asks getPlacing what holds the
// instance, then sends it along its wall, through the free route or along its own line. If a list
// of atoms is passed, these routes report what would change and leave the instance alone. They
// also check whether something else that is being moved already carries the instance, so that it
// doesn't get the same motion twice. preMoveUpdate drops measured offsets before a move, and
// updateAfterMove has them measured again.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstMoveHelper"
#include "Placement/FamInstMoveHelper.h"

#include "Adaptive/FlexGeomFamRef.h"
#include "Annora/Leader.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "FramingEnds/LogicalEndJoins.h"
#include "Hosting/FamInstUtil.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Instances/RelToGridPosInfo.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "JoinCleanup/AdjustEndHandles.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Kernova/Sketches/SketchUser.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Matrix.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Placement/AfterMoves.h"
#include "Placement/Placing.h"
#include "Placement/SnapReferences.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CallLater.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Views/DBView.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <cmath>

namespace {

// Posted for a step straight out of a wall, a purely vertical step on a host, and a slide on a
// free shape that leads nowhere.
constexpr FailureDefinitionId kStaysInHost{"5B0E6F1D-93C8-4A57-8E24-D17C60B9A3F2"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kStaysInHost, FailureSeverity::Error, {"String_Family_StaysInHost", 60640});

// The validity check keeps an instance without a host or level from matching an invalid id in the
// set.
bool contains(const kvo::Set<ElementId>& ids, ElementId id) { return id.isValid() && ids.contains(id); }

// Also works if `frame` is mirrored.
ElementId makeFreePlane(const FamilyInstance& instance, const Trf& frame) {
    // Y is rebuilt as Z x X, so the frame is right-handed in any case. With X (1,0,0) and Z
    // (0,0,1) it is (0,1,0), even if the given frame had (0,-1,0).
    ADocument* doc = instance.getDocument();
    const Trf turned(frame.getX(), vecCross(frame.getZ(), frame.getX()), frame.getZ(), frame.getOrigin());
    Owner<SketchPlane> plane(new SketchPlane(doc, Owner<PlaneRef>(new DummyPlaneRef(turned)), ElementId()));
    return chooseSketchPlane(doc, 1, ElementId(), plane, true, &instance);
}

// Both conditions are needed: a transform that isn't conformal doesn't count as a reflection.
bool isReflection(const Trf& trf) {
    bool isMirrored = false;
    return trf.isConformal(nullptr, &isMirrored) && isMirrored;
}

}  // namespace

FamilyInstanceMoveHelper::FamilyInstanceMoveHelper(FamilyInstance* instance)
    : InstanceMoveHelper(instance), m_instance(instance) {}

// The helper is created at the first call and kept in the instance. The const version below
// returns the same object.
MoveHelper* FamilyInstance::getMoveHelper() { return makeOnce<FamilyInstanceMoveHelper>(m_oMoveHelper, this); }

const MoveHelper* FamilyInstance::getMoveHelper() const { return const_cast<FamilyInstance*>(this)->getMoveHelper(); }

// ---- Questions ---------------------------------------------------------------------------------------------------

bool FamilyInstanceMoveHelper::isHostedInsert() const {
    const Placing placing = getPlacing(*m_instance);
    return placing == Placing::InWall || placing == Placing::InGrid;
}

bool FamilyInstanceMoveHelper::getReferencePointTrf(Trf* trf) const {
    if (m_instance)
        getRefPntTrf(m_instance, trf);
    return m_instance;
}

// Touches the direction and the three coordinates that reportPlace announces. A change to one of
// the two methods needs the same change in the other.
void FamilyInstanceMoveHelper::touchPlace() const {
    m_instance->markAtomTouched(AtomType::RefDirection);
    for (int axis = 0; axis < 3; ++axis)
        m_instance->markAtomTouched(AtomType::OriginCoordinate, axis);
}

// ---- Transforming ------------------------------------------------------------------------------------------------

// A flipped instance uses its mirrored type. Trusses don't need this because they lay out their own members.
bool FamilyInstanceMoveHelper::flipsInMirror() const {
    // Without a family the answer is no, and a mirrored instance is then transformed without being
    // flipped.
    const Family* family = m_instance->getFamInstFamily();
    return family && (family->isInPlace() || m_instance->getCategoryId() != OST_Truss);
}

void FamilyInstanceMoveHelper::transformReferencePoints(const Trf& trf) {
    m_instance->trfRefPnt(trf);
    m_instance->trfPosRelToGrid(trf);
}

// InstancePlacement is reported only for instances whose parameters depend on their origin.
void FamilyInstanceMoveHelper::reportPlace(Arr<Atom>* atoms) const {
    const ElementId id = m_instance->getId();
    if (m_instance->touchesAtomInstanceParamsOnOriginChange())
        atoms->append(Atom(AtomType::InstancePlacement, id));
    atoms->append(Atom(AtomType::RefDirection, id));
    for (int axis = 0; axis < 3; ++axis)
        atoms->append(Atom(AtomType::OriginCoordinate, id, axis));
}

Err FamilyInstanceMoveHelper::transformWithIds(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) {
    if (!m_instance)
        return Err_Success;
    // While atoms are being collected nothing is changed, so the scope gets no document.
    const EarlierCalls::Whole call(atoms ? nullptr : m_instance->getDocument());
    const Placing placing = getPlacing(*m_instance);
    switch (placing) {
        case Placing::InWhole:
            return Err_Success;  // it moves with its whole
        // This route returns before the leaders are moved at the end, because transform moves them
        // itself. Doing both would move them twice.
        case Placing::AlongLine:
            return transformWithCurve(trf, ids, atoms);
        case Placing::ByPoints:
            return _transformWithIdsInternal(m_instance, trf, PickIsMemberOfElementIdSet(ids), atoms);
        // A mullion follows a plain translation. Turns and reflections leave it where it is, but
        // still report success.
        case Placing::InGrid:  // panels stay in their cells
            return isMullion(m_instance) && trf.isTranslation() ? m_instance->move(trf.getOrigin().data(), atoms)
                                                                : Err_Success;
        case Placing::InWall:
        case Placing::OnShape:
        case Placing::OnHost:
        case Placing::OnPlane:
        case Placing::Freely:
            break;
    }
    // If the content takes over the motion, nothing below may run, or the instance would be moved
    // again.
    if (moveByContent(trf, PickIsMemberOfElementIdSet(ids), atoms))
        return Err_Success;
    XYZ axis;
    double angle = 0.0;
    // The last condition also fills in `axis` and `angle`, so it has to stay last and succeed
    // before they are used.
    if (!atoms && !isReflection(trf) && !FreePlacementScope::isOpen() &&
        !trf.extractRotationAxisAndAngle(&axis, &angle))
        keepTurnOfTerminal(axis, angle, [&](ElementId id) { return ids.contains(id); });
    const Err err =
        placing == Placing::InWall ? transformInHost(trf, ids, atoms) : transformFree(placing, trf, ids, atoms);
    if (!atoms && m_instance->hasLeaders())
        m_instance->transformLeaders(trf);
    return err;
}

Err FamilyInstanceMoveHelper::genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) {
    // An instance with such a reference is placed by points, so the transform goes to those points
    // and not to the instance.
    auto* ref = asKindOf<FlexGeomInstFamRefBase>(m_instance->getFamilyRef(0));
    if (!ref)
        return moveByContent(trf, moved, atoms) ? Err_Success : InstanceMoveHelper::genericTrfImpl(trf, moved, atoms);
    // A failed reflection gives a warning, and the points are transformed all the same.
    if (isReflection(trf) && ref->mirror(m_instance, atoms) != Err_Success)
        A_WARN("Could not mirror the FamilyInstance");
    for (PointElement* point : getPointsThatPlace(m_instance)) {
        MoveHelper* helper = point->getMoveHelper();
        // Skips points that are in the selection or follow something that is, because they get the
        // motion anyway.
        if (!moved.isMoved(point->getId()) && !helper->shouldSuppressGenTrf(nullptr, moved, nullptr))
            if (const Err err = helper->transform(trf, atoms))
                return err;
    }
    return Err_Success;
}

Err FamilyInstanceMoveHelper::transformInHost(const Trf& trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) {
    // The elevation is reported only if the instance can change it, which matches the condition in
    // moveInWall.
    if (atoms) {
        atoms->append(Atom(AtomType::HostParam, m_instance->getId()));
        if (m_instance->canMoveElevation())
            atoms->append(Atom(AtomType::Elevation, m_instance->getId()));
        return Err_Success;
    }
    Trf done;
    // Stays true for hosts without a curve. The instance is then left to its host, apart from a
    // reflection.
    bool follows = true, isTurnedAlong = false;
    const auto* wall = asKindOf<const VWall>(m_instance->getHostElem());
    if (const GCurve* curve = wall ? wall->getCurve_() : nullptr) {
        XYZ from;
        // The step is measured at the instance's place on the wall's curve, not at its own origin,
        // because the new host parameter is found on that curve.
        curve->evaluate(m_instance->getHostParam(), false, &from);
        XYZ step = trf.mapPoint(from) - from;
        SuppressGenTrfArgs args;
        args.moveVector = step.data();
        follows = shouldSuppressGenTrf(nullptr, PickIsMemberOfElementIdSet(ids), &args);
        if (!follows) {
            // The check posts failures but doesn't stop the move, so moveInWall runs in any case.
            refuseToLeaveWall(*wall, trf, from, step);
            done = moveInWall(*curve, trf, from, step, &isTurnedAlong);
        }
    }
    // In a wall along X, mirroring X reverses the wall's direction, (1,0,0) to (-1,0,0), and flipX
    // is right. Mirroring across the wall's own plane keeps the direction, and flipY turns the
    // insert to the other side.
    if (isReflection(trf) && flipsInMirror()) {
        if (isTurnedAlong)  // so that it stays on the same side of the wall
            m_instance->flipX();
        else
            m_instance->flipY();
        // moveInWall didn't run for an instance that follows its host, so `done` is still the
        // identity and the reflection has to be taken from `trf`.
        if (follows)
            done = trf;
    }
    transformReferencePoints(done);
    return Err_Success;
}

void FamilyInstanceMoveHelper::refuseToLeaveWall(const VWall& wall, const Trf& trf, const XYZ& from,
                                                 const XYZ& step) const {
    const GCurve* curve = wall.getCurve_();
    // A vertical step is allowed if the elevation can change. It is then left out of the sideways
    // test, and a purely vertical step leaves nothing to test.
    const bool isRaised = m_instance->canMoveElevation() && std::abs(step.z) > kVecTolerance;
    const XYZ along = curve->getTangent(m_instance->getHostParam(), false);
    const XYZ aside = isRaised ? XYZ(step.x, step.y, 0.0) : step;
    // Refuses a translation with no part along the wall. In a wall along X, a step of (0,2,0)
    // gives 0 and is refused; (3,2,0) gives 3 and passes, and moveInWall then uses the nearest
    // point of the curve.
    if (trf.isTranslation() && !vecIsNull(aside) && std::abs(vecDot(aside, along)) <= kVecTolerance)
        refuseUnlessPlacedWithGroup(kStaysInHost);
    // A mirrored position has to lie within half the wall's width of the curve, measured in plan.
    // The test is left out while a FreePlacementScope is open.
    if (XYZ foot; isReflection(trf) && !FreePlacementScope::isOpen() && !curve->projectPoint(from + step, &foot) &&
                  vecDist2d(from + step, foot) > wall.getWidth() / 2)
        refuseUnlessPlacedWithGroup(FamilyFailures::CantMirrorInstWoHost);
}

// Returns the motion for the reference points. `isTurned`: the wall runs the other way at the new position.
Trf FamilyInstanceMoveHelper::moveInWall(const GCurve& curve, const Trf& trf, const XYZ& from, const XYZ& step,
                                         bool* isTurned) {
    XYZ to;
    double param = 0.0;
    Trf done;
    // A rotation normally turns the instance where it is, and the identity is returned. In a
    // curved wall, while a FreePlacementScope is open, the code goes on instead and moves the
    // instance along the curve to its rotated position.
    if (!trf.isTranslation() && !isReflection(trf) &&
        (asKindOf<const GLine>(&curve) || !FreePlacementScope::isOpen())) {
        turnInHost(trf);
        return done;
    }
    // A nonzero result means that the projection failed. Parameter and elevation then stay as they
    // are, and the reference points don't move.
    if (curve.projectPoint(from + step, &to, &param))
        return done;
    // Has to be read before the host parameter changes, because it is the wall's direction at the
    // old position.
    const XYZ along = curve.getTangent(m_instance->getHostParam(), false);
    *isTurned = vecDot(trf.mapVector(along), curve.getTangent(param, false)) < -kVecTolerance;
    m_instance->setHostParam(param);
    m_instance->markAtomTouched(AtomType::HostParam);
    if (m_instance->canMoveElevation() && step.z != 0.0) {
        m_instance->setElevation(m_instance->getElevation() + step.z);
        m_instance->markAtomTouched(AtomType::Elevation);
    }
    // With the same axes at both ends, the result is a plain translation from the old point on the
    // curve to the new one.
    const XYZ x(1, 0, 0), up(0, 0, 1);
    Trf::findRigidBodyTrf(from, x, up, to, x, up, &done);
    return done;
}

// Detaches the instance from its work plane. It is attached again if it ends up on the plane.
void FamilyInstanceMoveHelper::detachAndTransform(const Trf& trf) {
    const ADocument* doc = m_instance->getDocument();
    const Atom placement(AtomType::InstancePlacement, m_instance->getId());
    // If it was placed, or its distance from the face changed, in the same transaction, its transform is out of date.
    if (!m_instance->getGRep() ||
        (m_instance->isWorkPlaneBasedAttached() && doc->getRegenStepRepository()->isAtomTouched(placement, doc)))
        m_instance->regenTrf(nullptr);
    // Detaching comes before the reading below, so that place and directions are taken from the
    // detached instance.
    m_instance->detachFromWorkPlane(false);
    XYZ origin, direction, axis;
    // All three values are read before the first is written, so that setting the origin can't
    // influence the directions that are still to be mapped.
    m_instance->getInstanceOrigin(&origin, true);
    m_instance->getRefDir(&direction);
    m_instance->getZAxis(&axis);
    m_instance->setInstanceOrigin(trf.mapPoint(origin), true);
    m_instance->setRefDir(trf.mapVector(direction).unit(), true);
    // A vertical instance keeps its Z axis, so here a rotation changes only its reference
    // direction.
    if (!isVerticalInstance(m_instance))
        m_instance->setZAxis(trf.mapVector(axis).unit());
    transformFreePlane(trf);
}

// A plane whose face no longer exists. It is kept because nothing else defines the orientation of the instance.
const SketchPlane* FamilyInstanceMoveHelper::getLoosePlane() const {
    // Instances with a face driver are left out, because isLoose asks their driver instead.
    const bool mayStandOnPlane = m_instance->isWorkPlaneBasedInst() && !m_instance->getPointOnFaceDriver();
    const auto* plane = mayStandOnPlane
                            ? m_instance->getDocument()->getElementAs<SketchPlane>(m_instance->getFreeFamilyHostId())
                            : nullptr;
    // A loose plane refers to no element and belongs to no sketch. Placeholders don't count.
    const bool isLoose = plane && !plane->isPlaceholder() && !plane->getRefElemId_().isValid();
    return isLoose && !plane->getSketchId_().isValid() ? plane : nullptr;
}

bool FamilyInstanceMoveHelper::isLoose() const {
    const PointOnFaceDriver* driver = m_instance->getPointOnFaceDriver();
    return driver ? driver->hasLostFace() : getLoosePlane() != nullptr;
}

// Gives the instance its own plane, because others may be using the old one. A copy in a ring also leaves the plane of
// the original.
void FamilyInstanceMoveHelper::transformFreePlane(const Trf& trf) {
    // A driver that has lost its face holds the orientation itself, so it has to be transformed as
    // well.
    if (m_instance->getPointOnFaceDriver() && isLoose())
        m_instance->getPointOnFaceDriverForWrite()->transformFree(trf);
    const SketchPlane* plane = getLoosePlane();
    const auto* own = m_instance->getDocument()->getElementAs<SketchPlane>(m_instance->getFreeFamilyHostId());
    // While a FreePlacementScope is open, a plane on a datum plane is treated like a loose one, so
    // a turned copy gets a plane of its own.
    if (!plane && own && FreePlacementScope::isOpen() && asKindOf<const DatumPlane>(own->getRefElem_()))
        plane = own;
    // A translation or a turn about the plane's normal leaves the normal unchanged, so no new
    // plane is made.
    if (!plane || vecsAreParallel(plane->getZVector(), trf.mapVector(plane->getZVector())) == 1)
        return;
    m_instance->setFreeFamilyHostId(makeFreePlane(*m_instance, trf * plane->getFrame()));
}

// Whether the turn is impossible because the instance can't tilt away from its plane, face or host. Posts a failure if
// so.
bool FamilyInstanceMoveHelper::refusesTilt(const XYZ& normal, const Trf& trf) const {
    // Turning a socket about the normal of its face passes, because the normal stays the same;
    // tipping it away from the face doesn't. Members of groups and instances in a
    // FreePlacementScope aren't tested.
    if (FreePlacementScope::isOpen() || m_instance->isElementGroupMember(true) ||
        vecsAreParallel(normal, trf.mapVector(normal)) == 1)
        return false;
    refuse(*m_instance, FamilyFailures::CannotRotateElement);
    return true;
}

// When a lamp on a sloping ceiling is moved horizontally, it stays on the ceiling. A step with a vertical part is
// applied unchanged.
void FamilyInstanceMoveHelper::followSlope(const kvo::Set<ElementId>& ids, Trf* trf) const {
    // Corresponds to a slope of about 75 degrees. On steeper faces a horizontal step would need a
    // very large vertical part, and the division below would approach one by zero.
    constexpr double kSteepest = 0.25;  // z component of the normal
    XYZ step = trf->getOrigin();
    SuppressGenTrfArgs args;
    args.moveVector = step.data();
    // Instances that are loose, or that follow something else in the selection, have no face to
    // stay on here or are already carried along it.
    if (!trf->isTranslation() || std::abs(step.z) > kVecTolerance || !m_instance->isWorkPlaneBasedInst() ||
        !m_instance->isWorkPlaneBasedAttached() || isLoose() ||
        shouldSuppressGenTrf(nullptr, PickIsMemberOfElementIdSet(ids), &args))
        return;
    Trf plane;
    m_instance->getWorkPlaneTrf(plane);
    const XYZ normal = plane.getZ();
    // Makes the step perpendicular to the normal. With the normal (0.6,0,0.8), a step of (4,0,0)
    // gets z = -2.4 / 0.8 = -3.
    if (std::abs(normal.z) > kSteepest)
        trf->setOrigin({step.x, step.y, -(step.x * normal.x + step.y * normal.y) / normal.z});
}

// Null unless the host is an in-place family or has another free shape.
static InplaceInsertionHelper* getPlaceOnShape(FamilyInstance* instance) {
    // Null is the usual answer for other hosts, so callers have to check it.
    return isInFreeFormHost(instance) ? instance->getInplaceInsertionHelperForWrite() : nullptr;
}

// The position in model coordinates. Such a host may have moved the instance since it was placed, so its stored origin
// can be out of date.
XYZ FamilyInstanceMoveHelper::getPlace() const {
    // The stored origin is the fallback if there is no such host or the helper can't compute the
    // place.
    const InplaceInsertionHelper* onShape = getPlaceOnShape(m_instance);
    XYZ place, normal;
    if (!onShape || onShape->getInstanceOriginAndNormal(m_instance->getHostElem(), &place, &normal))
        m_instance->getInstanceOrigin(&place);
    return place;
}

// On such a host the instance slides along the face, unless the host is moved as well.
void FamilyInstanceMoveHelper::shiftOrigin(const XYZ& step, bool isHostMoved) {
    // Returns before anything is touched if the step is null.
    if (!(vecLength(step) > 0.0))
        return;
    // The stored origin moves in either case. The slide along the face is left out if the host is
    // moved, because the host takes the instance with it.
    m_instance->moveInstanceOrigin(step);
    InplaceInsertionHelper* onShape = isHostMoved ? nullptr : getPlaceOnShape(m_instance);
    if (!onShape)
        return;
    onShape->slide(m_instance->getHostElem(), step);
    m_instance->markAtomTouched(AtomType::TypeInUse);  // the opening moves, too
}

// How an instance that isn't in a wall takes part in a transform.
struct FamilyInstanceMoveHelper::Motion {
    // transformFree sets the first three values and findStep the last two, so `follows` and `step`
    // mean nothing before findStep has run.
    Trf trf;
    bool isMirror = false, isHostMoved = false;
    bool follows = false;  // something else that is moved
    XYZ step{};            // of its own position

    // True for a plain translation that the instance makes by itself. The checks for leaving a
    // host use it, so they don't refuse a move that the host shares.
    bool isSeparateStep() const { return !follows && !isHostMoved && trf.isTranslation() && !vecIsNull(step); }
};

void FamilyInstanceMoveHelper::findStep(const kvo::Set<ElementId>& ids, Motion* motion) const {
    // Uses getPlace rather than the stored origin, because a free-form host may have moved the
    // instance.
    const XYZ place = getPlace();
    XYZ step = motion->trf.mapPoint(place) - place;
    SuppressGenTrfArgs args;
    args.moveVector = step.data();
    args.isMirror = motion->isMirror;
    motion->follows = shouldSuppressGenTrf(nullptr, PickIsMemberOfElementIdSet(ids), &args);
    // For an instance that is carried along, the step stays null and shiftOrigin does nothing. A
    // reflection keeps its step even then.
    if (!motion->follows || motion->isMirror)
        motion->step = step;
}

// An attached instance can't lean away from what it is placed on.
bool FamilyInstanceMoveHelper::isAttached(Placing placing) const {
    // The answer decides whether refusesMotion tests for tilting.
    switch (placing) {
        case Placing::OnHost:
            return true;
        case Placing::OnPlane:
            return m_instance->isWorkPlaneBasedAttached() && !isLoose();
        case Placing::OnShape:
        // These two share a rule: they are attached if they have a valid free host.
        case Placing::Freely:
            return m_instance->getFreeFamilyHostId().isValid();
        case Placing::InWhole:
        case Placing::AlongLine:
        case Placing::ByPoints:
        case Placing::InGrid:
        case Placing::InWall:
            break;  // something else determines their direction
    }
    return false;
}

// Posts a failure for anything that the instance can't do. Returns true if it can't be transformed at all.
bool FamilyInstanceMoveHelper::refusesMotion(Placing placing, const Motion& motion) const {
    if (!motion.follows)
        refuseToLeaveHosts(motion.step, motion.trf);
    // Refuses a purely vertical step such as (0,0,1). One of (1,0,1) passes this test because it
    // has a horizontal part.
    if (placing == Placing::OnHost && motion.isSeparateStep() && vecIsNull({motion.step.x, motion.step.y, 0.0}))
        refuseUnlessPlacedWithGroup(kStaysInHost);
    XYZ normal;
    m_instance->getPlacementNormal(&normal);
    // The order matters: refusesTilt posts a failure, so it must run last and only if the other
    // conditions hold.
    return !motion.follows && !motion.isMirror && isAttached(placing) && !turnsAllAxes() &&
           refusesTilt(normal, motion.trf);
}

// Moves and turns an instance that isn't on a plane.
void FamilyInstanceMoveHelper::transformAxes(Placing placing, const Motion& motion) {
    // Kept for the comparison after the shift: a slide that ends where it began means that the
    // instance can't go that way.
    const XYZ place = getPlace();
    shiftOrigin(motion.step, motion.isHostMoved);
    const bool isOnShape = placing == Placing::OnShape;
    if (isOnShape && motion.isSeparateStep() && !FreePlacementScope::isOpen() && vecAlmostEqual(getPlace(), place))
        refuseUnlessPlacedWithGroup(kStaysInHost);
    // An instance that is merely carried along keeps its directions. On a free shape it is turned
    // here even if the host is moved with it.
    const bool isTurned = !motion.follows || motion.isMirror || (motion.isHostMoved && isOnShape);
    if (!isTurned || motion.trf.isTranslation())
        return;
    XYZ direction, axis;
    // Both directions are read before either is written, so both are mapped from the former state.
    m_instance->getNonModifiedRefDir(&direction);
    m_instance->getZAxis(&axis);
    m_instance->setRefDir(motion.trf.mapVector(direction).unit(), false);
    m_instance->setZAxis(motion.trf.mapVector(axis).unit());
}

Err FamilyInstanceMoveHelper::transformFree(Placing placing, Trf trf, const kvo::Set<ElementId>& ids,
                                            Arr<Atom>* atoms) {
    if (atoms) {
        reportPlace(atoms);
        return Err_Success;
    }
    // Changes the local copy of the transform. It comes first so that the step, the grid position
    // and the checks below use the adjusted motion.
    followSlope(ids, &trf);
    if (mustStayLevel(trf))
        return Err_Success;
    // The remaining two values are filled in by findStep below.
    Motion motion{trf, isReflection(trf), contains(ids, m_instance->getHostId())};
    const bool flips = motion.isMirror && flipsInMirror();
    m_instance->trfRefPnt(trf);
    // A position relative to the grid doesn't survive the flip and is cleared. Otherwise it is
    // transformed unless the host moves along, and a placeholder host doesn't count as moving.
    if (flips)
        m_instance->clearPosRelToGrid(false, nullptr);
    else if (const Element* host = m_instance->getHostElem(); !motion.isHostMoved || (host && host->isPlaceholder()))
        m_instance->trfPosRelToGrid(trf);

    // Has to run before transformAxes or detachAndTransform, because it measures the step from the
    // current place.
    findStep(ids, &motion);
    // A refusal still returns success; the posted failure carries the message.
    if (refusesMotion(placing, motion))
        return Err_Success;
    // Instances on a plane need their own path, because they have to be detached first. If
    // something else carries them without a reflection, nothing is done here.
    if (placing != Placing::OnPlane)
        transformAxes(placing, motion);
    else if (!motion.follows || motion.isMirror)
        detachAndTransform(trf);
    touchPlace();
    if (flips)
        m_instance->flipY();
    // If a mirrored host takes the instance along, the placement data on its shape has to be
    // flipped, too.
    if (motion.isMirror && motion.isHostMoved && m_instance->getInplaceInsertionHelperForWrite()) {
        m_instance->preTouch();
        m_instance->getInplaceInsertionHelperForWrite()->flipMirrored();
    }
    return Err_Success;
}

Err FamilyInstanceMoveHelper::transformWithCurve(Trf trf, const kvo::Set<ElementId>& ids, Arr<Atom>* atoms) {
    // The branches below are tried in order and the first match decides: the host is moved, the
    // plane is moved, the beam's level is moved, a reflection that is refused, one that is
    // allowed, and a turn that is refused. What doesn't return goes on to transform.
    bool isMirror = false;
    trf.isConformal(nullptr, &isMirror);  // stays false for transforms that aren't conformal
    const Element* plane = m_instance->getDocument()->getElement(m_instance->getAssocSketchPlaneId());
    // The plane counts as moved if it is in the set itself. For a reflection, it is enough that
    // its carrier is.
    const bool isPlaneMoved =
        (plane && !plane->isPlaceholder() && ids.contains(plane->getId())) || (isMirror && isCarrierOfLineIn(ids));
    const bool hasOwnPlane = m_instance->hasComputedSketchPlane();
    if (DLLAccess_Trussel::getInstance().placesItself(m_instance) && contains(ids, m_instance->getHostId())) {
        // The host brings its member along, so a plain motion needs nothing here. A reflection
        // goes on to transform but must not be adjusted to the plane afterwards.
        if (!isMirror)
            return Err_Success;
        if (!atoms)
            skipPlaneAdjustment();
    } else if (isPlaneMoved) {
        // The line follows its plane. Transforming it as well would move it twice.
        if (!isMirror && !hasOwnPlane)
            return Err_Success;
        if (isMirror && !atoms) {
            skipPlaneAdjustment();
            m_instance->flipY();
        }
    } else if (contains(ids, getLevelOfBeam())) {
        // The level supplies the vertical part, so only the horizontal one is applied: (3,0,2)
        // becomes (3,0,0).
        XYZ shift = trf.getOrigin();
        shift.z = 0.0;
        trf.setOrigin(shift);
    } else if (XYZ normal; isMirror && !atoms && !hasOwnPlane && !FreePlacementScope::isOpen() &&
                           !m_instance->isElementGroupMember(true) &&
                           !m_instance->getSketchPlaneParams(nullptr, &normal) &&
                           vecsAreParallel(normal, trf.mapVector(normal)) != 1) {
        // The line would have to leave its plane, so it stays unchanged and the failure is posted.
        refuse(*m_instance, MirrorFailures::BadMirror);
        return Err_Success;
    } else if (isMirror && !atoms) {
        m_instance->flipY();
    } else if (XYZ normal; !isMirror && !atoms && !hasOwnPlane && !m_instance->getSketchPlaneParams(nullptr, &normal) &&
                           refusesTilt(normal, trf)) {
        return Err_Success;
    }
    const Err err = transform(trf, atoms);
    // Both steps look at where the line is now, so they come after transform. keepLineInPlane is
    // needed only if the line keeps its former plane.
    if (!err && !atoms && !isPlaneMoved && !replaceFaceByFreePlane(trf))
        keepLineInPlane(trf);
    if (!err && !atoms)
        changeLevelsOfBrace(m_instance, trf, ids);
    return err;
}

// Whether the element that the line's plane is on, such as a wall, is moved. Levels don't count: they don't move the
// line in plan.
bool FamilyInstanceMoveHelper::isCarrierOfLineIn(const kvo::Set<ElementId>& ids) const {
    const auto* plane = m_instance->getDocument()->getElementAs<SketchPlane>(m_instance->getAssocSketchPlaneId());
    const Element* carrier = plane && !plane->isPlaceholder() ? plane->getRefElem_() : nullptr;
    return carrier && !carrier->isPlaceholder() && !asKindOf<const Level>(carrier) && ids.contains(carrier->getId());
}

// A copy that is rotated or mirrored leaves the face of the original. It gets its own plane until it finds another
// face. In a group it keeps that plane, which the group doesn't move.
bool FamilyInstanceMoveHelper::replaceFaceByFreePlane(const Trf& trf) {
    ADocument* doc = m_instance->getDocument();
    const auto* plane = doc->getElementAs<SketchPlane>(m_instance->getAssocSketchPlaneId());
    // A translation doesn't turn the line away from its face; keepLineInPlane deals with it
    // instead.
    if (!plane || trf.isTranslation())
        return false;
    // True for a group member on a free plane that the transform would move, although the group
    // leaves that plane behind.
    const bool isLeftByGroup = m_instance->isElementGroupMember(true) && !m_instance->hasComputedSketchPlane() &&
                               plane->planeRefCanMoveAlongNorm_() && !plane->isKeptInPlaceBy(trf);
    if (!isLeftByGroup && !(FreePlacementScope::isOpen() && asKindOf<HostObj>(plane->getRefElem_())))
        return false;
    // This is the start of the line after the transform, which the two candidate frames are tested
    // against.
    const XYZ start = m_instance->getCurveDriver()->getCurve()->getEnd(0);
    const auto holdsLine = [&](const Trf& frame) {
        return std::abs(vecDot(start - frame.getOrigin(), frame.getZ())) <= kVecTolerance;
    };
    const Trf former = plane->getFrame(), moved = trf * former;
    // If the plane was moved first, its present frame already holds the line and is used as it is.
    // Applying the transform again would put the new plane in the wrong place.
    const bool isThere = !holdsLine(moved) && holdsLine(former);  // a copied plane may be moved before its line
    m_instance->setAssocSketchPlaneId(makeFreePlane(*m_instance, isThere ? former : moved), true);
    return true;
}

// If the line was moved off its plane, stores the distance as the instance's height above the plane. Otherwise the line
// would return to the plane when that moves or the instance is copied. While a group is pasted to another level, its
// planes are already there and wait for their lines.
void FamilyInstanceMoveHelper::keepLineInPlane(const Trf& trf) {
    const GenFamInstCurveDriver* driver = m_instance->getGenFamInstCurveDriver();
    XYZ origin, normal;
    if (!driver || m_instance->hasComputedSketchPlane() || m_instance->getSketchPlaneParams(&origin, &normal))
        return;
    // `way` is how far the start has just moved, found by mapping it back through the inverse
    // transform.
    const XYZ start = driver->getCurve()->getEnd(0), way = start - trf.invert().mapPoint(start);
    const double away = vecDot(start - origin, normal);
    // Nothing to do if the line is still in the plane, or if this move had no part along the
    // normal and so didn't cause the distance.
    if (std::abs(away) <= kVecTolerance || std::abs(vecDot(way, normal)) <= kVecTolerance)
        return;
    // Without a variable offset the distance can't be stored, so the line is taken off its level
    // instead.
    if (!driver->isOffsetVariable(m_instance)) {
        liftOffLevel(normal);
        return;
    }
    // If the line ends up 2 above its plane, it is moved back by 2 and the height grows by 2. On a
    // flipped work plane the height shrinks by 2. The line has to go back because the height is
    // added to it again.
    CDUtil::moveCurve(m_instance, -away * normal);
    m_instance->setHeightAboveLevel(m_instance->getHeightAboveLevel() +
                                    (m_instance->isWorkPlaneFlipped() ? -away : away));
}

// For a beam drawn on a level: detaches it from that level, because it would return to it and now belongs to another
// storey.
void FamilyInstanceMoveHelper::liftOffLevel(const XYZ& normal) {
    FamInstCurveDriver* driver = m_instance->getFamInstCurveDriverForWrite();
    // Applies to horizontal planes only. On other planes the line keeps its reference.
    if (!driver || !vecsAreParallel(normal, {0, 0, 1}))
        return;
    driver->dissociateFromSketchPlane(m_instance);
    driver->setRefLevelId(m_instance, ElementId(), true);
}

// The plane was mirrored along with the instance, so the instance must not follow it in the next regeneration.
void FamilyInstanceMoveHelper::skipPlaneAdjustment() {
    if (GenFamInstCurveDriver* driver = m_instance->getGenFamInstCurveDriverForWrite())
        driver->setShouldSkipAdjTrf(true);
}

Err FamilyInstanceMoveHelper::transform(const Trf& trf, Arr<Atom>* atoms) {
    // Without a curve this method has nothing to transform. It warns and reports success, leaving
    // the instance unchanged.
    if (!m_instance->getCurveDriver())
        return A_WARNED(Err_Success, "Caller should use transformWithIds instead of transform.");
    const EarlierCalls::Whole call(atoms ? nullptr : m_instance->getDocument());
    if (atoms) {
        atoms->append(Atom(AtomType::Curve, m_instance->getId()));
        return Err_Success;
    }
    bool isMirror = false;
    trf.isConformal(nullptr, &isMirror);  // stays false for transforms that aren't conformal
    // Normal and turn have to be read before the curve changes, because they describe the section
    // in its old position.
    const std::optional<XYZ> normal = getNormalOfLine();
    const double turn = getTurnOfSection();
    m_instance->trfRefPnt(trf);
    m_instance->trfPosRelToGrid(trf);
    CDUtil::transformCurve(m_instance, trf);
    // A reflection exchanges the sides of the line and needs the former turn for it; other motions
    // turn the frame of an arch along.
    if (isMirror)
        exchangeSidesOfLine(turn);
    else
        turnFrameOfArch(trf);
    // Follows the change of the curve and comes before turnSection, which works with the line in
    // its new position.
    GeomPosUtil::computeInsertionCurve(m_instance);
    if (normal)
        turnSection(trf.mapVector(*normal), isMirror);
    if (m_instance->hasComputedSketchPlane())
        transformFrame(trf, isMirror);
    // The joins at the sides of the line have changed places in the reflection.
    if (isMirror) {
        m_instance->preTouch();
        m_instance->getCurveDriverForWrite()->flipSideJoinSides(m_instance, nullptr);
    }
    if (m_instance->hasLeaders())
        m_instance->transformLeaders(trf);
    return Err_Success;
}

// Empty for truss members: their truss determines how they are rotated.
std::optional<XYZ> FamilyInstanceMoveHelper::getNormalOfLine() const {
    // Requires a straight line with a computed plane. Without a result, transform leaves out
    // turnSection.
    const StructCurveDriverBase* driver = m_instance->getStructCurveDriverBase();
    XYZ normal;
    const bool isKnown = driver && asKindOf<const GLine>(driver->getCurve()) && m_instance->hasComputedSketchPlane() &&
                         !m_instance->isTrussMember() &&
                         !FamInstUtil::getSketchOrComputedPlaneParams(m_instance, nullptr, &normal, true);
    return isKnown ? std::optional(normal) : std::nullopt;
}

// Keeps the angle between the section and the plane. The line of upright framing defines no plane, so its frame is
// turned instead. A mirrored column uses a type mirrored across that plane.
void FamilyInstanceMoveHelper::turnSection(const XYZ& formerNormal, bool isMirror) {
    const bool isColumn = m_instance->isCurveDrivenColumn();
    // This is the normal at the new position, while `formerNormal` is the old one carried along by
    // the transform. The angle between them is what the section has to make up for.
    const std::optional<XYZ> normal = getNormalOfLine();
    if (!normal || (isMirror && !isColumn))
        return;
    StructCurveDriverBase* driver = m_instance->getStructCurveDriverBaseForWrite();
    const XYZ along = static_cast<const GLine*>(driver->getCurve())->getDirection();
    if (!isColumn && vecsAreParallel(along, {0, 0, 1}))
        return placeFrameAcross(formerNormal);
    // The angle is measured about the line and brought into the range from -pi to pi.
    const double turn = std::remainder(vecAngle(formerNormal, *normal, along), 2 * M_PI),
                 rotation = driver->getUserRotationValue(m_instance);
    // Without a reflection the turn is added to the rotation: 0.5 and 3.0 give 3.5, stored as
    // about -2.78. With one, the rotation counts the other way: no turn and a rotation of 0.5 give
    // pi - 0.5, about 2.64.
    if (isMirror || std::abs(turn) > kVecTolerance)
        driver->setUserRotationValue(
            m_instance, std::remainder(isMirror ? turn + M_PI - rotation : turn + rotation, 2 * M_PI), false);
}

void FamilyInstanceMoveHelper::transformFrame(const Trf& trf, bool isMirror) {
    XYZ normal;
    // Columns are left out, because turnSection sets their rotation instead. Without a normal
    // there is nothing to place the frame by.
    if (m_instance->isCurveDrivenColumn() ||
        FamInstUtil::getSketchOrComputedPlaneParams(m_instance, nullptr, &normal, true))
        return;
    const auto* line = asKindOf<const GLine>(m_instance->getCurveDriver()->getCurve());
    // An upright line defines no plane, so the mirrored normal is mapped explicitly.
    if (isMirror && line && vecsAreParallel(line->getDirection(), {0, 0, 1}))
        normal = (isBeam(m_instance) ? 1 : -1) * trf.mapVector(normal);  // for braces, across the section
    placeFrameAcross(normal);
}

// ---- Around a move -----------------------------------------------------------------------------------------------

void FamilyInstanceMoveHelper::addMoveAtoms(const Pick& pick, Arr<Atom>* atoms) const {
    const Family* family = m_instance->getFamInstFamily();
    if (!family) {
        A_WARN("No family");
        return;
    }
    const ElementId id = m_instance->getId();
    const CurveDriver* driver = m_instance->getCurveDriver();
    const Element* host = m_instance->getHostElem();
    atoms->append(Atom(AtomType::TypeInUse, id));
    // A handle changes the instance itself, so the settled type is reported only if it is picked
    // as something else, is no in-place family and has no curve.
    if (!family->isInPlace() && !driver && !isHandlePick(m_instance, pick))
        atoms->append(Atom(AtomType::SettledType, id));
    // An instance with a curve depends on its sketch plane, an insert in a wall or grid on its
    // position relative to the grid. The latter reports its atoms through the list and changes
    // nothing else.
    if (driver)
        atoms->append(Atom(AtomType::CurveSketchPlane, id));
    else if (host && isHostedInsert() && !isStandaloneCurtainPanel(m_instance))
        m_instance->applyPosRelToGrid(nullptr, atoms);
    if (m_instance->getPointOnFaceDriver())
        atoms->append(Atom(AtomType::PointOnFace, id));
    else if (m_instance->isWorkPlaneBasedInst() && m_instance->getFreeFamilyHostId().isValid())
        atoms->append(Atom(AtomType::SketchPlane, m_instance->getFreeFamilyHostId()));
}

void FamilyInstanceMoveHelper::expandMovePick(const Pick& pick, OwnerArr<Pick>* picks) const {
    // The points are added for any pick of an element, whereas the rest needs a pick of the whole
    // instance.
    if (picks && pick.isElement())
        for (const PointElement* point : getPointsThatPlace(m_instance))
            picks->append(new Pick(point->getWholeElementPick()));
    if (!picks || !(pick == m_instance->getWholeElementPick()))
        return;
    addOpeningsOfHost(*m_instance, picks);
    if (const Family* family = m_instance->getFamInstFamily(); family && family->isInPlace())
        addInsertsOfHost(*m_instance, picks);
    // A plane that other elements use isn't added, because moving it would take them along.
    if (const SketchPlane* plane = getUnsharedPlane())
        picks->append(new Pick(plane->getWholeElementPick()));
}

// The free plane that contains nothing but this line, such as that of a sloping handrail. The line can't leave it.
const SketchPlane* FamilyInstanceMoveHelper::getUnsharedPlane() const {
    if (!m_instance->getGenFamInstCurveDriver() || m_instance->hasComputedSketchPlane())
        return nullptr;
    const ADocument* doc = m_instance->getDocument();
    const auto* plane = doc->getElementAs<SketchPlane>(m_instance->getAssocSketchPlaneId());
    if (!plane || plane->isPlaceholder() || !plane->planeRefCanMoveAlongNorm_())
        return nullptr;
    // The plane may have no user but this instance. With a second one, the result is null.
    const Arr<ElementId> users = ElemDepFunctions::getChildren(doc, plane->getId());
    return users.size() == 1 && users[0] == m_instance->getId() ? plane : nullptr;
}

void FamilyInstanceMoveHelper::preMoveUpdate(ADocument* doc, const Arr<Pick*>& picks, const kvo::Set<ElementId>* ids,
                                             const Pick& pick) {
    // Picks of handles or other parts don't count as moves of the element.
    if (!pick.isElement())
        return;
    // The distances would be wrong after the move; updateAfterMove has them measured again.
    if (m_instance->useOffsetPos())
        m_instance->clearOffsetPos();
    // Runs later because the joins have to be checked against the moved position.
    if (m_instance->getCategoryId() == OST_StructuralFraming &&
        AdjustEndGStep::hasAdjustEndGStep(m_instance, ElementId()))
        callLater<removeDetachedFootingJoins>(*m_instance);
    if (FamInstUserData* data = m_instance->getFamInstUserData()) {
        Arr<const Pick*> all;
        for (const Pick* other : picks)
            all.append(other);
        // The call gets a pointer that it can write through, so it works on a copy and the
        // caller's set stays as it is. A null set becomes an empty one.
        kvo::Set<ElementId> moved = ids ? *ids : kvo::Set<ElementId>();
        data->preMoveUpdateIfNeeded(doc, all, &moved, pick, FamInstUserData::Access(m_instance, data));
    }
}

bool FamilyInstanceMoveHelper::unjoinStationaryElements(const Trf& trf, const MovePickPredicate& moved) {
    return ::unjoinStationaryElements(m_instance, trf, moved);
}

Err FamilyInstanceMoveHelper::updateAfterMove(ADocument* doc, const void*, ElementId viewId, bool* changed) {
    if (m_instance->useOffsetPos()) {  // includes slanted columns
        *changed = true;
        measureAfterMoves(m_instance);
    }
    // Reported as changed without looking at the leaders, because transform has already moved them
    // with the curve.
    if (m_instance->getCurveDriver()) {
        *changed = true;
        return Err_Success;
    }
    if (!m_instance->hasLeaders())
        return Err_Success;
    // `changed` is set only if a leader was really adjusted for this view. It isn't reset, so the
    // caller has to initialize it.
    for (Leader* leader : *m_instance->getLeadersFW())
        if (leader->adjustLeader(doc->getElementAs<DBView>(viewId))) {
            m_instance->markAtomTouched(AtomType::Finish);
            *changed = true;
        }
    return Err_Success;
}
