/*
 * Keeps the ordered list of a document's phases and answers questions about their order from
 * positions in it. The list is in an AllProjectPhases element, which get finds through the id
 * stored in an AppInfo; getOrCreate sets up both. The first phase appended is also given to
 * existing elements of the building. On deletion, updateForDeletion takes phases out of the list
 * but keeps a copy, so that getHeir can still find a replacement for a phase that has already been
 * removed.
 */
#include "TovelDB/Project/AllProjectPhases.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/PartitionHelper.h"

A_CLASS_DEF(ProjectPhase, NamedStyleElem, A_CREATE)
A_FIELDS(ProjectPhase, 0)
A_CLASS_DEF(AllProjectPhases, Element, A_CREATE)
A_FIELDS(AllProjectPhases, 0, A_F(m_phaseIds))
A_CLASS_DEF(AllProjectPhasesInfo, AppInfo, A_CREATE)
A_FIELDS(AllProjectPhasesInfo, 0, A_F(m_elementId))

bool isPartOfBuilding(const Element& element) {
    if (element.isInAFamily() || element.isElementViewSpecific() || asKindOf<ElementType>(&element) ||
        element.getPartitionHelper()->elementNeverInDesignOption(nullptr))
        return false;
    if (element.allowsPhases_() || element.getDesignOptionId().isValid())
        return true;
    const BuiltInCategory* category = builtInCategories();
    // The table ends with an entry without a name, so the name is tested before the id. A null
    // name after the loop means that the category wasn't found.
    while (category->name && !(category->id == element.getCategoryId()))
        ++category;
    return (category->name && category->type == BuiltInCategory::Model) ||
           element.getPartitionHelper()->getOwnerForOption().isValid();
}

void AllProjectPhasesInfo::setElementId(ElementId id) {
    preTouchAppInfo();
    m_elementId = id;
}

const AllProjectPhases* AllProjectPhases::get(const ADocument* doc) {
    const auto* info =
        doc ? asKindOf<const AllProjectPhasesInfo>(AppInfo::getAppInfo(doc, AppInfoType::ProjectPhases)) : nullptr;
    return info ? doc->getElementAs<AllProjectPhases>(info->getElementId()) : nullptr;
}

AllProjectPhases* AllProjectPhases::getOrCreate(ADocument* doc) {
    if (const AllProjectPhases* phases = get(doc))
        return const_cast<AllProjectPhases*>(phases);
    auto* phases = new AllProjectPhases(doc);
    auto* info = new AllProjectPhasesInfo(doc);
    AppInfo::addAppInfo(doc, info);
    info->setElementId(doc->addElement(phases));
    return phases;
}

void AllProjectPhases::appendPhase(ElementId phaseId) {
    preTouch();
    m_phaseIds.append(phaseId);
    // Only a phase that is alone in the list is given to existing elements, which is also the case
    // after all earlier phases were deleted. Elements that already have a created phase keep it.
    if (m_phaseIds.size() > 1)
        return;
    for (const ElementId id : getDocument()->getAllElementIds())  // existing elements; inserts follow their host
        if (Element* element = getDocument()->getElement(id);
            !element->getCreatedPhaseId().isValid() && isPartOfBuilding(*element))
            element->setPhaseCreated_(phaseId);
}

ElementId AllProjectPhases::getLastPhaseId(const ADocument* doc) {
    const AllProjectPhases* phases = get(doc);
    return phases && phases->m_phaseIds.size() > 0 ? phases->m_phaseIds[phases->m_phaseIds.size() - 1] : ElementId();
}

ElementId AllProjectPhases::getLastPhaseOf(const Element& element) {
    const ElementId gone = element.getDemolishedPhaseId();
    const AllProjectPhases* phases = gone.isValid() ? get(element.getDocument()) : nullptr;
    if (!phases)
        return getLastPhaseId(element.getDocument());
    const int end = phases->m_phaseIds.find(gone);
    // The last phase is the one before demolition: with phases 10, 20 and 30, an element
    // demolished in 30 gives 20. Demolition in the first phase, in the phase of creation or in one
    // that isn't listed gives an invalid id.
    return end <= 0 || gone == element.getCreatedPhaseId() ? ElementId() : phases->m_phaseIds[end - 1];
}

bool AllProjectPhases::isOrderCorrect(const ADocument* doc, ElementId first, ElementId second) {
    const AllProjectPhases* phases = get(doc);
    if (!phases)
        return true;
    const int a = phases->m_phaseIds.find(first);
    const int b = phases->m_phaseIds.find(second);
    return a < 0 || b < 0 || a <= b;
}

ElementId AllProjectPhases::getHeir(const ADocument* doc, ElementId phaseId,
                                    const kvo::Closure1<ElementId, bool>& isDeleted) {
    const AllProjectPhases* phases = get(doc);
    if (!phases)
        return ElementId();
    // The list may have been updated for the deletion already.
    const Arr<ElementId>& ids = phases->m_phaseIds.contains(phaseId) ? phases->m_phaseIds : phases->m_idsBefore;
    const int place = ids.find(phaseId);
    // Later phases are tried first, then earlier ones. With phases 10, 20 and 30, deleting 20
    // gives 30, while deleting both 20 and 30 gives 10 for either. If the phase is in neither
    // list, place is -1 and neither loop finds anything.
    for (int i = place + 1; place >= 0 && i < ids.size(); ++i)
        if (!isDeleted(ids[i]))
            return ids[i];
    for (int i = place - 1; i >= 0; --i)
        if (!isDeleted(ids[i]))
            return ids[i];
    return ElementId();
}

void AllProjectPhases::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                          DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    if (referenced)
        referenced->insert(m_phaseIds.begin(), m_phaseIds.end());
}

void AllProjectPhases::updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                                         ADocument* doc) {
    Element::updateForDeletion(args, isDeleted, doc);
    // The copy must be taken before phases are removed. Each call replaces it, even one that
    // removes no phase.
    m_idsBefore = m_phaseIds;
    // Going backwards keeps the positions still to be visited unchanged by removeAt.
    for (int i = m_phaseIds.size() - 1; i >= 0; --i) {
        if (!isDeleted(m_phaseIds[i]))
            continue;
        preTouch();
        m_phaseIds.removeAt(i);
    }
}
