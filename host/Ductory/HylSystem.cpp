/*
 * Keeps the members, source, circuit values and flows of a system consistent as the model changes.
 * Members hang on the logical connector at position 0, which the constructor creates; addMember
 * joins them, and setParameterValueImpl goes through them to announce new values. For ducts and
 * pipes, SystemFlowsStep calls updateFlows, which stores the result, touches the parameters that
 * show it and posts a warning if the state changes to a ring or a missing source. Setting the
 * source or deleting elements just touches AtomType::ConnectorFlows and leaves the calculation to
 * that step.
 */
#include "Ductory/HylSystem.h"

#include "Ductory/SystemFlows.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"

#include <algorithm>

#include <cmath>

A_CLASS_DEF(HylSystem, Element, A_CREATE)
A_FIELDS(HylSystem, 1, A_F(m_domain), A_F(m_classification), A_F(m_name), A_F(m_sourceId),
         A_F_OPT(m_oConnectors, 1, 0, 0), A_F(m_elementIds), A_F(m_flowState), A_F(m_flow), A_F(m_fixtureUnits))

HylSystem::HylSystem(ADocument* doc, ConnectorDomainType::Enum domain, SystemClassification::Enum classification,
                     const AString& name)
    : Element(doc),
      m_domain(domain),
      m_classification(classification),
      m_name(name),
      m_oConnectors(new ConnectorManager(this)) {
    m_oConnectors->addConnector(new Connector(this, ConnectorType::Logical), 0);
}

HylSystem::~HylSystem() = default;

const AString& HylSystem::getName(AString* name) const { return *name = m_name; }
void HylSystem::onSetName(const AString& name) {
    preTouch();
    m_name = name;
    markAtomTouched(AtomType::ElemName);
}

const ConnectorManager* HylSystem::getConnectorManager() const { return m_oConnectors.get(); }
ConnectorManager* HylSystem::getConnectorManagerForWrite() { return m_oConnectors.get(); }

// ---- Voltage and number of poles ---------------------------------------------------------------------------------

static constexpr ElementId kCircuitParams[] = {HYL_ELEC_VOLTAGE, HYL_ELEC_NUMBER_OF_POLES};

bool HylSystem::isPowerCircuit() const {
    return m_domain == ConnectorDomainType::Electrical && m_classification == SystemClassification::Power;
}

bool HylSystem::isCircuitParam(ElementId param) const {
    return isPowerCircuit() && (param == HYL_ELEC_VOLTAGE || param == HYL_ELEC_NUMBER_OF_POLES);
}

Err HylSystem::listParams(Arr<ElementId>* ids) const {
    for (const ElementId param : kCircuitParams)
        if (isCircuitParam(param) && !ids->contains(param))
            ids->append(param);
    ids->append(getFlowParams());
    return Element::listParams(ids);
}

Owner<ParameterValue> HylSystem::getParameterValueImpl(ElementId paramId) const {
    // The parameter is listed even before the circuit has a value, so this case reports
    // Err_NoValue instead of leaving the answer to Element.
    if (isCircuitParam(paramId) && !getParameterStorage(paramId, nullptr))
        return Owner<ParameterValue>(new SpecialParameterValue(Err_NoValue));
    // Flows come from fields, not from parameter storage. Ducts and pipes both show m_flow.
    if (getFlowParams().contains(paramId))
        return ParameterValue::create(ParamStorage(paramId == HYL_PIPE_FIXTURE_UNITS_PARAM ? m_fixtureUnits : m_flow));
    return Element::getParameterValueImpl(paramId);
}

bool HylSystem::isParameterModifiableImpl(ElementId paramId) const {
    return isCircuitParam(paramId) || Element::isParameterModifiableImpl(paramId);
}

Err HylSystem::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    if (!isCircuitParam(paramId))
        return Element::setParameterValueImpl(paramId, value);
    // A voltage may be 0, but not negative, infinite or NaN. The number of poles is 1, 2 or 3, and
    // must be an integer value, so a double of 2.0 is refused.
    const bool isValid = value && (paramId == HYL_ELEC_VOLTAGE
                                       ? value->isDouble() && std::isfinite(value->asDouble()) && value->asDouble() >= 0
                                       : value->isInteger() && value->asInteger() >= 1 && value->asInteger() <= 3);
    if (!isValid)
        return Err_InvalidInput;
    // Setting the same value again touches nothing, which spares the members an update.
    ParamStorage current;
    if (getParameterStorage(paramId, &current) && current == value->asStorage())
        return Err_Success;
    setParameterStorage(paramId, value->asStorage());
    markAtomTouched(AtomType::Param, paramId);
    for (const ConnectorId& member : m_oConnectors->getAt(0)->getAllRefs())  // they display the value, too
        getDocument()->markAtomTouched(Atom(AtomType::Finish, member.m_elementId));
    return Err_Success;
}

