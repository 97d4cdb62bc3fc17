/*
 * Independent helpers for loops, arcs and planes, which check their input before they write any
 * result.
 */
#include "Formex/LoopTools.h"

#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Pictal/GArc.h"

#include <cmath>

Err computeCurveLoopExtents(const CurveLoop& loop, const XYZ& origin, const XYZ& first, const XYZ& second, UV* lower,
                            UV* upper, const TessEpsCntrl&) {
    Err err = Err_Success;
    // In a frame with the two vectors as axes, the extents are simply the x and y of the bounding
    // box. Parallel vectors give no invertible frame and fail.
    const Trf toFrame = Trf(first, second, vecCross(first, second), origin).invert(&err);
    const Owner<CurveLoop> inFrame = loop.getNumCurves() && !err ? loop.transformLoop(toFrame) : nullptr;
    if (!inFrame)
        return Err_Failure;
    Outline box;
    inFrame->getBBox(&box);
    *lower = {box.getMin().x, box.getMin().y};
    *upper = {box.getMax().x, box.getMax().y};
    return Err_Success;
}

Err curveLoopsIntersect(const CurveLoop& a, const CurveLoop& b, bool* intersect) {
    if (!a.getNumCurves() || !b.getNumCurves())
        return Err_InvalidInput;
    *intersect = false;
    for (const GCurve* first : a)
        for (const GCurve* second : b) {
            Arr<XYZ> points;
            intersectCurves(*first, *second, true, nullptr, nullptr, &points);
            *intersect = *intersect || !points.empty() || curvesOverlap(*first, *second);
        }
    return Err_Success;
}

Owner<GArc> create3PntArc(const XYZ& start, const XYZ& end, const XYZ& between) {
    return GArc::throughPoints(start, between, end);
}

Err getTrfBetweenParallelPlanes(const Plane& from, const Plane& to, Trf* trf, bool* coincide) {
    if (!vecsAreParallel(from.getNorm(), to.getNorm()))
        return Err_Failure;
    // The distance is measured along the first normal, and sideways offsets don't count. From z =
    // 0 with normal z to a plane through (5, 5, 3), the translation is (0, 0, 3).
    const double distance = from.signedDistance(to.getOrigin());
    *trf = Trf::translation(distance * from.getNorm());
    if (coincide)
        *coincide = std::abs(distance) <= kVecTolerance;
    return Err_Success;
}
