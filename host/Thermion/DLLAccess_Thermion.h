// Energy analysis, as other modules reach it. The newest object counts; when it goes, the one before it comes back.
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

    // A construction of the built-in table; false, with the output as it was, when no construction has the name.
    virtual bool findAnalyticConstruction(const ADocument* doc, const AString& name,
                                          FamilyThermalProperties* out) const;

private:
    static DLLAccess_Thermion* s_pInstance;
    DLLAccess_Thermion* m_previous;
};
