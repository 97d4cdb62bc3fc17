// A dimension that is offered while an element is selected: from a reference of the element in a direction, to whatever
// is found there. They are recorded, not drawn.
#pragma once

#include "Kernova/Datums/Ref.h"
#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"

class TempDimData {
public:
    TempDimData() = default;
    TempDimData(Owner<SegInPlaneRef> ref, const XYZ& direction, bool flag, double value, int dimensionType = 0,
                int newDimensionType = 0)
        : m_ref(std::move(ref)),
          m_direction(direction),
          m_value(value),
          m_flag(flag),
          m_dimensionType(dimensionType),
          m_newDimensionType(newDimensionType) {}

    Owner<SegInPlaneRef> m_ref;
    XYZ m_direction;
    double m_value = 0.0;
    bool m_flag = false;
    // Of the offered dimension, and of the one that it becomes when it is kept: 1 along an arc, 2 an angle.
    int m_dimensionType = 0;
    int m_newDimensionType = 0;
};
