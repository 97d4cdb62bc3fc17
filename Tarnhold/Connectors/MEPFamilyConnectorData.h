// Connector values of each domain, including those derived from others, such as radius from diameter, or phases from
// loads.
#pragma once

#include "Connectors/MEPFamilyConnectorDataModifier.h"

// Common to ducts, pipes and trays, which use one table of values per domain.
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
    // The rotation of an air terminal on its duct.
    double getAngleForAirTernimal() const { return m_angleForAirTernimal; }
    void setAngleForAirTernimal(double angle) { m_angleForAirTernimal = angle; }

private:
    double m_angleForAirTernimal = 0.0;  // stored under this misspelt name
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
    // Values that the component may override come from its circuit.
    Owner<ParameterValue> getNonFixedParamValueFromSystem(const ElementId& param) const;
    Owner<ParameterValue> computeLoad(const ElementId& param) const;  // null if the load isn't derived from others
    double readDouble(const ElementId& param) const;
};

// Only found in older documents.
class MEPFamilySurfaceConnectorDataModifier : public MEPFamilyConnectorDataModifier {
    A_CLASS(MEPFamilySurfaceConnectorDataModifier)
public:
    MEPFamilySurfaceConnectorDataModifier() = default;

protected:
    ConnectorDomainType::Enum getDomainType_() const override { return ConnectorDomainType::CableTrayConduit; }
};
