#define A_SOURCE "Connectors\\MEPFamilyConnectorCalculation"
#include "Connectors/MEPFamilyConnectorCalculation.h"

#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/HylSystem.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/EntryPoint.h"
#include "Parameters/ParamValueEnumerations.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <cmath>

A_CLASS_DEF(MEPFamilyConnectorCalculation, MEPConnectorCalculation, A_ABSTRACT)
A_FIELDS(MEPFamilyConnectorCalculation, 1, A_F(m_velocityPressureImpl))
A_CLASS_DEF(MEPFamilyConnectorCalculationCtc, MEPFamilyConnectorCalculation, A_CREATE)
A_FIELDS(MEPFamilyConnectorCalculationCtc, 1, A_F(m_eSystemType))
A_CLASS_DEF(MEPFamilyConnectorCalculationElectrical, MEPFamilyConnectorCalculation, A_CREATE)
A_FIELDS(MEPFamilyConnectorCalculationElectrical, 1, A_F(m_idDownstreamCircuit))
A_CLASS_DEF(MEPFamilyConnectorCalculationHvac, MEPFamilyConnectorCalculation, A_CREATE)
A_FIELDS(MEPFamilyConnectorCalculationHvac, 1, A_F(m_dCoefficient), A_F(m_dFlow), A_F(m_eDirection), A_F(m_eSystemType),
         A_F(m_idSystem), A_F(m_nSection))
A_CLASS_DEF(MEPFamilyConnectorCalculationPiping, MEPFamilyConnectorCalculation, A_CREATE)
A_FIELDS(MEPFamilyConnectorCalculationPiping, 1, A_F(m_dActualFlow), A_F(m_dCoefficient), A_F(m_dDemand), A_F(m_dFlow),
         A_F(m_eDirection), A_F(m_eSystemType), A_F(m_idSystem), A_F(m_nSection))

namespace {

using Quantity = DesignPropertyManager::Quantity;

void setTo(bool* flag, bool value) {
    if (flag)
        *flag = value;
}

void checkSystemType(const char* signature, SystemClassification::Enum type) {
    EntryPoint("gensrc\\MEPFamilyConnectorCalculation.gen", signature).named(40, type, "systemType");
}
void checkDirection(const char* signature, FlowDirectionType::Enum direction) {
    EntryPoint("gensrc\\MEPFamilyConnectorCalculation.gen", signature).named(48, direction, "direction");
}

// A setting of the connector, or of another one: false without a value. -1 is no setting.
bool readSetting(const Owner<ParameterValue>& value, const char* warning, int* setting) {
    if (!value || !value->isInteger())
        return false;
    *setting = value->asInteger();
    if (*setting == -1)
        A_WARN(warning);
    return true;
}

const MEPFamilyConnectorCalculation* findOther(const Connector* connector) {
    const auto* other = findConnectorModifier<MEPFamilyConnectorCalculation>(connector);
    if (!other)
        A_WARN("Unable to find the other modifier.");
    return other;
}

SystemClassification::Enum classify(const Element* system) {
    return static_cast<SystemClassification::Enum>(
        system ? DLLAccess_Ductory::getInstance().getSystemClassification(system) : 0);
}

// A part whose flow is known although nobody set it.
bool isFlowSetByPart(const Element* element) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    return instance && instance->partType() == PartType::PresetFlow;
}

}  // namespace

// ---- Common ------------------------------------------------------------------------------------------------------

MEPFamilyConnectorDataModifier* MEPFamilyConnectorCalculation::getData() const {
    auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(getConnector_());
    if (!data)
        A_WARN("Unable to find the other modifier.");
    return data;
}

template <class T>
Err MEPFamilyConnectorCalculation::setPending(PendingValue<T>& pending, const T& value, const T& committed) {
    Element* owner = getElement_();
    if (!pending.set(value, committed, owner))
        return Err_NothingToChange;
    if (owner)
        owner->markAtomTouched(AtomType::ConnectorCalculated, getConnector_()->connectorId().m_index);
    return Err_Success;
}

