// The interface for direct editing of solids, for other modules. The most recently created object is active; when it is
// destroyed, the previous one takes over.
#pragma once

class Element;

class DLLAccess_Chiselo {
public:
    DLLAccess_Chiselo() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Chiselo() { s_pInstance = m_previous; }
    DLLAccess_Chiselo(const DLLAccess_Chiselo&) = delete;
    static DLLAccess_Chiselo& getInstance() { return *s_pInstance; }

    virtual bool acceptsElement(const Element*) const { return false; }

private:
    static DLLAccess_Chiselo* s_pInstance;
    DLLAccess_Chiselo* m_previous;
};
