// Connectors of components as stored in older documents, with a single domain record instead of modifiers.
#pragma once

#include "Connectors/ConnectorDomain.h"
#include "TovelDB/Connectors/Connector.h"

class FamilyConnector : public Connector {
    A_CLASS(FamilyConnector)
public:
    FamilyConnector() : Connector(nullptr, ConnectorType::End) {}
    const ConnectorDomain* getDomain() const { return m_pDomain.get(); }
    void setDomain(ConnectorDomain* domain);  // takes ownership
    Owner<Connector> upgradeConnectorWithModifier() override;

protected:
    virtual Owner<ConnectorModifier> createPositionModifier() const;

private:
    Owner<ConnectorModifier> createCalculationModifier() const;
    ConnectorDomainHvac* getHvacDomain();  // connectors without a record are duct connectors; null for other domains

    Owner<ConnectorDomain> m_pDomain;
};

class FamilySurfaceConnector : public FamilyConnector {
    A_CLASS(FamilySurfaceConnector)
protected:
    FamilySurfaceConnector() = default;
    Owner<ConnectorModifier> createPositionModifier() const override;

private:
    double m_dXOffset = 0.0;  // offset from its surface connector, along the axes of that one
    double m_dYOffset = 0.0;
};
