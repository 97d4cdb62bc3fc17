// The interface to energy analysis for other modules. The most recently created object is active; when it is destroyed,
// the previous one takes over.
#pragma once

class ADocument;
class AString;
class FamilyThermalProperties;

class DLLAccess_Thermion {
public:
    DLLAccess_Thermion() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Thermion() { s_pInstance = m_previous; }
    DLLAccess_Thermion(const DLLAccess_Thermion&) = delete;
    static DLLAccess_Thermion& getInstance() { return *s_pInstance; }

    // Finds a construction in the built-in table. False, with an unchanged output, if there is none with this name.
    virtual bool findAnalyticConstruction(const ADocument* doc, const AString& name,
                                          FamilyThermalProperties* out) const;

private:
    static DLLAccess_Thermion* s_pInstance;
    DLLAccess_Thermion* m_previous;
};
