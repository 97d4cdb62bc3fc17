/*
 * Answers questions about a connector from what its duct or pipe has stored. The public getters in
 * the header forward to the virtual functions here, which cast the connector's element to MEPCurve
 * and return Err_NotFound for other elements. Direction, flow, fixture units and section come from
 * one ConnectorFlow per connector index, which setFlow_ writes and findFlow reads back; velocity
 * pressure builds on the actual flow. The rest searches the connector's references for its system,
 * and projects takeoffs onto a curve.
 */
#include "Ductory/MEPConnectorCalculation.h"

#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/HylSystem.h"
#include "Ductory/MEPCurve.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"

A_RECORD_DEF(ConnectorFlow)
A_FIELDS(ConnectorFlow, 1, A_F(direction), A_F(flow), A_F(fixtureUnits), A_F(section))
A_CLASS_DEF(MEPConnectorCalculation, ConnectorModifier, A_CREATE)
A_FIELDS(MEPConnectorCalculation, 1)

// ---- Values for ducts and pipes ----------------------------------------------------------------------------------

static void setTo(bool* flag, bool value) {
    if (flag)
        *flag = value;
}

// The record is looked up by the connector's index on the curve, so the two ends can have
// different values. The pointer is to what getFlow returns by reference, not to a copy.
const ConnectorFlow* MEPConnectorCalculation::findFlow() const {
    const auto* curve = asKindOf<MEPCurve>(getElement_());
    return curve ? &curve->getFlow(getConnector_()->connectorId().m_index) : nullptr;
}

// The flow is stored for this connector only, but the curve has a single system id for all its
// connectors. Without a system, a default ElementId is passed. Elements other than curves are
// skipped silently.
void MEPConnectorCalculation::setFlow_(const HylSystem* system, const ConnectorFlow& flow) {
    if (auto* curve = asKindOf<MEPCurve>(getElement_()))
        curve->setFlow(getConnector_()->connectorId().m_index, system ? system->getId() : ElementId(), flow);
}

Err MEPConnectorCalculation::getSystemCalculated_(ElementId& system, bool, bool* determined) const {
    setTo(determined, false);
    const auto* curve = asKindOf<MEPCurve>(getElement_());
    if (!curve)
        return Err_NotFound;
    // Success only says that the element is a curve: the id is invalid if no system reached it.
    system = curve->getSystemId();
    return Err_Success;
}

Err MEPConnectorCalculation::getSystemTypeCalculated_(SystemClassification::Enum& type, bool* determined, bool) const {
    ElementId id;
    // Going through the public getter keeps overrides of getSystemCalculated_ in effect, and also
    // sets the flag.
    if (const Err err = getSystemCalculated(id, true, determined))
        return err;
    const auto* system = getConnector_()->getDocument()->getElementAs<HylSystem>(id);
    // An id that leads to no HylSystem is not an error: the type is then Undefined.
    type = system ? system->getClassification() : SystemClassification::Undefined;
    return Err_Success;
}

Err MEPConnectorCalculation::getDirectionCalculated_(FlowDirectionType::Enum& direction, bool* determined) const {
    setTo(determined, false);
    // If there is no record, the caller's variable stays as it was, so the result has to be
    // checked before it is used.
    if (const ConnectorFlow* flow = findFlow())
        direction = flow->direction;
    return findFlow() ? Err_Success : Err_NotFound;
}

Err MEPConnectorCalculation::getLoadCalculated_(double& load, LoadConfiguration::Enum* configuration,
                                                double* flowFactor) const {
    // The configuration and the factor are set even if Err_NotFound follows; only the load stays
    // untouched then.
    if (configuration)
        *configuration = LoadConfiguration::Calculated;
    if (flowFactor)
        *flowFactor = 1.0;
    if (const ConnectorFlow* flow = findFlow())
        load = flow->flow;
    return findFlow() ? Err_Success : Err_NotFound;
}

Err MEPConnectorCalculation::getDemandCalculated_(double& fixtureUnits, bool* determined) const {
    setTo(determined, false);
    if (const ConnectorFlow* flow = findFlow())
        fixtureUnits = flow->fixtureUnits;
    return findFlow() ? Err_Success : Err_NotFound;
}

Err MEPConnectorCalculation::getSectionCalculated_(int& section, bool* determined) const {
    setTo(determined, false);
    if (const ConnectorFlow* flow = findFlow())
        section = flow->section;
    return findFlow() ? Err_Success : Err_NotFound;
}

