/*
 * Lists the members of a group or partition that belong to the building.
 */
#include "TovelDB/Project/Wholes.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/PartitionHelper.h"
#include "TovelDB/Project/AllProjectPhases.h"

static kvo::Set<ElementId> findMembers(const Element& whole) {
    kvo::Set<ElementId> ids;
    if (const GroupHelper* group = whole.getGroupHelper())
        group->insertMemberIds(&ids);
    else
        whole.getPartitionHelper()->insertMembers(&ids);
    return ids;
}

Arr<Element*> getMembersInBuilding(const Element& whole) {
    const ADocument* doc = whole.getDocument();
    Arr<Element*> members;
    // An element that isn't the one its document holds under this id, such as a copy, gives an
    // empty list.
    if (doc && doc->getElement(whole.getId()) == &whole)
        for (const ElementId id : findMembers(whole))
            if (Element* member = doc->getElement(id);
                member && (isPartOfBuilding(*member) || !findMembers(*member).empty()))
                members.push_back(member);
    return members;
}
