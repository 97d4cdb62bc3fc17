// The end planes of structural framing. A member is as long as the distance between them; its type is made for the
// distance in the family, and instances shift the planes.
#pragma once

#include "Ostrel/Err.h"

class Family;
class GLine;
class RefPlane;

struct StructSetbackFamRef {
    // From the start plane to the end plane of the family, along X.
    static Err getDefaultStretchLine(const Family* family, GLine* line);
};

// 0 and 1 the planes at start and end, 2 and 3 those of the member, 4 and 5 those of the stick symbol; -1 for all others.
int getStructEndRefPlaneIndex(const RefPlane* plane);
