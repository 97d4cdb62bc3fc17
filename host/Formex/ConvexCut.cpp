/*
 * Cuts a convex opening out of a solid by editing its faces directly, provided that everything
 * near the opening is flat and straight. plan only computes: it splits edges where they meet the
 * sides of the opening, rebuilds the loops of each face from the remaining pieces and new edges,
 * and chains the edges left open into loops for the new side faces. If a case is too difficult, it
 * answers NeedsKernel while the geometry is still unchanged. apply then carries out what plan has
 * stored, so it may only follow a plan that returned Cut. A Use refers to a piece or a new edge by
 * index and direction, which lets both phases share the same lists.
 */
#include "Formex/ConvexCut.h"

#include "Formex/EdgeNames.h"
#include "Formex/GeomEdit.h"
#include "Formex/Plane.h"
#include "Ostrel/VecOps.h"

#include <algorithm>

ConvexCut::ConvexCut(Geometry& geometry, const std::vector<XYZ>& outline, const XYZ& direction)
    : m_geometry(geometry),
      m_direction(direction),
      m_eps(geometry.getEpsCntrl().getVertexEps()),
      m_corners(outline.size()),
      m_sideLoops(outline.size()) {
    // The direction must have unit length, and neighbouring points must differ across it, or the
    // division fails. With direction (0, 0, 1), the points (0, 0, 0) and (2, 0, 0) give a side
    // along (1, 0, 0) with the normal (0, -1, 0). For an outline that runs counterclockwise around
    // the direction, the normals thus point out of the opening.
    for (std::size_t i = 0; i < outline.size(); ++i) {
        XYZ way = outline[(i + 1) % outline.size()] - outline[i];
        way -= vecDot(way, direction) * direction;
        const double length = vecLength(way);
        m_sides.push_back({outline[i], way / length, vecCross(way / length, direction), length});
    }
}

const XYZ& ConvexCut::startOf(const Use& use) const {
    // Side 1 runs through the item backwards, so its start is the stored end.
    return use.isNew ? (use.side ? m_newEdges[use.item].end : m_newEdges[use.item].start)
                     : (use.side ? m_pieces[use.item].end : m_pieces[use.item].start);
}
const XYZ& ConvexCut::endOf(const Use& use) const { return startOf({use.item, 1 - use.side, use.isNew}); }

namespace {
std::vector<XYZ> cornersOf(const Outline& box) {
    std::vector<XYZ> corners;
    for (int i = 0; i < 8; ++i)
        corners.push_back(box.getCorner(i));
    return corners;
}
}  // namespace

// Whether all points, and so everything between them, are beyond the same side.
bool ConvexCut::isApart(const std::vector<XYZ>& points) const {
    // False doesn't prove contact: points around a corner of the opening may be beyond different
    // sides without sharing one.
    return std::any_of(m_sides.begin(), m_sides.end(), [&](const Side& side) {
        return std::all_of(points.begin(), points.end(), [&](const XYZ& point) { return side.away(point) > m_eps; });
    });
}

bool ConvexCut::isApart(const EdgeLoop& loop) {
    bool isCurved = false;
    for (int i = 0; i < int(m_sides.size()) && !isCurved; ++i) {
        // The search starts at the side that separated the previous loop, because neighbouring
        // loops are often beyond the same one.
        const int at = (m_lastApart + i) % int(m_sides.size());
        bool isBeyond = true;
        for (const EdgeUse& use : loop.getUses()) {
            // For straight edges, the starts of all uses cover the whole loop. A curve can bulge
            // beyond its ends, so the first one found stops the search, and the box of the loop is
            // tested instead.
            isCurved = !use.edge->isStraight();
            isBeyond = !isCurved && m_sides[at].away(use.edge->getStart(use.side)) > m_eps;
            if (!isBeyond)
                break;
        }
        if (isBeyond) {
            m_lastApart = at;
            return true;
        }
    }
    if (!isCurved)
        return false;
    Outline box;
    for (const EdgeUse& use : loop.getUses())
        use.edge->addToBBox(&box);
    return isApart(cornersOf(box));
}

