// The interface to stairs and railings for other modules. The most recently created object is active; when it is
// destroyed, the previous one takes over.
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
    // The host of a railing; also works for one of its supports.
    virtual ElementId getHostOfRailing(const Element*) const { return ElementId(); }
    virtual void setRailingSupportLocked(ADocument*, ElementId /*instance*/, bool /*lock*/) {}

private:
    static DLLAccess_Stepwell* s_pInstance;
    DLLAccess_Stepwell* m_previous;
};
