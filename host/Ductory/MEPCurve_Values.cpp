// The size, flow and parameters of a curve.
#include "Ductory/CurveIds.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/HylSystem.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "Ductory/MEPCurve.h"
#include "Ductory/MEPCurveParts.h"
#include "Gathra/ElementGroup.h"
#include "Ostrel/IsOneOf.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/RegisterSettings.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/CallLater.h"

#include <algorithm>

// ---- Size ------------------------------------------------------------------------------------------------------

void MEPCurve::setProfile(ConnectorProfileType::Enum profile, double first, double second) {
    const EarlierCalls::Whole call(getDocument());
    // Sizes are compared with almostEqual, so rounding differences don't count as a change. An
    // unchanged profile returns before refuseChangeOfMember is even asked.
    const bool isSame = profile == m_profile && almostEqual(first, m_size[0]) && almostEqual(second, m_size[1]);
    if (isSame || refuseChangeOfMember(*this))
        return;
    preTouch();
    // Must be set before setSize, because offerSize compares m_profile with the profile of the
    // neighbours and would otherwise judge them by the old one.
    m_profile = profile;
    setSize(first, second);
}

// Unlike setProfile, it doesn't ask refuseChangeOfMember, and it offers the size only to selected
// neighbours instead of to both ends.
void MEPCurve::takeProfileOf(const MEPCurve& other) {
    preTouch();
    m_profile = other.m_profile;
    std::ranges::copy(other.m_size, m_size);
    markAtomTouched(AtomType::Finish);
    // When the row replaced this copy, components outside the row were connected again, and got the first one's size.
    const DLLAccess_Replico& rows = DLLAccess_Replico::getInstance();
    // Skips pipes and neighbours that belong to the same array as this curve; only components for
    // which getArrayOfCopy gives a different result are offered the size.
    for (const int end : {0, 1})
        if (const Connector* joined = getJoined(getEndConnector(end));
            joined && !asKindOf<MEPCurve>(joined->ownerPtr()) &&
            rows.getArrayOfCopy(joined->ownerPtr()) != rows.getArrayOfCopy(this))
            offerSize(end);
}

// Reports Setting::Size if the profile or either dimension differs. Elements that aren't both
// curves are never reported as different.
static void compareSizes(const RegisterSettings::Comparison& comparison, SettingNames* differing) {
    const auto *other = asKindOf<const MEPCurve>(&comparison.other), *own = asKindOf<const MEPCurve>(&comparison.own);
    if (own && other &&
        (own->getProfile() != other->getProfile() || !almostEqual(own->getSize(0), other->getSize(0)) ||
         !almostEqual(own->getSize(1), other->getSize(1))))
        differing->insert(Setting::Size);
}
// Copies only if the size is among the requested settings and both elements are curves; otherwise
// the target stays as it is.
static void copySize(const Element& from, Element* to, SettingNames* names) {
    const auto* own = asKindOf<const MEPCurve>(&from);
    auto* curve = asKindOf<MEPCurve>(to);
    if (own && curve && names->count(Setting::Size))
        curve->takeProfileOf(*own);
}
static const RegisterSettings kSize(compareSizes, copySize);

void MEPCurve::setSize(double first, double second) {
    // Also ends the exchange between neighbours. If pipe A is set to 0.5, it offers that to B, B
    // stores it and offers it back, and A returns here because it already has 0.5. Without this
    // test the two would call each other endlessly.
    if (almostEqual(first, m_size[0]) && almostEqual(second, m_size[1]))
        return;
    const EarlierCalls::Whole call(getDocument());
    preTouch();
    // Both values must be stored before offerSize is called, since it reads them from here and the
    // neighbour may answer with a call of setSize.
    m_size[0] = first;
    m_size[1] = second;
    // The size parameters depend on this atom, as listed in getParameterValueAtoms_.
    markAtomTouched(AtomType::Finish);
    for (const int end : {0, 1})
        offerSize(end);
}

// Const because only the neighbour is changed. Nothing happens for a connector on the side, for a
// curve without a size yet, outside a document, or if nothing is joined at that end.
void MEPCurve::offerSize(int end) const {
    const Connector* joined =
        end < kFirstSeat && m_size[0] > 0.0 && getDocument() ? getJoined(getEndConnector(end)) : nullptr;
    if (!joined || joined->connectorType() == ConnectorType::SurfaceSlave ||
        joined->connectorType() == ConnectorType::Curve)  // a branch doesn't change its main pipe
        return;
    // The profiles must match because the same numbers mean different things: a radius of 0.25
    // would become a width of 0.25 on a rectangular connector.
    if (auto* data = findConnectorModifier<MEPConnectorDataModifier>(const_cast<Connector*>(joined));
        data && data->profileType() == m_profile)
        data->setSize(m_size[0], m_size[1]);
}

// ---- Flow --------------------------------------------------------------------------------------------------------

const ConnectorFlow& MEPCurve::getFlow(int connector) const {
    // Static, so that the returned reference stays valid for connectors without an entry.
    static const ConnectorFlow kNone;
    const auto found = m_flows.find(connector);
    return found == m_flows.end() ? kNone : found->second;
}

// Compares the sum of flow and fixture units. A connector with 2 and 3 (sum 5) wins over one with
// 4 and 0. On a tie the one found first stays, starting with connector 0; without any entries the
// result is the empty flow.
const ConnectorFlow& MEPCurve::getLargestFlow() const {
    const ConnectorFlow* largest = &getFlow(0);
    for (const auto& [connector, flow] : m_flows)
        if (flow.flow + flow.fixtureUnits > largest->flow + largest->fixtureUnits)
            largest = &flow;
    return *largest;
}

