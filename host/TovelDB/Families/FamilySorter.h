// Sorts families so that nested families come before the families that contain them.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;

struct FamilySorter {
    // Sorts all loaded families, or with `topLevelOnly` only those not owned by another family. Returns non-zero if
    // families nest each other in a cycle: `cycle`, which may be null, receives its members, and the rest are still
    // sorted.
    static Err sort(const ADocument* doc, Arr<ElementId>* sorted, bool topLevelOnly, Arr<ElementId>* cycle);
};
