// Finding, adding, removing and deleting the elements of a document.
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AppInfo.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementDeletion.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/ComponentParts.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/HolesMayWait.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Search/UniqueElementsTracking.h"
#include "TovelDB/Transactions/AfterExecutionQueue.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <algorithm>

#define A_SOURCE "TovelDB\\ADocument"

namespace {

// New elements join the family they were created for or the family being edited, unless a FamIdSetter or the family
// manager's filter decides otherwise.
void enterFamily(ADocument* doc, Element* element) {
    if (element->isInAFamily()) {
        addToItsFamily(doc, element);
        return;
    }
    if (element->getId() == doc->getOwnerFamilyId())
        return;
    ElementId familyId = doc->getOwnerFamilyId();
    if (!FamIdSetter::find(doc, &familyId)) {
        const auto* filter = dynamic_cast<const FilteredAppInfo*>(doc->getAppInfos()->get(AppInfoType::FamilyManager));
        if (filter && filter->filterElement(element, doc))
            return;
    }
    if (FamilyBase* family = doc->getElementAs<FamilyBase>(familyId))
        addNewElementToFamily(doc, family, element->getId());
}

// The register of unique elements is created when the first one is added.
void notifyOfAddition(ADocument* doc, const Element& element) {
    if (element.getUniqueElementKey() >= 0 && !doc->getAppInfos()->get(AppInfoType::UniqueElements))
        AppInfo::addAppInfo(doc, new UniqueElementsTracking(doc));
    doc->getAppInfos()->onElementAddition(element.getId());
}

}  // namespace

// ---- Finding -----------------------------------------------------------------------------------------------------

Element* ADocument::getElement(ElementId id) const { return m_elements->find(id); }
std::vector<ElementId> ADocument::getAllElementIds() const { return m_elements->getIds(); }

Element* ADocument::getUniqueElement(int kind) const {
    const auto* tracking = dynamic_cast<const UniqueElementsTracking*>(m_appInfos->get(AppInfoType::UniqueElements));
    return tracking ? getElement(tracking->getUniqueElementId(kind)) : nullptr;
}

ElementId ADocument::reserveSequentialIds(int count) { return m_elements->reserveIds(count); }
ElementId ADocument::getNextSequentialId() const { return m_elements->getNextId(); }

// ---- Adding ------------------------------------------------------------------------------------------------------

namespace {

// New elements of a building get the current phase and design option.
void enterPhaseAndOption(const ADocument* doc, Element* element) {
    if (doc->isLoading() || element->isInAFamily())
        return;
    const ElementId phase = AllProjectPhases::getLastPhaseId(doc);
    const DesignOptionMgr* options = DesignOptionMgr::get(doc);
    if ((!phase.isValid() && !options) || !isPartOfBuilding(*element))
        return;
    const EarlierCalls::Whole call;  // the element isn't complete yet
    if (!element->getCreatedPhaseId().isValid())
        element->setPhaseCreated_(phase);
    if (options && !element->getDesignOptionId().isValid())
        options->takeIn(element);
}

}  // namespace

ElementId ADocument::addElement_impl(Element* element, ElementId id) {
    if (!element)
        return ElementId();
    if (getElement(element->getId()) == element)
        return element->getId();
    Owner<Element> added(element);
    if (!element->isTransient())
        m_transactions->checkMayWrite();
    if (id.isValid() && getElement(id)) {
        A_WARN(AString::format("The id %d is taken", id.getInt()));
        id = ElementId();
    }
    if (!id.isValid())
        id = m_elements->reserveIds(1);
    m_elements->insert(id, std::move(added));
    m_transactions->elementAdded(id);
    m_dependencies->elementChanged(id);
    enterFamily(this, element);
    enterPhaseAndOption(this, element);
    notifyOfAddition(this, *element);
    if (!isLoading()) {  // otherwise the final regeneration does this
        needsMakeConsistent(id);
        addDetermStepsToRegen(element, this, nullptr);
    }
    onElementChanged(id);
    return id;
}

Err ADocument::addElements(Arr<Element*>& elements, ElementId base, const Arr<ElementId>* familyIds) {
    for (int i = 0; i < elements.size(); ++i) {
        if (elements[i] && getElement(ElementId(base.getInt() + i)))
            return Err_InvalidInput;
    }
    for (int i = 0; i < elements.size(); ++i) {
        if (!elements[i])
            continue;
        const ElementId id(base.getInt() + i);
        if (familyIds && i < familyIds->size())
            elements[i]->setFamilyId((*familyIds)[i]);
        m_elements->insert(id, Owner<Element>(elements[i]));
        m_transactions->elementAdded(id);
        onElementChanged(id);
        notifyOfAddition(this, *elements[i]);
        if (!isLoading())
            needsMakeConsistent(id);
    }
    return Err_Success;
}

