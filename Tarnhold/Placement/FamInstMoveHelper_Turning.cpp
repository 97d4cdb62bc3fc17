// Rotating and mirroring. A mirrored door flips its facing instead of becoming a mirror image. Upright components stay
// upright even if the axis is tilted. If an instance can't follow, a failure is posted that offers to delete it.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstMoveHelper"
#include "Adaptive/FlexGeomFamRef.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/MEPFamilyConnectorData.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Family/Family.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Datums/GroupMembership.h"
#include "Kernova/Datums/PointElement.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "Placement/FamInstMoveHelper.h"
#include "Placement/Placing.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/FreePlacementScope.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <cmath>

namespace {

// Turns and mirrors family instances, sorting them with getPlacing into those placed by points,
// along a line, in a grid, in a host or freely. Calls with an atom array go to the reporting
// branches, which name the data that would change; calls without one do the change. In rotate,
// turnInHost, turnCurve or turnFreely does the turn and returns whether it took place, and
// reference points and leaders follow only then. mirror first settles the placements that have a
// path of their own, then checks host and uprightness before it changes anything. A refused change
// posts a failure and still returns Err_Success. The switch below is read by
// getInstanceRotationAxisAndCenter.
DebugModes::DebugMode s_turnAboutOrigin("RotateFamilyInstanceAboutOrigin", 5,
                                        "Rotate single FamilyInstance about its origin not about bbox center");

// Used as an angle in radians, as a distance and as a limit for dot products, so a new value
// shifts all three kinds of check.
constexpr double kTolerance = kVecTolerance;

// Nothing below reads this array. Both ids are posted through refuse, which attaches a deletion,
// and each entry declares one with its caption. MirrorFailures::BadMirror is posted the same way
// but isn't defined here.
const RegisterFailureDefinition kFailures[] = {
    defineFailure(FamilyFailures::CannotRotateElement, FailureSeverity::Error, {"String_Family_BadRotate", 6165})
        .addDeletion({"IDS_DELETE_INSTANCE", 10539}),
    defineFailure(FamilyFailures::CantMirrorInstWoHost, FailureSeverity::Error,
                  {"String_Family_CantMirrorInstWoHost", 6181})
        .addDeletion({"IDS_DELETE_INSTANCE", 10539}),
};

kvo::Set<ElementId> toSet(const Arr<ElementId>& ids) { return kvo::Set<ElementId>(ids.begin(), ids.end()); }

// The angle is in radians. Where just directions are mapped, the centre has no effect, so
// getTurnInPlan passes zero.
Trf makeTurn(const XYZ& centre, const XYZ& axis, double angle) {
    Trf turn;
    turn.setToRotationAtPoint(centre, axis, angle);
    return turn;
}

// Pinned elements aren't mirrored, nor are group members or walls in a curtain grid unless the whole group or grid is.
bool isMirroredWith(const Element* host, const kvo::Set<ElementId>& ids) {
    // The host may be null, as for an instance without one. The answer is then false.
    const auto* wall = asKindOf<const HostObj>(host);
    // A held host is let through by its group's id, so a pinned host outside a group stays where
    // it is. A wall that serves as a panel needs its carrier in the set in addition to itself.
    return host && ids.contains(host->getId()) && (!isHeldInPlace(*host) || ids.contains(host->getGroupId())) &&
           (!wall || !wall->isHostPanel_() || ids.contains(DLLAccess_Mullara::getInstance().getPanelCarrierId(wall)));
}

// The equivalent angle within half a turn of `middle`.
double putInRange(double angle, double middle) { return middle + std::remainder(angle - middle, 2 * M_PI); }

}  // namespace

// Keeps the rotation of an air terminal relative to its duct, unless the duct turns with it.
void FamilyInstanceMoveHelper::keepTurnOfTerminal(const XYZ& axis, double angle,
                                                  const std::function<bool(ElementId)>& isTurned) const {
    // A turn too small to matter ends here, before the connectors are fetched for writing.
    if (m_instance->getCategoryId() != OST_DuctTerminal || std::abs(angle) <= kTolerance)
        return;
    auto* connectors = asKindOf<FamilyInstanceConnectorManager>(m_instance->getConnectorManagerForWrite());
    // With several HVAC connectors it would be unclear which one's angle to correct. The loop
    // below has no bound of its own and depends on this count of one to end.
    if (!connectors || connectors->numConnectorsOf(ConnectorDomainType::Hvac) != 1)
        return;
    const Connector* own = nullptr;
    for (int i = 0; !own; ++i)
        if (findConnectorModifier<MEPFamilyConnectorDataHvac>(connectors->getAt(i)))
            own = connectors->getAt(i);
    // If the duct turns too, the angle between the two stays the same, and a correction would
    // spoil it.
    for (const ConnectorId& ref : own->getAllRefs())
        if (ref.m_type == ConnectorType::Curve && isTurned(ref.m_elementId))
            return;
    // The sense is 1 if the connector's Z points along the axis, -1 if it points against it, and 0
    // if they aren't parallel or the frame can't be had. With a stored angle of 0.2 and a turn of
    // 0.5 against Z, the new angle is 0.2 - 0.5 = -0.3.
    Trf frame;
    const int sense = own->getCoordinateSystem(&frame) ? 0 : vecsAreParallel(frame.getZ(), axis);
    if (!sense)
        return;
    m_instance->preTouch();
    // The connector was found through a const pointer, but its manager was fetched for writing
    // above.
    auto* data = findConnectorModifier<MEPFamilyConnectorDataHvac>(const_cast<Connector*>(own));
    data->setAngleForAirTernimal(data->getAngleForAirTernimal() + sense * angle);
}