template <class T>
bool MEPFamilyConnectorCalculation::commit(PendingValue<T>& pending, T* committed, Quantity quantity) {
    Element* owner = getElement_();
    if (!owner || !pending.isChange(*committed))
        return false;
    owner->preTouch();
    *committed = pending.take();
    if (DesignPropertyManager* properties = owner->getDesignPropertyManagerForWrite())
        properties->onConnectorValueChanged(getConnector_()->connectorId(), quantity);
    return true;
}

// ---- Cable trays and conduits --------------------------------------------------------------------------------------

MEPFamilyConnectorCalculationCtc::MEPFamilyConnectorCalculationCtc(SystemClassification::Enum systemType)
    : m_eSystemType(systemType) {
    checkSystemType(
        "__cdecl MEPFamilyConnectorCalculationCtc::MEPFamilyConnectorCalculationCtc(enum SystemClassification::Enum)",
        systemType);
}

Err MEPFamilyConnectorCalculationCtc::setSystemTypeCalculated(SystemClassification::Enum type) {
    return setPending(m_pendingSystemType, type, m_eSystemType);
}

Err MEPFamilyConnectorCalculationCtc::onFinish_() {
    const Err err = MEPFamilyConnectorCalculation::onFinish_();
    commit(m_pendingSystemType, &m_eSystemType, Quantity::SystemClassification);
    return err;
}

Err MEPFamilyConnectorCalculationCtc::getSystemTypeCalculated_(SystemClassification::Enum& type, bool* determined,
                                                               bool) const {
    setTo(determined, false);
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    const Connector* linked = data->getLinked();
    for (const Connector* connector : {const_cast<const Connector*>(getConnector_()), linked}) {
        const Owner<ParameterValue> value =
            connector ? connector->getParameterValue(HYL_CABLETRAYCONDUIT_SYSTEM_TYPE) : nullptr;
        if (value && value->isInteger() && value->asInteger() > 0) {
            type = static_cast<SystemClassification::Enum>(value->asInteger());
            setTo(determined, true);
            return Err_Success;
        }
    }
    type = m_pendingSystemType.get(m_eSystemType);
    return Err_Success;
}

// ---- Electrical ----------------------------------------------------------------------------------------------------

Err MEPFamilyConnectorCalculationElectrical::setCircuitDirectionCalculated(const ElementId& circuit) {
    Element* owner = getElement_();
    if (!m_pendingDownstreamCircuit.set(circuit, m_idDownstreamCircuit, owner))
        return Err_NothingToChange;
    if (owner)
        owner->markAtomTouched(AtomType::Param, HYL_CIRCUIT_DIRECTION);
    return Err_Success;
}

ElementId MEPFamilyConnectorCalculationElectrical::getCircuitDirectionCalculated() const {
    return m_pendingDownstreamCircuit.get(m_idDownstreamCircuit);
}

Err MEPFamilyConnectorCalculationElectrical::getSystemTypeCalculated_(SystemClassification::Enum& type,
                                                                      bool* determined, bool) const {
    setTo(determined, false);
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    int value = type;
    const Err err = data->getParam(HYL_ELEC_CIRCUIT_TYPE, value);
    type = static_cast<SystemClassification::Enum>(value);
    setTo(determined, err == Err_Success);
    return err;
}

Err MEPFamilyConnectorCalculationElectrical::onFinish_() {
    const Err err = MEPFamilyConnectorCalculation::onFinish_();
    if (Element* owner = getElement_(); owner && m_pendingDownstreamCircuit.isChange(m_idDownstreamCircuit)) {
        owner->preTouch();
        m_idDownstreamCircuit = m_pendingDownstreamCircuit.take();
    }
    return err;
}

void MEPFamilyConnectorCalculationElectrical::onReferenceRemoved_(ElementId other) {
    MEPFamilyConnectorDataModifier* data = other.isValid() ? getData() : nullptr;
    ElementId circuit;
    if (data && data->getParam(HYL_CIRCUIT_DIRECTION, circuit) == Err_Success && circuit == other)
        data->setParam(HYL_CIRCUIT_DIRECTION, ElementId());
}

void MEPFamilyConnectorCalculationElectrical::addDeletionParents_(kvo::Set<ElementId>* referenced) const {
    if (m_idDownstreamCircuit.isValid())
        referenced->insert(m_idDownstreamCircuit);
    MEPFamilyConnectorCalculation::addDeletionParents_(referenced);
}

