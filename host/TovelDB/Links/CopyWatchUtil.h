// Helpers for elements copied from a linked document and monitored for changes there.
#pragma once

#include "Ostrel/ElementId.h"
#include "TovelDB/Document/BuiltInIds.h"

struct CopyWatchUtil {
    // Fixtures: elements mounted on walls and ceilings that belong to a building system.
    static bool isEligibleCategoryForFixtureCopyWatch(ElementId category) {
        return category == OST_DuctTerminal || category == OST_ElectricalFixtures || category == OST_LightingFixtures ||
               category == OST_PlumbingFixtures || category == OST_MechanicalEquipment;
    }
};
