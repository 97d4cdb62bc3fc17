// Lets other modules use Kernova's elements without including their classes. The most recently created object is
// active; when it is destroyed, the previous one becomes active again.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ADocument;
class Element;

class DLLAccess_Kernova {
public:
    DLLAccess_Kernova() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Kernova() { s_pInstance = m_previous; }
    DLLAccess_Kernova(const DLLAccess_Kernova&) = delete;
    static DLLAccess_Kernova& getInstance() { return *s_pInstance; }

    // The dimensions and arrays of the family that are labelled with the parameter.
    virtual void getLabeledElems(const ADocument*, ElementId /*paramId*/, ElementId /*familyId*/,
                                 Arr<ElementId>*) const {}
    // Called before and after a family is replaced, so that elements placed on its instances survive.
    virtual Owner<AObject> keepDependents(ADocument*, const kvo::Set<ElementId>&) { return nullptr; }
    virtual bool isBoundToView(const Element*, bool, int) const { return false; }
    virtual int getLightSourceDefBits(const ADocument*) const { return 0; }

private:
    static DLLAccess_Kernova* s_pInstance;
    DLLAccess_Kernova* m_previous;
};
