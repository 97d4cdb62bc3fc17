// What an instance needs and becomes when it is copied and pasted.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

PasteHelper* FamilyInstance::getPasteHelper() {
    A_NOT_BUILT("FamilyInstance::getPasteHelper");
    return InsertableInst::getPasteHelper();
}

const PasteHelper* FamilyInstance::getPasteHelper() const {
    return const_cast<FamilyInstance*>(this)->getPasteHelper();
}
