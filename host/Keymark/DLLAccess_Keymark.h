// The interface to legend components for other modules. The most recently created object is active; when it is
// destroyed, the previous one takes over.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;

class DLLAccess_Keymark {
public:
    DLLAccess_Keymark() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Keymark() { s_pInstance = m_previous; }
    DLLAccess_Keymark(const DLLAccess_Keymark&) = delete;
    static DLLAccess_Keymark& getInstance() { return *s_pInstance; }

    // Called when a surrogate was created for a replaced family.
    virtual void onSurrogateMade(ADocument*, ElementId /*surrogate*/, bool) {}

private:
    static DLLAccess_Keymark* s_pInstance;
    DLLAccess_Keymark* m_previous;
};
