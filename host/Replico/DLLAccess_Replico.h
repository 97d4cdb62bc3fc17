// Arrays of elements, as others reach them. The newest object counts; when it goes, the one before it comes back.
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
    // The array that has made it, and lets it follow what is repeated; -1 for all others.
    virtual ElementId getArrayOfCopy(const Element*) const { return ElementId(); }
    bool isCopyInArray(const Element* element) const { return getArrayOfCopy(element).isValid(); }
    // A copy only follows what belongs to the same array.
    bool mayFollow(const Element* element, const Element* leader) const {
        const ElementId array = getArrayOfCopy(element);
        return !array.isValid() || array == getArrayOfCopy(leader);
    }
    virtual void onFamilyContentsCopied(ADocument* /*target*/) {}
    virtual int getCount(const Element* /*array*/) const { return 0; }
    virtual Err setCount(Element* /*array*/, ADocument*, int /*count*/) { return Err_Failure; }
    // Makes the copies like what the array repeats. Commits do that by themselves; a regeneration on trial has none.
    // True when they were not.
    virtual bool updateCopies(Element* /*array*/) { return false; }
    virtual AString getBadCountText(const Element* /*array*/) const { return AString(); }
    // The integer parameter that labels the array; -1 when it has none.
    virtual ElementId getCountParam(const Element* /*array*/) const { return ElementId(); }
    virtual void setCountParam(Element* /*array*/, ElementId) {}
    // Those of which all members are among the elements: they move with them.
    virtual void addArraysOf(const ADocument*, kvo::Set<ElementId>* /*elements*/) const {}
    // What holds the element has taken it along on this way. A row that begins with it lies in the same thing, and
    // turns with it.
    virtual void turnArraysOf(const Element* /*first*/, const Element* /*holder*/, const Trf& /*way*/) {}

private:
    static DLLAccess_Replico* s_pInstance;
    DLLAccess_Replico* m_previous;
};
