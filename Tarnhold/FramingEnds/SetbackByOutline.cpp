// Set-backs of bent members, of members that end at bent ones, and at mitres. The outlines of both elements are
// projected to the plane in which they meet; the member ends where its edges cross those of the other.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/CurveTools.h"
#include "FramingEnds/EndSetback.h"
#include "FramingEnds/SetbackInfo.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Positioning/GeomPosTools.h"
#include "TovelDB/Document/ADocument.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/VWall.h"

#include <algorithm>

namespace {

// Lower bound for a setback found at a mitre, so that a successful result there is never zero.
constexpr double kSmallest = 2e-9;

double getLengthFromEnd(const GCurve& curve, int end, double param) {
    return GeomPosTools::getLengthBetween(curve, curve.getEndParam(end), param);
}

// The parameter of the point's projection. False if the point projects outside the curve.
bool findOnCurve(const GCurve& curve, const XYZ& point, double* param, Err* err) {
    // A failed projection and a foot beyond the curve's ends both return false; callers must look
    // at err to tell them apart.
    bool isOnCurve = false;
    *err = curve.projectPoint(point, nullptr, param, false, &isOnCurve);
    return !*err && isOnCurve;
}

Err getPlaneOf(const FamilyInstance* inst, Plane* plane) {
    XYZ origin, normal;
    if (!inst || FamInstUtil::getSketchOrComputedPlaneParams(inst, &origin, &normal, true))
        return Err_Failure;
    return plane->setArbitraryPlane(normal, origin) ? Err_Failure : Err_Success;
}

// Projects both outlines to the plane, and finds where edges of the member cross the edges of the other that its centre
// curve runs into. Err_NotApplicable if there are no crossings.
Err findCrossings(SetbackInfo& member, SetbackInfo& joined, const Plane& plane, const XYZ& near, int end,
                  bool withinOther, Arr<XYZ>* crossings) {
    // Projecting replaces the curves held by both objects, centre curves included. Everything
    // below therefore works in the plane of the join, and callers that still need the spatial
    // centre curves must copy them before this call.
    member.projectDefiningCurves(plane);
    joined.projectDefiningCurves(plane);
    Arr<const GCurve*> crossed;
    // The kept pointers refer to curves owned by joined, so joined must not be projected again
    // while they are in use.
    if (member.getCurves().empty() || joined.getCurves().empty() || member.filterCurves(joined.getCurves(), &crossed))
        return Err_Failure;
    for (const GCurve* other : crossed)
        for (const GCurve* edge : member.getCurves()) {
            XYZ point;
            // Edges can be null after a failed projection, hence the test. The sense check drops
            // crossings where the two edges pass each other the opposite way from the centre
            // curves.
            if (edge && intersectCurvesNearPnt(*other, *edge, near, withinOther, false, &point) &&
                isSameCrossingSense(edge, member.getCenterCurve(), other, joined.getCenterCurve(), point, end))
                crossings->append(point);
        }
    return crossings->empty() ? Err_NotApplicable : Err_Success;
}

// Anything that is neither a wall nor a family instance counts as not structural.
bool isStructural(const Element& element) {
    if (const auto* wall = asKindOf<const VWall>(&element))
        return wall->isStructural_(false);
    const auto* inst = asKindOf<const FamilyInstance>(&element);
    return inst && inst->getStructType() != StructuralType::NonStructural;
}

// The range test matters because getOtherEndAtJoin gives -1 when it finds no matching end, and
// that value is passed straight in here.
bool isMitered(const FamilyInstance* inst, int end) {
    return (end == 0 || end == 1) && DLLAccess_Trussel::getInstance().isMiterCandidate(inst, end, true);
}

}  // namespace

// Gives the end at which the other element takes part in the joint, or -1 if it isn't listed
// there. Without a curve driver the list stays empty, so the result is -1 as well.
int getOtherEndAtJoin(const FamilyInstance* inst, int end, ElementId other) {
    Arr<EndInfo> joint;
    if (inst->getFamInstCurveDriver())
        FamInstUtil::getLogicalEndJoins(inst, end, &joint, false);
    const EndInfo* found =
        std::find_if(joint.begin(), joint.end(), [&](const EndInfo& info) { return info.getElementId() == other; });
    return found == joint.end() ? -1 : found->getEnd();
}

// ---- Choosing the method -------------------------------------------------------------------------------------------

