// The ground of a site: a flat piece, level or sloped, inside a closed outline.
#pragma once

#include "Ostrel/Owner.h"
#include "TovelDB/Document/Element.h"

class CurveLoop;
class GLine;
class Geometry;

class SiteSurface : public Element {
    A_CLASS(SiteSurface)
public:
    // Null for an outline that spans no area in a plane, and for an upright one.
    static SiteSurface* create(ADocument* doc, Owner<CurveLoop> outline);
    ~SiteSurface() override;

    // Where a line meets it, however long the line is; the normal points upwards.
    bool intersect(const GLine& line, XYZ* point, XYZ* normal) const;

protected:
    void fieldsReplaced_() override;

private:
    SiteSurface();
    SiteSurface(ADocument* doc, Owner<CurveLoop> outline);

    Owner<CurveLoop> m_oOutline;
    mutable Owner<Geometry> m_oFace;  // made on demand
};
