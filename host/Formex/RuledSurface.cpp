// Creates ruled surfaces between two curves. Most are planes, cylinders or cones.
#include "Formex/CurveTools.h"
#include "Formex/Cylinder.h"
#include "Formex/KernelShapes.h"
#include "Formex/KernelSurface.h"
#include "Formex/Plane.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"

#include <Geom_BSplineSurface.hxx>
#include <Standard_Failure.hxx>
#include <TColStd_Array1OfInteger.hxx>
#include <TColStd_Array1OfReal.hxx>
#include <TColgp_Array2OfPnt.hxx>

namespace {
gp_Pnt toPnt(const XYZ& p) { return gp_Pnt(p.x, p.y, p.z); }

// Between skew lines: a bilinear surface, represented by a spline of degree one.
Owner<Surface> makeTwisted(const GLine& first, const GLine& second) {
    // The first index runs along the lines, the second from the first line to the second.
    TColgp_Array2OfPnt poles(1, 2, 1, 2);
    for (int end = 0; end < 2; ++end) {
        poles(end + 1, 1) = toPnt(first.getEnd(end));
        poles(end + 1, 2) = toPnt(second.getEnd(end));
    }
    TColStd_Array1OfReal knots(1, 2);
    knots(1) = 0;
    knots(2) = 1;
    TColStd_Array1OfInteger counts(1, 2);
    // With degree one, using each end knot twice makes the surface reach its four corner points.
    counts.Init(2);
    return Owner<Surface>(new KernelSurface(new Geom_BSplineSurface(poles, knots, knots, counts, counts, 1, 1)));
}

// Two lines are in one plane if the plane through the first line and one end of the second also
// contains the other end. An end on the first line gives no such plane, so the other one is tried.
Owner<Surface> betweenLines(const GLine& first, const GLine& second) {
    const XYZ along = first.getDirection(), start = first.getEnd(0);
    XYZ across, normal;
    for (int end = 0; end < 2; ++end) {  // one of the ends may be on the first line
        vecDecompose(second.getEnd(end) - start, along, nullptr, &across);
        if (!vecCrossUnit(along, across, &normal) &&
            std::fabs(vecDot(normal, second.getEnd(1 - end) - start)) <= kVecTolerance)
            return Owner<Surface>(new Plane(along, vecCross(normal, along), normal, start));
    }
    // across now belongs to the second line's end 1. If that is on the first line, end 0 must be
    // as well, or the loop would have found a plane.
    if (vecLength(across) <= kVecTolerance)
        return nullptr;  // both are the same line
    return makeTwisted(first, second);
}

Owner<Surface> betweenArcs(const GArc& first, const GArc& second) {
    const XYZ axis = first.getNorm(), between = second.getCenter() - first.getCenter();
    // Whether the arcs' ends are in the same direction from their centers, so that the rulings
    // don't twist.
    auto havePlacementInCommon = [&](int end) {
        return vecsAreParallel(first.getEnd(end) - first.getCenter(), second.getEnd(end) - second.getCenter()) == 1;
    };
    const double turn = first.getEndParam(1) - first.getEndParam(0);
    // Only arcs about the same axis, with the same start, end and sweep, can come from turning one
    // straight line.
    if (vecsAreParallel(axis, second.getNorm()) != 1 || vecLength(vecCross(between, axis)) > kVecTolerance ||
        !havePlacementInCommon(0) || !havePlacementInCommon(1) ||
        std::fabs(second.getEndParam(1) - second.getEndParam(0) - turn) > 1e-6)
        return nullptr;
    const GLine ruling(first.getEnd(0), second.getEnd(0));
    // The arcs start at the same point, so there is no line to turn.
    if (ruling.isDegenerate())
        return nullptr;
    SharedConst<Surface> revolved = makeRevolvedSurface(ruling, first.getCenter(), axis, turn);
    if (!revolved)
        return nullptr;
    Owner<Surface> surface = revolved->copy(false);
    UV start;
    surface->projectPntToSurf(ruling.getEnd(0), &start);
    // The normal should point along the first arc's tangent × the ruling. Turning the line may
    // give the opposite, and then the surface is reversed below.
    if (vecDot(surface->getNormalAt(start), vecCross(first.getTangent(0), ruling.getDirection())) > 0)
        return surface;
    if (auto* cylinder = asKindOf<Cylinder>(surface.get()))
        cylinder->setInward(true);
    else if (const auto* plane = asKindOf<Plane>(surface.get()))
        surface.reset(new Plane(-plane->getNorm(), plane->getOrigin()));
    return surface;
}
}  // namespace

Owner<Surface> createRuledSurf_DEPRECATED(const GCurve& first, const GCurve& second, Err* err) {
    Owner<Surface> surface;
    // A kernel failure leaves surface null, which is reported like a pair of curves that doesn't
    // fit.
    try {
        // Both curves must be of the same type, which also makes the casts below valid.
        if (first.isBounded() && second.isBounded() && first.curveType() == second.curveType()) {
            if (first.curveType() == CurveType::Line)
                surface = betweenLines(static_cast<const GLine&>(first), static_cast<const GLine&>(second));
            else if (first.curveType() == CurveType::Arc)
                surface = betweenArcs(static_cast<const GArc&>(first), static_cast<const GArc&>(second));
        }
    } catch (const Standard_Failure&) {
    }
    if (err)
        *err = surface ? Err_Success : Err_NotApplicable;
    return surface;
}