Err FamInstCurveDriver::computeSetback(const FamilyInstance* inst, int end, ElementId other, double* setback,
                                       double* stick) const {
    // A null inst leaves element null, so the single test below covers both a missing member and
    // an unknown id.
    const Element* element = inst ? inst->getDocument()->getElement(other) : nullptr;
    if (!element || !setback || (end != 0 && end != 1))
        return Err_InvalidInput;
    const auto give = [&](const EndSetback& result) {
        *setback = result.solid;
        if (stick)
            *stick = result.stick;
        return Err_Success;
    };
    const auto* joinedInst = asKindOf<const FamilyInstance>(element);
    const bool isBeam = inst->getStructType() == StructuralType::Beam;
    // The mitre method is tried first, and only for beams that are not mitred themselves, not
    // attached to a wall and not modelled in place. Any error from it is dropped, and the outline
    // method below gets its turn.
    if (joinedInst && joinedInst->getFamInstCurveDriver() && isBeam && !isAttachedToWall(inst, end, nullptr) &&
        !inst->isInPlaceStructuralFraming() && !isMitered(inst, end)) {
        const int otherEnd = getOtherEndAtJoin(inst, end, other);
        EndSetback result;
        if (isMitered(joinedInst, otherEnd) && !computeSetbackAtMiterJoin(inst, joinedInst, end, otherEnd, &result))
            return give(result);
    }
    // From here on, members other than beams are handled only by drivers of version 9 or higher.
    if (!isBeam && m_version < 9)
        return Err_NotFound;
    Owner<GCurve> center;
    if (const Err err = getCenterCurve(inst, center, VCurveShiftDir::None, HCurveShiftDir::None))
        return err;
    // A straight member needs this method only if it ends at a bent beam. Against a wall, a column
    // or another straight beam the answer is Err_NotFound, with the outputs untouched. A bent
    // member passes on whatever the other element's shape.
    if (asKindOf<const GLine>(center.get())) {
        const FamInstCurveDriver* driver = joinedInst ? joinedInst->getFamInstCurveDriver() : nullptr;
        if (!driver || joinedInst->getStructType() != StructuralType::Beam)
            return Err_NotFound;
        Owner<GCurve> theirs;
        if (const Err err = driver->getCenterCurve(joinedInst, theirs, VCurveShiftDir::None, HCurveShiftDir::None))
            return err;
        if (asKindOf<const GLine>(theirs.get()))
            return Err_NotFound;
    }
    // The outputs are zeroed before the remaining checks, so the errors returned below come with a
    // zero setback, unlike those above, which leave the caller's values as they were.
    give({0.0, 0.0});
    if (!isStructural(*element))
        return Err_NotApplicable;
    // A bent beam that is merged with its neighbour at the joint gets no setback.
    if (isCurvedBeam(inst) && StructJoinCleanup::areMergedWhereTheyMeet(inst, element))
        return Err_NotApplicable;
    SetbackInfo member(inst), joined(element);
    if (const Err err = member.determineCurves())
        return err;
    if (const Err err = joined.determineCurves())
        return err;
    // An Err_NotApplicable for outlines that don't cross turns into Err_Failure here; the setback
    // is zero in that case.
    return computeSetbackData(member, joined, end, setback, stick) ? Err_Failure : Err_Success;
}

// ---- From two outlines ---------------------------------------------------------------------------------------------

namespace {

// The plane in which two curves meet. A member that is parallel to the other, or runs straight into a vertical column,
// uses its own plane.
Err findJoinPlane(const SetbackInfo& member, const SetbackInfo& joined, const XYZ& own, const XYZ& theirs,
                  const XYZ& point, Plane* plane) {
    const auto* other = asKindOf<const FamilyInstance>(joined.getElement());
    const bool isUprightColumn = other && other->getStructType() == StructuralType::Column && !other->getCurveDriver();
    // If what remains after splitting one direction along the other has no horizontal part, both
    // lines lie in one vertical plane. The member's own plane is then used instead of the one
    // spanned by the two directions, except at an upright column.
    XYZ across;
    vecDecompose(own, theirs, nullptr, &across);
    const bool isAbove = !isUprightColumn && std::abs(across.x) <= kVecTolerance && std::abs(across.y) <= kVecTolerance;
    // The cross product of parallel directions vanishes and gives no normal, so they can't span a
    // plane.
    if (!isAbove && !vecsAreParallel(own, theirs))
        return plane->setArbitraryPlane(vecCross(own, theirs), point);
    return getPlaneOf(asKindOf<const FamilyInstance>(member.getElement()), plane);
}

}  // namespace