// Just posts the failure and changes nothing on the instance. Callers must therefore refuse before
// their first change, so that the instance is left as it was. Without a document there is nowhere
// to post, and the refusal stays silent.
void FamilyInstanceMoveHelper::refuse(const FamilyInstance& instance, const FailureDefinitionId& id) {
    ADocument* doc = instance.getDocument();
    if (!doc)
        return;
    Owner<FailureMessage> message(new FailureMessage(id));
    message->setFailingElement(instance.getId());
    message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(instance.getId()));
    doc->postError(std::move(message));
}

// No failure for group members that are being placed: they find their position with the group.
void FamilyInstanceMoveHelper::refuseUnlessPlacedWithGroup(const FailureDefinitionId& id) const {
    // Both conditions are needed to stay silent: a group member that is moved while no such scope
    // is open still gets the failure.
    if (!m_instance->isElementGroupMember(true) || !FreePlacementScope::isOpen())
        refuse(*m_instance, id);
}

// The list steers three decisions: whether turnFreely also turns the Z axis, whether a mirror may
// tilt the instance, and whether an instance in a free-form host may be mirrored or rotated about
// Z. A category added here changes them together.
bool FamilyInstanceMoveHelper::turnsAllAxes() const {
    const ElementId category = m_instance->getCategoryId();
    constexpr ElementId fittings[] = {OST_DuctFitting,         OST_DuctAccessory,    OST_DuctTerminal,
                                      OST_MechanicalEquipment, OST_PipeFitting,      OST_PipeAccessory,
                                      OST_Sprinklers,          OST_CableTrayFitting, OST_ConduitFitting};
    return isOneOf(category, fittings);
}

// The base class can only forbid. After it, the first case that applies decides, and the host is
// asked last.
bool FamilyInstanceMoveHelper::allowMirrorOrRotateZ() const {
    if (!InstanceMoveHelper::allowMirrorOrRotateZ())
        return false;
    // These instances don't depend on a host's direction here, so they are accepted before the
    // host is looked up.
    if (!m_instance || m_instance->isImmobile() || m_instance->getCurveDriver() || m_instance->isWorkPlaneBasedInst() ||
        m_instance->isElementViewSpecific())
        return true;
    // Has to come before the question to the host, whose own helper would otherwise decide for the
    // instance.
    if (isInFreeFormHost(m_instance))
        return turnsAllAxes();
    // Without a host, or with one that has no move helper, nothing stands against it.
    const Element* host = m_instance->getHostElem();
    const MoveHelper* helper = host ? host->getMoveHelper() : nullptr;
    return !helper || helper->allowMirrorOrRotateZ();
}

// If the planes of all placement points are parallel, the instance can be rotated in them.
bool FamilyInstanceMoveHelper::getPlaneOfPlacementPoints(const Arr<ElementId>& points, double* normal,
                                                         double* origin) const {
    // Holds the normal of the first placement point. The later ones are compared with it, not with
    // each other.
    std::optional<XYZ> first;
    for (ElementId id : points) {
        const auto* point = m_instance->getDocument()->getElementAs<PointElement>(id);
        const auto* membership = PointAdaptiveInstanceMembershipBase::findInElement(point);
        if (!membership)
            return A_WARNED(false,
                            point ? "Where is the PointAdaptiveInstanceMembershipBase?" : "Where is the PointElement?");
        // Coordinate system elements belong to the instance but have no say in the plane.
        if (membership->isCSysElem())
            continue;
        const auto* data = asKindOf<const AdaptivePointElementData>(membership->getAdaptiveElementData());
        if (!data)
            A_WARN("Where is the Data?");
        // A negative number marks a point that doesn't place the instance. Missing data gives a
        // warning and skips the point, while a missing membership above ends the search.
        if (!data || data->getPlacementNumber() < 0)
            continue;
        XYZ own, centre;
        const Pick whole = point->getWholeElementPick();
        // Just the normals are compared, so points at different heights still agree. Opposite
        // normals such as (0, 0, 1) and (0, 0, -1) agree as well, because vecsAreParallel then
        // gives -1 and not 0.
        if (!point->getMoveHelper()->getRotationPlane(&whole, own.data(), centre.data()) ||
            (first && !vecsAreParallel(*first, own)))
            return false;
        if (!first)
            first = own;
    }
    if (!first)
        return A_WARNED(false, "Are there no placement points?");
    const auto* ref = asKindOf<const FlexGeomInstFamRefBase>(m_instance->getFamilyRef(0));
    const FamilySymbol* type = m_instance->getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!ref || !family)
        return A_WARNED(false, !ref    ? "Where is the Flex Ref?"
                               : !type ? "Where is the FamilySymbol?"
                                       : "Where is the Family Pointer?");
    // The origin comes from the instance's own reference frame. The centres of the points were
    // needed for their helpers' calls alone.
    Trf place;
    if (ref->getInstRefTrf(family, &place) != Err_Success)
        return A_WARNED(false, "Could not calculate instance Trf");
    // Both outputs need room for three numbers. They are written after the last check, so a caller
    // that gets false finds them unchanged.
    std::copy_n(first->data(), 3, normal);
    std::copy_n(place.getOrigin().data(), 3, origin);
    return true;
}

