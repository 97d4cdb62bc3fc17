// A line that lies on others, such as that of a beam on walls, and how it follows them: its ends keep their place on
// what carries them.
#pragma once

#include "Ostrel/Owner.h"
#include "Pictal/GLine.h"

#include <optional>
#include <vector>

// Seen from above, with the heights of its ends.
struct TopLine {
    Owner<GCurve> plan;
    double heights[2] = {0.0, 0.0};

    double getHeightAt(const XYZ& place) const;  // also beyond its ends
};

struct Carrier {
    TopLine before, now;
    double width = 0.0, depth = 0.0;
    bool takesIn = false;  // a wall also carries what was drawn as high as its top
};

struct LyingLine {
    GLine before, now;               // at an end that is held it stays where it is now
    double under = 0.0, over = 0.0;  // from the line to the underside and to the top of what it stands for
    double notch = 0.0;              // how far what carries it may reach into that
    bool isHeld[2] = {false, false};

    struct Place {
        XYZ ends[2];
        bool isCarried[2];
        double tops[2];  // of what carries the ends
    };
    // None when nothing carries it, or nothing would be left of it.
    std::optional<Place> follow(const std::vector<Carrier>& carriers) const;
};
