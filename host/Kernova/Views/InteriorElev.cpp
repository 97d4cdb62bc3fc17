/*
 * Registers InteriorElev by kind only, with no fields to store.
 */
#include "Kernova/Views/InteriorElev.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(InteriorElev, Element, A_KIND_ONLY)
