// The atoms of an instance, and the last of its steps.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

void FamilyInstance::getAllAtoms(Arr<Atom>* atoms) const {
    A_NOT_BUILT("FamilyInstance::getAllAtoms");
    InsertableInst::getAllAtoms(atoms);
}

Err FamilyInstance::finishOrGetParents(Arr<Atom>* parents) {
    A_NOT_BUILT("FamilyInstance::finishOrGetParents");
    return InsertableInst::finishOrGetParents(parents);
}

void FamilyInstance::regenLeaders() { notBuilt<void>("FamilyInstance::regenLeaders"); }
