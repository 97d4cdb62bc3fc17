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

Err FamilyInstance::getRoomCalculationPoint(XYZOut) const {
    notBuilt<void>("FamilyInstance::getRoomCalculationPoint");
    return Err_NotApplicable;
}

Err FamilyInstance::getRoomFromToCalculationPoints(XYZOut, XYZOut) const {
    notBuilt<void>("FamilyInstance::getRoomFromToCalculationPoints");
    return Err_NotApplicable;
}

void FamilyInstance::getTestPointForRoomRelationChecks(RoomRelationType::Enum, XYZOut) const {
    notBuilt<void>("FamilyInstance::getTestPointForRoomRelationChecks");
}

bool FamilyInstance::isInRoom(ElementId, bool) const { return notBuilt<bool>("FamilyInstance::isInRoom"); }

bool FamilyInstance::isInRoomInternal(ElementId) const { return notBuilt<bool>("FamilyInstance::isInRoomInternal"); }
