// A family as content of another one: how its copy there keeps up with the original.
#include "Family/Family.h"
#include "Ostrel/NotBuilt.h"

FamilyHelper* Family::getFamilyHelper() {
    A_NOT_BUILT("Family::getFamilyHelper");
    return FamilyBase::getFamilyHelper();
}

const FamilyHelper* Family::getFamilyHelper() const { return const_cast<Family*>(this)->getFamilyHelper(); }
