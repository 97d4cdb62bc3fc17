/*
 * Translates our faces and edges into Open CASCADE shapes and uses them to answer questions about
 * faces. Builder first settles the vertices and the places where edges must be cut, then makes the
 * edge pieces and finally the faces from them; neighbouring faces share those pieces. For a whole
 * solid, assemble groups the faces into shells and solids by their shared edges. The functions at
 * the end measure, classify and cross single faces and turn kernel failures into a fixed result,
 * whereas the constructors let Standard_Failure pass to the caller.
 */
#include "Formex/KernelModel.h"

#include "Formex/GeomEdit.h"
#include "Formex/KernelParameters.h"
#include "Formex/KernelSeams.h"
#include "Formex/KernelShapes.h"
#include "Formex/KernelSurface.h"
#include "Formex/KernelTwin.h"
#include "Ostrel/Matrix.h"
#include "Pictal/GLine.h"

#include <BRepBndLib.hxx>
#include <BRepClass_FaceClassifier.hxx>
#include <BRepGProp.hxx>
#include <BRep_Builder.hxx>
#include <BRep_Tool.hxx>
#include <Bnd_Box.hxx>
#include <GProp_GProps.hxx>
#include <Geom2d_Line.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Plane.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <NCollection_DataMap.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ShapeMapHasher.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Compound.hxx>
#include <TopoDS_Shell.hxx>
#include <TopoDS_Solid.hxx>
#include <TopoDS_Wire.hxx>

#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>

using opencascade::handle;

// The lists run in parallel: faceShapes[i] holds the kernel faces made from faces[i], and
// edgeShapes[i] the pieces of edges[i]. The faces and edges aren't owned.
struct KernelModel::Data {
    TopoDS_Shape shape;
    std::vector<const Face*> faces;
    std::vector<const Edge*> edges;
    std::vector<std::vector<TopoDS_Shape>> faceShapes;
    std::vector<std::vector<TopoDS_Shape>> edgeShapes;
};

namespace {
constexpr double kEps = 1e-7;

gp_Pnt toPnt(const XYZ& p) { return gp_Pnt(p.x, p.y, p.z); }

// The kernel can't divide a face in which the parameters of its surface start again. This can happen where an arc was
// rotated about an axis: such a face gets a copy of the surface here, whose parameters start on the opposite side. The
// result keeps the original.
handle<Geom_Surface> makeDivisibleSurface(const Face& face) {
    const handle<Geom_Surface> surface = toKernel(*face.getSurface());
    const auto turned = handle<Geom_SurfaceOfRevolution>::DownCast(surface);
    // A copy, because the rotation below must not change the curve of the original surface.
    const auto circle = turned.IsNull() ? nullptr : handle<Geom_Circle>::DownCast(turned->BasisCurve()->Copy());
    const Envelope& extent = face.getSurface()->getEnvelope();
    if (circle.IsNull() || extent.isEmpty())
        return surface;
    const double first = extent.getMin().v, last = extent.getMax().v, period = circle->Period();
    // Nothing to do if the face ends before the next multiple of the period. From v = 5 to 7.5 it
    // crosses 6.283 and needs the copy. The eps makes a face that starts just below a multiple
    // count as starting there.
    if (last <= period * (1 + std::floor((first + kEps) / period)) + kEps || !SurfacePoles(surface).isEmpty())
        return surface;
    // Puts the middle of the face at half a period. For v from 5 to 7.5 the circle turns by (12.5
    // - 6.283) / 2 = 3.108, so the face now runs from 1.892 to 4.392, clear of 0 and 6.283.
    circle->Rotate(circle->Position().Axis(), (first + last - period) / 2);
    return new Geom_SurfaceOfRevolution(circle, turned->Axis());
}

// A kernel edge and the direction in which a wire uses it.
struct Use {
    TopoDS_Edge edge;
    bool isForward;
};

// Makes the kernel edges and faces for one set of faces. An edge's getIndex() must be its place in
// the edge list, since vertices, cuts and pieces are looked up by it. Results accumulate in the
// members, so an instance is good for one call of build.
class Builder {
public:
    // The two lists are kept by reference and must outlive the builder.
    Builder(const std::vector<const Face*>& faces, const std::vector<const Edge*>& edges, bool isForCutting,
            bool seamsAtCorners)
        : m_isForCutting(isForCutting),
          m_seamsAtCorners(seamsAtCorners),
          m_faces(faces),
          m_edges(edges),
          m_isTouched(edges.size()),
          m_cuts(edges.size()),
          m_pieces(edges.size()) {}

