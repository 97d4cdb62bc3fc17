// Sorts elements so that each comes after its parents.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

// Includes parents that aren't among the ids. Returns an error if there are cycles: `cycle`, which may be null,
// receives the first one, and the order is still valid for all other elements. An error from the callback aborts the
// sort.
Err topoSortElementIds(const kvo::Set<ElementId>& ids, const kvo::Closure2<ElementId, Arr<ElementId>*, Err>& getParents,
                       Arr<ElementId>* order, Arr<ElementId>* cycle);
