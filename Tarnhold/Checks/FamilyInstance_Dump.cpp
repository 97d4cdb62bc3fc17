// An instance as text, for those who look into a document.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

void FamilyInstance::dumpElem(ADumpContext& out, bool full) const {
    A_NOT_BUILT("FamilyInstance::dumpElem");
    InsertableInst::dumpElem(out, full);
}
