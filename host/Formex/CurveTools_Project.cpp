// Projects curves and surfaces to planes, and creates surfaces through given curves and points.
#include "Formex/BadInput.h"
#include "Formex/CurveTools.h"
#include "Formex/Cylinder.h"
#include "Formex/KernelShapes.h"
#include "Formex/Plane.h"
#include "Ostrel/Trf.h"
#include "Pictal/GArc.h"
#include "Pictal/GEllipse.h"
#include "Pictal/GLine.h"
#include "Pictal/GNurbSpline.h"
#include "Pictal/GPolyCurve.h"

#include <algorithm>
#include <numbers>

// ---- Curves onto planes -------------------------------------------------------------------------------------------

namespace {
constexpr double kPi = std::numbers::pi;
}

// Shifts the parameter so that u and v become the axes of the ellipse.
Owner<GCurve> makeEllipse(const XYZ& center, const XYZ& u, const XYZ& v, double first, double last) {
    // The curve is center + cos(t) * u + sin(t) * v, where u and v may be skew after a projection.
    // This turn makes a and b perpendicular, with a the longer. With u = (1, 0) and v = (0, 2),
    // the turn is a quarter, a = v and b = -u, and subtracting it from the parameters keeps every
    // point in place.
    double turn = 0.5 * std::atan2(2 * vecDot(u, v), vecDot(u, u) - vecDot(v, v));
    XYZ a = std::cos(turn) * u + std::sin(turn) * v, b = std::cos(turn) * v - std::sin(turn) * u;
    double start = first - turn, end = last - turn;
    double radiusA = vecLength(a), radiusB = vecLength(b);
    // As a is the longer one, both have vanished here and the curve has shrunk to a point.
    if (radiusA <= kVecTolerance)
        return nullptr;
    if (radiusB <= 1e-7 * radiusA) {  // seen edge-on: the line that it covers
        // The points are now center + cos(t) * a, so the line runs between the extreme cosines.
        // These lie at the ends of the range or at multiples of pi inside it. From -pi/2 to pi/2,
        // the ends give 0 and the multiple 0 gives 1, so the line goes from the center to center +
        // a.
        double least = std::min(std::cos(start), std::cos(end)), most = std::max(std::cos(start), std::cos(end));
        // Even multiples have cosine 1 and odd ones -1. The absolute value is needed because fmod
        // keeps the sign, and -1 would otherwise count as even.
        for (double k = std::ceil(start / kPi); k * kPi <= end; ++k)
            (std::fmod(std::fabs(k), 2) < 0.5 ? most : least) = std::fmod(std::fabs(k), 2) < 0.5 ? 1 : -1;
        return Owner<GCurve>(new GLine(center + least * a, center + most * a));
    }
    // The tolerance is relative for radii above 1 and absolute below.
    if (std::fabs(radiusA - radiusB) <= kVecTolerance * std::max(1.0, radiusA))
        return Owner<GCurve>(new GArc(center, a / radiusA, b / radiusB, radiusA, start, end));
    return Owner<GCurve>(new GEllipse(center, a / radiusA, b / radiusB, radiusA, radiusB, start, end));
}

