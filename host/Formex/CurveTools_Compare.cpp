// Tests whether curves and surfaces overlap, are coplanar or are identical.
#include "Formex/CurveTools.h"
#include "Formex/Cylinder.h"
#include "Formex/KernelShapes.h"
#include "Formex/Plane.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"

#include <algorithm>

// With a direction, both curves are first flattened onto a plane through the start of `a`
// perpendicular to it, and the flat copies are compared without one. A line along the direction
// has no projection and so overlaps nothing.
bool curvesOverlap(const GCurve& a, const GCurve& b, const XYZ* direction, bool* sameSense, double eps) {
    if (direction) {
        Plane plane(*direction, a.getPoint(0));
        Owner<GCurve> flatA = projectCurveOnToPlane(a, plane), flatB = projectCurveOnToPlane(b, plane);
        return flatA && flatB && curvesOverlap(*flatA, *flatB, nullptr, sameSense, eps);
    }
    // An overlap starts and ends at an end of one of the curves. Its length isn't zero if its midpoint is on both.
    std::vector<double> ends;
    // Notes where on `a` an end of `b` lies, if it is on `a` at all. Ends of `a` that lie on `b`
    // are added below.
    auto consider = [&](const XYZ& point) {
        double on = 0, distance = 0;
        if (!a.closestPoint(point, nullptr, &on, false, &distance) && distance <= std::max(eps, 1e-7))
            ends.push_back(on);
    };
    for (int end = 0; end < 2; ++end) {
        consider(b.getEnd(end));
        double distance = 0;
        if (!b.closestPoint(a.getEnd(end), nullptr, nullptr, false, &distance) && distance <= std::max(eps, 1e-7))
            ends.push_back(a.getEndParam(end));
    }
    // Sorted, each neighbouring pair bounds a stretch that is either shared or not. With `a` from
    // 0 to 10 and `b` covering 4 to 15 of the same line, the ends are 4 and 10, and the samples
    // are at 5.5, 7 and 8.5.
    std::sort(ends.begin(), ends.end());
    for (std::size_t i = 1; i < ends.size(); ++i) {
        // Skips a point that was noted twice. The parameters are compared as well because the two
        // ends of a full circle are the same point but a whole turn apart.
        if (vecDist(a.getPoint(ends[i - 1], false), a.getPoint(ends[i], false)) <= 1e-6 && ends[i] - ends[i - 1] < 1e-5)
            continue;
        bool isShared = true;
        double on = 0;
        // Three samples, so that curves which share both ends and also happen to cross halfway
        // don't count. After the loop, `on` holds the place on `b` of the last sample.
        for (double share : {0.25, 0.5, 0.75}) {
            double distance = 0;
            isShared = isShared &&
                       !b.closestPoint(a.getPoint(ends[i - 1] + share * (ends[i] - ends[i - 1]), false), nullptr, &on,
                                       false, &distance) &&
                       distance <= std::max(eps, 1e-7);
        }
        if (!isShared)
            continue;
        // The tangent of `a` has to be taken at the 0.75 sample, as that is the one `on` belongs
        // to.
        if (sameSense)
            *sameSense =
                vecDot(a.getTangent(ends[i - 1] + 0.75 * (ends[i] - ends[i - 1]), false), b.getTangent(on, false)) > 0;
        return true;
    }
    return false;
}

// Tests the smallest point, line or plane that contains the curve instead of samples: its base
// point must be in the plane and its directions perpendicular to the normal. A curve that spans
// all three dimensions lies in no plane.
Err curveLiesInPlane(const GCurve& curve, const Plane& plane, bool* lies) {
    int dimension = 0;
    XYZ point, directions[2];
    if (const Err err = curve.findAffineSpan(&dimension, &point, &directions[0], &directions[1]))
        return err;
    *lies = dimension < 3 && std::abs(plane.signedDistance(point)) <= kVecTolerance;
    for (int i = 0; i < std::min(dimension, 2); ++i)
        *lies = *lies && vecsAreOrthogonal(directions[i], plane.getNorm());
    return Err_Success;
}

bool curvesAreCoincident(const GCurve& a, const GCurve& b) { return curvesOverlap(a, b); }

bool arcsOrLinesAreTheSame(const GCurve& a, const GCurve& b, double eps) {
    if (a.curveType() != b.curveType() || (a.curveType() != CurveType::Line && a.curveType() != CurveType::Arc))
        return false;
    // Points are compared at equal fractions of both curves, so the same segment or arc run
    // backwards is different.
    for (double t : {0.0, 0.5, 1.0})
        if (!vecAlmostEqual(a.getPoint(t), b.getPoint(t), eps))
            return false;
    return true;
}

