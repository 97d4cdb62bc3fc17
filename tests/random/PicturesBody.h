// An exact body, to find out what a viewer sees of it without the code that paints.
#pragma once

#include "Ostrel/XYZ.h"

#include <utility>
#include <vector>

struct LineOfSight {
    XYZ at, towardsEye;
    XYZ getPoint(double distance) const { return at + distance * towardsEye; }
};
using Span = std::pair<double, double>;  // distances along a line of sight

// A convex outline, or a circle, that extends along a way perpendicular to it.
struct Prism {
    std::vector<XYZ> outline;  // the centre of a circle
    XYZ way;
    double radius = 0;

    bool isRound() const { return outline.size() == 1; }
    bool findSpan(const LineOfSight& line, Span* span) const;  // false if the line misses it
};

struct Body {
    std::vector<Prism> solids{}, holes{};

    // Where the line is within the body, farthest first.
    std::vector<Span> findSpans(const LineOfSight& line) const;
    std::vector<XYZ> getCorners() const;          // of a box around each round solid
    double getReach(const XYZ& direction) const;  // how far it extends in this direction
};
