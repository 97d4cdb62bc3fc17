// An instance changes between a work plane and its level, and stays where it is.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

Err FamilyInstance::updateForWorkPlaneBasedChange(ADocument*, bool) {
    notBuilt<void>("FamilyInstance::updateForWorkPlaneBasedChange");
    return Err_Failure;
}
