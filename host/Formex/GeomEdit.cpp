/*
 * Builds and changes the faces and edges of a geometry while keeping their links consistent in
 * both directions. A face's loops list edge uses, and each edge notes for its two sides the face,
 * loop and place that use it, so code that moves a loop or a use has to link it again. Removed
 * faces leave gaps, so that the indices of the others stay valid during a series of changes. At
 * the end, putInOrder closes the gaps, sorts by tag, renumbers and brings the loops into a fixed
 * order.
 */
#include "Formex/GeomEdit.h"

#include "Formex/FaceUV.h"
#include "Formex/GeomGenerator.h"
#include "Ostrel/Trf.h"
#include "Pictal/GCurve.h"

#include <algorithm>
#include <climits>

// ---- Making -------------------------------------------------------------------------------------------------------

Face* GeomEdit::addFace(const SharedConst<Surface>& surface, bool reversed, const FaceHist* history) {
    Owner<Face> made(new Face);
    Face* face = made.get();
    face->m_surface = surface;
    face->m_reversed = reversed;
    face->m_geometry = &m_geometry;
    // The index is the place that the append below will give it; consumeFace and dropFace find the
    // face by it.
    face->m_index = faces(m_geometry).size();
    face->setFlag(NodeFlag::Live);
    if (history && m_geometry.getGenerator())
        m_geometry.getGenerator()->updateForFace(face, *history);
    faces(m_geometry).append(std::move(made));
    return face;
}

Edge* GeomEdit::addEdge(const XYZ& start, const XYZ& end, const SharedConst<GCurve>& curve, const EdgeHist* history) {
    Owner<Edge> made(new Edge(start, end, curve));
    Edge* edge = made.get();
    edge->m_index = edges(m_geometry).size();
    if (history && m_geometry.getGenerator())
        m_geometry.getGenerator()->updateForEdge(edge, *history);
    edges(m_geometry).append(std::move(made));
    return edge;
}

// Turns the edge round without changing the direction of any loop: the uses change sides, and the
// loops' entries are updated to match. The curve is shared and constant, so a flipped copy
// replaces it.
void GeomEdit::flip(Edge* edge) {
    std::swap(edge->m_ends[0], edge->m_ends[1]);
    if (edge->m_curve) {
        Owner<GCurve> turned = edge->m_curve->copy();
        turned->flip();
        edge->m_curve.reset(turned.release());
    }
    std::swap(edge->m_uses[0], edge->m_uses[1]);
    for (int side = 0; side < 2; ++side)
        if (const Edge::Use& use = edge->m_uses[side]; use.face)
            use.face->m_loops[use.loop].m_edges[use.place].side = side;
}

// Writes the back references from the edges to this loop. Needed whenever the loop's index or the
// places of its uses change, as joinFaces and flip find their way by them.
void GeomEdit::linkLoop(Face* face, int index) {
    EdgeLoop& loop = face->m_loops[index];
    loop.m_face = face;
    int place = 0;
    for (const EdgeUse& use : loop.m_edges)
        use.edge->m_uses[use.side] = {face, index, place++};
}

void GeomEdit::unlinkLoop(Face* face, const EdgeLoop& loop) {
    // The side may already have been taken over by another face, whose link must survive.
    for (const EdgeUse& use : loop.m_edges)
        if (use.edge->m_uses[use.side].face == face)
            use.edge->m_uses[use.side] = Edge::Use();
}

void GeomEdit::linkLoops(Face* face) {
    for (int i = 0; i < face->m_loops.size(); ++i)
        linkLoop(face, i);
}

void GeomEdit::setLoops(Face* face, Arr<EdgeLoop> loops) {
    for (const EdgeLoop& loop : face->m_loops)
        unlinkLoop(face, loop);
    // The old loops are unlinked before this and the new ones linked after it, so an edge side
    // that occurs in both ends up linked.
    face->m_loops.swap(loops);
    face->m_isInOrder = false;
    linkLoops(face);
}

