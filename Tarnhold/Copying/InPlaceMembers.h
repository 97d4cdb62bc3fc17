// Which members of a family that was drawn in place can go along when it is copied: all but those that cannot be
// without what stays behind.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class Family;

// With the first flag, what the family's instance leans on must be copied too, or what cannot be without it stays. With
// the second all members count, otherwise only those that always go with the family.
void addInplaceFamilyMembersToCopy(const Family& family, kvo::Set<ElementId>* ids, const kvo::Set<ElementId>& copied,
                                   bool useInstanceRefs, bool copyAll);
