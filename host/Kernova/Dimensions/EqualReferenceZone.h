// References of one dimension side by side whose tags say the same, and how many visible ends they have.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/HostOrLinkElementId.h"

struct EqualReferenceZone {
    Arr<HostOrLinkElementId> references;
    int numVisibleEnds = 0;
};