bool FamilyInstanceMoveHelper::getRotationPlane(const Pick* pick, double* normal, double* origin) const {
    if (!m_instance)
        return A_WARNED(false, "Where is the FamilyInstance?");
    Arr<ElementId> points;
    // An instance with such points is judged by them alone. If their planes disagree the answer is
    // false, and the two sources below aren't tried.
    if (hasFlexGeomPointElems(m_instance, &points, nullptr))
        return getPlaneOfPlacementPoints(points, normal, origin);
    const DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
    return systems.getInstanceRotationPlane(m_instance, normal, origin) ||
           InstanceMoveHelper::getRotationPlane(pick, normal, origin);
}

// ---- Turning -----------------------------------------------------------------------------------------------------

void FamilyInstanceMoveHelper::reportTurn(Arr<Atom>* atoms) const {
    // Must name what the matching branch of rotate will change, so a change to the turning code
    // may need one here.
    const ElementId id = m_instance->getId();
    if (m_instance->getCurveDriver())
        atoms->append(Atom(AtomType::Curve, id));
    const FamilySymbol* type = m_instance->getComputedSymbol();
    if (!type)
        return;
    // An insert in a round wall moves along the arc when it is turned, which changes its position
    // parameter in the host.
    if (!type->isStandAlone()) {
        if (asKindOf<const ArcWall>(m_instance->getHostElem()))
            atoms->append(Atom(AtomType::HostParam, id));
        return;
    }
    // The direction below is reported in either case, as turnFreely sets it even if the origin
    // stays put.
    if (m_instance->touchesAtomInstanceParamsOnOriginChange())
        atoms->append(Atom(AtomType::InstancePlacement, id));
    atoms->append(Atom(AtomType::RefDirection, id));
}

// Refuses an infinite or undefined angle with Err_InvalidInput. An immobile instance and a refused
// turn both count as success, so the result doesn't tell whether anything moved.
Err FamilyInstanceMoveHelper::rotate(const GLine* axis, double angle, Arr<Atom>* atoms) {
    if (!std::isfinite(angle))
        return Err_InvalidInput;
    if (m_instance->isImmobile())
        return Err_Success;
    const EarlierCalls::Whole call(atoms ? nullptr : m_instance->getDocument());
    // A nested instance hands the turn to the one that contains it, and so the whole component
    // turns instead of one part.
    if (FamilyInstance* super = m_instance->getSuperInstance())
        return super->getMoveHelper()->rotate(axis, angle, atoms);
    const XYZ direction = axis->getDirection();
    XYZ centre = axis->getOrigin();
    const Placing placing = getPlacing(*m_instance);
    if (placing == Placing::ByPoints) {
        const Trf turn = makeTurn(centre, direction, angle);
        // Just for the real turn: a call that asks for atoms mustn't move the reference points.
        if (!atoms)
            transformReferencePoints(turn);
        return genericTrfImpl(turn, PickIsMemberOfElementIdSet(kvo::Set<ElementId>()), atoms);
    }
    if (atoms) {
        reportTurn(atoms);
        return Err_Success;
    }
    // An instance attached to a face turns on the spot. The axis keeps its direction but is moved
    // to the instance's origin: with an axis through (0, 0) and an instance at (10, 0), a quarter
    // turn leaves it at (10, 0) instead of swinging it round the axis.
    if (m_instance->getPointOnFaceDriver() && m_instance->isWorkPlaneBasedAttached() && !isLoose())
        m_instance->getInstanceOrigin(&centre);
    // Built after the centre is settled, since the reference points and leaders below are moved
    // with the same turn.
    const Trf turn = makeTurn(centre, direction, angle);
    const bool isTurned = placing == Placing::AlongLine ? turnCurve(direction, turn)
                          : isHostedInsert()            ? turnInHost(turn)
                                                        : turnFreely(direction, angle, centre);
    // The instance stayed where it was, so its reference points and leaders have to stay, too.
    if (!isTurned)
        return Err_Success;
    transformReferencePoints(turn);
    if (m_instance->hasLeaders())
        m_instance->transformLeaders(turn);
    return Err_Success;
}

