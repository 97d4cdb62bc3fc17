/*
 * Defines the runtime class of DecalElement under Element, without a field table.
 */
#include "Kernova/Instances/DecalElement.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(DecalElement, Element, A_KIND_ONLY)
