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
    // What the ends are attached to, and where along it.
    virtual const FamInstStructuralAttachment* attachmentDataPtr() const = 0;
    virtual FamInstStructuralAttachment* attachmentDataPtrFW() = 0;

protected:
    StructCurveDriverBase();

private:
    double m_rotation = 0.0;          // radians
    Owner<GCurve> m_oInsertionCurve;  // null: the driving curve
    Owner<GCurve> m_oLocationCurve;
};