    void build(std::vector<std::vector<TopoDS_Shape>>* faceShapes, std::vector<std::vector<TopoDS_Shape>>* edgeShapes) {
        // Has to come first: it fills m_vertices, which the cuts below refer to, and collects
        // m_stops.
        findVertices();
        for (const Stop& stop : m_stops)
            addCut(stop.edge, stop.param, m_vertices[stop.end]);
        std::vector<handle<Geom_Surface>> surfaces;
        std::vector<std::vector<Seam>> seams;
        for (const Face* face : m_faces) {
            if (!face->getSurface())
                throw Standard_Failure("A face without a surface");
            surfaces.push_back(m_isForCutting ? makeDivisibleSurface(*face) : toKernel(*face->getSurface()));
            seams.push_back(findSeams(*face, surfaces.back(), m_seamsAtCorners));
            // A parameter of 0 means that the seam starts at an existing vertex; otherwise the
            // edge is cut there so that the seam gets one.
            for (const Seam& seam : seams.back())
                for (int i = 0; i < 2; ++i)
                    if (seam.params[i] > 0)
                        cut(face->getLoop(seam.loops[i])->getUses()[seam.uses[i]], seam.params[i]);
            cutAtPoles(*face, surfaces.back());
        }
        // An edge can be cut on behalf of any face that uses it, so the pieces are made only after
        // the last face has added its cuts.
        for (std::size_t i = 0; i < m_edges.size(); ++i)
            makeEdge(int(i));
        for (std::size_t i = 0; i < m_faces.size(); ++i)
            faceShapes->push_back(makeFace(*m_faces[i], surfaces[i], seams[i]));
        for (const std::vector<TopoDS_Edge>& pieces : m_pieces)
            edgeShapes->emplace_back(pieces.begin(), pieces.end());
    }

private:
    // If a body touches itself along a line, two of its edges coincide. The kernel needs a single edge there.
    void findTouches(EquivalenceRelationTracker* ends) {
        Outline box;
        for (const Edge* edge : m_edges)
            for (int end = 0; end < 2; ++end)
                box.addPoint(edge->getVertex(end));
        const XYZ size = box.getSize();
        const int axis = size.x >= size.y && size.x >= size.z ? 0
                         : size.y >= size.z                   ? 1
                                                              : 2;  // the longest dimension separates most edges
        struct Range {
            double low, high;
            int edge;
        };
        std::vector<Range> ranges;
        // Curved edges are not examined, so a touched edge is always straight. reusePiece depends
        // on this.
        for (int i = 0; i < int(m_edges.size()); ++i)
            if (m_edges[i]->isStraight()) {
                const auto [low, high] = std::minmax({m_edges[i]->getVertex(0)[axis], m_edges[i]->getVertex(1)[axis]});
                ranges.push_back({low, high, i});
            }
        // Equal positions are ordered by edge index, which keeps the result reproducible.
        std::sort(ranges.begin(), ranges.end(),
                  [](const Range& a, const Range& b) { return std::tie(a.low, a.edge) < std::tie(b.low, b.edge); });
        // The ranges are sorted by their low end, so the inner loop can stop at the first one that
        // begins beyond the end of this one.
        for (std::size_t i = 0; i < ranges.size(); ++i)
            for (std::size_t k = i + 1; k < ranges.size() && ranges[k].low <= ranges[i].high + kTouch; ++k)
                if (const int a = ranges[i].edge, b = ranges[k].edge; overlap(*m_edges[a], *m_edges[b]))
                    for (auto [edge, other] : {std::pair(a, b), std::pair(b, a)})
                        for (int end = 0; end < 2; ++end)
                            placeEnd(edge, other * 2 + end, ends);
    }
    static bool overlap(const Edge& a, const Edge& b) {
        // Positions along a are measured as dot products, that is, multiplied by its length; the
        // slack is scaled likewise. With a from x = 0 to 10 and b from 8 to 14, size is 100, from
        // is 80 and to is 140, so they overlap.
        const XYZ start = a.getVertex(0), way = a.getVertex(1) - start;
        const double size = vecDot(way, way), from = vecDot(b.getVertex(0) - start, way),
                     to = vecDot(b.getVertex(1) - start, way);
        const double slack = kTouch * std::sqrt(size);
        // Edges that merely meet end to end don't overlap. An edge a of length 0 also leaves here,
        // before the division by size.
        if (std::max(from, to) <= slack || std::min(from, to) >= size - slack)
            return false;
        // Both ends of b must lie on the line through a, compared with their projections onto it.
        return vecDist(start + from / size * way, b.getVertex(0)) <= kTouch &&
               vecDist(start + to / size * way, b.getVertex(1)) <= kTouch;
    }
    // Relates one end to an edge. Close to the edge's start or end, the two become one vertex;
    // strictly between them, a stop is recorded; beyond the edge nothing happens. If the edge has
    // length 10 and the point is at 8, the stop gets parameter 0.8.
    void placeEnd(int edge, int end, EquivalenceRelationTracker* ends) {
        const XYZ &point = m_edges[end / 2]->getVertex(end % 2), &start = m_edges[edge]->getVertex(0);
        const XYZ way = m_edges[edge]->getVertex(1) - start;
        const double length = vecLength(way), at = vecDot(point - start, way) / length;
        m_isTouched[edge] = true;
        if (std::fabs(at) <= kTouch)
            ends->unionNodes(edge * 2, end);
        else if (std::fabs(at - length) <= kTouch)
            ends->unionNodes(edge * 2 + 1, end);
        else if (at > 0 && at < length)
            m_stops.push_back({edge, at / length, end});
    }

    // Consecutive ends in a loop are the same vertex.
    void findVertices() {
        // Ends are numbered as edge index times 2, plus 0 for the start and 1 for the end. The
        // tracker joins those that are the same vertex.
        EquivalenceRelationTracker ends(int(m_edges.size()) * 2);
        findTouches(&ends);
        for (const Face* face : m_faces)
            for (int i = 0; i < face->getNumLoops(); ++i) {
                const Arr<EdgeUse>& uses = face->getLoop(i)->getUses();
                for (int k = 0; k < uses.size(); ++k) {
                    const EdgeUse &use = uses[k], &next = uses[(k + 1) % uses.size()];
                    // With side 0 an edge runs from its start to its end. Edge 3 with side 0
                    // therefore finishes at number 7, and a following edge 5 with side 1 begins at
                    // number 11.
                    ends.unionNodes(use.edge->getIndex() * 2 + 1 - use.side, next.edge->getIndex() * 2 + next.side);
                }
            }
        m_vertices.resize(m_edges.size() * 2);
        for (int end = 0; end < int(m_vertices.size()); ++end) {
            const XYZ& point = m_edges[end / 2]->getVertex(end % 2);
            // The root's vertex is copied for the other ends of its group, so the root must have a
            // lower number than they do.
            int root = ends.findRoot(end);
            if (root == end)
                m_build.MakeVertex(m_vertices[end], toPnt(point), kEps);
            else
                m_build.UpdateVertex(m_vertices[end] = m_vertices[root],
                                     vecDist(point, m_edges[root / 2]->getVertex(root % 2)) * 1.01 + kEps);
        }
    }

