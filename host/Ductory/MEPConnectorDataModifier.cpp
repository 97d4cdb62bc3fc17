#include "Ductory/MEPConnectorDataModifier.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(MEPConnectorDataModifier, ConnectorModifier, A_ABSTRACT)
A_FIELDS(MEPConnectorDataModifier, 1)