ConvexCut::Range ConvexCut::getPieces(const Edge& edge) {
    Range& pieces = m_piecesOf[edge.getIndex()];
    // Zero means that the edge wasn't split yet, because splitEdge adds at least one piece. Both
    // faces of an edge thus work with the same pieces, and the edge is recorded as asked only
    // once.
    if (!pieces.count) {
        pieces.first = int(m_pieces.size());
        splitEdge(edge);
        pieces.count = int(m_pieces.size()) - pieces.first;
        m_askedEdges.push_back(edge.getIndex());
    }
    return pieces;
}

// Only items near the opening are examined, because a wall may have many others.
ConvexCut::Outcome ConvexCut::plan() {
    m_piecesOf.resize(m_geometry.getNumEdges());
    m_resultOf.assign(m_geometry.getNumFaces(), -1);
    for (int i = 0; i < m_geometry.getNumFaces(); ++i)
        if (!cutFace(*m_geometry.getFace(i)))
            return Outcome::NeedsKernel;
    if (m_results.empty())
        return Outcome::Nothing;
    // The order matters: joinUprights adds edges that collectOpen needs to close the loops of the
    // sides.
    return joinUprights() && collectOpen() ? Outcome::Cut : Outcome::NeedsKernel;
}

// ---- Edges --------------------------------------------------------------------------------------------------------

void ConvexCut::splitEdge(const Edge& edge) {
    // Clips the edge against one side after the other and keeps the range from `from` to `to` that
    // is within all of them. Take an opening from x = 2 to 6 and an edge from x = 0 to 10: the
    // first side gives 2 / (2 + 8) = 0.2 and the opposite one -6 / (-6 - 4) = 0.6. The pieces are
    // then 0 to 0.2, 0.2 to 0.6, which is inside, and 0.6 to 1.
    const XYZ &a = edge.getVertex(0), &b = edge.getVertex(1);
    const int index = edge.getIndex();
    auto add = [&](double from, double to, const XYZ& start, const XYZ& end, unsigned onSides, bool isInside) {
        if (to > from && vecDist(start, end) > m_eps)
            m_pieces.push_back({index, from, to, start, end, onSides, isInside});
    };
    double from = 0, to = 1;
    unsigned onSides = 0;
    for (int i = 0; i < int(m_sides.size()) && from < to; ++i) {
        const double start = m_sides[i].away(a), end = m_sides[i].away(b);
        // An edge within the plane of a side isn't clipped by it but remembers it in one bit, so
        // the sides must not outnumber the bits of an unsigned.
        if (std::fabs(start) <= m_eps && std::fabs(end) <= m_eps)
            onSides |= 1u << i;
        else if (start > -m_eps && end > -m_eps)
            from = to;  // outside, or only touching
        else if (start > m_eps)
            from = std::max(from, start / (start - end));
        else if (end > m_eps)
            to = std::min(to, start / (start - end));
    }
    // The tolerance as a fraction of the edge: 0.001 on a length of 10 gives 0.0001. The maximum
    // avoids a division by zero for tiny edges.
    const double least = m_eps / std::max(vecDist(a, b), m_eps);
    if (to - from > least) {
        // A cut this close to an end is moved onto the old corner, so no tiny piece is left over.
        const XYZ in = from <= least ? a : a + from * (b - a), out = to >= 1 - least ? b : a + to * (b - a);
        add(0, from, a, in, 0, false);
        // The middle piece is either inside the opening or on its surface, never both.
        add(from, to, in, out, onSides, !onSides);
        add(to, 1, out, b, 0, false);
    } else {
        // The edge stays whole, and sides noted on the way are dropped because they only matter
        // next to the opening.
        m_pieces.push_back({index, 0, 1, a, b});
    }
}

// ---- Faces --------------------------------------------------------------------------------------------------------

// The side of the opening that contains the face with this normal, or -1.
int ConvexCut::findFlushSide(const XYZ& corner, const XYZ& normal) const {
    int flush = -1;
    // Normals in either direction are accepted; cutFace then tells from the sign on which side the
    // solid is.
    for (int i = 0; i < int(m_sides.size()); ++i)
        if (std::fabs(vecDot(normal, m_sides[i].normal)) > 1 - 1e-12 && std::fabs(m_sides[i].away(corner)) <= m_eps)
            flush = i;
    return flush;
}

