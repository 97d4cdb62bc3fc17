/*
 * Defines the runtime class of ImportSymbol under ElementType, without a field table.
 */
#include "Kernova/Instances/ImportSymbol.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(ImportSymbol, ElementType, A_KIND_ONLY)
