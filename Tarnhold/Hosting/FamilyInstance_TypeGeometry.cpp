// Cuts, voids and materials of an instance, which its type holds.
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::instanceSymmAboutPlane() const { return notBuilt<bool>("FamilyInstance::instanceSymmAboutPlane"); }

void FamilyInstance::getUnattachedCuttingVoids(OwnerArr<Geometry>*, bool) const {
    notBuilt<void>("FamilyInstance::getUnattachedCuttingVoids");
}

bool FamilyInstance::instHasUnattachedCuttingVoids() const {
    return notBuilt<bool>("FamilyInstance::instHasUnattachedCuttingVoids");
}

bool FamilyInstance::instanceHasCutsForArch() const { return notBuilt<bool>("FamilyInstance::instanceHasCutsForArch"); }

bool FamilyInstance::instanceHasOnlyLinearCuts() const {
    return notBuilt<bool>("FamilyInstance::instanceHasOnlyLinearCuts");
}

ElementId FamilyInstance::getMaterialIdForGeomTag(int) const {
    return notBuilt<ElementId>("FamilyInstance::getMaterialIdForGeomTag");
}
