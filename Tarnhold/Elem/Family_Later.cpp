// Groups of Family.h that have no source of their own yet answer like the host's base. A group leaves this file when its
// source comes.
#include "Elem/Family.h"

// ---- Steps and atoms (Family_Steps.cpp) ------------------------------------------------------------------------

void Family::getAllAtoms(Arr<Atom>* atoms) const { FamilyBase::getAllAtoms(atoms); }
void Family::getDetermRegenSteps(Arr<RegenStep*>* steps) const { FamilyBase::getDetermRegenSteps(steps); }
RegenHelper* Family::getRegenHelper() { return FamilyBase::getRegenHelper(); }
const RegenHelper* Family::getRegenHelper() const { return FamilyBase::getRegenHelper(); }

// ---- What the content has to do with the world outside (Family_Outside.cpp) ------------------------------------

void Family::computeOutOfFamilyRefs() {}
bool Family::shouldHaveGeomRefHandles() const { return false; }
void Family::setFamGeomRefHandles() {}
void Family::removeReferencesForIPF(const kvo::Closure1<ElementId, bool>&) {}

// ---- Direct manipulation of labelled dimensions (FamilyDirectManipulation.cpp) ---------------------------------

Err Family::updateFamilyForDirectManipulation(ADocument*, const kvo::Set<ElementId>&) { return Err_Success; }
