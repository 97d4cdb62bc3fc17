/*
 * Implements the pattern and the painted regions of a face, and finds a material for a face from
 * its neighbours. A face owns its filling and regions, so copying clones them and
 * transformContent() passes the transform on to them. The neighbour search is separate: it adds up
 * the edge lengths for each adjacent material and picks the longest.
 */
#include "Pictal/GFace.h"

#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Trf.h"
#include "Pictal/GBRep.h"
#include "Pictal/GEdge.h"

A_RECORD_DEF(GFilling)
A_FIELDS(GFilling, 1, A_F(m_styleId), A_F(m_patternId), A_F(m_color), A_F(m_scale), A_F(m_placed), A_F(m_hasOrigin),
         A_F(m_hasDirection), A_F(m_origin), A_F(m_direction))
A_CLASS_DEF(GFace, GNode, A_ABSTRACT)
A_FIELDS(GFace, 1, A_F(m_renderStyleId), A_F(m_oFilling), A_F_OPT(m_regions, 1, 0, 0))
A_CLASS_DEF(GBRep, GNode, A_ABSTRACT)
A_FIELDS(GBRep, 1)
A_CLASS_DEF(GEdge, GNode, A_ABSTRACT)
A_FIELDS(GEdge, 1)

void GFilling::placeFaceHatching(const XYZ* origin, const XYZ* direction, double scale, bool, const FillPattern*,
                                 ElementId patternId, unsigned long color, bool) {
    // The flags record which pointers were given, so that getOrigin() and getDirection() can
    // return null again later.
    m_hasOrigin = origin;
    m_hasDirection = direction;
    m_origin = origin ? *origin : XYZ();
    m_direction = direction ? *direction : XYZ();
    m_scale = scale;
    m_patternId = patternId;
    m_color = unsigned(color);
    m_placed = true;
}

void GFilling::transform(const Trf& trf) {
    m_origin = m_hasOrigin ? trf.mapPoint(m_origin) : m_origin;
    // Normalising removes the scale of the transform from the direction.
    m_direction = m_hasDirection ? trf.mapVector(m_direction).unit() : m_direction;
}

// ---- Faces --------------------------------------------------------------------------------------------------------

GFace::GFace() = default;

// Regions are cloned through deepCopy() to keep their concrete type, and their own fillings and
// regions come along.
GFace::GFace(const GFace& other) : GNode(other), m_renderStyleId(other.m_renderStyleId) {
    if (other.m_oFilling)
        m_oFilling.reset(new GFilling(*other.m_oFilling));
    for (const GFace* region : other.m_regions)
        m_regions.append(static_cast<GFace*>(region->deepCopy().release()));
}

GFilling* GFace::getFillingForWrite() {
    if (!m_oFilling)
        m_oFilling.reset(new GFilling);
    return m_oFilling.get();
}

void GFace::acquireOneFaceRegion(Owner<GFace> region) {
    if (region)
        m_regions.append(std::move(region));
}

Owner<GFace> GFace::releaseRegion(const GFace* region) {
    for (int i = 0; i < m_regions.size(); ++i)
        if (m_regions[i] == region) {
            // release() takes the pointer out but leaves its slot, which removeAt() then closes.
            Owner<GFace> released = m_regions.release(i);
            m_regions.removeAt(i);
            return released;
        }
    return nullptr;
}

void GFace::transformContent(const Trf& trf) {
    if (m_oFilling)
        m_oFilling->transform(trf);
    for (GFace* region : m_regions)
        region->transform(trf);
}

// ---- Edges --------------------------------------------------------------------------------------------------------

bool GEdge::isActive() const { return getGFace(0) || getGFace(1); }

// ---- Neighbours ---------------------------------------------------------------------------------------------------

ElementId getFaceRenderStyleIdFromNeighborFaces(const GFace& gFace, bool onlyWhenAllAgree) {
    kvo::Map<ElementId, double> lengths;
    Arr<Edge*> edges;
    if (const auto* face = asKindOf<Face>(&gFace))
        face->getEdges(&edges);
    // Skips the face itself and neighbours without a material. One edge of length 3 beside
    // material A and two of length 2 beside B give A 3 and B 4, so B wins.
    for (const Edge* edge : edges)
        for (int side = 0; side < 2; ++side)
            if (const Face* other = edge->getFace(side);
                other && other != &gFace && other->getRenderStyleId().isValid())
                lengths[other->getRenderStyleId()] += edge->getLength();
    // Neighbours without a material aren't in the map, so they don't count as disagreement.
    if (lengths.empty() || (onlyWhenAllAgree && lengths.size() > 1))
        return ElementId();
    auto longest = lengths.begin();
    // A later material must lead by more than the tolerance, so rounding in the lengths doesn't
    // decide a tie.
    for (auto at = lengths.begin(); at != lengths.end(); ++at)
        if (at->second > longest->second + kVecTolerance)
            longest = at;
    return longest->first;
}