// Inserts can be rotated about the axis of a round wall, within the extent of the wall.
static bool turnInRoundWall(FamilyInstance* insert, const ArcWall& wall, const Trf& turn) {
    // The turn is reduced to an angle about the wall's axis and added to the insert's parameter,
    // which is itself an angle on the arc.
    const GArc* circle = wall.getCircle();
    // An identity has no axis that could be extracted, so it is accepted before the attempt.
    if (turn.isIdentity())
        return true;
    XYZ axis;
    double angle = 0.0;
    if (!circle || turn.extractRotationAxisAndAngle(&axis, &angle))
        return false;
    // The extracted axis may point against the circle's normal. The sign then turns the angle
    // round to the direction in which the arc is measured.
    const int sense = vecsAreParallel(axis, circle->getNorm());
    // If the turn moves the centre of the circle in plan, the insert would leave the wall. A
    // difference in height doesn't matter.
    if (!sense || vecDist2d(turn.mapPoint(circle->getCenter()), circle->getCenter()) > kTolerance)
        return false;
    double start = 0.0, end = 0.0;
    circle->getEndParams(&start, &end);
    // Parameters that differ by a full turn mean the same place, so they are brought near the
    // middle of the arc before they are compared with its ends. For an arc from 6.0 to 7.0, a
    // stored 0.1 becomes 6.383, and a turn of 0.3 gives 6.683, which lies on the arc.
    const double middle = 0.5 * (start + end);
    const double param = putInRange(sense * angle + putInRange(insert->getHostParam(), middle), middle);
    // The insert has to stay a small angle clear of both ends. One with several hosts may go past
    // them.
    if (!(start + kTenthOfDegree < param && param < end - kTenthOfDegree) && !insert->isMultiHost())
        return false;
    insert->setHostParam(param);
    return true;
}

// In a straight wall, inserts can only be turned by half a turn, and only if they end up in the wall again.
bool FamilyInstanceMoveHelper::turnInStraightWall(const VWall& wall, const Trf& turn) {
    // A wall with any other curve gives a null line and is refused.
    const auto* line = asKindOf<const GLine>(wall.getCurve_());
    const XYZ up(0, 0, 1);
    // The turn must keep the vertical direction, which rules out tilted axes and turning the
    // wall's direction over.
    if (!line || !vecAlmostEqual(turn.mapVector(up), up))
        return false;
    XYZ from, foot;
    double param = 0.0;
    line->evaluate(m_instance->getHostParam(), false, &from);
    const XYZ to = turn.mapPoint(from);
    const int sense = vecsAreParallel(turn.mapVector(line->getDirection()), line->getDirection());
    // The wall's direction must map onto itself or its opposite, and the new point must lie within
    // half the wall's width. In a wall 0.6 wide, a half turn about a point 0.1 beside the line
    // lands 0.2 beside it and is accepted; about a point 0.2 beside it, it lands 0.4 away and is
    // refused.
    if (!sense || line->projectPoint(to, &foot, &param) || vecDist2d(foot, to) > wall.getWidth() / 2)
        return false;
    // The insert goes to the foot on the wall's line, not to the turned point, so a small sideways
    // offset is dropped.
    m_instance->setHostParam(param);
    // Two flips together make a half turn: (1, 2) becomes (-1, 2) and then (-1, -2). A full turn
    // keeps the direction and needs none.
    if (sense < 0) {
        m_instance->flipX();
        m_instance->flipY();
    }
    return true;
}

// A round wall that refuses isn't tried as a straight one. With a host that isn't a VWall both
// pointers are null, and the turn is refused.
bool FamilyInstanceMoveHelper::turnInHost(const Trf& turn) {
    const auto* wall = asKindOf<const VWall>(m_instance->getHostElem());
    const auto* round = asKindOf<const ArcWall>(wall);
    if (round ? turnInRoundWall(m_instance, *round, turn) : wall && turnInStraightWall(*wall, turn))
        return true;
    refuseUnlessPlacedWithGroup(FamilyFailures::CannotRotateElement);
    return false;
}

