// The curve driver of line-based instances.
#pragma once

#include "CurveDrivers/GenFamInstCurveDriver.h"

class CurveBasedFamInstCurveDriver : public GenFamInstCurveDriver {
    A_CLASS(CurveBasedFamInstCurveDriver)
public:
    CurveBasedFamInstCurveDriver() = default;
};
