// Areas that meet and look the same are seen as one, as walls are at a corner: no line is drawn between them.
#pragma once

#include "Ostrel/Envelope.h"

#include <vector>

struct AreaOnPaper {
    const std::vector<std::vector<UV>>* outlines = nullptr;  // those of holes run the other way round
    int look = -1;                                           // only areas of one look are seen as one
    int owner = -1;
    UV across;  // of a wall, from side to side; two that lie side by side are two areas
};

struct OuterEdges {
    bool areShared = false;              // some of the outline lies between two areas of one look
    std::vector<std::vector<UV>> lines;  // the rest of it, as open lines
};
std::vector<OuterEdges> getOuterEdges(const std::vector<AreaOnPaper>& areas);  // for each area
