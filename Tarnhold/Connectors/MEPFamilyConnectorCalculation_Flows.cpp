// The part of the calculation that ducts and pipes share: system, direction and flow.
#define A_SOURCE "Connectors\\MEPFamilyConnectorCalculation"
#include "Connectors/ConnectorCalculationParts.h"
#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/HylSystem.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <cmath>

namespace {

// Decides which source supplies the system, type, direction and load of a duct or pipe connector,
// and keeps the computed ones. The getters go from the connector's own settings to those of the
// linked connector, and end with the pending or stored value. An analysis delivers its results
// through setFlow_(), which fills the pending values, and commitSystem() stores part of them
// later. The handlers for references and deletion keep the recorded system id in step with the
// document. The domain's parameters come from kParams, its members from self().
const MEPFamilyConnectorCalculation* findOther(const Connector* connector) {
    const auto* other = findConnectorModifier<MEPFamilyConnectorCalculation>(connector);
    if (!other)
        A_WARN("Unable to find the other modifier.");
    return other;
}

// No system gives 0, which the callers treat as an unknown type.
SystemClassification::Enum classify(const Element* system) {
    return static_cast<SystemClassification::Enum>(
        system ? DLLAccess_Ductory::getInstance().getSystemClassification(system) : 0);
}

// Parts with a preset flow don't need a setting.
bool isFlowSetByPart(const Element* element) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    return instance && instance->partType() == PartType::PresetFlow;
}

// The connector settings that describe its flow.
struct FlowParams {
    ElementId systemType, direction, configuration, flow;
};
// Only the specializations below contain ids. Another domain needs its own, or its settings would
// be looked up with default ids.
template <class Self>
constexpr FlowParams kParams;
template <>
constexpr FlowParams kParams<MEPFamilyConnectorCalculationHvac> = {
    HYL_DUCT_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM, HYL_DUCT_FLOW_DIRECTION_PARAM, HYL_DUCT_FLOW_CONFIGURATION_PARAM,
    HYL_DUCT_FLOW_PARAM};
template <>
constexpr FlowParams kParams<MEPFamilyConnectorCalculationPiping> = {
    HYL_PIPE_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM, HYL_PIPE_FLOW_DIRECTION_PARAM, HYL_PIPE_FLOW_CONFIGURATION_PARAM,
    HYL_PIPE_FLOW_PARAM};
// Used in ordinary conditions, not in `if constexpr`, so both branches must compile for ducts and
// for pipes.
template <class Self>
constexpr bool isPiping = std::is_same_v<Self, MEPFamilyConnectorCalculationPiping>;

// Reads the load from the connector's settings. False if they don't contain it.
template <class Self>
bool readLoad(const Connector& connector, double& load, LoadConfiguration::Enum* configuration, double* flowFactor) {
    int setting = 0;
    if (!readSetting(connector.getParameterValue(kParams<Self>.configuration), "Invalid load config value", &setting))
        return false;
    // Writes the target only if the parameter exists and is a double. Otherwise the caller's value
    // remains.
    const auto take = [&](ElementId param, double* to) {
        const Owner<ParameterValue> value = connector.getParameterValue(param);
        if (!value || !value->isDouble())
            return false;
        *to = value->asDouble();
        return true;
    };
    if (setting == LoadConfiguration::Preset) {
        if (!take(kParams<Self>.flow, &load))
            return false;
    } else if (setting == LoadConfiguration::System) {
        // Here the user sets a share of the system's flow, not a flow. `load` stays as it was, so
        // the caller needs both pointers to make sense of the result, and without them the setting
        // is passed over. The sign is dropped: -0.5 becomes 0.5.
        if (!configuration || !flowFactor || !take(HYL_FLOW_FACTOR_PARAM, flowFactor))
            return false;
        *flowFactor = std::abs(*flowFactor);
    } else if (isPiping<Self> && setting == LoadConfiguration::Demand && configuration) {
        // The connector is described by fixture units, which are returned as the load. If they are
        // missing, the load is 0 and the setting still applies.
        load = 0.0;
        take(HYL_PIPE_FIXTURE_UNITS_PARAM, &load);
    } else {
        // Calculated ends up here too, so the search goes on with the next source.
        return false;
    }
    // Written last, so that after a false result the caller still has its default configuration.
    if (configuration)
        *configuration = static_cast<LoadConfiguration::Enum>(setting);
    return true;
}

