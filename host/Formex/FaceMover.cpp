/*
 * Computes where the edges and corners of a solid go if some of its faces get other surfaces, and
 * then writes this to the solid. The caller registers the new surfaces, calls plan() and, only if
 * that succeeds, apply(). Planning fills arrays with one curve and two end points per edge, so a
 * failed plan leaves the solid unchanged. Corners are placed first, because placeEdge() trims its
 * curve to corners that are already final.
 */
#include "Formex/FaceMover.h"

#include "Formex/CurveTools.h"
#include "Formex/GeomEdit.h"
#include "Formex/Plane.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"

#include <algorithm>
#include <set>

void FaceMover::setSurface(const Face* face, const SharedConst<Surface>& surface, bool isReversed) {
    // A second call for the same face replaces its earlier surface.
    m_moves[face->getIndex()] = {surface, isReversed};
}

const Surface& FaceMover::surfaceOf(const Face& face) const {
    auto move = m_moves.find(face.getIndex());
    return move == m_moves.end() ? *face.getSurface() : *move->second.surface;
}

Err FaceMover::plan() {
    const int edgeCount = m_geometry.getNumEdges();
    // Ends 2 * i and 2 * i + 1 belong to edge i. The nodes in placeCorners() are numbered in the
    // same way.
    m_ends.resize(edgeCount * 2);
    m_isChanged.assign(edgeCount, false);
    m_curves.resize(edgeCount);
    for (int i = 0; i < edgeCount; ++i) {
        const Edge& edge = *m_geometry.getEdge(i);
        // Both faces of an edge are used without further tests later on, so an open shell is
        // refused here.
        if (!edge.getFace(0) || !edge.getFace(1))
            return Err_BadOperand;
        m_ends[2 * i] = edge.getVertex(0);
        m_ends[2 * i + 1] = edge.getVertex(1);
        m_curves[i] = edge.getSharedCurve();
    }
    if (Err err = placeCorners())
        return err;
    for (int i = 0; i < edgeCount; ++i)
        if (Err err = m_isChanged[i] ? placeEdge(*m_geometry.getEdge(i)) : Err_Success)
            return err;
    return Err_Success;
}

// Intersects the one stationary edge at a corner with the surface that moves. This is needed if the two faces of that
// edge join smoothly and so have no unique common point with the surface.
bool FaceMover::slideAlongSide(const std::vector<const Edge*>& edges, XYZ* point) const {
    const Edge* side = nullptr;
    const Surface* target = nullptr;
    for (const Edge* edge : edges) {
        const bool moves[] = {m_moves.contains(edge->getFace(0)->getIndex()),
                              m_moves.contains(edge->getFace(1)->getIndex())};
        if (!moves[0] && !moves[1]) {
            // A closed edge is listed twice at its corner, so meeting the same one again is no
            // conflict.
            if (side && side != edge)
                return false;
            side = edge;
        }
        for (int i = 0; i < 2; ++i)
            if (const Surface* surface = moves[i] ? &surfaceOf(*edge->getFace(i)) : nullptr) {
                // Several moved faces are accepted only if they share one surface object.
                if (target && target != surface)
                    return false;
                target = surface;
            }
    }
    const Owner<GCurve> curve = side ? side->convertToCrv() : nullptr;
    Arr<XYZ> points;
    // The side is not limited to its old length, as the corner may move beyond its end. Of several
    // hits, the one nearest to the old position counts.
    if (!curve || !target ||
        intersectSurfWithCurve(*target, *curve, false, true, nullptr, &points) != IntersectionResult::Points)
        return false;
    *point = *std::min_element(points.begin(), points.end(),
                               [&](const XYZ& a, const XYZ& b) { return vecDist(a, *point) < vecDist(b, *point); });
    return true;
}

static bool findMeeting(const Surface& a, const Surface& b, const Surface& c, XYZ* point) {
    // The search starts from the old position projected to the surfaces, to find the common point
    // close to it.
    UV uvs[3];
    a.projectPntToSurf(*point, &uvs[0]);
    b.projectPntToSurf(*point, &uvs[1]);
    c.projectPntToSurf(*point, &uvs[2]);
    return !intersectThreeSurfsLoc(a, b, c, &uvs[0], &uvs[1], &uvs[2], point);
}

