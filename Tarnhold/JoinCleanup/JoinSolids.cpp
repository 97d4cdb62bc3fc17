// Builds the solid behind one or two neighbours of a member's end. JoinCorner classifies the
// angles between the three directions, so findDirection has to fill in those of the neighbours
// first. buildRoomBehind then measures a setback for each neighbour, settles on one for both, and
// lets the callback build the first space directly in the target and the second through
// combineWithTarget. The corner's isCommon decides whether the second space is added or
// intersected.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/JoinSolids.h"

#include "Formex/Geometry.h"
#include "Formex/GeometryOwner.h"
#include "Formex/Solids.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/JoinSetback.h"
#include "JoinCleanup/JoinSolidParams.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>
#include <numbers>

Err combineWithTarget(Geometry* target, BooleanOperation::Enum operation, const std::function<Err(Geometry*)>& build,
                      bool isNeeded) {
    GeometryOwner solid(Owner<Geometry>(new Geometry), target->getGenerator());
    // Nothing has been combined yet at this point, so an early return leaves the target without a
    // boolean operation.
    if (const Err err = build(solid.get()))
        return err == Err_NotApplicable ? Err_Success : err;
    const Err err = booleanSolidsAbsorbSecondOperand(target, solid.release(), operation);
    if (err && err != Err_HelperFailed)
        A_WARN_SEVERITY(5, "Boolean failure in Union of beam extension join solids");
    // Err_HelperFailed is passed on even if the solid isn't needed, and without the warning above.
    // Other boolean errors become success unless isNeeded is set.
    return isNeeded || err == Err_HelperFailed ? err : Err_Success;
}

// ---- Neighbours ----------------------------------------------------------------------------------------------------

bool MetNeighbour::isStraight() const {
    // An element without a curve driver counts as straight.
    const CurveDriver* driver = element->getCurveDriver();
    return !driver || asKindOf<const GLine>(driver->getGeomCurve());
}
const VWall* MetNeighbour::getWall() const { return asKindOf<VWall>(element); }
const FamilyInstance* MetNeighbour::getMember() const { return asKindOf<FamilyInstance>(element); }
bool MetNeighbour::findDirection(const FamilyInstance* member, int memberEnd) {
    return isSide() ? getJoinedDirectionAtEnd(element, member, memberEnd, &direction)
                    : getCurveDirectionAtEnd(element, end, &direction, true);
}

JoinCorner::JoinCorner(const XYZ& member, const MetNeighbour& first, const MetNeighbour& second, bool isAnyUpright) {
    if (first.isSide() || second.isSide())
        return;
    // Both directions point into their elements, so -1, opposite senses, means that one continues
    // the other. If they are parallel in either sense, the remaining flags stay false.
    const int sense = vecsAreParallel(first.direction, second.direction);
    isOneLine = sense == -1;
    if (sense || isAnyUpright)
        return;
    constexpr double almostStraightOn = 160 * std::numbers::pi / 180;
    const double toFirst = getAngleInPlan(member, first.direction), toSecond = getAngleInPlan(member, second.direction);
    const double sideOfFirst = vecCross(member, first.direction).z, sideOfSecond = vecCross(member, second.direction).z;
    // With the first at 60 degrees on one side and the second at 80 on the other, the angle
    // between them is 140, the sum, so the member is between them. At 150 and 130 on opposite
    // sides, the sum is 280 but the angle between them is 80: the member is outside, neither
    // exceeds 160, and isCommon is set.
    isMemberOutside = !almostEqual(vecAngle(first.direction, second.direction), toFirst + toSecond);
    if (isMemberOutside && sideOfFirst * sideOfSecond < 0) {
        isFirstStraightOn = toFirst > almostStraightOn;
        isSecondStraightOn = toSecond > almostStraightOn;
        isCommon = !isFirstStraightOn && !isSecondStraightOn;
    }
}

// ---- Combining both neighbours -------------------------------------------------------------------------------------

namespace {

// Two nearly identical faces would break the solid. Neighbours that are parallel and equally far away count as one; if
// they are only nearly so, one is extended slightly.
struct NeighbourGap {
    NeighbourGap(const XYZ& first, const XYZ& second, double firstSetback, double secondSetback) {
        // Opposite directions count as parallel: 179.95 degrees becomes 0.05 in the next step.
        double angle = std::fmod(vecAngle2d(first, second), std::numbers::pi);
        angle = std::min(angle, std::numbers::pi - angle);
        const double eps = TessEpsCntrl().getVertexEps(), difference = std::fabs(firstSetback - secondSetback);
        if (angle < kTenthOfDegree && difference < eps)
            isNone = true;
        else if (angle < 50 * kTenthOfDegree && difference < 200 * eps)
            margin = 250 * eps;
    }

    bool isNone = false;
    double margin = 0;
};

}  // namespace

Err buildRoomBehind(const FamilyInstance* member, int end, MetNeighbour first, MetNeighbour second, JoinCorner corner,
                    Geometry* target, double* setback, const BuildRoom& build) {
    // A single neighbour may be passed in either place; from here on it is in `first`.
    if (!first)
        std::swap(first, second);
    if (!first)
        return A_WARNED(Err_Failure, "Beam does not have any neighbors");
    if (computeJoinSetback(member, end, first.element, first.end, setback))
        return Err_Failure;
    double margin = 0;
    if (second) {
        double secondSetback = 0;
        if (computeJoinSetback(member, end, second.element, second.end, &secondSetback))
            return Err_Failure;
        // The gap needs both setbacks, so it is measured before the next statement overwrites the
        // first with the common one. Of 0.4 and 0.6, a member outside the corner gets 0.6 and one
        // between the neighbours 0.4.
        const NeighbourGap gap(first.direction, second.direction, *setback, secondSetback);
        *setback = corner.isMemberOutside ? std::max(*setback, secondSetback) : std::min(*setback, secondSetback);
        margin = gap.margin;
        // A curved first neighbour gives way to the second, so a straight one is kept if there is
        // one.
        if (gap.isNone) {
            if (!first.isStraight())
                first = second;
            second = MetNeighbour();
            corner.isOneLine = false;  // the remaining one represents both
        }
    }
    const Err err = build(first, *setback, corner, !second, target);
    if (err || !second)
        return err;
    // Both neighbours get the same setback, so the margin alone keeps their nearly identical faces
    // apart.
    return combineWithTarget(target, corner.isCommon ? BooleanOperation::Intersection : BooleanOperation::Union,
                             [&](Geometry* solid) { return build(second, *setback + margin, corner, false, solid); });
}
