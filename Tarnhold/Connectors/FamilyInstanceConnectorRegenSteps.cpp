// Keeps a component joined to the connector of another element by moving the component when that
// element changes. The step first reports its parents; when it executes, it hands an external
// change to follow, which works out a displacement from the meeting point, from a pipe that can
// give way, or from the seat of a takeoff on its duct. It then either moves the component or
// touches the position of its connector, which leaves the move to the other side. Regeneration
// data stored under the step's atom remembers a move that had no effect, so that the next run
// yields instead of repeating it. The order-only parents ensure that positions are settled before
// any of this is measured.
#define A_SOURCE "Connectors\\FamilyInstanceConnectorRegenSteps"
#include "Connectors/FamilyInstanceConnectorRegenSteps.h"

#include "Connectors/FamilyConnectorEnumerations.h"
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Connectors/MEPFamilyConnectorData.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/MEPConnectorCalculation.h"
#include "Ductory/MEPCurve.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenTempDataEntry.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "Types/FamilySymbol.h"

#include <cmath>

namespace {

constexpr double kJoinTolerance = 0.001;  // closer connectors count as coincident

// Null means either that the instance is not based on a work plane or that its free host is not a
// SketchPlane, so callers must test the result.
const SketchPlane* getFreeWorkPlane(const FamilyInstance& instance) {
    const auto* plane = instance.isWorkPlaneBasedInst()
                            ? instance.getDocument()->getElementAs<SketchPlane>(instance.getFreeFamilyHostId())
                            : nullptr;
    return plane;
}

// A component whose work plane belongs to the element it is connected to already moves with that plane.
bool standsOn(const FamilyInstance& instance, const Connector& from, const Connector& own) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const SketchPlane* plane = getFreeWorkPlane(instance);
    // All conditions must hold: no other host, a type made for work planes, end connectors on both
    // sides, and a plane that refers to the very component owning the other connector. If one
    // fails, the component has to be moved explicitly.
    return plane && type && !instance.getHostId().isValid() && type->getFamilyHostType(0) == FamHost::WorkPlane &&
           asKindOf<FamilyInstance>(from.ownerPtr()) && from.connectorType() == ConnectorType::End &&
           own.connectorType() == ConnectorType::End && plane->getRefElemId_() == from.ownerId();
}

// Removes stretching and shear from the axes, because moves can't start from such a frame.
void straighten(FamilyInstance* instance) {
    const Trf& trf = instance->getTrf();
    if (trf.isConformal())
        return;
    A_WARN("Non-Conformal matrix");
    XYZ x, y;
    // The z axis keeps its direction and x is rebuilt at right angles to it. With z = (0,0,1) and
    // x = (1,0,0.5), y becomes (0,1,0) and the new x (1,0,0). If z and x are parallel, the cross
    // product fails and the instance keeps its axes.
    if (vecCrossUnit(trf.getZ(), trf.getX(), &y) == Err_Success && vecCrossUnit(y, trf.getZ(), &x) == Err_Success) {
        instance->setInstRefDir(x);
        instance->setInstZAxis(trf.getZ());
    }
}

// The frame of a terminal's connector on a duct: x along the duct, z pointing away from it as far as possible. False if
// the terminal's axis is parallel to the duct.
bool getFrameOnDuct(const XYZ& along, const XYZ& facing, Trf* frame) {
    XYZ across, out, side;
    // Example: along = (1,0,0) and facing = (0.6,0,0.8) give across = (0,-1,0), out = (0,0,1) and
    // side = (0,1,0). The part of facing that runs along the duct is dropped, and the three axes
    // form a right-handed frame.
    if (vecCrossUnit(along, facing, &across) != Err_Success || vecCrossUnit(across, along, &out) != Err_Success ||
        vecCrossUnit(out, along, &side) != Err_Success)
        return false;
    *frame = Trf(along, side, out, XYZ());
    return true;
}

