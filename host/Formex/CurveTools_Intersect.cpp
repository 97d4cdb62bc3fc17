// Intersects curves with surfaces and with each other. Lines and arcs are solved directly, other curves numerically.
#include "Formex/BadInput.h"
#include "Formex/CurveTools.h"
#include "Formex/Cylinder.h"
#include "Formex/KernelShapes.h"
#include "Formex/Plane.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GEllipse.h"
#include "Pictal/GLine.h"

#include <algorithm>
#include <numbers>

using Result = IntersectionResult::Enum;

namespace {
constexpr double kNear = 1e-7;  // closer curves count as intersecting

const GLine* asLine(const GCurve& curve) {
    return curve.curveType() == CurveType::Line ? static_cast<const GLine*>(&curve) : nullptr;
}
const GArc* asArc(const GCurve& curve) {
    return curve.curveType() == CurveType::Arc ? static_cast<const GArc*>(&curve) : nullptr;
}

// The equivalent angle within the arc's bounds, or closest to them.
double inBounds(const GCurve& curve, double param) {
    // Shifts by whole periods to the angle closest to the middle of the bounds. For an arc from 0
    // to 1 and the angle 6.5, the middle is 0.5, the shift is one turn back and the result is
    // about 0.217.
    double period = 0;
    if (!curve.isParamCyclic(&period))
        return param;
    double middle = (curve.getEndParam(0) + curve.getEndParam(1)) / 2;
    return param + period * std::round((middle - param) / period);
}
bool isWithin(const GCurve& curve, double param) {
    // An arc's parameter is an angle, so the permitted length is divided by the radius: for a
    // radius of 10, the slack is 1e-8.
    double slack = asArc(curve) ? kNear / asArc(curve)->getRadius() : kNear;
    return param >= curve.getEndParam(0) - slack && param <= curve.getEndParam(1) + slack;
}

// The angles at which cosine * cos(t) + sine * sin(t) equals the value.
void solveAngles(double cosine, double sine, double value, double eps, std::vector<double>* angles) {
    // The sum equals size * cos(t - direction). For 3 cos(t) + 4 sin(t) = 2.5, the size is 5, the
    // direction 0.927 and the spread acos(0.5) = 1.047, which gives 1.974 and -0.120. The share of
    // 2 only avoids a division by zero and is clamped below.
    double size = std::hypot(cosine, sine), share = size > 0 ? value / size : 2;
    if (std::fabs(value) > size + eps)
        return;
    // Within the tolerance, the value may exceed the size slightly. Without the clamp, acos would
    // then return NaN.
    double direction = std::atan2(sine, cosine), spread = std::acos(std::clamp(share, -1.0, 1.0));
    angles->push_back(direction + spread);
    // At a spread of 0 or pi both solutions are the same angle, so a point of contact is reported
    // once.
    if (spread > 1e-7 && spread < std::numbers::pi - 1e-7)
        angles->push_back(direction - spread);
}
}  // namespace

// ---- Curves with surfaces -----------------------------------------------------------------------------------------

