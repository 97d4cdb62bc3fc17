// Calculates the fixture units, the losses and the actual flow at a pipe connector.
#define A_SOURCE "Connectors\\MEPFamilyConnectorCalculation"
#include "Connectors/ConnectorCalculationParts.h"
#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/HylSystem.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/ParamValueEnumerations.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"

#include <cmath>

// Calculates the values that only pipes have, and brings the stored state up to date at the end of
// the regeneration. The order of the update is essential: the committed type, system, demand and
// flow give the actual flow, this gives the velocity pressure, and the pressure gives the
// coefficient if the user has set a pressure drop. In between, the getters return the actual flow
// and velocity pressure of the last update, since these two have no pending values.
A_CLASS_DEF(MEPFamilyConnectorCalculationPiping, MEPFamilyConnectorCalculation, A_CREATE)
A_FIELDS(MEPFamilyConnectorCalculationPiping, 1, A_F(m_dActualFlow), A_F(m_dCoefficient), A_F(m_dDemand), A_F(m_dFlow),
         A_F(m_eDirection), A_F(m_eSystemType), A_F(m_idSystem), A_F(m_nSection))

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

// The fixture units set on this connector come first, then those of the linked one, then the
// pending or stored demand. Only a setting counts as determined.
Err MEPFamilyConnectorCalculationPiping::getDemandCalculated_(double& demand, bool* determined) const {
    setTo(determined, false);
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    const Connector* linked = data->getLinked();
    for (const Connector* connector : {const_cast<const Connector*>(getConnector_()), linked}) {
        int setting = 0;
        // Fixture units are ignored unless the same connector is configured for Demand, because
        // the parameter can also hold a computed value written by the update.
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

// Returns 0 for None, the user's factor for KFactor and a quotient for PressureDrop. With any
// error, updateCoefficient() keeps the previous coefficient.
Err MEPFamilyConnectorCalculationPiping::getCoefficientInternal(double& coefficient) const {
    coefficient = 0.0;
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    int method = 0;
    // Unlike for ducts, a method that can't be read is an error and not the same as None.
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
            // A nonzero result is an error. Its kind is lost, callers see Err_NotFound.
            return data->getParam(HYL_PIPE_FITTING_LOSS_KFACTOR_PARAM, coefficient) ? Err_NotFound : Err_Success;
        case FittingLossMethod::PressureDrop:
            if (data->getParam(HYL_PIPE_PRESSUREDROP_PARAM, value))
                return Err_NotFound;
            // Uses the pressure of the last update: a drop of 50 at a pressure of 20 gives 2.5.
            // Close to 0 the division is skipped and the coefficient stays 0, which still counts
            // as success.
            if (std::abs(getVelocityPressureImpl()) > kVecTolerance)
                coefficient = value / getVelocityPressureImpl();
            return Err_Success;
        case FittingLossMethod::Forbidden:
            return Err_Forbidden;
        default:
            return Err_NotFound;
    }
}

// Returns the value kept by the last update and calculates nothing, so a flow that is still
// pending has no effect on it.
Err MEPFamilyConnectorCalculationPiping::getVelocityPressure_(double& pressure) const {
    pressure = getVelocityPressureImpl();
    return Err_Success;
}

Err MEPFamilyConnectorCalculationPiping::getActualFlow_(double& flow) const {
    flow = m_dActualFlow;
    return Err_Success;
}

// Not all taps are open at once, so the flow for a sum of fixture units is less than the sum of the flows.
double MEPFamilyConnectorCalculationPiping::computeActualFlow() const {
    // The conversion applies to domestic hot and cold water. In other systems the actual flow is
    // the stored flow.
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
        // The configuration decides which share counts. With a flow of 2 and a demand of 10,
        // Calculated passes (2, 10), Demand passes (0, 10) and Preset passes (2, 0).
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

// Each step uses the members stored by the steps before it, so they can't be reordered freely.
void MEPFamilyConnectorCalculationPiping::updateCalculatedParamsImpl_() {
    MEPFamilyConnectorDataModifier* data = getData();
    Element* owner = getElement_();
    if (!data || !owner)
        return;
    commitSystem();
    // The result is kept because it is needed twice: for the fixture units now, and for the flow
    // parameter further down.
    const bool hasNewDemand = commit(m_pendingDemand, &m_dDemand, Quantity::Demand);
    if (hasNewDemand && m_idSystem.isValid())
        data->setParamDelayed(HYL_PIPE_FIXTURE_UNITS_PARAM, m_dDemand);
    const bool hasNewFlow = commit(m_pendingFlow, &m_dFlow, Quantity::Flow);
    const auto store = [owner](double* member, double value) {
        // Without this test the element would be marked as modified in every regeneration, even if
        // nothing changed.
        if (almostEqual(*member, value))
            return;
        owner->preTouch();
        *member = value;
    };
    // Must follow the commits above, since computeActualFlow() reads the stored type, system,
    // demand and flow.
    store(&m_dActualFlow, computeActualFlow());
    // A new demand alone can change the actual flow, so either change is enough. The parameter
    // shows the actual flow, not m_dFlow, and it is not written here for a system that is solved
    // asynchronously.
    if (hasNewFlow || hasNewDemand)
        if (const auto* system = owner->getDocument()->getElementAs<HylSystem>(m_idSystem);
            system && !system->isAsyncSolved())
            data->setParamDelayed(HYL_PIPE_FLOW_PARAM, m_dActualFlow);
    commit(m_pendingSection, &m_nSection, Quantity::Section);

    ElementId system;
    double flow = 0.0, pressure = getVelocityPressureImpl();
    // Without a system there is nothing to calculate the pressure with. The previous pressure and
    // coefficient stay.
    if (getActualFlow(flow) != Err_Success || getSystemCalculated(system, false) != Err_Success || !system.isValid())
        return;
    // `pressure` starts with the current value, so if the call doesn't change it, nothing is
    // updated below.
    DLLAccess_Ductory::getInstance().computePipeVelocityPressure(
        owner->getDocument(), flow, system, getConnector_()->connectorId(), data->diameter(), &pressure);
    // The new pressure must be set before the coefficient is updated, which divides by it. With a
    // drop of 50, a rise from 20 to 25 lowers the coefficient from 2.5 to 2.0.
    if (!almostEqual(pressure, getVelocityPressureImpl())) {
        owner->preTouch();
        setVelocityPressureImpl(pressure);
        updateCoefficient();
    }
}
