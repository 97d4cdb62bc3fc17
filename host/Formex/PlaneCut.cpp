// Cuts solids by a plane. If the plane only meets planar faces, each face is clipped separately: the rest of its loops
// is connected along the cut, and edges that then lack a second face bound the new face. Everything is planned before
// the solid is changed, so cuts that can't be made this way can still be left to the kernel. Open shells are clipped in
// the same way and stay open.
#include "Formex/BadInput.h"
#include "Formex/CurveLoop.h"
#include "Formex/CutKeeper.h"
#include "Formex/EdgeNames.h"
#include "Formex/GeomEdit.h"
#include "Formex/OpenShells.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "Pictal/GLine.h"

#include <algorithm>
#include <map>

namespace {
// A step of a loop: an edge of the solid, or a new one along the cut.
struct Step {
    // Index into the geometry's edges, or into m_newEdges if isNew is set.
    int edge;
    // 0 runs from the edge's start to its end, 1 runs back.
    int side;
    bool isNew = false;
};
// Also holds the shortened ends of existing edges in m_trimmed.
struct NewEdge {
    XYZ start, end;
};

// plan() reads the geometry and fills the members, and apply() then carries the plan out. Call
// plan() once per object, since it appends to m_sides and m_faceSides, and call apply() only after
// Outcome::Cut, because the other outcomes leave the loops unplanned or incomplete. The geometry
// must not change in between, as steps refer to edges and faces by index.
class PlaneCutter {
public:
    PlaneCutter(Geometry& geometry, const Plane& plane, bool isShell)
        : m_geometry(geometry), m_plane(plane), m_isShell(isShell), m_eps(geometry.getEpsCntrl().getVertexEps()) {}

    // Nothing: no part is in front of the plane. Everything: no part is behind it. NeedsKernel:
    // the plan was given up, with the solid still untouched.
    enum class Outcome { Nothing, Everything, Cut, NeedsKernel };
    Outcome plan() {
        bool anyKept = false, anyGone = false;
        for (int i = 0; i < m_geometry.getNumEdges(); ++i) {
            if (!classify(*m_geometry.getEdge(i)))
                return Outcome::NeedsKernel;
            anyKept = anyKept || m_sides[2 * i] < 0 || m_sides[2 * i + 1] < 0;
            anyGone = anyGone || m_sides[2 * i] > 0 || m_sides[2 * i + 1] > 0;
        }
        // Rings and elbows extend beyond their edges.
        for (int i = 0; i < m_geometry.getNumFaces(); ++i) {
            // Other surfaces get 0 here, so clip() judges them by their edges alone. The entry is
            // pushed for them too, because m_faceSides is indexed by face.
            const Face& face = *m_geometry.getFace(i);
            const int side = face.surfaceType() == SurfaceType::Other ? sideOf(face.getReach(m_plane.getNorm())) : 0;
            if (side == kBoth)
                return Outcome::NeedsKernel;
            m_faceSides.push_back(side);
            anyKept = anyKept || side < 0;
            anyGone = anyGone || side > 0;
        }
        // Tested before anyKept, so a body that lies entirely in the plane is left as it is and
        // not removed.
        if (!anyGone)
            return Outcome::Nothing;
        if (!anyKept)
            return Outcome::Everything;
        m_loops.resize(m_geometry.getNumFaces());
        for (int i = 0; i < m_geometry.getNumFaces(); ++i)
            if (!clip(*m_geometry.getFace(i)))
                return Outcome::NeedsKernel;
        // Only a solid needs its cut closed by a new face. A shell is done once its faces are
        // clipped.
        return m_isShell || closeCut() ? Outcome::Cut : Outcome::NeedsKernel;
    }