namespace {
// Finds zeros of the distance to the surface: sign changes between samples, and points of contact.
Result searchCrossings(const Surface& surface, const GCurve& curve, std::vector<double>* params) {
    // The samples are spread evenly between the ends, which an unbounded curve doesn't have.
    if (!curve.isBounded())
        return IntersectionResult::Failed;
    // The distance is signed, so a change of sign between two samples marks a crossing.
    auto distance = [&](double param) {
        double away = 0;
        surface.projectPntToSurf(curve.getPoint(param, false), nullptr, &away);
        return away;
    };
    constexpr int samples = 64;
    const double start = curve.getEndParam(0), step = (curve.getEndParam(1) - start) / samples;
    double values[samples + 1];
    bool isInside = true;
    for (int i = 0; i <= samples; ++i) {
        values[i] = distance(start + i * step);
        isInside = isInside && std::fabs(values[i]) <= kNear;
    }
    if (isInside)
        return IntersectionResult::CurveInSurface;
    for (int i = 0; i < samples; ++i) {
        double low = start + i * step, high = low + step;
        // A zero right at a sample is recorded by the step that starts there. The step before it
        // therefore ignores a zero at its far end, or the crossing would be found twice.
        if (std::fabs(values[i]) <= 1e-12) {
            params->push_back(low);
        } else if ((values[i] < 0) != (values[i + 1] < 0) && std::fabs(values[i + 1]) > 1e-12) {
            // Bisection: `low` stays on the side that has the sign of the step's first sample. 60
            // halvings exhaust the precision of a double.
            for (int k = 0; k < 60; ++k) {
                double middle = (low + high) / 2;
                ((distance(middle) < 0) == (values[i] < 0) ? low : high) = middle;
            }
            params->push_back((low + high) / 2);
        }
    }
    // No step starts at the last sample, so a zero there has to be recorded separately.
    if (std::fabs(values[samples]) <= 1e-12)
        params->push_back(curve.getEndParam(1));
    return params->empty() ? IntersectionResult::None : IntersectionResult::Points;
}

// Solves for a signed distance of zero. The parameters aren't limited to the bounds of a line or
// arc; the callers do that.
Result crossPlane(const Plane& plane, const GCurve& curve, std::vector<double>* params) {
    if (const GLine* line = asLine(curve)) {
        // The distance changes by `slope` per unit of length. A line that starts 3 above the plane
        // with a slope of -0.5 meets it at -3 / -0.5 = 6.
        double slope = vecDot(line->getDirection(), plane.getNorm()), away = plane.signedDistance(line->getOrigin());
        if (std::fabs(slope) <= kVecTolerance)
            return std::fabs(away) <= kNear ? IntersectionResult::CurveInSurface : IntersectionResult::None;
        params->push_back(-away / slope);
        return IntersectionResult::Points;
    }
    if (const GArc* arc = asArc(curve)) {
        // At angle t, the distance of the arc from the plane is away + cosine * cos(t) + sine *
        // sin(t). With radius 2, X along the normal and the centre 1 above the plane, 2 cos(t) =
        // -1 gives 120 degrees either way.
        double radius = arc->getRadius(), cosine = radius * vecDot(arc->getX(), plane.getNorm());
        double sine = radius * vecDot(arc->getY(), plane.getNorm()), away = plane.signedDistance(arc->getCenter());
        // This is the most the circle departs from its centre's height. If it is negligible, the
        // circle is parallel to the plane and wholly in it or apart.
        if (std::hypot(cosine, sine) <= kNear)
            return std::fabs(away) <= kNear ? IntersectionResult::CurveInSurface : IntersectionResult::None;
        solveAngles(cosine, sine, -away, kNear * kNear, params);
        return params->empty() ? IntersectionResult::None : IntersectionResult::Points;
    }
    return searchCrossings(plane, curve, params);
}

// Where the circle of the arc crosses that of the cylinder.
Result crossParallelCylinder(const Cylinder& cylinder, const GArc& arc, std::vector<double>* params) {
    XYZ away = arc.getCenter() - cylinder.getCenter();
    // Without the part along the axis, the problem is one of two circles in a plane.
    away -= vecDot(away, cylinder.getAxis()) * cylinder.getAxis();
    const double radius = arc.getRadius(), other = cylinder.getRadius();
    if (vecLength(away) + std::fabs(radius - other) <= kNear)
        return IntersectionResult::CurveInSurface;
    // From |away + radius * (cos(t) X + sin(t) Y)| = other, squared. For two radii of 1 and
    // centres 1 apart along X, it becomes 2 cos(t) = -1, so t is 120 degrees either way. All terms
    // are squared lengths, hence the squared tolerance.
    solveAngles(2 * radius * vecDot(away, arc.getX()), 2 * radius * vecDot(away, arc.getY()),
                other * other - radius * radius - vecDot(away, away), kNear * kNear, params);
    return params->empty() ? IntersectionResult::None : IntersectionResult::Points;
}

// Lines are solved as a quadratic equation and arcs around a parallel axis as two circles. Any
// other curve, including a tilted arc, is searched numerically and so must be bounded.
Result crossCylinder(const Cylinder& cylinder, const GCurve& curve, std::vector<double>* params) {
    const GLine* line = asLine(curve);
    const GArc* arc = asArc(curve);
    if (arc && vecsAreParallel(arc->getNorm(), cylinder.getAxis()))
        return crossParallelCylinder(cylinder, *arc, params);
    if (!line)
        return searchCrossings(cylinder, curve, params);
    XYZ from = line->getOrigin() - cylinder.getCenter(), along = line->getDirection();
    // Seen along the axis, the cylinder is a circle and the line a line in the same plane, unless
    // it is parallel to the axis.
    from -= vecDot(from, cylinder.getAxis()) * cylinder.getAxis();
    along -= vecDot(along, cylinder.getAxis()) * cylinder.getAxis();
    double a = vecDot(along, along), b = vecDot(from, along), radius = cylinder.getRadius();
    // A line along the axis keeps its distance from it, so it lies in the cylinder entirely or not
    // at all.
    if (a <= 1e-18)
        return std::fabs(vecLength(from) - radius) <= kNear ? IntersectionResult::CurveInSurface
                                                            : IntersectionResult::None;
    // `middle` is where the line is closest to the axis, and the crossings are equally far on both
    // sides. With from = (-5, 3), along = (1, 0) and radius 5, middle is 5, closest is 3 and half
    // is 4, so they are at 1 and 9.
    double middle = -b / a, closest = vecLength(from + middle * along);
    if (closest > radius + kNear)
        return IntersectionResult::None;
    // Dividing by `a` turns the length seen along the axis into one on the line, which appears
    // shortened if it is tilted. The limit of 0 covers a line that passes just outside but still
    // counts as touching.
    double half = std::sqrt(std::max(0.0, radius * radius - closest * closest) / a);
    params->push_back(middle - half);
    if (half > kNear)
        params->push_back(middle + half);
    return IntersectionResult::Points;
}
}  // namespace