// Expects one entry in isKept for each present loop. Kept loops move up to fill the gaps: with 1,
// 0, 1, the third loop gets index 1 and is linked again. Added loops are linked last, so they can
// reuse edge sides of the dropped ones.
void GeomEdit::changeLoops(Face* face, const std::vector<char>& isKept, Arr<EdgeLoop> added) {
    Arr<EdgeLoop>& loops = face->m_loops;
    int count = 0;
    for (int i = 0; i < loops.size(); ++i) {
        if (!isKept[i]) {
            unlinkLoop(face, loops[i]);
            continue;
        }
        if (count != i) {
            loops[count] = std::move(loops[i]);
            linkLoop(face, count);
        }
        ++count;
    }
    loops.resize(count);
    for (EdgeLoop& loop : added) {
        loops.push_back(std::move(loop));
        linkLoop(face, count++);
    }
    face->m_isInOrder = false;
}

// Flattens the loops into numbers: the outer flag, the count of uses, then index * 2 + side for
// each use. Side 1 of edge 5 gives 11. The result holds only as long as the edges keep their
// indices.
void GeomEdit::storeLoops(Face* face) {
    face->m_storedLoops.clear();
    for (const EdgeLoop& loop : face->m_loops) {
        face->m_storedLoops.push_back(loop.m_isOuter);
        face->m_storedLoops.push_back(loop.m_edges.size());
        for (const EdgeUse& use : loop.m_edges)
            face->m_storedLoops.push_back(use.edge->m_index * 2 + use.side);
    }
}

void GeomEdit::transform(const OwnerArr<Edge>& edges, Face* const* faces, int faceCount, const Trf& trf) {
    bool isMirrored = false;
    trf.isConformal(nullptr, &isMirrored);
    for (Edge* edge : edges) {
        edge->transform(trf);
        // An edge with a face on just one side would otherwise keep an outdated link there, since
        // linkLoops writes only the sides in use.
        if (isMirrored)  // the edge keeps its ends, so its faces are swapped
            std::swap(edge->m_uses[0], edge->m_uses[1]);
    }
    for (int i = 0; i < faceCount; ++i) {
        Face* face = faces[i];
        if (face->m_surface) {
            Owner<Surface> moved = face->m_surface->copy();
            moved->transform(trf);
            face->m_surface.reset(moved.release());
        }
        for (EdgeLoop& loop : face->m_loops) {
            if (!isMirrored)
                break;
            // Mirroring turns the loops' direction round, so both the order of the uses and their
            // sides are reversed. The first edge may then be a different one, hence the cleared
            // flags.
            std::reverse(loop.m_edges.begin(), loop.m_edges.end());
            for (EdgeUse& use : loop.m_edges)
                use.side = 1 - use.side;
            loop.m_isInOrder = face->m_isInOrder = false;
        }
        linkLoops(face);
        face->transformContent(trf);
        if (!face->m_formerLoops)
            continue;
        Owner<FormerLoops> former(new FormerLoops(*face->m_formerLoops));
        for (FormerLoops::Loop& loop : former->loops)
            for (auto& [start, curve] : loop.edges) {
                start = trf.mapPoint(start);
                // A straight edge has no curve, so moving its start is enough.
                if (Owner<GCurve> moved = curve ? curve->copy() : nullptr) {
                    moved->transform(trf);
                    curve.reset(moved.release());
                }
            }
        face->m_formerLoops.reset(former.release());
    }
}

// Merges other into face by tracing the boundary around both and leaving out the edges between
// them. Two squares with one common edge give a single loop of six uses. A loop made up only of
// edges in between, such as a hole that other fills exactly, disappears.
void GeomEdit::joinFaces(Face* face, Face* other) {
    auto isBetween = [&](const EdgeUse& use) {
        return use.edge->getFace(1 - use.side) == face || use.edge->getFace(1 - use.side) == other;
    };
    // Relies on the old links, so neither face's loops may change until tracing is finished.
    auto next = [](const EdgeUse& use) {
        const Edge::Use& at = use.edge->m_uses[use.side];
        const Arr<EdgeUse>& uses = at.face->m_loops[at.loop].m_edges;
        return uses[(at.place + 1) % uses.size()];
    };
    Arr<EdgeLoop> loops;
    std::vector<EdgeUse> done;
    for (const Face* source : {face, other})
        for (const EdgeLoop& loop : source->m_loops)
            for (const EdgeUse& first : loop.m_edges) {
                // Skipping uses already traced makes each new loop appear once, whichever of its
                // edges is met first.
                if (isBetween(first) || std::find(done.begin(), done.end(), first) != done.end())
                    continue;
                Arr<EdgeUse> uses;
                for (EdgeUse at = first; uses.empty() || !(at == first);) {
                    uses.push_back(at);
                    done.push_back(at);
                    // Repeats because the use after the crossing can lie between the faces too, as
                    // when several common edges meet in a row.
                    for (at = next(at); isBetween(at);)  // crosses over and continues on the other side
                        at = next({at.edge, 1 - at.side});
                }
                // The outer flag is provisional; markOuterLoops sets it once the loops belong to
                // the face.
                loops.push_back(EdgeLoop(std::move(uses), true));
            }
    setLoops(other, {});
    setLoops(face, std::move(loops));
    markOuterLoops(face);
    updateEnvelope(face);
    consumeFace(other);
}