void MEPFamilyConnectorCalculationElectrical::updateForDeletion_(const kvo::Closure1<ElementId, bool>& isDeleted) {
    m_pendingDownstreamCircuit.forgetIf(isDeleted);
    if (m_idDownstreamCircuit.isValid() && isDeleted(m_idDownstreamCircuit)) {
        getElement_()->preTouch();
        m_idDownstreamCircuit = ElementId();
    }
    MEPFamilyConnectorCalculation::updateForDeletion_(isDeleted);
}

// ---- Ducts and pipes -----------------------------------------------------------------------------------------------

namespace {

// The settings of a connector that say what flows through it.
struct FlowParams {
    ElementId systemType, direction, configuration, flow;
};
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
template <class Self>
constexpr bool isPiping = std::is_same_v<Self, MEPFamilyConnectorCalculationPiping>;

// What a connector says of its flow by its settings. False when it is to be found elsewhere.
template <class Self>
bool readLoad(const Connector& connector, double& load, LoadConfiguration::Enum* configuration, double* flowFactor) {
    int setting = 0;
    if (!readSetting(connector.getParameterValue(kParams<Self>.configuration), "Invalid load config value", &setting))
        return false;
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
        if (!configuration || !flowFactor || !take(HYL_FLOW_FACTOR_PARAM, flowFactor))
            return false;
        *flowFactor = std::abs(*flowFactor);
    } else if (isPiping<Self> && setting == LoadConfiguration::Demand && configuration) {
        load = 0.0;
        take(HYL_PIPE_FIXTURE_UNITS_PARAM, &load);
    } else {
        return false;
    }
    if (configuration)
        *configuration = static_cast<LoadConfiguration::Enum>(setting);
    return true;
}

// What is said of a connector's system, not what was computed for it.
SystemClassification::Enum getDeterminedType(const MEPConnectorCalculation& calculation) {
    SystemClassification::Enum type{};
    bool isDetermined = false;
    const bool isKnown = calculation.getSystemTypeCalculated(type, &isDetermined, true) == Err_Success && isDetermined;
    return isKnown ? type : SystemClassification::Undefined;
}

}  // namespace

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

template <class Self>
Err MEPFamilyFlowCalculation<Self>::getSectionCalculated_(int& section, bool* determined) const {
    setTo(determined, false);
    section = self().m_pendingSection.get(self().m_nSection);
    return Err_Success;
}

template <class Self>
Err MEPFamilyFlowCalculation<Self>::getSystemCalculated_(ElementId& system, bool storedOnly, bool* determined) const {
    const Element* element = storedOnly ? nullptr : getSystem();
    setTo(determined, element);
    system = element ? element->getId() : self().m_pendingSystemId.get(self().m_idSystem);
    return Err_Success;
}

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
    if (!determined)
        if (const SystemClassification::Enum own = classify(getSystem())) {
            type = own;
            return Err_Success;
        }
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
    if (readSetting(getConnector_()->getParameterValue(kParams<Self>.direction), warning, &setting) && setting) {
        direction = static_cast<FlowDirectionType::Enum>(setting);
        return Err_Success;
    }
    // What flows in there comes out here.
    const Connector* linked = data->getLinked();
    if (linked && readSetting(linked->getParameterValue(kParams<Self>.direction), warning, &setting) && setting) {
        direction = setting == FlowDirectionType::In ? FlowDirectionType::Out : FlowDirectionType::In;
        return Err_Success;
    }
    direction = self().m_pendingDirection.get(self().m_eDirection);
    setTo(determined, direction != FlowDirectionType::Bidirectional && isFlowSetByPart(getElement_()));
    return Err_Success;
}

