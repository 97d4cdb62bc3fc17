// The base of elements that place others: beam systems with joists, trusses with chords and posts, handrails with
// supports. Each place has a permanent number, and the owner lists the member in each place; an element not in the list
// isn't a member. A cell on the member adds a step that follows the owner.
//
// New members are locked, which holds them in their places. If users unlock a member, they can move it; locked again,
// it returns to its place. After each regeneration, missing members are added, except in places that the user has
// emptied, and members of places that no longer exist are deleted.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class Instance;
class MovePickPredicate;
class Trf;

struct MemberPlace {
    XYZ start, end;           // the ends of its line; a point-based member is placed at `start` and faces `end`
    bool isBrace = false;     // a brace instead of a beam
    bool isMirrored = false;  // for point-based members: left and right are swapped
};

class MemberOwner : public Element {
    A_CLASS(MemberOwner)
public:
    static constexpr int kMaxMembers = 10000;

    // Null if the element isn't a member. `isHeld`, which may be null, is set if the member is held in its place.
    static MemberOwner* getOwnerOf(const Element* member, bool* isHeld = nullptr);
    // By place number; -1 if the user has removed the member.
    const kvo::Map<int, ElementId>& getMembers() const { return m_members; }
    bool hasMember(ElementId id) const;
    // If there are owners among the elements, adds their unlocked members. These are copied with their owner, but don't
    // move with it.
    static void addFreeMembers(const ADocument& doc, kvo::Set<ElementId>* ids);

    // Call this when a member got another line: a held member returns to its place.
    static void onMemberDrawn(Element* member);
    // Returns the member to its place and joins it to whatever it meets there.
    void takeBack(Element* member);
    // Call this when the owner is moved: each held member is unjoined from elements that stay behind and joined to
    // whatever it meets.
    void unjoinStationaryElements(const Trf& trf, const MovePickPredicate& moved);
    // Call this when the places have changed: held members leave what they no longer reach. Other members that met them
    // at a corner stay where they are.
    void leaveFormerPlaces();
    // Unjoins one end of each held member and joins it to whatever it meets.
    void rejoinEnds(int end);
    // Turns the member into an independent element; its copies are independent, too. Its place stays empty.
    void release(Element* member);
    void replaceMember(Element* former, Element* by);
    Err fillPlaces();
    void changeMemberTypes(ElementId from, ElementId to);  // only held members

    // ---- Defined by each kind of owner
    virtual Arr<int> getPlaceNumbers() const = 0;
    virtual bool getPlace(int number, MemberPlace* place) const = 0;
    virtual void getPlaceParents(Arr<Atom>* parents) const = 0;  // atoms on which the places depend
    virtual int getMemberAtomType() const = 0;  // identifies a member's position among the member's atoms

    // Element
    void getAllAtoms(Arr<Atom>* atoms) const override;
    Err finishOrGetParents(Arr<Atom>* parents) override;
    void addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents, DependencySets* dependencies,
                            kvo::Set<ElementId>* referenced) const override;
    void updateForDeletion(UpdateForDeletionArgs* args, const kvo::Closure1<ElementId, bool>& isDeleted,
                           ADocument* doc) override;
    void addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                         const kvo::Set<ElementId>& copied) const override;

protected:
    MemberOwner() = default;
    explicit MemberOwner(ADocument* doc) : Element(doc) {}

    virtual Instance* makeMember(const MemberPlace& place) = 0;  // in the document; null if it can't be created
    virtual void onMembersAdded() {}                             // called before they are joined to what they meet
    // Sets the element that the member names as its host; -1 when the member is released.
    virtual void bindMember(Element* member, ElementId ownerId) const;
    // The owner's atom that is touched when its places have changed.
    virtual int getOwnAtomType() const = 0;
    void touchPlaces() const { markAtomTouched(getOwnAtomType()); }
    // The number of places at equal distances, the first at 0. If there would be more than kMaxMembers, returns
    // kMaxMembers + 1.
    static int countPlaces(double length, double spacing);
    static Arr<int> countUp(int count);
    void addPart(Element* part);  // a part that isn't a member but moves and is deleted with the owner
    void clearPlaces();           // deletes held members; others become independent

private:
    friend struct MemberCopies;
    void detachRemainingEnds(const MovePickPredicate& moved);
    bool needsFilling() const;
    void keepOnlyPlaces(const kvo::Set<int>& left);

    kvo::Map<int, ElementId> m_members;
};
