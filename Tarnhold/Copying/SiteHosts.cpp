// Instances that stand on the ground below them: site surfaces, floors, roofs.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

void FamilyInstance::postPlacementCallback() const { notBuilt<void>("FamilyInstance::postPlacementCallback"); }

Err getHostElevationAtPoint(const FamilyInstance*, ElementId hostId, bool, XYZ*, XYZ*) {
    if (hostId.isValid())
        notBuilt<void>("getHostElevationAtPoint");
    return Err_NotApplicable;
}