// Adds what remains of a loop outside the opening. Returns whether that is the whole loop with its old edges.
bool ConvexCut::keepOutside(const EdgeLoop& loop, const XYZ& normal, int flush, std::vector<Use>* uses,
                            bool* isTouched) {
    bool isWhole = true;
    for (const EdgeUse& use : loop.getUses()) {
        const auto [first, count] = getPieces(*use.edge);
        isWhole = isWhole && count == 1;
        for (int k = 0; k < count; ++k) {
            // A use of side 1 runs backwards, so its pieces are taken in reverse: with first = 4
            // and count = 3, they are 6, 5 and 4.
            const int index = use.side ? first + count - 1 - k : first + k;
            const Piece& piece = m_pieces[index];
            bool isGone = piece.isInside || piece.onSides;
            const XYZ left = vecCross(normal, use.end() - use.start());  // points into the face
            // A piece on the surface of the opening stays if the face extends away from the
            // opening there. If the face lies towards the opening, the piece disappears together
            // with that part. The flush side can't decide this, because the whole face is in its
            // plane.
            for (int side = 0; side < int(m_sides.size()); ++side)
                if (piece.onSides >> side & 1 && side != flush && vecDot(left, m_sides[side].normal) > 0)
                    isGone = false;
            if (isGone)
                *isTouched = true;
            else
                uses->push_back({index, use.side, false});
            isWhole = isWhole && !isGone;
        }
    }
    return isWhole;
}

bool ConvexCut::cutFace(const Face& face) {
    if (!face.isPlanar()) {  // it may still be outside the opening, even if its loops aren't
        Outline box;
        // A curved face is accepted only if its whole box is beyond one side; otherwise the kernel
        // must cut it.
        face.addToBBox(&box);
        return isApart(cornersOf(box));
    }
    std::vector<const EdgeLoop*> near;
    for (int i = 0; i < face.getNumLoops(); ++i)
        if (!isApart(*face.getLoop(i)))
            near.push_back(face.getLoop(i));
    if (near.empty())
        return true;
    for (const EdgeLoop* loop : near)
        for (const EdgeUse& use : loop->getUses())
            if (!use.edge->isStraight())
                return false;
    const XYZ corner = near[0]->getUses()[0].start(), normal = face.getNormal(corner);
    const int flush = findFlushSide(corner, normal);
    if (flush >= 0 && vecDot(normal, m_sides[flush].normal) < 0)  // the solid is on the far side and isn't cut
        return true;

    std::vector<Use> uses, past;  // of loops that change, and of those that the cut only touches
    std::vector<const EdgeLoop*> changed;
    bool isTouched = false;
    for (const EdgeLoop* loop : near) {
        const std::size_t before = uses.size();
        // keepOutside has already appended the pieces. Those of a loop that stays whole are moved
        // to `past`, because they must not be chained again but still matter to touchesOnly.
        if (keepOutside(*loop, normal, flush, &uses, &isTouched)) {
            past.insert(past.end(), uses.begin() + before, uses.end());
            uses.resize(before);
        } else {
            changed.push_back(loop);
        }
    }
    // From here on, `uses` holds the old pieces before oldCount and the new edges after it.
    // touchesOnly depends on this division.
    const std::size_t firstNew = m_newEdges.size(), oldCount = uses.size();
    for (int i = 0; i < int(m_sides.size()); ++i)
        if (i != flush)
            addSideOf(face, near, i, flush);
    for (std::size_t i = firstNew; i < m_newEdges.size(); ++i)
        uses.push_back({int(i), 0, true});
    if (touchesOnly(face, near, uses, oldCount, past))
        return false;
    // No piece is gone and no edge was added, so the face keeps its loops. If its neighbour splits
    // a common edge, countPieces takes care of it.
    if (!isTouched && uses.size() == oldCount)
        return true;
    FaceResult& result = resultOf(face);
    result.isTouched = true;
    for (const EdgeLoop* loop : changed)
        result.old[loop - face.getFirstLoop()] = LoopState::Replaced;
    // If nothing remains of the changed loops, there is nothing to chain, and a face without other
    // loops is removed in changeFaces.
    return chain(uses, &result.loops);
}

// All loops of a face are kept unless replaced.
ConvexCut::FaceResult& ConvexCut::resultOf(const Face& face) {
    int& index = m_resultOf[face.getIndex()];
    if (index < 0) {
        index = int(m_results.size());
        m_results.push_back({face.getIndex(), false, std::vector<LoopState>(face.getNumLoops(), LoopState::Kept), {}});
    }
    // The reference is only valid until the next call, which may enlarge the list.
    return m_results[index];
}