// Returns true only if the terminal was actually turned. False covers both a frame that can't be
// determined and a terminal that is already aligned, and the caller needs no second move in either
// case.
bool turnToDuct(FamilyInstance* terminal, const Connector& own, const XYZ& along) {
    Trf present, wanted;
    if (own.getCoordinateSystem(&present) != Err_Success || !getFrameOnDuct(along, present.getZ(), &wanted))
        return false;
    // The wanted frame has its origin at zero, so the present one must too; otherwise the
    // comparison and the turn would include a displacement.
    present.setOrigin(XYZ());
    const auto* data = findConnectorModifier<MEPFamilyConnectorDataHvac>(&own);
    // An angle set on the connector is intended and must not count as misalignment. A terminal
    // standing 30 degrees about the wanted z axis with an angle of 30 degrees is turned back by 30
    // for the comparison, equals the wanted frame and is left alone.
    if (data && std::abs(data->getAngleForAirTernimal()) > kVecTolerance) {
        Trf back;
        back.setToRotation(wanted.getZ(), -data->getAngleForAirTernimal());
        present = back * present;
    }
    if (present.isEqual(wanted))
        return false;
    const Trf turn = wanted * present.invert();
    XYZ direction, axis;
    // Both axes are read before either is set, so that the same turn applies to the same old
    // orientation.
    terminal->getInstRefDir(&direction);
    terminal->getZAxis(&axis);
    terminal->setInstRefDir(turn.mapVector(direction));
    terminal->setInstZAxis(turn.mapVector(axis));
    return true;
}

// ---- Takeoffs ----------------------------------------------------------------------------------------------------

// The duct of a takeoff, and the takeoff's connector there. A takeoff with a variable length lets its branch move
// independently; any other takeoff moves the duct.
struct Seat {
    const Element* duct = nullptr;
    XYZ origin;
    double length = 0.0;

    // The duct stays null if the component is no takeoff, if its length is not an instance
    // parameter, or if no connector is joined to a curve. findSeatForBranch relies on that null to
    // refuse such components.
    explicit Seat(const FamilyInstance& takeoff) {
        constexpr int kTakeoff =
            MEPBehaviorBits::Takeoff | MEPBehaviorBits::OtherTakeoff | MEPBehaviorBits::TakeoffOnCurve;
        const FamilySymbol* type = takeoff.getComputedSymbol();
        if (!(takeoff.behaviorType() & kTakeoff) || !type || !type->getParams().isInstanceParam(HYL_TAKEOFF_LENGTH))
            return;
        if (const Owner<ParameterValue> value = takeoff.getParameterValue(HYL_TAKEOFF_LENGTH);
            value && value->isDouble())
            length = value->asDouble();
        for (const Connector* connector : takeoff.getConnectorManager()->getConnectors(ConnectorType::MaskPhysical))
            for (const ConnectorId& ref : connector->getAllRefs())
                if (ref.m_type == ConnectorType::Curve && connector->getOrigin(&origin) == Err_Success)
                    duct = connector->getDocument()->getElement(ref.m_elementId);
    }
};

// A different length needs a different type, which is created after the regeneration. Until then the branch stays where
// it was.
class HylRsFamilyConnectorKeepConnectedStepCallback : public AfterExecutionCallback {
public:
    HylRsFamilyConnectorKeepConnectedStepCallback(ElementId takeoffId, double length)
        : m_takeoffId(takeoffId), m_length(length) {}

    // The takeoff is looked up by its id, since it may no longer exist when the callback runs. In
    // that case nothing is left to change, and this counts as success.
    Err operator()(ADocument* doc) const override {
        auto* takeoff = doc->getElementAs<FamilyInstance>(m_takeoffId);
        const DoubleParameterValue length(m_length);
        return takeoff ? takeoff->setParameterValue(HYL_TAKEOFF_LENGTH, &length) : Err_Success;
    }

private:
    ElementId m_takeoffId;
    double m_length;
};

// The position at which both connectors meet. On a duct, the component's own connector determines it.
struct Goal {
    XYZ place;
    // This initial value also stands for a connector that is not on a curve and for one without a
    // calculation, so follow can test seat without knowing whether a placement was tried.
    Err seat = Err_TakeoffNotPlaced;

    Goal(const Connector& from, const Connector& own, const XYZ& there) : place(there) {
        if (!isOnCurve(from))
            return;
        XYZ direction;
        if (const auto* calculation = findConnectorModifier<MEPConnectorCalculation>(&from))
            seat = calculation->findTakeoffPlacementPoint(&own, from.ownerPtr(), &place, &direction);
        else
            A_WARN("Unable to get the connector modifier.");
    }
    // Electrical curve connectors are excluded: for them the goal is simply the origin of the
    // other connector.
    static bool isOnCurve(const Connector& from) {
        return from.connectorType() == ConnectorType::Curve && from.getDomainType() != ConnectorDomainType::Electrical;
    }
};