void ADocument::addGRep(ElementId id, Owner<GRep> grep) {
    if (Element* element = getElement(id))
        element->addGRep(std::move(grep));
}
void ADocument::addGRep(ElementId id, GRep* grep) { addGRep(id, Owner<GRep>(grep)); }

// ---- Removing and replacing --------------------------------------------------------------------------------------

// Recorded at once, so that a rollback brings the element back if memory runs out in between.
void ADocument::removeElement_(ElementId id) {
    Owner<Element> element = m_elements->take(id);
    if (!element)
        return;
    m_transactions->elementRemoved(id, std::move(element));
    onElementChanged(id);
}

// The caller gets the original object; undo restores a copy.
Owner<Element> ADocument::relinquishElement(ElementId id) {
    Owner<Element> element = m_elements->take(id);
    if (!element)
        return element;
    onElementChanged(id);
    m_appInfos->onElementDeletion({id});
    if (m_transactions->isRecording() && !element->isTransient()) {
        Owner<Element> copy = copyObject(*element);
        copy->adoptId(id);
        m_transactions->elementRemoved(id, std::move(copy));
    }
    return element;
}

Owner<GRep> ADocument::relinquishGRep(ElementId id) {
    Element* element = getElement(id);
    if (!element || !element->getGRep())
        return nullptr;
    Owner<GRep> grep = copyObject(*element->getGRep());
    element->preTouch();
    element->setSharedGRep(SharedConst<GRep>());
    return grep;
}

Err ADocument::replaceElement(ElementId id, Element* element) {
    if (!element || !getElement(id))
        return Err_InvalidInput;
    kvo::Set<Atom> outdated = RegenStepRepository::getStepAtoms(*getElement(id));
    Owner<Element> previous = m_elements->replace(id, Owner<Element>(element));
    m_transactions->elementReplaced(id, std::move(previous));
    m_repository->replaceSteps(std::move(outdated), *element);
    onElementChanged(id);
    m_appInfos->onElementReplaced(id);
    return Err_Success;
}

// ---- Deleting ----------------------------------------------------------------------------------------------------

Err ADocument::deleteElementAndChildren(ElementId id) {
    Arr<ElementId> ids;
    ids.append(id);
    return deleteElementsAndChildren(ids);
}

// A part can't be deleted without its component, which would recreate it.
static bool hasPartsWithoutWhole(ADocument* doc, const Arr<ElementId>& ids) {
    kvo::Set<ElementId> going;
    return std::ranges::any_of(ids, [&](ElementId id) {
        const Element* element = doc->getElement(id);
        if (!element || !isPart(*element))
            return false;
        if (going.empty())
            going = ElementDeletion(doc).getAllToDelete(ids);
        return !going.contains(element->getSuperComponentId()) && refuseIfPart(*element);
    });
}

Err ADocument::deleteElementsAndChildren(const Arr<ElementId>& ids) {
    if (hasPartsWithoutWhole(this, ids))
        return Err_Forbidden;
    const auto isOfComponents = [this](ElementId id) {
        return getElementAs<ElementType>(id) || getElementAs<FamilyBase>(id);
    };
    const HolesMayWait waiting(this, {ids.begin(), ids.end()});
    if (std::ranges::any_of(ids, isOfComponents))
        EarlierCalls::settleWithCallbacks(this);  // array members may still have to leave the type
    else
        EarlierCalls::settle(this);  // what depends on these elements follows them a last time
    Err err;
    {
        const EarlierCalls::Whole call;
        err = ElementDeletion(this).exec(ids);
    }
    if (m_callbacks->isAnyForNextCall())
        EarlierCalls::settle(this);  // deletes from the copies in arrays, before callers use these again
    return err;
}

Err ADocument::deleteElementsAndChildren(const kvo::Set<ElementId>& ids) {
    Arr<ElementId> list;
    for (ElementId id : ids)
        list.append(id);
    return deleteElementsAndChildren(list);
}

void ADocument::deleteElementDeferred(ElementId id) { m_idsToDelete.insert(id); }

Arr<ElementId> ADocument::takeIdsToDelete() {
    Arr<ElementId> ids;
    for (ElementId id : std::exchange(m_idsToDelete, {}))
        ids.append(id);
    return ids;
}

void ADocument::computeDeletionClosure(const Arr<ElementId>& ids, kvo::Set<ElementId>* closure, kvo::Set<ElementId>*,
                                       bool) const {
    *closure = ElementDeletion(const_cast<ADocument*>(this)).getAllToDelete(ids);
}
