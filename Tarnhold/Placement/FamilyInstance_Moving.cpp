// Moving an instance as far as its hosts and its family allow.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

Err FamilyInstance::moveWithKnownDirFlags(const double*, const Pick&, const DirFlags&, Arr<Atom>*) {
    notBuilt<void>("FamilyInstance::moveWithKnownDirFlags");
    return Err_NotApplicable;
}

bool FamilyInstance::isImmobile() const { return notBuilt<bool>("FamilyInstance::isImmobile"); }
