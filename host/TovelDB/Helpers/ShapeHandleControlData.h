// How a shape handle is displayed and dragged. The caller fills in some fields, the element's move helper the others.
#pragma once

#include "Ostrel/Owner.h"
#include "Ostrel/XYZ.h"
#include "Pictal/GCondition.h"

class ShapeHandleControlData {
public:
    int m_controlId = -1;
    int m_mode = 0;
    XYZ m_position;
    XYZ m_direction;                    // of the arrow
    OwnerArr<GCondition> m_conditions;  // the views in which it is visible
};
