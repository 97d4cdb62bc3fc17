// Where a concrete end stops: at one face, or at the room behind its neighbours.
#pragma once

#include "JoinCleanup/ConcreteJoinGStep.h"

class Geometry;

// Adds the face, or the solid of that room, to an empty geometry with a generator. `joined`: all who meet at the end,
// the member among them, in order. Also tells how far the member has to be made longer before the solid is cut from it.
// Unless it returns Err_Success, the end stays as it is.
Err buildConcreteJoinTargetGeom(const FamilyInstance* member, int end, ConcreteJoinGStep::BeamJoinType joinType,
                                const Arr<EndInfo>& joined, Geometry* target, double* setback, int* tagCounter);