void MEPCurve::setFlow(int connector, ElementId system, const ConnectorFlow& flow) {
    if (system == m_systemId && flow == getFlow(connector))
        return;
    preTouch();
    m_systemId = system;
    // Without a system, the flows of all connectors are dropped, not just that of the given one.
    // The cast to void gives both branches the same type.
    system.isValid() ? void(m_flows[connector] = flow) : m_flows.clear();
    // These are the atoms that getParameterValueAtoms_ names for the flow parameters. Trays and
    // wires have none, so nothing is marked for them.
    for (const ElementId param : getFlowParams())
        markAtomTouched(AtomType::Param, param);
}

// Only for the two domestic water classes is the flow computed from flow and fixture units
// together. In other systems, or without one, the stored flow is returned unchanged.
double MEPCurve::getActualFlow(const ConnectorFlow& flow) const {
    const auto* system = getDocument()->getElementAs<HylSystem>(m_systemId);
    return system && isOneOf(system->getClassification(),
                             {SystemClassification::DomesticWaterChw, SystemClassification::DomesticWaterDhw})
               ? DLLAccess_Ductory::getInstance().computePipeActualFlow(getDocument(), m_systemId, flow.flow,
                                                                        flow.fixtureUnits)
               : flow.flow;
}

void MEPCurve::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                  kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    // The system is listed as referenced and not as a parent: the curve outlives it, and
    // updateForDeletion clears its flows. The set may be null.
    if (referenced && m_systemId.isValid())
        referenced->insert(m_systemId);
}

void MEPCurve::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                 ADocument* doc) {
    // Determined before the base class handles the deletion, so that it rests on the references as
    // they were.
    const bool losesBranch =
        std::ranges::any_of(m_oConnectors->getConnectors(ConnectorType::Curve), [&](const Connector* seat) {
            return std::ranges::any_of(seat->getAllRefs(),
                                       [&](const ConnectorId& ref) { return isDeleted(ref.m_elementId); });
        });
    Element::updateForDeletion(args, isDeleted, doc);
    // Takes back only the length that was added to reach elements, and stops at the remaining
    // branches. If end 1 was stretched by 3 and another branch sits 2 before it, the curve gets
    // shorter by 2.
    if (losesBranch)
        callLater<&MEPCurve::shrinkBack>(*this);  // the next call may draw another branch there
    // An invalid system makes setFlow clear everything, so the connector index 0 has no effect
    // here.
    if (m_systemId.isValid() && isDeleted(m_systemId))
        setFlow(0, ElementId(), {});
}

// ---- Schedule parameters ---------------------------------------------------------------------------------------

ElementId MEPCurve::getCategoryId() const {
    switch (m_domain) {
        case ConnectorDomainType::Hvac:
            return OST_Ducts;
        case ConnectorDomainType::Piping:
            return OST_Pipes;
        case ConnectorDomainType::CableTrayConduit:
            return OST_CableTrays;
        case ConnectorDomainType::Electrical:
            return OST_Wires;
        default:
            return Element::getCategoryId();
    }
}

// Decides for listing, reading and marking alike. A parameter added here would be read as the
// actual flow unless getParameterValueImpl handles it separately, as it does for the fixture
// units.
Arr<ElementId> MEPCurve::getFlowParams() const {
    switch (m_domain) {
        case ConnectorDomainType::Hvac:
            return {HYL_DUCT_FLOW_PARAM};
        case ConnectorDomainType::Piping:
            return {HYL_PIPE_FLOW_PARAM, HYL_PIPE_FIXTURE_UNITS_PARAM};
        default:
            return {};
    }
}

Err MEPCurve::listParams(Arr<ElementId>* ids) const {
    Element::listParams(ids);
    ids->append(INSTANCE_LENGTH_PARAM);
    ids->append(getFlowParams());
    // Must match what the connectors can answer: they give a diameter only for round profiles, and
    // width and height only for others.
    if (m_profile == ConnectorProfileType::Round)
        ids->append(CONNECTOR_DIAMETER);
    else
        for (const ElementId size : {CONNECTOR_WIDTH, CONNECTOR_HEIGHT})
            ids->append(size);
    return Err_Success;
}

Owner<ParameterValue> MEPCurve::getParameterValueImpl(ElementId paramId) const {
    if (paramId == INSTANCE_LENGTH_PARAM)
        return ParameterValue::create(ParamStorage(getLength()));
    // A curve can have a different flow at each connector, and the parameter shows the largest
    // one.
    if (getFlowParams().contains(paramId))
        return ParameterValue::create(ParamStorage(
            paramId == HYL_PIPE_FIXTURE_UNITS_PARAM ? getLargestFlow().fixtureUnits : getActualFlow(getLargestFlow())));
    // Read from the connector at end 0, because all connectors share the curve's size. If that end
    // is missing or has no value for this profile, the base class answers.
    if (isOneOf(paramId, {CONNECTOR_DIAMETER, CONNECTOR_WIDTH, CONNECTOR_HEIGHT}))
        if (Owner<ParameterValue> size = getEndConnector(0) ? getEndConnector(0)->getParameterValue(paramId) : nullptr)
            return size;
    return Element::getParameterValueImpl(paramId);
}

Err MEPCurve::getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const {
    // Must be the same atom that setFlow marks, or dependents would miss a changed flow.
    if (getFlowParams().contains(paramId)) {
        atoms->append(Atom(AtomType::Param, getId(), paramId));
        return Err_Success;
    }
    if (!isOneOf(paramId, {INSTANCE_LENGTH_PARAM, CONNECTOR_DIAMETER, CONNECTOR_WIDTH, CONNECTOR_HEIGHT}))
        return Element::getParameterValueAtoms_(paramId, atoms);
    atoms->append(Atom(AtomType::Finish, getId()));
    return Err_Success;
}
