/*
 * Translates curves and surfaces between our model and the kernel, and builds on this to make
 * swept surfaces and compute intersections. Lines, arcs, planes and cylinders have counterparts on
 * both sides; surfaces of other kinds are kept as kernel objects inside a KernelSurface. The
 * kernel's curves and surfaces are made without the bounds of ours, so callers carry start and end
 * separately. The conversions to the kernel throw Standard_Failure for kinds they don't support,
 * which the functions for sweeping and intersecting turn into null or an error code.
 */
#include "Formex/KernelShapes.h"

#include "Formex/Cylinder.h"
#include "Formex/KernelSurface.h"
#include "Formex/Plane.h"
#include "Pictal/GArc.h"
#include "Pictal/GEllipse.h"
#include "Pictal/GLine.h"
#include "Pictal/GNurbSpline.h"
#include "Pictal/GPolyCurve.h"

#include <GeomAPI_IntCS.hxx>
#include <GeomAPI_IntSS.hxx>
#include <GeomConvert.hxx>
#include <GeomConvert_CompCurveToBSplineCurve.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <Standard_Failure.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColgp_Array1OfPnt.hxx>

#include <algorithm>
#include <numbers>

using opencascade::handle;

namespace {
gp_Pnt toPnt(const XYZ& p) { return gp_Pnt(p.x, p.y, p.z); }
// gp_Dir scales its argument to unit length and throws if the length is zero.
gp_Dir toDir(const XYZ& p) { return gp_Dir(p.x, p.y, p.z); }
XYZ fromXYZ(const gp_XYZ& p) { return XYZ(p.X(), p.Y(), p.Z()); }
XYZ fromPnt(const gp_Pnt& p) { return fromXYZ(p.XYZ()); }
XYZ fromDir(const gp_Dir& d) { return fromXYZ(d.XYZ()); }
}  // namespace

// ---- Curves -------------------------------------------------------------------------------------------------------

namespace {
// The kernel stores each knot once with its multiplicity, whereas our list repeats it. Knots 0, 0,
// 0, 1, 1, 1 become the values 0, 1 with counts 3, 3. Knots within 1e-12 of the first one in a
// group are merged with it.
handle<Geom_Curve> splineToKernel(const GNurbSpline& spline) {
    const Arr<double>& knots = spline.getKnots();
    std::vector<std::pair<double, int>> distinct;
    for (double knot : knots)
        if (distinct.empty() || knot > distinct.back().first + 1e-12)
            distinct.emplace_back(knot, 1);
        else
            ++distinct.back().second;
    // The kernel's arrays start at 1, hence the shifted indexes below.
    TColgp_Array1OfPnt poles(1, spline.getPoles().size());
    TColStd_Array1OfReal weights(1, spline.getPoles().size()), values(1, int(distinct.size()));
    TColStd_Array1OfInteger counts(1, int(distinct.size()));
    for (int i = 0; i < spline.getPoles().size(); ++i) {
        poles(i + 1) = toPnt(spline.getPoles()[i]);
        weights(i + 1) = spline.getWeights().empty() ? 1 : spline.getWeights()[i];
    }
    for (std::size_t i = 0; i < distinct.size(); ++i) {
        values(int(i) + 1) = distinct[i].first;
        counts(int(i) + 1) = distinct[i].second;
    }
    return new Geom_BSplineCurve(poles, weights, values, counts, spline.getDegree());
}

// Changes the given curve if it is periodic, so callers must pass one that nobody else uses.
Owner<GCurve> splineFromKernel(const handle<Geom_BSplineCurve>& curve, double start, double end) {
    // Must precede the loops below, since it changes the numbers of poles and knots.
    if (curve->IsPeriodic())
        curve->SetNotPeriodic();
    Arr<XYZ> poles;
    Arr<double> weights, knots;
    for (int i = 1; i <= curve->NbPoles(); ++i) {
        poles.push_back(fromPnt(curve->Pole(i)));
        if (curve->IsRational())
            weights.push_back(curve->Weight(i));
    }
    // Writes each knot as often as its multiplicity says, the reverse of splineToKernel.
    for (int i = 1; i <= curve->NbKnots(); ++i)
        for (int count = 0; count < curve->Multiplicity(i); ++count)
            knots.push_back(curve->Knot(i));
    Owner<GCurve> result(new GNurbSpline(curve->Degree(), poles, weights, knots));
    result->boundCurve(start, end);
    return result;
}
}  // namespace

