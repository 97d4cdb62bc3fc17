// A gap of some width, and the curves that bound it when volumes are divided along it. Null: the profile has no such
// curve.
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