// Finds the point next to its old position.
bool FaceMover::slideOnClosedEdge(const std::set<int>& faces, XYZ* point) const {
    // Two surfaces share a curve rather than a point, so a third one is needed. For a cylinder and
    // its moved cap the normals are radial and axial. Their cross product runs along the edge, so
    // the slice contains the axis and the corner keeps its angle.
    const Face *still = m_geometry.getFace(*faces.begin()), *mover = m_geometry.getFace(*faces.rbegin());
    const Surface &first = surfaceOf(*still), &second = surfaceOf(*mover);
    if (m_moves.contains(still->getIndex()))
        std::swap(still, mover);
    Plane slice;  // contains the normal of the stationary face and the direction of movement
    return !slice.setArbitraryPlane(vecCross(still->getNormal(*point), mover->getNormal(*point)), *point) &&
           ::findMeeting(first, second, slice, point);
}

bool FaceMover::findMeeting(const std::set<int>& faces, XYZ* point) const {
    if (faces.size() != 3)
        return false;
    const Surface* surfaces[3];
    std::transform(faces.begin(), faces.end(), surfaces,
                   [&](int face) { return &surfaceOf(*m_geometry.getFace(face)); });
    return ::findMeeting(*surfaces[0], *surfaces[1], *surfaces[2], point);
}

// A corner slides along its side edge, or moves to the common point of its faces.
Err FaceMover::placeCorners() {
    const int edgeCount = m_geometry.getNumEdges();
    // Groups the edge ends that form one corner by following the loops, without comparing
    // coordinates.
    EquivalenceRelationTracker corners(edgeCount * 2);
    for (int f = 0; f < m_geometry.getNumFaces(); ++f)
        for (int i = 0; i < m_geometry.getFace(f)->getNumLoops(); ++i) {
            const Arr<EdgeUse>& uses = m_geometry.getFace(f)->getLoop(i)->getUses();
            for (int k = 0; k < uses.size(); ++k) {
                const EdgeUse &use = uses[k], &next = uses[(k + 1) % uses.size()];
                // Side 0 runs from end 0 to end 1, side 1 runs back. Edge 4 on side 1 thus stops
                // at node 8, and edge 7 on side 0 starts at node 14, so 8 and 14 unite. A loop of
                // one edge unites its own two ends.
                corners.unionNodes(use.edge->getIndex() * 2 + 1 - use.side, next.edge->getIndex() * 2 + next.side);
            }
        }
    std::map<int, std::set<int>> facesAt;  // by corner
    std::map<int, std::vector<const Edge*>> edgesAt;
    for (int end = 0; end < edgeCount * 2; ++end) {
        edgesAt[corners.findRoot(end)].push_back(m_geometry.getEdge(end / 2));
        for (int side = 0; side < 2; ++side)
            facesAt[corners.findRoot(end)].insert(m_geometry.getEdge(end / 2)->getFace(side)->getIndex());
    }
    std::map<int, XYZ> moved;
    for (const auto& [corner, faces] : facesAt) {
        if (std::none_of(faces.begin(), faces.end(), [&](int face) { return m_moves.contains(face); }))
            continue;
        // The root of a corner is itself an edge end, so it can be used as an index here.
        XYZ point = m_ends[corner];
        const bool isPlaced = faces.size() == 2 ? slideOnClosedEdge(faces, &point)
                                                : slideAlongSide(edgesAt[corner], &point) || findMeeting(faces, &point);
        if (!isPlaced)
            return Err_NotApplicable;
        moved[corner] = point;
    }
    for (int end = 0; end < edgeCount * 2; ++end)
        if (auto corner = moved.find(corners.findRoot(end)); corner != moved.end()) {
            m_isChanged[end / 2] = m_isChanged[end / 2] || !vecAlmostEqual(m_ends[end], corner->second, 1e-12);
            m_ends[end] = corner->second;
        }
    // An edge of a moved face needs a new curve even if both its ends stay in place.
    for (int i = 0; i < edgeCount; ++i)
        for (int side = 0; side < 2; ++side)
            if (m_moves.contains(m_geometry.getEdge(i)->getFace(side)->getIndex()))
                m_isChanged[i] = true;
    return Err_Success;
}

