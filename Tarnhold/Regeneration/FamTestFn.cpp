/*
 * Decides for each record whether an element belongs to a given family or group. For a family, the
 * constructor collects the ids of outside elements that matter to its nested instances, so that
 * the test itself merely compares ids. For a group nothing is prepared: the test climbs from the
 * element through its enclosing groups, while GroupParentFn takes a single step of that climb.
 */
#include "Regeneration/FamTestFn.h"

#include "Family/FamilyMembers.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/Arr.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/DocumentEnumerations.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Families/FamilyBase.h"
#include "Types/FamilySymbol.h"

FamTestFn::FamTestFn(const FamilyBase* family) : m_familyId(family->getId()) {
    // m_otherIds stays empty for these, so only the family and the elements that carry its id are
    // accepted.
    if (family->isInPlace() || family->isAdHoc())
        return;
    const ADocument* doc = family->getDocument();
    auto addOutside = [&](ElementId id) {
        if (id.isValid() && !family->containsElementId(id))
            m_otherIds.insert(id);
    };
    const auto isInstance = [](const Element* element) { return asKindOf<FamilyInstance>(element) != nullptr; };
    forEachMemberOfKind(*family, isInstance, [&](const Element* element) {
        const auto* instance = static_cast<const FamilyInstance*>(element);
        const FamilySymbol* master = instance->getMasterFamilySymbol();
        if (master)
            addOutside(master->getSlaveTrackerId_());
        const ElementId computedId = instance->getComputedSymbolId();
        // If the chosen type is 50 and the computed one 73, then 73 is added, unless the family
        // contains it.
        if (instance->getTypeId() != computedId ||
            (doc->isContentDocument() && master && master->getADocument() == doc))
            addOutside(computedId);
    });
    if (const Element* tracker = doc->getUniqueElement(UniqueElementKind::FamilySlaveTrackerGlobal))
        addOutside(tracker->getId());
}

bool FamTestFn::operator()(const ElemRecAccess* record) const {
    return record->id() == m_familyId || record->familyId() == m_familyId || m_otherIds.count(record->id());
}

bool GroupTestFn::operator()(const ElemRecAccess* record) const {
    // For an element in group 8, itself inside group 9, a search for 9 compares 8, climbs, and
    // then matches.
    for (const Element* element = record->getElement(); element;) {
        ElementId groupId;
        if (!element->isElementGroupMember(false, &groupId, nullptr))
            return false;
        if (groupId == m_groupId)
            return true;
        element = m_doc->getElement(groupId);
    }
    return false;
}

Err GroupParentFn::operator()(ElementId id, Arr<ElementId>* parents) const {
    const Element* element = m_doc->getElement(id);
    ElementId groupId;
    if (element && element->isElementGroupMember(false, &groupId, nullptr) && groupId.isValid())
        parents->append(groupId);
    return Err_Success;
}
