// Putting the solids together up to which concrete ends reach, and the angles by which it is decided how.
#pragma once

#include "Formex/GeometryEnumerations.h"
#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

#include <functional>

class Geometry;

// Joins what `build` makes to the target. Err_NotApplicable of the building: there is nothing to add.
Err combineWithTarget(Geometry* target, BooleanOperation::Enum operation, const std::function<Err(Geometry*)>& build);

// Two neighbours of a member, seen from its end.
struct NeighbourAngles {
    NeighbourAngles(const XYZ& member, const XYZ& first, const XYZ& second);

    double first, second;      // by which they turn away from the member, up to half a turn
    bool areOnBothSides;       // of the member
    bool isMemberOutside;      // it does not lie in the corner that they make
};
// Almost the same face twice is no good for a solid: two neighbours that run the same way count as one, or one reaches a
// little further.
struct NeighbourGap {
    NeighbourGap(const XYZ& first, const XYZ& second, double firstSetback, double secondSetback);

    bool isNone = false;
    double margin = 0;
};
