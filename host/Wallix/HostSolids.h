// The solids that joins and cuts work on.
#pragma once

#include "Ostrel/Arr.h"

class Element;
class GRep;
class Geometry;

// Those in the element's own graphics, without the open shells that only references see.
Arr<Geometry*> findSolids(Element* element);
// Of any state of its graphics.
Arr<const Geometry*> findSolids(const GRep& graphics);
