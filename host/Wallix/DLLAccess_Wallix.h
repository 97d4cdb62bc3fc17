// What other modules need from walls, floors and roofs. The newest object counts; when it goes, the one before it comes
// back.
#pragma once

#include "Ostrel/Err.h"

class Element;

class DLLAccess_Wallix {
public:
    DLLAccess_Wallix() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Wallix() { s_pInstance = m_previous; }
    DLLAccess_Wallix(const DLLAccess_Wallix&) = delete;
    static DLLAccess_Wallix& getInstance() { return *s_pInstance; }

    // The first element gets, or loses, a cut by the second. `added` is set when it had none.
    virtual Err addCutBetween(Element*, Element* /*cutter*/, bool* /*added*/ = nullptr) { return Err_Success; }
    virtual Err removeCutBetween(Element*, Element* /*cutter*/) { return Err_Success; }
    // It has no height of its own above its level.
    virtual bool isBoundToLevel(const Element*) const { return false; }

private:
    static DLLAccess_Wallix* s_pInstance;
    DLLAccess_Wallix* m_previous;
};
