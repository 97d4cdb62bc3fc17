// Removes the lines between areas that touch and look the same, such as walls at a corner, so that they appear as one.
#pragma once

#include "Ostrel/Envelope.h"

#include <vector>

struct AreaOnPaper {
    const std::vector<std::vector<UV>>* outlines = nullptr;  // holes run in the opposite direction
    int look = -1;                                           // only areas with the same value are merged
    int owner = -1;
    UV across;  // across a wall; parallel walls side by side aren't merged
};

struct OuterEdges {
    bool areShared = false;              // part of the outline is between two areas with the same look
    std::vector<std::vector<UV>> lines;  // the remaining outline as open lines
};
std::vector<OuterEdges> getOuterEdges(const std::vector<AreaOnPaper>& areas);  // one per area