    // Carries out the plan in the order edges, loops, removed faces, new face. The loops can only
    // be built once the new edges exist, and the cut face shares those edges with the clipped
    // faces.
    Face* apply(const FaceHist* history, bool keepFormerLoops) {  // returns the new face; null for a shell
        GeomEdit edit(m_geometry);
        for (const auto& [edge, ends] : m_trimmed)
            GeomEdit::setEnds(m_geometry.getEdge(edge), ends.start, ends.end);
        std::vector<Edge*> newEdges;
        // Added in the order of m_newEdges, so that a new step's index also fits this list.
        for (const NewEdge& edge : m_newEdges)
            newEdges.push_back(edit.addEdge(edge.start, edge.end));
        auto usesOf = [&](const std::vector<Step>& steps) {
            Arr<EdgeUse> uses;
            for (const Step& step : steps)
                uses.push_back({step.isNew ? newEdges[step.edge] : m_geometry.getEdge(step.edge), step.side});
            return uses;
        };
        // Taken before faces are added or consumed, so that index i still belongs to m_loops[i].
        const int faceCount = m_geometry.getNumFaces();
        std::vector<Face*> gone;
        for (int i = 0; i < faceCount; ++i) {
            Face* face = m_geometry.getFace(i);
            // A whole face has no crossing edges, so its loops and envelope stay valid.
            if (m_loops[i].isWhole)
                continue;
            // Neither whole nor any loops left: the face was in front of the plane. It is only
            // noted here, because consuming it at once could shift the indices of the faces still
            // to come.
            if (m_loops[i].loops.empty()) {
                gone.push_back(face);
                continue;
            }
            if (keepFormerLoops)
                GeomEdit::keepFormerLoops(face);
            Arr<EdgeLoop> loops;
            for (const std::vector<Step>& steps : m_loops[i].loops)
                loops.push_back(EdgeLoop(usesOf(steps)));
            GeomEdit::setLoops(face, std::move(loops));
            GeomEdit::markOuterLoops(face);
            GeomEdit::updateEnvelope(face);
        }
        for (Face* face : gone)
            edit.consumeFace(face);
        if (m_isShell) {
            finishAndNameEdges(m_geometry);
            return nullptr;
        }
        // The kept part is behind the plane, so the plane's own normal already points out of the
        // solid.
        Face* cut = edit.addFace(SharedConst<Surface>(m_plane.copy(false).release()), false, history);
        Arr<EdgeLoop> loops;
        for (const std::vector<Step>& steps : m_cutLoops)
            loops.push_back(EdgeLoop(usesOf(steps)));
        GeomEdit::setLoops(cut, std::move(loops));
        GeomEdit::markOuterLoops(cut);
        GeomEdit::updateEnvelope(cut);
        runAlongOlderFace(newEdges);
        finishAndNameEdges(m_geometry);
        return cut;
    }

private:
    // -1: kept, 0: on the plane, 1: removed.
    static constexpr int kBoth = 2;
    // Compares a range along the plane's normal with the plane's place on it. With the plane at 5,
    // a range of 2 to 5 gives -1, 5 to 8 gives 1, 5 to 5 gives 0 and 2 to 8 gives kBoth. Touching
    // within the tolerance doesn't count as crossing.
    int sideOf(const Reach& reach) const {
        const double place = vecDot(m_plane.getOrigin(), m_plane.getNorm());
        const bool isKept = reach.low<place - m_eps, isGone = reach.high> place + m_eps;
        return isKept && isGone ? kBoth : isGone - isKept;
    }
    // False if a curved edge crosses the plane.
    bool classify(const Edge& edge) {
        if (!edge.isStraight()) {
            // Both entries get the side of the whole curve, even if one of its ends is on the
            // plane. A curved edge therefore doesn't look like a crossing one later, and
            // crossingOf() isn't called for it.
            const int side = sideOf(edge.getReach(m_plane.getNorm()));
            m_sides.insert(m_sides.end(), 2, side);  // it touches the plane at most
            return side != kBoth;
        }
        // Each edge must add exactly two entries, since they are found by twice the edge's index.
        for (int end = 0; end < 2; ++end) {
            double away = m_plane.signedDistance(edge.getVertex(end));
            m_sides.push_back(away > m_eps ? 1 : away < -m_eps ? -1 : 0);
        }
        return true;
    }
    // Here end 0 is where the use starts, not where the edge starts: for a reversed use the two
    // entries are swapped.
    int sideOf(const EdgeUse& use, int end) const {
        return m_sides[2 * use.edge->getIndex() + (use.side ? 1 - end : end)];
    }