// The position and length with which a takeoff reaches its branch without being rotated. False if that is impossible.
bool findSeatForBranch(const Seat& seat, const Connector& branch, const Connector& own, XYZ* place, double* length) {
    const auto* calculation = findConnectorModifier<MEPConnectorCalculation>(&branch);
    XYZ target, from;
    Trf frame;
    // The branch's origin is passed as the target and no own connector is given, so the place on
    // the duct is determined by the branch and not by where the takeoff is now.
    if (!seat.duct || !calculation || branch.getOrigin(&target) != Err_Success ||
        own.getCoordinateSystem(&frame) != Err_Success ||
        calculation->findTakeoffPlacementPoint(nullptr, seat.duct, place, &from, &target) != Err_Success)
        return false;
    const XYZ reach = target - *place;
    // The length changes by as much as the distance between the two connectors must change. With a
    // length of 2, connectors 2.5 apart and a branch 3 away from the duct, the new length is 2 + 3
    // - 2.5 = 2.5. The 0.5 that is not part of the parameter is preserved.
    const double along = vecDot(reach, frame.getZ());
    *length = seat.length + along - vecDot(frame.getOrigin() - seat.origin, frame.getZ());
    // The branch must lie ahead along the takeoff's axis. A sideways offset beyond the tolerance
    // would require a rotation, and a length near zero or below can't be built.
    return along > kJoinTolerance && *length > kJoinTolerance &&
           vecAlmostEqual(reach, along * frame.getZ(), kJoinTolerance);
}

}  // namespace

Err HylRsFamilyConnectorKeepConnectedStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    // With an array the call only collects parents and changes nothing; without one it executes
    // the step.
    if (parents) {
        if (instance && instance->getCategoryId() == OST_DuctTerminal)
            parents->append(Atom(AtomType::AirTerminal, getElementId()));
        return HylRsConnectorKeepConnectedStep::executeOrGetParents(doc, parents);
    }
    const Connector *from = fromConnector(doc), *own = connector(doc);
    // The step counts as idle until follow finds that a displacement is really due.
    setStepDidNothing();
    if (instance && from && own && isExternalChange() && !exchangeIfTurned(*own, *from))
        follow(instance, *from, *own);
    return Err_Success;
}

