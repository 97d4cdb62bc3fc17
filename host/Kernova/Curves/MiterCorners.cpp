/*
 * Finds the two points where the sides of two mitred members meet. `getMiterCorners` first lets
 * `getJoinAngle` decide whether a mitre is wanted, then lays a plane through both directions at
 * the joint. One `FlatMember` for each member projects its centre curve and four edges onto that
 * plane, and `getOutermostCurves` picks the left and right boundary. Intersecting the matching
 * boundaries gives the corners, which are replaced if they lie too askew and finally put in order.
 */
#include "Kernova/Curves/MiterCorners.h"

#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/Joins.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/Element.h"

#include <cmath>

namespace {

// A member projected onto the plane of the joint.
struct FlatMember {
    Owner<GCurve> center;
    OwnerArr<GCurve> edges;
    const GCurve *left = nullptr, *right = nullptr;

    // The member must have a driver. `left` and `right` point into `edges` or `center`, so they
    // last only as long as this object.
    Err make(const Element* member, int end, const Plane& plane) {
        const CurveDriver& driver = *member->getCurveDriver();
        const auto getFlat = [&](VCurveShiftDir::Enum vertical, HCurveShiftDir::Enum horizontal) {
            Owner<GCurve> curve;
            return driver.getCenterCurve(member, curve, vertical, horizontal) || !curve
                       ? Owner<GCurve>()
                       : projectCurveOnToPlane(*curve, plane);
        };
        center = getFlat(VCurveShiftDir::None, HCurveShiftDir::None);
        // Top goes first: if a top and a bottom edge project to the same distance,
        // `getOutermostCurves` keeps the earlier one.
        for (const auto vertical : {VCurveShiftDir::Top, VCurveShiftDir::Bottom})
            for (const auto horizontal : {HCurveShiftDir::Side1, HCurveShiftDir::Side2}) {
                Owner<GCurve> edge = getFlat(vertical, horizontal);
                if (!edge)
                    return Err_Failure;
                edges.append(std::move(edge));
            }
        if (!center || getOutermostCurves(edges, center.get(), end, plane.getNorm(), &left, &right))
            return Err_Failure;
        // If the whole member is on one side of its line, the line bounds the other side.
        left = left ? left : center.get();
        right = right ? right : center.get();
        return Err_Success;
    }
};

// If members of different sizes continue almost straight, their sides intersect far away. Both are then cut off at half
// the angle.
bool isFarFromSquare(const XYZ& across, const XYZ& way) {
    // 0.5 is the cosine of 60 degrees. For (3, 1) and (2, 0) the product 6 exceeds 0.5 * 3.16 * 2,
    // so the result is true. Coinciding corners give 0 > 0, which is false.
    return vecLength(way) > kVecTolerance && std::fabs(vecDot(across, way)) > 0.5 * vecLength(across) * vecLength(way);
}

}  // namespace

Err getMiterCorners(const Element* member, int end, const Element* other, int otherEnd, XYZ (&corners)[2]) {
    if (!member || !other || !isEnd(end) || !isEnd(otherEnd))
        return Err_InvalidInput;
    const CurveDriver *driver = member->getCurveDriver(), *otherDriver = other->getCurveDriver();
    double angle = 0.0;
    bool isSquare = false;
    XYZ point, direction, otherDirection;
    if (!driver || !otherDriver ||
        getJoinAngle(member, driver, end, other, otherDriver, otherEnd, &angle, &isSquare, nullptr, nullptr, nullptr,
                     20.0, 30.0))
        return Err_Failure;
    if (isSquare)
        return Err_SquareCutWanted;
    if (driver->getControlPnt(end, &point) || driver->getTangAtControl(end, &direction, true, true) ||
        otherDriver->getTangAtControl(otherEnd, &otherDirection, true, true))
        return Err_Failure;
    XYZ normal = vecCross(direction, otherDirection);
    if (vecUnit(&normal))
        return Err_Failure;
    // Unless the plane is vertical, its normal now points up, so left and right are as seen from
    // above.
    const Plane plane(normal.z < kVecTolerance ? -normal : normal, point);
    FlatMember flat, otherFlat;
    if (flat.make(member, end, plane) || otherFlat.make(other, otherEnd, plane))
        return Err_Failure;

    // Left meets left where one member ends and the other starts.
    const bool isContinued = end != otherEnd;
    // Sides are named along each curve's own direction. If both members start or both end here,
    // the directions oppose each other and left meets right.
    const GCurve* besideLeft = isContinued ? otherFlat.left : otherFlat.right;
    const GCurve* besideRight = isContinued ? otherFlat.right : otherFlat.left;
    // A side without an intersection falls back to the end of the centre curve; one intersection
    // is enough for success.
    XYZ atLeft = flat.center->getEnd(end), atRight = atLeft;
    const bool hasLeft = intersectCurvesNearPnt(*flat.left, *besideLeft, point, false, false, &atLeft);
    const bool hasRight = intersectCurvesNearPnt(*flat.right, *besideRight, point, false, false, &atRight);
    const XYZ way = (end == 0 ? direction : -direction) - (otherEnd == 0 ? otherDirection : -otherDirection);
    if (isFarFromSquare(atLeft - atRight, way)) {
        // `half` is perpendicular to `way` within the plane. The new corners lie at equal
        // distances on both sides of the joint, set by the length of `way` and not by the widths.
        const XYZ half = vecCross(way, plane.getNorm());
        const bool isLeft = vecDot(half, atLeft - atRight) > 0;
        atLeft = point + (isLeft ? half : -half);
        atRight = point + (isLeft ? -half : half);
    }
    // Corner 0 is on the outside of the bend. At end 1 a positive angle turns left, so the right
    // corner comes first; at end 0 the outward direction runs against the curve, which swaps the
    // sides.
    const bool isRightFirst = (angle < 0) == (end == 0);
    corners[0] = isRightFirst ? atRight : atLeft;
    corners[1] = isRightFirst ? atLeft : atRight;
    return hasLeft || hasRight ? Err_Success : Err_Failure;
}

Err getOutermostCurves(const OwnerArr<GCurve>& curves, const GCurve* center, int end, const XYZ& normal,
                       const GCurve** left, const GCurve** right) {
    if (!center || !isEnd(end))
        return Err_InvalidInput;
    for (const GCurve** side : {left, right})
        if (side)
            *side = nullptr;
    const XYZ at = center->getEnd(end), leftwards = vecCross(normal, center->getTangent(end));
    // Starting below zero lets a curve at distance 0 be chosen too. It counts as right, because
    // its offset has no leftward part.
    double away[2] = {-1, -1};
    for (const GCurve* curve : curves) {
        if (!curve)
            continue;
        const XYZ offset = curve->getEnd(end) - at;
        const bool isRight = vecDot(offset, leftwards) <= kVecTolerance;
        const double distance = vecLength(offset);
        if (distance <= away[isRight] + kVecTolerance)
            continue;
        away[isRight] = distance;
        if (const GCurve** side = isRight ? right : left)
            *side = curve;
    }
    return Err_Success;
}