    // Interpolates between the distances of both ends. With -2 at the start and 6 at the end, the
    // crossing is at -2 / (-2 - 6) = 0.25 of the edge. The ends must be on opposite sides, or the
    // divisor could be zero. It works in the edge's own direction and not the use's, so each face
    // at the edge gets exactly the same point and stores the same trimmed ends.
    XYZ crossingOf(const Edge& edge) {
        const XYZ &a = edge.getVertex(0), &b = edge.getVertex(1);
        double from = m_plane.signedDistance(a), to = m_plane.signedDistance(b);
        XYZ crossing = a + from / (from - to) * (b - a);
        const bool keepsStart = from < 0;
        m_trimmed[edge.getIndex()] = keepsStart ? NewEdge{a, crossing} : NewEdge{crossing, b};
        return crossing;
    }

    // The rest of a loop between two points on the plane.
    struct Chain {
        // Where the new edges attach: one arrives at start, another leaves from end. Both are on
        // the plane within the tolerance.
        XYZ start, end;
        std::vector<Step> steps;
    };

    // Plans what remains of one face: all of it, nothing, or loops closed along the cut. False
    // means that the kernel has to make the cut.
    bool clip(const Face& face) {
        FaceLoops& result = m_loops[face.getIndex()];
        bool anyKept = m_faceSides[face.getIndex()]<0, anyGone = m_faceSides[face.getIndex()]> 0;
        for (int i = 0; i < face.getNumLoops(); ++i)
            for (const EdgeUse& use : face.getLoop(i)->getUses()) {
                anyKept = anyKept || sideOf(use, 0) < 0 || sideOf(use, 1) < 0;
                anyGone = anyGone || sideOf(use, 0) > 0 || sideOf(use, 1) > 0;
            }
        if (!face.isPlanar()) {  // a curved face must not cross the plane
            // With corners on both sides, or on neither, the result can't be told from the edges,
            // so the cut is left to the kernel.
            result.isWhole = anyKept;
            return anyKept != anyGone;
        }
        const auto& plane = static_cast<const Plane&>(*face.getSurface());
        const XYZ normal = face.isReversed() ? -plane.getNorm() : plane.getNorm();
        if (!anyKept && !anyGone) {  // the face is in the plane; the solid is behind or in front of it
            // If the face looks the same way as the cutting plane, the solid is behind it and the
            // face stays as a boundary. If it looks the other way, its solid is in front and goes.
            // A shell has no such side, so the face is kept.
            result.isWhole = m_isShell || vecDot(normal, m_plane.getNorm()) > 0;
            return true;
        }
        if (!anyGone || !anyKept) {
            result.isWhole = anyKept;
            return true;
        }
        // For a face with normal z and a plane with normal x, this is z × x = y. Seen from above,
        // the left of y is -x, which is the kept side. The face has corners on both sides here, so
        // it isn't parallel to the plane and the product isn't zero.
        const XYZ along = vecCross(normal, m_plane.getNorm()).unit();  // with the kept part on the left
        std::vector<Chain> chains;
        for (int i = 0; i < face.getNumLoops(); ++i)
            cutLoop(*face.getLoop(i), along, &chains, &result.loops);
        // Must be read before joinChains() adds edges, so that touchesCut() looks only at those of
        // this face.
        const std::size_t firstNew = m_newEdges.size();
        return joinChains(chains, along, &result.loops) && !touchesCut(face, firstNew);
    }

    // Whether a remaining corner is on a new edge. The solid would then be connected by a line only.
    bool touchesCut(const Face& face, std::size_t firstNew) const {
        for (int i = 0; i < face.getNumLoops() && firstNew < m_newEdges.size(); ++i)
            for (const EdgeUse& use : face.getLoop(i)->getUses())
                for (std::size_t k = firstNew; sideOf(use, 0) == 0 && k < m_newEdges.size(); ++k)
                    if (vecDot(use.start() - m_newEdges[k].start, m_newEdges[k].end - use.start()) > m_eps * m_eps &&
                        !vecAlmostEqual(use.start(), m_newEdges[k].start, m_eps) &&
                        !vecAlmostEqual(use.start(), m_newEdges[k].end, m_eps))
                        return true;
        return false;
    }