namespace {

// Both helpers rely on the plane's normal having unit length. Points are measured from the plane,
// while vectors only lose their part along the normal.
XYZ drop(const XYZ& p, const Plane& plane) { return p - plane.signedDistance(p) * plane.getNorm(); }
XYZ dropVec(const XYZ& v, const Plane& plane) { return v - vecDot(v, plane.getNorm()) * plane.getNorm(); }

Owner<GCurve> ellipseFrom(const XYZ& center, const XYZ& u, const XYZ& v, const GCurve& source) {
    return makeEllipse(center, u, v, source.getEndParam(0), source.getEndParam(1));
}

// Returns null if nothing is left, such as for a line along the normal. Parts of a polycurve are
// projected by recursion.
Owner<GCurve> project(const GCurve& curve, const Plane& plane) {
    if (const auto* line = asKindOf<GLine>(&curve)) {
        if (!line->isBounded()) {
            XYZ along = dropVec(line->getDirection(), plane);
            return vecIsNull(along) ? nullptr
                                    : Owner<GCurve>(new GLine(GLine::unbounded(drop(line->getOrigin(), plane), along)));
        }
        Owner<GLine> result(new GLine(drop(line->getEnd(0), plane), drop(line->getEnd(1), plane)));
        return result->isDegenerate() ? nullptr : std::move(result);
    }
    // Shortening the two radius vectors turns the circle into an ellipse with the same parameter
    // range. They need not stay perpendicular, which makeEllipse sorts out.
    if (const auto* arc = asKindOf<GArc>(&curve))
        return ellipseFrom(drop(arc->getCenter(), plane), arc->getRadius() * dropVec(arc->getX(), plane),
                           arc->getRadius() * dropVec(arc->getY(), plane), curve);
    if (const auto* ellipse = asKindOf<GEllipse>(&curve)) {
        XYZ x, y;
        ellipse->getVecs(&x, &y, nullptr);
        return ellipseFrom(drop(ellipse->getCenter(), plane), ellipse->getRadiusX() * dropVec(x, plane),
                           ellipse->getRadiusY() * dropVec(y, plane), curve);
    }
    // The projection is affine, so weights and knots stay valid as they are.
    if (const auto* spline = asKindOf<GNurbSpline>(&curve)) {  // projecting the poles projects the curve
        Arr<XYZ> poles = spline->getPoles();
        for (XYZ& pole : poles)
            pole = drop(pole, plane);
        Owner<GCurve> result(new GNurbSpline(spline->getDegree(), poles, spline->getWeights(), spline->getKnots()));
        result->boundCurve(curve.getEndParam(0), curve.getEndParam(1));
        return result;
    }
    // Parts that shrink to a point are left out. Their neighbours still meet, since both ends of
    // such a part fall on the same point.
    Owner<GPolyCurve> result(new GPolyCurve);
    if (const auto* poly = asKindOf<GPolyCurve>(&curve))
        for (const GCurve* part : poly->getParts())
            if (Owner<GCurve> projected = project(*part, plane))
                result->append(std::move(projected));
    return result->getNumCurves() ? std::move(result) : nullptr;
}
}  // namespace

Owner<GCurve> projectCurveOnToPlane(const GCurve& curve, const Plane& plane, bool) {
    // The recursion calls project directly, so the source's info is assigned once, to the whole
    // result.
    Owner<GCurve> result = project(curve, plane);
    if (result)
        result->assignGInfo(curve);
    return result;
}

// ---- Surfaces onto planes -----------------------------------------------------------------------------------------

Err projectSurfEnvToCurve(const Surface& surface, const Plane& plane, Owner<GCurve>* curve) {
    if (!curve)
        return badInput("projectSurfEnvToCurve");
    Envelope used;
    // A surface that isn't parallel to the normal would cover an area instead of a curve. A
    // nonzero result from getEnvelope means that there are no limits to project.
    if (surface.getEnvelope(&used) || !surface.isParallelToVec(plane.getNorm()))
        return Err_NotApplicable;
    // The axis runs along the plane's normal, so the v range disappears and the u range becomes
    // the range of the arc.
    if (surface.surfaceType() == SurfaceType::Cylinder) {
        const auto& cylinder = static_cast<const Cylinder&>(surface);
        *curve = projectCurveOnToPlane(GArc(cylinder.getCenter(), cylinder.getX(), cylinder.getY(),
                                            cylinder.getRadius(), used.getMin().u, used.getMax().u),
                                       plane);
        return Err_Success;
    }
    if (surface.surfaceType() != SurfaceType::Plane)
        return Err_NotApplicable;
    const auto& upright = static_cast<const Plane&>(surface);
    // The upright plane is seen edge-on, along the line perpendicular to both normals.
    GLine along = GLine::unbounded(drop(upright.getOrigin(), plane), vecCross(plane.getNorm(), upright.getNorm()));
    double least = 1e30, most = -1e30;
    // The plane's x and y may be at an angle to this line, so either extreme can come from any of
    // the four corners.
    for (int corner = 0; corner < 4; ++corner) {
        double param = 0;
        along.projectPoint(upright.toPoint(used.getCorner(corner)), nullptr, &param);
        least = std::min(least, param);
        most = std::max(most, param);
    }
    if (along.boundCurve(least, most))
        return Err_NotApplicable;
    *curve = along.copy();
    return Err_Success;
}

// ---- Surfaces from curves and points ------------------------------------------------------------------------------

