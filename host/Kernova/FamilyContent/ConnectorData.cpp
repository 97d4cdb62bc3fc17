/*
 * Registers the connector's index and transform as the record's fields.
 */
#include "Kernova/FamilyContent/ConnectorData.h"

#include "Ostrel/ADDTable.h"

A_RECORD_DEF(ConnectorData)
A_FIELDS(ConnectorData, 1, A_F(m_connectorIdx), A_F(m_trf))
