// Openings that are cut into an instance.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

OpeningAccessHelper* FamilyInstance::getOpeningAccessHelper() {
    A_NOT_BUILT("FamilyInstance::getOpeningAccessHelper");
    return InsertableInst::getOpeningAccessHelper();
}

const OpeningAccessHelper* FamilyInstance::getOpeningAccessHelper() const {
    return const_cast<FamilyInstance*>(this)->getOpeningAccessHelper();
}
