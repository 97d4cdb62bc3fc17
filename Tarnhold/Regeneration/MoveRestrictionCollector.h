// In which directions the content of a family is tied to something outside: instances cannot be moved that way, because
// the types hold absolute positions there.
#pragma once

#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class FamMoveRestrictions;
class Family;
class FamilyRef;

// Adds to the restrictions. Err_Failure when the plane of a sketch that is tied to a reference cannot be found.
Err collectMoveRestrictions(const Family& family, const OwnerArr<FamilyRef>& refs, FamMoveRestrictions* restrictions);
