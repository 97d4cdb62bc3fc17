// Groups of Family.h that have no source of their own yet answer like the host's base. A group leaves this file when its
// source comes.
#include "Elem/FamDimConstrMgr.h"
#include "Elem/Family.h"
#include "TovelDB/AtomType.h"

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

// ---- Dimensions and the parameters that label them (Family_Dimensions.cpp) -------------------------------------

void Family::updateFamilyFromDim(Element*, int, bool, bool) {}
void Family::updateDimsFromFamily() {}
bool Family::canLabelDimWithReprotingParameter(ElementId, ElementId, StdMessage*,
                                               InvalidReportingStateChange::Enum*) const {
    return false;
}
bool Family::dimRefsAreAllToHostElem(ElementId) const { return false; }
bool Family::ownDimAndAllReferredElems(ElementId) const { return false; }
void Family::getRefsForAutodim(const ADocument&, Arr<GeomRef>*) const {}
bool Family::dimOverconstrainsFamRefPlanes(ElementId) { return false; }
bool Family::allowSkeletonReference(const GeomRef&) const { return false; }
bool Family::isGeomRefFixedForDimDriver(const GeomRef&) const { return false; }
bool Family::findEquivalentSketchRef(const GeomRef&, const XYZ&, GeomRef*, ElementId*) const { return false; }

// ---- Deletion (Family_Deletion.cpp) ----------------------------------------------------------------------------

void Family::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                                kvo::Set<ElementId>* referenced) const {
    FamilyBase::addDeletionParents(args, parents, dependencies, referenced);
}
void Family::addDeletionParentsToDummyRef(const Element*, kvo::Set<ElementId>*, kvo::Set<ElementId>*) const {}
void Family::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                               ADocument* doc) {
    FamilyBase::updateForDeletion(args, isDeleted, doc);
}

// ---- Direct manipulation of labelled dimensions (FamilyDirectManipulation.cpp) ---------------------------------

Err Family::updateFamilyForDirectManipulation(ADocument*, const kvo::Set<ElementId>&) { return Err_Success; }

// ---- Dimension driver (FamDimConstr.cpp) and its manager (FamDimConstrMgr.cpp, FamDimConstrImpl.cpp) -----------

Err Family::autodimFamSketches(bool, kvo::Set<ElementId>*, bool, bool, bool, ElementId*) { return Err_Success; }
bool Family::areDrivenDimsEnabled() const { return false; }
void Family::preRegenUpdateDrivenDims() {}
void Family::postRegenUpdateDrivenDims() {}
bool Family::isDimDriven(ElementEvaluator&, ElementId, bool*) const { return false; }
bool Family::dimCanBeDriven(ElementId, Arr<Atom>*) const { return false; }
bool Family::isInDimDriver(ElementId) const { return false; }
bool Family::isDimSegPropagatedByDriving(ElementId, int) const { return false; }
Err Family::evalDrivenDimSeg(ElementId, int, double*, const kvo::Set<Atom>*, bool*) const { return Err(11); }
bool Family::updateDrivenDimension(ElementEvaluator&, ElementId, const kvo::Set<Atom>*, bool*) const { return false; }
bool Family::areElemParamsDriven(ElementId, kvo::Set<ElementId>*, kvo::Set<ElementIdIntPair>*, Arr<Atom>*) const {
    return false;
}
Err Family::updateDrivenElemParams(ElementId, const kvo::Set<Atom>&, bool*) const { return Err_Success; }
void Family::getAllDimDriverIds(kvo::Set<ElementId>*, bool) const {}
void Family::removeIdsFromDimDriver(const kvo::Set<ElementId>&) {}
Err Family::updateForLooseLabeledDimensions(bool, bool) { return Err_Success; }
void Family::purgeDrivenDimDataInLoadedFamily() {}
void Family::markMovedSketchesForAutodim(ADocument*, const Arr<ElementId>&) {}
void Family::dumpFamDimDriver(ADumpContext&) const {}
FamDimConstrMgr* FamDimConstrMgr::newFamDimConstrMgr(Family*) { return nullptr; }
