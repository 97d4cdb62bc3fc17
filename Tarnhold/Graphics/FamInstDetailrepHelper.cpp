// The detail that is drawn for the profile of a mullion.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

const DetailrepHelper* FamilyInstance::getDetailrepHelper() const {
    A_NOT_BUILT("FamilyInstance::getDetailrepHelper");
    return InsertableInst::getDetailrepHelper();
}