bool FamilyInstanceMoveHelper::turnCurve(const XYZ& axis, const Trf& turn) {
    XYZ normal;
    const GenFamInstCurveDriver* driver = m_instance->getGenFamInstCurveDriver();
    // True for a curve on a real sketch plane. The turn may not take it out of that plane, whereas
    // a computed plane adapts.
    const bool staysInPlane = driver && !m_instance->hasComputedSketchPlane();
    // getNormal returns an error code, so zero means that there is a normal.
    const bool hasNormal = driver && !driver->getNormal(m_instance, &normal);
    const bool isAlongNormal = hasNormal && vecsAreParallel(axis, normal);
    const FamInstCurveDriver* framing = m_instance->getFamInstCurveDriver();
    const bool isUprightArch = framing && framing->isVerticalCurvedBeam(m_instance);
    // On a horizontal sketch plane a vertical axis is accepted and a horizontal one refused. An
    // upright arch may also turn about the vertical, which keeps it upright. If no normal is
    // known, nothing is refused here.
    if (hasNormal && !isAlongNormal && (staysInPlane || (isUprightArch && !vecsAreParallel(axis, {0, 0, 1})))) {
        refuseUnlessPlacedWithGroup(FamilyFailures::CannotRotateElement);
        return false;
    }
    // Has to be read before the curve is moved, as it describes the line in its former position.
    // It is turned and applied after the new curve is in place.
    const std::optional<XYZ> ofLine = getNormalOfLine();
    CDUtil::transformCurve(m_instance, turn);
    turnFrameOfArch(turn);
    GeomPosUtil::computeInsertionCurve(m_instance);
    if (ofLine)
        turnSection(turn.mapVector(*ofLine), false);
    return true;
}

// If an upright member turns about its own axis, its line doesn't change. The turn has to be stored in its frame.
void FamilyInstanceMoveHelper::placeFrameAcross(const XYZ& normal) {
    // Without a structural driver, or if no frame can be computed for this normal, the old frame
    // stays.
    const StructCurveDriverBase* driver = m_instance->getStructCurveDriverBase();
    Trf frame;
    bool isChanged = false;
    if (driver && !driver->computeTrfFromLineForSketchPlane(m_instance, &frame, &normal))
        m_instance->setTrfAfterCompute(frame, &isChanged);
    if (isChanged)  // its own step will find no change, but others depend on it
        m_instance->markAtomTouched(AtomType::InstanceTransform);
}

// The curve of an upright arch looks the same from both sides, so only the frame records which side of the section is
// up.
void FamilyInstanceMoveHelper::turnFrameOfArch(const Trf& turn) {
    const FamInstCurveDriver* framing = m_instance->getFamInstCurveDriver();
    // Starts from the stored frame, which must still be the one from before the turn, although the
    // curve has already been moved.
    const Trf turned = turn * m_instance->getTrf();
    // The turned Z axis has to be horizontal, or the arch would no longer be upright and its frame
    // wouldn't fit.
    if (!framing || !framing->isVerticalCurvedBeam(m_instance) || !vecsAreOrthogonal(turned.getZ(), {0, 0, 1}))
        return;
    bool isChanged = false;
    m_instance->setTrfAfterCompute(turned, &isChanged);
    if (isChanged)
        m_instance->markAtomTouched(AtomType::InstanceTransform);
}

// For a tilted instance, converts a turn about its tilted axis into one about the axis that it keeps upright. Returns 0
// for other turns.
double FamilyInstanceMoveHelper::getTurnInPlan(const XYZ& axis, double angle, const XYZ& own,
                                               const XYZ& direction) const {
    // This is also the divisor below. If it is near zero, the tilted axis lies across the upright
    // one, and no turn in plan corresponds.
    const double along = vecDot(own, axis);
    if (std::abs(along) <= kTolerance || !vecsAreParallel(m_instance->getTrf().mapVector(own), axis))
        return 0.0;
    // The direction is moved along the upright axis into the plane across the tilted one, turned
    // there and dropped back into plan. With own (0, 0, 1), axis (0, 0.6, 0.8) and direction (1,
    // 0, 0), a turn of 45 degrees gives (0.707, 0.566) in plan, which is about 38.7 degrees.
    const XYZ across = direction - vecDot(direction, axis) / along * own;
    XYZ turned = makeTurn({0, 0, 0}, axis, angle).mapVector(across);
    turned = turned - vecDot(turned, own) * own;
    return vecUnit(&turned) ? 0.0 : vecAngle(direction, turned, own);
}

