/*
 * Goes through the beams of a joint, or its braces if it has no beams, and rejects the joint at
 * the first one that doesn't fit. Each must have a curve whose ends lie at the height of the first
 * one's start. Its profile is then reduced to a counter-clockwise list of corners, from which the
 * turns at the corners and a cut at the height of the concave ones show what the section consists
 * of. The rotation is tested last, because what it allows depends on those corners.
 */
#include "JoinCleanup/ConcreteJoinShapes.h"

#include "CurveDrivers/StructCurveDriverBase.h"
#include "Formex/CurveLoop.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GPolyCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementEnumerations.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

namespace {

// While this is on, a single tested member whose curve isn't a GLine makes the whole joint
// unsupported.
DebugModes::DebugMode s_straightOnly("DisableCurvedConcreteBehavior", DebugModeCategory::Behavior,
                                     "Use old behavior for curved concrete joins");

// ---- Sections, with x across the member and y upwards --------------------------------------------------------------

using Corners = std::vector<XYZ>;

// Merges sides that are in one line.
Corners mergeSides(const Corners& corners) {
    Corners merged;
    const int count = static_cast<int>(corners.size());
    for (int i = 0; i < count; ++i) {
        // The side is measured from the last corner that was kept, not from the previous point.
        // With (0,0), (1,0), (2,0), (2,1), (0,1), the point (1,0) is dropped, and (2,0) is then
        // compared with the side from (0,0).
        const XYZ& before = merged.empty() ? corners[count - 1] : merged.back();
        const XYZ side = corners[i] - before, next = corners[(i + 1) % count] - corners[i];
        if (!vecAlmostEqual(side, XYZ()) && !vecAlmostEqual(next, XYZ()) && vecsAreParallel(side, next) == 0)
            merged.push_back(corners[i]);
    }
    return merged;
}

// Counter-clockwise; empty if a side is curved.
std::optional<Corners> findCorners(const GPolyCurve& profile) {
    OwnerArr<CurveLoop> loops;
    // The profile must form exactly one loop, so a hollow section has no result.
    if (makeCurveLoopsFromCurves(profile.getParts(), &loops) != 1 || !loops[0]->flipCurvesToMakeContinuous())
        return std::nullopt;
    CurveLoop* loop = loops[0];
    loop->updateOpenStatus();
    if (loop->isOpen())
        return std::nullopt;
    // The direction matters: getTurn is negative at concave corners only if the loop runs
    // counter-clockwise.
    if (!loop->isCCW({0, 0, 1}))
        loop->flip();
    Corners corners;
    for (const GCurve* curve : *loop) {
        if (!asKindOf<const GLine>(curve))
            return std::nullopt;
        // Each line adds only its start, since its end is the start of the next one.
        if (!curve->isTooShort())
            corners.push_back(curve->getEnd(0));
    }
    return mergeSides(corners);
}

XYZ getSide(const Corners& corners, std::size_t index) {
    return corners[(index + 1) % corners.size()] - corners[index % corners.size()];
}
// The z of the cross product of the sides before and after a corner. For a unit square it is 1 at
// (1,0), where (1,0) is followed by (0,1). Adding the size before subtracting 1 keeps the unsigned
// index valid for corner 0.
double getTurn(const Corners& corners, std::size_t index) {
    return vecCross(getSide(corners, index + corners.size() - 1), getSide(corners, index)).z;
}

// The part above or below a height.
Corners cutLevel(const Corners& corners, double height, bool above) {
    Corners part;
    // A corner at the height itself belongs to both parts.
    const auto isIn = [&](const XYZ& point) { return almostEqual(point.y, height) || (point.y > height) == above; };
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const XYZ &from = corners[i], side = getSide(corners, i), to = from + side;
        if (isIn(from))
            part.push_back(from);
        // Adds the point where a side crosses the height. Both ends are then clearly on different
        // sides of it, so side.y isn't zero. Ends at the height have been added as corners
        // already.
        if (isIn(from) != isIn(to) && !almostEqual(from.y, height) && !almostEqual(to.y, height))
            part.push_back(from + (height - from.y) / side.y * side);
    }
    return mergeSides(part);
}

