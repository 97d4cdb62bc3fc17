// Where concrete members meet they become one body: their joins are cleaned up.
#pragma once

#include "TovelDB/Families/FamilyBaseEnumerations.h"

class Element;

struct StructJoinCleanup {
    static bool cleansLikeConcrete(StructuralMaterialType::Enum material);
    // Walls other than curtain walls, and concrete members.
    static bool shouldHaveJoinGeometryCleaned(const Element* element);
    // Whether two that meet run into each other. Not as long as their solids stay apart: they are cut back like steel.
    static bool growTogether(const Element* /*member*/, const Element* /*other*/) { return false; }
};
