// Builds a box-shaped solid, three spans high, at the end of one member where another joins it.
// buildCornerPrismSolid first calls getCornerIntersectionOffset, which checks both members and
// measures how far beyond the first one's end the outer edges cross in plan, with getOuterEdge
// supplying an edge for each. That offset places the near face of the box, while angle, span and
// setback give its size. Directions point into the member and are taken as unit vectors, so an
// offset beyond the end is negative.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/CornerPrism.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/JoinSolidParams.h"
#include "JoinCleanup/TaggedSweep.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

const XYZ kUp(0, 0, 1);

// In plan, the member's edge on the outside of the corner: the left edge of one member, the right edge of the other.
Owner<GCurve> getOuterEdge(const CornerMember& member, bool turnsLeft) {
    const FamInstCurveDriver* driver = member.inst->getFamInstCurveDriver();
    const int side = (member.end == 1) != turnsLeft, other = 1 - side;
    constexpr double quarter = std::numbers::pi / 2;
    // Whole quarter turns, 0 to 3. The tolerance keeps a rotation just short of 90° from counting
    // as 0, and the mask wraps negative turns: -90° gives -1, and -1 & 3 is 3.
    const int turned = static_cast<int>(std::floor((driver->getRotation() + kVecTolerance) / quarter)) & 3;
    // If the member is rotated by quarter turns, other edges of its section are in that position.
    const int shifts[4][2] = {{other, side}, {other, other}, {side, other}, {side, side}};
    const auto vertical = VCurveShiftDir::Enum(shifts[turned][0] + 1);
    const auto horizontal = HCurveShiftDir::Enum(shifts[turned][1] + 1);
    Owner<GCurve> edge;
    if (driver->getCenterCurve(member.inst, edge, vertical, horizontal))
        return nullptr;
    // Flattened to z = 0, so that the edges of members at different heights can still cross.
    return edge ? projectCurveOnToPlane(*edge, Plane(kUp, XYZ())) : Owner<GCurve>();
}

}  // namespace

double getCornerIntersectionOffset(const CornerMember& a, const CornerMember& b, Err* err) {
    *err = !a.inst || !b.inst || !a.inst->getFamInstCurveDriver() || !b.inst->getFamInstCurveDriver() ? Err_InvalidInput
                                                                                                      : Err_Success;
    if (*err)
        return 0.0;
    const XYZ turn = vecCross(a.direction, b.direction);
    // Parallel edges have no single crossing. The offset is 0 and err stays Err_Success, so the
    // caller still builds its solid.
    if (vecLength(turn) <= kVecTolerance)
        return A_WARNED(0.0, "Collinear beams need special handling");
    const bool turnsLeft = turn.z > kVecTolerance;
    const Owner<GCurve> edge = getOuterEdge(a, turnsLeft), otherEdge = getOuterEdge(b, turnsLeft);
    if (!edge || !otherEdge)
        return 0.0;
    const XYZ point = edge->getEnd(a.end);
    XYZ crossing, along;
    // If the edge itself doesn't meet the other one, a straight line from its end along the member
    // gets a second try.
    if (!intersectCurvesNearPnt(*edge, *otherEdge, point, false, false, &crossing) &&
        !intersectCurvesNearPnt(GLine::unbounded(point, a.direction), *otherEdge, point, false, false, &crossing))
        return 0.0;
    if (vecDecompose(crossing - point, a.direction, &along, nullptr))
        return 0.0;
    // A crossing 0.5 beyond the end gives -0.5, one 0.5 inside the member gives 0.
    return std::min(vecDot(along, a.direction), 0.0);  // a wide member doesn't end before its line does
}

Err buildCornerPrismSolid(const CornerMember& a, const CornerMember& b, double setback, Geometry* target,
                          int* tagCounter) {
    Err err = Err_Success;
    // Has to come first, as it rejects missing instances and drivers before they are dereferenced
    // below.
    const double offset = getCornerIntersectionOffset(a, b, &err);
    if (err)
        return err;
    const double angle = getAngleBetweenLines(a.direction, b.direction), span = getJoinElemSpan(b.inst);
    const double cosine = std::fabs(std::cos(angle)), sine = std::sin(angle);
    // Measured outwards from the original end. At 30° with span 2 and setback 1 it is 2 / 0.5 +
    // 0.87 * 1 = 4.87. For nearly parallel members the division by the sine would explode, so the
    // span alone is used.
    const double length =
        angle < kTenthOfDegree ? span : span / sine + (setback > kVecTolerance ? cosine * setback : 0.0);
    const XYZ point = a.inst->getCurveDriver()->getGeomCurve()->getEnd(a.end) + offset * a.direction;
    // Adding the offset keeps the far face in place: with length 4 and offset -0.5 the box starts
    // 0.5 beyond the end and is 3.5 deep, so it still ends 4 beyond it.
    const XYZ aside = (cosine * span + sine * setback) * vecCross(a.direction, kUp),
              back = (length + offset) * a.direction;
    CurveLoop path;
    path.append(Owner<GCurve>(new GLine(point - 1.5 * span * kUp, point + 1.5 * span * kUp)));
    OwnerArr<CurveLoop> plan;
    plan.append(makePolygon({point - aside, point + aside, point + aside - back, point - aside - back}));
    err = createSweptSolidWithTaggedCurves(target, &path, 0, path.getCurve(0)->rawParam(0.5), &plan, tagCounter);
    if (err)
        A_WARN("Can't make swept solid");
    return err;
}
