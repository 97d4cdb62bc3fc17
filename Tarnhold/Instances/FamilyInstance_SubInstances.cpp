// The instances that make up a component with nested shared families.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"
#include "Pictal/Pick.h"

void FamilyInstance::addAllInstances(Arr<ElementId>*, Arr<const FamilyInstance*>*) const {
    notBuilt<void>("FamilyInstance::addAllInstances");
}

void FamilyInstance::getAllMasterIds(kvo::Set<ElementId>* ids) const {
    A_NOT_BUILT("FamilyInstance::getAllMasterIds");
    InsertableInst::getAllMasterIds(ids);
}

void FamilyInstance::addParentsToTweak(const DBView* view, Arr<ElementId>* parents) const {
    A_NOT_BUILT("FamilyInstance::addParentsToTweak");
    InsertableInst::addParentsToTweak(view, parents);
}

Err FamilyInstance::tweakGRepsInView(const DBView* view, const Arr<ElementId>& tweaked) const {
    A_NOT_BUILT("FamilyInstance::tweakGRepsInView");
    return InsertableInst::tweakGRepsInView(view, tweaked);
}

Pick FamilyInstance::getWholeElementPick_() const {
    A_NOT_BUILT("FamilyInstance::getWholeElementPick_");
    return InsertableInst::getWholeElementPick_();
}

void FamilyInstance::getSelectionFilterPath_(Arr<AString>* path) const {
    A_NOT_BUILT("FamilyInstance::getSelectionFilterPath_");
    InsertableInst::getSelectionFilterPath_(path);
}