    void cut(const EdgeUse& use, double param) {
        TopoDS_Vertex vertex;
        // The parameter counts along the use, but cuts are stored along the edge, so it is
        // mirrored for side 1: 0.3 becomes 0.7.
        m_build.MakeVertex(vertex, toPnt(BoundarySide(use).at(param)), kEps);
        addCut(use.edge->getIndex(), use.side ? 1 - param : param, vertex);
    }
    // Splits edges at poles, because their parameters are discontinuous there.
    void cutAtPoles(const Face& face, const handle<Geom_Surface>& surface) {
        const SurfacePoles poles(surface);
        for (int i = 0; i < face.getNumLoops() && !poles.isEmpty(); ++i)
            for (const EdgeUse& use : face.getLoop(i)->getUses())
                for (const double pass : poles.findPasses(BoundarySide(use)))
                    addCut(use.edge->getIndex(), use.side ? 1 - pass : pass, vertexAt(BoundarySide(use).at(pass)));
    }
    // Shared by all edges that end there.
    TopoDS_Vertex vertexAt(const XYZ& point) {
        // Searches the ends of the edges before earlier pole vertices, so that a pole at a corner
        // reuses the corner's vertex. Needs m_vertices to be complete.
        for (const std::vector<TopoDS_Vertex>* vertices : {&m_vertices, &m_poleVertices})
            for (const TopoDS_Vertex& vertex : *vertices)
                if (BRep_Tool::Pnt(vertex).Distance(toPnt(point)) <= 1e-6)
                    return vertex;
        m_build.MakeVertex(m_poleVertices.emplace_back(), toPnt(point), kEps);
        return m_poleVertices.back();
    }
    // Keeps the cuts of an edge sorted and distinct, as makeEdge and loopFrom expect. Where a cut
    // exists already, its vertex stays and the new one is discarded.
    void addCut(int edge, double param, const TopoDS_Vertex& vertex) {
        std::vector<Cut>& cuts = m_cuts[edge];
        for (const Cut& other : cuts)
            if (std::fabs(other.param - param) < 1e-9)
                return;
        cuts.push_back({param, vertex});
        std::sort(cuts.begin(), cuts.end(), [](const Cut& a, const Cut& b) { return a.param < b.param; });
    }

    void makeEdge(int index) {
        const Edge& edge = *m_edges[index];
        GLine straight(edge.getVertex(0), edge.getVertex(1));
        const GCurve& curve = edge.getCurve() ? *edge.getCurve() : straight;
        handle<Geom_Curve> kernelCurve = toKernel(curve);
        // The kernel has problems with closed curves whose parameters start below 0.
        double period = 0;
        // Whole periods that bring the start into the range from 0 to one period. A start at -1.5
        // with period 6.283 gets 6.283 added and becomes 4.783; a start at 7 gets 6.283
        // subtracted.
        const double turns = curve.isParamCyclic(&period) ? -period * std::floor(curve.getEndParam(0) / period) : 0;
        std::vector<Cut> stops = m_cuts[index];
        // The edge's own end closes the list, so n cuts give n + 1 pieces: cuts at 0.25 and 0.6
        // give 0 to 0.25, 0.25 to 0.6 and 0.6 to 1.
        stops.push_back({1, m_vertices[index * 2 + 1]});
        Cut from{0, m_vertices[index * 2]};
        for (const Cut& to : stops) {
            // Where two edges coincide, the second one takes over the piece of the first, so that
            // both refer to the same kernel edge.
            if (m_isTouched[index] && reusePiece(index, from.vertex, to.vertex)) {
                from = to;
                continue;
            }
            TopoDS_Edge piece;
            m_build.MakeEdge(piece, kernelCurve, kEps);
            m_build.Add(piece, from.vertex.Oriented(TopAbs_FORWARD));
            m_build.Add(piece, to.vertex.Oriented(TopAbs_REVERSED));
            m_build.Range(piece, turns + curve.rawParam(from.param), turns + curve.rawParam(to.param));
            m_pieces[index].push_back(piece);
            if (m_isTouched[index])
                m_touchedPieces.push_back(piece);
            from = to;
        }
    }
    // A piece in the opposite direction of its edge is marked as reversed.
    bool reusePiece(int index, const TopoDS_Vertex& from, const TopoDS_Vertex& to) {
        for (const TopoDS_Edge& piece : m_touchedPieces) {
            const TopoDS_Vertex first = TopExp::FirstVertex(piece), last = TopExp::LastVertex(piece);
            // Touched edges are straight, so equal end vertices mean the same segment. IsSame
            // ignores orientation but needs shared vertices, which findVertices and the stops have
            // provided.
            if ((first.IsSame(from) && last.IsSame(to)) || (first.IsSame(to) && last.IsSame(from))) {
                m_pieces[index].push_back(
                    TopoDS::Edge(piece.Oriented(first.IsSame(from) ? TopAbs_FORWARD : TopAbs_REVERSED)));
                return true;
            }
        }
        return false;
    }

    void append(const EdgeUse& use, std::vector<Use>* wire) const {
        const std::vector<TopoDS_Edge>& pieces = m_pieces[use.edge->getIndex()];
        for (std::size_t i = 0; i < pieces.size(); ++i) {
            // Against the edge's direction, the pieces come in reverse order.
            const TopoDS_Edge& piece = pieces[use.side ? pieces.size() - 1 - i : i];
            // Two reversals cancel out: a reversed piece in a use with side 1 is passed forward.
            wire->push_back({piece, (use.side == 0) == (piece.Orientation() == TopAbs_FORWARD)});
        }
    }

