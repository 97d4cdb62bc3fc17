/*
 * Sorts parameters by their position in the list that getParamsSorted_ returns; without a list,
 * their order stays.
 */
#include "Kernova/Instances/PartTypeBaseCell.h"

#include "Ostrel/ADDTable.h"

#include <algorithm>

A_CLASS_DEF(PartTypeBaseCell, Cell, A_ABSTRACT)
A_FIELDS(PartTypeBaseCell, 1)

PartTypeBaseCell::~PartTypeBaseCell() = default;

void PartTypeBaseCell::sortParams(Arr<ElementId>* params) const {
    const Arr<ElementId>* order = getParamsSorted_();
    if (!order)
        return;
    // Ids not in the list get its size as their place and so go last, in their former order: with
    // {7, 3}, {5, 3, 7} becomes {7, 3, 5}.
    const auto place = [&](ElementId id) { return std::find(order->begin(), order->end(), id) - order->begin(); };
    std::stable_sort(params->begin(), params->end(), [&](ElementId a, ElementId b) { return place(a) < place(b); });
}