handle<Geom_Curve> toKernel(const GCurve& curve) {
    if (const auto* line = asKindOf<GLine>(&curve))
        return new Geom_Line(toPnt(line->getOrigin()), toDir(line->getDirection()));
    if (const auto* arc = asKindOf<GArc>(&curve))
        return new Geom_Circle(gp_Ax2(toPnt(arc->getCenter()), toDir(arc->getNorm()), toDir(arc->getX())),
                               arc->getRadius());
    // The kernel requires the major radius to come first. An ellipse with radii 2 and 3 therefore
    // gets past this case and ends in the exception below.
    if (const auto* ellipse = asKindOf<GEllipse>(&curve); ellipse && ellipse->getRadiusX() >= ellipse->getRadiusY()) {
        XYZ x, normal;
        ellipse->getVecs(&x, nullptr, &normal);
        return new Geom_Ellipse(gp_Ax2(toPnt(ellipse->getCenter()), toDir(normal), toDir(x)), ellipse->getRadiusX(),
                                ellipse->getRadiusY());
    }
    if (const auto* spline = asKindOf<GNurbSpline>(&curve))
        return splineToKernel(*spline);
    throw Standard_Failure("No such curve in a solid");
}

// start and end are parameters of the kernel's curve and become the bounds of the result. They
// also replace those of a trimmed curve, whose basis curve is used.
Owner<GCurve> fromKernel(const handle<Geom_Curve>& given, double start, double end) {
    handle<Geom_Curve> curve = given;
    while (auto trimmed = handle<Geom_TrimmedCurve>::DownCast(curve))
        curve = trimmed->BasisCurve();
    Owner<GCurve> result;
    if (auto line = handle<Geom_Line>::DownCast(curve)) {
        result.reset(
            new GLine(GLine::unbounded(fromPnt(line->Position().Location()), fromDir(line->Position().Direction()))));
    } else if (auto circle = handle<Geom_Circle>::DownCast(curve)) {
        const gp_Ax2& axes = circle->Position();
        result.reset(new GArc(fromPnt(axes.Location()), fromDir(axes.XDirection()), fromDir(axes.YDirection()),
                              circle->Radius(), 0, 1));
    } else if (auto ellipse = handle<Geom_Ellipse>::DownCast(curve)) {
        const gp_Ax2& axes = ellipse->Position();
        result.reset(new GEllipse(fromPnt(axes.Location()), fromDir(axes.XDirection()), fromDir(axes.YDirection()),
                                  ellipse->MajorRadius(), ellipse->MinorRadius(), 0, 1));
    } else {
        // A copy, because splineFromKernel may change it. Curves of other kinds are converted to a
        // spline, but only between start and end, as they may be unbounded.
        handle<Geom_BSplineCurve> spline = handle<Geom_BSplineCurve>::DownCast(curve->Copy());
        if (spline.IsNull())
            spline = GeomConvert::CurveToBSplineCurve(new Geom_TrimmedCurve(curve, start, end));
        return splineFromKernel(spline, start, end);
    }
    // The curves above were created unbounded or as full turns; only now do they get their real
    // ends.
    result->setEndParam(0, start);
    result->setEndParam(1, end);
    return result;
}

// ---- Surfaces -----------------------------------------------------------------------------------------------------

handle<Geom_Surface> toKernel(const Surface& surface) {
    if (const auto* plane = asKindOf<Plane>(&surface))
        return new Geom_Plane(gp_Ax3(toPnt(plane->getOrigin()), toDir(plane->getNorm()), toDir(plane->getX())));
    // The kernel's cylinder always gets right-handed axes, so its normal points outward. Whether
    // ours is inward gets lost here and has to be asked from isTurnedInKernel.
    if (const auto* cylinder = asKindOf<Cylinder>(&surface))
        return new Geom_CylindricalSurface(
            gp_Ax3(toPnt(cylinder->getCenter()), toDir(cylinder->getAxis()), toDir(cylinder->getX())),
            cylinder->getRadius());
    const auto* other = asKindOf<KernelSurface>(&surface);
    if (!other || other->getKernelSurface().IsNull())
        throw Standard_Failure("No such surface in a solid");
    return other->getKernelSurface();
}