// Settles first whether the turn can be followed, then computes the new origin and direction, and
// writes them last. axis and angle may be replaced on the way by a turn about the instance's own
// axis.
bool FamilyInstanceMoveHelper::turnFreely(XYZ axis, double angle, const XYZ& centre) {
    const Family* family = m_instance->getFamInstFamily();
    const bool isUpright = family && family->isVertical(), isOnPlane = m_instance->isWorkPlaneBasedInst();
    const bool turnsAll = turnsAllAxes();
    const XYZ origin = getPlace();
    XYZ own, direction;
    m_instance->getRotationAxis(&own);
    m_instance->getRefDir(&direction);
    // An upright instance can't follow a tilted axis. It is turned in plan instead, and its height
    // and upright axis are kept.
    const bool isTilted = isUpright && !isOnPlane && !turnsAll && !vecsAreParallelExact(axis, own);
    bool isAccepted =
        isUpright || turnsAll || vecsAreParallel(axis, own) || (isOnPlane && !m_instance->isWorkPlaneBasedAttached());
    // getTurnInPlan gives 0 if there is no such turn, and that counts as not accepted.
    if (!isAccepted && !isOnPlane)
        if (const double inPlan = getTurnInPlan(axis, angle, own, direction)) {
            axis = own;
            angle = inPlan;
            isAccepted = true;
        }
    // A loose instance has no plane to keep to, so it can be detached and take any turn.
    if (!isAccepted && isLoose()) {
        detachAndTransform(makeTurn(centre, axis, angle));
        touchPlace();
        m_instance->dropHandlePositions();
        return true;
    }
    const double along = vecDot(axis, own);
    // A nearly horizontal axis says nothing about a turn in plan, and the division by this value
    // below would send the point far away.
    if (!isAccepted || (isTilted && std::abs(along) < kTenthOfDegree)) {
        refuse(*m_instance, FamilyFailures::CannotRotateElement);
        return false;
    }
    const Trf turn = makeTurn(centre, axis, angle);
    // An upright instance turns in plan, about the point where the axis passes its own height.
    XYZ from = origin;
    // Moves the point up or down until it lies level with the centre along the axis; the turn
    // keeps it in that plane. With centre (0, 0, 0), axis (0, 0.6, 0.8) and origin (1, 0, 5), the
    // height becomes 5 - 4 / 0.8 = 0.
    if (isTilted)
        from.z += (vecDot(centre, axis) - vecDot(origin, axis)) / along;
    XYZ to = turn.mapPoint(from);
    XYZ turned = turn.mapVector(direction);
    if (isTilted) {
        // The turn may have changed the height, which is put back. The direction loses its upright
        // part, and if nothing is left of it, there is no direction to set.
        to.z = origin.z;
        turned = turned - vecDot(turned, own) * own;
        if (vecUnit(&turned)) {
            refuse(*m_instance, FamilyFailures::CannotRotateElement);
            return false;
        }
    }
    // Asked before the first change, so that a refusal leaves origin and direction alone.
    if (refuseToLeaveHosts(to - origin, turn))
        return false;
    shiftOrigin(to - origin, false);
    m_instance->setRefDir(turned);
    // Other categories keep their Z axis, so for them just the reference direction carries the
    // turn.
    if (turnsAll)
        m_instance->setZAxis(turn.mapVector(own));
    touchPlace();
    m_instance->dropHandlePositions();
    return true;
}

Err FamilyInstanceMoveHelper::rotateWithIds(const GLine* axis, double angle, const Arr<ElementId>& ids,
                                            Arr<Atom>* atoms) {
    if (!std::isfinite(angle))
        return Err_InvalidInput;
    const EarlierCalls::Whole call(atoms ? nullptr : m_instance->getDocument());
    const Trf turn = makeTurn(axis->getOrigin(), axis->getDirection(), angle);
    // Many elements may be rotated at once, so the set is built only for the few kinds that need it.
    if (getInPlaceFamily() && moveByContent(turn, PickIsMemberOfElementIdSet(toSet(ids)), atoms))
        return Err_Success;
    // Goes through the shared transformation that knows which elements move along, as the host
    // turns with the instance.
    if (ids.contains(m_instance->getHostId()) && keepsDirectionOnHost())
        return transformWithIds(turn, toSet(ids), atoms);
    // The work plane turns as well and takes the instance along. A turn here would come on top of
    // that.
    if (m_instance->isWorkPlaneBasedInst() && m_instance->isWorkPlaneBasedAttached() &&
        ids.contains(m_instance->getWorkPlaneRefId()))
        return Err_Success;
    // Writes to the connector, so it must not run when the call just asks for atoms.
    if (!atoms)
        keepTurnOfTerminal(axis->getDirection(), angle, [&](ElementId id) { return ids.contains(id); });
    return InstanceMoveHelper::rotateWithIds(axis, angle, ids, atoms);
}

// ---- Mirroring ---------------------------------------------------------------------------------------------------

void FamilyInstanceMoveHelper::reportMirror(bool isInHost, Arr<Atom>* atoms) const {
    // Names one of three positions: on a curve, in a host or free. The flips at the end are
    // reported in each case.
    const ElementId id = m_instance->getId();
    const bool hasCurve = m_instance->getCurveDriver();
    if (hasCurve) {
        atoms->append(Atom(AtomType::Curve, id));
        // Mirroring swaps left and right justification, see exchangeSidesOfLine.
        if (m_instance->hasBeamJustificationParams())
            atoms->append(Atom(AtomType::Param, id, ElementId(BEAM_H_JUSTIFICATION).getInt()));
    } else if (isInHost) {
        atoms->append(Atom(AtomType::HostParam, id));
    } else {
        reportPlace(atoms);
        if (m_instance->isWorkPlaneBasedInst())
            atoms->append(Atom(AtomType::WorkPlaneOrigin, id));
    }
    atoms->append(Atom(AtomType::InstanceFlips, id));
}