Err MEPConnectorCalculation::getActualFlow_(double& flow) const {
    const auto* curve = asKindOf<MEPCurve>(getElement_());
    if (!curve)
        return Err_NotFound;
    // findFlow can't return null here, as it makes the same cast that has just succeeded.
    flow = curve->getActualFlow(*findFlow());
    return Err_Success;
}

Err MEPConnectorCalculation::getVelocityPressure_(double& pressure) const {
    double flow = 0.0;
    if (const Err err = getActualFlow(flow))
        return err;
    // The cast relies on getActualFlow having succeeded, which in this class means that the
    // element is an MEPCurve. A class that overrides getActualFlow_ for other elements must
    // override this function, too.
    const auto& curve = static_cast<const MEPCurve&>(*getElement_());
    const bool isRound = curve.getProfile() == ConnectorProfileType::Round;
    // The first size is doubled for round profiles: 0.5 becomes 1.0, while a width of 0.5 stays
    // 0.5.
    const double first = (isRound ? 2.0 : 1.0) * curve.getSize(0);
    const DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
    if (curve.getDomain() == ConnectorDomainType::Hvac)
        return systems.computeDuctVelocityPressure(curve.getDocument(), curve.getProfile(), first, curve.getSize(1),
                                                   flow, &pressure);
    systems.computePipeVelocityPressure(curve.getDocument(), flow, curve.getSystemId(), getConnector_()->connectorId(),
                                        first, &pressure);
    return Err_Success;
}

// ---- Systems of the connector ------------------------------------------------------------------------------------

const Element* MEPConnectorCalculation::getSystem() const {
    const Connector* connector = getConnector_();
    const ADocument* doc = connector ? connector->getDocument() : nullptr;
    if (!doc)
        return nullptr;
    const HylSystem* found = nullptr;
    // The first system in the connector's domain is kept, and is replaced only by a power circuit
    // if it isn't one itself. With a switch system followed by two power circuits, the first power
    // circuit is returned.
    for (const ConnectorId& ref : connector->getAllRefs())
        if (const auto* system = doc->getElementAs<HylSystem>(ref.m_elementId);
            system && system->getDomain() == connector->getDomainType())
            if (!found || (system->isPowerCircuit() && !found->isPowerCircuit()))  // a lamp may also have a switch
                found = system;
    return found;
}

// ---- Position on a curve -----------------------------------------------------------------------------------------

Err MEPConnectorCalculation::findTakeoffPlacementPoint(const Connector* sitting, const Element* element, XYZ* placement,
                                                       XYZ* direction, const XYZ* point) const {
    const auto* curve = asKindOf<MEPCurve>(element);
    XYZ from;
    // A given point takes precedence, and `sitting` may then be null. Otherwise this condition
    // also fills `from` with the connector's origin. On failure, the outputs stay untouched.
    if (!curve || (!point && (!sitting || sitting->getOrigin(&from) != Err_Success)))
        return Err_TakeoffNotPlaced;
    if (point)
        from = *point;
    bool isBeyond = false;
    *placement = curve->getNearestPoint(from, &isBeyond);
    *direction = from;
    // The outputs are set in both cases. On a curve from (0,0,0) to (10,0,0), the point (12,3,0)
    // is placed at (10,0,0) with Err_TakeoffMoved, whereas (10,3,0) gets the same place with
    // Err_Success.
    return isBeyond ? Err_TakeoffMoved : Err_Success;
}

// ---- Messages ----------------------------------------------------------------------------------------------------

static constexpr FailureDefinitionId kTakeoffMoved{"5D0C1C0E-3A5C-4E0B-9C3A-7D4A2F8E6B19"};
// Registered when static objects are initialized, so the definition is known before a message
// refers to it.
static const RegisterFailureDefinition kTakeoffMovedRegistered =
    defineFailure(kTakeoffMoved, FailureSeverity::Warning, {"Failure_TakeoffMoved", 60710});

// Doesn't check whether the takeoff was moved, so call it only after Err_TakeoffMoved. The
// connector must not be null.
void MEPConnectorCalculation::postTakeoffPlacementPointWarning(const Connector* sitting) const {
    Owner<FailureMessage> message(new FailureMessage(kTakeoffMoved));
    message->setRefsToShow(sitting->ownerId());
    sitting->getDocument()->postFailure(std::move(message));
}
