// The floor, or the site, on which furniture stands freely.
#pragma once

#include "Ostrel/ElementId.h"

class FamilyInstance;
class RefIterTest;
class XYZ;

// The former one, if it is there as well, or else that of its kind which is nearest to the point, no storey away; -1
// without one.
ElementId findGroundAt(const FamilyInstance& instance, const XYZ& point, ElementId former, const RefIterTest& mayRefer);