template <class Self>
Err MEPFamilyFlowCalculation<Self>::getLoadCalculated_(double& load, LoadConfiguration::Enum* configuration,
                                                       double* flowFactor) const {
    if (configuration)
        *configuration = LoadConfiguration::Calculated;
    if (flowFactor)
        *flowFactor = 1.0;
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    if (readLoad<Self>(*getConnector_(), load, configuration, flowFactor))
        return Err_Success;
    // Two connectors of different systems share no flow, although they are linked: a coil in a duct heats with water.
    if (const Connector* linked = data->getLinked()) {
        const SystemClassification::Enum own = getDeterminedType(*this);
        const MEPFamilyConnectorCalculation* other = own ? findOther(linked) : nullptr;
        if (own && !other)
            return Err_Failure;
        const SystemClassification::Enum theirs = own ? getDeterminedType(*other) : own;
        if ((!theirs || theirs == own) && readLoad<Self>(*linked, load, configuration, flowFactor))
            return Err_Success;
    }
    if (configuration && isFlowSetByPart(getElement_())) {
        *configuration = LoadConfiguration::Preset;
        SystemClassification::Enum type{};
        if (isPiping<Self> && getSystemTypeCalculated(type, nullptr, true) == Err_Success &&
            (type == SystemClassification::Sanitary || type == SystemClassification::Vent ||
             type == SystemClassification::DomesticWaterDhw || type == SystemClassification::DomesticWaterChw))
            *configuration = LoadConfiguration::Demand;
    }
    load = self().m_pendingFlow.get(self().m_dFlow);
    return Err_Success;
}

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

template <class Self>
void MEPFamilyFlowCalculation<Self>::updateCoefficient() {
    if (double coefficient = 0.0; getCoefficientInternal(coefficient) == Err_Success)
        setCoefficient(coefficient);
}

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
    if ((other.m_type & ConnectorType::Logical) && getSystemCalculated(system, true) == Err_Success &&
        !system.isValid())
        setSystemCalculated(other.m_elementId);
}

template <class Self>
void MEPFamilyFlowCalculation<Self>::onReferenceRemoved_(ElementId other) {
    ElementId system;
    const Element* owner = getElement_();
    const ConnectorManager* manager = owner ? owner->getConnectorManager() : nullptr;
    if (!other.isValid() || getSystemCalculated(system, true) != Err_Success || system != other || !manager ||
        manager->isOccupied(getConnector_()->connectorId(), ConnectorType::MaskPhysical))
        return;
    setSystemCalculated(ElementId());
}

template <class Self>
void MEPFamilyFlowCalculation<Self>::addDeletionParents_(kvo::Set<ElementId>* referenced) const {
    if (self().m_idSystem.isValid())
        referenced->insert(self().m_idSystem);
    MEPFamilyConnectorCalculation::addDeletionParents_(referenced);
}

template <class Self>
void MEPFamilyFlowCalculation<Self>::updateForDeletion_(const kvo::Closure1<ElementId, bool>& isDeleted) {
    self().m_pendingSystemId.forgetIf(isDeleted);
    if (self().m_idSystem.isValid() && isDeleted(self().m_idSystem)) {
        getElement_()->preTouch();
        self().m_idSystem = ElementId();
    }
    MEPFamilyConnectorCalculation::updateForDeletion_(isDeleted);
}

template class MEPFamilyFlowCalculation<MEPFamilyConnectorCalculationHvac>;
template class MEPFamilyFlowCalculation<MEPFamilyConnectorCalculationPiping>;

// ---- Ducts -------------------------------------------------------------------------------------------------------

MEPFamilyConnectorCalculationHvac::MEPFamilyConnectorCalculationHvac(double flow, double coefficient,
                                                                     const ElementId& system,
                                                                     SystemClassification::Enum systemType,
                                                                     FlowDirectionType::Enum direction, int section)
    : m_dCoefficient(coefficient),
      m_dFlow(flow),
      m_eDirection(direction),
      m_eSystemType(systemType),
      m_idSystem(system),
      m_nSection(section) {
    constexpr const char* signature =
        "__cdecl MEPFamilyConnectorCalculationHvac::MEPFamilyConnectorCalculationHvac(double,double,const class "
        "ElementId &,enum SystemClassification::Enum,enum FlowDirectionType::Enum,int)";
    checkSystemType(signature, systemType);
    checkDirection(signature, direction);
}

