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

// A plane face that pierces another one lies partly before it: its part behind, and that before. False when there are
// no two, or when both must meet the other face on paper and one does not. The edges, open lines, lead along the cut
// where the face comes out of the other one.
struct PartOfFace {
    std::vector<std::vector<UV>> outlines, edges;
};
bool divideAt(const PaintedShape& pierced, const PaintedShape& face, const std::vector<std::vector<UV>>& edges,
              PartOfFace (&parts)[2], bool mustMeet = true);

// Where a line goes through plane faces, so that each part lies before or behind them.
struct PartOfLine {
    std::vector<UV> points;
    std::vector<double> distances;
};
std::vector<PartOfLine> divideLine(const PaintedShape& line, const std::vector<PaintedShape>& shapes);

// The indices, farthest first. Shapes that cover each other in a ring come in any order; the rings are listed, if asked
// for.
std::vector<int> getPaintOrder(const std::vector<PaintedShape>& shapes, std::vector<std::vector<int>>* rings = nullptr);