// The displacement is refined in turn by the goal, the pipe, the electrical rule and the takeoff,
// each replacing or trimming the previous value. Only then is it decided who moves. The order
// matters, because the test for an empty displacement has to see the final value.
void HylRsFamilyConnectorKeepConnectedStep::follow(FamilyInstance* instance, const Connector& from,
                                                   const Connector& own) {
    Trf there;
    XYZ here;
    if (from.getCoordinateSystem(&there) != Err_Success || own.getOrigin(&here) != Err_Success)
        return;
    const bool sitsOnCurve = Goal::isOnCurve(from);
    const Goal goal(from, own, there.getOrigin());
    XYZ way = goal.place - here;
    // Stays null unless the two sides can meet halfway and the other owner is a MEPCurve. Later
    // tests use it as the sign that the other side can give way.
    const auto* pipe = canMeetHalfway(own, from) ? asKindOf<MEPCurve>(from.ownerPtr()) : nullptr;
    if (vecAlmostEqual(way, XYZ(), kJoinTolerance))
        noteMeeting(own, from);
    else if (pipe)
        way = pipe->findMeeting(from.connectorId().m_index, here,
                                isFreestanding(*instance) ? MEPCurve::Leads::Other : MEPCurve::Leads::Curve) -
              here;
    // Electrical connections are followed only horizontally. A displacement of (3,0,2) becomes
    // (3,0,0), and touching the connector's position leaves the height to the wire.
    if (from.getDomainType() == ConnectorDomainType::Electrical) {
        if (std::abs(way.z) > kJoinTolerance)
            instance->markAtomTouched(AtomType::ConnectorPosition, own.connectorId().m_index);  // the wire moves down
        way.z = 0.0;
    }
    double length = 0.0;
    XYZ place;
    // For a takeoff the displacement is measured from its connector on the duct, not from the one
    // at the branch, because the whole takeoff slides along the duct. The remaining distance is
    // covered by the new length.
    if (const Seat present(*instance); !sitsOnCurve && findSeatForBranch(present, from, own, &place, &length)) {
        way = place - present.origin;
        if (std::abs(length - present.length) > kJoinTolerance)
            instance->getDocument()->postAfterExecutionCallback(
                new HylRsFamilyConnectorKeepConnectedStepCallback(instance->getId(), length), nullptr);
    }
    if (vecAlmostEqual(way, XYZ(), kJoinTolerance) || standsOn(*instance, from, own)) {
        // The component stays although the connectors don't meet, so the pipe has to be told
        // through the touched position.
        if (pipe && !vecAlmostEqual(goal.place, here, kJoinTolerance))
            instance->markAtomTouched(AtomType::ConnectorPosition, own.connectorId().m_index);  // the pipe moves to it
        return;
    }
    setStepDidNothing(false);
    if (disconnectIfStuck(own, from) || mustMoveOtherSide(own, from))
        return;
    ADocument* doc = instance->getDocument();
    const Atom ownPlace(AtomType::ConnectorPosition, instance->getId(), own.connectorId().m_index);
    // If the component's own connector position is among the regenerating atoms, it was moved
    // itself, and pulling it back would undo that. This holds only for a freestanding component
    // with no pipe and no electrical connection.
    const bool hasMoved = !pipe && from.getDomainType() != ConnectorDomainType::Electrical &&
                          isFreestanding(*instance) && getRegeneratingAtoms().count(ownPlace);
    if (hasMoved || doc->getRegenTempDataEntry(getAtom())) {
        instance->markAtomTouched(AtomType::ConnectorPosition, own.connectorId().m_index);  // the other side moves
        return;
    }
    // Err_TakeoffMoved can only come from a calculation found in Goal, so the modifier looked up
    // again here exists. Terminals, loading and upgrading raise no warning.
    if (goal.seat == Err_TakeoffMoved && instance->getCategoryId() != OST_DuctTerminal && !doc->isLoading() &&
        !doc->isBeforeDocUpgrade())
        findConnectorModifier<MEPConnectorCalculation>(&from)->postTakeoffPlacementPointWarning(&own);
    straighten(instance);
    instance->move(way.data(), nullptr);
    warnIfMovedByConnection(*instance, *from.ownerPtr(), way);
    // The own origin is read again after the move and compared with the other connector's, not
    // with the goal. A component that met a pipe partway is therefore not noted as joined yet.
    if (XYZ now; own.getOrigin(&now) == Err_Success && vecAlmostEqual(now, there.getOrigin(), kJoinTolerance))
        noteMeeting(own, from);
    // A hosted or nested component only gets there in a later step. Meanwhile both sides would keep chasing each
    // other's previous position.
    if (XYZ now; own.getOrigin(&now) == Err_Success && vecAlmostEqual(now, here))
        doc->setRegenTempDataEntry(getAtom(), new RegenTempDataEntry(true));
    // Only a terminal on a curve is turned, with the z axis of the curve's connector serving as
    // the direction of the duct. If no turn was needed, the first move already placed it.
    if (instance->getCategoryId() != OST_DuctTerminal || !sitsOnCurve || !turnToDuct(instance, own, there.getZ()))
        return;
    // After a rotation about the component's origin, the connector may be off the duct.
    if (const Goal again(from, own, there.getOrigin());
        own.getOrigin(&here) == Err_Success && again.seat != Err_TakeoffNotPlaced)
        instance->move((again.place - here).data(), nullptr);
}

void HylRsFamilyConnectorKeepConnectedStep::getOrderOnlyParents(const ControlledConstDocAccess& doc,
                                                                Arr<Atom>* parents) const {
    const ElementId fromId = fromConnectorId().m_elementId;
    // Without an external change, or if the other element no longer exists, there is nothing to
    // wait for.
    const Element* from = isExternalChange() ? doc->getElement(fromId) : nullptr;
    if (!from)
        return;
    // The component's own position must be settled before the connection moves it. A nested part moves its outermost
    // component.
    parents->append(Atom(AtomType::SettledTypeAndTransform, getElementId()));
    if (const FamilyInstance* whole =
            MEPConnectorUtils::getTopestSuperInstance(doc->getElementAs<FamilyInstance>(getElementId())))
        parents->append(Atom(AtomType::SettledTypeAndTransform, whole->getId()));
    const auto* instance = asKindOf<FamilyInstance>(from);
    // Elements that are not components have their own ordering rules, which are supplied by the
    // systems module.
    if (!instance) {
        DLLAccess_Ductory::getInstance().addOrderOnlyParents(doc, fromId, parents);
        return;
    }
    const SketchPlane* plane = getFreeWorkPlane(*instance);
    // Waits for the other component only if its work plane neither is nor refers to this element.
    // Otherwise the other one would depend on this component's position, and each would wait for
    // the other.
    if (plane && plane->getId() != getElementId() && plane->getRefElemId_() != getElementId())
        parents->append(Atom(AtomType::SettledTypeAndTransform, fromId));
}
