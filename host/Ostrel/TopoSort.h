// Orders elements so that each one comes after those that it names as its parents.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

// Parents that are not among the ids are sorted in as well. Non-zero when elements are their own parents through
// others: the last output, which may be null, takes the first such ring, and the order holds for all the rest. An error
// of the callback ends the sort.
Err topoSortElementIds(const kvo::Set<ElementId>& ids, const kvo::Closure2<ElementId, Arr<ElementId>*, Err>& getParents,
                       Arr<ElementId>* order, Arr<ElementId>* cycle);
