// Splitting an instance that runs along a line or between levels.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::canSplit() const { return notBuilt<bool>("FamilyInstance::canSplit"); }

Err FamilyInstance::split(ADocument*, double, ElementId*) {
    notBuilt<void>("FamilyInstance::split");
    return Err_NotApplicable;
}
