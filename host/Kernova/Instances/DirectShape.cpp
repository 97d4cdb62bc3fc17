/*
 * Defines the runtime class of DirectShape under Element, without a field table.
 */
#include "Kernova/Instances/DirectShape.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(DirectShape, Element, A_KIND_ONLY)
