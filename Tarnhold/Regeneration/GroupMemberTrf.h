// Where an instance stands, for comparing it with its counterpart in another group of the same type.
#pragma once

#include "Ostrel/Trf.h"

class FamilyInstance;

struct GroupMemberTrf {
    Trf m_trf;
    XYZ m_tolerance;  // how far the counterpart may be off; 1e30 and more: any distance will do
};

// False: the place says nothing about the instance, or another module answers for it.
bool getGroupMemberTrf(const FamilyInstance& instance, GroupMemberTrf* result);
