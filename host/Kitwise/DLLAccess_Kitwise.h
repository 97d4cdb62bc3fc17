// The interface to assemblies for other modules. The most recently created object is active; when it is destroyed, the
// previous one takes over.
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
    // The transforms that map the solids of a type onto themselves, and those that map the solids of a mirrored type
    // onto the original ones. Null if the type is invalid. The caller owns the result.
    virtual TrfRange* getSymmetryTrfs(const ControlledConstDocAccess&, ElementId type) const;
    virtual TrfRange* getMirrorTrfs(const ControlledConstDocAccess&, ElementId type) const;

private:
    static DLLAccess_Kitwise* s_pInstance;
    DLLAccess_Kitwise* m_previous;
};
