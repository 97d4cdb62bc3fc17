// Makes instances by the way in which their family is placed.
#pragma once

#include "Family/FamilyEnumerations.h"

class Family;

class FreeInstCreator {
public:
    static FamilyPlacementType::Enum getFamilyPlacementType(const Family* family);  // Invalid for null
};