// Picks one candidate plane through the start of `a` and then checks points of both curves against
// it. The outputs are written only if the curves are coplanar.
bool curvesAreCoplanar(const GCurve& a, const GCurve& b, bool* areParallel, bool* areCollinear, Plane* plane) {
    XYZ startA = a.getEnd(0), tangentA = a.getTangent(0), tangentB = b.getTangent(0), normal;
    bool isParallel =
        a.curveType() == CurveType::Line && b.curveType() == CurveType::Line && vecsAreParallel(tangentA, tangentB);
    XYZ between = b.getEnd(0) - startA, across;
    vecDecompose(between, tangentA, nullptr, &across);
    bool isCollinear = isParallel && vecIsNull(across, 1e-7);
    // True only if neither curve has a plane of its own, as with two lines. Otherwise the normal
    // of the first curve that has one is used.
    if (a.getPlaneNormal(&normal) && b.getPlaneNormal(&normal)) {
        // Parallel tangents have no usable cross product, so the offset between the lines takes
        // the place of the second one. For collinear lines that offset vanishes too, and any
        // perpendicular will do.
        normal = vecCross(tangentA, isParallel ? across : tangentB);
        if (isCollinear)
            normal = getOrientedOrthoVecFrom(tangentA);
    }
    Plane common;
    if (common.setArbitraryPlane(normal, startA))
        return false;
    for (const GCurve* curve : {&a, &b})
        for (double t : {0.0, 0.3, 0.7, 1.0})
            if (std::fabs(common.signedDistance(curve->getPoint(t))) > 1e-7)
                return false;
    if (areParallel)
        *areParallel = isParallel;
    if (areCollinear)
        *areCollinear = isCollinear;
    if (plane)
        *plane = common;
    return true;
}

// Tries `b` as it is and reversed, so a symmetric curve can yield two motions. They are appended
// to `moves`, which may be null.
bool curvesAreCongruent(const GCurve& a, const GCurve& b, const TessEpsCntrl& eps, Arr<Trf>* moves) {
    bool anyFits = false;
    for (bool isTurned : {false, true}) {
        Owner<GCurve> target = b.copy();
        if (isTurned)
            target->flip();
        // The ends and an inner point determine the motion; further points verify it.
        XYZ from[3] = {a.getPoint(0), a.getPoint(1), a.getPoint(0.4)}, to[3];
        for (int i = 0; i < 3; ++i)
            to[i] = target->getPoint(i == 0 ? 0 : i == 1 ? 1 : 0.4);
        // The ends of a closed curve are the same point, which would leave no direction between
        // them.
        if (a.isClosed()) {  // use a quarter of it instead of the end
            from[1] = a.getPoint(0.25);
            to[1] = target->getPoint(0.25);
        }
        Trf move;
        // The first way needs two directions from the start, the second only the one to the second
        // point. The attempt is given up only if both fail.
        if (Trf::findRigidBodyTrf(from[0], from[1] - from[0], from[2] - from[0], to[0], to[1] - to[0], to[2] - to[0],
                                  &move) &&
            move.setToMinimalTransform(from[1] - from[0], to[1] - to[0], from[0], to[0]))
            continue;
        bool fits = true;
        for (int i = 0; i <= 16; ++i)
            fits = fits &&
                   vecAlmostEqual(move.mapPoint(a.getPoint(i / 16.0)), target->getPoint(i / 16.0), eps.getVertexEps());
        if (fits && moves)
            moves->push_back(move);
        anyFits = anyFits || fits;
    }
    return anyFits;
}

// Planes and cylinders are compared as unbounded surfaces. For other types, a grid of 5 by 5
// points over the used range of `b` must lie on `a`, so parts of `a` beyond that range play no
// role. `sameSense` has a meaning only if the result is true.
bool surfacesAreCoincident(const Surface& a, const Surface& b, bool* sameSense, double eps) {
    if (a.surfaceType() != b.surfaceType())
        return false;
    eps = std::max(eps, 1e-7);
    if (a.surfaceType() == SurfaceType::Plane) {
        const auto &p = static_cast<const Plane&>(a), &q = static_cast<const Plane&>(b);
        // The sign tells whether the normals point the same way; 0 means they aren't parallel.
        int sense = vecsAreParallel(p.getNorm(), q.getNorm());
        if (sameSense)
            *sameSense = sense > 0;
        return sense && std::fabs(p.signedDistance(q.getOrigin())) <= eps;
    }
    if (a.surfaceType() == SurfaceType::Cylinder) {
        const auto &p = static_cast<const Cylinder&>(a), &q = static_cast<const Cylinder&>(b);
        if (sameSense)
            *sameSense = p.isInward() == q.isInward();
        // The cross product with the axis gives the distance of one centre from the other's axis,
        // so centres may be shifted along it.
        return vecsAreParallel(p.getAxis(), q.getAxis()) && std::fabs(p.getRadius() - q.getRadius()) <= eps &&
               vecLength(vecCross(q.getCenter() - p.getCenter(), p.getAxis())) <= eps;
    }
    const Envelope used = b.getEnvelope();
    if (used.isEmpty())
        return false;
    for (int i = 0; i <= 4; ++i)
        for (int k = 0; k <= 4; ++k) {
            UV size = used.getMax() - used.getMin(), at = used.getMin() + UV(size.u * i / 4, size.v * k / 4), uv;
            XYZ point, normal;
            double distance = 0;
            b.evaluate(at, &point, &normal);
            if (a.projectPntToSurf(point, &uv, &distance) || std::fabs(distance) > eps)
                return false;
            if (sameSense)
                *sameSense = vecDot(normal, a.getNormalAt(uv)) > 0;
        }
    return true;
}
