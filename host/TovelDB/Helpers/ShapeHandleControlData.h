// How a shape handle is shown and dragged: the caller fills in what it knows, and the element's move helper the rest.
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
    OwnerArr<GCondition> m_conditions;  // in which views it shows
};
