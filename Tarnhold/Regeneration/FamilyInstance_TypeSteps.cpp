// The choice of the type from which an instance is built, as regeneration steps.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

void FamilyInstance::makeSymbolConsistentAddSteps(ADocument*, const Atom*) {
    notBuilt<void>("FamilyInstance::makeSymbolConsistentAddSteps");
}

void FamilyInstance::resetGeomRefHandlesNextRegen() { notBuilt<void>("FamilyInstance::resetGeomRefHandlesNextRegen"); }
