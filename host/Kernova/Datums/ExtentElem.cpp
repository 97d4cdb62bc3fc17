/*
 * Registers ExtentElem under Element by kind only, listing no fields.
 */
#include "Kernova/Datums/ExtentElem.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(ExtentElem, Element, A_KIND_ONLY)
