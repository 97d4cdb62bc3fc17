// Changes of the driving curve of framing: its ends are moved, and it follows its sketch plane and its level.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FramingSteps.h"
#include "CurveDrivers/FramingWarnings.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDUtil.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Project/SymbolIdMgr.h"

#include <algorithm>

namespace {

// The offset along the normal is turned back into a vector so that vecIsNull applies its
// tolerance. With a unit normal, the length of that vector is the distance from the plane.
bool liesInPlane(const XYZ& point, const XYZ& origin, const XYZ& normal) {
    return vecIsNull(vecDot(point - origin, normal) * normal);
}

// The plane normal of a member without a sketch plane after its chord has been rotated.
XYZ getComputedNormal(const XYZ& chord, const XYZ& normal, bool isUpright) {
    if (isUpright) {
        // Turning the horizontal part of the chord by 90 degrees gives a horizontal normal: chord
        // (3, 4, 5) gives (-0.8, 0.6, 0). A vertical chord has no horizontal part, so the old
        // normal is kept.
        XYZ across(-chord.y, chord.x, 0);
        if (vecUnit(&across))
            return normal;
        // Both signs are perpendicular to the chord; taking the one on the side of the old normal
        // keeps the member from flipping over.
        return vecDot(across, normal) < 0 ? -across : across;
    }
    // This is perpendicular to the chord and its z is not negative: chord (1, 0, 1) gives (-1, 0,
    // 1) before it is made a unit vector. For a vertical chord it is null, and the horizontal part
    // of the old normal serves instead.
    XYZ up(-chord.z * chord.x, -chord.z * chord.y, chord.x * chord.x + chord.y * chord.y);
    return vecUnit(&up) ? XYZ(normal.x, normal.y, 0) : up;
}

}  // namespace

// Moves one end while the other stays put. A line takes the new end directly; another curve is
// rotated and scaled as a whole, so it stays similar to its old shape. Without a given normal, the
// plane is looked up from the instance.
Err FamInstCurveDriver::transformCurveForNewEnd(const FamilyInstance* inst, GCurve* curve, int end, const XYZ& newEnd,
                                                const XYZ* normal) const {
    if (!inst || !curve || (end != 0 && end != 1))
        return Err_InvalidInput;
    if (curve->curveType() == CurveType::Line) {
        auto* line = asKindOf<GLine>(curve);
        if (!line)
            return A_WARNED(Err_Failure, "Fake line");
        line->setEnd(end, newEnd);
        return Err_Success;
    }
    XYZ planeNormal;
    if (normal)
        planeNormal = *normal;
    else if (FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, &planeNormal, true))
        return A_WARNED(Err_Failure, "Cannot get work-plane normal for curve");
    const XYZ fixed = curve->getEnd(1 - end), moving = curve->getEnd(end);
    XYZ before = moving - fixed, after = newEnd - fixed;
    // Taken before vecUnit normalizes the chord, because the scale below needs the real length.
    const double length = vecLength(after);
    // A chord without length has no direction. Leaving here also keeps the later division by the
    // old length from meeting zero.
    if (vecUnit(&before) || vecUnit(&after))
        return A_WARNED(Err_Failure, "Bad orig dir vec");
    XYZ wanted = planeNormal;
    const bool isUprightBrace =
        inst->getStructType() == StructuralType::Brace && std::abs(planeNormal.z) <= kVecTolerance;
    // Only a computed plane may turn with the chord; a fixed sketch plane must already contain the
    // new end.
    if (hasComputedSketchPlane(inst))
        wanted = getComputedNormal(after, planeNormal, isUprightBrace || isVerticalCurvedBeam(inst));
    else if (!liesInPlane(newEnd, moving, planeNormal))
        return A_WARNED(Err_Failure, "End point is out of plane for a fixed sketch plane");

    // Rotates the chord to its new direction, then rotates the curve about the chord into its plane, and scales it.
    const bool keepsPlane = vecAlmostEqual(wanted, planeNormal);
    // In an unchanged plane the chord turns about the plane normal. Otherwise it turns about the
    // cross product of both directions, and if they are parallel the plane normal remains the
    // axis.
    XYZ axis = planeNormal, crossing;
    if (!keepsPlane && !vecCrossUnit(before, after, &crossing))
        axis = crossing;
    Trf change, tilt;
    if (change.setToRotation(axis, vecAngle(before, after, axis)) ||
        (!keepsPlane && tilt.setToRotation(after, vecAngle(change.mapVector(planeNormal), wanted, after))))
        return A_WARNED(Err_Failure, "Rotation transform failed");
    // The fixed end is brought to the origin, the curve is scaled and rotated there, and then it
    // is moved back. A chord that grows from 10 to 15 scales by 1.5, and so does the bulge of an
    // arc.
    change = Trf::translation(fixed) * tilt * change;
    change.scaleRight(length / vecDist(moving, fixed));
    return curve->transform(change * Trf::translation(-fixed)) ? A_WARNED(Err_Failure, "Scaling transform failed")
                                                               : Err_Success;
}

Err FamInstCurveDriver::leaveSketchPlaneUnlessIn(FamilyInstance* inst, const XYZ& point, bool warn) {
    if (hasComputedSketchPlane(inst))
        return Err_Success;
    XYZ origin, normal;
    if (FamInstUtil::getSketchOrComputedPlaneParams(inst, &origin, &normal, true))
        return A_WARNED(Err_Failure, "Can't get curve work-plane");
    if (liesInPlane(point, origin, normal))
        return Err_Success;
    // Read before detaching, because the warning names the plane that was left.
    const ElementId plane = inst->getAssocSketchPlaneId();
    dissociateFromSketchPlane(inst);
    if (warn)
        DetachFromSketchPlaneWarning(inst->getId(), plane).updateWarning(inst->getDocument(), true);
    return Err_Success;
}