// Tells whether the normal of the surface from toKernel is opposite to ours. Planes and unknown
// surfaces count as not turned.
bool isTurnedInKernel(const Surface& surface) {
    if (const auto* cylinder = asKindOf<Cylinder>(&surface))
        return cylinder->isInward();
    const auto* other = asKindOf<KernelSurface>(&surface);
    return other && other->isFlipped();
}

Owner<Surface> fromKernel(const handle<Geom_Surface>& given) {
    handle<Geom_Surface> surface = given;
    while (auto trimmed = handle<Geom_RectangularTrimmedSurface>::DownCast(surface))
        surface = trimmed->BasisSurface();
    if (auto plane = handle<Geom_Plane>::DownCast(surface)) {
        const gp_Ax3& axes = plane->Position();
        // The normal is computed from x and y because the kernel's axes can be left-handed. With x
        // = (1, 0, 0) and y = (0, -1, 0), the surface's normal is (0, 0, -1) even if the main
        // direction is (0, 0, 1).
        XYZ x = fromDir(axes.XDirection()), y = fromDir(axes.YDirection());
        return Owner<Surface>(new Plane(x, y, vecCross(x, y), fromPnt(axes.Location())));
    }
    if (auto cylinder = handle<Geom_CylindricalSurface>::DownCast(surface)) {
        const gp_Ax3& axes = cylinder->Position();
        Owner<Cylinder> result(new Cylinder(fromPnt(axes.Location()), fromDir(axes.XDirection()),
                                            fromDir(axes.YDirection()), fromDir(axes.Direction()), cylinder->Radius()));
        // With left-handed axes, the kernel's normal points towards the axis.
        result->setInward(!axes.Direct());
        return result;
    }
    if (auto spline = handle<Geom_BSplineSurface>::DownCast(surface)) {  // make closed surfaces periodic
        const bool isClosedInU = spline->IsUClosed() && !spline->IsUPeriodic(),
                   isClosedInV = spline->IsVClosed() && !spline->IsVPeriodic();
        if (isClosedInU || isClosedInV) {
            // The change is made on a copy, since the given surface may be shared with other
            // shapes. Without it, the period would be missing when findSeams looks for faces that
            // run all the way round.
            spline = handle<Geom_BSplineSurface>::DownCast(spline->Copy());
            if (isClosedInU)
                spline->SetUPeriodic();
            if (isClosedInV)
                spline->SetVPeriodic();
            surface = spline;
        }
    }
    return Owner<Surface>(new KernelSurface(surface));
}

// start is a multiple of direction by which the curve is moved before the extrusion: with 3 and
// (0, 0, 1), v = 0 is 3 above the curve. Null if the kernel doesn't support the curve.
SharedConst<Surface> makeExtrudedSurface(const GCurve& curve, const XYZ& direction, double start) {
    Owner<GCurve> base = curve.copy();
    base->move(start * direction);
    try {  // the kernel's normal is tangent x direction
        return SharedConst<Surface>(
            new KernelSurface(new Geom_SurfaceOfLinearExtrusion(toKernel(*base), toDir(direction))));
    } catch (const Standard_Failure&) {
        return nullptr;
    }
}

Owner<Surface> makeSweptSurface(const GCurve& line, const GCurve& curve) {
    try {
        // The negated direction determines the side of the normal. For a line along z and a curve
        // along x, the normal is x cross -z, which is +y. In return, v decreases along the line.
        return Owner<Surface>(
            new KernelSurface(new Geom_SurfaceOfLinearExtrusion(toKernel(curve), toDir(-line.getTangent(0)))));
    } catch (const Standard_Failure&) {
        return nullptr;
    }
}

