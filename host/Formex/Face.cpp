/*
 * Joins a surface with loops of edges and answers questions about the part inside them: outward
 * normals, whether a point is within, area and extents. Point tests project onto the surface first
 * and then classify the result against the loops. A face without m_geometry stands alone: its
 * loops refer to edges in m_ownEdges, and m_storedLoops holds the same loops as numbers. Code that
 * changes the loops of such a face has to call GeomEdit::storeLoops() afterwards, since
 * fieldsReplaced_() rebuilds them from these numbers.
 */
#include "Formex/Face.h"

#include "Formex/Edge.h"
#include "Formex/FaceUV.h"
#include "Formex/GeomEdit.h"
#include "Formex/GeomGenerator.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"
#include "Pictal/GCurve.h"

A_CLASS_DEF(Face, GFace, A_CREATE)
A_FIELDS(Face, 1, A_F(m_surface), A_F(m_reversed), A_F_OPT(m_ownEdges, 1, 0, 0), A_F(m_storedLoops))

Face::Face() = default;
Face::~Face() = default;
Face::Face(Owner<Surface> surface, bool reversed) : m_surface(surface.release()), m_reversed(reversed) {}

// Shares the surface and the former loops. m_geometry stays null and m_index -1, which makes the
// result a stand-alone face.
Face::Face(const Face& other, WithoutEdges)
    : GFace(other), m_surface(other.m_surface), m_reversed(other.m_reversed), m_formerLoops(other.m_formerLoops) {}

Face::Face(const Face& other) : Face(other, WithoutEdges()) {
    kvo::Map<const Edge*, Edge*> copies;
    Arr<EdgeLoop> loops;
    for (const EdgeLoop& loop : other.m_loops) {
        Arr<EdgeUse> uses = loop.getUses();
        for (EdgeUse& use : uses) {
            // An edge that the face uses on both sides is copied only once, so that both uses
            // refer to the same copy.
            Edge*& copy = copies[use.edge];
            if (!copy) {
                copy = static_cast<Edge*>(use.edge->deepCopy().release());
                // Set before appending, so that it equals the edge's position in m_ownEdges.
                copy->m_index = m_ownEdges.size();
                m_ownEdges.append(copy);
            }
            use.edge = copy;
        }
        loops.push_back(EdgeLoop(std::move(uses), loop.isOuter()));
    }
    GeomEdit::setLoops(this, std::move(loops));
    GeomEdit::storeLoops(this);
}

// ---- Surface ------------------------------------------------------------------------------------------------------

Err Face::evaluate(UV uv, XYZOut point, XYZOut normal) const {
    if (!m_surface)
        return Err_Failure;
    m_surface->evaluate(uv, point, normal);
    // The surface may be shared with other faces, so the direction is corrected in the result and
    // not in the surface.
    if (normal && m_reversed)
        normal = -normal.get();
    return Err_Success;
}

// Uses the middle of the surface's envelope: u from 0 to 4 and v from 0 to 2 give (2, 1). The
// loops aren't consulted, so the point can lie in a hole.
Err Face::evaluateAtCenterOfEnvelope(XYZOut point, XYZOut normal) const {
    Envelope envelope;
    if (!m_surface || m_surface->getEnvelope(&envelope))
        return Err_Failure;
    return evaluate(0.5 * (envelope.getMin() + envelope.getMax()), point, normal);
}

// Without a surface, or if the projection fails, the result is a default XYZ, so callers that need
// a direction have to check its length.
XYZ Face::getNormal(const XYZ& nearPoint) const {
    UV uv;
    XYZ normal;
    if (m_surface && !m_surface->projectPntToSurf(nearPoint, &uv))
        evaluate(uv, nullptr, &normal);
    return normal;
}

Err Face::projectPntToSurf(const XYZ& point, UV* uv, double* distance, XYZOut projected) const {
    return m_surface ? m_surface->projectPntToSurf(point, uv, distance, projected) : Err_Failure;
}

// ---- Boundary -----------------------------------------------------------------------------------------------------

void Face::getOuterLoops(Arr<const EdgeLoop*>* loops) const {
    for (const EdgeLoop& loop : m_loops)
        if (loop.isOuter())
            loops->push_back(&loop);
}

// An edge with this face on both sides appears twice in the loops. Its use on side 1 is then left
// out.
void Face::getEdges(Arr<Edge*>* edges) const {
    for (const EdgeLoop& loop : m_loops)
        for (const EdgeUse& use : loop.getUses())
            if (use.side == 0 || use.edge->getFace(0) != this)
                edges->push_back(use.edge);
}

Err Face::pntxyzWithinFace(const XYZ& point, const TessEpsCntrl& eps, int* state, bool ignoreHoles) const {
    XYZ foot;
    // A failed projection is reported as an error, so that it can't be mistaken for a point
    // outside.
    if (!state || projectPntToSurf(point, nullptr, nullptr, &foot))
        return Err_Failure;
    *state = classifyPoint(*this, foot, eps.getVertexEps(), ignoreHoles);
    return Err_Success;
}

// Points on the boundary count as within. A failed projection gives false.
bool Face::isPntWithinFace(const XYZ& point, double eps) const {
    XYZ foot;
    return !projectPntToSurf(point, nullptr, nullptr, &foot) && classifyPoint(*this, foot, eps, false) != 0;
}

