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

Err FamilyInstance::listParams(Arr<ElementId>* ids) const {
    A_NOT_BUILT("FamilyInstance::listParams");
    return InsertableInst::listParams(ids);
}

void FamilyInstance::listAllParams(Arr<ElementId>* ids) const {
    A_NOT_BUILT("FamilyInstance::listAllParams");
    InsertableInst::listAllParams(ids);
}

Err FamilyInstance::listAdditionalParamsToCopy(Arr<ElementId>* ids) const {
    A_NOT_BUILT("FamilyInstance::listAdditionalParamsToCopy");
    return InsertableInst::listAdditionalParamsToCopy(ids);
}

void FamilyInstance::sortParams_(Arr<ElementId>* ids) const {
    A_NOT_BUILT("FamilyInstance::sortParams_");
    InsertableInst::sortParams_(ids);
}