// Whether an old corner is on a new edge, or a corner of the opening is on a remaining edge. The solid would then be
// connected by a line only.
bool ConvexCut::touchesOnly(const Face& face, const std::vector<const EdgeLoop*>& near, const std::vector<Use>& uses,
                            std::size_t firstNew, const std::vector<Use>& past) const {
    auto isWithin = [&](const XYZ& point, const Use& use) {
        const XYZ &start = startOf(use), along = endOf(use) - start, from = point - start;
        // The position along the edge must be clear of both ends, because meeting at a corner is
        // no contact in the middle.
        const double size = vecLength(along), place = vecDot(from, along) / size;
        return place > m_eps && place < size - m_eps && vecDist(from, place / size * along) <= m_eps;
    };
    // The cast relies on cutFace, which has sent away all faces that aren't planar.
    const auto& plane = static_cast<const Plane&>(*face.getSurface());
    const double slope = vecDot(plane.getNorm(), m_direction);
    for (const EdgeLoop* loop : near)
        for (const EdgeUse& use : loop->getUses())
            for (std::size_t k = firstNew; k < uses.size(); ++k)
                if (isWithin(use.start(), uses[k]))
                    return true;
    for (std::size_t i = 0; i < firstNew + past.size(); ++i) {
        const Use& old = i < firstNew ? uses[i] : past[i - firstNew];
        // In a loop that stays whole, a common corner with a new edge is such a contact too. In a
        // changed loop it is where old and new edges join.
        for (std::size_t k = firstNew; i >= firstNew && k < uses.size(); ++k)
            if (vecAlmostEqual(startOf(old), startOf(uses[k]), m_eps))
                return true;
        // Follows the corner line of the opening to the plane of the face. With the plane at
        // height 3 and the side starting at height 0, the distance is -3, the slope 1 and the
        // point at height 3. If the face is parallel to the direction, there is no such point.
        for (std::size_t k = 0; std::fabs(slope) > kVecTolerance && k < m_sides.size(); ++k)
            if (isWithin(m_sides[k].start - plane.signedDistance(m_sides[k].start) / slope * m_direction, old))
                return true;
    }
    return false;
}

// Adds new edges where the side intersects the face and the solid is on both sides of it.
void ConvexCut::addSideOf(const Face& face, const std::vector<const EdgeLoop*>& loops, int index, int flush) {
    SideLine line;
    if (!findLine(face, index, &line) || !limitLine(index, flush, &line))
        return;
    const std::vector<double> stops = findStops(line, loops);
    for (std::size_t i = 1; i < stops.size(); ++i) {
        double start = stops[i - 1], end = stops[i];
        if (start < line.from - m_eps || end > line.to + m_eps || end - start <= m_eps ||
            !isInside(line, loops, (start + end) / 2))
            continue;
        // Neighbouring sections inside the face become one edge. With stops at 0, 2 and 5 and
        // material in both sections, a single edge from 0 to 5 is added.
        while (i + 1 < stops.size() && stops[i + 1] <= line.to + m_eps &&
               (stops[i + 1] - end <= m_eps || isInside(line, loops, (end + stops[i + 1]) / 2)))
            end = stops[++i];
        addNewEdge(line, start, end, index, flush);
    }
}

// The intersection of the planes of the face and the side. False if they are parallel.
bool ConvexCut::findLine(const Face& face, int index, SideLine* line) const {
    const Side& side = m_sides[index];
    const auto& plane = static_cast<const Plane&>(*face.getSurface());
    line->normal = face.isReversed() ? -plane.getNorm() : plane.getNorm();
    line->along = vecCross(side.normal, line->normal);  // so that the opening is on its right
    // An error means that there is no direction to normalize, because the planes are parallel.
    if (vecUnit(&line->along))
        return false;
    line->across = vecCross(line->normal, line->along);
    const XYZ inFace = vecCross(line->along, line->normal);
    // Moves the origin of the plane within the face until it is on the side. If it is 3 away and
    // each step takes off 0.5, it moves by 6.
    line->base = plane.getOrigin() - side.away(plane.getOrigin()) / vecDot(inFace, side.normal) * inFace;
    return true;
}

