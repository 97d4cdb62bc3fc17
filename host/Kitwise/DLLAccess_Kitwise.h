// Assemblies, as other modules reach them. The last object made answers; its end brings the one before it back.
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

    virtual ElementId getAssemblyInstanceId(const Element*) const { return ElementId(); }
    // The transforms that carry a type onto itself, and those that lead from a placement to its mirrored one; the
    // caller's. Types are not searched for symmetries: of the first only the identity is known, of the second none.
    virtual TrfRange* getSymmetryTrfs(const ControlledConstDocAccess&, ElementId type) const;
    virtual TrfRange* getMirrorTrfs(const ControlledConstDocAccess&, ElementId type) const;

private:
    static DLLAccess_Kitwise* s_pInstance;
    DLLAccess_Kitwise* m_previous;
};