    // Sorts the edges of a loop into kept and dropped ones, shortening those that cross. A loop
    // that is kept entirely goes to whole. Otherwise each unbroken run of kept edges becomes a
    // chain, for joinChains() to close.
    void cutLoop(const EdgeLoop& loop, const XYZ& along, std::vector<Chain>* chains,
                 std::vector<std::vector<Step>>* whole) {
        // reachesStart and reachesEnd are false where the edge was shortened at the plane, so that
        // it no longer connects to its neighbour there.
        struct Part {
            Step step;
            XYZ start, end;
            bool isKept, reachesStart, reachesEnd;
        };
        std::vector<Part> parts;
        for (const EdgeUse& use : loop.getUses()) {
            const int from = sideOf(use, 0), to = sideOf(use, 1);
            Part part{{use.edge->getIndex(), use.side}, use.start(), use.end(), true, true, true};
            // An edge on the plane belongs to the kept part only if it runs in the direction of
            // the cut, with that part on its left. In the other direction it bounds the removed
            // part.
            if (from == 0 && to == 0)
                part.isKept = vecDot(use.end() - use.start(), along) > 0;
            else if (from >= 0 && to >= 0)
                part.isKept = false;
            else if (from > 0)
                part.start = crossingOf(*use.edge), part.reachesStart = false;
            else if (to > 0)
                part.end = crossingOf(*use.edge), part.reachesEnd = false;
            parts.push_back(part);
        }
        const int count = int(parts.size());
        int first = 0;  // the start of a chain
        // Looks for a kept edge that isn't connected to the one before it. The index wraps around,
        // so the last edge counts as the one before the first.
        while (first < count &&
               !(parts[first].isKept && (!parts[first].reachesStart || !parts[(first + count - 1) % count].isKept ||
                                         !parts[(first + count - 1) % count].reachesEnd)))
            ++first;
        // No such edge means that all edges are kept or none: if one were kept, the one before it
        // would be too, and so on around the loop. The first edge therefore speaks for all.
        if (first == count) {
            if (parts[0].isKept) {
                std::vector<Step>& steps = whole->emplace_back();
                for (const Part& part : parts)
                    steps.push_back(part.step);
            }
            return;
        }
        bool isOpen = false;
        // Starting at a real break keeps a chain in one piece if it runs past the loop's first
        // edge.
        for (int i = 0; i < count; ++i) {
            const Part& part = parts[(first + i) % count];
            if (!part.isKept) {
                isOpen = false;
                continue;
            }
            if (!isOpen || !part.reachesStart)
                chains->push_back({part.start, part.end, {}});
            chains->back().steps.push_back(part.step);
            chains->back().end = part.end;
            isOpen = part.reachesEnd;
        }
    }

    // Connects each chain along the cut to the next one.
    bool joinChains(const std::vector<Chain>& chains, const XYZ& along, std::vector<std::vector<Step>>* loops) {
        struct End {
            double place;
            int chain;
            bool isStart;
        };
        // Two entries per chain, so the count is even and the pairs below use them up.
        std::vector<End> ends;
        for (int i = 0; i < int(chains.size()); ++i) {
            ends.push_back({vecDot(chains[i].start, along), i, true});
            ends.push_back({vecDot(chains[i].end, along), i, false});
        }
        // Along the cut, a new edge leaves the end of one chain and arrives at the start of
        // another. With ends at 0 and 4 and starts at 3 and 7, the new edges are 0 to 3 and 4 to
        // 7.
        std::sort(ends.begin(), ends.end(), [](const End& a, const End& b) { return a.place < b.place; });
        std::vector<int> next(chains.size(), -1);
        for (std::size_t i = 0; i + 1 < ends.size(); i += 2) {
            // If several ends are at the same point, the matching one must come first.
            for (std::size_t k = i; k < i + 2; ++k) {
                std::size_t fit = k;
                while (fit < ends.size() && ends[fit].isStart != (k != i) && ends[fit].place <= ends[k].place + m_eps)
                    ++fit;
                if (fit == ends.size() || ends[fit].isStart != (k != i))
                    return false;
                // Moves the fitting entry to k and keeps the order of those it passes.
                std::rotate(ends.begin() + k, ends.begin() + fit, ends.begin() + fit + 1);
            }
            // By now the first of the pair is a chain's end and the second a chain's start. Each
            // chain has one of each, so it gets exactly one successor and is the successor of
            // exactly one.
            next[ends[i].chain] = ends[i + 1].chain;
        }
        std::vector<bool> isDone(chains.size());
        for (int i = 0; i < int(chains.size()); ++i) {
            if (isDone[i])
                continue;
            std::vector<Step>& steps = loops->emplace_back();
            // Because of that, following next leads back to chain i and the loop closes. A single
            // chain is its own successor and is closed by one edge.
            for (int at = i; !isDone[at]; at = next[at]) {
                isDone[at] = true;
                steps.insert(steps.end(), chains[at].steps.begin(), chains[at].steps.end());
                const XYZ &from = chains[at].end, &to = chains[next[at]].start;
                // The chains already meet in a corner on the plane, and an edge there would have
                // no length.
                if (vecDist(from, to) <= m_eps)
                    continue;
                // The index is taken before the edge is added. The clipped face uses side 0, which
                // leaves side 1 to the cut face in collectOpen().
                steps.push_back({int(m_newEdges.size()), 0, true});
                m_newEdges.push_back({from, to});
            }
        }
        return true;
    }

