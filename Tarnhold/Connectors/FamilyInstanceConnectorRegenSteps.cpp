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

constexpr double kJoinTolerance = 0.001;  // connectors that are closer lie together

const SketchPlane* getFreeWorkPlane(const FamilyInstance& instance) {
    const auto* plane = instance.isWorkPlaneBasedInst()
                            ? instance.getDocument()->getElementAs<SketchPlane>(instance.getFreeFamilyHostId())
                            : nullptr;
    return plane;
}

// What stands on the very piece that it is connected to goes with its work plane.
bool standsOn(const FamilyInstance& instance, const Connector& from, const Connector& own) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const SketchPlane* plane = getFreeWorkPlane(instance);
    return plane && type && !instance.getHostId().isValid() && type->getFamilyHostType(0) == FamHost::WorkPlane &&
           asKindOf<FamilyInstance>(from.ownerPtr()) && from.connectorType() == ConnectorType::End &&
           own.connectorType() == ConnectorType::End && plane->getRefElemId_() == from.ownerId();
}

// Axes that were stretched or slanted are no place from which to go on.
void straighten(FamilyInstance* instance) {
    const Trf& trf = instance->getTrf();
    if (trf.isConformal())
        return;
    A_WARN("Non-Conformal matrix");
    XYZ x, y;
    if (vecCrossUnit(trf.getZ(), trf.getX(), &y) == Err_Success && vecCrossUnit(y, trf.getZ(), &x) == Err_Success) {
        instance->setInstRefDir(x);
        instance->setInstZAxis(trf.getZ());
    }
}

// The frame that a terminal's connector has on a duct: x along the duct, z away from it as far as that is possible.
// False when the terminal's axis runs along the duct.
bool getFrameOnDuct(const XYZ& along, const XYZ& facing, Trf* frame) {
    XYZ across, out, side;
    if (vecCrossUnit(along, facing, &across) != Err_Success || vecCrossUnit(across, along, &out) != Err_Success ||
        vecCrossUnit(out, along, &side) != Err_Success)
        return false;
    *frame = Trf(along, side, out, XYZ());
    return true;
}

bool turnToDuct(FamilyInstance* terminal, const Connector& own, const XYZ& along) {
    Trf present, wanted;
    if (own.getCoordinateSystem(&present) != Err_Success || !getFrameOnDuct(along, present.getZ(), &wanted))
        return false;
    present.setOrigin(XYZ());
    const auto* data = findConnectorModifier<MEPFamilyConnectorDataHvac>(&own);
    if (data && std::abs(data->getAngleForAirTernimal()) > kVecTolerance) {
        Trf back;
        back.setToRotation(wanted.getZ(), -data->getAngleForAirTernimal());
        present = back * present;
    }
    if (present.isEqual(wanted))
        return false;
    const Trf turn = wanted * present.invert();
    XYZ direction, axis;
    terminal->getInstRefDir(&direction);
    terminal->getZAxis(&axis);
    terminal->setInstRefDir(turn.mapVector(direction));
    terminal->setInstZAxis(turn.mapVector(axis));
    return true;
}

// ---- Takeoffs ----------------------------------------------------------------------------------------------------

// The duct that a takeoff sits on, and its connector there. A takeoff that can be longer or shorter than others of its
// type lets its branch come and go; any other one takes the duct along.
struct Seat {
    const Element* duct = nullptr;
    XYZ origin;
    double length = 0.0;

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

// Another length needs another type, which is made once the rest has been regenerated. Until then the branch comes
// back.
class HylRsFamilyConnectorKeepConnectedStepCallback : public AfterExecutionCallback {
public:
    HylRsFamilyConnectorKeepConnectedStepCallback(ElementId takeoffId, double length)
        : m_takeoffId(takeoffId), m_length(length) {}

    Err operator()(ADocument* doc) const override {
        auto* takeoff = doc->getElementAs<FamilyInstance>(m_takeoffId);
        const DoubleParameterValue length(m_length);
        return takeoff ? takeoff->setParameterValue(HYL_TAKEOFF_LENGTH, &length) : Err_Success;
    }

private:
    ElementId m_takeoffId;
    double m_length;
};

// Where a component has to be for both connectors to meet. On a duct its own one finds a place.
struct Goal {
    XYZ place;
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
    static bool isOnCurve(const Connector& from) {
        return from.connectorType() == ConnectorType::Curve && from.getDomainType() != ConnectorDomainType::Electrical;
    }
};

// Where a takeoff must sit, and how long it must be, to reach its branch without being turned. False when it cannot.
bool findSeatForBranch(const Seat& seat, const Connector& branch, const Connector& own, XYZ* place, double* length) {
    const auto* calculation = findConnectorModifier<MEPConnectorCalculation>(&branch);
    XYZ target, from;
    Trf frame;
    if (!seat.duct || !calculation || branch.getOrigin(&target) != Err_Success ||
        own.getCoordinateSystem(&frame) != Err_Success ||
        calculation->findTakeoffPlacementPoint(nullptr, seat.duct, place, &from, &target) != Err_Success)
        return false;
    const XYZ reach = target - *place;
    const double along = vecDot(reach, frame.getZ());
    *length = seat.length + along - vecDot(frame.getOrigin() - seat.origin, frame.getZ());
    return along > kJoinTolerance && *length > kJoinTolerance &&
           vecAlmostEqual(reach, along * frame.getZ(), kJoinTolerance);
}

}  // namespace

Err HylRsFamilyConnectorKeepConnectedStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (parents) {
        if (instance && instance->getCategoryId() == OST_DuctTerminal)
            parents->append(Atom(AtomType::AirTerminal, getElementId()));
        return HylRsConnectorKeepConnectedStep::executeOrGetParents(doc, parents);
    }
    const Connector *from = fromConnector(doc), *own = connector(doc);
    setStepDidNothing();
    if (instance && from && own && isExternalChange())
        follow(instance, *from, *own);
    return Err_Success;
}

void HylRsFamilyConnectorKeepConnectedStep::follow(FamilyInstance* instance, const Connector& from,
                                                   const Connector& own) {
    Trf there;
    XYZ here;
    if (from.getCoordinateSystem(&there) != Err_Success || own.getOrigin(&here) != Err_Success)
        return;
    const bool sitsOnCurve = Goal::isOnCurve(from);
    const Goal goal(from, own, there.getOrigin());
    XYZ way = goal.place - here;
    const auto* pipe = canMeetHalfway(own, from) ? asKindOf<MEPCurve>(from.ownerPtr()) : nullptr;
    if (vecAlmostEqual(way, XYZ(), kJoinTolerance))
        noteMeeting(own, from);
    else if (pipe)
        way = pipe->findMeeting(from.connectorId().m_index, here,
                                standsByItself(*instance) ? MEPCurve::Leads::Other : MEPCurve::Leads::Curve) -
              here;
    if (from.getDomainType() == ConnectorDomainType::Electrical) {
        if (std::abs(way.z) > kJoinTolerance)
            instance->markAtomTouched(AtomType::ConnectorPosition, own.connectorId().m_index);  // the wire comes down
        way.z = 0.0;
    }
    double length = 0.0;
    XYZ place;
    if (const Seat present(*instance); !sitsOnCurve && findSeatForBranch(present, from, own, &place, &length)) {
        way = place - present.origin;
        if (std::abs(length - present.length) > kJoinTolerance)
            instance->getDocument()->postAfterExecutionCallback(
                new HylRsFamilyConnectorKeepConnectedStepCallback(instance->getId(), length), nullptr);
    }
    if (vecAlmostEqual(way, XYZ(), kJoinTolerance) || standsOn(*instance, from, own)) {
        if (pipe && !vecAlmostEqual(goal.place, here, kJoinTolerance))
            instance->markAtomTouched(AtomType::ConnectorPosition, own.connectorId().m_index);  // the pipe comes
        return;
    }
    setStepDidNothing(false);
    if (givesUp(own, from) || letsOtherCome(own, from))
        return;
    ADocument* doc = instance->getDocument();
    const Atom ownPlace(AtomType::ConnectorPosition, instance->getId(), own.connectorId().m_index);
    const bool hasMoved = !pipe && from.getDomainType() != ConnectorDomainType::Electrical &&
                          standsByItself(*instance) && getRegeneratingAtoms().count(ownPlace);
    if (hasMoved || doc->getRegenTempDataEntry(getAtom())) {
        instance->markAtomTouched(AtomType::ConnectorPosition, own.connectorId().m_index);  // the other side comes
        return;
    }
    if (goal.seat == Err_TakeoffMoved && instance->getCategoryId() != OST_DuctTerminal && !doc->isLoading() &&
        !doc->isBeforeDocUpgrade())
        findConnectorModifier<MEPConnectorCalculation>(&from)->postTakeoffPlacementPointWarning(&own);
    straighten(instance);
    instance->move(way.data(), nullptr);
    tellIfTakenAlong(*instance, *from.ownerPtr(), way);
    if (XYZ now; own.getOrigin(&now) == Err_Success && vecAlmostEqual(now, there.getOrigin(), kJoinTolerance))
        noteMeeting(own, from);
    // What stands on something else, or is part of it, gets there by a later step. Meanwhile both sides would go on
    // looking for each other, each where the other has been.
    if (XYZ now; own.getOrigin(&now) == Err_Success && vecAlmostEqual(now, here))
        doc->setRegenTempDataEntry(getAtom(), new RegenTempDataEntry(true));
    if (instance->getCategoryId() != OST_DuctTerminal || !sitsOnCurve || !turnToDuct(instance, own, there.getZ()))
        return;
    // Turned about its origin, its connector may have left the duct.
    if (const Goal again(from, own, there.getOrigin());
        own.getOrigin(&here) == Err_Success && again.seat != Err_TakeoffNotPlaced)
        instance->move((again.place - here).data(), nullptr);
}

void HylRsFamilyConnectorKeepConnectedStep::getOrderOnlyParents(const ControlledConstDocAccess& doc,
                                                                Arr<Atom>* parents) const {
    const ElementId fromId = fromConnectorId().m_elementId;
    const Element* from = isExternalChange() ? doc->getElement(fromId) : nullptr;
    if (!from)
        return;
    // Where the component stands by itself must be settled before it is pulled. A part pulls the one around it.
    parents->append(Atom(AtomType::SettledTypeAndTransform, getElementId()));
    if (const FamilyInstance* whole =
            MEPConnectorUtils::getTopestSuperInstance(doc->getElementAs<FamilyInstance>(getElementId())))
        parents->append(Atom(AtomType::SettledTypeAndTransform, whole->getId()));
    const auto* instance = asKindOf<FamilyInstance>(from);
    if (!instance) {
        DLLAccess_Ductory::getInstance().addOrderOnlyParents(doc, fromId, parents);
        return;
    }
    const SketchPlane* plane = getFreeWorkPlane(*instance);
    if (plane && plane->getId() != getElementId() && plane->getRefElemId_() != getElementId())
        parents->append(Atom(AtomType::SettledTypeAndTransform, fromId));
}
