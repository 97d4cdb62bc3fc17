// Groups: elements that belong together and can be placed several times.
//
//     ElementGroup* first = ElementGroup::create(doc, ids, "Table with chairs");
//     ElementGroup* second = first->place(Trf::translation(way));
//     first->beginModification();
//     ... change, add or delete members of the first group ...
//     first->finishModification();        // updates the second group
//
// All groups of a type have the same members with the same indices. A modification of one group is repeated in all
// others (GroupUpdate.h): changed members are replaced with copies of their originals but keep their ids, new ones are
// added, and deleted ones are deleted. Outside modifications, changes to a member are refused (GroupMemberChecks.cpp).
// Members of an inner group are changed by modifying that one; the outer group only repeats where it is.
//
// Each group keeps
// - its place: its level, and its position measured from there (`m_place`);
// - the members that it has lost by itself, for instance with their wall (`m_lost`). They stay missing here, and stay
//   in the others;
// - hosts outside the group, such as the wall of a window that was grouped without it. If the original is moved to
//   another host, or is new, each group uses the host at its own position. Without one, the member is lost;
// - its phases and design option, and the numbers of doors and rooms.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/GroupHelper.h"

#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

class ElementTable;
class MovePickPredicate;
struct StoreyTransform;

class GroupType : public ElementType {
    A_CLASS(GroupType)
public:
    GroupType(ADocument* doc, const AString& name) : ElementType(doc), m_state(GUIDvalue::createNew()) {
        setName(name);
    }
    int takeNextIndex();  // indices are never reused
    void noteModification();
    Purging::Enum getPurging() const override { return Purging::WhenUnused; }

protected:
    GroupType() = default;

private:
    friend class ElementGroup;
    int m_nextIndex = 1;
    GUIDvalue m_state;  // changes with each modification; types with equal members share it, also across documents
};

class ElementGroup : public Element, public GroupHelper {
    A_CLASS(ElementGroup)
public:
    ~ElementGroup() override;

    // Also adds everything that the elements consist of, such as the sketch of a form. Null without elements, or if one
    // of them already is in a group or belongs to the whole document, such as views, types and units.
    static ElementGroup* create(ADocument* doc, const Arr<ElementId>& ids, const AString& name);
    // Places another group of the type, transformed relative to this one. Null if the members can't be copied.
    ElementGroup* place(const Trf& trf);

    // The transform from another group of the type. It changes when their levels get other heights.
    // `former` contains members of `source` as they were when both matched.
    StoreyTransform getWayFrom(const ElementGroup& source,
                               const kvo::Map<ElementId, const Element*>& former = {}) const;
    const kvo::Map<int, ElementId>& getMembers() const { return m_members; }
    ElementId getLevelId() const { return m_levelId; }
    Trf getPlace() const { return getPlaceOn(m_levelId, m_place); }  // from the first group of the type to this one
    Arr<ElementGroup*> findGroupsOfType() const;                     // all groups of the same type, including this one
    bool isInSeveralPlaces() const { return findGroupsOfType().size() > 1; }
    bool hasOnlyLostMembersSince(const ElementGroup& before) const;

    // Between these calls, members may be changed, added and deleted; then the other groups of the type are updated.
    // Both calls must be balanced, otherwise they are refused. If another group of the type is open, the first one
    // posts an error. If the document is saved in between, the group is still open when it is opened again.
    Err beginModification();
    Err finishModification();
    // In a family, dimensions can move the members of the first group of a type without a modification. The others
    // follow it, unless dimensions to elements outside the group hold them, too.
    bool followsFirst() const;
    Err passOnMoves(bool* hasMoved = nullptr);  // if this is the first one, and has changed

    // `moved` may contain levels, whose elements have already moved with them. Without it, members keep their hosts.
    Err transformGroup(const Trf& trf, Arr<Atom>* atoms, const MovePickPredicate* moved = nullptr);

    // What carries the members from outside the group, such as the wall of a window.
    kvo::Set<ElementId> listCarriers(const kvo::Set<ElementId>& members) const;
    // Moves other groups of the type to these places.
    Err putOthers(const std::vector<std::pair<ElementGroup*, Trf>>& places) const;

