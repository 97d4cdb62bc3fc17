// The rooms in which an instance stands, or between which it leads.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::hasRoomCalculationPoint() const {
    return notBuilt<bool>("FamilyInstance::hasRoomCalculationPoint");
}

bool FamilyInstance::hasRoomFromToCalculationPoints() const {
    return notBuilt<bool>("FamilyInstance::hasRoomFromToCalculationPoints");
}

ElementId FamilyInstance::getRoomId(RoomRelationType::Enum, ElementId, ElementId, ElementId, ElementId,
                                    const kvo::Set<ElementId>*, ElementId*) const {
    return notBuilt<ElementId>("FamilyInstance::getRoomId");
}
