// The family module's interface for the host. The module registers its only implementation when it is loaded.
//
// The operations are declared in TarnholdOps, one file per subject. The module defines each in the folder of its
// subject, or in EntryPoints if it only forwards to code elsewhere:
//
//     A_OP_USES(class ADocument; class Element;)        the types used in the signatures below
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

    // Called before elements are joined automatically: whether they may be joined at all, and whether they may be
    // joined at these positions. 0 and 1 are the ends, 2 and 3 the sides. By default, the curve drivers decide.
    virtual bool canAttachElements(const Element* /*first*/, const Element* /*second*/, bool /*ignoreDummyState*/) {
        return true;
    }
    virtual bool canAttachElementsAtEnds(const Element* /*first*/, int /*firstPosition*/, const Element* /*second*/,
                                         int /*secondPosition*/) {
        return true;
    }

private:
    static DLLAccess_Tarnhold* s_pInstance;
    DLLAccess_Tarnhold* m_previous;  // restored by the destructor
};
