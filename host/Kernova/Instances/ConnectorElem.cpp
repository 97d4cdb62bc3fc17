/*
 * Defines the runtime class of ConnectorElem under Element, without a field table.
 */
#include "Kernova/Instances/ConnectorElem.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(ConnectorElem, Element, A_KIND_ONLY)
