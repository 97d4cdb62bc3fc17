// Curves and surfaces among each other: where they meet, their projections, whether they are the same, and loops.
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
// Parameters are raw. "Within" keeps to the curve's bounds; otherwise lines and arcs go on beyond their ends.

IntersectionResult::Enum intersectCurves(const GCurve& a, const GCurve& b, bool within = true,
                                         Arr<double>* paramsA = nullptr, Arr<double>* paramsB = nullptr,
                                         Arr<XYZ>* points = nullptr);
// The crossing nearest to a point; false when there is none.
bool intersectCurvesNearPnt(const GCurve& a, const GCurve& b, const XYZ& near, bool withinA, bool withinB,
                            XYZ* crossing, double* paramA = nullptr, double* paramB = nullptr);
// The parameter is the length from the line's start.
IntersectionResult::Enum intersectPlaneWithLine(const Plane& plane, const GLine& line, bool within = false,
                                                bool = false, UV* uv = nullptr, double* param = nullptr,
                                                XYZ* point = nullptr);
IntersectionResult::Enum intersectSurfWithCurve(const Surface& surface, const GCurve& curve, bool within = true,
                                                bool = true, Arr<double>* params = nullptr, Arr<XYZ>* points = nullptr,
                                                Arr<UV>* uvs = nullptr);
// The crossing nearest to an end of the curve; false when there is none.
bool intersectSurfWithCurveNearEnd(const Surface& surface, const GCurve& curve, int end, double* param,
                                   XYZ* point = nullptr);
// Where two surfaces meet. Lines come without bounds. Fails for surfaces that coincide.
Err intersectSurfaces(const Surface& a, const Surface& b, OwnerArr<GCurve>* curves, bool = true);
// The common point near the start parameters, which are brought up to date.
Err intersectThreeSurfsLoc(const Surface& a, const Surface& b, const Surface& c, UV* uvA, UV* uvB, UV* uvC,
                           XYZ* point = nullptr);

// ---- Projections (CurveTools_Project.cpp) -------------------------------------------------------------------------

// Square to the plane. Null when nothing remains, as of a line along the normal. The copy keeps tag and style.
Owner<GCurve> projectCurveOnToPlane(const GCurve& curve, const Plane& plane, bool = false);
// center + cos(t) u + sin(t) v between two parameters: an arc, an ellipse, or the line that it covers when it is flat.
Owner<GCurve> makeEllipse(const XYZ& center, const XYZ& u, const XYZ& v, double start, double end);
// The used part of a surface that stands square on the plane, seen from above: a line or an arc.
Err projectSurfEnvToCurve(const Surface& surface, const Plane& plane, Owner<GCurve>* curve);
// The surface that the second curve sweeps along the first, which is a line. Its normal is first x second.
Owner<Surface> createSurfaceFromCurves(const GCurve& first, const GCurve& second, bool = false, bool = false);
// The surface of the straight lines between two curves: two lines, or two arcs about one axis that begin and end side
// by side. Its normal is the first curve's direction x the way to the second. Null for any others.
Owner<Surface> createRuledSurf_DEPRECATED(const GCurve& first, const GCurve& second, Err* err = nullptr);
// The parameters on the line between which the curve lies, square to the line. Fails on an unbounded curve.
Err projectCurveOnLine(const GCurve& curve, const GLine& line, double* start, double* end);
Err computeBestFitPlane(const Arr<XYZ>& points, Plane* plane, bool = false);

// ---- Comparisons (CurveTools_Compare.cpp) -------------------------------------------------------------------------

// Whether they share a part of some length, seen along the direction when there is one.
bool curvesOverlap(const GCurve& a, const GCurve& b, const XYZ* direction = nullptr, bool* sameSense = nullptr,
                   double eps = kVecTolerance);
bool curvesAreCoincident(const GCurve& a, const GCurve& b);  // they lie on each other, whatever their ends
bool arcsOrLinesAreTheSame(const GCurve& a, const GCurve& b, double eps = kVecTolerance);
// The plane is one that holds both; the flags tell whether the curves are parallel and whether they are collinear.
bool curvesAreCoplanar(const GCurve& a, const GCurve& b, bool* areParallel, bool* areCollinear, Plane* plane);
// The rigid moves that carry the first onto the second.
bool curvesAreCongruent(const GCurve& a, const GCurve& b, const TessEpsCntrl& eps, Arr<Trf>* moves);
// Within the tolerance of lengths; fails on a curve without bounds whose shape the plane cannot hold.
Err curveLiesInPlane(const GCurve& curve, const Plane& plane, bool* lies);
bool surfacesAreCoincident(const Surface& a, const Surface& b, bool* sameSense = nullptr, double eps = kVecTolerance);

// ---- Points and loops (CurveTools_Loops.cpp) ----------------------------------------------------------------------

struct TessellationTols {
    explicit TessellationTols(const TessEpsCntrl& = TessEpsCntrl()) {}
    double maxAngle = 0.2617993877991494;  // between neighbouring chords: 15 degrees
};
// Both ends and points between them; a line has none. Either output may be null.
Err tessellateCurve(const GCurve& curve, const TessellationTols& tols, Arr<XYZ>* points, Arr<double>* params = nullptr);
// The closed loop of lines from corner to corner, tagged from the first tag on.
Owner<CurveLoop> makePolygon(const Arr<XYZ>& corners, int firstTag = 0);
// Chains curves by their ends. Closed chains come first; with the flag, open ones too.
Err getCurveLoopsFromCurvesOLD(const Arr<const GCurve*>& curves, OwnerArr<CurveLoop>* loops,
                               const TessEpsCntrl& eps = TessEpsCntrl(), bool withOpen = false);
// Makes outer loops run counter-clockwise about the normal and holes clockwise. Fails on loops that cross or are open.
Err checkAndFlipCurveLoops(OwnerArr<CurveLoop>* loops, const XYZ& normal, const TessEpsCntrl& eps = TessEpsCntrl());
Err estimateCurveLoopBBox(const CurveLoop& loop, Outline* box);
