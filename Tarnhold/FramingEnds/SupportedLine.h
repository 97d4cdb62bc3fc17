// Computes how a line that rests on others, such as that of a beam on walls, follows them: its ends keep their position
// relative to their carriers.
#pragma once

#include "Ostrel/Owner.h"
#include "Pictal/GLine.h"

#include <optional>
#include <vector>

// A line or curve in plan, with a height at each end.
struct TopLine {
    Owner<GCurve> plan;
    double heights[2] = {0.0, 0.0};

    double getHeightAt(const XYZ& place) const;  // extrapolates beyond its ends
};

struct Carrier {
    TopLine before, now;
    double width = 0.0, depth = 0.0;
    bool takesIn = false;  // also supports members that are flush with its top, as walls do
};

struct SupportedLine {
    GLine before, now;               // a held end stays at its position in `now`
    double under = 0.0, over = 0.0;  // from the line to the bottom and the top of the member
    double notch = 0.0;              // how far a carrier may reach into the member
    bool isHeld[2] = {false, false};

    struct Place {
        XYZ ends[2];
        bool isCarried[2];
        double tops[2];  // of the carriers
    };
    // Empty if nothing supports the line, or if nothing would be left of it.
    std::optional<Place> follow(const std::vector<Carrier>& carriers) const;
};
