// What a group tells of its members. Elements that are no groups have none.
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
    // Of a member: the group is moved without it.
    virtual bool isLeftBehind(ElementId) const { return false; }
    // Twins in the groups of one type have one index; -1 for an element that is no member.
    virtual int getMemberIndex(ElementId memberId) const = 0;
    virtual ElementId getMemberIdFromIndex(int index) const = 0;
    virtual bool addMember(ElementId) { return false; }
    virtual bool removeMember(ElementId) { return false; }
    virtual Err makeConsistent(ADocument*) { return Err_Success; }
    virtual bool isBeingModified() const { return false; }  // only then do its members change by themselves
    // All that it moves is among the elements or hangs on them, such as windows in a wall.
    virtual bool hangsOn(const kvo::Set<ElementId>& /*moved*/) const { return false; }
    // The elements were moved, and not the group. True when it hangs on them, and has gone along.
    virtual bool followCarriers(const kvo::Set<ElementId>& /*moved*/, const Trf&) { return false; }

private:
    Element* m_group;
};

// A member of a group that is not being modified: moved, deleted or made another type by itself, it would differ from
// its twins.
bool isHeldByGroup(const Element& element);
bool isHeldInPlace(const Element& element);  // also what the user has pinned
// Its group, or one around that, is among the elements.
bool isMovedByGroup(const Element& element, const kvo::Set<ElementId>& moved);
