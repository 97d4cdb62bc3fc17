// An instance as content of a family.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

FamilyHelper* FamilyInstance::getFamilyHelper() {
    A_NOT_BUILT("FamilyInstance::getFamilyHelper");
    return InsertableInst::getFamilyHelper();
}

const FamilyHelper* FamilyInstance::getFamilyHelper() const {
    return const_cast<FamilyInstance*>(this)->getFamilyHelper();
}