// Takes the longest distance from the member's end to a usable crossing of the outlines. Both
// infos need their curves determined beforehand, and both hold projected curves afterwards, so
// they can't serve for a second join in another plane.
Err FamInstCurveDriver::computeSetbackData(SetbackInfo& member, SetbackInfo& joined, int end, double* setback,
                                           double* stick) {
    if (!setback || (end != 0 && end != 1))
        return Err_InvalidInput;
    *setback = 0.0;
    if (stick)
        *stick = 0.0;
    if (!member.getCenterCurve() || !joined.getCenterCurve())
        return Err_Failure;
    // Copied before findCrossings flattens the originals: the setback is measured along the true
    // centre curve, not along its projection.
    const Owner<GCurve> center = member.getCenterCurve()->copy(), theirs = joined.getCenterCurve()->copy();
    const XYZ point = center->getEnd(end);
    double param = 0.0;
    // The other member may be met anywhere along its length, so its direction is taken at the
    // point nearest to this member's end.
    if (theirs->projectPoint(point, nullptr, &param))
        return Err_Failure;
    Plane plane;
    if (findJoinPlane(member, joined, center->getTangent(end), theirs->getTangent(param, false), point, &plane))
        return Err_Failure;
    Arr<XYZ> crossings;
    if (const Err err = findCrossings(member, joined, plane, point, end, true, &crossings))
        return err;
    // Stays zero, with success, if crossings exist but none of them projects onto the centre
    // curve.
    double longest = 0.0;
    for (const XYZ& crossing : crossings) {
        Err err = Err_Success;
        // A crossing beyond the projected centre curve is ignored. An error at this step doesn't
        // reject it; the test against the spatial curve below then decides alone.
        bool isOn = findOnCurve(*member.getCenterCurve(), crossing, &param, &err);
        if (!isOn && !err)
            continue;
        isOn = findOnCurve(*center, crossing, &param, &err);
        if (err)
            return Err_Failure;
        if (isOn)
            longest = std::max(longest, getLengthFromEnd(*center, end, param));
    }
    *setback = longest;
    if (stick)
        *stick = longest;
    return Err_Success;
}

// ---- At a mitre ----------------------------------------------------------------------------------------------------

namespace {

// The line across a mitre, between the two members that share it.
struct Miter {
    // Filled by checkMiterAtJoin, and read only if that call reports a mitre.
    XYZ points[2];
    XYZ getMiterDirection() const { return points[1] - points[0]; }
};

// The corner of the outline where the mitre begins, on the inner side of the member.
Err findInnerCorner(const SetbackInfo& joined, const GCurve& theirs, int otherEnd, const Miter& miter, const XYZ& own,
                    const XYZ& along, XYZ* corner) {
    double params[2];
    for (int i = 0; i < 2; ++i)
        if (theirs.projectPoint(miter.points[i], nullptr, &params[i]))
            return Err_Failure;
    // Picks the mitre point that projects furthest towards the shared end of the other member.
    // With parameters 0.2 and 0.5, end 0 takes the first point and end 1 the second.
    const bool isSecond = otherEnd == 0 ? params[1] < params[0] + kVecTolerance : params[1] > params[0] + kVecTolerance;
    Arr<XYZ> corners;
    // The search direction is square to both the other member and the mitre line, so it finds the
    // two outline edges on either side of the mitre point. Success guarantees exactly two corners,
    // which the indexing below relies on.
    if (getDefiningCurvePointsAlong(joined, miter.points[isSecond], vecCross(along, miter.getMiterDirection()),
                                    &corners))
        return Err_Failure;
    *corner = vecDot(corners[1] - corners[0], own) > 0 ? corners[0] : corners[1];
    return Err_Success;
}

// Whether the point is between opposite edges of the member.
Err liesWithin(const SetbackInfo& member, const XYZ& point, bool* isWithin) {
    *isWithin = false;
    // The first edge is the reference that the others are compared with, so it must exist.
    if (member.getCurves().empty() || !member.getCurves()[0])
        return A_WARNED(Err_Failure, member.getCurves().empty() ? "can not get the beam boundary curves"
                                                                : "can not get the first boundary curve");
    XYZ first;
    if (member.getCurves()[0]->projectPoint(point, &first))
        return Err_Failure;
    first = first - point;
    // A point on the first edge itself has no side, so the loop is skipped and the point counts as
    // not within.
    for (int i = 1; !vecIsNull(first) && i < member.getCurves().size(); ++i) {
        XYZ foot;
        bool isOnCurve = false;
        if (!member.getCurves()[i] || member.getCurves()[i]->projectPoint(point, &foot, nullptr, false, &isOnCurve))
            return Err_Failure;
        if (!isOnCurve || vecIsNull(foot - point))
            break;
        // Feet in opposite directions enclose the point: with one 2 to the left and the other 1 to
        // the right, the dot product is -2. The first such edge settles it.
        if (vecDot(foot - point, first) < 0) {
            *isWithin = true;
            break;
        }
    }
    return Err_Success;
}

}  // namespace

