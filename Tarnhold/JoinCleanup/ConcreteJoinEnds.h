// Extends or cuts the end of a concrete member to its target.
#pragma once

#include "JoinCleanup/JoinControlFaces.h"

class GeomStep;

// The target is either a single face, to which the end is sewn, or a solid. In the second case the member is extended,
// then the solid is cut from it. New faces belong to the step and look like those they replace. On failure all solids
// are unchanged.
Err extendEndToTargetGeom(FamilyInstance* member, int end, const Geometry& target,
                          const std::vector<EndFaces>& endFaces, GeomStep* step, double setback, int* tagCounter);
