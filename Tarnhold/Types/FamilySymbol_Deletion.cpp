// What a type lives with, and what it does when something that it names is deleted.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "Types/FamilySlaveTrackerElem.h"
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
    if (!referenced)
        return;
    m_pParams->addDeletionParentsOrCheck(referenced);
    for (const auto& [index, descriptor] : m_subInstData)
        descriptor.addParents(args, doc, referenced);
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
    updateSubInstDataForDeletion(args, isDeleted);
    InsertableObj::updateForDeletion(args, isDeleted, doc);
}

// Components lose the parts whose type is gone.
void FamilySymbol::updateSubInstDataForDeletion(UpdateForDeletionArgs* args,
                                                const kvo::Closure1<ElementId, bool>& isDeleted) {
    Arr<int> gone;
    for (auto& [index, descriptor] : m_subInstData) {
        if (isDeleted(descriptor.m_masterSymId)) {
            gone.push_back(index);
        } else if (descriptor.namesDeleted(isDeleted)) {
            preTouch();
            descriptor.updateForDeletion(args, Element::getADocument(), getId(), isDeleted);
        }
    }
    if (gone.empty())
        return;
    preTouch();
    for (int index : gone)
        m_subInstData.erase(index);
    markAtomTouched(AtomType::Finish);
}

// ---- What goes with a type that cannot be made -------------------------------------------------------------------

namespace {

// A nested instance is made by the one around it: that must go too.
void addWithSuperInstances(const ADocument* doc, ElementId id, kvo::Set<ElementId>* ids) {
    while (id.isValid() && ids->insert(id).second) {
        const auto* instance = doc->getElementAs<FamilyInstance>(id);
        id = instance ? instance->getSuperInstanceId() : ElementId();
    }
}

}  // namespace

void FamilySymbol::getChildrenToDeleteWithThisSymbol(const ADocument* doc, kvo::Set<ElementId>* ids) const {
    if (!ids || !doc || isInplaceFamSym())
        return;
    const Arr<ElementId> children = ElemDepFunctions::getChildren(doc, getId());
    for (int i = children.size() - 1; i >= 0; --i) {
        const Element* child = doc->getElement(children[i]);
        if (child && !asKindOf<const ElementType>(child) && child->getUniqueElementKey() < 0 &&
            !asKindOf<const FamilySlaveTrackerElem>(child) && child->getId() != m_familyId &&
            child->getId() != doc->getOwnerFamilyId())
            addWithSuperInstances(doc, child->getId(), ids);
    }
    // Instances only refer to the hidden type that they are built from. Left alone, they would have it made again, and it
    // would fail again.
    if (!isASlave() || doc->isLoading())
        return;
    for (ElementId id : ElemDepFunctions::updateAndGetElementDependencies(doc).getPartialChildren(getId())) {
        const auto* instance = doc->getElementAs<FamilyInstance>(id);
        if (instance && instance->getComputedSymbolId() == getId())
            addWithSuperInstances(doc, id, ids);
    }
}

Owner<FailureMessage> FamilySymbol::getFailureMessageToRemoveOutsideRefs(const kvo::Set<ElementId>& ids,
                                                                         bool error) const {
    const Family* family = getSymbolFamily();
    if (!family) {
        A_WARN("No family");
        return nullptr;
    }
    kvo::Set<ElementId> deletable;
    family->getDeletableElemIdsWithRefsToOutside(ids, &deletable);
    if (deletable.empty())
        return nullptr;
    Owner<FailureMessage> message(new FailureMessage(error ? RegenFailures::CircularDependencyConstraintError
                                                           : RegenFailures::CircularDependencyConstraint,
                                                     deletable));
    message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(deletable));
    return message;
}
