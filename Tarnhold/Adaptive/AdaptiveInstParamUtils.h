// Adaptive instances with one placement point can have a level and a height, as instances on a work plane do. There are no
// adaptive instances yet.
#pragma once

#include "Ostrel/Err.h"

class FamilyInstance;

inline bool adaptiveInstBehavesLikeWPB(const FamilyInstance*) { return false; }

struct AdaptiveInstParamUtils {
    // The offset from a sketch plane, or the elevation of a point on a face. The outputs may be null.
    static Err getOffsetOrElevation(const FamilyInstance*, bool /*offset*/, double* /*value*/, bool* /*isEditable*/) {
        return Err_Failure;
    }
    static Err setOffsetOrElevation(FamilyInstance*, bool /*offset*/, double /*value*/) { return Err_Failure; }
};
