// Elements on a face belong to the storey of the face's element; below a floor or roof, to the storey below that.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/VecOps.h"

class ADocument;
class Element;
class VWall;

ElementId findLevelBelow(const ADocument* doc, double height);  // or exactly at it; -1 if there is none
// For a wall that extends over several storeys, the storey at the given height.
ElementId findStoreyInWall(const VWall& wall, double height);
// If there is no carrier, or it belongs to no storey, returns the level below.
ElementId findStoreyAtFace(const ADocument* doc, const Element* carrier, const XYZ& foot, const XYZ& outward);
