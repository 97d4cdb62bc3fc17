// Operations on curves and surfaces: intersections, projections, comparisons and loops.
#pragma once

#include "Formex/CurveLoop.h"
#include "Formex/Surface.h"
#include "Formex/TessEpsCntrl.h"
#include "Ostrel/Arr.h"
#include "Ostrel/VecOps.h"

class GLine;
class Outline;
class Plane;

// ---- Intersections (CurveTools_Intersect.cpp) ---------------------------------------------------------------------
// Parameters are raw. `within` restricts the result to the curve's bounds; otherwise lines and arcs are extended.

IntersectionResult::Enum intersectCurves(const GCurve& a, const GCurve& b, bool within = true,
                                         Arr<double>* paramsA = nullptr, Arr<double>* paramsB = nullptr,
                                         Arr<XYZ>* points = nullptr);
// The intersection nearest to a point; false if there is none.
bool intersectCurvesNearPnt(const GCurve& a, const GCurve& b, const XYZ& near, bool withinA, bool withinB,
                            XYZ* crossing, double* paramA = nullptr, double* paramB = nullptr);
// The parameter is the distance from the line's start.
IntersectionResult::Enum intersectPlaneWithLine(const Plane& plane, const GLine& line, bool within = false,
                                                bool = false, UV* uv = nullptr, double* param = nullptr,
                                                XYZ* point = nullptr);
IntersectionResult::Enum intersectSurfWithCurve(const Surface& surface, const GCurve& curve, bool within = true,
                                                bool = true, Arr<double>* params = nullptr, Arr<XYZ>* points = nullptr,
                                                Arr<UV>* uvs = nullptr);
// The intersection nearest to an end of the curve; false if there is none.
bool intersectSurfWithCurveNearEnd(const Surface& surface, const GCurve& curve, int end, double* param,
                                   XYZ* point = nullptr);
// The intersection curves of two surfaces. Lines are unbounded. Fails if the surfaces coincide.
Err intersectSurfaces(const Surface& a, const Surface& b, OwnerArr<GCurve>* curves, bool = true);
// Finds the common point near the given parameters and updates them.
Err intersectThreeSurfsLoc(const Surface& a, const Surface& b, const Surface& c, UV* uvA, UV* uvB, UV* uvC,
                           XYZ* point = nullptr);

// ---- Projections (CurveTools_Project.cpp) -------------------------------------------------------------------------

// Projects perpendicular to the plane. Null if nothing remains, for instance of a line along the normal. The copy keeps
// tag and style.
Owner<GCurve> projectCurveOnToPlane(const GCurve& curve, const Plane& plane, bool = false);
// center + cos(t) u + sin(t) v between two parameters: an arc, an ellipse or, if it is degenerate, a line.
Owner<GCurve> makeEllipse(const XYZ& center, const XYZ& u, const XYZ& v, double start, double end);
// The line or arc in which the used part of a perpendicular surface intersects the plane.
Err projectSurfEnvToCurve(const Surface& surface, const Plane& plane, Owner<GCurve>* curve);
// The surface that the second curve sweeps along the first, which must be a line. Its normal is first x second.
Owner<Surface> createSurfaceFromCurves(const GCurve& first, const GCurve& second, bool = false, bool = false);
// The ruled surface between two curves: either two lines, or two coaxial arcs that start and end at the same angles.
// Its normal is the direction of the first curve x the direction to the second. Null for other curves.
Owner<Surface> createRuledSurf_DEPRECATED(const GCurve& first, const GCurve& second, Err* err = nullptr);
// The range of the curve's perpendicular projection onto the line, in the line's parameters. Fails if the curve is
// unbounded.
Err projectCurveOnLine(const GCurve& curve, const GLine& line, double* start, double* end);
Err computeBestFitPlane(const Arr<XYZ>& points, Plane* plane, bool = false);

// ---- Comparisons (CurveTools_Compare.cpp) -------------------------------------------------------------------------

// Whether they overlap along some length, optionally when viewed along a direction.
bool curvesOverlap(const GCurve& a, const GCurve& b, const XYZ* direction = nullptr, bool* sameSense = nullptr,
                   double eps = kVecTolerance);
bool curvesAreCoincident(const GCurve& a, const GCurve& b);  // on the same line or circle
bool arcsOrLinesAreTheSame(const GCurve& a, const GCurve& b, double eps = kVecTolerance);
// `plane` is a plane that contains both. The flags are set if the curves are parallel or collinear.
bool curvesAreCoplanar(const GCurve& a, const GCurve& b, bool* areParallel, bool* areCollinear, Plane* plane);
// The rigid motions that map the first curve to the second.
bool curvesAreCongruent(const GCurve& a, const GCurve& b, const TessEpsCntrl& eps, Arr<Trf>* moves);
// Uses the tolerance for lengths. Fails for an unbounded curve that can't be in a plane.
Err curveLiesInPlane(const GCurve& curve, const Plane& plane, bool* lies);
bool surfacesAreCoincident(const Surface& a, const Surface& b, bool* sameSense = nullptr, double eps = kVecTolerance);

// ---- Points and loops (CurveTools_Loops.cpp) ----------------------------------------------------------------------

struct TessellationTols {
    explicit TessellationTols(const TessEpsCntrl& = TessEpsCntrl()) {}
    double maxAngle = 0.2617993877991494;  // between adjacent chords: 15 degrees
};
// Returns both ends and points in between; a line has none. Either output may be null.
Err tessellateCurve(const GCurve& curve, const TessellationTols& tols, Arr<XYZ>* points, Arr<double>* params = nullptr);
// A closed loop of lines between the corners, with consecutive tags.
Owner<CurveLoop> makePolygon(const Arr<XYZ>& corners, int firstTag = 0);
// Connects curves at their ends. Closed loops come first; with `withOpen`, open chains follow.
Err getCurveLoopsFromCurvesOLD(const Arr<const GCurve*>& curves, OwnerArr<CurveLoop>* loops,
                               const TessEpsCntrl& eps = TessEpsCntrl(), bool withOpen = false);
// Orients outer loops counter-clockwise about the normal and holes clockwise. Fails for loops that intersect or are
// open.
Err checkAndFlipCurveLoops(OwnerArr<CurveLoop>* loops, const XYZ& normal, const TessEpsCntrl& eps = TessEpsCntrl());
Err estimateCurveLoopBBox(const CurveLoop& loop, Outline* box);
