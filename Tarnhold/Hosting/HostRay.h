// Intersects a ray with elements that instances can be placed on: floors and ceilings from above, the site, ducts and
// pipes.
// Furniture on anything else, such as a roof or a floor that was drawn in place, doesn't follow its height.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "Ostrel/VecOps.h"

class Element;
class GLine;
class Pick;

// False if the ray misses or the element isn't such a host; only the flags are then written. All outputs except `point`
// may be null. `within`: the ray must hit a single face inside its boundary. `part` is the part of the site that was
// hit, `isPlanar` whether the face is flat.
bool intersectHostWithRay(const Element* host, const GLine& ray, XYZOut point, XYZOut normal,
                          Owner<Pick>* pick = nullptr, int* part = nullptr, bool within = false,
                          bool* isPlanar = nullptr);
