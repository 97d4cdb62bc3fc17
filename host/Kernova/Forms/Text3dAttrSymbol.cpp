/*
 * Registers the class by its kind alone, below ElementType.
 */
#include "Kernova/Forms/Text3dAttrSymbol.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(Text3dAttrSymbol, ElementType, A_KIND_ONLY)
