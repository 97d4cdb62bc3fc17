// What places others: a floor its joists, a truss its chords and posts, a handrail its supports. Each place has a
// number that it keeps while others come and go, and the owner lists what is there; what is not in the list is no
// member. A cell on the member gives it a step that follows the owner.
//
// Members are locked when they are made, which means that they are held in their places. Unlocked, they stay where the
// user puts them; locked again, they go back. After each regeneration places get the members that they lack, unless the
// user has emptied them, and what stood in lost places goes.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/Element.h"

class Instance;
class MovePickPredicate;
class Trf;

struct MemberPlace {
    XYZ start, end;           // of its line; what stands at a point stands at the start, and looks to the end
    bool isBrace = false;     // and no beam
    bool isMirrored = false;  // what stands at a point has its sides exchanged
};

class MemberOwner : public Element {
    A_CLASS(MemberOwner)
public:
    static constexpr int kMaxMembers = 10000;

    // Null for what nobody places. The flag, which may be null, says whether the member is held.
    static MemberOwner* getOwnerOf(const Element* member, bool* isHeld = nullptr);
    // By the number of the place; -1 where the user has taken the member away.
    const kvo::Map<int, ElementId>& getMembers() const { return m_members; }
    bool hasMember(ElementId id) const;

    // Somebody has given the element another line: a held member goes back to its place.
    static void onMemberDrawn(Element* member);
    // Brings the member back to its place, and joins it to what it meets there.
    void takeBack(Element* member);
    // The owner was moved: each held member leaves what it has left behind, and joins what it meets.
    void leaveWhatStays(const Trf& trf, const MovePickPredicate& moved);
    // Its places lie elsewhere now: the ends of others that its held members met at corners stay there, except those
    // that were moved as well.
    void leaveEndsBehind(const MovePickPredicate* moved = nullptr);
    // One end of each held member leaves whatever it is joined to, and joins what it meets.
    void joinEndsAnew(int end);
    // From now on it is an element like others, and so is a copy of a member. Its place stays empty.
    void release(Element* member);
    void replaceMember(Element* former, Element* by);
    Err fillPlaces();
    void changeMemberTypes(ElementId from, ElementId to);  // of those that are held

    // ---- What each owner knows
    virtual Arr<int> getPlaceNumbers() const = 0;
    virtual bool getPlace(int number, MemberPlace* place) const = 0;
    virtual void getPlaceParents(Arr<Atom>* parents) const = 0;  // what the places follow
    virtual int getMemberAtomType() const = 0;                   // stands for a member's place in it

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

    virtual Instance* makeMember(const MemberPlace& place) = 0;  // in the document; null when it can't be made
    virtual void onMembersAdded() {}                             // they will be joined to what they meet
    // What a member names as the element that it belongs to; -1 when it is let go.
    virtual void bindMember(Element* member, ElementId ownerId) const;
    // An atom of the owner that is touched when its places have changed.
    virtual int getOwnAtomType() const = 0;
    void touchPlaces() const { markAtomTouched(getOwnAtomType()); }
    // For places at equal distances, the first at 0. More than there may be are counted as one too many, and left out.
    static int countPlaces(double length, double spacing);
    static Arr<int> countUp(int count);
    void addPart(Element* part);  // what is no member and goes along all the same
    void clearPlaces();           // held members go; others stay where they are, on their own

private:
    friend struct MemberCopies;
    bool needsFilling() const;
    void leavePlaces(const kvo::Set<int>& left);

    kvo::Map<int, ElementId> m_members;
};