namespace {
// The cone or sphere swept by a side that ends on the axis. At the pole, the kernel only works reliably with its own
// surface types. Null for other shapes.
handle<Geom_Surface> makeConeOrBall(const GCurve& curve, const XYZ& point, const XYZ& axis) {
    // Relative to point, which is on the axis; axis must have unit length. The part of it
    // perpendicular to the axis becomes the x direction, so u = 0 runs through the curve.
    const XYZ middle = curve.getPoint(0.5) - point;
    XYZ out = middle - vecDot(middle, axis) * axis;
    const auto endsOnAxis = [&](int end) { return vecLength(vecCross(curve.getEnd(end) - point, axis)) <= 1e-6; };
    // vecUnit fails if the middle is on the axis, as there is no direction outward then.
    if (vecUnit(&out) || (!endsOnAxis(0) && !endsOnAxis(1)))
        return nullptr;
    if (const auto* arc = asKindOf<GArc>(&curve)) {
        const XYZ center = arc->getCenter() - point;
        // An arc only sweeps a sphere if its center is on the axis and its plane contains the
        // direction of the axis.
        const bool isBall =
            vecLength(vecCross(center, axis)) <= kVecTolerance && vecsAreOrthogonalExact(arc->getNorm(), axis);
        return isBall ? new Geom_SphericalSurface(gp_Ax3(toPnt(arc->getCenter()), toDir(axis), toDir(out)),
                                                  arc->getRadius())
                      : nullptr;
    }
    const auto* line = asKindOf<GLine>(&curve);
    const XYZ way = line ? line->getDirection() : XYZ();
    // A line that isn't in a plane with the axis would sweep a hyperboloid.
    if (!line || std::fabs(vecVolume(way, axis, out)) > kVecTolerance)
        return nullptr;
    // The reference circle passes through the middle of the line. A line from (0, 0, 0) to (2, 0,
    // 2) round z gives radius 1 at height 1 and an angle of 45 degrees. Reversing the line changes
    // both signs and thus not the angle. rise isn't 0, because makeRevolvedSurface turns
    // perpendicular lines into planes beforehand.
    const double rise = vecDot(way, axis), spread = vecDot(way, out), radius = vecDot(middle, out);
    return new Geom_ConicalSurface(gp_Ax3(toPnt(point + vecDot(middle, axis) * axis), toDir(axis), toDir(out)),
                                   std::atan(spread / rise), radius);
}

// A face must not be confused with the rest of its surface. This happens if the arc ends on the axis, or if the face
// runs all the way round and the parameters of the arc start again within it.
bool isPartUnclear(const GCurve& curve, const XYZ& point, const XYZ& axis, double angle) {
    // Only curves with cyclic parameters continue beyond their ends in a way that leads back to
    // them.
    double period = 0;
    if (!curve.isParamCyclic(&period))
        return false;
    // Shifts the start into the first period. An arc from 7 to 8 on a circle gets first = 7 -
    // 6.283 = 0.717 and length 1, so it stays clear of both ends of the period.
    const double start = curve.getEndParam(0), length = curve.getEndParam(1) - start,
                 first = start - period * std::floor(start / period);
    const auto isOnAxis = [&](int end) { return vecLength(vecCross(curve.getEnd(end) - point, axis)) <= 1e-6; };
    const bool isWhole = angle > 2 * std::numbers::pi - 1e-6;
    return isOnAxis(0) || isOnAxis(1) || (isWhole && (first < 1e-6 || first + length > period - 1e-6));
}
}  // namespace

// Tries the simplest surface first: plane or cylinder for a line, then cone or sphere, and finally
// a general surface of revolution. Null if the kernel can't make the latter.
SharedConst<Surface> makeRevolvedSurface(const GCurve& curve, const XYZ& point, const XYZ& axis, double angle) {
    if (const auto* line = asKindOf<GLine>(&curve)) {
        const XYZ start = line->getEnd(0), foot = point + vecDot(start - point, axis) * axis;
        XYZ out = start - foot;
        // Every point of a line perpendicular to the axis stays at its height, even if the line
        // misses the axis.
        if (vecsAreOrthogonalExact(line->getDirection(), axis))
            return SharedConst<Surface>(new Plane(axis, start));
        // vecUnit also scales out to unit length for the constructor. It fails for a line on the
        // axis, which has no radius.
        if (vecsAreParallelExact(line->getDirection(), axis) && !vecUnit(&out))
            return SharedConst<Surface>(new Cylinder(foot, out, vecCross(axis, out), axis, vecDist(start, foot)));
    }
    Trf back;
    // Moves the start of u so that the face is centered at u = 180 degrees, as far as possible
    // from the seam at 0. For a sweep of 90 degrees, the curve is turned by -135 degrees and the
    // face extends from 135 to 225.
    back.setToRotationAtPoint(point, axis, angle / 2 - std::numbers::pi);
    Owner<GCurve> first = curve.copy();
    first->transform(back);
    if (const handle<Geom_Surface> known = makeConeOrBall(*first, point, axis.unit()); !known.IsNull())
        return SharedConst<Surface>(new KernelSurface(known));
    try {
        handle<Geom_Curve> side = toKernel(*first);
        // The spline ends where the arc ends, so the surface doesn't contain the rest of the
        // circle.
        if (isPartUnclear(*first, point, axis.unit(), angle))
            side = GeomConvert::CurveToBSplineCurve(
                new Geom_TrimmedCurve(side, first->getEndParam(0), first->getEndParam(1)), Convert_QuasiAngular);
        return SharedConst<Surface>(
            new KernelSurface(new Geom_SurfaceOfRevolution(side, gp_Ax1(toPnt(point), toDir(axis)))));
    } catch (const Standard_Failure&) {
        return nullptr;
    }
}

