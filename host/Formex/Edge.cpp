/*
 * Combines an edge's shape, two end points plus an optional curve, with its place in the loops of
 * up to two faces. Most queries that take a face first turn it into a side with getSide(). Side 0
 * means that the face's loop follows the edge, and side 1 that it runs against it, so parameters,
 * tangents and copied curves are turned round for side 1. Steps to neighbouring edges go through
 * the face's loop, using the loop and place kept for that side.
 */
#include "Formex/Edge.h"

#include "Formex/Face.h"
#include "Formex/GeomEdit.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"

#include <numbers>

A_CLASS_DEF(Edge, GEdge, A_CREATE)
A_FIELDS(Edge, 1, A_F(m_ends), A_F(m_curve))

Edge::Edge(const XYZ& start, const XYZ& end, const SharedConst<GCurve>& curve) : m_ends{start, end}, m_curve(curve) {}

// The copy shares the curve, which is possible because transform() replaces the curve instead of
// changing it. Uses and index keep their defaults.
Edge::Edge(const Edge& other) : GEdge(other), m_ends{other.m_ends[0], other.m_ends[1]}, m_curve(other.m_curve) {}

// ---- Neighbours ---------------------------------------------------------------------------------------------------

int Edge::getSide(const Face* face) const {
    // Null is ruled out first, since it would otherwise match the empty side of an open edge. If a
    // face has the edge on both sides, the result is 0.
    return !face ? -1 : m_uses[0].face == face ? 0 : m_uses[1].face == face ? 1 : -1;
}

Face* Edge::getOtherFace(const Face* face) const {
    int side = getSide(face);
    return side < 0 ? nullptr : m_uses[1 - side].face;
}

const EdgeLoop* Edge::getLoop(int side) const {
    const Use& use = m_uses[side];
    return use.face ? use.face->getLoop(use.loop) : nullptr;
}

const EdgeLoop* Edge::getLoop(const Face* face) const {
    const int side = getSide(face);
    return side < 0 ? nullptr : getLoop(side);
}

Edge* Edge::next(const Face* face) const {
    int side = getSide(face);
    const EdgeLoop* loop = side < 0 ? nullptr : getLoop(side);
    // The last edge is followed by the first: place 3 of 4 gives (3 + 1) % 4 = 0.
    return loop ? loop->getEdge((m_uses[side].place + 1) % loop->getNumEdges()) : nullptr;
}

Edge* Edge::prev(const Face* face) const {
    int side = getSide(face);
    const EdgeLoop* loop = side < 0 ? nullptr : getLoop(side);
    // Adding the count first keeps the left operand of % from going negative: place 0 of 4 gives
    // (0 + 4 - 1) % 4 = 3.
    return loop ? loop->getEdge((m_uses[side].place + loop->getNumEdges() - 1) % loop->getNumEdges()) : nullptr;
}

void Edge::setFace(int side, Face* face) {
    // Null also resets loop and place. Otherwise both stay as they are, and next() and prev()
    // depend on them.
    if (!face)
        m_uses[side] = Use();
    else
        m_uses[side].face = face;
}

// ---- Geometry -----------------------------------------------------------------------------------------------------

Err Edge::evalxyz(double param, XYZOut point, XYZOut tangent, const Face* face) const {
    int side = face ? getSide(face) : 0;
    if (side < 0)
        return Err_InvalidInput;
    // On side 1, 0.25 along the loop is 0.75 along the edge.
    double along = side ? 1 - param : param;
    XYZ at, direction;
    if (m_curve) {
        m_curve->evaluate(along, true, &at, nullptr, &direction);
        // The stored end points replace the computed ones, so that rounding in the curve can't
        // open a gap between edges that meet there.
        if (along == 0 || along == 1)
            at = m_ends[along == 1];
    } else {
        // The end is taken directly, because start + (end - start) may differ from it by rounding.
        at = along == 1 ? m_ends[1] : m_ends[0] + along * (m_ends[1] - m_ends[0]);
        direction = (m_ends[1] - m_ends[0]).unit();
    }
    if (point)
        point = at;
    if (tangent)
        tangent = side ? -direction : direction;
    return Err_Success;
}

// `end` counts along the face's loop: 0 is where the loop enters the edge. If the edge isn't on
// the face, the result is a default UV.
UV Edge::getEndUV(int end, const Face* face) const {
    UV uv;
    int side = getSide(face);
    if (side >= 0 && face->getSurface())
        face->getSurface()->projectPntToSurf(end ? getEnd(side) : getStart(side), &uv);
    return uv;
}

double Edge::getLength() const {
    return m_curve ? m_curve->exactLengthSlowlyComputed() : vecDist(m_ends[0], m_ends[1]);
}

Owner<GCurve> Edge::convertToCrv(const Face* face) const {
    // A copy is needed even without a flip, since tag and style are set on it and m_curve is
    // shared.
    Owner<GCurve> curve = m_curve ? m_curve->copy() : Owner<GCurve>(new GLine(m_ends[0], m_ends[1]));
    if (face && getSide(face) == 1)
        curve->flip();
    curve->setTag(getTag());
    curve->setGStyleId(getGStyleId());
    return curve;
}

// ---- GEdge and GNode ----------------------------------------------------------------------------------------------

GFace* Edge::getGFace(int side) const { return m_uses[side].face; }

// Arcs have a point at least every 15 degrees; other curves have 15 points.
int Edge::getNumInnerPnts() const {
    if (!m_curve)
        return 0;
    if (m_curve->curveType() != CurveType::Arc)
        return 15;
    double angle = m_curve->getEndParam(1) - m_curve->getEndParam(0);
    // A quarter circle gives 6 steps and so 5 inner points. The small subtraction keeps rounding
    // from turning 6 into 7.
    return int(std::ceil(angle * 12 / std::numbers::pi - 1e-6)) - 1;
}

XYZ Edge::getEdgePntXyz(int index) const {
    XYZ point;
    // Index 0 is the start, and the inner points begin at 1. With 5 of them, index 3 gives 3 / 6,
    // the middle.
    evalxyz(double(index) / (getNumInnerPnts() + 1), &point);
    return point;
}

Err Edge::transform(const Trf& trf) {
    // Rejected before anything changes, so the edge stays as it was.
    if (!trf.isConformal())
        return Err_InvalidInput;
    if (m_curve) {
        Owner<GCurve> moved = m_curve->copy();
        moved->transform(trf);
        m_curve.reset(moved.release());
    }
    for (XYZ& end : m_ends)
        end = trf.mapPoint(end);
    return Err_Success;
}

void Edge::addToBBox(Outline* box) const {
    if (m_curve)
        m_curve->addToBBox(box);
    box->addPoint(m_ends[0]);
    box->addPoint(m_ends[1]);
}

Reach Edge::getReach(const XYZ& direction) const {
    Reach reach = m_curve ? m_curve->getReach(direction) : Reach();
    for (const XYZ& end : m_ends)
        reach.add(vecDot(end, direction));
    return reach;
}

// ---- Loops --------------------------------------------------------------------------------------------------------

const XYZ& EdgeUse::start() const { return edge->getStart(side); }
const XYZ& EdgeUse::end() const { return edge->getEnd(side); }

const EdgeLoop* EdgeLoop::nextLoop() const {
    // The index comes from pointer arithmetic, so this must be an element of the face's own array
    // of loops, not a copy of one.
    int next = m_face ? int(this - m_face->getFirstLoop()) + 1 : 0;
    return m_face && next < m_face->getNumLoops() ? m_face->getLoop(next) : nullptr;
}
