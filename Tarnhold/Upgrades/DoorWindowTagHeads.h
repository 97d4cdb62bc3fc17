// Where the tags of doors and windows stand while nobody has moved them.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/VecOps.h"

class DBView;
class FamilyInstance;

// With the flag: from what the instance's document stored of an older version. Err_InvalidInput: instance or view are
// missing; Err_Failure: nothing was stored, or the view shows no tags.
Err getDefHeadPosForDoorWindowInst(const FamilyInstance* instance, const DBView* view, XYZOut head,
                                   bool useStored = false);
