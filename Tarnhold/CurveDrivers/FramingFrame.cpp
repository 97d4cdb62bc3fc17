// The plane in which framing lies, and its frame.
#define A_SOURCE "Elem\\FamInstDrvr"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"

#include <numbers>

bool FamInstCurveDriver::isCurvedBeam(const FamilyInstance*) const {
    const GCurve* curve = getGeomCurve();
    return curve && curve->curveType() > 1;
}

bool FamInstCurveDriver::isVerticalCurvedBeam(const FamilyInstance* inst) const {
    return inst->getStructType() == StructuralType::Beam && hasComputedSketchPlane(inst) && isCurvedBeam(inst) &&
           vecsAreOrthogonalExact(inst->getTrf().getZ(), {0, 0, 1});
}

bool FamInstCurveDriver::hasComputedSketchPlane(const FamilyInstance* inst) const {
    const StructuralType::Enum type = inst->getStructType();
    return type == StructuralType::Brace ||
           (type == StructuralType::Beam && !inst->getAssocSketchPlaneId().isValid());
}

XYZ FamInstCurveDriver::reconstructVerticalPlaneNormal(const FamilyInstance* inst) const {
    Trf turn;
    if (!isCurvedBeam(inst))
        turn.setToRotation({-1, 0, 0}, -getRotation());
    const Trf frame = inst->getTrf() * turn;
    return inst->getStructType() == StructuralType::Beam && !isVerticalCurvedBeam(inst) ? frame.getY() : frame.getZ();
}

Err FamInstCurveDriver::getComputedSketchPlaneParams(const FamilyInstance* inst, XYZOut origin, XYZOut normal) const {
    if (!inst)
        return Err_InvalidInput;
    const GCurve* curve = getGeomCurve();
    if (!curve)
        return Err_Failure;
    if (origin)
        origin = curve->getEnd(0);
    if (!normal)
        return Err_Success;
    const auto* line = asKindOf<const GLine>(curve);
    XYZ along = line ? line->getDirection() : curve->getEnd(1) - curve->getEnd(0);
    if (vecUnit(&along)) {
        A_WARN_SEVERITY(5, "No meaningful dir vec");
        return Err_Failure;
    }
    // The normal of the upright plane through the member. It keeps its side when the member turns.
    const bool isBrace = inst->getStructType() == StructuralType::Brace;
    const XYZ before = reconstructVerticalPlaneNormal(inst);
    XYZ upright(-along.y, along.x, 0);
    if (vecUnit(&upright))
        upright = isBrace ? before : -1.0 * before;  // the member stands upright
    else if (vecDot(upright, before) < 0 && (!isBrace || m_version < 6))
        upright = -1.0 * upright;
    if (isBrace || isVerticalCurvedBeam(inst)) {
        normal = upright;
        return Err_Success;
    }
    XYZ up(-along.z * along.x, -along.z * along.y, along.x * along.x + along.y * along.y);
    if (isCurvedBeam(inst) && !curve->getPlaneNormal(&up)) {
        normal = up.z < 0 ? -1.0 * up : up;
        return Err_Success;
    }
    if (vecUnit(&up)) {
        if (vecCrossUnit(upright, along, &up) && vecCrossUnit({1, 0, 0}, along, &up))
            return Err_Failure;
        if (up.z < 0)
            up = -1.0 * up;
    }
    normal = up;
    return Err_Success;
}

Err FamInstCurveDriver::getNormal(const Element* element, XYZ* normal) const {
    const auto* inst = asKindOf<const FamilyInstance>(element);
    if (inst && inst->getCurveDriver() == this)
        return FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, normal, false);
    A_WARN("Bad GenFamInstCurveDriver");
    *normal = XYZ(0, 0, 1);
    return Err_Failure;
}

Err FamInstCurveDriver::getUserRotationOffset(const FamilyInstance* inst, double* offset) const {
    if (!inst || !offset)
        return Err_InvalidInput;
    *offset = inst->getStructType() == StructuralType::Brace ? -std::numbers::pi / 2 : 0.0;
    return Err_Success;
}

Err FamInstCurveDriver::computeTrfFromLine(const FamilyInstance* inst, Trf* trf, Arr<Atom>* parents) const {
    if (!parents)
        return inst->isDummy() || !computeTrfFromLineForSketchPlane(inst, trf, nullptr) ? Err_Success : Err_Failure;
    const ElementId id = inst->getId();
    parents->append(Atom(AtomType::Curve, id));
    for (const int atomType : {AtomType::CurveEnd, AtomType::CurveEndPoint})
        for (int end = 0; end < 2; ++end)
            parents->append(Atom(atomType, id, end));
    parents->append(Atom(AtomType::CurveSketchPlane, id));
    parents->append(Atom(AtomType::Param, id, STRUCTURAL_BEND_DIR_ANGLE.getInt()));
    parents->append(Atom(AtomType::Elevation, id));
    return Err_Success;
}
