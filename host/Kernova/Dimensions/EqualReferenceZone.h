// Consecutive references of a dimension whose tags show the same text, with the number of visible ends.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/HostOrLinkElementId.h"

struct EqualReferenceZone {
    Arr<HostOrLinkElementId> references;
    int numVisibleEnds = 0;
};
