// Finds the plane in which two members meet end to end and adds it as a face to a target geometry.
// buildEndJoinTargetFace asks getMiterCornerPoints for the mitre's corners and turns them into a
// plane through findMiterPlane. If the answer is Err_SquareCutWanted, it builds a plane across the
// member's end instead.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/MiterCut.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"

Err getMiterCornerPoints(const FamilyInstance* inst, int end, const FamilyInstance* other, int otherEnd,
                         double (&corners)[6]) {
    if (!inst || !other || isSide(end) || isSide(otherEnd))
        return Err_InvalidInput;
    if (!inst->getFamInstCurveDriver() || !other->getFamInstCurveDriver())
        return Err_Failure;
    XYZ points[2];
    // The Err is passed on unchanged because buildEndJoinTargetFace tells a square cut from a
    // failure by it. The corners stay unwritten in that case.
    if (const Err err = getMiterCorners(inst, end, other, otherEnd, points))
        return err;
    // Index 4, for example, is the y of the second point: 4 / 3 = 1 and 4 % 3 = 1.
    for (int i = 0; i < 6; ++i)
        corners[i] = points[i / 3].data()[i % 3];
    return Err_Success;
}

Err AdjustEndGStep::getCurvesForJoin(const OwnerArr<GCurve>& curves, const GCurve* center, const int& end,
                                     const double (&normal)[3], const GCurve** first, const GCurve** second) {
    return getOutermostCurves(curves, center, end, XYZ(normal), first, second);
}

namespace {

Owner<GCurve> getMiddle(const FamilyInstance* inst) {
    Owner<GCurve> curve;
    return inst->getFamInstCurveDriver()->getCenterCurve(inst, curve, VCurveShiftDir::None, HCurveShiftDir::None)
               ? nullptr
               : std::move(curve);
}

// The plane contains both corners and the upward direction of the members. Its normal points into the first member.
bool findMiterPlane(const FamilyInstance* inst, int end, const FamilyInstance* other, int otherEnd,
                    const double (&corners)[6], Plane* plane) {
    const XYZ second(corners + 3);
    XYZ along = XYZ(corners) - second;
    const Owner<GCurve> middle = getMiddle(inst), otherMiddle = getMiddle(other);
    if (vecUnit(&along) || !middle || !otherMiddle)
        return false;
    // Tangents run from end 0 to end 1, so the one at end 0 is negated to point out of the member.
    const XYZ outward = end == 0 ? -middle->getTangent(0) : middle->getTangent(1);
    XYZ upright = vecCross(outward, otherMiddle->getTangent(otherEnd));
    // Parallel members have no cross product to normalise, so no upright direction and no plane
    // can be found.
    if (vecUnit(&upright))
        return false;
    // The sign depends on the order of the corners, hence the flip. With outward (1, 0, 0),
    // upright (0, 0, 1) and along (-1, -1, 0) / √2, the normal (1, -1, 0) / √2 points outward and
    // is negated.
    const XYZ normal = vecCross(upright, along);
    *plane = Plane(vecDot(outward, normal) > kVecTolerance ? -normal : normal, second);
    return true;
}

}  // namespace

Err buildEndJoinTargetFace(int, const FamilyInstance* inst, int end, EndInfoListRef records, Geometry* target,
                           int otherIndex) {
    if (!A_ASSERT(inst && target && otherIndex >= 0 && otherIndex < records.size()))
        return Err_Failure;
    const EndInfo& info = records[otherIndex];
    const auto* other = inst->getDocument()->getElementAs<FamilyInstance>(info.getElementId());
    double corners[6];
    const Err err = getMiterCornerPoints(inst, end, other, info.getEnd(), corners);
    Plane plane;
    // This case has to come before the general error test, which would reject it.
    if (err == Err_SquareCutWanted) {
        const Owner<GCurve> middle = getMiddle(inst);
        if (!middle)
            return Err_Failure;
        const XYZ outward = end == 0 ? -middle->getTangent(0) : middle->getTangent(1);
        plane = Plane(outward, inst->getCurveDriver()->getCurve()->getEnd(end));
    } else if (err || !findMiterPlane(inst, end, other, info.getEnd(), corners, &plane)) {
        return Err_Failure;
    }
    // The square plane's normal points out of the member and the mitre plane's into it; the second
    // argument tells the face which of the two it gets.
    target->acquireFace(Owner<Face>(new Face(plane.copy(false), err == Err_SquareCutWanted)));
    return Err_Success;
}
