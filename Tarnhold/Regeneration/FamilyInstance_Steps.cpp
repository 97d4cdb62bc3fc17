// The steps that regenerate an instance, and what they depend on.
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"

Err FamilyInstance::getSketchPlaneParents(Arr<Atom>*) const {
    notBuilt<void>("FamilyInstance::getSketchPlaneParents");
    return Err_NotApplicable;
}

Atom FamilyInstance::getRigidLinksAtom() const { return notBuilt<Atom>("FamilyInstance::getRigidLinksAtom"); }

void FamilyInstance::notifyLengthChange() const { notBuilt<void>("FamilyInstance::notifyLengthChange"); }

void FamilyInstance::addStructuralAnalyticalGeomStep() {
    notBuilt<void>("FamilyInstance::addStructuralAnalyticalGeomStep");
}

void FamilyInstance::addCurvedBeamGeomStep() { notBuilt<void>("FamilyInstance::addCurvedBeamGeomStep"); }
