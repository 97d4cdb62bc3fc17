/*
 * Registers Viewer3d by kind only, with no fields to store.
 */
#include "Kernova/Views/Viewer3d.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(Viewer3d, Element, A_KIND_ONLY)
