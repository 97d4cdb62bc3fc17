// Which parameters an instance has.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

void FamilyInstance::getBuiltInInstanceParamIds(kvo::Set<ElementId>*) const {
    notBuilt<void>("FamilyInstance::getBuiltInInstanceParamIds");
}

bool FamilyInstance::isBuiltInInstanceParam(ElementId) const {
    return notBuilt<bool>("FamilyInstance::isBuiltInInstanceParam");
}

void FamilyInstance::getAtomsDrivingBuiltInInstanceParam(ElementId, Arr<Atom>*) const {
    notBuilt<void>("FamilyInstance::getAtomsDrivingBuiltInInstanceParam");
}

bool FamilyInstance::hasBeamJustificationParams() const {
    return notBuilt<bool>("FamilyInstance::hasBeamJustificationParams");
}