// The other two sides may slope, so a trapezoid passes. Both pairs are tried because the list may
// start at any corner.
bool isLevelPiece(const Corners& corners) {
    const auto isLevel = [&](std::size_t i) { return almostEqual(getSide(corners, i).y, 0); };
    return corners.size() == 4 && ((isLevel(0) && isLevel(2)) || (isLevel(1) && isLevel(3)));
}

// An L has right angles everywhere too, so the turns must be tested as well.
bool isRectangle(const Corners& corners) {
    for (std::size_t i = 0; i < corners.size(); ++i)
        if (getTurn(corners, i) < 0 ||
            !vecsAreOrthogonal(getSide(corners, i + corners.size() - 1), getSide(corners, i)))
            return false;
    return true;
}

bool isSupportedSection(const Corners& corners) {
    Arr<double> inward;  // heights of the concave corners
    for (std::size_t i = 0; i < corners.size(); ++i)
        if (getTurn(corners, i) < 0)
            inward.push_back(corners[i].y);
    if (inward.empty())
        return isLevelPiece(corners);
    return inward.size() <= 2 && almostEqual(inward.front(), inward.back()) &&
           isLevelPiece(cutLevel(corners, inward[0], true)) && isLevelPiece(cutLevel(corners, inward[0], false));
}

// After a quarter turn, only a rectangle still has a horizontal top and bottom.
bool isSupportedRotation(double rotation, const Corners& corners) {
    constexpr double quarter = std::numbers::pi / 2;
    // Half a turn gives 2, which is even, so the section isn't restricted further. A quarter gives
    // 1 and needs a rectangle. An eighth isn't a multiple of a quarter and fails.
    const double quarters = std::round(rotation / quarter);
    return almostEqual(rotation, quarters * quarter) && (std::fmod(quarters, 2) == 0 || isRectangle(corners));
}

}  // namespace

// If there are beams, braces are ignored, because the beams cut them. A joint of braces only is tested like one of
// sloping beams.
static std::vector<const FamilyInstance*> getTestedMembers(const ADocument* doc, const CDJoinInfo& join) {
    std::vector<const FamilyInstance*> beams, braces;
    for (const EndInfo& info : join.getMembers())
        if (const auto* member = doc->getElementAs<FamilyInstance>(info.getElementId());
            member && StructJoinCleanup::shouldHaveJoinGeometryCleaned(member)) {
            // Members of other types, such as columns, are not tested. If nothing is left,
            // isConcreteJoinSupported returns true.
            if (member->getStructType() == StructuralType::Beam)
                beams.push_back(member);
            else if (member->getStructType() == StructuralType::Brace)
                braces.push_back(member);
        }
    return beams.empty() ? braces : beams;
}

bool isConcreteJoinSupported(const ADocument* doc, const CDJoinInfo& join) {
    std::optional<double> height;
    for (const FamilyInstance* beam : getTestedMembers(doc, join)) {
        const StructCurveDriverBase* driver = beam->getStructCurveDriverBase();
        const GCurve* curve = driver ? driver->getGeomCurve() : nullptr;
        if (!curve || (s_straightOnly && !asKindOf<const GLine>(curve)))
            return false;
        if (!height)
            height = curve->getEnd(0).z;
        Owner<GCurve> driving;
        Owner<GPolyCurve> profile;
        if (!almostEqual(curve->getEnd(0).z, *height) || !almostEqual(curve->getEnd(1).z, *height) ||
            !beam->getDrivingCurveAndProfilePolycurve(driving, profile, nullptr, ViewDetailLevel::Middle, false, true,
                                                      true, ProfilePosOnCurveDriver::None))
            return false;
        const std::optional<Corners> corners = findCorners(*profile);
        if (!corners || !isSupportedSection(*corners) ||
            !isSupportedRotation(driver->getUserRotationValue(beam), *corners))
            return false;
    }
    return true;
}
