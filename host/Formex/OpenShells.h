// Geometry may hold open shells beside its solids: blocking faces, surfaces, what a removed face left. Operations that
// cut treat the two apart, so that neither keeps the other from being cut.
#pragma once

#include "Formex/Geometry.h"

#include <functional>

using GeometryChange = std::function<Err(Geometry* part)>;

// Whether every body in it is open.
bool isAllOpen(const Geometry& geometry);
// Changes the solids and the open shells by themselves: both, or on a failure none. Faces stay the objects that they
// are.
Err changeApart(Geometry* geometry, const GeometryChange& changeSolids, const GeometryChange& changeShells);
