// Replaces the histories that an operation would assign to new geometry.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"

class GeomHistComputer {
public:
    enum Type : int { Curve = 0, Edge = 1, Face = 2, Point = 3 };
    virtual ~GeomHistComputer() = default;
    // Returns the keys for geometry created from the part with the given id. On failure, the operation's own keys are
    // used.
    virtual Err computeKeys(int type, int sourceId, Arr<int>* keys) const = 0;
};