// Chooses a solver by the types, then moves, filters and sorts what it found. The outputs are
// appended to with matching indices, and only for a result of Points. A curve within the surface
// is reported as such without parameters, whatever `within` says.
Result intersectSurfWithCurve(const Surface& surface, const GCurve& curve, bool within, bool, Arr<double>* params,
                              Arr<XYZ>* points, Arr<UV>* uvs) {
    std::vector<double> found;
    Result result = surface.surfaceType() == SurfaceType::Plane
                        ? crossPlane(static_cast<const Plane&>(surface), curve, &found)
                    : surface.surfaceType() == SurfaceType::Cylinder
                        ? crossCylinder(static_cast<const Cylinder&>(surface), curve, &found)
                    : asLine(curve) ? intersectLineByKernel(surface, *asLine(curve), &found)
                                    : searchCrossings(surface, curve, &found);
    if (result != IntersectionResult::Points)
        return result;
    // NaN has no place in an order, so it must not reach the sort below.
    if (!std::all_of(found.begin(), found.end(), [](double param) { return isFinite(param); })) {
        badInput("intersectSurfWithCurve");
        return IntersectionResult::Failed;
    }
    // This has to precede the filter. On an arc from 5 to 7, a solution of -0.5 is really 5.783
    // and within the bounds, but would be dropped as it stands. Sorting comes last because the
    // shift can change the order.
    for (double& param : found)
        param = inBounds(curve, param);
    if (within)
        std::erase_if(found, [&](double param) { return !isWithin(curve, param); });
    std::sort(found.begin(), found.end());
    for (double param : found) {
        XYZ point = curve.getPoint(param, false);
        if (params)
            params->push_back(param);
        if (points)
            points->push_back(point);
        if (uvs)
            surface.projectPntToSurf(point, &uvs->emplace_back());
    }
    // The filter may have removed every solution.
    return found.empty() ? IntersectionResult::None : IntersectionResult::Points;
}

// A line that isn't in the plane meets it at most once, so the first entry is the only one.
Result intersectPlaneWithLine(const Plane& plane, const GLine& line, bool within, bool, UV* uv, double* param,
                              XYZ* point) {
    Arr<double> params;
    Arr<XYZ> points;
    Result result = intersectSurfWithCurve(plane, line, within, false, &params, &points);
    if (result != IntersectionResult::Points)
        return result;
    if (uv)
        *uv = plane.toUV(points[0]);
    // Raw parameters count from the line's origin, which need not be its start. An unbounded line
    // has no start, so its parameter remains relative to the origin.
    if (param)
        *param = line.isBounded() ? params[0] - line.getEndParam(0) : params[0];
    if (point)
        *point = points[0];
    return result;
}