// Limits the line to the part within the other sides. False if there is none.
bool ConvexCut::limitLine(int index, int flush, SideLine* line) const {
    for (int i = 0; i < int(m_sides.size()); ++i) {
        const double slope = vecDot(line->along, m_sides[i].normal), away = m_sides[i].away(line->base);
        // The flush side contains the whole face, so the line would be on it and be rejected as
        // not within.
        if (i == index || i == flush)
            continue;
        if (std::fabs(slope) <= 1e-12) {
            if (away > -m_eps)
                return false;
        } else if (slope > 0 && -away / slope < line->to) {
            line->to = -away / slope;
            line->limits[1] = i;
        } else if (slope < 0 && -away / slope > line->from) {
            line->from = -away / slope;
            line->limits[0] = i;
        }
    }
    return line->to - line->from > m_eps;
}

// The positions at which the line crosses the boundary of the face. Each section between them is either inside or
// outside.
std::vector<double> ConvexCut::findStops(const SideLine& line, const std::vector<const EdgeLoop*>& loops) const {
    std::vector<double> stops{line.from, line.to};
    for (const EdgeLoop* loop : loops)
        for (const EdgeUse& use : loop->getUses()) {
            const double a = vecDot(use.start() - line.base, line.across),
                         b = vecDot(use.end() - line.base, line.across);
            // An edge that starts on the line adds its start. One that only ends there adds
            // nothing, because the next edge of the loop starts at that point.
            if (std::fabs(a) <= m_eps)
                stops.push_back(vecDot(use.start() - line.base, line.along));
            else if (std::fabs(b) > m_eps && (a < 0) != (b < 0))
                stops.push_back(vecDot(use.start() + a / (a - b) * (use.end() - use.start()) - line.base, line.along));
        }
    std::sort(stops.begin(), stops.end());
    return stops;
}

bool ConvexCut::isInside(const SideLine& line, const std::vector<const EdgeLoop*>& loops, double place) const {
    const XYZ point = line.base + place * line.along;
    bool inside = false;
    for (const EdgeLoop* loop : loops)
        for (const EdgeUse& use : loop->getUses()) {  // intersections with a ray perpendicular to the line
            const double a = vecDot(use.start() - point, line.along), b = vecDot(use.end() - point, line.along);
            // Zero counts as positive at both ends, so a ray through a corner meets the two edges
            // there consistently and doesn't count the crossing twice.
            if ((a < 0) == (b < 0))
                continue;
            const double height = vecDot(use.start() - point + a / (a - b) * (use.end() - use.start()), line.across);
            if (std::fabs(height) <= m_eps)
                return false;  // on the boundary itself
            // Only crossings on one side of the line count. An odd number of them means that the
            // point is inside.
            inside = inside != (height > 0);
        }
    return inside;
}

// Also records the corners of the opening at which the edge ends.
void ConvexCut::addNewEdge(const SideLine& line, double start, double end, int index, int flush) {
    const int count = int(m_sides.size());
    // Next to a flush face, a new edge runs along a corner of the opening and takes the place of
    // the upright there. With four sides and flush side 1, side 2 reports corner 2 and side 0
    // reports corner 1.
    const int standsIn = flush < 0                      ? -1
                         : index == (flush + 1) % count ? index
                         : flush == (index + 1) % count ? flush
                                                        : -1;
    m_newEdges.push_back({line.base + start * line.along, line.base + end * line.along, index, -1, standsIn});
    const auto addCorner = [&](int limit, const XYZ& point) {
        if (limit < 0)
            return;
        // With four sides, side 3 limited by side 0 ends at corner 0; limited by side 2, it starts
        // at its own corner 3.
        const int at = limit == (index + 1) % count ? limit : index;  // sides start at their corners
        m_corners[at].push_back({vecDot(point, m_direction), point, vecDot(line.normal, m_direction) < 0});
    };
    // An edge that stops earlier ends at the boundary of the face, where the opening has no
    // corner.
    if (start <= line.from + m_eps)
        addCorner(line.limits[0], m_newEdges.back().start);
    if (end >= line.to - m_eps)
        addCorner(line.limits[1], m_newEdges.back().end);
}

// ---- The opening --------------------------------------------------------------------------------------------------

