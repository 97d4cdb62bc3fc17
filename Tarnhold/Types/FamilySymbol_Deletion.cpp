// What a type lives with, and what it does when something that it names is deleted.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/NotBuilt.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Types/FamilySymbol.h"

// The type goes with its family, its master, its owner instance and what its references stand for. An in-place family's
// type only loses the reference.
void FamilySymbol::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                      DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    InsertableObj::addDeletionParents(args, parents, dependencies, referenced);
    for (ElementId id : {m_familyId, m_masterId, m_ownerInstanceId, m_partitionSurrogateId, m_slaveTrackerId})
        if (id.isValid())
            parents->insert(id);
    ADocument* doc = Element::getADocument();
    for (const FamilyRef* ref : m_refs) {
        if (!ref)
            continue;
        if (!m_ownerInstanceId.isValid())
            ref->addDeletionParents(args, doc, parents, dependencies, referenced);
        else if (referenced)
            ref->addDeletionParents(args, doc, referenced, dependencies, referenced);
    }
    if (referenced)
        m_pParams->addDeletionParentsOrCheck(referenced);
}

void FamilySymbol::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                     ADocument* doc) {
    const Family* family = getSymbolFamily();
    if (!family)
        A_WARN("Where's my family?");
    if (m_pParams->addDeletionParentsOrCheck(nullptr, &isDeleted)) {
        preTouch();
        m_pParams->updateForDeletionAndTouch(doc, isDeleted, Atom(AtomType::TypeParams, getId(), -1),
                                             family ? family->getDefaultParams() : nullptr);
    }
    for (int i = m_refs.size() - 1; i >= 0; --i) {
        if (m_refs[i] && !m_refs[i]->updateForDeletion(args, getId(), isDeleted, Element::getADocument()))
            continue;
        preTouch();
        m_refs.removeAt(i);
        if (!m_ownerInstanceId.isValid())
            A_WARN("Not an in-place family");
    }
    InsertableObj::updateForDeletion(args, isDeleted, doc);
}

void FamilySymbol::getChildrenToDeleteWithThisSymbol(const ADocument*, kvo::Set<ElementId>*) const {
    notBuilt<void>("FamilySymbol::getChildrenToDeleteWithThisSymbol");
}

Owner<FailureMessage> FamilySymbol::getFailureMessageToRemoveOutsideRefs(const kvo::Set<ElementId>&, bool) const {
    return notBuilt<Owner<FailureMessage>>("FamilySymbol::getFailureMessageToRemoveOutsideRefs");
}
