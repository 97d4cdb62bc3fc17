/*
 * Supplies the name table for the enumerator of FamilySurfaceConnectorIndex.
 */
#include "Connectors/FamilyConnectorEnumerations.h"

#include "Ostrel/EnumNames.h"

A_ENUM_NAMES(FamilySurfaceConnectorIndex, SurfaceConnectorBase)