    // The loop, starting where the seam meets it.
    std::vector<Use> loopFrom(const EdgeLoop& loop, int first, double param, TopoDS_Vertex* vertex) const {
        std::vector<Use> wire;
        const Arr<EdgeUse>& uses = loop.getUses();
        for (int i = 0; i < uses.size(); ++i)
            append(uses[(first + i) % uses.size()], &wire);
        const EdgeUse& use = uses[first];
        *vertex = m_vertices[use.edge->getIndex() * 2 + use.side];
        if (param > 0) {
            const double along = use.side ? 1 - param : param;
            const std::vector<Cut>& cuts = m_cuts[use.edge->getIndex()];
            std::size_t at = 0;
            // The cut must exist, since the search has no other end. The limit equals that of
            // addCut, so a cut that was merged with a neighbour is still found.
            while (std::fabs(cuts[at].param - along) >= 1e-9)
                ++at;
            *vertex = cuts[at].vertex;
            // Moves the pieces before the seam to the end of the wire. With cuts at 0.25 and 0.6
            // and the seam at 0.6, a forward use moves two pieces and starts with 0.6 to 1; a
            // reversed use moves one and starts with 0.6 back to 0.25.
            std::rotate(wire.begin(), wire.begin() + (use.side ? cuts.size() - at : at + 1), wire.end());
        }
        return wire;
    }

    // The kernel needs one face per outer loop, including the holes in it.
    std::vector<TopoDS_Shape> makeFace(const Face& face, const handle<Geom_Surface>& surface,
                                       const std::vector<Seam>& seams) {
        // Wires run counter-clockwise about the surface's normal, our loops about the face's normal.
        const bool isTurned = face.isReversed() != isTurnedInKernel(*face.getSurface());
        std::vector<TopoDS_Face> made;
        std::vector<int> outerLoops;  // by face created; -1 if it runs round the surface
        // Pieces that touch share an edge, which is at other parameters in each of them: it has one position per
        // surface.
        auto addFace = [&](int outerLoop) -> TopoDS_Face& {
            // The first piece gets the given surface itself, later ones a copy.
            const handle<Geom_Surface> own = made.empty() ? surface : handle<Geom_Surface>::DownCast(surface->Copy());
            m_build.MakeFace(made.emplace_back(), own, kEps);
            outerLoops.push_back(outerLoop);
            return made.back();
        };
        std::vector<bool> isDone(face.getNumLoops());
        // Faces with a seam are made first, so that the entry at i in outerLoops belongs to
        // seams[i]. findAround relies on this order.
        for (const Seam& seam : seams) {
            TopoDS_Vertex ends[2];
            std::vector<Use> wire = loopFrom(*face.getLoop(seam.loops[0]), seam.uses[0], seam.params[0], &ends[0]);
            std::vector<Use> other;
            // At a pole there is no second loop: the seam runs to the pole and straight back.
            if (seam.loops[1] == Seam::kPole) {
                const gp_Pnt pole = surface->Value(seam.u, seam.heights[1]);
                ends[1] = vertexAt({pole.X(), pole.Y(), pole.Z()});
            } else {
                other = loopFrom(*face.getLoop(seam.loops[1]), seam.uses[1], seam.params[1], &ends[1]);
                isDone[seam.loops[1]] = true;
            }
            TopoDS_Edge joint = makeSeam(surface, seam, ends);
            // One closed wire round the band: first loop, along the seam, second loop, back along
            // the seam. Both loops start and end at the seam's vertices.
            wire.push_back({joint, true});
            wire.insert(wire.end(), other.begin(), other.end());
            wire.push_back({joint, false});
            addWire(addFace(-1), surface, wire, isTurned);
            isDone[seam.loops[0]] = true;
        }
        // Outer loops come before holes, because a hole is added to a face that already exists. If
        // there is none, the hole's loop gets a face of its own.
        for (bool outer : {true, false})
            for (int i = 0; i < face.getNumLoops(); ++i) {
                const EdgeLoop& loop = *face.getLoop(i);
                if (isDone[i] || loop.isOuter() != outer)
                    continue;
                std::vector<Use> wire;
                for (const EdgeUse& use : loop.getUses())
                    append(use, &wire);
                addWire(outer || made.empty() ? addFace(i) : made[findAround(face, loop, surface, outerLoops, seams)],
                        surface, wire, isTurned);
            }
        if (made.empty())
            throw Standard_Failure("A face without bounds");
        // addWire has already turned the wires to suit the surface's normal; reversing the face
        // makes it point the way ours does.
        if (isTurned)
            for (TopoDS_Face& piece : made)
                piece.Reverse();
        return {made.begin(), made.end()};
    }

    // Returns the index of the kernel face that a hole belongs to, judged by one point of the
    // hole. With a single face, or if no face claims the point, it is 0.
    int findAround(const Face& face, const EdgeLoop& hole, const handle<Geom_Surface>& surface,
                   const std::vector<int>& outerLoops, const std::vector<Seam>& seams) const {
        const XYZ& point = hole.getUses()[0].start();
        for (int i = 0; i < int(outerLoops.size()) && outerLoops.size() > 1; ++i) {
            if (outerLoops[i] < 0) {
                double height = LoopParameters(surface, seams[i].isRoundInV).at(point).Y();
                // True if the point lies between the two ends of the seam, in whichever order they
                // are: for heights 5 and 1, a point at 3 is below one but not the other.
                if ((height < seams[i].heights[0]) != (height < seams[i].heights[1]))
                    return i;
                continue;
            }
            std::vector<BoundarySide> sides;
            for (const EdgeUse& use : face.getLoop(outerLoops[i])->getUses())
                sides.emplace_back(use);
            if (classifyPoint(*face.getSurface(), sides, point, kEps))
                return i;
        }
        return 0;
    }

