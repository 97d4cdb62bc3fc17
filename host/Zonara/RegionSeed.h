// A place from which a room's area is filled. Rooms are not computed from the elements around them.
#pragma once

#include "Ostrel/XYZ.h"

class RegionSeed {
public:
    XYZ m_point;
};
