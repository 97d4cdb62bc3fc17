// The curve driver of line-based instances.
#pragma once

#include "Kernova/CurveDriver.h"

class CurveBasedFamInstCurveDriver : public CurveDriver {
    A_CLASS(CurveBasedFamInstCurveDriver)
public:
    CurveBasedFamInstCurveDriver() = default;
};
