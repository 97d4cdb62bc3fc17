// The work plane of an instance, as the host's commands see it.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

SketchHelper* FamilyInstance::getSketchHelper() {
    A_NOT_BUILT("FamilyInstance::getSketchHelper");
    return InsertableInst::getSketchHelper();
}

const SketchHelper* FamilyInstance::getSketchHelper() const {
    return const_cast<FamilyInstance*>(this)->getSketchHelper();
}
