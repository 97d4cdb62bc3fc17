// Moving, turning and mirroring an instance together with others.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

MoveHelper* FamilyInstance::getMoveHelper() {
    A_NOT_BUILT("FamilyInstance::getMoveHelper");
    return InsertableInst::getMoveHelper();
}

const MoveHelper* FamilyInstance::getMoveHelper() const { return const_cast<FamilyInstance*>(this)->getMoveHelper(); }
