// The interface to the site for other modules. The most recently created object is active; when it is destroyed, the
// previous one takes over.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/VecOps.h"

class ADocument;
class Element;
class GLine;

class DLLAccess_Terrane {
public:
    DLLAccess_Terrane() : m_previous(s_pInstance) { s_pInstance = this; }
    virtual ~DLLAccess_Terrane() { s_pInstance = m_previous; }
    DLLAccess_Terrane(const DLLAccess_Terrane&) = delete;
    static DLLAccess_Terrane& getInstance() { return *s_pInstance; }

    virtual bool isSurface(const Element*) const { return false; }
    // Intersects the surface with a ray. False, with unchanged outputs, if there is no intersection.
    virtual bool intersectSurface(const Element* /*surface*/, const GLine& /*ray*/, XYZOut /*point*/, XYZOut /*normal*/,
                                  int* /*hit*/) const {
        return false;
    }
    // Finds the surfaces above and below a point.
    virtual void findSurfacesAt(const ADocument*, const XYZ& /*point*/, ElementId /*unplacedOwner*/,
                                kvo::Set<ElementId>*) const {}
    virtual bool canHost(const Element*, ElementId /*group*/) const { return false; }

    virtual bool isContourLabelHost(const Element*) const { return false; }
    virtual bool isContourLabel(const Element*) const { return false; }

private:
    static DLLAccess_Terrane* s_pInstance;
    DLLAccess_Terrane* m_previous;
};
