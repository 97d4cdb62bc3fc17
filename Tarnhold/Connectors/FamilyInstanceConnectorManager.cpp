#include "Connectors/FamilyInstanceConnectorManager.h"

#include "Ostrel/ADDTable.h"
#include "Pictal/GGroup.h"

A_CLASS_DEF(FamilyInstanceConnectorManager, ConnectorManager, A_CREATE)
A_FIELDS(FamilyInstanceConnectorManager, 0)

FamilyInstanceConnectorManager::~FamilyInstanceConnectorManager() = default;

Owner<GGroup> FamilyInstanceConnectorManager::generateGGroupConnectorPoints() const { return nullptr; }