// The system type given by settings, ignoring the computed one.
SystemClassification::Enum getDeterminedType(const MEPConnectorCalculation& calculation) {
    SystemClassification::Enum type{};
    bool isDetermined = false;
    // Passing the flag makes the getter skip the connector's own system. What remains is a setting
    // on either connector or the system of the linked one; a pending or stored type is not
    // determined and becomes Undefined.
    const bool isKnown = calculation.getSystemTypeCalculated(type, &isDetermined, true) == Err_Success && isDetermined;
    return isKnown ? type : SystemClassification::Undefined;
}

}  // namespace

// As in the setters that follow, the stored member is only passed along for comparison. It changes
// in commit().
template <class Self>
Err MEPFamilyFlowCalculation<Self>::setSystemTypeCalculated(SystemClassification::Enum type) {
    return setPending(self().m_pendingSystemType, type, self().m_eSystemType);
}
template <class Self>
Err MEPFamilyFlowCalculation<Self>::setDirectionCalculated(FlowDirectionType::Enum direction) {
    return setPending(self().m_pendingDirection, direction, self().m_eDirection);
}
template <class Self>
Err MEPFamilyFlowCalculation<Self>::setSystemCalculated(const ElementId& system) {
    return setPending(self().m_pendingSystemId, system, self().m_idSystem);
}
template <class Self>
Err MEPFamilyFlowCalculation<Self>::setLoadCalculated(const double& flow) {
    return setPending(self().m_pendingFlow, flow, self().m_dFlow);
}
template <class Self>
Err MEPFamilyFlowCalculation<Self>::setSectionCalculated(int section) {
    return setPending(self().m_pendingSection, section, self().m_nSection);
}
// Writes the stored value directly. The owner must be touched before the member changes, and an
// almost equal value is ignored so that it doesn't mark the element as modified.
template <class Self>
Err MEPFamilyFlowCalculation<Self>::setCoefficient(const double& coefficient) {
    if (!almostEqual(coefficient, self().m_dCoefficient)) {
        if (Element* owner = getElement_())
            owner->preTouch();
        self().m_dCoefficient = coefficient;
    }
    return Err_Success;
}

template <class Self>
Err MEPFamilyFlowCalculation<Self>::getCoefficient_(double& coefficient) const {
    coefficient = self().m_dCoefficient;
    return Err_Success;
}

// There is no setting for the section, so it is never determined.
template <class Self>
Err MEPFamilyFlowCalculation<Self>::getSectionCalculated_(int& section, bool* determined) const {
    setTo(determined, false);
    section = self().m_pendingSection.get(self().m_nSection);
    return Err_Success;
}

// The actual system wins and is the only source that counts as determined. Otherwise the pending
// id is returned, or the stored one if nothing is pending.
template <class Self>
Err MEPFamilyFlowCalculation<Self>::getSystemCalculated_(ElementId& system, bool storedOnly, bool* determined) const {
    const Element* element = storedOnly ? nullptr : getSystem();
    setTo(determined, element);
    system = element ? element->getId() : self().m_pendingSystemId.get(self().m_idSystem);
    return Err_Success;
}

// Asks in this order: the own setting, the linked connector's setting, the own system, the linked
// connector's system, and the pending or stored type. The own system is skipped if `determined` is
// passed, the linked one without `withLinked`.
template <class Self>
Err MEPFamilyFlowCalculation<Self>::getSystemTypeCalculated_(SystemClassification::Enum& type, bool* determined,
                                                             bool withLinked) const {
    setTo(determined, false);
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    const Connector* linked = data->getLinked();
    for (const Connector* connector : {const_cast<const Connector*>(getConnector_()), linked}) {
        const Owner<ParameterValue> value =
            connector ? connector->getParameterValue(kParams<Self>.systemType) : nullptr;
        // A missing or non-integer parameter counts as 0, which means that nothing is set.
        int setting = value && value->isInteger() ? value->asInteger() : 0;
        if (setting == -1) {
            if (isPiping<Self>)
                A_WARN("Invalid system type value");
            else
                setting = 0;
        }
        if (setting) {
            type = static_cast<SystemClassification::Enum>(setting);
            setTo(determined, true);
            return Err_Success;
        }
    }
    // A caller that passes the flag wants to know what is imposed on the connector. The type of
    // its own system would only repeat the computed result.
    if (!determined)
        if (const SystemClassification::Enum own = classify(getSystem())) {
            type = own;
            return Err_Success;
        }
    // Unlike the own system, the system on the other side counts as determined.
    if (linked && withLinked) {
        const MEPFamilyConnectorCalculation* other = findOther(linked);
        if (!other)
            return Err_Failure;
        if (const SystemClassification::Enum theirs = classify(other->getSystem())) {
            type = theirs;
            setTo(determined, true);
            return Err_Success;
        }
    }
    type = self().m_pendingSystemType.get(self().m_eSystemType);
    return Err_Success;
}