// ---- Flows -------------------------------------------------------------------------------------------------------

namespace {

constexpr FailureDefinitionId kNoSource{"3C1F7A52-9B0E-4D68-8A35-E6D2740B9F1C"};
constexpr FailureDefinitionId kRing{"A84D02E7-5F3B-4C19-B7E0-1D96C35F8A24"};
const RegisterFailureDefinition kFailures[] = {
    defineFailure(kNoSource, FailureSeverity::Warning, {"Failure_SystemHasNoSource", 60750}),
    defineFailure(kRing, FailureSeverity::Warning, {"Failure_SystemHasRing", 60751})};

// Touching the atom is enough to have the flows calculated, because SystemFlowsStep is responsible
// for it. Electrical systems have no such step.
const Upgrade kFlows("findFlowsOfSystems", ReleaseVersion::Release11, "7be90f14-2f6d-4a83-9c51-d80e3b6a47f2",
                     [](HylSystem& system) { system.markAtomTouched(AtomType::ConnectorFlows); });

// Depends on all elements reached by the system. When a new element is connected, one of these changes.
class SystemFlowsStep : public RegenStep {
public:
    explicit SystemFlowsStep(ElementId system) : RegenStep(AtomType::ConnectorFlows, system) {}
    // Serves two purposes: with `parents`, it only names what the flows depend on, and without, it
    // calculates them. If the system no longer exists, there is nothing to do, which counts as
    // success.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* system = doc->getElementAs<HylSystem>(getElementId());
        if (system && parents)
            addParents(*system, parents);
        else if (system)
            system->updateFlows();
        return Err_Success;
    }

private:
    static void addParents(const HylSystem& system, Arr<Atom>* parents) {
        parents->append(Atom(AtomType::ConnectorReferences, system.getId()));
        Arr<ElementId> ids = system.getElementIds();
        // Some elements are members of the system, but not supplied yet.
        ids.append(system.getConnectorManager()->getConnectedObjects(ConnectorType::MaskAll));
        for (const ElementId id : ids)
            for (const Atom& atom :
                 {Atom(AtomType::ConnectorReferences, id), Atom(AtomType::ConnectorFlows, id),
                  Atom(AtomType::Param, id, PHASE_CREATED)})  // also touched when the design option changes
                parents->append(atom);
        parents->append(Atom(AtomType::Finish, DesignOptionSet::s_GetARunTimeClass()));
    }
};

}  // namespace

// m_oConnectors is null after the default constructor, and the flow step can't do without it, as
// addParents and lacksSource dereference it.
bool HylSystem::carriesFlow() const {
    return m_oConnectors && (m_domain == ConnectorDomainType::Hvac || m_domain == ConnectorDomainType::Piping);
}

Arr<ElementId> HylSystem::getFlowParams() const {
    if (m_domain == ConnectorDomainType::Hvac)
        return {HYL_DUCT_FLOW_PARAM};
    return carriesFlow() ? Arr<ElementId>{HYL_PIPE_FLOW_PARAM, HYL_PIPE_FIXTURE_UNITS_PARAM} : Arr<ElementId>();
}

void HylSystem::getAllAtoms(Arr<Atom>* atoms) const {
    // getDetermRegenSteps tests the same condition, so that the ConnectorFlows atom is listed
    // exactly when there is a step for it.
    if (carriesFlow())
        for (const int type : {AtomType::ConnectorReferences, AtomType::ConnectorFlows})
            atoms->append(Atom(type, getId()));
    Element::getAllAtoms(atoms);
}

void HylSystem::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    if (carriesFlow())
        steps->append(new SystemFlowsStep(getId()));
    Element::getDetermRegenSteps(steps);
}

// A demolished source isn't missing if everything that it supplies was demolished, too.
bool HylSystem::lacksSource(bool hasSource) const {
    // A source that was reached and isn't demolished settles the question. Otherwise only members
    // with a physical connection count, so loose members alone aren't reported. If a boiler is
    // demolished and one of two connected radiators remains, the result is true; once both are
    // demolished, it is false.
    const Element* source = getDocument()->getElement(m_sourceId);
    const bool isDemolished = source && source->getDemolishedPhaseId().isValid();
    if (hasSource && !isDemolished)
        return false;
    const Arr<ElementId> members = m_oConnectors->getConnectedObjects(ConnectorType::MaskAll);
    return std::any_of(members.begin(), members.end(), [&](ElementId id) {
        const Element* member = getDocument()->getElement(id);
        const ConnectorManager* connectors = member->getConnectorManager();
        return connectors && connectors->isOccupied(ConnectorType::MaskPhysical) &&
               !(isDemolished && member->getDemolishedPhaseId().isValid());
    });
}

