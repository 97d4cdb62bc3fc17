// A geometry can contain open shells as well as solids: blocking faces, surfaces, or the rest of a solid with a face
// removed. Cutting operations process the two separately, so that neither prevents the other from being cut.
#pragma once

#include "Formex/Geometry.h"

#include <functional>

using GeometryChange = std::function<Err(Geometry* part)>;

// Whether all bodies are open.
bool isAllOpen(const Geometry& geometry);
// Changes solids and open shells separately. If one fails, neither is changed. Existing face objects are kept.
Err changeSolidsAndShells(Geometry* geometry, const GeometryChange& changeSolids, const GeometryChange& changeShells);