Err MEPFamilyConnectorCalculationHvac::getCoefficientInternal(double& coefficient) const {
    coefficient = 0.0;
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    int method = 0;
    if (data->getParam(HYL_DUCT_FITTING_LOSS_METHOD_PARAM, method) != Err_Success || method == FittingLossMethod::None)
        return Err_Success;
    if (method == FittingLossMethod::Coefficient)
        return data->getParam(HYL_LOSS_COEFFICIENT, coefficient);
    if (method != FittingLossMethod::PressureDrop)
        return Err_NotFound;
    double pressure = 0.0, drop = 0.0;
    if (const Err err = getVelocityPressure(pressure))
        return err;
    if (const Err err = data->getParam(HYL_PRESSURE_DROP, drop))
        return err;
    coefficient = std::abs(pressure) > kVecTolerance ? drop / pressure : 0.0;
    return Err_Success;
}

Err MEPFamilyConnectorCalculationHvac::getVelocityPressure_(double& pressure) const {
    const auto* data = findConnectorModifier<MEPConnectorDataModifier>(getConnector_());
    if (!data)
        return A_WARNED(Err_Failure, "Unable to get the connector modifier.");
    double sizes[2], lining = 0.0, flow = 0.0;
    if (const Err err = data->getSize(sizes[0], sizes[1]))
        return err;
    if (data->profileType() == ConnectorProfileType::Round)
        sizes[0] *= 2;
    const Element* owner = getElement_();
    if (!owner)
        return A_WARNED(Err_Failure, "Unable to get the element.");
    const DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
    systems.getLiningThickness(owner, OST_DuctLinings, &lining);
    if (const Err err = getLoadCalculated(flow))
        return err;
    return systems.computeDuctVelocityPressure(owner->getDocument(), data->profileType(), sizes[0] - 2 * lining,
                                               sizes[1] - 2 * lining, flow, &pressure);
}

void MEPFamilyConnectorCalculationHvac::updateCalculatedParamsImpl_() {
    if (!getElement_())
        return;
    commitSystem();
    if (commit(m_pendingFlow, &m_dFlow, Quantity::Flow)) {
        MEPFamilyConnectorDataModifier* data = getData();
        if (!data)
            return;
        if (m_idSystem.isValid())
            data->setParamDelayed(HYL_DUCT_FLOW_PARAM, m_dFlow);
    }
    commit(m_pendingSection, &m_nSection, Quantity::Section);
}

// ---- Pipes -------------------------------------------------------------------------------------------------------

MEPFamilyConnectorCalculationPiping::MEPFamilyConnectorCalculationPiping(double flow, double demand, double coefficient,
                                                                         const ElementId& system,
                                                                         SystemClassification::Enum systemType,
                                                                         FlowDirectionType::Enum direction, int section)
    : m_dCoefficient(coefficient),
      m_dDemand(demand),
      m_dFlow(flow),
      m_eDirection(direction),
      m_eSystemType(systemType),
      m_idSystem(system),
      m_nSection(section) {
    constexpr const char* signature =
        "__cdecl MEPFamilyConnectorCalculationPiping::MEPFamilyConnectorCalculationPiping(double,double,double,const "
        "class ElementId &,enum SystemClassification::Enum,enum FlowDirectionType::Enum,int)";
    checkSystemType(signature, systemType);
    checkDirection(signature, direction);
}

Err MEPFamilyConnectorCalculationPiping::setDemandCalculated(const double& demand) {
    return setPending(m_pendingDemand, demand, m_dDemand);
}

Err MEPFamilyConnectorCalculationPiping::getDemandCalculated_(double& demand, bool* determined) const {
    setTo(determined, false);
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    const Connector* linked = data->getLinked();
    for (const Connector* connector : {const_cast<const Connector*>(getConnector_()), linked}) {
        int setting = 0;
        if (!connector ||
            !readSetting(connector->getParameterValue(HYL_PIPE_FLOW_CONFIGURATION_PARAM), "Invalid load config value",
                         &setting) ||
            setting != LoadConfiguration::Demand)
            continue;
        const Owner<ParameterValue> units = connector->getParameterValue(HYL_PIPE_FIXTURE_UNITS_PARAM);
        if (units && units->isDouble()) {
            demand = units->asDouble();
            setTo(determined, true);
            return Err_Success;
        }
    }
    demand = m_pendingDemand.get(m_dDemand);
    return Err_Success;
}