// A null plane leaves the transformation at its default. It is accepted only by the cases that
// return early, because the plane is dereferenced from the line-based case on.
Err FamilyInstanceMoveHelper::mirror(const Plane* plane, const Arr<ElementId>& idList, Arr<Atom>* atoms) {
    if (!m_instance)
        return A_WARNED(Err_Success, "Where is the FamilyInstance?");
    const EarlierCalls::Whole call(atoms ? nullptr : m_instance->getDocument());
    // A copy of its own, as the host may be taken out of it further down.
    kvo::Set<ElementId> ids = toSet(idList);
    Trf mirrored;
    if (plane)
        mirrored.setMirrorTrf(plane->getOrigin(), plane->getNorm());
    const Placing placing = getPlacing(*m_instance);
    if (placing == Placing::ByPoints)
        return genericTrfImpl(mirrored, PickIsMemberOfElementIdSet(ids), atoms);
    if (placing == Placing::InGrid && (m_instance->isImmobile() || ids.contains(m_instance->getHostId())))
        return Err_Success;  // its grid mirrors it
    if (moveByContent(mirrored, PickIsMemberOfElementIdSet(ids), atoms))
        return Err_Success;
    const FamilySymbol* type = m_instance->getComputedSymbol();
    // An instance without a computed type is treated as hosted.
    const bool isInHost = !type || !type->isStandAlone();
    if (atoms) {
        reportMirror(isInHost, atoms);
        return Err_Success;
    }
    // The railing in the set is the support's owner, so the support is left to it.
    if (FamilyUtil::isRailingSupport(m_instance) && ids.contains(m_instance->getOwnerElemId()))
        return Err_Success;
    if (placing == Placing::AlongLine)
        return mirrorWithCurve(*plane, ids, mirrored);

    // Small errors in the mirror plane would tilt instances on faces.
    XYZ normal = plane->getNorm(), placement;
    m_instance->getPlacementNormal(&placement);
    // A nearly parallel plane takes over the placement normal, and a nearly perpendicular one
    // loses its small part along it: with placement (0, 0, 1), the normal (1, 0, 0.0000001)
    // becomes (1, 0, 0). Other planes are used as they are.
    if (vecsAreParallel(normal, placement) && !vecsAreParallelExact(normal, placement))
        normal = placement;
    else if (std::abs(vecDot(normal, placement)) < 1e-6)
        normal = (normal - vecDot(normal, placement) * placement).unit();
    mirrored.setMirrorTrf(plane->getOrigin(), normal);

    const bool isHostMirrored = isMirroredWith(m_instance->getDocument()->getElement(m_instance->getHostId()), ids);
    // An insert can't leave a host that stays behind. Group members are let through.
    if (isInHost && !isHostMirrored && !m_instance->isElementGroupMember(true)) {
        refuse(*m_instance, FamilyFailures::CantMirrorInstWoHost);
        return Err_Success;
    }
    if (!isInHost && !staysUprightInMirror(mirrored, ids)) {
        refuse(*m_instance, MirrorFailures::BadMirror);
        return Err_Success;
    }
    // The set may name a host that isn't mirrored, for instance a pinned one. If it stayed in, the
    // instance would be treated as moving with its host.
    if (!isHostMirrored)
        ids.erase(m_instance->getHostId());
    m_instance->clearPosRelToGrid(false, nullptr);
    m_instance->makeRefPnt();
    return transformWithIds(mirrored, ids, nullptr);
}

// Whether the instance stays upright, or may be tilted because what it is placed on is mirrored, too.
bool FamilyInstanceMoveHelper::staysUprightInMirror(const Trf& mirrored, const kvo::Set<ElementId>& ids) const {
    XYZ own;
    m_instance->getRotationAxis(&own);
    // One reason is enough. The last asks for exactly 1: a horizontal mirror plane turns (0, 0, 1)
    // into (0, 0, -1), which is parallel but gives -1, so the instance would stand on its head.
    return turnsAllAxes() || isLoose() || ids.contains(m_instance->getOwnerDBViewId()) ||
           (m_instance->isWorkPlaneBasedInst() && ids.contains(m_instance->getWorkPlaneRefId())) ||
           vecsAreParallelExact(mirrored.mapVector(own), own) == 1;
}

Err FamilyInstanceMoveHelper::mirrorWithCurve(const Plane& plane, const kvo::Set<ElementId>& ids, const Trf& mirrored) {
    const GenFamInstCurveDriver* driver = m_instance->getGenFamInstCurveDriver();
    XYZ normal;
    const bool hasNormal = driver && !driver->getNormal(m_instance, &normal);
    // The mirror plane stands square to the plane of the curve, which is then mapped onto itself.
    const bool isSquare = hasNormal && std::abs(vecDot(normal, plane.getNorm())) <= kTolerance;
    // Otherwise a curve on a real sketch plane would leave it, unless the sketch plane or the
    // carrier of the line is mirrored as well.
    if (!isSquare && driver && !m_instance->hasComputedSketchPlane() &&
        !ids.contains(m_instance->getAssocSketchPlaneId()) && !isCarrierOfLineIn(ids)) {
        refuse(*m_instance, MirrorFailures::BadMirror);
        return Err_Success;
    }
    // Read before the curve is transformed, and put back with the opposite sign in
    // exchangeSidesOfLine.
    const double turn = getTurnOfSection();
    m_instance->clearPosRelToGrid(false, nullptr);
    CDUtil::transformCurve(m_instance, mirrored);
    m_instance->makeRefPnt();
    m_instance->trfRefPnt(mirrored);
    m_instance->preTouch();
    m_instance->getCurveDriverForWrite()->flipSideJoinSides(m_instance, &ids);
    mirrorSection(plane, hasNormal ? &normal : nullptr, mirrored);
    exchangeSidesOfLine(turn);
    skipPlaneAdjustment();
    m_instance->flipY();
    return Err_Success;
}