    // The cut is bounded by edges that now have only one face, in reverse direction.
    bool closeCut() {
        std::vector<Open> open;
        if (!collectOpen(&open))
            return false;
        double area = 0;
        bool isCurved = false;
        // Each edge that isn't used yet starts another loop, so a cut may consist of several
        // outlines and holes.
        for (Open& first : open) {
            double loopArea = 0;
            if (first.isUsed)
                continue;
            if (!followLoop(&open, &first, &loopArea, &isCurved))
                return false;
            // The area is a sum of signed triangles from the loop's first point: a square with
            // sides of 2 gives 0 + 2 + 2 + 0 = 4. Curved edges count as chords only, so once one
            // was found the area proves nothing and isn't tested.
            if (!isCurved && std::fabs(loopArea) <= m_eps)
                return false;  // a sharp edge of the solid touches the plane
            area += loopArea;
        }
        // Outlines count positive about the plane's normal and holes negative, so a negative sum
        // means reversed faces. With curved edges, the volume of the still uncut solid decides
        // instead. Written as !(x > 0), the test also catches NaN.
        if (isCurved ? !(m_geometry.computeVolume() > 0) : area < 0)
            return false;  // the solid is inside out
        // Without a loop there is nothing to bound a new face, so the kernel has to decide.
        return !m_cutLoops.empty();
    }
    // An edge in the direction in which the cut face will use it, opposite to that of its
    // remaining face.
    struct Open {
        Step step;
        XYZ start, end;
        bool isUsed = false;
    };
    // How often each side of each edge is used by faces.
    std::vector<int> countUses() const {
        // Counts as if the plan were already carried out. Whole faces are read from the solid,
        // clipped ones from their planned loops, and removed ones have neither and add nothing.
        // New edges are left out, since collectOpen() takes each of them as open anyway.
        std::vector<int> uses(m_geometry.getNumEdges() * 2);
        for (int i = 0; i < m_geometry.getNumFaces(); ++i) {
            if (m_loops[i].isWhole)
                for (int k = 0; k < m_geometry.getFace(i)->getNumLoops(); ++k)
                    for (const EdgeUse& use : m_geometry.getFace(i)->getLoop(k)->getUses())
                        ++uses[2 * use.edge->getIndex() + use.side];
            for (const std::vector<Step>& steps : m_loops[i].loops)
                for (const Step& step : steps)
                    if (!step.isNew)
                        ++uses[2 * step.edge + step.side];
        }
        return uses;
    }
    bool collectOpen(std::vector<Open>* open) const {
        // The clipped face runs from start to end, so the cut face runs from end to start.
        for (int i = 0; i < int(m_newEdges.size()); ++i)
            open->push_back({{i, 1, true}, m_newEdges[i].end, m_newEdges[i].start});
        const std::vector<int> uses = countUses();
        for (int i = 0; i < m_geometry.getNumEdges(); ++i)
            if (uses[2 * i] != uses[2 * i + 1]) {
                const Edge& edge = *m_geometry.getEdge(i);
                // The side that lacks a face: with counts of 1 and 0 it is side 1, with 0 and 1 it
                // is side 0.
                int side = uses[2 * i] ? 1 : 0;
                // A shortened edge leads away from the plane and can't bound the cut. If no face
                // had this side before, the gap doesn't come from the cut.
                if (m_trimmed.contains(i) || !edge.getFace(side))
                    return false;
                open->push_back({{i, side}, edge.getStart(side), edge.getEnd(side)});
            }
        return true;
    }
    // Follows the edges until the loop is closed. False if it isn't closed or is ambiguous.
    bool followLoop(std::vector<Open>* open, Open* first, double* area, bool* isCurved) {
        std::vector<Step>& steps = m_cutLoops.emplace_back();
        // at, first and next point into the list, so it must not grow while a loop is followed.
        for (Open* at = first;;) {
            at->isUsed = true;
            steps.push_back(at->step);
            *isCurved = *isCurved || (!at->step.isNew && !m_geometry.getEdge(at->step.edge)->isStraight());
            *area += vecVolume(at->start - first->start, at->end - first->start, m_plane.getNorm()) / 2;
            // Tested before looking for a next edge, so a closed curve such as a full circle is a
            // loop by itself.
            if (vecDist(at->end, first->start) <= m_eps)
                return true;
            Open* next = nullptr;
            for (Open& other : *open)
                if (!other.isUsed && vecDist(other.start, at->end) <= m_eps) {
                    // Two edges could continue the loop here, and choosing either might join
                    // outlines that belong apart.
                    if (next)
                        return false;  // solids touch there, and only the kernel can separate them
                    next = &other;
                }
            if (!next)
                return false;
            at = next;
        }
    }

