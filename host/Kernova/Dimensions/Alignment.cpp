/*
 * Registers the kind below Element; it adds no behaviour here.
 */
#include "Kernova/Dimensions/Alignment.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(Alignment, Element, A_KIND_ONLY)
