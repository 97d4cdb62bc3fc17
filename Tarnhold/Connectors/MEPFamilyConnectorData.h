// The values that connectors of each domain have, and how some follow from others: radius and diameter, loads and
// phases.
#pragma once

#include "Connectors/MEPFamilyConnectorDataModifier.h"

// What ducts, pipes and trays have in common: rows of values, one table for each domain.
template <ConnectorDomainType::Enum kDomain>
class MEPFamilyConnectorRows : public MEPFamilyConnectorDataModifier {
protected:
    Owner<ParameterValue> getParameterValue_(const ElementId& param) const override;
    Err setParameterValue_(const ElementId& param, const ParameterValue* value) override;
    void getAllParams_(Arr<ElementId>& ids, OwnerArr<ParameterValue>& values) const override;
    ConnectorDomainType::Enum getDomainType_() const override { return kDomain; }
};

class MEPFamilyConnectorDataHvac : public MEPFamilyConnectorRows<ConnectorDomainType::Hvac> {
    A_CLASS(MEPFamilyConnectorDataHvac)
public:
    MEPFamilyConnectorDataHvac() = default;
    // By which an air terminal is turned on its duct.
    double getAngleForAirTernimal() const { return m_angleForAirTernimal; }
    void setAngleForAirTernimal(double angle) { m_angleForAirTernimal = angle; }

private:
    double m_angleForAirTernimal = 0.0;  // stored under this name
};

class MEPFamilyConnectorDataPiping : public MEPFamilyConnectorRows<ConnectorDomainType::Piping> {
    A_CLASS(MEPFamilyConnectorDataPiping)
public:
    MEPFamilyConnectorDataPiping() = default;

protected:
    bool supportsDelayedWriteParams_() const override { return true; }
    void getSupportedDelayedWriteParams_(kvo::Set<ElementId>* params) const override;
};

class MEPFamilyConnectorDataCtc : public MEPFamilyConnectorRows<ConnectorDomainType::CableTrayConduit> {
    A_CLASS(MEPFamilyConnectorDataCtc)
public:
    MEPFamilyConnectorDataCtc() = default;
};

class MEPFamilyConnectorDataElectrical : public MEPFamilyConnectorDataModifier {
    A_CLASS(MEPFamilyConnectorDataElectrical)
public:
    MEPFamilyConnectorDataElectrical() = default;

protected:
    Owner<ParameterValue> getParameterValue_(const ElementId& param) const override;
    Err setParameterValue_(const ElementId& param, const ParameterValue* value) override;
    void getAllParams_(Arr<ElementId>& ids, OwnerArr<ParameterValue>& values) const override;
    ConnectorDomainType::Enum getDomainType_() const override { return ConnectorDomainType::Electrical; }

private:
    // What the component may have for itself follows the circuit that it belongs to.
    Owner<ParameterValue> getNonFixedParamValueFromSystem(const ElementId& param) const;
    Owner<ParameterValue> computeLoad(const ElementId& param) const;  // null when the load is not computed from others
    double readDouble(const ElementId& param) const;
};

// Only older documents hold it.
class MEPFamilySurfaceConnectorDataModifier : public MEPFamilyConnectorDataModifier {
    A_CLASS(MEPFamilySurfaceConnectorDataModifier)
public:
    MEPFamilySurfaceConnectorDataModifier() = default;

protected:
    ConnectorDomainType::Enum getDomainType_() const override { return ConnectorDomainType::CableTrayConduit; }
};