    // Not whole and without loops means that the face is removed.
    struct FaceLoops {
        bool isWhole = false;
        std::vector<std::vector<Step>> loops;
    };
    Geometry& m_geometry;
    // Not copied, so the caller's plane must outlive this object.
    const Plane& m_plane;
    bool m_isShell;
    double m_eps;
    std::vector<int> m_sides;      // two per edge
    std::vector<int> m_faceSides;  // for curved faces that extend beyond their edges
    std::vector<FaceLoops> m_loops;
    std::vector<NewEdge> m_newEdges;
    // By edge index. The ends are in the edge's own direction, whichever face found the crossing.
    std::map<int, NewEdge> m_trimmed;
    std::vector<std::vector<Step>> m_cutLoops;
};

// Subtracts a block that covers everything in front of the plane.
Err trimByBlock(Geometry* target, const Plane& plane, const FaceHist* history, Face** cutFace,
                const BooleanOptions& options, bool isShell) {
    Outline box;
    target->addToBBox(&box);
    // The block is twice this wide and deep. A target of 3 by 4 by 12 has a diagonal of 13, which
    // gives 14 and a block of 28 each way. If the plane meets the target's box, nothing in front
    // is farther than a diagonal from middle. The added 1 keeps the block's other sides clear of
    // the target.
    const double size = vecLength(box.getSize()) + 1;
    XYZ middle;
    plane.projectPntToSurf(box.getCenter(), nullptr, nullptr, &middle);
    OwnerArr<CurveLoop> loops;
    loops.append(new CurveLoop);
    for (int i = 0; i < 4; ++i) {
        // Corners 0 to 3 go around the square, and corner 4 is corner 0 again, which closes the
        // loop.
        auto corner = [&](int k) {
            return middle + (k % 4 == 1 || k % 4 == 2 ? size : -size) * plane.getX() +
                   (k % 4 >= 2 ? size : -size) * plane.getY();
        };
        loops[0]->append(Owner<GCurve>(new GLine(corner(i), corner(i + 1))));
    }
    Owner<Geometry> block(new Geometry(target->getEpsCntrl()));
    if (Err err = extrudeLoops(block.get(), loops, plane.getNorm(), 0, 2 * size))
        return err;
    BooleanOptions forced = options;
    forced.forceKernel = true;
    if (Err err = booleanSolidsAbsorbSecondOperand(target, std::move(block), BooleanOperation::Difference, forced))
        return err;
    // Looks for the face made by the cut: untagged, planar, in the cutting plane and facing the
    // removed side. The test for a planar face has to come before the cast to Plane. The search
    // stops at the first match.
    for (int i = 0; i < target->getNumFaces() && !isShell; ++i) {
        Face* face = target->getFace(i);
        XYZ normal = face->getNormal(middle);
        if (face->getTag() != -1 || !face->isPlanar() || vecsAreParallel(normal, plane.getNorm()) != 1 ||
            std::fabs(plane.signedDistance(static_cast<const Plane*>(face->getSurface())->getOrigin())) > 1e-6)
            continue;
        if (history && target->getGenerator())
            target->getGenerator()->updateForFace(face, *history);
        if (cutFace)
            *cutFace = face;
        finishAndNameEdges(*target);
        break;
    }
    return Err_Success;
}

// Chooses between the direct cut and the kernel. With forceKernel, nothing is planned at all.
Err trimPart(Geometry* target, const Plane& plane, const FaceHist* history, Face** cutFace,
             const BooleanOptions& options, bool isShell) {
    PlaneCutter cutter(*target, plane, isShell);
    switch (options.forceKernel ? PlaneCutter::Outcome::NeedsKernel : cutter.plan()) {
        case PlaneCutter::Outcome::Nothing:
            return Err_Success;
        case PlaneCutter::Outcome::Everything: {
            GeomEdit edit(*target);
            // Backwards, so that consuming a face doesn't shift the index of those still to come.
            for (int i = target->getNumFaces(); i-- > 0;)
                edit.consumeFace(target->getFace(i));
            edit.finish();
            return Err_Success;
        }
        case PlaneCutter::Outcome::Cut:
            // The cut is made in any case, as the condition only decides whether the face is
            // handed out.
            if (Face* made = cutter.apply(history, options.keepFormerLoops); cutFace)
                *cutFace = made;
            return Err_Success;
        default:
            // plan() left the target unchanged, so the block is subtracted from the original
            // solid.
            const auto cut = [&](Face** made) { return trimByBlock(target, plane, history, made, options, isShell); };
            const bool mayHaveTwins =
                target->hasFaces() && !target->getGenerator() && !isShell && !options.keepFormerLoops;
            return mayHaveTwins ? CutKeeper::cutOnce(target, plane, cutFace, cut) : cut(cutFace);
    }
}
}  // namespace

