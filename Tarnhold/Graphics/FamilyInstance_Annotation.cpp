// Tags and notes that an instance draws of itself.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::isPretagging() const { return notBuilt<bool>("FamilyInstance::isPretagging"); }

void FamilyInstance::addGNodesForPretagging(const DBView*, const InstanceInfo&, GGroup*) const {
    notBuilt<void>("FamilyInstance::addGNodesForPretagging");
}

void FamilyInstance::pretagGRep(const DBView*, GRep*) const { notBuilt<void>("FamilyInstance::pretagGRep"); }

GRep* FamilyInstance::pretagOrCreateGRep(const DBView*, bool, bool, Owner<GRep> graphics) {
    notBuilt<void>("FamilyInstance::pretagOrCreateGRep");
    return graphics.release();
}
