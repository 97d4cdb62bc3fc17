/*
 * Registers InteriorElevArrow by kind only, with no fields to store.
 */
#include "Kernova/Views/InteriorElevArrow.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(InteriorElevArrow, Element, A_KIND_ONLY)
