#include "TovelDB/Helpers/GroupHelper.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

GroupHelper::~GroupHelper() = default;

bool isHeldByGroup(const Element& element) {
    const Element* group =
        element.getGroupId().isValid() ? element.getDocument()->getElement(element.getGroupId()) : nullptr;
    const GroupHelper* helper = group ? group->getGroupHelper() : nullptr;
    return helper && !helper->isBeingModified();
}

bool isHeldInPlace(const Element& element) { return element.isLockedByElement() || isHeldByGroup(element); }
