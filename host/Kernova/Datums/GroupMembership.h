// Marks an element as part of a larger one, its group. The element is deleted with the group and can only be copied
// together with it.
#pragma once

#include "TovelDB/Document/CellInterface.h"

class AdaptiveElementData;
class PartitionMembershipOwner;

class GroupMembership : public Cell {
    A_CLASS(GroupMembership)
public:
    ElementId getMemberOfId() const { return m_groupId; }
    // Passes in the owner of the member's partition. Returns whether the member belongs to the partition of its group.
    virtual bool isSubordinateOfGroup(PartitionMembershipOwner* owner) const;
    virtual int getRank() const { return 0; }

    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

protected:
    GroupMembership() = default;
    explicit GroupMembership(ElementId groupId) : m_groupId(groupId) {}

private:
    ElementId m_groupId;
};

// A point that belongs to an adaptive instance: it either drives one of the instance's points or represents its
// coordinate system.
class PointAdaptiveInstanceMembershipBase : public GroupMembership {
    A_CLASS(PointAdaptiveInstanceMembershipBase)
public:
    static const PointAdaptiveInstanceMembershipBase* findInElement(const Element* point);  // null if there is none

    bool isCSysElem() const;
    virtual const AdaptiveElementData* getAdaptiveElementData() const = 0;  // null for the coordinate system
    virtual ElementId getCSysId() const = 0;
    virtual bool pointHasValidExternalHost() const = 0;
    virtual bool pointHasCSysHost() const = 0;
    const ARuntimeClass* getUniqueCellClassVirtual() const override { return s_GetARunTimeClass(); }

protected:
    PointAdaptiveInstanceMembershipBase() = default;
    explicit PointAdaptiveInstanceMembershipBase(ElementId instanceId) : GroupMembership(instanceId) {}
};
