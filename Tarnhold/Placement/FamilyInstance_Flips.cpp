// Flips of an instance: hand, facing, from and to room, and on its work plane.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::flippedY() const { return m_flippedY; }

bool FamilyInstance::flippedFromToRoom() const { return m_flippedFromToRoom; }

void FamilyInstance::flipX() { notBuilt<void>("FamilyInstance::flipX"); }

void FamilyInstance::flipY() { notBuilt<void>("FamilyInstance::flipY"); }

void FamilyInstance::flipHost() { notBuilt<void>("FamilyInstance::flipHost"); }

void FamilyInstance::flipFromToRoom() { notBuilt<void>("FamilyInstance::flipFromToRoom"); }

void FamilyInstance::flipWorkPlaneBasedInstance() { notBuilt<void>("FamilyInstance::flipWorkPlaneBasedInstance"); }

Err FamilyInstance::performFlipX(ADocument*) {
    notBuilt<void>("FamilyInstance::performFlipX");
    return Err_NotApplicable;
}

int FamilyInstance::getFlipCapabilityAndCommands(Arr<CoreId::Enum>* commands) const {
    A_NOT_BUILT("FamilyInstance::getFlipCapabilityAndCommands");
    return InsertableInst::getFlipCapabilityAndCommands(commands);
}
