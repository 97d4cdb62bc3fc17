// Registers the record classes of the header with the members that are stored for each. The
// pointer to the connector is registered once, at the base class, and the derived classes list
// only what they add, so a new stored member must be entered here too.
#define A_SOURCE "Connectors\\ConnectorDomain"
#include "Connectors/ConnectorDomain.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Connectors/Connector.h"

A_CLASS_DEF(ConnectorDomain, AObject, A_CREATE)
A_FIELDS(ConnectorDomain, 1, A_F(m_pConn))
A_CLASS_DEF(ConnectorDomainCableTrayConduit, ConnectorDomain, A_CREATE)
A_FIELDS(ConnectorDomainCableTrayConduit, 1, A_F(m_systemType))
A_CLASS_DEF(ConnectorDomainElectrical, ConnectorDomain, A_CREATE)
A_FIELDS(ConnectorDomainElectrical, 3, A_F(m_idDownstreamCircuit))
A_CLASS_DEF(ConnectorDomainHvac, ConnectorDomain, A_CREATE)
A_FIELDS(ConnectorDomainHvac, 6, A_F(m_dFlow), A_F(m_dLossCoefficient), A_F(m_idSystem), A_F(m_systemType),
         A_F(m_eDirection), A_F(m_nSection))
A_CLASS_DEF(ConnectorDomainPiping, ConnectorDomain, A_CREATE)
A_FIELDS(ConnectorDomainPiping, 12, A_F(m_dFlow), A_F(m_dDemand), A_F(m_dCoefficient), A_F(m_idSystem),
         A_F(m_eSystemType), A_F(m_eDirection), A_F(m_nSection))

ConnectorDomain::ConnectorDomain(Connector* connector) : m_pConn(connector) {
    // Null is only reported. The record is still made, and connector() then returns null.
    if (!connector)
        A_WARN("NULL Connector pointer.");
}
