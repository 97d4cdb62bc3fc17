// The curve driver of an instance: the curve that the instance was placed along.
#pragma once

#include "Kernova/Curves/CurveDriver.h"

class FamilyInstance;
class Pick;

class GenFamInstCurveDriver : public CurveDriver {
    A_CLASS(GenFamInstCurveDriver)
public:
    GenFamInstCurveDriver() = default;
    double getLength() const;  // 0 without a curve
    // Whether the height above the level is the instance's own.
    virtual bool isOffsetVariable(const FamilyInstance*) const { return false; }
    virtual bool isDriverPick(const FamilyInstance*, const Pick&, int* /*end*/) const { return false; }
    // The transform of the instance, or what it depends on. Drivers that place nothing leave the transform as it is.
    virtual Err computeTrfFromLine(const FamilyInstance*, Trf*, Arr<Atom>* /*parents*/) const { return Err_Success; }
};