// Searches without regard to the bounds, so lines and arcs can be extended to reach the surface.
// Nearest is meant in terms of the parameter, not of the distance in space.
bool intersectSurfWithCurveNearEnd(const Surface& surface, const GCurve& curve, int end, double* param, XYZ* point) {
    if (!param || end < 0 || end > 1) {
        badInput("intersectSurfWithCurveNearEnd");
        return false;
    }
    Arr<double> params;
    if (intersectSurfWithCurve(surface, curve, false, true, &params) != IntersectionResult::Points)
        return false;
    double at = curve.getEndParam(end);
    *param = *std::min_element(params.begin(), params.end(),
                               [&](double a, double b) { return std::fabs(a - at) < std::fabs(b - at); });
    if (point)
        *point = curve.getPoint(*param, false);
    return true;
}

// ---- Curves with curves -------------------------------------------------------------------------------------------

namespace {
// Both parameters describe the same point. `cross` exchanges them if it solved the problem with
// the curves swapped.
struct Crossing {
    double a, b;  // raw parameters
};

Result crossLines(const GLine& a, const GLine& b, std::vector<Crossing>* found) {
    XYZ u = a.getDirection(), v = b.getDirection(), between = b.getOrigin() - a.getOrigin(), normal = vecCross(u, v);
    // The square of the sine of the angle between the lines, as the directions have unit length.
    double size = vecDot(normal, normal);
    if (size <= 1e-18)
        return vecLength(vecCross(between, u)) <= kNear ? IntersectionResult::CurveInSurface : IntersectionResult::None;
    // The gap between two skew lines is measured along their common normal. Multiplying the
    // tolerance by its length saves normalizing it.
    if (std::fabs(vecDot(between, normal)) > kNear * std::sqrt(size))
        return IntersectionResult::None;
    // Solves a + s u = b + t v. For `a` along x from the origin and `b` along y from (3, -2, 0),
    // the normal is z, s is 3 and t is 2, which both lead to (3, 0, 0).
    found->push_back({vecVolume(between, v, normal) / size, vecVolume(between, u, normal) / size});
    return IntersectionResult::Points;
}

// For curves coplanar with an arc: the points whose distance from its centre is its radius.
Result crossCoplanarArc(const GCurve& curve, const GArc& arc, std::vector<Crossing>* found) {
    // In the arc's plane, the cylinder over its circle has the same crossings as the circle, so
    // the solvers for surfaces can be used for lines and other curves.
    Cylinder round(arc.getCenter(), arc.getNorm(), arc.getRadius());
    std::vector<double> params;
    if (const GArc* other = asArc(curve)) {
        XYZ between = arc.getCenter() - other->getCenter();
        double distance = vecLength(between), r = other->getRadius(), s = arc.getRadius();
        // Concentric circles are identical or never meet. This also prevents a division by zero
        // below.
        if (distance <= kNear)
            return std::fabs(r - s) <= kNear ? IntersectionResult::CurveInSurface : IntersectionResult::None;
        // How far the chord through both crossings is from the other arc's centre, towards this
        // one's. With a distance of 5, r = 3 and s = 4, it is (25 + 9 - 16) / 10 = 1.8, so the
        // crossings are at acos(1.8 / 3), about 53 degrees, on either side. If it exceeds r, the
        // circles don't meet.
        double along = (distance * distance + r * r - s * s) / (2 * distance);
        solveAngles(r * vecDot(between, other->getX()) / distance, r * vecDot(between, other->getY()) / distance, along,
                    kNear, &params);
    } else if (Result result =
                   asLine(curve) ? crossCylinder(round, curve, &params) : searchCrossings(round, curve, &params);
               result != IntersectionResult::Points) {
        return result;
    }
    // The parameters so far are those of the curve. Projecting each point onto the arc supplies
    // the matching angle.
    for (double param : params)
        if (double on = 0; !arc.projectPoint(curve.getPoint(param, false), nullptr, &on))
            found->push_back({param, on});
    return found->empty() ? IntersectionResult::None : IntersectionResult::Points;
}

// The curve can meet the arc only where it meets the arc's plane. A curve within that plane needs
// the coplanar solution; otherwise each point in the plane counts only if it is also on the
// circle.
Result crossArc(const GCurve& curve, const GArc& arc, std::vector<Crossing>* found) {
    std::vector<double> params;
    Result result = crossPlane(Plane(arc.getNorm(), arc.getCenter()), curve, &params);
    if (result == IntersectionResult::CurveInSurface)
        return crossCoplanarArc(curve, arc, found);
    for (double param : params) {
        double on = 0, distance = 0;
        if (!arc.projectPoint(curve.getPoint(param, false), nullptr, &on, false, nullptr, &distance) &&
            distance <= kNear)
            found->push_back({param, on});
    }
    return found->empty() ? IntersectionResult::None : IntersectionResult::Points;
}

// For other curves: starts wherever they come close, and iterates to the minimum distance.
Result searchCurves(const GCurve& a, const GCurve& b, std::vector<Crossing>* found) {
    if (!a.isBounded())
        return IntersectionResult::Failed;
    constexpr int samples = 128;
    int near = 0;
    for (int i = 0; i <= samples; ++i) {
        // Every sample of `a` is a start of its own, as each leads only to a minimum nearby.
        double s = a.rawParam(double(i) / samples), t = 0, distance = 0;
        // Each pass goes to the closest point on `b` and from there back to the closest on `a`. It
        // ends when the curves meet or the parameter no longer moves.
        for (int step = 0; step < 40; ++step) {  // alternates between the two curves
            if (b.closestPoint(a.getPoint(s, false), nullptr, &t, false, &distance) || distance <= 1e-10)
                break;
            double last = s;
            a.closestPoint(b.getPoint(t, false), nullptr, &s);
            if (std::fabs(last - s) < 1e-13)
                break;
        }
        // Counts the starts that were on `b` already and hardly moved. If that is true of more
        // than 64 of the 129, the curves run along each other instead of crossing.
        near += distance <= kNear && std::fabs(s - a.rawParam(double(i) / samples)) <= kVecTolerance;
        // Many starts end at the same crossing, so one within 1e-5 of a known one is dropped.
        if (distance <= kNear && std::none_of(found->begin(), found->end(), [&](const Crossing& other) {
                return vecDist(a.getPoint(other.a, false), a.getPoint(s, false)) <= 1e-5;
            }))
            found->push_back({s, t});
    }
    if (near > samples / 2)
        return IntersectionResult::CurveInSurface;
    return found->empty() ? IntersectionResult::None : IntersectionResult::Points;
}

// Picks the solver. The order matters: two lines are solved first, then an arc in either place is
// intersected through its plane, and only pairs without an arc are left for the numeric search,
// which needs `a` to be bounded.
Result cross(const GCurve& a, const GCurve& b, std::vector<Crossing>* found) {
    if (asLine(a) && asLine(b))
        return crossLines(*asLine(a), *asLine(b), found);
    if (asArc(b))
        return crossArc(a, *asArc(b), found);
    if (!asArc(a))
        return a.isBounded() ? searchCurves(a, b, found) : IntersectionResult::Failed;
    Result result = crossArc(b, *asArc(a), found);
    // The arc was passed second, so the parameters come back in reverse order.
    for (Crossing& crossing : *found)
        std::swap(crossing.a, crossing.b);
    return result;
}
}  // namespace

