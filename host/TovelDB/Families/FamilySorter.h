// Orders families so that each one comes after the families nested in it.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;

struct FamilySorter {
    // All loaded families of the document; with the flag only those that no other family owns. Non-zero when families
    // nest one another in a cycle: its members go to the last output, which may be null, and the others are in order.
    static Err sort(const ADocument* doc, Arr<ElementId>* sorted, bool topLevelOnly, Arr<ElementId>* cycle);
};
