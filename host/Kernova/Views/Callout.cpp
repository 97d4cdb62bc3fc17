/*
 * Registers Callout by kind only, with no fields to store.
 */
#include "Kernova/Views/Callout.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(Callout, Element, A_KIND_ONLY)
