// A column that stands in a wall is drawn as a part of it: its faces continue the wall's sides and layers.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class Element;
class VWall;
struct XYZ;

struct ShellInfo {
    ElementId m_hostId;  // the wall
    int m_side = -1;     // 0 also for the wall's top and bottom
};

// By the tag of the column's face, for those that lie in a face of a wall and look the same way. The sides of a wall
// also go round what stands out of it, when the two are joined. Without solids of its own the column shows its type's,
// whose tags these are then. Fails for elements that aren't columns.
Err getShellInfo(const Element* column, kvo::Map<int, ShellInfo>* faces);
// The side at a place on the face, which may stand out of the wall on both.
int getShellSideAt(const ShellInfo& shell, const VWall& wall, const XYZ& point);
