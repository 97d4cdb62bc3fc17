// A type lives in the document of its family and names it by id.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Elem/FamilySymbol.h"

#include "Elem/Family.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/AtomType.h"
#include "TovelDB/BuiltInIds.h"
#include "TovelDB/FamilyParams.h"

A_CLASS_DEF(FamilySymbol, InsertableObj, A_CREATE)
A_FIELDS(FamilySymbol, 27, A_F_OPT(m_pParams, 1, 0, 0), A_F(m_refs), A_F(m_familyId), A_F(m_masterId),
         A_F(m_slaveTrackerId), A_F(m_partitionSurrogateId), A_F(m_ownerInstanceId), A_F(m_mirrored),
         A_F(m_bHostLayersFlippedY), A_F(m_active))

FamilySymbol::FamilySymbol() : m_pParams(new FamilyParams) {}

// The type starts with its own copy of the family's default parameters, so later edits to one
// don't reach the other. The family is dereferenced at once and must not be null. Owner instance,
// partition surrogate and slave tracker keep their default ids.
FamilySymbol::FamilySymbol(const Family* family, ElementId masterId, bool mirrored, bool hostLayersFlippedY)
    : InsertableObj(family->getADocument()), m_pParams(new FamilyParams(*family->getDefaultParams())),
      m_familyId(family->getId()), m_masterId(masterId), m_mirrored(mirrored),
      m_bHostLayersFlippedY(hostLayersFlippedY) {}

FamilySymbol::~FamilySymbol() = default;

// ---- The type and its family -----------------------------------------------------------------------------------

Family* FamilySymbol::getSymbolFamily() {
    // The family is looked up by id on each call and no pointer is kept. Callers must handle null:
    // there may be no document, or the id may not lead to a Family.
    return getADocument() ? asKindOf<Family>(getADocument()->getElement(m_familyId)) : nullptr;
}
const Family* FamilySymbol::getSymbolFamily() const { return const_cast<FamilySymbol*>(this)->getSymbolFamily(); }
FamilyBase* FamilySymbol::getSymbolFamilyBase() { return getSymbolFamily(); }
const FamilyBase* FamilySymbol::getSymbolFamilyBase() const { return getSymbolFamily(); }

ElementId FamilySymbol::getCategoryId() const {
    const Family* family = getSymbolFamily();
    // A type whose family can't be found still reports a category, the generic one.
    return family ? family->getFamilyCategoryId() : OST_GenericModel;
}

bool FamilySymbol::isInplaceFamSym() const {
    const Family* family = getSymbolFamily();
    return family && family->isInPlace();
}

// These setters go through store, which returns before preTouch when the value is unchanged, so
// setting the same value again doesn't touch the element.
void FamilySymbol::setActive(bool active, ADocument*) { store(&FamilySymbol::m_active, active); }
void FamilySymbol::setOwnerInstanceId(ElementId id) { store(&FamilySymbol::m_ownerInstanceId, id); }
void FamilySymbol::setPartitionSurrogateId(ElementId id) { store(&FamilySymbol::m_partitionSurrogateId, id); }
ElementId FamilySymbol::attachFamilySlaveTrackerIfNeeded(ADocument*) { return ElementId(); }

// ---- Parameters and references ---------------------------------------------------------------------------------

FamilyParams* FamilySymbol::getParamsForWrite() {
    // preTouch has to come before the pointer is handed out, since the caller's edits through it
    // can't be seen here. Marking the atoms is a separate step, markTouchedAfterParamChange, once
    // the edits are made.
    preTouch();
    return m_pParams.get();
}

void FamilySymbol::markTouchedAfterParamChange() {
    markAtomTouched(AtomType::TypeParams);
    markAtomTouched(AtomType::Finish);
}

FamilyRef* FamilySymbol::getFamilyRef(int index) const {
    // A negative index gives null too. The reference stays owned by m_refs, so the pointer must
    // not be kept across clearFamilyRefs or a removal.
    return index >= 0 && index < m_refs.size() ? m_refs[index] : nullptr;
}

OwnerArr<FamilyRef>* FamilySymbol::getRefsForWrite() {
    preTouch();
    return &m_refs;
}

void FamilySymbol::clearFamilyRefs() {
    preTouch();
    m_refs.clear();
}

// ---- Element ---------------------------------------------------------------------------------------------------

void FamilySymbol::getAllAtoms(Arr<Atom>* atoms) const {
    InsertableObj::getAllAtoms(atoms);
    // The same atom is passed to the parameters in updateForDeletion when a deletion changes them.
    atoms->append(Atom(AtomType::TypeParams, getId(), -1));
}

// The type goes with its family, its master, its owner instance and what its references stand for. An in-place family's
// type only loses the reference.
void FamilySymbol::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    InsertableObj::addDeletionParents(args, parents, dependencies, referenced);
    // Unset ids are skipped; a master type, for example, has no valid m_masterId.
    for (ElementId id : {m_familyId, m_masterId, m_ownerInstanceId, m_partitionSurrogateId, m_slaveTrackerId})
        if (id.isValid())
            parents->insert(id);
    for (const FamilyRef* ref : m_refs) {
        // Without an owner instance, what a reference depends on becomes a parent of the type.
        // With one, the same ids go into the referenced set instead, so the type survives and
        // updateForDeletion drops the reference.
        if (!m_ownerInstanceId.isValid())
            ref->addDeletionParents(args, getADocument(), parents, dependencies, referenced);
        else if (referenced)
            ref->addDeletionParents(args, getADocument(), referenced, dependencies, referenced);
    }
    if (referenced)
        m_pParams->addDeletionParentsOrCheck(referenced);
}

void FamilySymbol::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                     ADocument* doc) {
    const Family* family = getSymbolFamily();
    if (!family)
        A_WARN("Where's my family?");
    // With a null set and a predicate, the call only asks whether the parameters use a deleted
    // element. The type is thus pre-touched only when there is something to update. If the family
    // is missing, the update runs with null defaults.
    if (m_pParams->addDeletionParentsOrCheck(nullptr, &isDeleted)) {
        preTouch();
        m_pParams->updateForDeletionAndTouch(doc, isDeleted, Atom(AtomType::TypeParams, getId(), -1),
                                             family ? family->getDefaultParams() : nullptr);
    }
    // Going backwards keeps the indices still to be visited valid: removing 1 of 0 to 2 moves the
    // old 2 to 1, which has already been handled.
    for (int i = m_refs.size() - 1; i >= 0; --i) {
        // A true result means that the reference can't be kept and is removed below.
        if (!m_refs[i]->updateForDeletion(args, getId(), isDeleted, getADocument()))
            continue;
        preTouch();
        m_refs.removeAt(i);
        if (!m_ownerInstanceId.isValid())
            A_WARN("Not an in-place family");
    }
    InsertableObj::updateForDeletion(args, isDeleted, doc);
}