Err FamInstCurveDriver::setCurveEnd(FamilyInstance* inst, int end, const XYZ& point, bool warnOnDetach) {
    if (!inst || (end != 0 && end != 1))
        return Err_InvalidInput;
    const EarlierCalls::Whole call(inst->getDocument());
    // Detaching comes first, since transformCurveForNewEnd refuses a point outside a fixed sketch
    // plane.
    if (const Err err = leaveSketchPlaneUnlessIn(inst, point, warnOnDetach))
        return err;
    if (!getCurve())
        return A_WARNED(Err_Failure, "No curve in family instance");
    if (getCurve()->curveType() == CurveType::Line)
        return CDUtil::setLineEnd(inst, end, point);
    // Working on a copy leaves the driver's own curve unchanged if the transform fails.
    Owner<GCurve> curve = getCurve()->copy();
    const Err err = transformCurveForNewEnd(inst, curve.get(), end, point, nullptr);
    return err ? err : setCurve(inst, std::move(curve), true, true);
}

// ---- Following the sketch plane ------------------------------------------------------------------------------------

Err FamInstCurveDriver::regenForSketchPlane(Element* element) {
    auto* inst = asKindOf<FamilyInstance>(element);
    if (!A_ASSERT(inst && inst->getCurveDriver() == this))
        return Err_InvalidInput;
    if (!inst->shouldHaveAssocSketchPlane())
        return Err_Success;
    ADocument* doc = inst->getDocument();
    const auto* plane = doc->getElementAs<SketchPlane>(inst->getAssocSketchPlaneId());
    if (!plane)
        return hasComputedSketchPlane(inst) ? Err_Success : A_WARNED(Err_Failure, "No sketchplane in faminst!");
    followSketchPlane(inst, *plane);

    XYZ origin, normal, ends[2], feet[2];
    double ways[2] = {};
    if (inst->getSketchPlaneParams(&origin, &normal) || getEnds(&ends[0], &ends[1]))
        return Err_Failure;
    // Each end keeps its plan position and moves only vertically; the signed way tells how far it
    // was off the plane.
    for (int end = 0; end < 2; ++end)
        if (const Err err = FamInstUtil::projectVerticalyOntoPlane(origin, normal, ends[end], &feet[end], &ways[end]))
            return err;
    // Both ends of a vertical member land on the same point of a sloping plane. Moving them 0.01
    // down and up leaves a length of 0.02.
    if (vecAlmostEqual(feet[0], feet[1])) {  // the member must keep some length
        feet[0].z -= 0.01;
        feet[1].z += 0.01;
    }
    const auto isOff = [&](int end) { return std::abs(ways[end]) > kVecTolerance; };
    // A line gets both ends in one step, while another curve is rebuilt for each end that is off.
    // Ends within the tolerance cause no change to the curve.
    if (asKindOf<const GLine>(getCurve())) {
        if (isOff(0) || isOff(1))
            CDUtil::setLineEnds(inst, feet[0], feet[1]);
    } else {
        for (int end = 0; end < 2; ++end)
            if (isOff(end))
                setCurveEnd(inst, end, feet[end], false);
    }
    XYZ place, lifted;
    double way = 0.0;
    inst->getInstanceOrigin(&place);
    if (!FamInstUtil::projectVerticalyOntoPlane(origin, normal, place, &lifted, &way) && way > kVecTolerance)
        inst->setInstanceOrigin(lifted);
    // A normal without z means an upright plane. The beam leaves it through a callback after
    // execution, not during this regeneration.
    if (inst->getStructType() == StructuralType::Beam && std::abs(normal.z) <= kVecTolerance)
        doc->postAfterExecutionCallback(new DetachFromSketchPlaneCB(inst->getId(), -1, XYZ()), nullptr);
    return Err_Success;
}

// ---- The reference level -------------------------------------------------------------------------------------------

void FamInstCurveDriver::setRefLevelId(FamilyInstance* inst, ElementId levelId, bool useDefault) {
    ADocument* doc = inst->getDocument();
    const SymbolIdMgr* defaults = doc ? getSymbolIdMgr(doc) : nullptr;
    const auto store = [&](ElementId id) {
        if (id == m_refLevelId)
            return;
        inst->preTouch();
        m_refLevelId = id;
    };
    const bool searches = !levelId.isValid() && useDefault;
    // The document's default level is stored first and stays if the search below finds nothing.
    // The search uses the lower end: with ends at 3 and 5 it starts from 3.
    store(searches && defaults ? defaults->getDefaultElementTypeId(ElementTypeGroup::Level) : levelId);
    if (!doc || !hasComputedSketchPlane(inst))
        return;
    XYZ start, end;
    if (searches && !getEnds(&start, &end))
        if (const ElementId found = findRefLevel(*inst, std::min(start.z, end.z)); found.isValid())
            store(found);
    updateRefLevelElev(inst);
}

// Keeps a copy of the level's elevation. Without a level the last value stays, and a difference
// within the tolerance does not touch the instance.
void FamInstCurveDriver::updateRefLevelElev(FamilyInstance* inst) {
    const ADocument* doc = inst->getDocument();
    const auto* level = doc ? doc->getElementAs<Level>(m_refLevelId) : nullptr;
    if (!level || std::abs(level->getElevation() - m_refLevelElev) <= kVecTolerance)
        return;
    inst->preTouch();
    m_refLevelElev = level->getElevation();
}