// The inverse of the extrusion: returns the curve that was swept, or null if the surface isn't an
// extrusion.
Owner<GCurve> getExtrudedCurve(const Surface& surface) {
    const auto* kernelSurface = asKindOf<KernelSurface>(&surface);
    auto extruded =
        kernelSurface ? handle<Geom_SurfaceOfLinearExtrusion>::DownCast(kernelSurface->getKernelSurface()) : nullptr;
    if (extruded.IsNull())
        return nullptr;
    const handle<Geom_Curve> curve = extruded->BasisCurve();
    // The kernel reports huge numbers as the limits of unbounded curves; they are cut to 1e30
    // here.
    return fromKernel(curve, std::max(curve->FirstParameter(), -1e30), std::min(curve->LastParameter(), 1e30));
}

// params must be empty on entry, because afterwards its size decides between None and Points.
// Bounds of the line don't limit the result: the kernel gets the infinite line, so points may be
// beyond its ends.
IntersectionResult::Enum intersectLineByKernel(const Surface& surface, const GLine& line, std::vector<double>* params) {
    // An unbounded line is probed over a length of 1 from its origin.
    const double start = line.isBounded() ? line.getEndParam(0) : 0,
                 length = line.isBounded() ? line.getEndParam(1) - start : 1;
    bool isInside = true;  // the kernel returns isolated points if the line is in the surface
    // For bounds 2 and 7, the probes are at 2, 4 and 7. As 0.4 is off the middle, a line that
    // meets a symmetrical surface at its ends and its middle isn't mistaken for one inside it. A
    // failed projection counts as outside.
    for (double share : {0.0, 0.4, 1.0}) {
        double distance = 0;
        isInside = isInside &&
                   !surface.projectPntToSurf(line.getPoint(start + share * length, false), nullptr, &distance) &&
                   std::fabs(distance) <= 1e-7;
    }
    if (isInside)
        return IntersectionResult::CurveInSurface;
    try {
        GeomAPI_IntCS crossing(toKernel(line), toKernel(surface));
        if (!crossing.IsDone())
            return IntersectionResult::Failed;
        if (crossing.NbSegments())
            return IntersectionResult::CurveInSurface;
        for (int i = 1; i <= crossing.NbPoints(); ++i) {
            double u = 0, v = 0;
            // The kernel writes the line's parameter directly into the new element; u and v aren't
            // needed.
            crossing.Parameters(i, u, v, params->emplace_back());
        }
        return params->empty() ? IntersectionResult::None : IntersectionResult::Points;
    } catch (const Standard_Failure&) {
        return IntersectionResult::Failed;
    }
}

// Appends to curves. Surfaces that don't meet give Err_Success without a new curve. If a
// conversion fails, the curves appended before it remain in the list.
Err intersectSurfacesByKernel(const Surface& a, const Surface& b, OwnerArr<GCurve>* curves) {
    try {
        GeomAPI_IntSS crossing(toKernel(a), toKernel(b), 1e-7);
        if (!crossing.IsDone())
            return Err_ModelingFailed;
        for (int i = 1; i <= crossing.NbLines(); ++i) {
            const handle<Geom_Curve>& line = crossing.Line(i);
            curves->append(
                fromKernel(line, std::max(line->FirstParameter(), -1e30), std::min(line->LastParameter(), 1e30)));
        }
        return Err_Success;
    } catch (const Standard_Failure&) {
        return Err_ModelingFailed;
    }
}
