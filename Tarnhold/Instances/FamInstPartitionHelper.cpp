// An instance in design options, and what takes its place.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

PartitionHelper* FamilyInstance::getPartitionHelper() {
    A_NOT_BUILT("FamilyInstance::getPartitionHelper");
    return InsertableInst::getPartitionHelper();
}

const PartitionHelper* FamilyInstance::getPartitionHelper() const {
    return const_cast<FamilyInstance*>(this)->getPartitionHelper();
}