Err MEPFamilyConnectorCalculationPiping::getCoefficientInternal(double& coefficient) const {
    coefficient = 0.0;
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    int method = 0;
    if (data->getParam(HYL_PIPE_FITTING_LOSS_METHOD_PARAM, method) != Err_Success)
        return Err_NotFound;
    double value = 0.0;
    switch (method) {
        case FittingLossMethod::None:
            return Err_Success;
        case FittingLossMethod::Table:
            A_WARN("kTable option should be removed from ConnectorElem's loss method");
            return Err_NotFound;
        case FittingLossMethod::KFactor:
            return data->getParam(HYL_PIPE_FITTING_LOSS_KFACTOR_PARAM, coefficient) ? Err_NotFound : Err_Success;
        case FittingLossMethod::PressureDrop:
            if (data->getParam(HYL_PIPE_PRESSUREDROP_PARAM, value))
                return Err_NotFound;
            if (std::abs(getVelocityPressureImpl()) > kVecTolerance)
                coefficient = value / getVelocityPressureImpl();
            return Err_Success;
        case FittingLossMethod::Forbidden:
            return Err_Forbidden;
        default:
            return Err_NotFound;
    }
}

Err MEPFamilyConnectorCalculationPiping::getVelocityPressure_(double& pressure) const {
    pressure = getVelocityPressureImpl();
    return Err_Success;
}

Err MEPFamilyConnectorCalculationPiping::getActualFlow_(double& flow) const {
    flow = m_dActualFlow;
    return Err_Success;
}

// Not all taps are open at once: fixture units add up to less than the flow of each.
double MEPFamilyConnectorCalculationPiping::computeActualFlow() const {
    if (m_eSystemType != SystemClassification::DomesticWaterDhw &&
        m_eSystemType != SystemClassification::DomesticWaterChw)
        return m_dFlow;
    int setting = LoadConfiguration::Calculated;
    readSetting(getConnector_()->getParameterValue(HYL_PIPE_FLOW_CONFIGURATION_PARAM), "Invalid load config value",
                &setting);
    const auto compute = [this](double flow, double units) {
        return DLLAccess_Ductory::getInstance().computePipeActualFlow(getElement_()->getDocument(), m_idSystem, flow,
                                                                      units);
    };
    switch (setting) {
        case LoadConfiguration::Calculated:
            return compute(m_dFlow, m_dDemand);
        case LoadConfiguration::Demand:
            return compute(0.0, m_dDemand);
        case LoadConfiguration::Preset:
            return compute(m_dFlow, 0.0);
        default:
            return m_dFlow;
    }
}

void MEPFamilyConnectorCalculationPiping::updateCalculatedParamsImpl_() {
    MEPFamilyConnectorDataModifier* data = getData();
    Element* owner = getElement_();
    if (!data || !owner)
        return;
    commitSystem();
    const bool hasNewDemand = commit(m_pendingDemand, &m_dDemand, Quantity::Demand);
    if (hasNewDemand && m_idSystem.isValid())
        data->setParamDelayed(HYL_PIPE_FIXTURE_UNITS_PARAM, m_dDemand);
    const bool hasNewFlow = commit(m_pendingFlow, &m_dFlow, Quantity::Flow);
    const auto store = [owner](double* member, double value) {
        if (almostEqual(*member, value))
            return;
        owner->preTouch();
        *member = value;
    };
    store(&m_dActualFlow, computeActualFlow());
    if (hasNewFlow || hasNewDemand)
        if (const auto* system = owner->getDocument()->getElementAs<HylSystem>(m_idSystem);
            system && !system->isAsyncSolved())
            data->setParamDelayed(HYL_PIPE_FLOW_PARAM, m_dActualFlow);
    commit(m_pendingSection, &m_nSection, Quantity::Section);

    ElementId system;
    double flow = 0.0, pressure = getVelocityPressureImpl();
    if (getActualFlow(flow) != Err_Success || getSystemCalculated(system, false) != Err_Success || !system.isValid())
        return;
    DLLAccess_Ductory::getInstance().computePipeVelocityPressure(
        owner->getDocument(), flow, system, getConnector_()->connectorId(), data->diameter(), &pressure);
    if (!almostEqual(pressure, getVelocityPressureImpl())) {
        owner->preTouch();
        setVelocityPressureImpl(pressure);
        updateCoefficient();
    }
}
