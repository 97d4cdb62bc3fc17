/*
 * Holds a flat piece of ground as an outline and works out where a line meets it. makeFace derives
 * the face from the outline, once in create() as a check and again at the first intersect(), which
 * keeps it until the fields are replaced.
 */
#include "Terrane/SiteSurface.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"

#include <cmath>

A_CLASS_DEF(SiteSurface, Element, A_CREATE)
A_FIELDS(SiteSurface, 1, A_F(m_oOutline))

// Contains no face if the outline is invalid.
static Owner<Geometry> makeFace(const CurveLoop& outline) {
    Owner<Geometry> geometry(new Geometry);
    XYZ normal;
    // Adds up the cross products of a fan of triangles from the first point, which also works for
    // outlines with notches. A unit square gives 1 + 1 = 2 along z; curves count by their ends.
    for (int i = 1; i + 1 < outline.getNumCurves(); ++i) {
        const XYZ start = outline.getCurve(0)->getEnd(0);
        normal += vecCross(outline.getCurve(i)->getEnd(0) - start, outline.getCurve(i)->getEnd(1) - start);
    }
    // Fails for an outline without area or an upright one. Turning the normal up makes the
    // direction of the outline irrelevant.
    if (vecUnit(&normal) == Err_Success && std::fabs(normal.z) > kVecTolerance)
        geometry->addFace(Plane(normal.z < 0.0 ? -normal : normal, outline.getCurve(0)->getEnd(0)), outline);
    return geometry;
}

SiteSurface::SiteSurface() = default;
SiteSurface::SiteSurface(ADocument* doc, Owner<CurveLoop> outline) : Element(doc), m_oOutline(std::move(outline)) {}
SiteSurface::~SiteSurface() = default;

SiteSurface* SiteSurface::create(ADocument* doc, Owner<CurveLoop> outline) {
    if (!outline || !makeFace(*outline)->hasFaces())
        return nullptr;
    auto* surface = new SiteSurface(doc, std::move(outline));
    doc->addElement(surface);
    return surface;
}

void SiteSurface::fieldsReplaced_() {
    // The face was made from the former outline and would otherwise still be used.
    m_oFace.reset();
    Element::fieldsReplaced_();
}

bool SiteSurface::intersect(const GLine& line, XYZ* point, XYZ* normal) const {
    if (!m_oOutline)  // happens in damaged files
        return false;
    if (!m_oFace)
        m_oFace = makeFace(*m_oOutline);
    if (!m_oFace->hasFaces())
        return false;
    const Face* face = m_oFace->getFace(0);
    const auto* plane = static_cast<const Plane*>(face->getSurface());
    const double slope = vecDot(line.getDirection(), plane->getNorm());
    if (std::fabs(slope) <= kVecTolerance)
        return false;
    const XYZ start = line.getOrigin();  // the line may be unbounded
    // For a plane at height 5, a start at 2 and an upward line, the distance is -3 and the slope
    // 1, so the hit is 3 further up.
    const XYZ hit = start - plane->signedDistance(start) / slope * line.getDirection();
    if (!face->isPntWithinFace(hit, kVecTolerance))
        return false;
    *point = hit;
    *normal = plane->getNorm();
    return true;
}
