// Controls at the ends of members that are cleaned up by AdjustEndGSteps.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

class Atom;
class FamilyInstance;
class Pick;

// When the pick is such a control, the face at which the end stops goes along with the move. With a list it only names
// what would change.
void moveHandleIfApplicable(FamilyInstance* inst, const double* move, const Pick& pick, bool* isHandle,
                            Arr<Atom>* atoms);
// After a member was moved: columns and foundations that its ends have left are no longer joined to them.
void removeDetachedFootingJoins(FamilyInstance* inst);