void FamilyInstanceMoveHelper::mirrorSection(const Plane& plane, const XYZ* oldNormal, const Trf& mirrored) {
    StructCurveDriverBase* driver = m_instance->getStructCurveDriverBaseForWrite();
    const auto* line = driver ? asKindOf<const GLine>(driver->getCurve()) : nullptr;
    if (!driver)
        return;
    if (m_instance->isCurveDrivenColumn()) {
        // A column's section is aligned with the mirrored normal. Its justification and rotation
        // are left alone later on.
        if (oldNormal)
            turnSection(mirrored.mapVector(*oldNormal), true);
        return;
    }
    // A vertical line looks the same after such a mirror, so the curve can't show which way the
    // section faces. The frame has to record it.
    if (oldNormal && line && m_instance->hasComputedSketchPlane() && vecsAreParallel(line->getDirection(), {0, 0, 1}) &&
        plane.isParallelToVec(line->getDirection())) {
        const XYZ normal = mirrored.mapVector(*oldNormal);
        placeFrameAcross(isBeam(m_instance) ? normal : -normal);  // a brace's normal is perpendicular to its section
    }
}

double FamilyInstanceMoveHelper::getTurnOfSection() const {
    const StructCurveDriverBase* driver = m_instance->getStructCurveDriverBase();
    return driver ? driver->getUserRotationValue(m_instance) : 0.0;
}

// An offset to the left of the line becomes one to the right, and the section's rotation changes sign.
void FamilyInstanceMoveHelper::exchangeSidesOfLine(double formerTurn) {
    StructCurveDriverBase* driver = m_instance->getStructCurveDriverBaseForWrite();
    // Columns are done in mirrorSection already.
    if (!driver || m_instance->isCurveDrivenColumn())
        return;
    if (GeomPosUtil::isGeomJustificationEnabledForElement(m_instance))
        GeomPosUtil::mirrorJustification(m_instance, true);
    else if (FamInstCurveDriver* beam = isBeam(m_instance) ? m_instance->getFamInstCurveDriverForWrite() : nullptr) {
        const BeamHJustification::Enum side = beam->getBeamHJustification();
        // Origin lies on the line and stays. Left becomes Right, and any other value becomes Left.
        if (side != BeamHJustification::Origin)
            beam->setBeamHJustification(
                m_instance, side == BeamHJustification::Left ? BeamHJustification::Right : BeamHJustification::Left);
    }
    driver->setUserRotationValue(m_instance, -formerTurn, true);
}

Err FamilyInstanceMoveHelper::rotatePick(const GLine* axis, double angle, const Pick* pick, Arr<Atom>* atoms) {
    const EarlierCalls::Whole call(atoms ? nullptr : m_instance->getDocument());
    // Collected apart, so that atoms from an attempt that doesn't apply don't get into the
    // caller's list before rotate reports its own.
    Arr<Atom> atEnd;
    if (!axis || !pick || m_instance->getCategoryId() != OST_StructuralFraming ||
        !GeomPosUtil::rotatePickIfApplicable(m_instance, axis, angle, *pick, atoms ? &atEnd : nullptr))
        return rotate(axis, angle, atoms);
    if (atoms)
        atoms->append(atEnd);
    return Err_Success;
}

bool DLLAccess_TarnholdImpl::getInstanceRotationAxisAndCenter(const Element* element, double* axis, double* centre) {
    const auto* instance = asKindOf<const FamilyInstance>(element);
    if (!instance)
        return false;
    XYZ direction, point, low, high;
    instance->getRotationAxis(&direction);
    const FamilySymbol* type = instance->getComputedSymbol();
    // The centre of the type's box is in the type's coordinates and has to be mapped into the
    // model: corners (0, 0, 0) and (2, 4, 6) give (1, 2, 3) before mapping. If there is no box,
    // the answer is false and the outputs stay unwritten.
    if (s_turnAboutOrigin)
        instance->getInstanceOrigin(&point, true);
    else if (type && type->getBBox(&low, &high))
        point = instance->getTrf().mapPoint(0.5 * (low + high));
    else
        return false;
    std::copy_n(direction.data(), 3, axis);
    std::copy_n(point.data(), 3, centre);
    return true;
}
