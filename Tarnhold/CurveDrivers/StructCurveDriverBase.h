// What framing and columns have in common: the cross-section turns about the driving curve, and the location and
// insertion curves may lie beside it.
#pragma once

#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "Ostrel/VecOps.h"

class FamInstStructuralAttachment;

class StructCurveDriverBase : public GenFamInstCurveDriver {
    A_CLASS(StructCurveDriverBase)
public:
    ~StructCurveDriverBase() override = 0;
    // Whether the driver works out the sketch plane itself instead of using a real one.
    virtual bool hasComputedSketchPlane(const FamilyInstance*) const { return false; }
    virtual Err getComputedSketchPlaneParams(const FamilyInstance*, XYZOut /*origin*/, XYZOut /*normal*/) const {
        return Err_NotApplicable;
    }
    // The frame of a member: x along the line, z across its plane, turned by the user's rotation.
    Err computeTrfFromLineForSketchPlane(const FamilyInstance* inst, Trf* trf, const XYZ* normal) const;
    Err getDirCurveBegDir(const FamilyInstance* inst, XYZOut direction) const;
    // What users see as the rotation: without what the driver adds for members that stand otherwise.
    double getUserRotationValue(const FamilyInstance* inst) const;
    Err setUserRotationValue(FamilyInstance* inst, double value);
    Err setRotation(FamilyInstance* inst, double angle);
    virtual Err getUserRotationOffset(const FamilyInstance* inst, double* offset) const;

    // What the ends are attached to, and where along it.
    virtual const FamInstStructuralAttachment* attachmentDataPtr() const = 0;
    virtual FamInstStructuralAttachment* attachmentDataPtrFW() = 0;

protected:
    StructCurveDriverBase();
    double getRotation() const { return m_rotation; }
    // The axes are given; the driver says where on its curve the origin lies.
    virtual Err setCurveDriverTrfVecs(const FamilyInstance* inst, const XYZ& x, const XYZ& y, const XYZ& z,
                                      Trf& trf) const;

private:
    double m_rotation = 0.0;          // radians
    Owner<GCurve> m_oInsertionCurve;  // null: the driving curve
    Owner<GCurve> m_oLocationCurve;
};
