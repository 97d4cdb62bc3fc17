// Closed loops in a plane, prepared for faces: continuous, outer loops counter-clockwise about the normal, holes
// clockwise. A loop within a hole is an outer loop again.
#pragma once

#include "Formex/CurveLoop.h"
#include "Ostrel/SharedConst.h"

#include <vector>

struct Profile {
    struct Side {
        XYZ start, end;
        SharedConst<GCurve> curve;  // null if straight; runs from start to end
        int tag = -1;
        bool isSecondHalf = false;  // of a curve that was split into two
    };
    struct Loop {
        std::vector<Side> sides;
        bool isOuter = true;
    };
    std::vector<Loop> loops;

    // Fails for loops that are open, degenerate, intersecting or overlapping, or that aren't perpendicular to the
    // normal.
    Err build(const OwnerArr<CurveLoop>& source, const XYZ& normal, const TessEpsCntrl& eps);
    double getArea(const XYZ& normal) const;
};
