// The frame of a structural member follows its line: x runs along the line, z across the plane in which it lies, and the
// cross-section turns about the line.
#define A_SOURCE "Elem\\StructCurveDriverBase"
#include "CurveDrivers/StructCurveDriverBase.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"

Err StructCurveDriverBase::getDirCurveBegDir(const FamilyInstance*, XYZOut direction) const {
    const GCurve* curve = getCurve();
    if (!curve)
        return Err_Failure;
    curve->evaluate(0.0, true, nullptr, nullptr, direction);
    return Err_Success;
}

Err StructCurveDriverBase::computeTrfFromLineForSketchPlane(const FamilyInstance* inst, Trf* trf,
                                                            const XYZ* normal) const {
    if (!inst || !trf)
        return Err_InvalidInput;
    XYZ across, along;
    if (normal)
        across = *normal;
    else if (FamInstUtil::getSketchOrComputedPlaneParams(inst, nullptr, &across, true))
        return Err_Failure;
    if (const Err err = getDirCurveBegDir(inst, &along))
        return err;
    if (!vecsAreOrthogonal(across, along)) {
        A_WARN_SEVERITY(5, "Bad direction in family instance");
        along = inst->getTrf().getX();
    }
    const XYZ side = vecCross(across, along);
    if (!almostEqual(vecLength(side), 1.0)) {
        A_WARN("Can't compute family instance trf");
        *trf = inst->getTrf();
        return Err_Failure;
    }
    Trf frame;
    if (setCurveDriverTrfVecs(inst, along, side, across, frame))
        return Err_Failure;
    const auto* framing = asKindOf<const FamInstCurveDriver>(this);
    if (framing && framing->isCurvedBeam(inst)) {  // it cannot turn about its line
        *trf = frame;
        return Err_Success;
    }
    Trf turn;
    turn.setToRotation(framing ? XYZ(-1, 0, 0) : XYZ(0, 0, -1), m_rotation);
    *trf = frame * turn;
    return Err_Success;
}

// The middle of a straight member, the start of a bent one.
Err StructCurveDriverBase::setCurveDriverTrfVecs(const FamilyInstance* inst, const XYZ& x, const XYZ& y, const XYZ& z,
                                                 Trf& trf) const {
    Owner<GCurve> curve;
    if (getCenterCurve(inst, curve, VCurveShiftDir::Enum(0), HCurveShiftDir::Enum(0)) || !curve) {
        A_WARN("Can't get shifted curve");
        return Err_Failure;
    }
    XYZ origin;
    curve->evaluate(curve->curveType() == 1 ? 0.5 : 0.0, true, &origin);
    trf = Trf(x, y, z, origin);
    return Err_Success;
}

// ---- The rotation of the cross-section

Err StructCurveDriverBase::getUserRotationOffset(const FamilyInstance*, double* offset) const {
    if (!offset)
        return Err_InvalidInput;
    *offset = 0.0;
    return Err_Success;
}

double StructCurveDriverBase::getUserRotationValue(const FamilyInstance* inst) const {
    double offset = 0.0;
    if (getUserRotationOffset(inst, &offset))
        A_WARN("Failed to obtain rotation offset");
    return m_rotation - offset;
}

Err StructCurveDriverBase::setUserRotationValue(FamilyInstance* inst, double value) {
    if (!inst)
        return Err_InvalidInput;
    double offset = 0.0;
    if (getUserRotationOffset(inst, &offset)) {
        A_WARN("Failed to obtain rotation offset");
        return Err_Failure;
    }
    return setRotation(inst, value + offset);
}

Err StructCurveDriverBase::setRotation(FamilyInstance* inst, double angle) {
    if (!inst)
        return Err_InvalidInput;
    if (angle == m_rotation)
        return Err_Success;
    inst->preTouch();
    m_rotation = angle;
    inst->markAtomTouched(AtomType::Param, STRUCTURAL_BEND_DIR_ANGLE);
    touchWholeCurveAtoms(inst);
    return Err_Success;
}
