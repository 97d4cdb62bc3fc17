// What lies on a face belongs to the storey of its carrier; under a floor or a roof to the one below.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/VecOps.h"

class ADocument;
class Element;
class VWall;

ElementId findLevelBelow(const ADocument* doc, double height);  // or at it; -1 when there is none
// A wall through several storeys has something in each of them.
ElementId findStoreyInWall(const VWall& wall, double height);
// Without a carrier, or when that belongs to no storey, it is the level below.
ElementId findStoreyAtFace(const ADocument* doc, const Element* carrier, const XYZ& foot, const XYZ& outward);
