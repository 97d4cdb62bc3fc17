// The connectors of a placed instance, made from the connectors of its type.
#pragma once

#include "TovelDB/Helpers/ConnectorManager.h"

class FamilyInstanceConnectorManager : public ConnectorManager {
    A_CLASS(FamilyInstanceConnectorManager)
public:
    explicit FamilyInstanceConnectorManager(Element* owner) : ConnectorManager(owner) {}
    ~FamilyInstanceConnectorManager() override;

private:
    FamilyInstanceConnectorManager() = default;
};
