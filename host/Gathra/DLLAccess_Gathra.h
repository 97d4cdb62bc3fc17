// The interface to groups for other modules. The most recently created object is active; when it is destroyed, the
// previous one takes over.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;

class DLLAccess_Gathra {
public:
    DLLAccess_Gathra() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Gathra() { s_pInstance = m_previous; }
    DLLAccess_Gathra(const DLLAccess_Gathra&) = delete;
    static DLLAccess_Gathra& getInstance() { return *s_pInstance; }

    virtual bool isGroupElement(const Element*) const { return false; }
    virtual bool isGroupType(const Element* /*type*/) const { return false; }
    // Whether the group is attached to another one, and its id.
    virtual bool isAttachedGroup(const Element*, ElementId* /*to*/) const { return false; }
    // Whether the type must not be changed through its members.
    virtual bool isProtectedType(const Element* /*groupType*/) const { return false; }
    // Between these calls, members can be changed; then the other groups of the type are updated.
    virtual Err beginModification(ADocument*, Element* /*group*/, bool* /*started*/) { return Err_Success; }
    virtual Err finishModification(ADocument*, bool, bool /*nested*/) { return Err_Success; }
    // If the planes of a family have moved members, moves those in the other groups of the type, too. `hasMoved` is set
    // if there were any.
    virtual Err passOnMoves(ADocument*, const Arr<ElementId>& /*groups*/, bool* /*hasMoved*/) { return Err_Success; }
    // Whether a member of a family's group gets its position from another group of the type rather than from the planes
    // nearby.
    virtual bool followsOtherGroup(const Element* /*member*/) const { return false; }
    virtual ElementId getCurrentGroupId(const ADocument*) const { return ElementId(); }
    virtual void addElementToCurrentGroup(ADocument*, ElementId) {}
    // The corresponding member in another group of the same type. False if there is none.
    virtual bool findCounterpart(const ADocument*, ElementId /*member*/, ElementId /*group*/, ElementId*) const {
        return false;
    }
    // Whether the group's content must follow changes to its members outside a modification.
    virtual bool followsMembers(const Element* /*group*/) const { return false; }
    virtual bool isPlacementKept(const ADocument*, ElementId /*group*/) const { return false; }
    virtual void getMembersNotToHost(const ADocument*, ElementId /*group*/, kvo::Set<ElementId>*) const {}

    // Groups that may contain view-specific elements
    virtual bool mustBecomeMixed(const Element* /*group*/) const { return false; }
    virtual void makeMixed(Element* /*group*/) {}
    virtual Err dissolve(ADocument*, ElementId /*group*/) { return Err_Failure; }
    virtual bool keepsLegacyJoins(const Element* /*group*/, bool) const { return false; }

private:
    static DLLAccess_Gathra* s_pInstance;
    DLLAccess_Gathra* m_previous;
};
