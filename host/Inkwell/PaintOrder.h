// Determines the order in which shapes are painted, so that closer ones cover those behind them. Slanted faces have no
// single distance, so shapes are compared where they overlap.
#pragma once

#include "Inkwell/DividedShapes.h"

#include <functional>

// A shape, or a part of one that passes through others or is in front of one and behind the next in a ring.
struct PaintedPart {
    int shape = -1;
    bool isWhole = true;
    PartOfShape part{};  // empty if it is whole
};
// Farthest first. `getEdges(i)` returns the edges of a face as open lines.
std::vector<PaintedPart> arrange(const std::vector<PaintedShape>& shapes,
                                 const std::function<OutlinesOnPaper(int)>& getEdges);

// Returns the indices of shapes that don't pierce each other, farthest first. Shapes that cover each other in a ring
// are in arbitrary order; these rings are returned if requested, each shape after one that covers it.
std::vector<int> getPaintOrder(const std::vector<PaintedShape>& shapes, std::vector<std::vector<int>>* rings = nullptr);