// If a face contains a corner of the opening, both adjacent sides report it. Two such faces are connected by an edge
// where there was material between them.
bool ConvexCut::joinUprights() {
    bool isSolidKnown = false;
    for (int i = 0; i < int(m_corners.size()); ++i) {
        std::vector<Corner>& corners = m_corners[i];
        std::sort(corners.begin(), corners.end(), [](const Corner& a, const Corner& b) { return a.height < b.height; });
        std::vector<Corner> pierced;
        // Two equal points in a row are the reports of both sides for one face, so the second is
        // skipped. A point reported only once is ignored.
        for (std::size_t k = 0; k < corners.size(); ++k)
            if (k + 1 < corners.size() && vecDist(corners[k].point, corners[k + 1].point) <= m_eps)
                pierced.push_back(corners[k++]);
        // A line along the corner must leave the solid as often as it enters it.
        if (pierced.size() % 2)
            return false;
        for (std::size_t k = 0; k < pierced.size(); k += 2) {
            if (!pierced[k].entersSolid || pierced[k + 1].entersSolid)
                return false;
            // If the line enters at height 0 and leaves at 3, the upright runs from 0 to 3. It
            // belongs to the side before the corner and the one that starts there: for corner 0 of
            // four, sides 3 and 0.
            m_newEdges.push_back(
                {pierced[k].point, pierced[k + 1].point, (i + int(m_sides.size()) - 1) % int(m_sides.size()), i, i});
            isSolidKnown = true;
        }
    }
    // A pair that enters and then leaves already proves that the faces point outwards, which saves
    // computing the volume.
    return isSolidKnown || m_geometry.computeVolume() > 0;  // otherwise the solid may be inside out
}

// Counts the loops along each side of each piece. If a loop no longer uses one, the edge is split, which also affects
// its neighbour.
void ConvexCut::countPieces() {
    // Each piece has two counters, one per direction. Two uses in total mean that faces remain on
    // both sides, one that the opening needs a face there, and none that the piece is gone.
    m_pieceUses.assign(m_pieces.size() * 2, 0);
    for (int e : m_askedEdges)
        for (int side = 0; side < 2; ++side) {
            const EdgeLoop& loop = *m_geometry.getEdge(e)->getLoop(side);
            const Face& face = *loop.getFace();
            // Replaced loops are skipped because their remaining pieces are counted from the new
            // loops below.
            const int result = m_resultOf[face.getIndex()];
            if (result >= 0 && m_results[result].old[&loop - face.getFirstLoop()] == LoopState::Replaced)
                continue;
            for (int k = 0; k < m_piecesOf[e].count; ++k)
                ++m_pieceUses[(m_piecesOf[e].first + k) * 2 + side];
        }
    for (const FaceResult& result : m_results)
        for (const std::vector<Use>& loop : result.loops)
            for (const Use& use : loop)
                if (!use.isNew)
                    ++m_pieceUses[use.item * 2 + use.side];
    m_isSplit.assign(m_piecesOf.size(), false);
    for (int i = 0; i < int(m_pieces.size()); ++i)
        if (countUses(i) < 2 && m_piecesOf[m_pieces[i].edge].count > 1)
            m_isSplit[m_pieces[i].edge] = true;
    for (int e : m_askedEdges)
        for (int side = 0; side < 2 && m_isSplit[e]; ++side) {
            const EdgeLoop& loop = *m_geometry.getEdge(e)->getLoop(side);
            // This may create a result for a face that cutFace left alone, since its loop must now
            // list the pieces instead of the edge.
            LoopState& state = resultOf(*loop.getFace()).old[&loop - loop.getFace()->getFirstLoop()];
            if (state == LoopState::Kept)
                state = LoopState::Split;
        }
}

bool ConvexCut::collectOpen() {
    countPieces();
    std::vector<std::vector<Use>> open(m_sides.size());
    for (int i = 0; i < int(m_pieces.size()); ++i) {
        if (countUses(i) != 1)
            continue;
        // The open piece must be on exactly one side. If it is on none or on two, no single side
        // face could close the solid there.
        int side = 0;
        while (side < int(m_sides.size()) && m_pieces[i].onSides != 1u << side)
            ++side;
        if (side == int(m_sides.size()))
            return false;
        // The side face runs along the piece in the direction that isn't used yet.
        open[side].push_back({i, m_pieceUses[2 * i] ? 1 : 0, false});
    }
    for (int i = 0; i < int(m_newEdges.size()); ++i) {
        const NewEdge& edge = m_newEdges[i];
        // The side uses the edge backwards. An upright also has a next side, which uses it
        // forwards.
        open[edge.side].push_back({i, 1, true});
        if (edge.next >= 0)
            open[edge.next].push_back({i, 0, true});
    }
    for (std::size_t side = 0; side < m_sides.size(); ++side)
        if (!chain(open[side], &m_sideLoops[side]))
            return false;
    return true;
}

