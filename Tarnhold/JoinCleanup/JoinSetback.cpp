/*
 * Measures the set-back by sending rays from the member's end and crossing them with the
 * neighbour's curves, first as they are and then, if the neighbour joins with end 0 or 1,
 * prolonged past that end. Normally the larger distance counts. If neither crossing applies, the
 * set-back is calculated from the angle and the spans of both elements. The neighbour's length and
 * shape must be read before its curves are replaced by rays.
 */
#include "JoinCleanup/JoinSetback.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/TessEpsCntrl.h"
#include "FramingEnds/SetbackInfo.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/JoinSolidParams.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Ostrel/AngleTolerance.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double kFarAway = 1e6;  // 1e30 would count as infinite

// Adds the centre lines of all four sides, because a flat face may be between the corners.
Err addShiftedDefiningCurves(SetbackInfo& info) {
    const auto* inst = asKindOf<FamilyInstance>(info.getElement());
    if (!inst || !inst->getCurveDriver())
        return Err_NotApplicable;
    constexpr std::pair<VCurveShiftDir::Enum, HCurveShiftDir::Enum> sides[] = {
        {VCurveShiftDir::Top, HCurveShiftDir::None},
        {VCurveShiftDir::Bottom, HCurveShiftDir::None},
        {VCurveShiftDir::None, HCurveShiftDir::Side1},
        {VCurveShiftDir::None, HCurveShiftDir::Side2},
    };
    OwnerArr<GCurve> curves;
    // Copies, because the new list owns its curves and replaces the one they come from.
    for (const GCurve* curve : info.getCurves())
        if (curve)
            curves.append(curve->copy());
    for (const auto& [vertical, horizontal] : sides) {
        Owner<GCurve> curve;
        if (inst->getCurveDriver()->getCenterCurve(inst, curve, vertical, horizontal))
            return Err_Failure;
        curves.append(std::move(curve));
    }
    info.replaceDefiningCurves(std::move(curves));
    return Err_Success;
}

// Replaces the curves by rays from the end. `withCurve`: the rays start at the other end.
Err replaceCurvesWithEndRays(SetbackInfo& info, int end, bool withCurve) {
    if (!info.getCenterCurve())
        return Err_Failure;
    const auto makeRay = [&](const GCurve& curve) {
        // The tangent at end 0 points into the curve, so it is reversed to point outwards.
        const XYZ outward = end == 0 ? -curve.getTangent(0) : curve.getTangent(1), point = curve.getEnd(end);
        const double behind = withCurve ? curve.approxLength() : 0.0;
        return Owner<GCurve>(new GLine(point - behind * outward, point + kFarAway * outward));
    };
    OwnerArr<GCurve> rays;
    for (const GCurve* curve : info.getCurves())
        if (curve)
            rays.append(makeRay(*curve));
    info.replaceCenterCurve(makeRay(*info.getCenterCurve()));
    info.replaceDefiningCurves(std::move(rays));
    return Err_Success;
}

}  // namespace

Err computeJoinSetback(const Element* member, int end, const Element* joined, int joinedEnd, double* setback) {
    if (!member || !joined || !member->getCurveDriver() || !joined->getCurveDriver())
        return Err_InvalidInput;
    *setback = 0.0;
    SetbackInfo info(member), joinedInfo(joined);
    // Err_NotApplicable is accepted from `addShiftedDefiningCurves`: the member then has only the
    // curves that `determineCurves` found.
    if (joinedInfo.determineCurves() || info.determineCurves() || addShiftedDefiningCurves(info) == Err_Failure ||
        replaceCurvesWithEndRays(info, end, false))
        return Err_Failure;
    const double length = joinedInfo.getCenterCurve()->approxLength();
    const bool isStraight = asKindOf<const GLine>(joinedInfo.getCenterCurve());
    const Err beside = FamInstCurveDriver::computeSetbackData(info, joinedInfo, 0, setback, nullptr);
    XYZ theirs, own;
    if (beside == Err_Failure || !getJoinedDirectionAtEnd(joined, member, end, &theirs) || vecUnit(&theirs) ||
        !getCurveDirectionAtEnd(member, end, &own, false) || vecUnit(&own))
        return Err_Failure;
    // Only the acute angle matters: horizontal directions 150 degrees apart give 30. The minimum
    // keeps rounding errors from taking the argument past 1, where acos is undefined.
    const double angle = std::acos(std::min(1.0, std::fabs(own.x * theirs.x + own.y * theirs.y)));
    const double span = getJoinElemSpan(member), joinedSpan = getJoinElemSpan(joined);

    Err atEnd = Err_NotApplicable;
    if (joinedEnd == 0 || joinedEnd == 1) {
        double beyond = 0.0;
        if (replaceCurvesWithEndRays(joinedInfo, joinedEnd, true))
            return Err_Failure;
        atEnd = FamInstCurveDriver::computeSetbackData(info, joinedInfo, 0, &beyond, nullptr);
        if (atEnd == Err_Failure)
            return Err_Failure;
        // An arc that leaves almost in the direction of the member is never crossed.
        const bool isTooFar = beyond > length / 2 + kVecTolerance || beyond > 10 * joinedSpan + kVecTolerance;
        if (!atEnd && !isStraight && angle < 50 * kTenthOfDegree && isTooFar) {
            *setback = 0.0;
            return Err_Success;
        }
        *setback = std::max(*setback, beyond);
    }
    const double eps = TessEpsCntrl().getVertexEps();
    if (beside == Err_NotApplicable && atEnd == Err_NotApplicable) {
        if (!isStraight || vecsAreParallel(own, theirs)) {
            *setback = 0.0;
            return Err_Success;
        }
        // At 30 degrees and with both spans 1, the formula gives (0.87 + 1) / 0.5 = 3.73. A
        // neighbour of length 3 limits that to 3 - 0.5 = 2.5, less 2 * eps. The sine isn't zero,
        // because parallel directions have returned above.
        const double limit = length - std::sin(angle) * span;
        *setback = std::max(*setback, std::min((std::cos(angle) * span + joinedSpan) / std::sin(angle),
                                               std::max(0.0, limit - 2 * eps)));
    }
    // Without a usable distance, the whole span of the neighbour is taken. The early returns above
    // skip this and the margin, and leave exactly zero, the value that
    // `JoinSolidParams::isBehindBent` tests for.
    if (*setback < kVecTolerance)
        *setback = joinedSpan;
    *setback += 15 * eps;
    return Err_Success;
}
