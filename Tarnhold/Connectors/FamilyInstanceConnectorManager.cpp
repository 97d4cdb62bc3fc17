#include "Connectors/FamilyInstanceConnectorManager.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(FamilyInstanceConnectorManager, ConnectorManager, A_CREATE)
A_FIELDS(FamilyInstanceConnectorManager, 0)

FamilyInstanceConnectorManager::~FamilyInstanceConnectorManager() = default;
