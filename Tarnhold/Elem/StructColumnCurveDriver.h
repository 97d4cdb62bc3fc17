// The curve driver of columns that follow a line, from the base (end 0) to the top (end 1).
#pragma once

#include "Kernova/CurveDriver.h"

class StructColumnCurveDriver : public CurveDriver {
    A_CLASS(StructColumnCurveDriver)
public:
    StructColumnCurveDriver() = default;

    bool isVertical() const { return m_isVertical; }
    void setVertical(bool vertical) { m_isVertical = vertical; }

private:
    bool m_isVertical = true;
};
