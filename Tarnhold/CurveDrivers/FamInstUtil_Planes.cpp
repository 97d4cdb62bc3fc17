// The insertion point of an instance, and the plane that contains its line.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/VecOps.h"

#include <cmath>

// Finds where an instance sits and which plane holds its line, and projects points onto a plane.
// The plane comes from the structural curve driver if that computes one, or if a horizontal beam
// is asked to use its driver; otherwise the instance supplies it. The DLLAccess method casts its
// element and forwards to the same choice, so an element of another kind ends in Err_InvalidInput.
void FamInstUtil::getLocation(Trf& trf, const FamilyInstance* instance, XYZOut point) {
    const XYZ origin = instance->getComputedInstOrigin();
    trf = instance->getTrf();
    trf.setOrigin(origin);
    if (point)
        point = origin;
}

Err FamInstUtil::getSketchOrComputedPlaneParams(const FamilyInstance* instance, XYZOut origin, XYZOut normal,
                                                bool horizontalBeamUsesDriver) {
    if (!instance)
        return Err_InvalidInput;
    const StructCurveDriverBase* driver = instance->getStructCurveDriverBase();
    const FamInstCurveDriver* framing = instance->getFamInstCurveDriver();
    const bool liesFlat = horizontalBeamUsesDriver && framing && instance->getStructType() == StructuralType::Beam &&
                          framing->getBeamOrientation() == BeamOrientation::Horizontal;
    return driver && (liesFlat || driver->hasComputedSketchPlane(instance))
               ? driver->getComputedSketchPlaneParams(instance, origin, normal)
               : instance->getSketchPlaneParams(origin, normal);
}

Err FamInstUtil::projectVerticalyOntoPlane(const XYZ& planeOrigin, const XYZ& planeNormal, const XYZ& point,
                                           XYZOut result, double* distance) {
    XYZ normal = planeNormal;
    if (const Err err = vecUnit(&normal))
        return err;
    // Signed distance from the point to the plane, measured along the unit normal.
    const double height = vecDot(planeOrigin - point, normal);
    const bool isUpright = std::abs(normal.z) <= kVecTolerance;
    // A vertical line never meets an upright plane, so there the point moves along the normal and
    // the distance is unsigned. Otherwise it moves along Z with a sign: a height of 4 and normal.z
    // = 0.8 give 5.
    const double way = isUpright ? std::abs(height) : height / normal.z;
    result = isUpright ? point + height * normal : point + XYZ(0, 0, way);
    if (distance)
        *distance = way;
    return Err_Success;
}

Err DLLAccess_TarnholdImpl::getSketchOrComputedPlaneParams(const Element* element, double* origin, double* normal,
                                                           bool horizontalBeamUsesDriver) {
    return FamInstUtil::getSketchOrComputedPlaneParams(asKindOf<FamilyInstance>(element), origin, normal,
                                                       horizontalBeamUsesDriver);
}
