// The floor, or the site, on which furniture stands freely.
#pragma once

#include "Ostrel/ElementId.h"

class FamilyInstance;
class RefIterTest;
class XYZ;

// The former one, if it is there as well, or else that of its kind which is nearest to the point, no storey away; -1
// without one.
ElementId findGroundAt(const FamilyInstance& instance, const XYZ& point, ElementId former, const RefIterTest& mayRefer);

// Furniture that stood on a floor stands on the one of its new level, or without one as high above the level. What
// stands on it, such as a lamp, belongs to the same storey.
void bringToLevel(FamilyInstance* instance, ElementId levelId);
// The same for callers that know already what it stands on now.
void changeStorey(FamilyInstance* instance, ElementId formerLevelId, ElementId levelId);
