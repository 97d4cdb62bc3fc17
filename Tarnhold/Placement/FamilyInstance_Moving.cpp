// Moving an instance as far as its hosts and its family allow.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

Err FamilyInstance::moveWithKnownDirFlags(const double*, const Pick&, const DirFlags&, Arr<Atom>*) {
    notBuilt<void>("FamilyInstance::moveWithKnownDirFlags");
    return Err_NotApplicable;
}

bool FamilyInstance::isImmobile() const { return notBuilt<bool>("FamilyInstance::isImmobile"); }

Err FamilyInstance::move(const double* vector, Arr<Atom>* atoms) {
    A_NOT_BUILT("FamilyInstance::move");
    return InsertableInst::move(vector, atoms);
}

Err FamilyInstance::movePick(const double* vector, const Pick& pick, Arr<Atom>* atoms) {
    A_NOT_BUILT("FamilyInstance::movePick");
    return InsertableInst::movePick(vector, pick, atoms);
}

Err FamilyInstance::getPreferredMoveNormVector(const Pick* pick, double* normal, bool* found) const {
    A_NOT_BUILT("FamilyInstance::getPreferredMoveNormVector");
    return InsertableInst::getPreferredMoveNormVector(pick, normal, found);
}
