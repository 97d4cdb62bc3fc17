// The ground of a site: a planar surface, horizontal or sloping, with a closed outline.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Document/Element.h"

class CurveLoop;
class GLine;
class Geometry;

class SiteSurface : public Element {
    A_CLASS(SiteSurface)
public:
    // Null if the outline isn't planar, has no area, or is vertical.
    static SiteSurface* create(ADocument* doc, Owner<CurveLoop> outline);
    ~SiteSurface() override;

    // Intersects the surface with a line of any length; the normal points up.
    bool intersect(const GLine& line, XYZ* point, XYZ* normal) const;

protected:
    void fieldsReplaced_() override;

private:
    SiteSurface();
    SiteSurface(ADocument* doc, Owner<CurveLoop> outline);

    Owner<CurveLoop> m_oOutline;
    mutable Owner<Geometry> m_oFace;  // created on demand
};
