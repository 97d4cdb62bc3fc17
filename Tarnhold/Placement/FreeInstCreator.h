// Makes instances by the way in which their family is placed.
#pragma once

#include "Family/FamilyEnumerations.h"

class Family;
class FamilySymbol;

class FreeInstCreator {
public:
    static FamilyPlacementType::Enum getFamilyPlacementType(const Family* family);  // Invalid for null
    // Whether a new instance starts with the values of one of another type.
    static bool canShareInstParamsBetweenTypes(const FamilySymbol* type);
};
