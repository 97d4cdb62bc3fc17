// Lets other modules use walls, floors and roofs without including their classes. The most recently created object is
// active; when it is destroyed, the previous one becomes active again.
#pragma once

#include "Ostrel/Err.h"

class Element;

class DLLAccess_Wallix {
public:
    DLLAccess_Wallix() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Wallix() { s_pInstance = m_previous; }
    DLLAccess_Wallix(const DLLAccess_Wallix&) = delete;
    static DLLAccess_Wallix& getInstance() { return *s_pInstance; }

    // Adds or removes a cut of the first element by the second. `added` is set if there was none before.
    virtual Err addCutBetween(Element*, Element* /*cutter*/, bool* /*added*/ = nullptr) { return Err_Success; }
    virtual Err removeCutBetween(Element*, Element* /*cutter*/) { return Err_Success; }
    // Whether the element is fixed to the height of its level.
    virtual bool isBoundToLevel(const Element*) const { return false; }

private:
    static DLLAccess_Wallix* s_pInstance;
    DLLAccess_Wallix* m_previous;
};