// A direction found in a setting is determined, so the flag starts as true and is corrected on
// failure and for the computed value.
template <class Self>
Err MEPFamilyFlowCalculation<Self>::getDirectionCalculated_(FlowDirectionType::Enum& direction,
                                                            bool* determined) const {
    setTo(determined, true);
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data) {
        setTo(determined, false);
        return Err_Failure;
    }
    const char* warning = "Invalid direction value";
    int setting = 0;
    // Both a missing setting and the value 0 lead on to the linked connector.
    if (readSetting(getConnector_()->getParameterValue(kParams<Self>.direction), warning, &setting) && setting) {
        direction = static_cast<FlowDirectionType::Enum>(setting);
        return Err_Success;
    }
    // The flow entering the linked connector leaves through this one.
    const Connector* linked = data->getLinked();
    if (linked && readSetting(linked->getParameterValue(kParams<Self>.direction), warning, &setting) && setting) {
        // In becomes Out, and any other nonzero setting becomes In.
        direction = setting == FlowDirectionType::In ? FlowDirectionType::Out : FlowDirectionType::In;
        return Err_Success;
    }
    direction = self().m_pendingDirection.get(self().m_eDirection);
    // A computed direction is binding only for a part with a preset flow, and only if it is not
    // open.
    setTo(determined, direction != FlowDirectionType::Bidirectional && isFlowSetByPart(getElement_()));
    return Err_Success;
}

// Takes the load from the own settings, then from the linked connector if the systems match, and
// finally from the pending or stored flow. Configuration and factor tell the caller how to
// interpret it.
template <class Self>
Err MEPFamilyFlowCalculation<Self>::getLoadCalculated_(double& load, LoadConfiguration::Enum* configuration,
                                                       double* flowFactor) const {
    // These defaults describe a computed flow and hold until a setting replaces them.
    if (configuration)
        *configuration = LoadConfiguration::Calculated;
    if (flowFactor)
        *flowFactor = 1.0;
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    if (readLoad<Self>(*getConnector_(), load, configuration, flowFactor))
        return Err_Success;
    // Linked connectors of different systems don't share their flow, as in a duct coil heated with water.
    if (const Connector* linked = data->getLinked()) {
        // Without a determined type of its own the connector has nothing to compare. `other` then
        // stays null on purpose, `theirs` becomes 0 and the linked settings are used.
        const SystemClassification::Enum own = getDeterminedType(*this);
        const MEPFamilyConnectorCalculation* other = own ? findOther(linked) : nullptr;
        if (own && !other)
            return Err_Failure;
        const SystemClassification::Enum theirs = own ? getDeterminedType(*other) : own;
        // If the own type is 3, the linked load is used when theirs is 3 or unknown, but not when
        // it is 5.
        if ((!theirs || theirs == own) && readLoad<Self>(*linked, load, configuration, flowFactor))
            return Err_Success;
    }
    // No setting was found, but the part itself prescribes the flow. The caller is told so,
    // although the load still comes from the computed value below.
    if (configuration && isFlowSetByPart(getElement_())) {
        *configuration = LoadConfiguration::Preset;
        SystemClassification::Enum type{};
        // Passes no flag, so the type of the connector's own system is considered too. For these
        // types the part is described by its fixture units.
        if (isPiping<Self> && getSystemTypeCalculated(type, nullptr, true) == Err_Success &&
            (type == SystemClassification::Sanitary || type == SystemClassification::Vent ||
             type == SystemClassification::DomesticWaterDhw || type == SystemClassification::DomesticWaterChw))
            *configuration = LoadConfiguration::Demand;
    }
    load = self().m_pendingFlow.get(self().m_dFlow);
    return Err_Success;
}

