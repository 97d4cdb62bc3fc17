// Closed loops in a plane, made ready for faces: continuous, outer ones counter-clockwise about the normal, holes
// clockwise. What lies in a hole is an outer loop again.
#pragma once

#include "Formex/CurveLoop.h"
#include "Ostrel/SharedConst.h"

#include <vector>

struct Profile {
    struct Side {
        XYZ start, end;
        SharedConst<GCurve> curve;  // null: straight; runs from start to end
        int tag = -1;
        bool isSecondHalf = false;  // of a curve that was made into two
    };
    struct Loop {
        std::vector<Side> sides;
        bool isOuter = true;
    };
    std::vector<Loop> loops;

    // Fails on open, flat, crossing or overlapping loops, and when they do not lie square to the normal.
    Err build(const OwnerArr<CurveLoop>& source, const XYZ& normal, const TessEpsCntrl& eps);
    double getArea(const XYZ& normal) const;
};
