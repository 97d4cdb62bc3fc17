/*
 * Registers the class with the runtime type system by kind only.
 */
#include "Kernova/Datums/ProfileRefPlane.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(ProfileRefPlane, Element, A_KIND_ONLY)
