// Older documents had one cutting step for each cut of an instance. Which one each did is kept here while they are
// opened, until the steps are put together (getUpgradeNotes).
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

struct OldCutIndexes {
    kvo::Map<ElementId, kvo::Map<int, int>> ofHosts;  // by the ids of the steps
};
