// Draws a column in a wall as part of it: the column's faces continue the sides and layers of the wall.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class Element;
class VWall;
struct XYZ;

struct ShellInfo {
    ElementId m_hostId;  // the wall
    int m_side = -1;     // also 0 for the wall's top and bottom
};

// By face tag, for column faces in the plane of a wall face with the same orientation. If the two are joined, the sides
// of the wall also wrap round protruding faces. If the column has no solids of its own, the tags are those of its type.
// Fails for elements other than columns.
Err getShellInfo(const Element* column, kvo::Map<int, ShellInfo>* faces);
// The side at a point on the face, which may protrude on both sides of the wall.
int getShellSideAt(const ShellInfo& shell, const VWall& wall, const XYZ& point);
