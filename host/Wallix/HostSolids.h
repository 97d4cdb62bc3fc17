// The solids that joins and cuts modify.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Owner.h"

class Element;
class GRep;
class Geometry;

// The solids in the element's own graphics, excluding open shells used only for references.
Arr<Geometry*> findSolids(Element* element);
// The same for any state of the graphics.
Arr<const Geometry*> findSolids(const GRep& graphics);

// Copies of the host's joined solids in model coordinates, as far as they matter to the other solids: they only include
// the openings if one of these may reach into one, and straight walls end beside them. Combining solids with more would
// take much longer.
OwnerArr<Geometry> makeHostSolidsAt(const Element& host, const Arr<const Geometry*>& others);
