// In which order shapes are drawn on paper so that what is nearer covers what is behind it. Slanted faces have no one
// distance: two shapes are compared where they lie over each other.
#pragma once

#include "Ostrel/Envelope.h"

#include <vector>

struct PaintedShape {
    const std::vector<std::vector<UV>>* outlines = nullptr;  // a line has one, which is open
    bool isLine = false, isPlane = false;                    // others are round, and seen from all sides
    // Towards the eye: at the point (u, v) it is at[0] + at[1] * u + at[2] * v. Of a line, at each point of its
    // outline.
    double at[3] = {};
    std::vector<double> alongLine;
    double farthest = 0.0, nearest = 0.0;
    bool isOnTop = false;  // of others that lie in its plane
};

// What outlines enclose; those of holes run the other way round.
double getArea(const std::vector<std::vector<UV>>& outlines);

// A plane face that pierces another one lies partly before it: its part behind, and that before. False when only one of
// them meets the other face on paper. The edges, open lines, do not lead along the cut.
struct PartOfFace {
    std::vector<std::vector<UV>> outlines, edges;
};
bool divideAt(const PaintedShape& pierced, const PaintedShape& face, const std::vector<std::vector<UV>>& edges,
              PartOfFace (&parts)[2]);

// The indices, farthest first. Shapes that cover each other in a ring come in any order.
std::vector<int> getPaintOrder(const std::vector<PaintedShape>& shapes);
