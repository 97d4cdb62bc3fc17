// What the split tool knows of the element that it is about to divide.
#pragma once

#include "Ostrel/ElementId.h"

class SplitInfo {
public:
    ElementId m_elementId;
    double m_param = 0.5;  // of the point on the element's curve, from 0 to 1
};