    TopoDS_Edge makeSeam(const handle<Geom_Surface>& surface, const Seam& place, TopoDS_Vertex (&ends)[2]) {
        const LoopParameters finder(surface, place.isRoundInV);
        // The seam follows a line of constant parameter: constant v if the loops run round in v,
        // otherwise constant u.
        handle<Geom_Curve> curve = place.isRoundInV ? surface->VIso(place.u) : surface->UIso(place.u);
        double heights[2];
        for (int i = 0; i < 2; ++i) {
            gp_Pnt p = BRep_Tool::Pnt(ends[i]);
            // Measured at the actual vertices, so that the range of the edge agrees with them.
            heights[i] = finder.at({p.X(), p.Y(), p.Z()}).Y();
        }
        if (heights[1] < heights[0]) {  // an edge must have the direction of its curve
            // On a straight line, heights 5 and 2 become -5 and -2, which are ascending again. The
            // seam still leads from ends[0] to ends[1], as makeFace assumes.
            for (double& height : heights)
                height = curve->ReversedParameter(height);
            curve = curve->Reversed();
        }
        TopoDS_Edge seam;
        m_build.MakeEdge(seam, curve, kEps);
        m_build.Add(seam, ends[0].Oriented(TopAbs_FORWARD));
        m_build.Add(seam, ends[1].Oriented(TopAbs_REVERSED));
        m_build.Range(seam, heights[0], heights[1]);
        return seam;
    }

    void addWire(TopoDS_Face& face, const handle<Geom_Surface>& surface, std::vector<Use> uses, bool isTurned) {
        // Running a loop backwards takes both steps: the reverse order and the opposite direction
        // of each edge.
        if (isTurned) {
            std::reverse(uses.begin(), uses.end());
            for (Use& use : uses)
                use.isForward = !use.isForward;
        }
        // The kernel derives parameter curves on planes itself; on other surfaces they have to be
        // stored with the edges.
        if (handle<Geom_Plane>::DownCast(surface).IsNull())
            addParameterCurves(face, surface, &uses);
        TopoDS_Wire wire;
        m_build.MakeWire(wire);
        for (const Use& use : uses)
            m_build.Add(wire, use.edge.Oriented(use.isForward ? TopAbs_FORWARD : TopAbs_REVERSED));
        wire.Closed(true);
        m_build.Add(face, wire);
    }

    // Adds each edge as a curve in the surface's parameter space. Consecutive curves must be continuous, except at
    // poles, where the kernel needs edges of zero length.
    void addParameterCurves(const TopoDS_Face& face, const handle<Geom_Surface>& surface, std::vector<Use>* wire) {
        const std::vector<Use>& uses = *wire;
        const SurfacePoles poles(surface);
        const double periodU = surface->IsUPeriodic() ? surface->UPeriod() : 0;
        const double periodV = surface->IsVPeriodic() ? surface->VPeriod() : 0;
        std::vector<handle<Geom2d_Curve>> curves;
        std::vector<double> deviations;
        gp_Pnt2d last;
        for (const Use& use : uses) {
            double first = 0, end = 0;
            handle<Geom_Curve> curve = BRep_Tool::Curve(use.edge, first, end);
            handle<Geom2d_Curve> flat = flattenCurve(curve, first, end, surface, &deviations.emplace_back());
            // The start and end follow the direction of the use, not that of the curve.
            gp_Pnt2d start = flat->Value(use.isForward ? first : end);
            if (!curves.empty()) {
                const Use& before = uses[curves.size() - 1];
                // The gap to the previous curve without whole periods. If that ended at u = 6.2
                // and this one starts at -0.08, the gap of -6.28 becomes 0.003, and the curve
                // moves by one period of 6.283.
                double turn = nearestTurn(start.X() - last.X(), 0, periodU);
                // At a pole, different values of u are the same point, so the nearest period means
                // nothing. The turn follows from the direction of the wire instead:
                // counter-clockwise, it goes towards smaller u at a pole above and towards larger
                // u at one below. A seam used both ways makes a full turn.
                if (isAtPole(endOf(before), poles)) {
                    const bool isPoleAbove = last.Y() > middleOf(before, *curves.back()).Y();
                    turn = before.edge.IsSame(use.edge) ? (isPoleAbove ? -periodU : periodU)  // seam, both ways
                                                        : turnAtPole(last.X(), start.X(), periodU, isPoleAbove);
                }
                flat->Translate(
                    gp_Vec2d(last.X() + turn - start.X(), nearestTurn(start.Y(), last.Y(), periodV) - start.Y()));
            }
            // Read after the translation, since the next curve is attached to this position.
            last = flat->Value(use.isForward ? end : first);
            curves.push_back(flat);
        }
        moveToOthers(face, curves, uses, periodU, periodV);
        for (std::size_t i = 0; i < uses.size(); ++i) {
            std::size_t other = i + 1;  // for a seam: its second use
            while (other < uses.size() && !uses[other].edge.IsSame(uses[i].edge))
                ++other;
            // A seam's two curves are stored together at its first use, so the second is skipped.
            bool isSecond = std::any_of(uses.begin(), uses.begin() + i,
                                        [&](const Use& use) { return use.edge.IsSame(uses[i].edge); });
            if (isSecond)
                continue;
            const double eps = std::max(kEps, 1.1 * deviations[i]);
            // For a seam, the kernel expects the curve of the forward use first and that of the
            // reversed use second, whichever of them comes first in the wire.
            if (other == uses.size())
                m_build.UpdateEdge(uses[i].edge, curves[i], face, eps);
            else
                m_build.UpdateEdge(uses[i].edge, curves[uses[i].isForward ? i : other],
                                   curves[uses[i].isForward ? other : i], face, eps);
            // A vertex needs at least the tolerance of the edges that end at it.
            for (const TopoDS_Vertex& end : {TopExp::FirstVertex(uses[i].edge), TopExp::LastVertex(uses[i].edge)})
                m_build.UpdateVertex(end, eps);
        }
        if (!poles.isEmpty())
            addPoleEdges(face, curves, poles, wire);
    }

