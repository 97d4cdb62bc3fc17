// Determines the order in which shapes are painted, so that closer ones cover those behind them. Slanted faces have no
// single distance, so shapes are compared where they overlap.
#pragma once

#include "Ostrel/Envelope.h"

#include <vector>

struct PaintedShape {
    const std::vector<std::vector<UV>>* outlines = nullptr;  // a line has a single open one
    bool isLine = false, isPlane = false;                    // all other shapes are round and visible from all sides
    // Distance towards the viewer: at[0] + at[1] * u + at[2] * v for a point (u, v). For lines, alongLine contains the
    // distance of each point.
    double at[3] = {};
    // For the side of a cylinder, that is the plane through its axis. The surface is in front of it by `bulge`, which
    // is negative for the inside, times the height of a unit circle at across[0] + across[1] * u + across[2] * v.
    double bulge = 0.0, across[3] = {};
    std::vector<double> alongLine;
    double farthest = 0.0, nearest = 0.0;
    bool isOnTop = false;  // covers others in the same plane
};

double getDistance(const PaintedShape& face, const UV& point);

// The area enclosed by the outlines. Holes run in the opposite direction.
double getArea(const std::vector<std::vector<UV>>& outlines);

// Divides a face that pierces a planar one into the part behind that and the part in front. False if it doesn't
// pierce it, or if `mustMeet` is set and one part doesn't overlap the other face. The edges are open lines, including
// the line along which the face emerges.
struct PartOfFace {
    std::vector<std::vector<UV>> outlines, edges;
};
bool divideAt(const PaintedShape& pierced, const PaintedShape& face, const std::vector<std::vector<UV>>& edges,
              PartOfFace (&parts)[2], bool mustMeet = true);

// Divides a line where it passes through planar faces, so that each part is either in front of them or behind.
struct PartOfLine {
    std::vector<UV> points;
    std::vector<double> distances;
};
std::vector<PartOfLine> divideLine(const PaintedShape& line, const std::vector<PaintedShape>& shapes);

// Returns the indices, farthest first. Shapes that cover each other in a ring are in arbitrary order; these rings are
// returned if requested.
std::vector<int> getPaintOrder(const std::vector<PaintedShape>& shapes, std::vector<std::vector<int>>* rings = nullptr);
