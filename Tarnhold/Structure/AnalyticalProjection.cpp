// Projects the ends of analytical lines to planes, and fits a curve between two points. A member is analysed along its
// top, bottom or centre, along the line it was drawn with, or in a datum plane.
#define A_SOURCE "Elem\\StructAnalyticalModel"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/Plane.h"
#include "Formex/PlaneTools.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Loadwise/DLLAccess_Loadwise.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Positioning/GeomPosUtil.h"
#include "Structure/FamInstAnalyticalHelper.h"
#include "TovelDB/Document/ADocument.h"

#include <cmath>
#include <numbers>
#include <optional>

using Helper = FamInstAnalyticalHelper;
using Code = AnalyticalPlaneCode;

namespace {

// How far a curve is displaced from the middle of the member, in each of two directions. An empty
// optional around it means that the code isn't a side at all, which differs from the unshifted
// Shift{} that NoShift gives.
struct Shift {
    VCurveShiftDir::Enum vertical;
    HCurveShiftDir::Enum horizontal;
};

// The side of the member that a code stands for; empty for the location curve and for datum planes.
std::optional<Shift> findShift(AnalyticalDirection::Enum direction, int code) {
    // A code counts only in its own direction. HorizontalShift1 asked for vertically finds no
    // case, falls through to the empty result, and the callers then look it up as the id of a
    // plane.
    if (direction == AnalyticalDirection::Vertical)
        switch (code) {
            case Code::VerticalShift1:
                return Shift{VCurveShiftDir::Top, HCurveShiftDir::None};
            case Code::VerticalShift2:
                return Shift{VCurveShiftDir::Bottom, HCurveShiftDir::None};
            case Code::NoShift:
                return Shift{};
        }
    if (direction == AnalyticalDirection::Horizontal)
        switch (code) {
            case Code::HorizontalShift1:
                return Shift{VCurveShiftDir::None, HCurveShiftDir::Side1};
            case Code::HorizontalShift2:
                return Shift{VCurveShiftDir::None, HCurveShiftDir::Side2};
            case Code::NoShift:
                return Shift{};
        }
    return std::nullopt;
}

bool isLocationCurve(AnalyticalDirection::Enum direction, int code) {
    return (direction == AnalyticalDirection::Vertical && code == Code::LocationCurveVertical) ||
           (direction == AnalyticalDirection::Horizontal && code == Code::LocationCurveHorizontal);
}

// A plane along the curve at one end of the member. Its normal points up from the member, following its rotation, or
// sideways.
Owner<Plane> makePlaneAlong(const FamilyInstance& member, const GCurve* curve, int end,
                            AnalyticalDirection::Enum direction) {
    const FamInstCurveDriver* driver = member.getFamInstCurveDriver();
    XYZ origin, workPlaneNormal, at, along;
    // getSketchOrComputedPlaneParams returns an error code, so a nonzero result ends here without
    // a plane. The work plane's normal is needed as the starting direction for "up".
    if (!driver || !curve || FamInstUtil::getSketchOrComputedPlaneParams(&member, &origin, &workPlaneNormal, true))
        return nullptr;
    // The ends are given as normalized parameters: end 1 is 1.0 and any other value is the start.
    // The tangent is taken at that end, so the two ends of a curved member can get different
    // planes.
    curve->evaluate(end == 1 ? 1.0 : 0.0, true, &at, nullptr, &along);
    // Turns the normal about the tangent by the member's rotation, with the opposite sign. The
    // axis passes through the zero point because a direction is rotated here, not a position.
    const XYZ upwards = rotatePtAboutAxis(workPlaneNormal, XYZ(), along, -driver->getRotation());
    // For a level member along (1, 0, 0) with up (0, 0, 1), the vertical plane has the normal (0,
    // 0, 1) and the horizontal one has (0, -1, 0).
    return Owner<Plane>(new Plane(direction == AnalyticalDirection::Vertical ? upwards : vecCross(along, upwards), at));
}

// The tangent serves as the normal, so the plane cuts the curve squarely at this end. It fixes the
// position along the member, which the planes from makePlaneAlong leave open.
Owner<Plane> makePlaneAcross(const GCurve* curve, int end) {
    if (!curve)
        return nullptr;
    XYZ at, along;
    curve->evaluate(end == 1 ? 1.0 : 0.0, true, &at, nullptr, &along);
    return Owner<Plane>(new Plane(along, at));
}

}  // namespace

// ---- Planes --------------------------------------------------------------------------------------------------------

