// The instances that make up a component with nested shared families.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"

namespace {

// A damaged file may hold components that contain each other.
void addWithSubInstances(const FamilyInstance& instance, kvo::Set<ElementId>* seen, Arr<ElementId>* ids,
                         Arr<const FamilyInstance*>* instances) {
    if (!seen->insert(instance.getId()).second)
        return;
    if (ids)
        ids->append(instance.getId());
    if (instances)
        instances->append(&instance);
    for (const auto& [id, index] : instance.getSubInstTable())
        if (const auto* part = instance.Element::getADocument()->getElementAs<FamilyInstance>(id))
            addWithSubInstances(*part, seen, ids, instances);
}

}  // namespace

void FamilyInstance::addAllInstances(Arr<ElementId>* ids, Arr<const FamilyInstance*>* instances) const {
    kvo::Set<ElementId> seen;
    addWithSubInstances(*this, &seen, ids, instances);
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
