// Determines which members of an in-place family can be copied with it: all except those that depend on something that
// isn't copied.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class Family;

// With `useInstanceRefs`, members stay behind if they depend on an element of the building that isn't copied. With
// `copyAll`, all members are considered, otherwise only those that are always copied with the family.
void addInplaceFamilyMembersToCopy(const Family& family, kvo::Set<ElementId>* ids, const kvo::Set<ElementId>& copied,
                                   bool useInstanceRefs, bool copyAll);
