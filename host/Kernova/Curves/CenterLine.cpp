/*
 * Defines the runtime class of CenterLine, derived from Element.
 */
#include "Kernova/Curves/CenterLine.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(CenterLine, Element, A_KIND_ONLY)