// Finds the crossings of the extended lines and arcs first and applies the bounds afterwards.
// Outputs are appended to with matching indices, and any of them may be null. Curves that coincide
// yield no points.
Result intersectCurves(const GCurve& a, const GCurve& b, bool within, Arr<double>* paramsA, Arr<double>* paramsB,
                       Arr<XYZ>* points) {
    std::vector<Crossing> found;
    Result result = cross(a, b, &found);
    // The solvers for lines and arcs ignore the bounds, so coincidence may concern only the line
    // or circle beneath. Segments from 0 to 1 and from 1 to 2 share no length but touch at 1, an
    // end of both, so testing the ends of `a` is enough.
    if (result == IntersectionResult::CurveInSurface && within && !curvesOverlap(a, b)) {
        result = IntersectionResult::None;  // collinear, but apart or end to end
        for (int end = 0; end < 2; ++end) {
            double on = 0, distance = 0;
            if (!b.closestPoint(a.getEnd(end), nullptr, &on, false, &distance) && distance <= kNear)
                found.push_back({a.getEndParam(end), on});
        }
        if (!found.empty())
            result = IntersectionResult::Points;
    }
    if (result != IntersectionResult::Points)
        return result;
    // NaN or infinity in either parameter carries over to the sum, so one test covers both.
    if (!std::all_of(found.begin(), found.end(),
                     [](const Crossing& crossing) { return isFinite(crossing.a + crossing.b); })) {
        badInput("intersectCurves");
        return IntersectionResult::Failed;
    }
    std::sort(found.begin(), found.end(), [](const Crossing& x, const Crossing& y) { return x.a < y.a; });
    int count = 0;
    for (const Crossing& crossing : found) {
        // Each angle is moved to its own curve's bounds before the test, and a crossing has to be
        // within both curves to count.
        double onA = inBounds(a, crossing.a), onB = inBounds(b, crossing.b);
        if (within && (!isWithin(a, onA) || !isWithin(b, onB)))
            continue;
        ++count;
        if (paramsA)
            paramsA->push_back(onA);
        if (paramsB)
            paramsB->push_back(onB);
        if (points)
            points->push_back(a.getPoint(onA, false));
    }
    return count ? IntersectionResult::Points : IntersectionResult::None;
}