    static TopoDS_Vertex endOf(const Use& use) {
        return use.isForward ? TopExp::LastVertex(use.edge) : TopExp::FirstVertex(use.edge);
    }
    static bool isAtPole(const TopoDS_Vertex& vertex, const SurfacePoles& poles) {
        const gp_Pnt p = BRep_Tool::Pnt(vertex);
        return !poles.isEmpty() && poles.holds({p.X(), p.Y(), p.Z()});
    }
    static gp_Pnt2d middleOf(const Use& use, const Geom2d_Curve& curve) {
        double first = 0, end = 0;
        BRep_Tool::Range(use.edge, first, end);
        return curve.Value((first + end) / 2);
    }

    void addPoleEdges(const TopoDS_Face& face, const std::vector<handle<Geom2d_Curve>>& curves,
                      const SurfacePoles& poles, std::vector<Use>* wire) {
        std::vector<Use> all;
        for (std::size_t i = 0; i < wire->size(); ++i) {
            // The last use is followed by the first, so a pole where the wire closes is covered
            // too.
            const Use &use = (*wire)[i], &next = (*wire)[(i + 1) % wire->size()];
            all.push_back(use);
            const TopoDS_Vertex pole = endOf(use);
            if (!isAtPole(pole, poles))
                continue;
            double range[2], nextRange[2];
            BRep_Tool::Range(use.edge, range[0], range[1]);
            BRep_Tool::Range(next.edge, nextRange[0], nextRange[1]);
            // Takes the end of this use and the start of the next: a forward use ends at index 1
            // of its range and starts at index 0, a reversed one the other way round.
            const gp_Pnt2d from = curves[i]->Value(range[use.isForward]),
                           to = curves[(i + 1) % wire->size()]->Value(nextRange[!next.isForward]);
            const double turn = to.X() - from.X();
            // The curves already meet in parameter space, so nothing has to be filled in.
            if (std::fabs(turn) <= 1e-9)
                continue;
            TopoDS_Edge point;
            m_build.MakeEdge(point);
            m_build.Add(point, pole.Oriented(TopAbs_FORWARD));
            m_build.Add(point, pole.Oriented(TopAbs_REVERSED));
            // The direction has length 1, so the parameter is the distance covered: a step from u
            // = 6.283 to 0 gives direction -1 and the range 0 to 6.283. The edge has no curve in
            // space and the same vertex at both ends.
            m_build.UpdateEdge(point, new Geom2d_Line(from, gp_Dir2d(turn, 0)), face, kEps);
            m_build.Range(point, face, 0, std::fabs(turn));
            m_build.Degenerated(point, true);
            all.push_back({point, true});
        }
        wire->swap(all);
    }

    // Moves a hole to the same period of the surface as the wire that surrounds it.
    void moveToOthers(const TopoDS_Face& face, const std::vector<handle<Geom2d_Curve>>& curves,
                      const std::vector<Use>& uses, double periodU, double periodV) {
        if (periodU == 0 && periodV == 0)
            return;
        Envelope extent;
        for (std::size_t i = 0; i < uses.size(); ++i) {
            double first = 0, end = 0;
            BRep_Tool::Range(uses[i].edge, first, end);
            // Start, middle and end of each curve give an extent that is good enough to choose a
            // period.
            for (double param : {first, (first + end) / 2, end}) {
                gp_Pnt2d uv = curves[i]->Value(param);
                extent.updateEnvelopeForPnt({uv.X(), uv.Y()});
            }
        }
        const UV middle = 0.5 * (extent.getMin() + extent.getMax());
        auto known =
            std::find_if(m_turns.begin(), m_turns.end(), [&](const auto& turn) { return turn.first.IsSame(face); });
        // The first wire of a face sets the period and stays where it is. Later wires are moved by
        // whole periods: with a period of 6.283 and the first wire's middle at u = 6, a hole
        // centred at 0.2 moves to 6.483.
        if (known == m_turns.end()) {
            m_turns.emplace_back(face, middle);
            return;
        }
        const gp_Vec2d shift(nearestTurn(middle.u, known->second.u, periodU) - middle.u,
                             nearestTurn(middle.v, known->second.v, periodV) - middle.v);
        for (const handle<Geom2d_Curve>& curve : curves)
            curve->Translate(shift);
    }

    struct Cut {
        double param;  // from 0 to 1 along the edge
        TopoDS_Vertex vertex;
    };
    // The number in `end` is an index into m_vertices, so the cut made from a stop shares the
    // vertex of the other edge.
    struct Stop {  // a point where another edge ends on this one
        int edge;
        double param;
        int end;
    };
    static constexpr double kTouch = 1e-6;
    BRep_Builder m_build;
    bool m_isForCutting, m_seamsAtCorners;
    const std::vector<const Face*>& m_faces;
    const std::vector<const Edge*>& m_edges;
    std::vector<Stop> m_stops;
    std::vector<bool> m_isTouched;  // by edge
    std::vector<TopoDS_Edge> m_touchedPieces;
    std::vector<TopoDS_Vertex> m_vertices;  // two per edge
    std::vector<TopoDS_Vertex> m_poleVertices;
    std::vector<std::vector<Cut>> m_cuts;
    // By edge, in the edge's direction. Coinciding edges can hold the same piece.
    std::vector<std::vector<TopoDS_Edge>> m_pieces;
    std::vector<std::pair<TopoDS_Shape, UV>> m_turns;  // the period of the surface in which a face's outer wire is
};

struct FacePiece {
    const Face* face;
    int index, count;  // among the pieces of the face

