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

// Copies of the host's joined solids in model coordinates. They only include the openings if one of the other solids
// may reach into one, because it takes much longer to combine solids with these.
OwnerArr<Geometry> makeHostSolidsAt(const Element& host, const Arr<const Geometry*>& others);