// Replaces the loops and own edges of face by those of other, which is destroyed on return. The
// old loops are unlinked first, while their edges are still in place. Outer flags are taken over
// as they are.
void GeomEdit::takeBoundary(Face* face, Owner<Face> other) {
    Arr<EdgeLoop> loops;
    loops.swap(other->m_loops);
    setLoops(face, {});
    face->m_ownEdges.swap(other->m_ownEdges);
    setLoops(face, std::move(loops));
    updateEnvelope(face);
    storeLoops(face);
}

// ---- Removing -----------------------------------------------------------------------------------------------------

void GeomEdit::consumeFace(Face* face) {
    // Has to come before the loops are cleared, or there would be nothing to record.
    keepFormerLoops(face);
    setLoops(face, {});
    face->setFlag(NodeFlag::Live, false);
    consumed(m_geometry).append(faces(m_geometry).release(face->m_index));
}

// Unlike consumeFace, keeps nothing: the released owner is discarded, so the face is deleted and
// pointers to it become invalid.
void GeomEdit::dropFace(Face* face) {
    setLoops(face, {});
    faces(m_geometry).release(face->m_index);
}

// Deletes the edges that no face uses on either side. Closing the gaps shifts the remaining edges,
// whose indices are outdated until renumber runs.
void GeomEdit::dropLooseEdges() {
    OwnerArr<Edge>& all = edges(m_geometry);
    bool anyGone = false;
    for (int i = 0; i < all.size(); ++i) {
        const Edge* edge = all[i];
        if (edge && (edge->m_uses[0].face || edge->m_uses[1].face))
            continue;
        all.ownerAt(i).reset();
        anyGone = true;
    }
    if (anyGone)
        all.removeNulls();
}

// The first record wins; later calls leave it alone. Curves of uses on side 1 are flipped so that
// each runs in the direction of the loop, from the stored start to the start of the next entry.
void GeomEdit::keepFormerLoops(Face* face) {
    if (face->m_formerLoops)
        return;
    Owner<FormerLoops> former(new FormerLoops);
    for (const EdgeLoop& loop : face->m_loops) {
        FormerLoops::Loop& kept = former->loops.emplace_back();
        kept.isOuter = loop.m_isOuter;
        for (const EdgeUse& use : loop.m_edges) {
            SharedConst<GCurve> curve = use.edge->getSharedCurve();
            if (curve && use.side == 1) {
                Owner<GCurve> turned = curve->copy();
                turned->flip();
                curve.reset(turned.release());
            }
            kept.edges.emplace_back(use.start(), curve);
        }
    }
    face->m_formerLoops.reset(former.release());
}

void GeomEdit::dropFormerLoops(Face* face) { face->m_formerLoops.reset(); }

void GeomEdit::setFormerLoops(Face* face, Owner<FormerLoops> loops) { face->m_formerLoops.reset(loops.release()); }

// ---- Finishing ----------------------------------------------------------------------------------------------------

void GeomEdit::markOuterLoops(Face* face, int first) {
    for (int i = first; i < face->m_loops.size(); ++i)
        face->m_loops[i].m_isOuter = isOuterLoop(*face, face->m_loops[i]);
}

void GeomEdit::updateEnvelope(Face* face) {
    Envelope envelope = computeEnvelope(*face);
    if (!face->m_surface || face->m_surface->getEnvelope() == envelope)
        return;
    if (!face->m_surface.isShared()) {  // not used by any other face
        const_cast<Surface*>(face->m_surface.get())->setEnvelope(envelope);
        return;
    }
    // Other faces use the same surface and must keep their envelope, so this face gets its own
    // copy.
    Owner<Surface> changed = face->m_surface->copy(false);
    changed->setEnvelope(envelope);
    face->m_surface.reset(changed.release());
}

