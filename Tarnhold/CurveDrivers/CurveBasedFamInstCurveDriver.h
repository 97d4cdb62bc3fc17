// The curve driver of line-based instances.
#pragma once

#include "CurveDrivers/GenFamInstCurveDriver.h"

class CurveBasedFamInstCurveDriver : public GenFamInstCurveDriver {
    A_CLASS(CurveBasedFamInstCurveDriver)
public:
    CurveBasedFamInstCurveDriver() = default;
    // The transform stays as it is.
    Err computeTrfFromLine(const FamilyInstance* inst, Trf* trf, Arr<Atom>* parents) const override {
        return parents ? GenFamInstCurveDriver::computeTrfFromLine(inst, trf, parents) : Err_Success;
    }
};
