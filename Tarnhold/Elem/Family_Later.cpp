// Groups of Family.h that have no source of their own yet answer like the host's base. A group leaves this file when its
// source comes.
#include "Elem/Family.h"

// ---- What the content has to do with the world outside (Family_Outside.cpp) ------------------------------------

void Family::updateRefs(const OwnerArr<FamilyRef>&) {}
void Family::computeOutOfFamilyRefs() {}
bool Family::shouldHaveGeomRefHandles() const { return false; }
void Family::setFamGeomRefHandles() {}
void Family::removeReferencesForIPF(const kvo::Closure1<ElementId, bool>&) {}

// ---- Dimensions (Family_Dimensions.cpp) ------------------------------------------------------------------------

void Family::getRefsForAutodim(const ADocument&, Arr<GeomRef>*) const {}

// ---- Direct manipulation of labelled dimensions (FamilyDirectManipulation.cpp) ---------------------------------

Err Family::updateFamilyForDirectManipulation(ADocument*, const kvo::Set<ElementId>&) { return Err_Success; }