// Handles a member that isn't mitred itself but meets one that is. Lengths come from the corner of
// the mitre if that lies inside the member, otherwise from the deepest crossing of the outlines.
Err computeSetbackAtMiterJoin(const FamilyInstance* inst, const FamilyInstance* other, int end, int otherEnd,
                              EndSetback* setback) {
    if (!inst || !other || !setback)
        return A_WARNED(Err_InvalidInput, "Bad arguments");
    if (!isMitered(other, otherEnd) || isMitered(inst, end))
        return Err_InvalidInput;
    if (inst->structMaterial() == StructuralMaterialType::Concrete)
        return Err_NotApplicable;
    bool isMiter = false;
    Miter miter;
    if (FamInstCurveDriver::checkMiterAtJoin(inst, end, &isMiter, miter.points, nullptr))
        return Err_Failure;
    if (!inst->getFamInstCurveDriver() || !other->getFamInstCurveDriver())
        return A_WARNED(Err_InvalidInput, "Bad arguments");
    SetbackInfo member(inst), joined(other);
    if (const Err err = member.determineCurves())
        return err;
    if (const Err err = joined.determineCurves())
        return err;
    // The copies keep the spatial curves for measuring, since findCrossings projects the
    // originals. Both exist because determineCurves succeeded.
    const Owner<GCurve> center = member.getCenterCurve()->copy(), theirs = joined.getCenterCurve()->copy();
    const XYZ point = center->getEnd(end);
    const XYZ own = end == 0 ? -center->getTangent(0) : center->getTangent(1);  // pointing out of the member
    const XYZ along = otherEnd == 0 ? -theirs->getTangent(0) : theirs->getTangent(1);
    const bool areParallel = vecsAreParallel(own, along) != 0;
    Plane plane;
    // Parallel members span no plane, so a sketch or computed plane stands in: the member's own if
    // there is a mitre, else the other's.
    if (areParallel ? getPlaneOf(isMiter ? inst : other, &plane) : plane.setArbitraryPlane(vecCross(own, along), point))
        return Err_Failure;
    const auto give = [&](double length) {
        *setback = {std::max(length, kSmallest), std::max(length, kSmallest)};
        return Err_Success;
    };
    if (!isMiter && areParallel)
        return give(kSmallest);
    if (!isMiter && areAlmostCollinear(own, along))
        return Err_NotApplicable;  // the other member ends at the joint, too

    const bool areOpposite = vecDot(own, along) < 0;
    bool isOnSameSide = false;
    if (isMiter) {
        XYZ corner;
        bool isWithin = false;
        if (findInnerCorner(joined, *theirs, otherEnd, miter, own, along, &corner) ||
            liesWithin(member, corner, &isWithin))
            return Err_Failure;
        // Lies in the plane of the join, square to the mitre line. Equal signs of both dot
        // products mean that the two members point to the same side of that line.
        const XYZ square = vecCross(miter.getMiterDirection(), plane.getNorm());
        isOnSameSide = vecDot(along, square) * vecDot(own, square) > kVecTolerance;
        // The corner of the mitre sets the length directly here, without any crossing of outlines.
        if (isWithin && vecDot(own, along) <= 0) {
            double param = 0.0;
            return center->projectPoint(corner, nullptr, &param) ? Err_NotApplicable
                                                                 : give(getLengthFromEnd(*center, end, param));
        }
    }
    Arr<XYZ> crossings;
    // At a mitre with the members on different sides the flag is always true. Otherwise it follows
    // the angle: for outward directions (1, 0) and (-0.7, 0.7) the dot product is -0.7, and the
    // flag is false.
    const bool withinOther = isMiter && !isOnSameSide ? true : !areOpposite;
    if (const Err err = findCrossings(member, joined, plane, point, end, withinOther, &crossings))
        return err;
    // Starts at the end itself, so that without a usable crossing the length below is zero and the
    // result is Err_NotApplicable.
    double furthest = center->getEndParam(end);
    for (const XYZ& crossing : crossings) {
        double param = 0.0;
        Err err = Err_Success;
        const bool isOn = findOnCurve(*center, crossing, &param, &err);
        if (err)
            return Err_Failure;
        // The deepest crossing wins, which is the highest parameter at end 0 and the lowest at end
        // 1.
        if (isOn && (end == 0 ? param >= furthest + kVecTolerance : param <= furthest + kVecTolerance))
            furthest = param;
    }
    const double length = getLengthFromEnd(*center, end, furthest);
    return length > kVecTolerance ? give(length) : Err_NotApplicable;  // both are below their lines, like rafters
}