// The results of the setters are ignored, because an unchanged value or a value the domain doesn't
// have is normal here. The coefficient must come last: for a duct with a given pressure drop it
// depends on the velocity pressure, and that on the flow just set.
template <class Self>
void MEPFamilyFlowCalculation<Self>::setFlow_(const HylSystem* system, const ConnectorFlow& flow) {
    setSystemTypeCalculated(classify(system));
    setSystemCalculated(system ? system->getId() : ElementId());
    setDirectionCalculated(flow.direction);
    setLoadCalculated(flow.flow);
    setDemandCalculated(flow.fixtureUnits);
    setSectionCalculated(flow.section);
    updateCoefficient();
}

// On an error the previous coefficient stays. The 0 that getCoefficientInternal() assigns at its
// start is then discarded with the local variable.
template <class Self>
void MEPFamilyFlowCalculation<Self>::updateCoefficient() {
    if (double coefficient = 0.0; getCoefficientInternal(coefficient) == Err_Success)
        setCoefficient(coefficient);
}

// Must run before code that reads the stored type or system, such as the test for a valid system
// before a parameter is written.
template <class Self>
void MEPFamilyFlowCalculation<Self>::commitSystem() {
    commit(self().m_pendingSystemType, &self().m_eSystemType, Quantity::SystemClassification);
    commit(self().m_pendingDirection, &self().m_eDirection, Quantity::Direction);
    commit(self().m_pendingSystemId, &self().m_idSystem, Quantity::System);
}

// ---- Their systems

template <class Self>
void MEPFamilyFlowCalculation<Self>::onReferenceAdded_(const ConnectorId& other) {
    ElementId system;
    // Only a logical connection refers to a system. The first one is recorded, and an id that is
    // already pending or stored is not replaced.
    if ((other.m_type & ConnectorType::Logical) && getSystemCalculated(system, true) == Err_Success &&
        !system.isValid())
        setSystemCalculated(other.m_elementId);
}

template <class Self>
void MEPFamilyFlowCalculation<Self>::onReferenceRemoved_(ElementId other) {
    ElementId system;
    const Element* owner = getElement_();
    const ConnectorManager* manager = owner ? owner->getConnectorManager() : nullptr;
    // The id is cleared only if the removed element is the recorded system and the connector has
    // no physical connection left. While it is still connected to a neighbor, it keeps its system.
    if (!other.isValid() || getSystemCalculated(system, true) != Err_Success || system != other || !manager ||
        manager->isOccupied(getConnector_()->connectorId(), ConnectorType::MaskPhysical))
        return;
    setSystemCalculated(ElementId());
}

// Reports the stored id alone. A pending one is dropped in updateForDeletion_().
template <class Self>
void MEPFamilyFlowCalculation<Self>::addDeletionParents_(kvo::Set<ElementId>* referenced) const {
    if (self().m_idSystem.isValid())
        referenced->insert(self().m_idSystem);
    MEPFamilyConnectorCalculation::addDeletionParents_(referenced);
}

template <class Self>
void MEPFamilyFlowCalculation<Self>::updateForDeletion_(const kvo::Closure1<ElementId, bool>& isDeleted) {
    // Both copies have to be cleared. If the pending id remained, the next commit would store a
    // reference to a deleted element.
    self().m_pendingSystemId.forgetIf(isDeleted);
    if (self().m_idSystem.isValid() && isDeleted(self().m_idSystem)) {
        getElement_()->preTouch();
        self().m_idSystem = ElementId();
    }
    MEPFamilyConnectorCalculation::updateForDeletion_(isDeleted);
}

// The member functions are defined in this source file, so the other files can link only to the
// versions instantiated here. A new domain needs a line of its own.
template class MEPFamilyFlowCalculation<MEPFamilyConnectorCalculationHvac>;
template class MEPFamilyFlowCalculation<MEPFamilyConnectorCalculationPiping>;
