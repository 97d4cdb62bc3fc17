/*
 * Registers the grid's class with the runtime type system by kind only.
 */
#include "Kernova/Datums/SketchGrid.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(SketchGrid, Element, A_KIND_ONLY)
