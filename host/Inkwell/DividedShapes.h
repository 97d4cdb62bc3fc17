// Divides shapes that pierce others, so that each part is entirely in front of them or behind.
#pragma once

#include "Inkwell/PaintedShape.h"

struct PartOfShape {
    OutlinesOnPaper outlines, edges;  // the edges are open lines
    std::vector<double> alongLine;    // only for lines
};

// Divides a face where it passes through others in a common surface, into the part behind that and the part in front.
// Their edges are parts of the given ones. Those of the part in front include the line along which it emerges.
void divideFace(const PaintedShape& face, const OutlinesOnPaper& edges, const std::vector<const PaintedShape*>& others,
                PartOfShape (&parts)[2]);

// A straight line on paper: sides[0] + sides[1] * u + sides[2] * v is negative on one side and positive on the other.
struct CutOnPaper {
    double sides[3] = {};
    double getSide(const UV& point) const { return sides[0] + sides[1] * point.u + sides[2] * point.v; }
};
void divideFace(const PaintedShape& face, const OutlinesOnPaper& edges, const CutOnPaper& cut, PartOfShape (&parts)[2]);

// Divides a line where it passes through these faces, or where it crosses the cut.
std::vector<PartOfShape> divideLine(const PaintedShape& line, const std::vector<const PaintedShape*>& faces);
std::vector<PartOfShape> divideLine(const PaintedShape& line, const CutOnPaper& cut);
