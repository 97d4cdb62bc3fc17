// Groups, as other modules reach them. The newest object counts; when it goes, the one before it comes back.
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
    // Groups that hang on another one; that one's id.
    virtual bool isAttachedGroup(const Element*, ElementId* /*to*/) const { return false; }
    // Types of groups that must not be changed through their members.
    virtual bool isProtectedType(const Element* /*groupType*/) const { return false; }
    // Members may change between the two; then the other groups of the type follow.
    virtual Err beginModification(ADocument*, Element* /*group*/, bool* /*started*/) { return Err_Success; }
    virtual Err finishModification(ADocument*, bool, bool /*nested*/) { return Err_Success; }
    // Members that the planes of a family have moved take those of the type's other groups along. Whether any had
    // moved.
    virtual Err passOnMoves(ADocument*, const Arr<ElementId>& /*groups*/, bool* /*hasMoved*/) { return Err_Success; }
    // Whether a member of a family's group has its place from another group of the type, and not from the planes
    // nearby.
    virtual bool followsOtherGroup(const Element* /*member*/) const { return false; }
    virtual ElementId getCurrentGroupId(const ADocument*) const { return ElementId(); }
    virtual void addElementToCurrentGroup(ADocument*, ElementId) {}
    // What stands for a member in another group of the same type. False when nothing does.
    virtual bool findCounterpart(const ADocument*, ElementId /*member*/, ElementId /*group*/, ElementId*) const {
        return false;
    }
    // Whether what the group holds must follow changes to its members outside a modification.
    virtual bool followsMembers(const Element* /*group*/) const { return false; }
    virtual bool isPlacementKept(const ADocument*, ElementId /*group*/) const { return false; }
    virtual void getMembersNotToHost(const ADocument*, ElementId /*group*/, kvo::Set<ElementId>*) const {}

    // Groups that may also hold what belongs to a view
    virtual bool mustBecomeMixed(const Element* /*group*/) const { return false; }
    virtual void makeMixed(Element* /*group*/) {}
    virtual Err dissolve(ADocument*, ElementId /*group*/) { return Err_Failure; }
    virtual bool keepsLegacyJoins(const Element* /*group*/, bool) const { return false; }

private:
    static DLLAccess_Gathra* s_pInstance;
    DLLAccess_Gathra* m_previous;
};
