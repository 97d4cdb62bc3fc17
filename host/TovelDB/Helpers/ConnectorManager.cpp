/*
 * Defines the class data and destructor of the abstract connector cell.
 */
#include "TovelDB/Helpers/ConnectorManager.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(ConnectorManager, CellInterface, A_ABSTRACT)
A_FIELDS(ConnectorManager, 1)

ConnectorManager::~ConnectorManager() = default;
