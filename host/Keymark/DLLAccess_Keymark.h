// Legend components, as other modules reach them. The newest object counts; when it goes, the one before it comes back.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;

class DLLAccess_Keymark {
public:
    DLLAccess_Keymark() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Keymark() { s_pInstance = m_previous; }
    DLLAccess_Keymark(const DLLAccess_Keymark&) = delete;
    static DLLAccess_Keymark& getInstance() { return *s_pInstance; }

    // Told of the surrogate of a family that another one replaced.
    virtual void onSurrogateMade(ADocument*, ElementId /*surrogate*/, bool) {}

private:
    static DLLAccess_Keymark* s_pInstance;
    DLLAccess_Keymark* m_previous;
};