// Connects edges into loops. If several edges continue from the same corner, solids touch there, and only the kernel
// can separate them.
bool ConvexCut::chain(const std::vector<Use>& uses, std::vector<std::vector<Use>>* loops) const {
    const int count = int(uses.size());
    std::vector<XYZ> starts;  // contiguous, because each end is compared with all of them
    starts.reserve(count);
    for (const Use& use : uses)
        starts.push_back(startOf(use));
    std::vector<int> next(count, -1);
    std::vector<bool> isReached(count);
    for (int i = 0; i < count; ++i) {
        const XYZ end = endOf(uses[i]);
        for (int k = 0; k < count; ++k)
            if (std::fabs(starts[k].x - end.x) <= m_eps && vecAlmostEqual(starts[k], end, m_eps)) {
                // A second match at either end makes the way ambiguous.
                if (next[i] >= 0 || isReached[k])
                    return false;
                next[i] = k;
                isReached[k] = true;
            }
        if (next[i] < 0)
            return false;
    }
    for (int first = 0; first < count; ++first) {
        if (!isReached[first])
            continue;
        std::vector<Use>& loop = loops->emplace_back();
        // Now each use has exactly one successor and one predecessor, so every walk returns to its
        // start. The flag is cleared to mark uses as taken: the successors 1, 2, 0, 4, 3 give the
        // loops 0-1-2 and 3-4.
        for (int at = first; isReached[at]; at = next[at]) {
            isReached[at] = false;
            loop.push_back(uses[at]);
        }
    }
    return true;
}

// ---- Applying the cut ---------------------------------------------------------------------------------------------

ConvexCut::MadeEdges ConvexCut::makeEdges(GeomEdit* edit) const {
    MadeEdges made;
    made.ofPieces.resize(m_pieces.size());
    for (int e : m_askedEdges) {
        const auto [first, count] = m_piecesOf[e];
        Edge* old = m_geometry.getEdge(e);
        bool isFirst = true;  // the first remaining piece keeps the old edge; the others are copies
        for (int k = first; k < first + count; ++k) {
            Edge*& piece = made.ofPieces[k];
            if (!m_isSplit[e]) {
                // All pieces of an edge that isn't split lead to the same edge; makeLoop removes
                // the repetitions. Pieces that are gone stay null.
                piece = old;
            } else if (countUses(k)) {
                piece = isFirst ? old : edit->addEdge(m_pieces[k].start, m_pieces[k].end);
                if (!isFirst) {
                    // The copies take over the information of the old edge but not its tag, which
                    // stays with the first piece.
                    piece->assignGInfo(*old);
                    piece->setTag(-1);
                }
                isFirst = false;
            }
        }
    }
    for (const NewEdge& edge : m_newEdges)
        made.ofOpening.push_back(edit->addEdge(edge.start, edge.end));
    return made;
}

EdgeLoop ConvexCut::makeLoop(const MadeEdges& made, const std::vector<Use>& steps) const {
    Arr<EdgeUse> result;
    result.reserve(int(steps.size()));
    for (const Use& step : steps) {
        EdgeUse use{step.isNew ? made.ofOpening[step.item] : made.ofPieces[step.item], step.side};
        if (result.empty() || !(result.back() == use))  // the edge wasn't split after all
            result.push_back(use);
    }
    // A loop may begin in the middle of an edge that wasn't split. The uses e1, e2, e1 then become
    // e1, e2.
    if (result.size() > 1 && result[0] == result.back())
        result.pop_back();
    return EdgeLoop(std::move(result));
}

EdgeLoop ConvexCut::splitLoop(const MadeEdges& made, const EdgeLoop& loop) const {
    Arr<EdgeUse> result;
    for (const EdgeUse& use : loop.getUses()) {
        const auto [first, count] = m_piecesOf[use.edge->getIndex()];
        if (!m_isSplit[use.edge->getIndex()])
            result.push_back(use);
        else
            for (int k = 0; k < count; ++k)
                result.push_back({made.ofPieces[use.side ? first + count - 1 - k : first + k], use.side});
    }
    return EdgeLoop(std::move(result), loop.isOuter());
}

