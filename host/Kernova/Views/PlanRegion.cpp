/*
 * Registers PlanRegion by kind only, with no fields to store.
 */
#include "Kernova/Views/PlanRegion.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(PlanRegion, Element, A_KIND_ONLY)
