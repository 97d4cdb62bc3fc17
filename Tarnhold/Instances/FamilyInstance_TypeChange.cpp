// Which types an instance may take, and how it takes one.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

Err FamilyInstance::changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) {
    A_NOT_BUILT("FamilyInstance::changeTypeIdImpl");
    return InsertableInst::changeTypeIdImpl(newTypeId, out, resetDoorFlip);
}

bool FamilyInstance::isValidTypeImpl(const ElemRecAccess& candidate) const {
    A_NOT_BUILT("FamilyInstance::isValidTypeImpl");
    return InsertableInst::isValidTypeImpl(candidate);
}

void FamilyInstance::addInstParamIdsToMatch(Arr<ElementId>* ids) const {
    A_NOT_BUILT("FamilyInstance::addInstParamIdsToMatch");
    InsertableInst::addInstParamIdsToMatch(ids);
}

bool FamilyInstance::paramNeedsRegenToUpdateOtherParams(ElementId paramId) const {
    A_NOT_BUILT("FamilyInstance::paramNeedsRegenToUpdateOtherParams");
    return InsertableInst::paramNeedsRegenToUpdateOtherParams(paramId);
}
