// Building systems, as other modules reach them. The last object made answers; its end brings the one before it back.
#pragma once

class DesignPropertyManager;
class Element;

class DLLAccess_Ductory {
public:
    DLLAccess_Ductory() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Ductory() { s_pInstance = m_previous; }
    DLLAccess_Ductory(const DLLAccess_Ductory&) = delete;
    static DLLAccess_Ductory* getInstance() { return s_pInstance; }

    virtual bool isElementAllowedInFamily(const Element*) const { return false; }
    // New and the caller's; null for elements that building systems do not lay out.
    virtual DesignPropertyManager* createDesignPropertyManager(Element*) const { return nullptr; }

private:
    static DLLAccess_Ductory* s_pInstance;
    DLLAccess_Ductory* m_previous;
};
