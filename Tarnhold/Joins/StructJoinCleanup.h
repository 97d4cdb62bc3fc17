// Where concrete members meet they become one body: their joins are cleaned up.
#pragma once

#include "TovelDB/Families/FamilyBaseEnumerations.h"

class Element;

struct StructJoinCleanup {
    static bool cleansLikeConcrete(StructuralMaterialType::Enum material);
    // Walls other than curtain walls, and concrete members.
    static bool shouldHaveJoinGeometryCleaned(const Element* element);
};
