// What the family's dummy references are for this instance.
#define A_SOURCE "Elem\\FamInst"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/NotBuilt.h"
#include "Pictal/Pick.h"

FamilyRef* FamilyInstance::getFamilyRef(int index) const {
    return index >= 0 && index < m_refs.size() ? m_refs[index] : nullptr;
}

OwnerArr<FamilyRef>* FamilyInstance::getRefsForWrite() {
    preTouch();
    return &m_refs;
}

void FamilyInstance::addRef(FamilyRef* ref) { getRefsForWrite()->append(ref); }
void FamilyInstance::setFamilyRef(int index, FamilyRef* ref) { getRefsForWrite()->ownerAt(index).reset(ref); }

void FamilyInstance::clearFamilyRefs() {
    if (!m_refs.empty())
        getRefsForWrite()->clear();
}

// A column that follows a curve refers to its two levels.
int FamilyInstance::getNumRefIds() const { return getStructColumnCurveDriver() ? 2 : m_refs.size(); }

ElementId FamilyInstance::getRefId(int index) const {
    const StructColumnCurveDriver* column = getStructColumnCurveDriver();
    if (column && (index == 0 || index == 1))
        return column->getRefLevelId(index);
    const FamilyRef* ref = getFamilyRef(index);
    return ref ? ref->getRefId() : ElementId();
}

void FamilyInstance::getRefIds(Arr<ElementId>* ids) const {
    for (int i = 0; i < getNumRefIds(); ++i)
        ids->append(getRefId(i));
}

void FamilyInstance::setRefId(int, ElementId) { notBuilt<void>("FamilyInstance::setRefId"); }

void FamilyInstance::setRefIds(const Arr<ElementId>&) { notBuilt<void>("FamilyInstance::setRefIds"); }

FamilyInstanceReferenceType::Enum FamilyInstance::getReferenceType(const Pick*) const {
    return notBuilt<FamilyInstanceReferenceType::Enum>("FamilyInstance::getReferenceType");
}

AString FamilyInstance::getReferenceName(const Pick*) const {
    return notBuilt<AString>("FamilyInstance::getReferenceName");
}

OwnerArr<Pick> FamilyInstance::getReferences(FamilyInstanceReferenceType::Enum) const {
    return notBuilt<OwnerArr<Pick>>("FamilyInstance::getReferences");
}

Owner<Pick> FamilyInstance::getReferenceByName(const AString&) const {
    return notBuilt<Owner<Pick>>("FamilyInstance::getReferenceByName");
}

bool FamilyInstance::isPriorityReference(const Pick& pick) const {
    A_NOT_BUILT("FamilyInstance::isPriorityReference");
    return InsertableInst::isPriorityReference(pick);
}

void FamilyInstance::addAssociatedPicks(const DBView& view, const Pick& pick, OwnerArr<Pick>* picks) const {
    A_NOT_BUILT("FamilyInstance::addAssociatedPicks");
    InsertableInst::addAssociatedPicks(view, pick, picks);
}
