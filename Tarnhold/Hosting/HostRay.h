// Where a ray meets something that instances can stand on: a floor or ceiling from above, the site, a duct or pipe.
// Furniture on anything else, such as a roof or a floor that was drawn in place, doesn't follow its height.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"
#include "Ostrel/VecOps.h"

class Element;
class GLine;
class Pick;

// False, with nothing written but the flags, when the ray misses or the element is no such host. All outputs but the
// point may be null. `within`: a single face must be hit between its bounds, not beyond them. `part` is what was hit of
// a site, `isPlanar` whether the face that was hit is plane.
bool intersectHostWithRay(const Element* host, const GLine& ray, XYZOut point, XYZOut normal,
                          Owner<Pick>* pick = nullptr, int* part = nullptr, bool within = false,
                          bool* isPlanar = nullptr);
