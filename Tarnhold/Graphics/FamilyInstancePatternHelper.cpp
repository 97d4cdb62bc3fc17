// What materials do to the faces of an instance that lie in those of its host.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

PatternHelper* FamilyInstance::getOrCreatePatternHelper() {
    A_NOT_BUILT("FamilyInstance::getOrCreatePatternHelper");
    return InsertableInst::getOrCreatePatternHelper();
}
