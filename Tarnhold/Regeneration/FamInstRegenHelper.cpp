// What the host asks of an instance around a regeneration.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

RegenHelper* FamilyInstance::getRegenHelper() {
    A_NOT_BUILT("FamilyInstance::getRegenHelper");
    return InsertableInst::getRegenHelper();
}

const RegenHelper* FamilyInstance::getRegenHelper() const {
    return const_cast<FamilyInstance*>(this)->getRegenHelper();
}