Owner<Plane> Helper::getAMPlane(const FamilyInstance* member, int end, AnalyticalDirection::Enum direction,
                                ElementId plane) {
    // Elements without geometric justification take their shifted curves from the curve driver,
    // the others from GeomPosUtil. The order of the tests below is the same in both branches.
    if (!GeomPosUtil::isGeomJustificationEnabledForElement(member))
        return getAMPlaneDeprecated(member, end, direction, plane);
    // This must be tested before findShift, which returns nothing for the location curve; its code
    // would otherwise be looked up as a datum plane.
    if (isLocationCurve(direction, plane.getInt())) {
        const FamInstCurveDriver* driver = member->getFamInstCurveDriver();
        return makePlaneAlong(*member, driver ? driver->getGeomCurve() : nullptr, end, direction);
    }
    const std::optional<Shift> shift = findShift(direction, plane.getInt());
    if (!shift)
        return getPlaneFromPlaneId(member, plane);
    Owner<GCurve> curve;
    // The result isn't tested here: if no curve was produced, the pointer stays null and
    // makePlaneAlong returns no plane.
    GeomPosUtil::getInsertionCurveShifted(member, curve, shift->vertical, shift->horizontal);
    return makePlaneAlong(*member, curve.get(), end, direction);
}

// Left and right are swapped for beams that are curved vertically.
Owner<Plane> Helper::getAMPlaneDeprecated(const FamilyInstance* member, int end, AnalyticalDirection::Enum direction,
                                          ElementId plane) {
    const FamInstCurveDriver* driver = member ? member->getFamInstCurveDriver() : nullptr;
    if (isLocationCurve(direction, plane.getInt()))
        return driver ? makePlaneAlong(*member, driver->getGeomCurve(), end, direction) : nullptr;
    std::optional<Shift> shift = findShift(direction, plane.getInt());
    if (!shift)
        return getPlaneFromPlaneId(member, plane);
    if (!driver)
        return nullptr;
    // The swap affects only sideways shifts: on such a beam, a request for Side1 asks the driver
    // for Side2. Vertical shifts and NoShift pass unchanged.
    if (shift->horizontal != HCurveShiftDir::None && driver->isVerticalCurvedBeam(member))
        shift->horizontal = shift->horizontal == HCurveShiftDir::Side1 ? HCurveShiftDir::Side2 : HCurveShiftDir::Side1;
    Owner<GCurve> curve;
    driver->getCenterCurve(member, curve, shift->vertical, shift->horizontal);
    return makePlaneAlong(*member, curve.get(), end, direction);
}

Owner<Plane> Helper::getAMEndPlane(const FamilyInstance* member, int end) {
    if (!GeomPosUtil::isGeomJustificationEnabledForElement(member))
        return getAMEndPlaneDeprecated(member, end);
    Owner<GCurve> curve;
    // A nonzero result from getInsertionCurveShifted is an error, and then there is no end plane.
    // The unshifted curve is used because a sideways or vertical shift isn't wanted for a cut
    // across the member.
    if (!member->getCurveDriver() ||
        GeomPosUtil::getInsertionCurveShifted(member, curve, VCurveShiftDir::None, HCurveShiftDir::None))
        return nullptr;
    return makePlaneAcross(curve.get(), end);
}

Owner<Plane> Helper::getAMEndPlaneDeprecated(const FamilyInstance* member, int end) {
    const CurveDriver* driver = member ? member->getCurveDriver() : nullptr;
    return makePlaneAcross(driver ? driver->getGeomCurve() : nullptr, end);
}

// Accepts the id of a datum plane or of a sketch plane and gives the caller its own copy of the
// geometry. Any other element, a missing one, or a nonzero error code from the getters gives null.
Owner<Plane> Helper::getPlaneFromPlaneId(const FamilyInstance* member, ElementId id) {
    const Element* element = member ? member->getDocument()->getElement(id) : nullptr;
    if (const auto* datum = asKindOf<const DatumPlane>(element)) {
        Plane plane;
        return datum->getDatumPlane(&plane, nullptr, nullptr) ? nullptr : Owner<Plane>(new Plane(plane));
    }
    XYZ normal, origin;
    const auto* sketchPlane = asKindOf<const SketchPlane>(element);
    if (!sketchPlane || sketchPlane->getNormFromPlaneRef(&normal) || sketchPlane->getOriginFromPlaneRef(&origin))
        return nullptr;
    return Owner<Plane>(new Plane(normal, origin));
}

// One plane fixes the sideways position, one the height and one the position along the member;
// when none are parallel, the three meet in a single point. Each may be null if it couldn't be
// made. The owners live until the call returns, so the raw pointers stay valid during it.
XYZ Helper::getProjectedAMPoint(const XYZ& point, const FamilyInstance* member, int end, ElementId planeY,
                                ElementId planeZ) {
    const Owner<Plane> sideways = getAMPlane(member, end, AnalyticalDirection::Horizontal, planeY),
                       upwards = getAMPlane(member, end, AnalyticalDirection::Vertical, planeZ),
                       across = getAMEndPlane(member, end);
    return projectAMPointToPlanesIntersection(point, sideways.get(), upwards.get(), across.get());
}

// ---- Lines ---------------------------------------------------------------------------------------------------------

Owner<GLine> Helper::createZeroLengthAnalyticalModelLine(const XYZ& point) {
    // The offset is applied on all three axes, so the line is about 8.7e-10 long. It is short
    // enough to stand for a point but still has two different ends and so a direction.
    constexpr double least = 5e-10;
    return Owner<GLine>(new GLine(point, point + XYZ(least, least, least)));
}

