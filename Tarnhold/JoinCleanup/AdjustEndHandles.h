// Controls at ends that are cleaned up by AdjustEndGSteps.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class Atom;
class FamilyInstance;
class Pick;

// If the pick is such a control, moves the face that cuts off the end. If `atoms` isn't null, only lists what would
// change.
void moveHandleIfApplicable(FamilyInstance* inst, const double* move, const Pick& pick, bool* isHandle,
                            Arr<Atom>* atoms);
// After a member was moved: removes the joins to columns and foundations that its ends no longer reach.
void removeDetachedFootingJoins(FamilyInstance* inst);
