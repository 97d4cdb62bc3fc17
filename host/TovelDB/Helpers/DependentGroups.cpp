/*
 * Collects the moves wanted for group members, then moves whole groups instead. take() files each
 * member's transform under the group from findGroup(), and move() later applies one transform per
 * group.
 */
#include "TovelDB/Helpers/DependentGroups.h"

#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"

static bool isWithin(const Element& element, ElementId group) {
    const Element* around = element.getDocument()->getElement(element.getGroupId());
    return around && (around->getId() == group || isWithin(*around, group));
}

ElementId DependentGroups::findGroup(const Element& element, const Element& leader) {
    ElementId group;
    // Climbs outwards until the next group also holds the leader. For an element in group 10
    // inside group 20, with the leader in 20, the result is 10.
    for (const Element* inner = &element; isHeldByGroup(*inner) && !isWithin(leader, inner->getGroupId());
         inner = element.getDocument()->getElement(group))
        group = inner->getGroupId();
    return group;
}

bool DependentGroups::take(const Element& element, const Element& leader, const Trf& way) {
    const Element* group = element.getDocument()->getElement(findGroup(element, leader));
    // If the group may not follow, nothing is noted, yet the result is still true.
    if (group && DLLAccess_Replico::getInstance().mayFollow(group, &leader))
        m_ways[group->getId()].emplace(element.getId(), way);
    return group;
}

void DependentGroups::move(ADocument* doc) const {
    for (const auto& [id, ways] : m_ways) {
        Element* group = doc->getElement(id);
        // The first noted transform is the yardstick; members with a different one are left out of
        // the set that dependsOn() judges.
        const Trf& way = ways.begin()->second;
        kvo::Set<ElementId> members;
        for (const auto& [member, memberTransform] : ways)
            if (memberTransform.isEqual(way))
                members.insert(member);
        if (!group->isLockedByElement() && group->getGroupHelper()->dependsOn(members))
            group->getMoveHelper()->transform(way, nullptr);
    }
}
