/*
 * Defines the run-time class for the type declared in the header, derived from ImportSymbol.
 */
#include "Kernova/Instances/MasterImportSymbol.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(MasterImportSymbol, ImportSymbol, A_KIND_ONLY)
