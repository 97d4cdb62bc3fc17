/*
 * Registers the class by its kind alone, without any fields.
 */
#include "Kernova/Forms/FaceSplitter.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(FaceSplitter, Element, A_KIND_ONLY)
