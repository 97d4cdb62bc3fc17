// Brings the end of a concrete member to where it stops.
#pragma once

#include "JoinCleanup/JoinControlFaces.h"

class GeomStep;

// The target is one face, to which the end is sewn, or a solid: then the member is made longer and the solid cut from
// it. New faces belong to the step and look like those that they replace. On failure all solids are as they were.
Err extendEndToTargetGeom(FamilyInstance* member, int end, const Geometry& target,
                          const std::vector<EndFaces>& endFaces, GeomStep* step, double setback, int* tagCounter);
