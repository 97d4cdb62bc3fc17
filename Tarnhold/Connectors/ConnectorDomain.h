// Connector data as stored in older documents, one class per domain. Only read, never created.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "TovelDB/Connectors/ConnectorEnumerations.h"

class Connector;

// The common part: the connector that the record belongs to and the domain. Derived classes add
// public values without logic, which are registered by name in the source file.
class ConnectorDomain : public AObject {
    A_CLASS(ConnectorDomain)
public:
    // Leaves the connector null until it is read from the document.
    ConnectorDomain() = default;
    explicit ConnectorDomain(Connector* connector);
    // Two versions, so that a constant record gives out only a constant connector. The pointer
    // member alone wouldn't ensure this.
    virtual const Connector* connector() const { return m_pConn; }
    virtual Connector* connector() { return m_pConn; }
    // Each derived class returns its own domain, so callers can choose the right cast by it.
    virtual ConnectorDomainType::Enum type() const { return ConnectorDomainType::Undefined; }

private:
    Connector* m_pConn = nullptr;  // the owner of this record
};

// The values are those of a new record: no flow, no system type and both directions.
class ConnectorDomainHvac : public ConnectorDomain {
    A_CLASS(ConnectorDomainHvac)
public:
    using ConnectorDomain::ConnectorDomain;
    ConnectorDomainType::Enum type() const override { return ConnectorDomainType::Hvac; }

    double m_dFlow = 0.0;
    double m_dLossCoefficient = 0.0;
    ElementId m_idSystem;
    SystemClassification::Enum m_systemType = SystemClassification::Undefined;
    FlowDirectionType::Enum m_eDirection = FlowDirectionType::Bidirectional;
    int m_nSection = 0;
};

// Has no flow, direction or system type, only the circuit.
class ConnectorDomainElectrical : public ConnectorDomain {
    A_CLASS(ConnectorDomainElectrical)
public:
    using ConnectorDomain::ConnectorDomain;
    ConnectorDomainType::Enum type() const override { return ConnectorDomainType::Electrical; }

    ElementId m_idDownstreamCircuit;
};

// Like the duct record, but with a demand beside the flow. Note that the system type member is
// spelled differently here.
class ConnectorDomainPiping : public ConnectorDomain {
    A_CLASS(ConnectorDomainPiping)
public:
    using ConnectorDomain::ConnectorDomain;
    ConnectorDomainType::Enum type() const override { return ConnectorDomainType::Piping; }

    double m_dFlow = 0.0;
    double m_dDemand = 0.0;
    double m_dCoefficient = 0.0;
    ElementId m_idSystem;
    SystemClassification::Enum m_eSystemType = SystemClassification::Undefined;
    FlowDirectionType::Enum m_eDirection = FlowDirectionType::Bidirectional;
    int m_nSection = 0;
};

// Has no flow or direction, so the system type is all there is to store.
class ConnectorDomainCableTrayConduit : public ConnectorDomain {
    A_CLASS(ConnectorDomainCableTrayConduit)
public:
    using ConnectorDomain::ConnectorDomain;
    ConnectorDomainType::Enum type() const override { return ConnectorDomainType::CableTrayConduit; }

    SystemClassification::Enum m_systemType = SystemClassification::Undefined;
};
