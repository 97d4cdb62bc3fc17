// Tags and notes that an instance draws of itself.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::isPretagging() const { return notBuilt<bool>("FamilyInstance::isPretagging"); }

void FamilyInstance::addGNodesForPretagging(const DBView*, const InstanceInfo&, GGroup*) const {
    notBuilt<void>("FamilyInstance::addGNodesForPretagging");
}
