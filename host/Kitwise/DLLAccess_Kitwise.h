// Assemblies, as other modules reach them. The newest object counts; when it goes, the one before it comes back.
#pragma once

#include "Ostrel/ElementId.h"

class ControlledConstDocAccess;
class Element;
class TrfRange;

class DLLAccess_Kitwise {
public:
    DLLAccess_Kitwise() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Kitwise() { s_pInstance = m_previous; }
    DLLAccess_Kitwise(const DLLAccess_Kitwise&) = delete;
    static DLLAccess_Kitwise& getInstance() { return *s_pInstance; }

    virtual ElementId getAssemblyInstanceId(const Element*) const;
    // The moves that carry the solids of a type onto themselves, and those that carry the solids of a mirrored type
    // onto the ones that were mirrored. Null for no type; the caller's.
    virtual TrfRange* getSymmetryTrfs(const ControlledConstDocAccess&, ElementId type) const;
    virtual TrfRange* getMirrorTrfs(const ControlledConstDocAccess&, ElementId type) const;

private:
    static DLLAccess_Kitwise* s_pInstance;
    DLLAccess_Kitwise* m_previous;
};