void HylSystem::updateFlows() {
    const SystemFlows flows = updateSystemFlows(*this, m_elementIds);
    // A ring takes precedence, and lacksSource isn't even asked then.
    const FlowState state = flows.hasRing                  ? FlowState::Ring
                            : lacksSource(flows.hasSource) ? FlowState::NoSource
                                                           : FlowState::Known;
    // Comparing first avoids touching the system when nothing has changed. The lists can be
    // compared directly because they are in ascending order. Differences within the tolerance of
    // almostEqual keep the old values.
    if (state == m_flowState && flows.elements == m_elementIds && almostEqual(flows.flow, m_flow) &&
        almostEqual(flows.fixtureUnits, m_fixtureUnits))
        return;
    preTouch();
    m_elementIds = flows.elements;
    m_flow = flows.flow;
    m_fixtureUnits = flows.fixtureUnits;
    for (const ElementId param : getFlowParams())
        markAtomTouched(AtomType::Param, param);
    // A warning is posted only when the state changes. If the flow rises from 3 to 5 while the
    // source is still missing, the values are stored without a second warning.
    if (state == m_flowState)
        return;
    m_flowState = state;
    postFlowState();
}

void HylSystem::postFlowState() const {
    if (m_flowState == FlowState::Known)
        return;
    Owner<FailureMessage> message(new FailureMessage(m_flowState == FlowState::Ring ? kRing : kNoSource));
    message->setMessageString(m_name);
    message->setRefsToShow(getId());
    getDocument()->postFailure(std::move(message));
}

// ---- Members ---------------------------------------------------------------------------------------------------

Err HylSystem::addMember(Connector* connector) {
    // Both checks come before the circuit adopts values, so a rejected connector has no influence
    // on them.
    if (!connector || connector->getDomainType() != m_domain)
        return Err_InvalidInput;
    if (!connector->outlastsEarlierCalls())
        return Err_NotFound;
    const EarlierCalls::Whole call;
    // Only values that are still missing are taken, so the first member with a valid one decides:
    // after 230, a member with 400 changes nothing. A value that setParameterValueImpl refuses is
    // passed over, leaving the choice to the next member.
    for (const ElementId param : kCircuitParams)
        if (isCircuitParam(param) && !getParameterStorage(param, nullptr))
            if (const Owner<ParameterValue> own = connector->getParameterValue(param))
                setParameterValueImpl(param, own.get());
    return connector->addRef(m_oConnectors->getAt(0));
}

// The atom must be touched here, since the parents of the step don't include the source as such.
// An invalid id means that there is no source.
void HylSystem::setSourceId(ElementId id) {
    preTouch();
    m_sourceId = id;
    markAtomTouched(AtomType::ConnectorFlows);
}

// Whether the owner is the source tells the two directions apart: a panel is the source of the
// circuits that it supplies, but not of the circuit that feeds it. Systems of other classes are
// skipped.
static Arr<ElementId> findSystems(const ConnectorManager& connectors, bool isFed) {
    kvo::Set<ElementId> ids;
    connectors.getSystems(&ids);
    Arr<ElementId> found;
    for (const ElementId id : ids)
        if (const auto* system = asKindOf<HylSystem>(connectors.getOtherElement_(id));
            system && system->isSource(connectors.ownerId()) == isFed)
            found.append(id);
    return found;
}

Arr<ElementId> HylSystem::getDependentSystems(const ConnectorManager& connectors) {
    return findSystems(connectors, true);
}
Arr<ElementId> HylSystem::getParentSystems(const ConnectorManager& connectors) {
    return findSystems(connectors, false);
}

void HylSystem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    // These ids go to `referenced`, not to `parents`: the system outlives its source and elements,
    // and updateForDeletion removes their ids.
    if (referenced && m_sourceId.isValid())
        referenced->insert(m_sourceId);
    if (referenced)
        referenced->insert(m_elementIds.begin(), m_elementIds.end());
}

void HylSystem::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                  ADocument* doc) {
    Element::updateForDeletion(args, isDeleted, doc);
    // The system stays, without a source, and setSourceId also requests new flows.
    if (m_sourceId.isValid() && isDeleted(m_sourceId))
        setSourceId(ElementId());
    const auto isGone = [&isDeleted](ElementId id) { return isDeleted(id); };
    // Looks before it touches, so that unrelated deletions leave the system alone. Removing 5 from
    // 3, 5, 8 leaves 3, 8, still in the order on which the comparison in updateFlows relies.
    if (std::any_of(m_elementIds.begin(), m_elementIds.end(), isGone)) {
        preTouch();
        m_elementIds.erase(std::remove_if(m_elementIds.begin(), m_elementIds.end(), isGone), m_elementIds.end());
        markAtomTouched(AtomType::ConnectorFlows);
    }
}
