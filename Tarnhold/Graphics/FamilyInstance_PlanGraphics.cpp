// How plans show an instance.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::shouldCutInstanceInPlan(const DBView*) const {
    return notBuilt<bool>("FamilyInstance::shouldCutInstanceInPlan");
}
