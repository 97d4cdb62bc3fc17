// What other modules need from the essential elements without knowing their classes. The newest object counts; when it
// goes, the one before it comes back.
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

    // The dimensions and arrays of the family that the parameter labels.
    virtual void getLabeledElems(const ADocument*, ElementId /*paramId*/, ElementId /*familyId*/,
                                 Arr<ElementId>*) const {}
    // Before and after a family is exchanged: what stands on its instances must survive that.
    virtual Owner<AObject> keepDependents(ADocument*, const kvo::Set<ElementId>&) { return nullptr; }
    virtual bool isBoundToView(const Element*, bool, int) const { return false; }
    virtual int getLightSourceDefBits(const ADocument*) const { return 0; }

private:
    static DLLAccess_Kernova* s_pInstance;
    DLLAccess_Kernova* m_previous;
};
