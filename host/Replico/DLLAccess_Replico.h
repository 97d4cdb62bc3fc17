// The interface to arrays for other modules. The most recently created object is active; when it is destroyed, the
// previous one takes over.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;
class Trf;

class DLLAccess_Replico {
public:
    DLLAccess_Replico() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Replico() { s_pInstance = m_previous; }
    DLLAccess_Replico(const DLLAccess_Replico&) = delete;
    static DLLAccess_Replico& getInstance() { return *s_pInstance; }

    virtual bool isArray(const Element*) const { return false; }
    // The array that created and updates this copy; -1 for other elements.
    virtual ElementId getArrayOfCopy(const Element*) const { return ElementId(); }
    bool isCopyInArray(const Element* element) const { return getArrayOfCopy(element).isValid(); }
    // A copy only follows elements of the same array.
    bool mayFollow(const Element* element, const Element* leader) const {
        const ElementId array = getArrayOfCopy(element);
        return !array.isValid() || array == getArrayOfCopy(leader);
    }
    // Whether the array would restore the copy if only these were deleted: like a mullion, it is part of a member that
    // stays, and so does its original.
    virtual bool restores(const Element* /*copy*/, const kvo::Set<ElementId>& /*deleted*/) const { return false; }
    virtual void onFamilyContentsCopied(ADocument* /*target*/) {}
    virtual int getCount(const Element* /*array*/) const { return 0; }
    virtual Err setCount(Element* /*array*/, ADocument*, int /*count*/) { return Err_Failure; }
    // Updates the copies. Commits do this automatically, but trial regenerations don't. True if something has changed.
    virtual bool updateCopies(Element* /*array*/) { return false; }
    virtual AString getBadCountText(const Element* /*array*/) const { return AString(); }
    // The integer parameter that labels the array; -1 if there is none.
    virtual ElementId getCountParam(const Element* /*array*/) const { return ElementId(); }
    virtual void setCountParam(Element* /*array*/, ElementId) {}
    // Adds the arrays whose members are all among the elements, because they must move with them.
    virtual void addArraysOf(const ADocument*, kvo::Set<ElementId>* /*elements*/) const {}
    // Adds the copies that arrays have made of the elements.
    virtual void addCopiesOf(const ADocument*, kvo::Set<ElementId>* /*elements*/) const {}
    // Call this when the host of an element has moved it. Arrays that start with the element are on the same host, and
    // are rotated with it.
    virtual void turnArraysOf(const Element* /*first*/, const Element* /*holder*/, const Trf& /*way*/) {}

private:
    static DLLAccess_Replico* s_pInstance;
    DLLAccess_Replico* m_previous;
};