Err trimByPlane(Geometry* target, const Plane& plane, const FaceHist* history, Face** cutFace,
                const BooleanOptions& options) {
    // Reset first, so that the caller finds null after an error or if nothing was cut.
    if (cutFace)
        *cutFace = nullptr;
    // NaN would fail both comparisons in classify(), which would then take every corner to be on
    // the plane.
    if (!target || !std::isfinite(plane.signedDistance(XYZ())))
        return badInput("trimByPlane");
    if (!target->hasFaces())
        return Err_BadOperand;
    if (!target->isGeometryOpen())
        return trimPart(target, plane, history, cutFace, options, false);
    // Nothing is in front of the plane, so solids and shells needn't be separated at all.
    if (target->getReach(plane.getNorm()).high <=
        vecDot(plane.getOrigin(), plane.getNorm()) + target->getEpsCntrl().getVertexEps())
        return Err_Success;
    // Shells get no cutFace, because their null result would overwrite the face found for the
    // solids.
    return changeSolidsAndShells(
        target, [&](Geometry* solids) { return trimPart(solids, plane, history, cutFace, options, false); },
        [&](Geometry* shells) { return trimPart(shells, plane, nullptr, nullptr, options, true); });
}

Err Geometry::cutWithPlane(const Plane& plane, OwnerArr<Face>* sections) const {
    OwnerArr<Geometry> bodies;
    getComponents(&bodies);
    // Collected here first, so that sections stays unchanged if one of the bodies fails.
    OwnerArr<Face> found;
    for (Geometry* body : bodies) {
        Face* face = nullptr;
        if (body->isGeometryOpen())
            continue;
        if (Err err = trimByPlane(body, plane, nullptr, &face))
            return err;
        // The face belongs to a body that is destroyed on return, so a copy is handed out. Bodies
        // that the plane misses have none.
        if (face)
            found.append(face->standAloneCopy());
    }
    for (int i = 0; i < found.size(); ++i)
        sections->append(found.release(i));
    return Err_Success;
}
