/*
 * Ties a member to its group through one stored id, which answers questions about partition and
 * deletion. The group is reported as a deletion parent, and the member's own update then checks
 * whether that group is going.
 */
#include "Kernova/Datums/GroupMembership.h"

#include "Kernova/Datums/PointElement.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Helpers/PartitionHelper.h"

A_CLASS_DEF(GroupMembership, Cell, A_ABSTRACT)
A_FIELDS(GroupMembership, 1, A_F(m_groupId))
A_CLASS_DEF(PointAdaptiveInstanceMembershipBase, GroupMembership, A_ABSTRACT)
A_FIELDS(PointAdaptiveInstanceMembershipBase, 1)

bool GroupMembership::isSubordinateOfGroup(PartitionMembershipOwner* owner) const {
    // Without an owner the answer is false.
    return owner && owner->getOwnerId() == m_groupId;
}

void GroupMembership::addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>* parents,
                                         DependencySets*, kvo::Set<ElementId>*) const {
    // A member with no valid group id adds no parent.
    if (parents && m_groupId.isValid())
        parents->insert(m_groupId);
}

bool GroupMembership::updateForDeletion(Element*, UpdateForDeletionArgs*,
                                        const kvo::Closure1<ElementId, bool>& isDeleted, ADocument*) {
    return isDeleted(m_groupId);
}

const PointAdaptiveInstanceMembershipBase* PointAdaptiveInstanceMembershipBase::findInElement(const Element* point) {
    return point ? point->getCells().getUniqueCell<PointAdaptiveInstanceMembershipBase>() : nullptr;
}

// The element is tested first, so a cell without one returns false before ownerId is compared.
bool PointAdaptiveInstanceMembershipBase::isCSysElem() const { return getElement_() && ownerId() == getCSysId(); }
