// Finds the directions in which a family's content is tied to something outside. Instances can't be moved in these
// directions, because their types contain absolute positions.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class FamMoveRestrictions;
class Family;
class FamilyRef;

// Adds to `restrictions`. Returns Err_Failure if the plane of a sketch that is tied to a reference can't be determined.
Err collectMoveRestrictions(const Family& family, const OwnerArr<FamilyRef>& refs, FamMoveRestrictions* restrictions);
