// Calculations in the parameter space of a face's surface: extents, point tests, areas and volumes. The same functions
// handle all surfaces and curves; planes and straight edges are exact and fast.
#pragma once

#include "Formex/Face.h"

#include <vector>

// The box of the loops. On a cylinder, it covers a whole turn if a loop does.
Envelope computeEnvelope(const Face& face);

// The angle by which a loop that passes a pole turns about it, from one u to another. The face is on the left of the
// loop.
double turnAtPole(double from, double to, double period, bool isPoleAbove);

class GCurve;

// Part of a boundary, in the direction of its loop.
struct BoundarySide {
    XYZ start, end;
    const GCurve* curve = nullptr;  // null if straight
    bool isReversed = false;        // the curve runs from the end to the start

    explicit BoundarySide(const EdgeUse& use);
    BoundarySide(const XYZ& start, const XYZ& end, const GCurve* curve = nullptr);  // a line is treated as no curve
    XYZ at(double t) const;                                                         // t from 0 to 1
    XYZ derivative(double t) const;                                                 // with respect to t
    int pieces() const;  // the number of pieces needed to make each almost straight
};

// The area enclosed by closed sides in a plane, positive if they are counter-clockwise about the normal.
double areaInside(const std::vector<BoundarySide>& sides, const XYZ& normal);
// Only for planes and cylinders.
PointInFace::Enum classifyPoint(const Surface& surface, const std::vector<BoundarySide>& sides, const XYZ& point,
                                double eps);

// Whether the loop is an outer one: counter-clockwise about the face's normal, or round the surface.
bool isOuterLoop(const Face& face, const EdgeLoop& loop);

// Whether loops run round the surface in v, as at the ends of a bent pipe, rather than in u.
bool runsRoundInV(const Face& face);

// A face with several outer loops consists of several regions. Returns the index of the region for each loop, starting
// at 0.
std::vector<int> regionsOfLoops(const Face& face);

struct FaceMeasure {
    double area = 0;
    double volume = 0;  // of the cone from the origin to the face; the sum over all faces is the volume of the solid
};
FaceMeasure measureFace(const Face& face, const XYZ& origin);

// The point must be on the surface.
PointInFace::Enum classifyPoint(const Face& face, const XYZ& point, double eps, bool ignoreHoles);
PointInFace::Enum classifyPointInFormerLoops(const Face& face, const XYZ& point, double eps, bool ignoreHoles);
