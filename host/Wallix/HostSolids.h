// The solids that joins and cuts modify.
#pragma once

#include "Ostrel/Arr.h"

class Element;
class GRep;
class Geometry;

// The solids in the element's own graphics, excluding open shells used only for references.
Arr<Geometry*> findSolids(Element* element);
// The same for any state of the graphics.
Arr<const Geometry*> findSolids(const GRep& graphics);
