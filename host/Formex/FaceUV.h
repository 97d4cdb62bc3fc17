// Faces in the parameters of their surfaces: extents, points inside, areas and their share of a volume. All surfaces
// and curves are treated alike, planes and straight edges exactly and at once.
#pragma once

#include "Formex/Face.h"

#include <vector>

// The box of the loops. Round a cylinder it covers a whole turn when a loop does.
Envelope computeEnvelope(const Face& face);

// How far a loop turns about a pole of a surface that it passes from one u to another. The face lies to the left of it.
double turnAtPole(double from, double to, double period, bool isPoleAbove);

class GCurve;

// A piece of a boundary in the sense of its loop.
struct BoundarySide {
    XYZ start, end;
    const GCurve* curve = nullptr;  // null: straight
    bool isReversed = false;        // the curve runs from the end to the start

    explicit BoundarySide(const EdgeUse& use);
    BoundarySide(const XYZ& start, const XYZ& end, const GCurve* curve = nullptr);  // a line counts as none
    XYZ at(double t) const;                                                         // from 0 to 1
    XYZ derivative(double t) const;                                                 // by t
    int pieces() const;                                                             // in so many parts it bends little
};

// The area inside closed sides in a plane, positive when they run counter-clockwise about the normal.
double areaInside(const std::vector<BoundarySide>& sides, const XYZ& normal);
// For planes and cylinders.
PointInFace::Enum classifyPoint(const Surface& surface, const std::vector<BoundarySide>& sides, const XYZ& point,
                                double eps);

// Whether a loop bounds the face from outside: it runs counter-clockwise about the face's normal, or round its surface.
bool isOuterLoop(const Face& face, const EdgeLoop& loop);

// Whether loops run round the surface in v, as at the ends of a bent pipe, and not in u.
bool runsRoundInV(const Face& face);

// A face with several outer loops lies in several regions. For each loop the region that it bounds, counted from 0.
std::vector<int> regionsOfLoops(const Face& face);

struct FaceMeasure {
    double area = 0;
    double volume = 0;  // of the cone from the origin to the face; over all faces of a solid they add up to its volume
};
FaceMeasure measureFace(const Face& face, const XYZ& origin);

// The point is on the surface.
PointInFace::Enum classifyPoint(const Face& face, const XYZ& point, double eps, bool ignoreHoles);
PointInFace::Enum classifyPointInFormerLoops(const Face& face, const XYZ& point, double eps, bool ignoreHoles);
