// A gap of a certain width, and its boundary curves for dividing volumes. A curve is null if the profile doesn't have
// it.
#pragma once

#include "Formex/CurveLoop.h"
#include "Ostrel/Owner.h"

class DivisionProfileRequest {
    A_RECORD(DivisionProfileRequest)
public:
    DivisionProfileRequest() = default;
    explicit DivisionProfileRequest(double width) : m_width(width) {}

    double m_width = 0.0;
    Owner<CurveLoop> m_left;
    Owner<CurveLoop> m_right;
};
