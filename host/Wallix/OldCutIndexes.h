// Older documents had a separate step for each cut of an instance. While such a document is opened, this stores the cut
// of each step until the steps are merged (getUpgradeNotes).
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

struct OldCutIndexes {
    kvo::Map<ElementId, kvo::Map<int, int>> ofHosts;  // by step id
};
