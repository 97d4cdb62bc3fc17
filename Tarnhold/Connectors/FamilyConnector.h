// The connectors of components as older documents store them: with one record of their domain in place of modifiers.
#pragma once

#include "Connectors/ConnectorDomain.h"
#include "TovelDB/Connectors/Connector.h"

class FamilyConnector : public Connector {
    A_CLASS(FamilyConnector)
public:
    FamilyConnector() : Connector(nullptr, ConnectorType::End) {}
    const ConnectorDomain* getDomain() const { return m_pDomain.get(); }
    void setDomain(ConnectorDomain* domain);  // takes it over
    Owner<Connector> upgradeConnectorWithModifier() override;

protected:
    virtual Owner<ConnectorModifier> createPositionModifier() const;

private:
    Owner<ConnectorModifier> createCalculationModifier() const;
    ConnectorDomainHvac* getHvacDomain();  // those without a record are all of ducts; null for others

    Owner<ConnectorDomain> m_pDomain;
};

class FamilySurfaceConnector : public FamilyConnector {
    A_CLASS(FamilySurfaceConnector)
protected:
    FamilySurfaceConnector() = default;
    Owner<ConnectorModifier> createPositionModifier() const override;

private:
    double m_dXOffset = 0.0;  // from the surface connector that it sits on, along its axes
    double m_dYOffset = 0.0;
};
