// Overrides the histories that an operation would give to the geometry it makes.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"

class GeomHistComputer {
public:
    enum Type : int { Curve = 0, Edge = 1, Face = 2, Point = 3 };
    virtual ~GeomHistComputer() = default;
    // The keys for what was made from the geometry with this id. A failure keeps the operation's own.
    virtual Err computeKeys(int type, int sourceId, Arr<int>* keys) const = 0;
};
