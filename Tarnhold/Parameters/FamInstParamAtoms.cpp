// What the values of an instance's parameters hang on.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Regeneration/RegenStep.h"

Err FamilyInstance::getParameterValueAtoms_(ElementId paramId, Arr<Atom>* atoms) const {
    A_NOT_BUILT("FamilyInstance::getParameterValueAtoms_");
    return InsertableInst::getParameterValueAtoms_(paramId, atoms);
}

void FamilyInstance::getAtomsMappedToParameters_(kvo::Map<ElementId, Arr<Atom>>* map) const {
    A_NOT_BUILT("FamilyInstance::getAtomsMappedToParameters_");
    InsertableInst::getAtomsMappedToParameters_(map);
}

Owner<RegenStep> FamilyInstance::createFamInstanceParamsStep() const {
    return notBuilt<Owner<RegenStep>>("FamilyInstance::createFamInstanceParamsStep");
}
