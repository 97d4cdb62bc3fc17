/*
 * Stores, for one link instance, how categories are treated, which types copies get and which
 * copies exist. The getters fall back to a default when a map has no entry, and the setters touch
 * the element before they write. When elements are deleted, entries that point to them are
 * dropped, so the getters return to their defaults.
 */
#include "TovelDB/Links/CopyWatchProperties.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"

A_CLASS_DEF(CopyWatchProperties, Element, A_CREATE)
A_FIELDS(CopyWatchProperties, 1, A_F(m_linkInstanceId), A_F(m_behaviors), A_F(m_copyTypes), A_F(m_copies))

CopyWatchProperties::CopyWatchProperties(ADocument* doc, ElementId linkInstanceId)
    : Element(doc), m_linkInstanceId(linkInstanceId) {}

// Goes through the elements of this class one by one and returns the first match, so the cost
// grows with the number of links that have settings.
const CopyWatchProperties* CopyWatchProperties::find(const ADocument* doc, ElementId linkInstanceId) {
    for (const ElementId id : doc->getElementTable().getIds(s_GetARunTimeClass()))
        if (const auto* found = doc->getElementAs<CopyWatchProperties>(id);
            found && found->m_linkInstanceId == linkInstanceId)
            return found;
    return nullptr;
}

// Searches first, so that repeated calls for a link return the same element instead of adding
// another.
CopyWatchProperties* CopyWatchProperties::getOrCreate(ADocument* doc, ElementId linkInstanceId) {
    if (const CopyWatchProperties* found = find(doc, linkInstanceId))
        return const_cast<CopyWatchProperties*>(found);
    auto* made = new CopyWatchProperties(doc, linkInstanceId);
    doc->addElement(made);
    return made;
}

CopyBehavior::Enum CopyWatchProperties::getCopyBehavior(ElementId category) const {
    const CopyBehavior::Enum* behavior = kvo::find(m_behaviors, category);
    return behavior ? *behavior : CopyBehavior::Copy;
}
void CopyWatchProperties::setCopyBehavior(ElementId category, CopyBehavior::Enum behavior) {
    preTouch();
    m_behaviors[category] = behavior;
}

ElementId CopyWatchProperties::getCopyType(ForeignElemRef type) const {
    const ElementId* copyType = kvo::find(m_copyTypes, type);
    return copyType ? *copyType : CWP_COPY_ORIGINAL_TYPE;
}
void CopyWatchProperties::setCopyType(ForeignElemRef type, ElementId copyType) {
    preTouch();
    m_copyTypes[type] = copyType;
}

ElementId CopyWatchProperties::getCopy(ForeignElemRef original) const {
    const ElementId* copy = kvo::find(m_copies, original);
    return copy ? *copy : ElementId();
}
void CopyWatchProperties::setCopy(ForeignElemRef original, ElementId copy) {
    preTouch();
    m_copies[original] = copy;
}

void CopyWatchProperties::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                             DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    parents->insert(m_linkInstanceId);
    if (!referenced)
        return;
    // Values are tested because a copy type can be a setting such as CWP_DONT_COPY_TYPE (-2),
    // which names no element.
    for (const auto* map : {&m_copyTypes, &m_copies})
        for (const auto& [original, copy] : *map)
            if (copy.isValid())
                referenced->insert(copy);
}

void CopyWatchProperties::updateForDeletion(UpdateForDeletionArgs* args,
                                            const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) {
    for (auto* map : {&m_copyTypes, &m_copies}) {
        // Loops over a copy, since erasing from the map would disturb a loop over it. If type 12
        // was mapped to type 40 and 40 is deleted, entry 12 goes and getCopyType gives
        // CWP_COPY_ORIGINAL_TYPE again.
        const kvo::Map<ForeignElemRef, ElementId> before = *map;
        for (const auto& [original, copy] : before)
            if (copy.isValid() && isDeleted(copy)) {
                preTouch();
                map->erase(original);
            }
    }
    Element::updateForDeletion(args, isDeleted, doc);
}