// Asks for all crossings of the extended curves and applies the bounds here, since they can be
// wanted for one curve but not the other. Of equally near points, the first is kept. Coincident
// curves give false.
bool intersectCurvesNearPnt(const GCurve& a, const GCurve& b, const XYZ& near, bool withinA, bool withinB,
                            XYZ* crossing, double* paramA, double* paramB) {
    Arr<double> onA, onB;
    Arr<XYZ> points;
    if (intersectCurves(a, b, false, &onA, &onB, &points) != IntersectionResult::Points)
        return false;
    int best = -1;
    for (int i = 0; i < points.size(); ++i)
        if ((!withinA || isWithin(a, onA[i])) && (!withinB || isWithin(b, onB[i])) &&
            (best < 0 || vecDist(points[i], near) < vecDist(points[best], near)))
            best = i;
    if (best < 0)
        return false;
    if (crossing)
        *crossing = points[best];
    if (paramA)
        *paramA = onA[best];
    if (paramB)
        *paramB = onB[best];
    return true;
}

// ---- Surfaces with surfaces ---------------------------------------------------------------------------------------

namespace {
void crossPlaneAndCylinder(const Plane& plane, const Cylinder& cylinder, OwnerArr<GCurve>* curves) {
    double slope = vecDot(plane.getNorm(), cylinder.getAxis()), radius = cylinder.getRadius();
    if (std::fabs(slope) <= kVecTolerance) {  // parallel to the axis: zero, one or two lines
        double away = plane.signedDistance(cylinder.getCenter());
        if (std::fabs(away) > radius + kNear)
            return;
        // Has unit length because the normal and the axis are perpendicular here. It points across
        // the cylinder within the plane.
        XYZ side = vecCross(plane.getNorm(), cylinder.getAxis());
        // Half the chord that the plane cuts from the circle: with radius 5 and a distance of 3,
        // the lines are 4 to either side. A plane that just touches has a half of about 0 and adds
        // only the line for the positive sign.
        double half = std::sqrt(std::max(0.0, radius * radius - away * away));
        for (double sign : {-1.0, 1.0})
            if (sign > 0 || half > kNear)
                curves->append(new GLine(GLine::unbounded(
                    cylinder.getCenter() - away * plane.getNorm() + sign * half * side, cylinder.getAxis())));
        return;
    }
    // Follows the axis from the cylinder's centre to the plane. The slope isn't near zero here, as
    // the parallel case has returned.
    XYZ center = cylinder.getCenter() - plane.signedDistance(cylinder.getCenter()) / slope * cylinder.getAxis();
    // Handled before the ellipse because the normal and the axis are parallel, so their cross
    // product gives no direction for the short axis.
    if (std::fabs(slope) >= 1 - 1e-12) {
        curves->append(new GArc(GArc::circle(center, plane.getNorm(), radius)));
        return;
    }
    // The short axis is perpendicular to the cylinder's axis and keeps the radius. The long one
    // follows the tilt and is stretched by 1 / |slope|: for radius 2 and a slope of 0.5, it is 4.
    XYZ shortAxis = vecCross(plane.getNorm(), cylinder.getAxis()).unit(),
        longAxis = vecCross(shortAxis, plane.getNorm());
    curves->append(new GEllipse(center, longAxis, vecCross(plane.getNorm(), longAxis), radius / std::fabs(slope),
                                radius, 0, 2 * std::numbers::pi));
}
}  // namespace