    // Bodies that touch along an edge may also share the face.
    bool isBoundedBy(const Edge& edge) const {
        // The edge must at least be used by the face; the rest decides which of several pieces has
        // it.
        if (edge.getSide(face) < 0)
            return false;
        int numOuter = 0, found = -1;
        for (int i = 0; i < face->getNumLoops() && count > 1; ++i)
            if (const EdgeLoop& loop = *face->getLoop(i); loop.isOuter()) {
                if (std::ranges::any_of(loop.getUses(), [&](const EdgeUse& use) { return use.edge == &edge; }))
                    found = numOuter;
                ++numOuter;
            }
        // Without seams, makeFace creates one piece per outer loop in loop order, so the number of
        // the loop is the index of the piece. An edge in the second of two outer loops bounds
        // piece 1 and not piece 0. If the numbers differ, no piece can be ruled out.
        return found < 0 || numOuter != count || found == index;  // holes and faces round their surface aren't shared
    }
};

// Groups connected pieces of faces. A face can belong to several bodies, and bodies can touch along an edge.
std::vector<TopoDS_Shell> makeShells(const Geometry& geometry, const std::vector<std::vector<TopoDS_Shape>>& faces,
                                     const std::vector<std::vector<TopoDS_Shape>>& edges) {
    std::vector<TopoDS_Shape> pieces;
    std::vector<FacePiece> places;
    for (std::size_t i = 0; i < faces.size(); ++i) {
        pieces.insert(pieces.end(), faces[i].begin(), faces[i].end());
        for (std::size_t k = 0; k < faces[i].size(); ++k)
            places.push_back({geometry.getFace(int(i)), int(k), int(faces[i].size())});
    }
    EquivalenceRelationTracker bodies(int(pieces.size()));
    // Lists the pieces round each kernel edge. The hasher ignores orientation, so neighbours that
    // use an edge in opposite directions meet under one key.
    NCollection_DataMap<TopoDS_Shape, std::vector<int>, TopTools_ShapeMapHasher> byEdge;
    for (int i = 0; i < int(pieces.size()); ++i)
        for (TopExp_Explorer edge(pieces[i], TopAbs_EDGE); edge.More(); edge.Next()) {
            if (!byEdge.IsBound(edge.Current()))
                byEdge.Bind(edge.Current(), {});
            byEdge.ChangeFind(edge.Current()).push_back(i);
        }
    // Goes by our edges rather than the kernel's. Where two bodies touch, two of our edges share
    // one kernel edge with the faces of both bodies; isBoundedBy picks those of the current edge,
    // so the bodies stay separate.
    for (std::size_t i = 0; i < edges.size(); ++i)
        for (const TopoDS_Shape& shape : edges[i]) {
            int first = -1;
            for (int piece : byEdge.IsBound(shape) ? byEdge.Find(shape) : std::vector<int>()) {
                if (!places[piece].isBoundedBy(*geometry.getEdge(int(i))))
                    continue;
                if (first >= 0)
                    bodies.unionNodes(first, piece);
                first = piece;
            }
        }
    BRep_Builder build;
    std::vector<TopoDS_Shell> shells;
    std::vector<int> shellOf(pieces.size(), -1);
    for (int i = 0; i < int(pieces.size()); ++i) {
        // The root stands for the whole group; its first piece creates the shell, and the others
        // join it.
        int& shell = shellOf[bodies.findRoot(i)];
        if (shell < 0) {
            shell = int(shells.size());
            build.MakeShell(shells.emplace_back());
        }
        build.Add(shells[shell], pieces[i]);
    }
    return shells;
}

// Closed shells become solids; a shell that is inside out is a cavity of the smallest solid that contains it.
TopoDS_Shape assemble(const Geometry& geometry, const std::vector<std::vector<TopoDS_Shape>>& faces,
                      const std::vector<std::vector<TopoDS_Shape>>& edges) {
    BRep_Builder build;
    std::vector<TopoDS_Shell> shells = makeShells(geometry, faces, edges);
    TopoDS_Compound compound;
    build.MakeCompound(compound);
    // An open geometry encloses no volume, so its shells are returned without being made into
    // solids.
    if (geometry.isGeometryOpen()) {
        for (const TopoDS_Shell& shell : shells)
            build.Add(compound, shell);
        return compound;
    }
    struct Body {
        TopoDS_Solid solid;
        double volume;
        Bnd_Box box;
    };
    std::vector<Body> bodies;
    for (TopoDS_Shell& shell : shells) {
        shell.Closed(true);
        Body& body = bodies.emplace_back();
        build.MakeSolid(body.solid);
        build.Add(body.solid, shell);
        // A single shell can't be a cavity of another, so its volume isn't needed.
        if (shells.size() == 1)
            return body.solid;
        GProp_GProps properties;
        BRepGProp::VolumeProperties(shell, properties);
        // The volume is signed: it is negative for a shell whose faces point inwards.
        body.volume = properties.Mass();
        BRepBndLib::Add(shell, body.box);
    }
    // Compares boxes only, by two opposite corners of the inner one.
    auto contains = [](const Bnd_Box& outer, const Bnd_Box& inner) {
        gp_Pnt low = inner.CornerMin(), high = inner.CornerMax();
        return !outer.IsOut(low) && !outer.IsOut(high);
    };
    for (std::size_t i = 0; i < bodies.size(); ++i) {
        if (bodies[i].volume > 0)
            continue;
        Body* around = nullptr;
        // The smallest one matters with nested bodies: a cavity of -5 inside a solid of 50, which
        // itself lies in the hollow of a solid of 1000, fits both boxes but belongs to the one of
        // 50.
        for (Body& body : bodies)
            if (body.volume > 0 && contains(body.box, bodies[i].box) && (!around || body.volume < around->volume))
                around = &body;
        if (!around)
            throw Standard_Failure("A solid is inside out");
        // Bodies and shells have the same indices. The cavity's own solid is left out of the
        // result below.
        build.Add(around->solid, shells[i]);
    }
    for (const Body& body : bodies)
        if (body.volume > 0)
            build.Add(compound, body.solid);
    return compound;
}
}  // namespace

