/*
 * Registers ReferenceViewer by kind only, with no fields to store.
 */
#include "Kernova/Views/ReferenceViewer.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(ReferenceViewer, Element, A_KIND_ONLY)