// Removes faces of which nothing is left.
void ConvexCut::changeFaces(const MadeEdges& made, bool keepFormerLoops, GeomEdit* edit) const {
    std::vector<Face*> gone;
    std::vector<std::pair<Face*, int>> changed;  // with the number of loops that were kept
    std::vector<char> isKept;
    for (const FaceResult& result : m_results) {
        Face* face = m_geometry.getFace(result.face);
        // The former loops must be saved before changeLoops replaces them. Faces of which merely
        // an edge was split are left out.
        if (keepFormerLoops && result.isTouched)
            GeomEdit::keepFormerLoops(face);
        Arr<EdgeLoop> added;
        isKept.clear();
        // Kept loops stay in place and split ones are rebuilt from the pieces. Replaced ones are
        // dropped, and their successors follow from the chained steps.
        for (int i = 0; i < int(result.old.size()); ++i) {
            isKept.push_back(result.old[i] == LoopState::Kept);
            if (result.old[i] == LoopState::Split)
                added.push_back(splitLoop(made, *face->getLoop(i)));
        }
        for (const std::vector<Use>& steps : result.loops)
            added.push_back(makeLoop(made, steps));
        const int addedCount = added.size();
        GeomEdit::changeLoops(face, isKept, std::move(added));
        if (face->getNumLoops())
            changed.emplace_back(face, face->getNumLoops() - addedCount);
        else
            gone.push_back(face);
    }
    // The old edge still has its full length up to here, although it now stands for its first
    // remaining piece only.
    for (std::size_t k = 0; k < m_pieces.size(); ++k)
        if (made.ofPieces[k] && m_isSplit[m_pieces[k].edge])
            GeomEdit::setEnds(made.ofPieces[k], m_pieces[k].start, m_pieces[k].end);
    // Outer loops and envelopes depend on the shape of the loops, so they are determined after the
    // ends are set.
    for (auto& [face, keptCount] : changed) {
        GeomEdit::markOuterLoops(face, keptCount);
        GeomEdit::updateEnvelope(face);
    }
    // The faces are removed last, since the results refer to them by index.
    for (Face* face : gone)
        edit->consumeFace(face);
}

void ConvexCut::addSides(const MadeEdges& made, const Naming& naming, GeomEdit* edit) const {
    if (naming.nameUprights) {
        std::vector<std::vector<Edge*>> uprights(m_sides.size());
        // This includes the edges along a flush face that stand in for an upright.
        for (std::size_t i = 0; i < m_newEdges.size(); ++i)
            if (m_newEdges[i].corner >= 0)
                uprights[m_newEdges[i].corner].push_back(made.ofOpening[i]);
        naming.nameUprights(uprights);
    }
    // The caller chooses the order in which the faces are created. Sides that meet no material
    // have no loops and get no face.
    for (int side : naming.order) {
        if (m_sideLoops[side].empty())
            continue;
        // The solid is outside the opening, so its new face looks into the opening, against the
        // normal of the side.
        const XYZ &along = m_sides[side].along, normal = -m_sides[side].normal;
        Face* face = edit->addFace(
            SharedConst<Surface>(new Plane(along, vecCross(normal, along), normal, m_sides[side].start)), false);
        naming.nameSide(side, face);
        Arr<EdgeLoop> loops;
        for (const std::vector<Use>& steps : m_sideLoops[side])
            loops.push_back(makeLoop(made, steps));
        GeomEdit::setLoops(face, std::move(loops));
        GeomEdit::markOuterLoops(face);
        GeomEdit::updateEnvelope(face);
    }
}

void ConvexCut::apply(const Naming& naming, bool keepFormerLoops) {
    GeomEdit edit(m_geometry);
    MadeEdges made = makeEdges(&edit);
    changeFaces(made, keepFormerLoops, &edit);
    addSides(made, naming, &edit);
    // New edges that have received a tag by now are left out, so only the others are passed on.
    std::erase_if(made.ofOpening, [](const Edge* edge) { return edge->getTag() != -1; });
    runAlongOlderFace(made.ofOpening);
    finishAndNameEdges(m_geometry);
}
