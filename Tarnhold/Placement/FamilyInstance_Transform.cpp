// Where an instance stands: the transform of its type, computed from its origin, hosts, levels and flips.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

void FamilyInstance::computeTrf(Trf* trf, Arr<Atom>*, bool) const {
    notBuilt<void>("FamilyInstance::computeTrf");
    if (trf)
        *trf = getTrf();
}

void FamilyInstance::regenTrf(bool*) { notBuilt<void>("FamilyInstance::regenTrf"); }

void FamilyInstance::setTrfAfterCompute(const Trf&, bool*) { notBuilt<void>("FamilyInstance::setTrfAfterCompute"); }

void FamilyInstance::getMoveRestrictionBasis(Matrix*) const {
    notBuilt<void>("FamilyInstance::getMoveRestrictionBasis");
}

void FamilyInstance::mirrorIfNeeded(Trf*) const { notBuilt<void>("FamilyInstance::mirrorIfNeeded"); }