// Handles two planes, and a plane with a cylinder in either order; other pairs go to the kernel.
// Surfaces that don't meet are a success that adds no curves.
Err intersectSurfaces(const Surface& a, const Surface& b, OwnerArr<GCurve>* curves, bool) {
    if (!curves)
        return badInput("intersectSurfaces");
    if (a.surfaceType() == SurfaceType::Plane && b.surfaceType() == SurfaceType::Plane) {
        const auto &p = static_cast<const Plane&>(a), &q = static_cast<const Plane&>(b);
        XYZ along = vecCross(p.getNorm(), q.getNorm());
        double size = vecDot(along, along);
        // Parallel planes have no line in common. They fail if they coincide and succeed without a
        // curve if they are apart.
        if (size <= 1e-18)
            return std::fabs(p.signedDistance(q.getOrigin())) <= kNear ? Err_Failure : Err_Success;
        XYZ inP = vecCross(along, p.getNorm());  // towards the other plane
        // Moves the origin of `p` within its own plane until it is also in `q`. For z = 0 with its
        // origin at (0, 0, 0) and x = 3, the distance is -3 and the point becomes (3, 0, 0).
        XYZ point = p.getOrigin() - q.signedDistance(p.getOrigin()) / vecDot(inP, q.getNorm()) * inP;
        curves->append(new GLine(GLine::unbounded(point, along)));
        return Err_Success;
    }
    if (a.surfaceType() == SurfaceType::Plane && b.surfaceType() == SurfaceType::Cylinder)
        crossPlaneAndCylinder(static_cast<const Plane&>(a), static_cast<const Cylinder&>(b), curves);
    else if (b.surfaceType() == SurfaceType::Plane && a.surfaceType() == SurfaceType::Cylinder)
        crossPlaneAndCylinder(static_cast<const Plane&>(b), static_cast<const Cylinder&>(a), curves);
    else
        return intersectSurfacesByKernel(a, b, curves);
    return Err_Success;
}

// The parameters are both the starting guess and the result. Each step overwrites them, so they
// may have changed even if the search fails.
Err intersectThreeSurfsLoc(const Surface& a, const Surface& b, const Surface& c, UV* uvA, UV* uvB, UV* uvC,
                           XYZ* point) {
    if (!uvA || !uvB || !uvC)
        return badInput("intersectThreeSurfsLoc");
    const Surface* surfaces[3] = {&a, &b, &c};
    UV* uvs[3] = {uvA, uvB, uvC};
    XYZ at;
    for (int step = 0; step < 50; ++step) {  // iterates the common point of the three tangent planes
        XYZ normals[3], next;
        double heights[3];
        for (int i = 0; i < 3; ++i) {
            XYZ foot;
            surfaces[i]->evaluate(*uvs[i], &foot, &normals[i]);
            // The tangent plane consists of the points whose product with the normal has this
            // value.
            heights[i] = vecDot(foot, normals[i]);
        }
        double volume = vecVolume(normals[0], normals[1], normals[2]);
        // If the normals are nearly in one plane, the tangent planes have no single common point.
        // Written as a negation so that NaN fails too.
        if (!(std::fabs(volume) > kVecTolerance))
            return Err_Failure;
        // Cramer's rule for three planes. With normals along x, y and z and heights 2, 3 and 4,
        // the volume is 1 and the point is (2, 3, 4).
        for (int i = 0; i < 3; ++i)
            next += heights[i] / volume * vecCross(normals[(i + 1) % 3], normals[(i + 2) % 3]);
        // The new point is generally off a curved surface. Its projections are where the next
        // tangent planes touch.
        for (int i = 0; i < 3; ++i)
            if (surfaces[i]->projectPntToSurf(next, uvs[i]))
                return Err_Failure;
        // The first step has no earlier point to compare with, so even three planes take two. The
        // tolerance grows with the distance from the origin, as rounding errors do.
        bool isDone = step > 0 && vecAlmostEqual(next, at, 1e-12 * (1 + vecLength(at)));
        at = next;
        if (isDone) {
            if (point)
                *point = at;
            return Err_Success;
        }
    }
    // The point hasn't settled within 50 steps.
    return Err_Failure;
}
