// Helpers for loops, arcs and planes, used by sketches and profiles.
#pragma once

#include "Formex/TessEpsCntrl.h"
#include "Ostrel/Envelope.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class CurveLoop;
class GArc;
class Plane;
class Trf;

// The extents of a loop along two perpendicular unit vectors, measured from the origin. Fails for an empty loop.
Err computeCurveLoopExtents(const CurveLoop& loop, const XYZ& origin, const XYZ& first, const XYZ& second, UV* lower,
                            UV* upper, const TessEpsCntrl& eps = TessEpsCntrl());
// Whether two loops have a common point. Fails for loops without curves.
Err curveLoopsIntersect(const CurveLoop& a, const CurveLoop& b, bool* intersect);
// Null if the three points are on a line.
Owner<GArc> create3PntArc(const XYZ& start, const XYZ& end, const XYZ& between);
// The translation along the common normal that maps one plane to the other. Fails if the planes aren't parallel.
Err getTrfBetweenParallelPlanes(const Plane& from, const Plane& to, Trf* trf, bool* coincide = nullptr);
