// A column that stands in a wall is drawn as a part of it: its faces continue the wall's layers.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class Element;

struct ShellInfo {
    ElementId m_hostId;  // the wall
    int m_side = -1;
};

// By the tag of the column's face, for those that lie in a wall. Fails for elements that are no columns. Not built yet:
// no face does.
Err getShellInfo(const Element* column, kvo::Map<int, ShellInfo>* faces);
