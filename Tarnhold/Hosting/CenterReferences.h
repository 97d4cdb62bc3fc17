// References to the middle of an instance by axis (0: from left to right, 1: from front to back, 2: in height). Some
// members are held by their top instead.
#pragma once

#include "Ostrel/Err.h"

class Element;
class FamilyInstance;
class GeomRef;

Err getCenterReference(const Element* element, int axis, GeomRef* ref);  // 1 for what is no instance
Err getCenterReference(const FamilyInstance* instance, int axis, GeomRef* ref);
Err getCenterOrTopReference(const FamilyInstance* instance, int axis, GeomRef* ref);
bool isCenterOrTopReference(const FamilyInstance* instance, const GeomRef& ref);
