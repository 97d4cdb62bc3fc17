/*
 * Tells whether groups hold or move an element, by following getGroupId() outwards through the
 * document.
 */
#include "TovelDB/Helpers/GroupHelper.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

GroupHelper::~GroupHelper() = default;

bool isHeldByGroup(const Element& element) {
    const Element* group =
        element.getGroupId().isValid() ? element.getDocument()->getElement(element.getGroupId()) : nullptr;
    const GroupHelper* helper = group ? group->getGroupHelper() : nullptr;
    // A group id without an element, or a group without a helper, doesn't hold anything.
    return helper && !helper->isBeingModified();
}

bool isHeldInPlace(const Element& element) { return element.isLockedByElement() || isHeldByGroup(element); }

ElementId getOutermostGroupId(const Element& element) {
    ElementId id;
    // If a group can't be found, the walk ends there and its id is still returned.
    for (const Element* inner = &element; inner && inner->getGroupId().isValid();
         inner = element.getDocument()->getElement(id))
        id = inner->getGroupId();
    return id;
}

bool isMovedByGroup(const Element& element, const kvo::Set<ElementId>& moved) {
    const ADocument* doc = element.getDocument();
    // A moved group that is itself held doesn't count, but the search goes on outwards.
    for (const Element* group = doc->getElement(element.getGroupId()); group;
         group = doc->getElement(group->getGroupId()))
        if (moved.count(group->getId()) && !isHeldInPlace(*group))
            return true;
    return false;
}
