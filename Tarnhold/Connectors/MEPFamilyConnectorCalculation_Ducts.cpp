// Calculates the losses and the velocity pressure at a duct connector.
#define A_SOURCE "Connectors\\MEPFamilyConnectorCalculation"
#include "Connectors/ConnectorCalculationParts.h"
#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/ParamValueEnumerations.h"
#include "TovelDB/Document/BuiltInIds.h"

#include <cmath>

// Turns the loss method chosen for a duct fitting into a coefficient and calculates the velocity
// pressure from the free cross section and the flow. The two are linked: a given pressure drop is
// divided by the velocity pressure, which in turn asks for the current load, including settings
// and pending values. At the end of the regeneration the update commits the system first, then the
// flow, then the section, since writing the flow parameter depends on the new system.
A_CLASS_DEF(MEPFamilyConnectorCalculationHvac, MEPFamilyConnectorCalculation, A_CREATE)
A_FIELDS(MEPFamilyConnectorCalculationHvac, 1, A_F(m_dCoefficient), A_F(m_dFlow), A_F(m_eDirection), A_F(m_eSystemType),
         A_F(m_idSystem), A_F(m_nSection))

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

// The coefficient is 0 without a loss method, the user's own value for Coefficient, or the drop
// divided by the velocity pressure. A drop of 30 at a pressure of 12 gives 2.5.
Err MEPFamilyConnectorCalculationHvac::getCoefficientInternal(double& coefficient) const {
    coefficient = 0.0;
    const MEPFamilyConnectorDataModifier* data = getData();
    if (!data)
        return Err_Failure;
    int method = 0;
    // A method that can't be read counts as None and succeeds with 0. Pipes return an error in
    // this case.
    if (data->getParam(HYL_DUCT_FITTING_LOSS_METHOD_PARAM, method) != Err_Success || method == FittingLossMethod::None)
        return Err_Success;
    if (method == FittingLossMethod::Coefficient)
        return data->getParam(HYL_LOSS_COEFFICIENT, coefficient);
    // With an error, updateCoefficient() leaves the stored coefficient alone.
    if (method != FittingLossMethod::PressureDrop)
        return Err_NotFound;
    double pressure = 0.0, drop = 0.0;
    if (const Err err = getVelocityPressure(pressure))
        return err;
    if (const Err err = data->getParam(HYL_PRESSURE_DROP, drop))
        return err;
    // Without flow the pressure is close to 0, and dividing by it would give a huge or infinite
    // coefficient.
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
    // The size of a round profile is its radius, but the lining is subtracted on both sides and
    // needs the diameter. A radius of 0.5 with a lining of 0.1 gives 1.0 - 0.2 = 0.8.
    if (data->profileType() == ConnectorProfileType::Round)
        sizes[0] *= 2;
    const Element* owner = getElement_();
    if (!owner)
        return A_WARNED(Err_Failure, "Unable to get the element.");
    const DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
    // The lining starts at 0, so a duct for which nothing is filled in is calculated with its full
    // size.
    systems.getLiningThickness(owner, OST_DuctLinings, &lining);
    if (const Err err = getLoadCalculated(flow))
        return err;
    return systems.computeDuctVelocityPressure(owner->getDocument(), data->profileType(), sizes[0] - 2 * lining,
                                               sizes[1] - 2 * lining, flow, &pressure);
}

void MEPFamilyConnectorCalculationHvac::updateCalculatedParamsImpl_() {
    if (!getElement_())
        return;
    // Must come before the flow, because the test of m_idSystem below has to see the new system.
    commitSystem();
    if (commit(m_pendingFlow, &m_dFlow, Quantity::Flow)) {
        MEPFamilyConnectorDataModifier* data = getData();
        if (!data)
            return;
        // Without a system the calculated flow is kept in the member but not shown in the
        // parameter.
        if (m_idSystem.isValid())
            data->setParamDelayed(HYL_DUCT_FLOW_PARAM, m_dFlow);
    }
    commit(m_pendingSection, &m_nSection, Quantity::Section);
}
