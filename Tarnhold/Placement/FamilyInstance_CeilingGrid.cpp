// The position of an instance in the grid of its ceiling, which it follows.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

void FamilyInstance::clearPosRelToGrid(bool, bool*) { notBuilt<void>("FamilyInstance::clearPosRelToGrid"); }

void FamilyInstance::setIfThinHostForPosRelToGrid() { notBuilt<void>("FamilyInstance::setIfThinHostForPosRelToGrid"); }