// Puts the edge at the new intersection of its faces. Its direction must not have been reversed.
Err FaceMover::placeEdge(const Edge& edge) {
    const int i = edge.getIndex();
    const XYZ &start = m_ends[2 * i], &end = m_ends[2 * i + 1];
    const bool moves = m_moves.contains(edge.getFace(0)->getIndex()) || m_moves.contains(edge.getFace(1)->getIndex());
    // This edge stays on its line. If its ends have met or passed each other, the product is zero
    // or negative.
    if (!moves && edge.isStraight())
        return vecDot(end - start, edge.getVertex(1) - edge.getVertex(0)) > 0 ? Err_Success : Err_Failure;
    OwnerArr<GCurve> found;
    if (!moves)
        found.append(edge.getCurve()->copy());
    else if (Err err = intersectSurfaces(surfaceOf(*edge.getFace(0)), surfaceOf(*edge.getFace(1)), &found))
        return err;
    XYZ oldMiddle, oldTangent;
    edge.evalxyz(0.5, &oldMiddle, &oldTangent);
    // If the start moves by 2 and the end by 4 in the same direction, the middle moves by 3.
    oldMiddle += 0.5 * ((start - edge.getVertex(0)) + (end - edge.getVertex(1)));  // moves with the ends
    const GCurve* best = nullptr;
    double least = 1e30;
    for (const GCurve* curve : found) {
        double distance = 0;
        // Two surfaces can meet in several curves, as a plane parallel to a cylinder's axis does
        // in two lines. Only curves through the new start qualify; the one nearest to the expected
        // middle wins.
        if (!curve->projectPoint(start, nullptr, nullptr, false, nullptr, &distance) && distance < 1e-6 &&
            !curve->projectPoint(oldMiddle, nullptr, nullptr, false, nullptr, &distance) && distance < least) {
            best = curve;
            least = distance;
        }
    }
    if (!best)
        return Err_Failure;
    Owner<GCurve> curve = best->copy();
    double param = 0;
    XYZ tangent;
    curve->projectPoint(oldMiddle, nullptr, &param);
    curve->evaluate(param, false, nullptr, nullptr, &tangent);
    // The parameters must grow from start to end, as the range set below requires.
    if (vecDot(tangent, oldTangent) < 0)
        curve->flip();
    double from = 0, to = 0, period = 0;
    curve->projectPoint(start, nullptr, &from);
    curve->projectPoint(end, nullptr, &to);
    if (curve->isParamCyclic(&period)) {
        // Puts the end after the start. If both are the same point, this gives a full turn, for
        // instance from 1 to 1 + 2 pi.
        while (to <= from + kVecTolerance)
            to += period;
    } else if (curve->isClosed()) {  // a closed curve starts and ends at the same point
        // At the seam a projection can yield either end of the range, so the start gets the first
        // parameter and the end the last.
        if (vecAlmostEqual(start, curve->getEnd(0), 1e-6))
            from = curve->getEndParam(0);
        if (vecAlmostEqual(end, curve->getEnd(0), 1e-6))
            to = curve->getEndParam(1);
    }
    // Written this way, the test also rejects NaN.
    if (!(to > from))
        return Err_Failure;
    curve->setEndParam(0, from);
    curve->setEndParam(1, to);
    // A straight edge is stored without a curve, so a line is dropped.
    m_curves[i] = nullptr;
    if (curve->curveType() != CurveType::Line)
        m_curves[i].reset(curve.release());
    return Err_Success;
}

// Needs a successful plan(), which has filled both arrays for every edge. The envelopes follow
// once edges and surfaces are both new.
void FaceMover::apply() {
    for (int i = 0; i < m_geometry.getNumEdges(); ++i) {
        GeomEdit::setEnds(m_geometry.getEdge(i), m_ends[2 * i], m_ends[2 * i + 1]);
        GeomEdit::setCurve(m_geometry.getEdge(i), m_curves[i]);
    }
    for (const auto& [index, move] : m_moves) {
        m_geometry.getFace(index)->replaceSurface(move.surface);
        m_geometry.getFace(index)->setReversed(move.isReversed);
    }
    for (int i = 0; i < m_geometry.getNumFaces(); ++i)
        GeomEdit::updateEnvelope(m_geometry.getFace(i));
    GeomEdit(m_geometry).finish();
}
