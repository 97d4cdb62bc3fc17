// The default position of door and window tags.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/VecOps.h"

class DBView;
class FamilyInstance;

// With `useStored`, uses the position stored in a document of an older version. Err_InvalidInput: instance or view
// missing; Err_Failure: nothing stored, or the view shows no tags.
Err getDefHeadPosForDoorWindowInst(const FamilyInstance* instance, const DBView* view, XYZOut head,
                                   bool useStored = false);
