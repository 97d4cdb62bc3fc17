// Leaders of an instance.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

LeaderHelper* FamilyInstance::getLeaderHelper() {
    A_NOT_BUILT("FamilyInstance::getLeaderHelper");
    return InsertableInst::getLeaderHelper();
}

const LeaderHelper* FamilyInstance::getLeaderHelper() const {
    return const_cast<FamilyInstance*>(this)->getLeaderHelper();
}
