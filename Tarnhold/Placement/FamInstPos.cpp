// The distances that an instance keeps from walls, grids and edges near it.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::updateOffsetPos(ADocument*, bool, OffsetPosCache*) {
    return notBuilt<bool>("FamilyInstance::updateOffsetPos");
}