KernelModel::KernelModel(const Geometry& geometry, bool isRetry) : m_data(new Data) {
    for (int i = 0; i < geometry.getNumFaces(); ++i)
        m_data->faces.push_back(geometry.getFace(i));
    for (int i = 0; i < geometry.getNumEdges(); ++i)
        m_data->edges.push_back(geometry.getEdge(i));
    // The first attempt places seams at corners, a retry doesn't, which gives the kernel a
    // different division of the same faces.
    Builder(m_data->faces, m_data->edges, true, !isRetry).build(&m_data->faceShapes, &m_data->edgeShapes);
    m_data->shape = assemble(geometry, m_data->faceShapes, m_data->edgeShapes);
}

KernelModel::KernelModel(const Face& face) : m_data(new Data) {
    // The edges of a solid are numbered within the solid; those of a stand-alone copy have their own numbers.
    kvo::Map<const Edge*, Edge*> copies;
    Owner<Face> own = face.standAloneCopy(nullptr, nullptr, &copies);
    // The builder needs edges in the order of their own numbers, so it gets the copies, while
    // m_data keeps the originals at the same positions. Callers thus see their own edges, and no
    // pointer to the temporary copy remains.
    std::vector<const Edge*> numbered(copies.size());
    m_data->edges.resize(copies.size());
    for (const auto& [edge, copy] : copies) {
        numbered[copy->getIndex()] = copy;
        m_data->edges[copy->getIndex()] = edge;
    }
    std::vector<const Face*> faces{own.get()};
    Builder(faces, numbered, false, true).build(&m_data->faceShapes, &m_data->edgeShapes);
    m_data->faces.push_back(&face);
    // A face in one piece is returned as a plain kernel face; several pieces are wrapped in a
    // compound.
    m_data->shape = m_data->faceShapes[0][0];
    if (m_data->faceShapes[0].size() == 1)
        return;
    BRep_Builder build;
    TopoDS_Compound compound;
    build.MakeCompound(compound);
    for (const TopoDS_Shape& piece : m_data->faceShapes[0])
        build.Add(compound, piece);
    m_data->shape = compound;
}

KernelModel::~KernelModel() = default;
const TopoDS_Shape& KernelModel::getShape() const { return m_data->shape; }
const std::vector<const Face*>& KernelModel::getFaces() const { return m_data->faces; }
const std::vector<const Edge*>& KernelModel::getEdges() const { return m_data->edges; }
const std::vector<TopoDS_Shape>& KernelModel::getShapesOfFace(int face) const { return m_data->faceShapes[face]; }
const std::vector<TopoDS_Shape>& KernelModel::getShapesOfEdge(int edge) const { return m_data->edgeShapes[edge]; }

// ---- Faces on any surface -----------------------------------------------------------------------------------------

FaceMeasure measureFaceByKernel(const Face& face, const XYZ& origin) {
    try {
        // Other kinds of surface, and failures in the kernel, end at the return below.
        if (const auto* surface = asKindOf<KernelSurface>(face.getSurface()))
            return surface->getTwin().measure(face, origin);
    } catch (const Standard_Failure&) {
    }
    return {0, std::numeric_limits<double>::quiet_NaN()};  // a solid with such a face must not be valid
}

PointInFace::Enum classifyPointByKernel(const Face& face, const XYZ& point, double eps, bool ignoreHoles) {
    try {
        const auto* surface = asKindOf<KernelSurface>(face.getSurface());
        if (surface && !ignoreHoles)
            return surface->getTwin().classify(face, point, eps);
        // Declared outside the block, because the copy must live as long as `tested` points to it.
        Owner<Face> solidFace;
        const Face* tested = &face;
        if (ignoreHoles) {
            solidFace = face.standAloneCopy();
            Arr<EdgeLoop> outer;
            // Without its inner loops, the copy counts points in the holes as inside.
            for (int i = 0; i < solidFace->getNumLoops(); ++i)
                if (solidFace->getLoop(i)->isOuter())
                    outer.push_back(*solidFace->getLoop(i));
            GeomEdit::setLoops(solidFace.get(), std::move(outer));
            tested = solidFace.get();
        }
        KernelModel model(*tested);
        // The first piece that contains the point or has it on its boundary decides; the point is
        // outside only if no piece does.
        for (const TopoDS_Shape& piece : model.getShapesOfFace(0)) {
            BRepClass_FaceClassifier classifier(TopoDS::Face(piece), toPnt(point), eps);
            if (classifier.State() == TopAbs_IN || classifier.State() == TopAbs_ON)
                return classifier.State() == TopAbs_IN ? PointInFace::Inside : PointInFace::OnBoundary;
        }
        return PointInFace::Outside;
    } catch (const Standard_Failure&) {
        return PointInFace::Outside;
    }
}

std::vector<double> crossFaceByKernel(const Face& face, const GLine& line) {
    try {
        const auto* surface = asKindOf<KernelSurface>(face.getSurface());
        // An empty result can mean no crossing, another kind of surface or, below, a failure; the
        // caller can't tell them apart.
        return surface ? surface->getTwin().cross(face, line) : std::vector<double>();
    } catch (const Standard_Failure&) {
        return {};
    }
}
