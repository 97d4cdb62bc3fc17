// The position of an instance, for comparison with its counterpart in another group of the same type.
#pragma once

#include "Ostrel/Trf.h"

class FamilyInstance;

struct GroupMemberTrf {
    Trf m_trf;
    XYZ m_tolerance;  // maximum deviation of the counterpart; 1e30 or more: unlimited
};

// Returns false if the position isn't significant or another module compares it.
bool getGroupMemberTrf(const FamilyInstance& instance, GroupMemberTrf* result);
