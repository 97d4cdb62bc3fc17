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

void FamilyInstance::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    A_NOT_BUILT("FamilyInstance::getDetermRegenSteps");
    InsertableInst::getDetermRegenSteps(steps);
}

bool FamilyInstance::propagateStep(const Atom& atom, RegenStepRepository* repository, bool secondPass, int mode) const {
    A_NOT_BUILT("FamilyInstance::propagateStep");
    return InsertableInst::propagateStep(atom, repository, secondPass, mode);
}

void FamilyInstance::getNonDetermPropChildren(kvo::Set<ElementId>* children) const {
    A_NOT_BUILT("FamilyInstance::getNonDetermPropChildren");
    InsertableInst::getNonDetermPropChildren(children);
}

void FamilyInstance::getDependencyParents(kvo::Set<ElementId>* parents) const {
    A_NOT_BUILT("FamilyInstance::getDependencyParents");
    InsertableInst::getDependencyParents(parents);
}

const CurvedBeamGStep* FamilyInstance::getCurvedBeamGStep() const {
    return notBuilt<const CurvedBeamGStep*>("FamilyInstance::getCurvedBeamGStep");
}
