// How components behave because of their category, in one table. A new category only needs a row there.
#pragma once

#include "Ostrel/ElementId.h"

struct CategoryTrait {
    enum Enum : int {
        StandsInRooms = 1,          // schedules list the room that contains the component
        NeedsRoom = 2,              // building services are told which room it is in
        NeedsSpace = 4,             // the same for spaces
        NeedsSpaceIfConnected = 8,  // only if the component has connectors
        IsService = 16,             // plans of services show it in projection
        KeepsSymbolUpright = 32,    // its symbol in plans can stay readable when it is turned
    };
};

bool hasTrait(ElementId category, CategoryTrait::Enum trait);
