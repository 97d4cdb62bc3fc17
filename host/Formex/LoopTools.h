// What sketches and profiles need from loops, arcs and planes.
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

// The box of a loop along two directions, which are unit vectors square to each other, from the origin. Fails for an
// empty loop.
Err computeCurveLoopExtents(const CurveLoop& loop, const XYZ& origin, const XYZ& first, const XYZ& second, UV* lower,
                            UV* upper, const TessEpsCntrl& eps = TessEpsCntrl());
// Whether two loops have a point in common. Fails for loops without curves.
Err curveLoopsIntersect(const CurveLoop& a, const CurveLoop& b, bool* intersect);
// Null when the three points lie on a line.
Owner<GArc> create3PntArc(const XYZ& start, const XYZ& end, const XYZ& between);
// The move along the common normal that carries one plane into the other. Fails for planes that are not parallel.
Err getTrfBetweenParallelPlanes(const Plane& from, const Plane& to, Trf* trf, bool* coincide = nullptr);
