// Elements that are copied from a linked document and watched there.
#pragma once

#include "Ostrel/ElementId.h"
#include "TovelDB/Document/BuiltInIds.h"

struct CopyWatchUtil {
    // Fixtures: what hangs on walls and ceilings and has a place in a building system.
    static bool isEligibleCategoryForFixtureCopyWatch(ElementId category) {
        return category == OST_DuctTerminal || category == OST_ElectricalFixtures || category == OST_LightingFixtures ||
               category == OST_PlumbingFixtures || category == OST_MechanicalEquipment;
    }
};
