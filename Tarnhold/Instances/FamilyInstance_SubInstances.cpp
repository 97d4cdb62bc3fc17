// The instances that make up a component with nested shared families.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

void FamilyInstance::addAllInstances(Arr<ElementId>*, Arr<const FamilyInstance*>*) const {
    notBuilt<void>("FamilyInstance::addAllInstances");
}
