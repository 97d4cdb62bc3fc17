// Determines where a concrete end stops: at a single face, or at the space behind its neighbours.
#pragma once

#include "JoinCleanup/ConcreteJoinGStep.h"

class Geometry;

// Adds the face, or a solid that fills that space, to an empty geometry with a generator. `joined` contains all
// elements that meet at the end in order, including the member. `setback` is how far the member must be extended before
// the solid is cut from it. Unless this returns Err_Success, the end stays as it is.
Err buildConcreteJoinTargetGeom(const FamilyInstance* member, int end, ConcreteJoinGStep::BeamJoinType joinType,
                                const Arr<EndInfo>& joined, Geometry* target, double* setback, int* tagCounter);