double Face::getArea() const { return measureFace(*this, XYZ()).area; }

// A curved face may extend beyond its edges.
template <class Contains, class Add>
void Face::addTurns(std::span<const XYZ> directions, Contains contains, Add add) const {
    std::vector<XYZ> points;
    if (m_surface)
        m_surface->findTurns(directions, &points);
    // Points that wouldn't widen the result are dropped first, which saves classifying them
    // against the loops.
    for (const XYZ& point : points)
        if (!contains(point) && classifyPoint(*this, point, TessEpsCntrl().getVertexEps(), false))
            add(point);
}

// Edges alone can fall short: a dome of radius 2 on a circle at height 0 reaches from 0 to 0 by
// its edge, and only the turn at its top raises that to 2.
Reach Face::getReach(const XYZ& direction) const {
    Reach reach;
    for (const EdgeLoop& loop : m_loops)
        for (const EdgeUse& use : loop.getUses())
            reach.add(use.edge->getReach(direction));
    addTurns(
        {&direction, 1},
        [&](const XYZ& point) {
            const double at = vecDot(point, direction);
            return at >= reach.low && at <= reach.high;
        },
        [&](const XYZ& point) { reach.add(vecDot(point, direction)); });
    return reach;
}

void Face::addToBBox(Outline* box) const {
    for (const EdgeLoop& loop : m_loops)
        for (const EdgeUse& use : loop.getUses())
            use.edge->addToBBox(box);
    // With loops, the edges and the turns along the three axes determine the box, and the
    // surface's envelope isn't used.
    if (!m_loops.empty()) {
        const XYZ axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
        addTurns(
            axes, [&](const XYZ& point) { return box->contains(point); },
            [&](const XYZ& point) { box->addPoint(point); });
        return;
    }
    const Envelope envelope = m_surface ? m_surface->getEnvelope() : Envelope();
    if (envelope.isEmpty())
        return;
    // A face without loops is sampled over its envelope. The 4 corners are enough for a plane;
    // other surfaces get 17 × 17 points.
    const int steps = isPlanar() ? 1 : 16;
    for (int i = 0; i <= steps; ++i)
        for (int j = 0; j <= steps; ++j) {
            UV size = envelope.getMax() - envelope.getMin();
            box->addPoint(m_surface->getPoint(envelope.getMin() + UV(size.u * i / steps, size.v * j / steps)));
        }
}

// ---- Copies -------------------------------------------------------------------------------------------------------

Owner<Face> Face::standAloneCopy(const Geometry* geometry, const FaceHist* history,
                                 kvo::Map<const Edge*, Edge*>* edges) const {
    Owner<Face> copy(new Face(*this));
    // Pairs the edges by position, which relies on the copy having its loops and uses in the same
    // order as this face.
    if (edges)
        for (int loop = 0; loop < m_loops.size(); ++loop)
            for (int i = 0; i < m_loops[loop].getNumEdges(); ++i)
                (*edges)[m_loops[loop].getEdge(i)] = copy->m_loops[loop].getEdge(i);
    GeomGenerator* generator = geometry ? geometry->getGenerator() : nullptr;
    if (!generator)
        return copy;
    generator->updateForFace(copy.get(), history ? *history : FaceHist(FaceHistoryKind::CopiedFace, getTag()));
    for (int i = 0; i < copy->m_ownEdges.size(); ++i) {
        const int source = copy->m_ownEdges[i]->getTag();
        // A copied edge is identified by the id of its source. If the source has none, its
        // position among the copy's edges tells it from the others.
        generator->updateForEdge(copy->m_ownEdges[i],
                                 EdgeHist(EdgeHistoryKind::CopiedEdge, source, source < 0 ? i : -1));
    }
    return copy;
}

Err Face::transformIsolatedFace(const Trf& trf) {
    // The edges of a solid's face are shared with its neighbours, so moving one face alone would
    // tear the solid apart.
    if (m_geometry || !trf.isConformal())
        return Err_InvalidInput;
    Face* self = this;
    GeomEdit::transform(m_ownEdges, &self, 1, trf);
    GeomEdit::storeLoops(this);
    return Err_Success;
}

void Face::fieldsReplaced_() {
    if (m_geometry)
        return;
    // The index isn't a stored field of Edge, so it is derived again from the position.
    for (int i = 0; i < m_ownEdges.size(); ++i)
        m_ownEdges[i]->m_index = i;
    Arr<EdgeLoop> loops;
    // Each pass reads a flag, a count and that many codes. For example, 1, 3, 0, 2, 5 is an outer
    // loop of three edges: 0 and 1 forward, then 2 backward, as 5 / 2 = 2 and 5 % 2 = 1.
    for (int at = 0; at + 1 < m_storedLoops.size();) {
        bool isOuter = m_storedLoops[at++] != 0;
        Arr<EdgeUse> uses(m_storedLoops[at++]);
        for (EdgeUse& use : uses) {
            int code = m_storedLoops[at++];
            use = {m_ownEdges[code / 2], code % 2};
        }
        loops.push_back(EdgeLoop(std::move(uses), isOuter));
    }
    // The old loops may still point to edges that went away with the replaced fields, so they are
    // dropped before the new ones are set.
    m_loops.clear();
    GeomEdit::setLoops(this, std::move(loops));
}