// Expects arrays without gaps, as null entries would be dereferenced.
void GeomEdit::renumber(GeomBody& body) {
    for (int i = 0; i < body.faces.size(); ++i)
        body.faces[i]->m_index = i;
    for (int i = 0; i < body.edges.size(); ++i)
        body.edges[i]->m_index = i;
}

namespace {
// Nodes without a tag go last; the stable sort keeps them in their present order.
int rank(const GNode* node) { return node->getTag() < 0 ? INT_MAX : node->getTag(); }

// Existing nodes are sorted already; only new ones at the end aren't.
template <class T>
void sortById(OwnerArr<T>& nodes) {
    auto less = [](const T* a, const T* b) { return rank(a) < rank(b); };
    const int count = nodes.size();
    int added = 1;
    // Finds the end of the sorted part. For tags 1, 4, 7, 3, 5, it stops at 3, the lowest new tag,
    // which belongs after 1. So only 4, 7 and 3, 5 are taken out and merged to 3, 4, 5, 7.
    while (added < count && !less(nodes[added], nodes[added - 1]))
        ++added;
    if (added >= count)
        return;
    const T* lowest = nodes[added];
    for (int i = added + 1; i < count; ++i)
        lowest = less(nodes[i], lowest) ? nodes[i] : lowest;
    int first = added;  // everything before it stays in place
    while (first > 0 && less(lowest, nodes[first - 1]))
        --first;
    std::vector<T*> sorted;
    sorted.reserve(count - first);
    for (int i = first; i < count; ++i)
        sorted.push_back(nodes.release(i).release());
    std::stable_sort(sorted.begin() + (added - first), sorted.end(), less);
    std::inplace_merge(sorted.begin(), sorted.begin() + (added - first), sorted.end(), less);
    for (int i = first; i < count; ++i)
        nodes.ownerAt(i).reset(sorted[i - first]);
}
}  // namespace

// Makes the next putInOrder look again at the loops on both sides of the edge.
void GeomEdit::putOutOfOrder(Edge* edge) {
    for (const Edge::Use& use : edge->m_uses)
        if (use.face) {
            use.face->m_isInOrder = false;
            use.face->m_loops[use.loop].m_isInOrder = false;
        }
}

// Lets each loop start at its edge with the lowest index, so 7, 3, 9 becomes 3, 9, 7, then puts
// outer loops first and sorts by first edge. The edges must be renumbered beforehand. Rotating
// changes places and sorting changes loop indices, so both need new links.
void GeomEdit::orderLoops(Face* face, bool idsChanged) {
    Arr<EdgeLoop>& loops = face->m_loops;
    for (int i = 0; i < loops.size(); ++i) {
        if (std::exchange(loops[i].m_isInOrder, true) && !idsChanged)
            continue;
        Arr<EdgeUse>& uses = loops[i].m_edges;
        auto lowest = std::min_element(uses.begin(), uses.end(), [](const EdgeUse& a, const EdgeUse& b) {
            return a.edge->m_index < b.edge->m_index;
        });
        if (lowest == uses.begin())
            continue;
        std::rotate(uses.begin(), lowest, uses.end());
        linkLoop(face, i);
    }
    auto less = [](const EdgeLoop& a, const EdgeLoop& b) {
        if (a.m_isOuter != b.m_isOuter)
            return a.m_isOuter;
        return !a.m_edges.empty() && !b.m_edges.empty() && a.m_edges[0].edge->m_index < b.m_edges[0].edge->m_index;
    };
    if (std::is_sorted(loops.begin(), loops.end(), less))
        return;
    std::stable_sort(loops.begin(), loops.end(), less);
    linkLoops(face);
}

void GeomEdit::putInOrder(bool idsChanged) {
    GeomBody& body = m_geometry.m_body;
    // Taken-out faces leave null entries, which sorting and renumbering can't handle.
    body.faces.removeNulls();
    sortById(body.faces);
    sortById(body.edges);
    renumber(body);
    for (Face* face : body.faces) {
        face->m_geometry = &m_geometry;
        if (!std::exchange(face->m_isInOrder, true) || idsChanged)
            orderLoops(face, idsChanged);
    }
    if (m_geometry.getGenerator())
        m_geometry.getGenerator()->forgetNodes();
}
