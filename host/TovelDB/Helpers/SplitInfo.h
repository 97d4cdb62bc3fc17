// What the split tool knows about the element it is going to split.
#pragma once

#include "Ostrel/ElementId.h"

class SplitInfo {
public:
    ElementId m_elementId;
    double m_param = 0.5;  // position on the element's curve, from 0 to 1
};