Owner<Surface> createSurfaceFromCurves(const GCurve& first, const GCurve& second, bool, bool) {
    // The first curve gives the direction and height of the sweep, so it must be a line.
    if (first.curveType() != CurveType::Line)
        return nullptr;
    const XYZ along = first.getTangent(0), corner = first.getEnd(0);
    const double height = first.isBounded() ? first.approxLength() : 0;
    if (second.curveType() == CurveType::Line) {
        XYZ across = second.getTangent(0), normal;
        // Parallel lines define no plane.
        if (vecCrossUnit(along, across, &normal))
            return nullptr;
        // The frame is right-handed, with x along the first line, so that u measures the length
        // along it.
        Owner<Plane> plane(new Plane(along, vecCross(normal, along), normal, corner));
        // Only the shape of the second line counts: its ends are taken relative to its start and
        // moved to the corner, at both ends of the first line.
        for (double u : {0.0, height})
            for (int end = 0; second.isBounded() && end < 2; ++end)
                plane->updateEnvelopeForPnt(plane->toUV(corner + u * along + second.getEnd(end) - second.getEnd(0)));
        return plane;
    }
    const auto* arc = asKindOf<GArc>(&second);
    if (!arc || !vecsAreParallel(arc->getNorm(), along))
        return makeSweptSurface(first, second);
    // The center moves along the axis to the level of the corner, so that v runs from 0 to the
    // height: with a vertical axis, a center at 0 and a corner at 5, it moves to 5. Keeping the
    // arc's x and y makes u equal to the arc's parameter, so its end parameters serve as limits
    // below.
    Owner<Cylinder> cylinder(new Cylinder(arc->getCenter() + vecDot(corner - arc->getCenter(), along) * along,
                                          arc->getX(), arc->getY(), along, arc->getRadius()));
    cylinder->setInward(vecDot(arc->getNorm(), along) > 0);
    for (double v : {0.0, height})
        for (int end = 0; end < 2; ++end)
            cylinder->updateEnvelopeForPnt({arc->getEndParam(end), v});
    return cylinder;
}

Err projectCurveOnLine(const GCurve& curve, const GLine& line, double* start, double* end) {
    // The reach is measured from the world origin, so the position of the line's origin is
    // subtracted: a reach of 5 to 9 with the origin at 2 gives 3 and 7. Both outputs must be
    // given, and they stay unchanged if the reach is empty.
    const Reach reach = curve.getReach(line.getDirection());
    if (reach.isEmpty())
        return Err_Failure;
    const double origin = vecDot(line.getOrigin(), line.getDirection());
    *start = reach.low - origin;
    *end = reach.high - origin;
    return Err_Success;
}

Err computeBestFitPlane(const Arr<XYZ>& points, Plane* plane, bool) {
    if (!plane || !std::all_of(points.begin(), points.end(), [](const XYZ& point) { return isFinite(point); }))
        return badInput("computeBestFitPlane");
    if (points.size() < 3)
        return Err_InvalidInput;
    XYZ middle;
    for (const XYZ& point : points)
        middle += point / points.size();
    // The symmetric matrix of summed products of the offsets from the middle. For a unit direction
    // d, d * spread * d is the sum of squared distances along d.
    double spread[3][3] = {};
    for (const XYZ& point : points)
        for (int i = 0; i < 3; ++i)
            for (int k = 0; k < 3; ++k)
                spread[i][k] += (point - middle)[i] * (point - middle)[k];
    // Jacobi rotations diagonalise the matrix. The normal is the direction with the smallest spread.
    XYZ axes[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    // Each rotation clears one entry off the diagonal but can bring back another that was cleared
    // before, hence the repeated sweeps.
    for (int sweep = 0; sweep < 30; ++sweep)
        for (int p = 0; p < 2; ++p)
            for (int q = p + 1; q < 3; ++q) {
                double angle = 0.5 * std::atan2(2 * spread[p][q], spread[p][p] - spread[q][q]);
                double c = std::cos(angle), s = std::sin(angle);
                // Rows and columns must both be rotated, or the matrix would lose its symmetry and
                // the next angle would be wrong.
                for (int k = 0; k < 3; ++k) {
                    double a = spread[p][k], b = spread[q][k];
                    spread[p][k] = c * a + s * b;
                    spread[q][k] = c * b - s * a;
                }
                for (int k = 0; k < 3; ++k) {
                    double a = spread[k][p], b = spread[k][q];
                    spread[k][p] = c * a + s * b;
                    spread[k][q] = c * b - s * a;
                }
                // The same rotation is applied to the axes, so axes[i] stays the direction that
                // belongs to spread[i][i].
                XYZ a = axes[p], b = axes[q];
                axes[p] = c * a + s * b;
                axes[q] = c * b - s * a;
            }
    int order[3] = {0, 1, 2};
    std::sort(order, order + 3, [&](int a, int b) { return spread[a][a] > spread[b][b]; });
    // The second largest spread must be above zero for the points to define a plane. Points at x =
    // 0, 1 and 2 have spreads 2, 0 and 0 and fail, as do coinciding points. The negated comparison
    // also rejects NaN.
    if (!(spread[order[1]][order[1]] > kVecTolerance * kVecTolerance))
        return Err_Failure;  // all points are on a line
    XYZ x = axes[order[0]].unit(), normal = axes[order[2]].unit();
    *plane = Plane(x, vecCross(normal, x), normal, middle);
    return Err_Success;
}
