/*
 * Registers the class under Element; it adds no fields of its own.
 */
#include "Kernova/FamilyContent/DisplacementElement.h"

#include "Ostrel/ADDTable.h"

A_CLASS_DEF(DisplacementElement, Element, A_KIND_ONLY)
