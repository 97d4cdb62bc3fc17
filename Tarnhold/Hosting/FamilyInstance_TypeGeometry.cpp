// Cuts, voids and materials of an instance, which its type holds.
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

bool FamilyInstance::instanceSymmAboutPlane() const { return notBuilt<bool>("FamilyInstance::instanceSymmAboutPlane"); }

void FamilyInstance::getUnattachedCuttingVoids(OwnerArr<Geometry>*, bool) const {
    notBuilt<void>("FamilyInstance::getUnattachedCuttingVoids");
}

bool FamilyInstance::instHasUnattachedCuttingVoids() const {
    return notBuilt<bool>("FamilyInstance::instHasUnattachedCuttingVoids");
}

bool FamilyInstance::instanceHasCutsForArch() const { return notBuilt<bool>("FamilyInstance::instanceHasCutsForArch"); }

bool FamilyInstance::instanceHasOnlyLinearCuts() const {
    return notBuilt<bool>("FamilyInstance::instanceHasOnlyLinearCuts");
}

ElementId FamilyInstance::getMaterialIdForGeomTag(int) const {
    return notBuilt<ElementId>("FamilyInstance::getMaterialIdForGeomTag");
}

void FamilyInstance::getGeomTag2MaterialIdMap(kvo::Map<int, ElementId>&) const {
    notBuilt<void>("FamilyInstance::getGeomTag2MaterialIdMap");
}

ElementId FamilyInstance::getSegmentedCurveGStyleId(int) const {
    return notBuilt<ElementId>("FamilyInstance::getSegmentedCurveGStyleId");
}

const GRep* FamilyInstance::getGRepFromSymbolImpl() const {
    A_NOT_BUILT("FamilyInstance::getGRepFromSymbolImpl");
    return InsertableInst::getGRepFromSymbolImpl();
}

int FamilyInstance::getNumCutsFromSymbolImpl() const {
    A_NOT_BUILT("FamilyInstance::getNumCutsFromSymbolImpl");
    return InsertableInst::getNumCutsFromSymbolImpl();
}

bool FamilyInstance::getCutFromSymbolImpl(int index, const CurveLoop** loop, double* dir, int* referenceIdx) const {
    A_NOT_BUILT("FamilyInstance::getCutFromSymbolImpl");
    return InsertableInst::getCutFromSymbolImpl(index, loop, dir, referenceIdx);
}

GRep* FamilyInstance::createBaseGRep_() const {
    A_NOT_BUILT("FamilyInstance::createBaseGRep_");
    return InsertableInst::createBaseGRep_();
}

bool FamilyInstance::useCoarseModelGRepInNonCoarseViews_(ViewDetailLevel::Enum) const { return false; }
