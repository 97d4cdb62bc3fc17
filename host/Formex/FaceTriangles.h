// Divides curved faces into triangles, for drawings.
#pragma once

#include "Ostrel/XYZ.h"

#include <array>
#include <vector>

class Face;

struct Corner {
    XYZ point, normal;  // outwards; zero at the tip of a cone
};
using Triangle = std::array<Corner, 3>;  // counter-clockwise, seen from outside the solid

// Only for other surfaces than planes and cylinders. Faces that meet have the same corners along their common edge.
// Empty if the kernel fails.
std::vector<Triangle> getTriangles(const Face& face);
