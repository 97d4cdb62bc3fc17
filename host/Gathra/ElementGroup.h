// Groups: elements that belong together, and can stand in several places at once. All groups of one type have the same
// members, each under the same index; whoever changes the members of one changes those of all.
//
//     ElementGroup* first = ElementGroup::create(doc, ids, "Table with chairs");
//     ElementGroup* second = first->place(Trf::translation(way));
//     first->beginModification();
//     ... change, add or delete members of the first ...
//     first->finishModification();        // the second follows
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"
#include "TovelDB/Document/ElementType.h"

#include <map>
#include <memory>
#include <string>

class MovePickPredicate;

class GroupType : public ElementType {
    A_CLASS(GroupType)
public:
    GroupType(ADocument* doc, const AString& name) : ElementType(doc) { setName(name); }
    int takeNextIndex();  // indices are never given out twice
    Purging::Enum getPurging() const override { return Purging::WhenUnused; }

protected:
    GroupType() = default;

private:
    int m_nextIndex = 1;
};

class ElementGroup : public Element {
    A_CLASS(ElementGroup)
public:
    ~ElementGroup() override;

    // What the elements are made of, such as the sketch of a form, belongs to the group too. Null when there is no
    // element, or one of them is in a group already or belongs to the whole document, as views, types and units do.
    static ElementGroup* create(ADocument* doc, const Arr<ElementId>& ids, const AString& name);
    // Another group of the type, away from this one by the transform. Null when the members cannot be copied.
    ElementGroup* place(const Trf& trf);

    // From the first group of the type to this one, unless levels were raised since.
    const Trf& getTrf() const { return m_trf; }
    const kvo::Map<int, ElementId>& getMembers() const { return m_members; }
    bool addMember(ElementId id);
    bool takeIn(ElementId id);        // also what belongs to a member, and would not be taken by itself
    bool removeMember(ElementId id);  // while it is modified
    bool forgetMember(ElementId id);  // at any time: the other groups do not change

    // Between the two, members may be changed, added and deleted; then the other groups of the type follow. Begun
    // twice, or finished without a beginning, it is refused.
    Err beginModification();
    Err finishModification();
    bool isBeingModified() const { return m_isBeingModified; }
    // The planes of a family hold members by dimensions and move them without a modification. Groups of the type that
    // nothing holds follow this one, if its members are not what they were the last time.
    Err passOnMoves(bool* hasMoved = nullptr);
    // In a family, the other groups of the type follow the one that is held by dimensions from outside, or else the
    // first one.
    bool isLeading() const;

    // Planes came into the group with what was drawn on them. Others may have drawn there as well.
    bool isLeftBehind(ElementId memberId) const;

    Err transformGroup(const Trf& trf, Arr<Atom>* atoms);
    // Levels that moved too took along what stands on them.
    Err transformGroup(const Trf& trf, Arr<Atom>* atoms, const MovePickPredicate* moved);
    bool hangsOn(const kvo::Set<ElementId>& moved) const;                   // see GroupHelper
    bool followCarriers(const kvo::Set<ElementId>& moved, const Trf& trf);  // too

    // Element
    FamilyHelper* getFamilyHelper() override;
    const FamilyHelper* getFamilyHelper() const override;
    Err move(const double* vector, Arr<Atom>* atoms) override;
    PartitionHelper* getPartitionHelper() override;
    const PartitionHelper* getPartitionHelper() const override;
    MoveHelper* getMoveHelper() override;
    const MoveHelper* getMoveHelper() const override;
    GroupHelper* getGroupHelperForWrite() override;
    const GroupHelper* getGroupHelper() const override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    Err finishOrGetParents(Arr<Atom>* parents) override;

protected:
    // Err_InvalidInput for a group that has members: those of another type stand elsewhere.
    Err changeTypeIdImpl(ElementId newTypeId, ElementId* out, bool resetDoorFlip) override;
    ElementGroup();
    ElementGroup(ADocument* doc, ElementId typeId, const Trf& trf);
    void fieldsReplaced_() override;

private:
    kvo::Set<ElementId> getMoved() const;
    void settleTwins(const ElementGroup& source, const kvo::Set<ElementId>& former);
    std::map<int, std::string> describeMembers() const;
    bool isHeldFromOutside() const;
    kvo::Set<int> findUnchanged(const std::map<int, std::string>& before) const;
    Err letOthersFollow(bool alsoHeld, const std::map<int, std::string>* before = nullptr);
    Err follow(const ElementGroup& source, const kvo::Map<ElementId, const Element*>& former,
               const kvo::Set<int>& unchanged = {});
    kvo::Set<ElementId> leaveFacesThatStay(const MovePickPredicate& moved);
    Trf getWayFrom(const ElementGroup& source, const kvo::Map<ElementId, ElementId>& levels) const;
    Err findCarriers(const ElementGroup& source, const kvo::Set<int>& unchanged, bool isRegenerated, bool* waits);
    static Err findCarriersOf(ADocument* doc, const Arr<ElementId>& groups, const ElementGroup& source,
                              const kvo::Set<int>& unchanged);
    ElementGroup* placeMembers(const Trf& trf);
    void deleteWithMembers();
    void noteOwnHosts(const ElementGroup& source, const kvo::Map<ElementId, const Element*>& former);
    kvo::Map<ElementId, ElementId> findTwins(const ElementGroup& source) const;
    kvo::Map<ElementId, ElementId> findTwinsAround(const ElementGroup& source) const;
    double getRiseOfLevels(const kvo::Map<ElementId, ElementId>& twins) const;
    const Element* findMemberOnLevel() const;
    ElementId findLevelOutside(ElementId memberId) const;  // above which the member keeps its height
    ElementId getLevelId() const;
    Err transformOnMovedLevels(const Trf& trf, const MovePickPredicate& moved, const kvo::Set<ElementId>& allMoved,
                               kvo::Set<ElementId>* ids);
    bool isPlaneOfInnerGroups(ElementId id) const;
    Err moveInnerGroups(const ElementGroup& source, const Trf& toHere);
    Err copyMembers(const ElementGroup& source, const kvo::Map<ElementId, const Element*>& former,
                    const kvo::Set<int>& unchanged);
    Arr<int> takeInWithBelongings(const Arr<ElementId>& ids, const kvo::Set<ElementId>& known);

    kvo::Map<int, ElementId> m_members;  // by index
    kvo::Set<int> m_drawn;               // those that take the others along when they are moved
    Trf m_trf;
    double m_aboveLevels = 0.0;      // what levels do not account for of the way up
    ElementId m_emptiedLevelId;      // on which members stood, when the last of those is deleted
    std::int64_t m_lastMembers = 0;  // a sum of what they were when the others followed
    mutable Owner<GroupHelper> m_oGroupHelper;

    // Not stored
    bool m_isBeingModified = false;
    std::map<int, std::string> m_before;
    std::map<int, double> m_heightsBefore;
    // Of members that are being made like others. They may stand higher than those, as their hosts do.
    kvo::Map<ElementId, ElementId> m_ownHosts;
    kvo::Map<ElementId, double> m_ownRises;
    kvo::Map<ElementId, std::shared_ptr<const Element>>
        m_membersBefore;  // the modification, which takes several changes
};