Owner<GLine> Helper::createAnalyticalModelLine(const XYZ (&points)[2]) {
    return vecAlmostEqual(points[0], points[1]) ? createZeroLengthAnalyticalModelLine(points[0])
                                                : Owner<GLine>(new GLine(points[0], points[1]));
}

namespace {

// The axis is used to build a frame around each of the two directions, so it must be parallel to
// neither. Two nonzero directions can rule out at most two of the three axes. For a = (0, 0, 3)
// and b = (1, 0, 0), the first axis fails because of a and (0, 1, 0) is returned.
XYZ chooseReferenceAxis(const XYZ& a, const XYZ& b) {
    for (const XYZ& axis : {XYZ(0, 0, 1), XYZ(0, 1, 0), XYZ(1, 0, 0)})
        if (!vecsAreParallel(a, axis) && !vecsAreParallel(b, axis))
            return axis;
    A_WARN("Analytical Model: no vector that is not parallel");
    return {1, 0, 0};
}

// The component of the reference perpendicular to the chord, as a unit vector.
XYZ perpendicularComponent(const XYZ& chord, const XYZ& reference) {
    // The double cross product removes the part of the reference that runs along the chord. Chord
    // (1, 0, 1) and reference (0, 0, 1) give (0, -1, 0) first and then (-1, 0, 1), which is square
    // to the chord and leans towards the reference. Its length depends on the chord, hence the
    // normalization.
    XYZ square = vecCross(vecCross(chord, reference), chord);
    if (vecUnit(&square))
        A_WARN("Analytical vectors are parallel");
    return square;
}

// The third axis is the cross product of the first two, which makes the frame right-handed. Two
// such frames differ by a rotation and a move, so going from one to the other can't mirror the
// curve.
Trf makeFrame(const XYZ& origin, const XYZ& chord, const XYZ& reference) {
    const XYZ x = chord.unit(), y = perpendicularComponent(chord, reference);
    return Trf(x, y, vecCross(x, y), origin);
}

}  // namespace

// A closed curve has no chord, so it is only moved.
Owner<GCurve> Helper::fitAnalyticalModelCurveToPoints(const GCurve* curve, const XYZ (&points)[2]) {
    XYZ ends[2];
    if (curve)
        curve->getEnds(ends);
    const bool isClosed = curve && vecAlmostEqual(ends[0], ends[1]);
    // Coinciding target points normally leave nothing to fit. A closed curve is the exception: its
    // own ends coincide as well, so it is kept and moved further down.
    if (vecAlmostEqual(points[0], points[1]) && !isClosed)
        return createZeroLengthAnalyticalModelLine(points[0]);
    Owner<GCurve> fitted = curve ? curve->copy() : nullptr;
    if (!fitted) {
        A_WARN(curve ? "Could not copy Analytical Model curve. Returning line."
                     : "Provided Analytical Model curve is not a curve. Returning line.");
        return createAnalyticalModelLine(points);
    }
    if (isClosed) {
        // Only the first target point counts for a closed curve; its size and orientation stay as
        // they are.
        fitted->move(points[0] - ends[0]);
        return fitted;
    }
    // Both frames use the same reference, so the curve doesn't roll about its chord more than the
    // change of direction requires. With separate references, an arc could end up bulging to
    // another side.
    const XYZ chord = ends[1] - ends[0], target = points[1] - points[0], reference = chooseReferenceAxis(chord, target);
    Trf way;
    // Takes the start of the curve to the first point and turns the chord towards the second. The
    // length isn't changed by this, so the far end may still miss its point.
    Trf::findTrf(makeFrame(ends[0], chord, reference), makeFrame(points[0], target, reference), &way);
    fitted->transform(way);
    const double length = vecLength(chord), targetLength = vecLength(target);
    if (std::fabs(targetLength - length) > kVecTolerance) {
        Trf scale;
        scale.scaleLeft(targetLength / length);
        // Read from right to left: move the first point to zero, scale, and move back, so the
        // start that was already placed stays put. A chord of 4 and a target of 6 give a factor of
        // 1.5, and the end moves from 4 to 6 along the chord. The scaling is uniform, so an arc
        // remains an arc with 1.5 times the radius. The division can rely on a real length because
        // closed curves have returned earlier.
        fitted->transform(Trf::translation(points[0]) * scale * Trf::translation(-points[0]));
    }
    return fitted;
}

void Helper::getNoAutoAdjustCurve(const FamilyInstance* member, Owner<GCurve>* curve) {
    if (!member || !curve)
        return;
    // Emptied before the type is examined, so a member that is neither column nor beam yields null
    // and not whatever the caller had in it.
    curve->reset();
    const StructuralType::Enum type = member->getStructType();
    const DLLAccess_Loadwise& analysis = DLLAccess_Loadwise::getInstance();
    if (type == StructuralType::Column || type == StructuralType::Beam)
        analysis.getNoAutoAdjustCurve(member, curve);
}