    // Gives a pasted group a type of its own, with a warning, if its type no longer has the members that were copied.
    void keepTypeAsCopied(const GroupType& copied);
    void forgetMembers();  // only for comparing the place and settings of groups

    // GroupHelper
    void insertMemberIds(kvo::Set<ElementId>* ids) const override;
    // False for everything that moves with the group. Planes that were only added with the elements on them stay,
    // because others may use them, too.
    bool isLeftBehind(ElementId memberId) const override;
    int getMemberIndex(ElementId memberId) const override;
    ElementId getMemberIdFromIndex(int index) const override;
    bool addMember(ElementId id) override;     // only during a modification if there are others of the type
    bool addCreatedMember(ElementId id);       // at any time, for elements created by a member such as a row
    bool removeMember(ElementId id) override;  // only during a modification
    bool isBeingModified() const override { return m_isUpdating || isOpen(); }
    bool dependsOn(const kvo::Set<ElementId>& moved) const override;
    bool followCarriers(const kvo::Set<ElementId>& moved, const Trf& trf) override;

    // Element
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    PasteHelper* getPasteHelper() override;
    const PasteHelper* getPasteHelper() const override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    GroupHelper* getGroupHelperForWrite() override { return this; }
    const GroupHelper* getGroupHelper() const override { return this; }
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    Err finishOrGetParents(Arr<Atom>* parents) override;

protected:
    // Err_InvalidInput if the group has members, because those of another type have other positions.
    Err changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) override;
    ElementGroup();
    ElementGroup(ADocument* doc, ElementId typeId);
    void fieldsReplaced_() override;

private:
    friend class GroupUpdate;
    friend struct GroupUpgrades;
    // The outermost group and everything in it as it was before a modification, which may consist of several
    // transactions. It may also affect walls around this group.
    using FormerMembers = ElementTable;

    bool isOpen() const;  // between beginModification and finishModification
    kvo::Set<ElementId> getMoved() const;
    const ElementGroup& getBefore(const FormerMembers& former) const;
    kvo::Set<int> findUnchanged(const FormerMembers& former) const;
    bool hasChanged(const FormerMembers& former) const;
    Arr<ElementGroup*> withOuterGroups();  // the outermost one is last
    Arr<ElementGroup*> withInnerGroups();
    // `modification` is null outside modifications.
    Err repeatIn(const Arr<ElementGroup*>& groups, const FormerMembers* modification);
    kvo::Map<ElementId, ElementId> findTwins(const ElementGroup& source) const;
    // The outer groups of both, if this group and the other are twins there; otherwise null.
    std::pair<const ElementGroup*, const ElementGroup*> findTwinsOutside(const ElementGroup& source) const;
    kvo::Map<ElementId, ElementId> findTwinsAround(const ElementGroup& source) const;
    bool hasLostFreeMember() const;
    void moveGroupsOnTwins(const kvo::Set<ElementId>& moved, const Trf& trf) const;
    Trf getPlaceOn(ElementId levelId, const Trf& place) const;  // at the height of the level
    void setPlace(const Trf& place, ElementId levelId);
    void moveToStorey(const StoreyTransform& way, const MovePickPredicate* moved = nullptr);
    ElementId findLevel() const;
    void noteLevels();
    bool takeIn(ElementId id);        // also accepts elements that belong to a member and would otherwise be refused
    bool forgetMember(ElementId id);  // doesn't change the other groups
    void addWithDependents(const Arr<ElementId>& ids, kvo::Set<ElementId> known);

    kvo::Map<int, ElementId> m_members;  // by index
    kvo::Set<int> m_drawn;               // members whose movement also moves the others
    kvo::Set<int> m_lost;  // deleted in this group only, for instance with their wall; they stay missing here
    ElementId m_levelId;   // the group rises with it; -1 in families, and if the members have no level
    Trf m_place;           // from the first group of the type to this one, both without the height of their levels

    bool m_isUpdating = false;  // it is changing its members itself; not stored
};

// Posts an error and returns true if the element is a member of a group that isn't being modified. The commit refuses
// most changes of members itself, but doesn't recognise all of them.
bool refuseChangeOfMember(const Element& element);
// Also covers copies in a row, which can't have lines and outlines of their own. The commit refuses changes to them,
// unless the first one has changed, too: then all copies are updated anyway.
bool refuseOwnOutline(const Element& element);
