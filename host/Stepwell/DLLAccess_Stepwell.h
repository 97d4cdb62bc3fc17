// Stairs and railings, as other modules reach them. The newest object counts; when it goes, the one before it comes
// back.
#pragma once

#include "Ostrel/ElementId.h"

class ADocument;
class Element;

class DLLAccess_Stepwell {
public:
    DLLAccess_Stepwell() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Stepwell() { s_pInstance = m_previous; }
    DLLAccess_Stepwell(const DLLAccess_Stepwell&) = delete;
    static DLLAccess_Stepwell& getInstance() { return *s_pInstance; }

    virtual bool ownsType(const Element* /*type*/) const { return false; }
    // What a railing stands on, asked with the railing itself or with one of its supports.
    virtual ElementId getHostOfRailing(const Element*) const { return ElementId(); }
    virtual void setRailingSupportLocked(ADocument*, ElementId /*instance*/, bool /*lock*/) {}

private:
    static DLLAccess_Stepwell* s_pInstance;
    DLLAccess_Stepwell* m_previous;
};
