// An element and something in it that has a number, such as a face.
#pragma once

#include "Ostrel/ElementId.h"

#include <compare>

struct ElementIdPlusIndex {
    ElementId id;
    int index = -1;
    auto operator<=>(const ElementIdPlusIndex&) const = default;
};
