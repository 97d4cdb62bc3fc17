// What the host can need from the family module. The module makes the one object of its implementation when it is
// loaded; while it is not loaded there is none.
//
// The operations are listed in TarnholdOps, by subject. The module defines them in the folder of that subject,
// or in EntryPoints when they only pass on to something elsewhere:
//
//     A_OP_USES(class ADocument; class Element;)        what the signatures below name
//     A_OP(bool, isFamily, (const Element* element))    the module defines DLLAccess_TarnholdImpl::isFamily
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

#define A_OP_USES(...) __VA_ARGS__
#define A_OP(result, name, arguments)
#include "TovelDB/TarnholdOps/All.inc"
#undef A_OP_USES
#undef A_OP

class DLLAccess_Tarnhold {
public:
    DLLAccess_Tarnhold() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Tarnhold();
    DLLAccess_Tarnhold(const DLLAccess_Tarnhold&) = delete;

    // Null while the module is not loaded.
    static DLLAccess_Tarnhold* getInstance() { return s_pInstance; }

#define A_OP_USES(...)
#define A_OP(result, name, arguments) virtual result name arguments = 0;
#include "TovelDB/TarnholdOps/All.inc"
#undef A_OP_USES
#undef A_OP

    // Asked before elements are joined by themselves: whether they may be at all, and whether where they meet. Ends are
    // 0 and 1, the sides 2 and 3. A module that has no opinion leaves it to the curve drivers.
    virtual bool canAttachElements(const Element* /*first*/, const Element* /*second*/, bool /*ignoreDummyState*/) {
        return true;
    }
    virtual bool canAttachElementsAtEnds(const Element* /*first*/, int /*firstPosition*/, const Element* /*second*/,
                                         int /*secondPosition*/) {
        return true;
    }

private:
    static DLLAccess_Tarnhold* s_pInstance;
    DLLAccess_Tarnhold* m_previous;  // comes back when this one goes
};
