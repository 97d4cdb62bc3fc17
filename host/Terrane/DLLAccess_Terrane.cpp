/*
 * Lets other modules recognise site surfaces and find where a line meets them. The static
 * s_interface registers itself through the base constructor, and its methods leave the geometry to
 * SiteSurface::intersect.
 */
#include "Terrane/DLLAccess_Terrane.h"

#include "Pictal/GLine.h"
#include "Terrane/SiteSurface.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemIter.h"

DLLAccess_Terrane* DLLAccess_Terrane::s_pInstance = nullptr;

namespace {

class SiteInterface : public DLLAccess_Terrane {
public:
    bool isSurface(const Element* element) const override { return asKindOf<SiteSurface>(element) != nullptr; }
    bool intersectSurface(const Element* element, const GLine& ray, XYZOut point, XYZOut normal, int*) const override {
        const auto* surface = asKindOf<SiteSurface>(element);
        // Local results leave the caller's outputs alone on a miss; either output may be null.
        XYZ hit, up;
        if (!surface || !surface->intersect(ray, &hit, &up))
            return false;
        if (point)
            point = hit;
        if (normal)
            normal = up;
        return true;
    }
    void findSurfacesAt(const ADocument* doc, const XYZ& point, ElementId, kvo::Set<ElementId>* ids) const override {
        // Its length of 1 doesn't matter, since intersect() treats the line as unbounded, so
        // surfaces below the point are found as well.
        const GLine upright(point, point + XYZ(0.0, 0.0, 1.0));
        for (ElemIter it(*doc, SiteSurface::s_GetARunTimeClass()); !it.isDone(); it.increment())
            if (intersectSurface(it.getElement(), upright, nullptr, nullptr, nullptr))
                ids->insert(it.elementId());
    }
};

SiteInterface s_interface;

}  // namespace
