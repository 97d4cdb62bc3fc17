// A temporary dimension for a selected element: from one of its references, in a given direction, to whatever is found
// there. These dimensions are only recorded, never drawn.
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
    // The kind of the temporary dimension and of the permanent one that it can become: 1 for an arc length, 2 for an
    // angle.
    int m_dimensionType = 0;
    int m_newDimensionType = 0;
};
