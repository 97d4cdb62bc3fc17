// Access to the members of a group. Null for other elements.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;
class Trf;

class GroupHelper {
public:
    explicit GroupHelper(Element* group) : m_group(group) {}
    virtual ~GroupHelper();
    Element* getElement() const { return m_group; }

    virtual void insertMemberIds(kvo::Set<ElementId>* ids) const = 0;
    // Whether a member doesn't move with the group.
    virtual bool isLeftBehind(ElementId) const { return false; }
    // Corresponding members of groups of the same type have the same index; -1 if the element isn't a member.
    virtual int getMemberIndex(ElementId memberId) const = 0;
    virtual ElementId getMemberIdFromIndex(int index) const = 0;
    virtual bool addMember(ElementId) { return false; }
    virtual bool removeMember(ElementId) { return false; }
    virtual Err makeConsistent(ADocument*) { return Err_Success; }
    virtual bool isBeingModified() const { return false; }  // while true, members may be changed individually
    // Whether everything that the group moves is among the elements or depends on them, such as windows in a wall.
    virtual bool dependsOn(const kvo::Set<ElementId>& /*moved*/) const { return false; }
    // Called when the elements were moved without the group. Returns true if the group depends on them and has moved,
    // too.
    virtual bool followCarriers(const kvo::Set<ElementId>& /*moved*/, const Trf&) { return false; }

private:
    Element* m_group;
};

// Whether the element is a member of a group that isn't being modified. Such members can't be moved, deleted or given
// another type individually, because they would differ from their counterparts.
bool isHeldByGroup(const Element& element);
bool isHeldInPlace(const Element& element);             // also true for pinned elements
ElementId getOutermostGroupId(const Element& element);  // invalid if it isn't in a group
// Whether the element's group, or a group containing that, is among the moved elements.
bool isMovedByGroup(const Element& element, const kvo::Set<ElementId>& moved);
