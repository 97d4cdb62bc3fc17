/*
 * Turns a shape from the kernel back into a Geometry and reports, for each resulting face and
 * edge, which operand's face or edge it came from. Callers first register the sources of kernel
 * faces and edges; read() then hands them to a Reader that is used once. The Reader breaks the
 * shape into directed edge uses, pairs those of adjacent faces, drops the ones between pieces of
 * the same source face and joins consecutive pieces into chains. Each chain becomes one edge and
 * each group of faces one face. The steps share their data through indices into common vectors, so
 * their order matters.
 */
#include "Formex/KernelResult.h"

#include "Formex/GeomEdit.h"
#include "Formex/KernelShapes.h"
#include "Pictal/GCurve.h"

#include <BRepTools_WireExplorer.hxx>
#include <BRep_Tool.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_Surface.hxx>
#include <NCollection_DataMap.hxx>
#include <Standard_Failure.hxx>
#include <TopExp.hxx>
#include <TopExp_Explorer.hxx>
#include <TopTools_ShapeMapHasher.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Iterator.hxx>

#include <algorithm>
#include <map>
#include <numbers>

using opencascade::handle;
using Source = KernelResult::Source;
// The hasher compares with IsSame, which ignores orientation. A face or edge is therefore found
// again whichever way round the result uses it.
template <class T>
using ShapeMap = NCollection_DataMap<TopoDS_Shape, T, TopTools_ShapeMapHasher>;

// In a Source, operand selects an entry of operands, and index selects an entry in that operand's
// faces or edges, depending on which map holds the Source.
struct KernelResult::Data {
    std::vector<Operand> operands;
    ShapeMap<Source> faces;
    ShapeMap<std::vector<Source>> edges;  // several if edges coincided
};

KernelResult::KernelResult(std::vector<Operand> operands) : m_data(new Data) { m_data->operands = std::move(operands); }
KernelResult::~KernelResult() = default;

// The first source registered for a face wins; later calls for the same face change nothing.
void KernelResult::addFaceSource(const TopoDS_Shape& face, Source source) {
    if (!m_data->faces.IsBound(face))
        m_data->faces.Bind(face, source);
}
// Unlike faces, an edge keeps all its sources in the order of the calls; sourceOf() chooses
// between them later.
void KernelResult::addEdgeSource(const TopoDS_Shape& edge, Source source) {
    // ChangeFind throws for an unknown key, so an empty list has to be bound first.
    if (!m_data->edges.IsBound(edge))
        m_data->edges.Bind(edge, {});
    m_data->edges.ChangeFind(edge).push_back(source);
}

namespace {
// Tolerance within which a kernel vertex counts as an operand's corner. It also serves as the
// lower limit for a curve's speed in a division.
constexpr double kEps = 1e-5;
// Approximate distance from a corner at which getWayFromCorner() samples a curve.
constexpr double kBeside = 0.01;

XYZ fromPnt(const gp_Pnt& p) { return XYZ(p.X(), p.Y(), p.Z()); }

// A single use of a kernel edge by a loop, in the loop's direction about the outward normal.
struct Half {
    // May have either orientation. Only isForward tells the direction of this use.
    TopoDS_Edge edge;
    bool isForward;
    // Index into m_faces, m_faceGroups and m_faceBodies.
    int face;
    // Index of the following use in the loop. Once pairHalves() is done, uses that aren't inner no
    // longer lead to inner ones.
    int next = -1;
    // Remains -1 at an open border, where no other face of the same body uses the edge in the
    // opposite direction.
    int twin = -1;         // its counterpart on the adjacent face
    bool isInner = false;  // between two pieces of the same face
    int chain = -1;        // index of the resulting edge
    // Set by makeFace() as it walks the loops, so that each use ends up in one loop only.
    bool isInLoop = false;
};

// Consecutive pieces of the same edge.
struct Chain {
    // Holds the uses on one side only. Their twins have the same chain number but aren't listed,
    // which is how makeFace() recognises the opposite direction.
    std::vector<int> halves;  // in the direction of the resulting edge
    Source source;
};

class Reader {
public:
    // Only references are kept, so the operands and both maps must outlive the reader.
    Reader(const std::vector<KernelResult::Operand>& operands, const ShapeMap<Source>& faces,
           const ShapeMap<std::vector<Source>>& edges)
        : m_operands(operands), m_faceSources(faces), m_edgeSources(edges) {}

    // Appends to both source lists without clearing them. Entry i belongs to face or edge i of the
    // result. Call it once per reader, since the members keep growing.
    Owner<Geometry> read(const TopoDS_Shape& shape, std::vector<Source>* faceSources,
                         std::vector<Source>* edgeSources) {
        collectCorners();
        collectFaces(shape);
        pairHalves();
        makeChains();
        Owner<Geometry> result(new Geometry);
        GeomEdit edit(*result);
        // Edges are added in the order of the chains and before any face, because makeFace() looks
        // up an edge by its chain number.
        for (const Chain& chain : m_chains)
            makeEdge(edit, chain);
        for (const Group& group : m_groups)
            makeFace(edit, group);
        for (const Chain& chain : m_chains)
            edgeSources->push_back(chain.source);
        for (const Group& group : m_groups)
            faceSources->push_back(group.source);
        return result;
    }

private:
    // All kernel faces with the same source; they become a single face. The sample is the first
    // one found and supplies the orientation and, if the source is unknown, the surface.
    struct Group {
        Source source;
        TopoDS_Face sample;
        std::vector<int> halves;  // without those within the face
    };

    // ---- The operands' corners, sorted by x
    void collectCorners() {
        for (const KernelResult::Operand& operand : m_operands)
            for (const Edge* edge : operand.edges)
                for (int end = 0; end < 2; ++end)
                    m_corners.push_back(edge->getVertex(end));
        // Sorting by x allows a binary search in cornerAt(). Being stable, it leaves corners with
        // equal x in the order of the operands.
        std::stable_sort(m_corners.begin(), m_corners.end(), [](const XYZ& a, const XYZ& b) { return a.x < b.x; });
    }
    // Replaces a kernel vertex by the operand corner it matches, so that old corners keep their
    // exact coordinates. For x = 2.000004, the search starts at 1.999994 and reaches a corner at x
    // = 2; it is returned if its distance in space is also within kEps. Without a match, the
    // kernel's point is used.
    XYZ cornerAt(const TopoDS_Vertex& vertex) const {
        XYZ point = fromPnt(BRep_Tool::Pnt(vertex));
        auto corner = std::lower_bound(m_corners.begin(), m_corners.end(), point.x - kEps,
                                       [](const XYZ& a, double x) { return a.x < x; });
        for (; corner != m_corners.end() && corner->x <= point.x + kEps; ++corner)
            if (vecDist(*corner, point) <= kEps)
                return *corner;
        return point;
    }

    // ---- Faces, in groups by their source
    void collectFaces(const TopoDS_Shape& shape) {
        std::map<Source, int> groups;
        // Contains the faces of all solids by the time the whole shape is searched, so that last
        // pass only adds loose faces.
        TopTools_MapOfShape seen;
        int body = 0;
        auto collect = [&](const TopoDS_Shape& part) {
            for (TopExp_Explorer it(part, TopAbs_FACE); it.More(); it.Next()) {
                const TopoDS_Face& face = TopoDS::Face(it.Current());
                if (!seen.Add(face))
                    continue;
                const Source* source = m_faceSources.Seek(face);
                // The index that a new group would get. It applies to the first face of a source
                // and to every face without a source, as those are never merged.
                int group = int(m_groups.size());
                if (source && groups.contains(*source))
                    group = groups[*source];
                else
                    m_groups.push_back({source ? *source : Source(), face, {}});
                if (source)
                    groups[*source] = group;
                m_faces.push_back(face);
                m_faceGroups.push_back(group);
                // Each solid has its own number and the loose faces share the last one.
                // pairHalves() doesn't connect faces with different numbers.
                m_faceBodies.push_back(body);
                collectHalves(face, int(m_faceGroups.size()) - 1);
            }
            ++body;
        };
        for (TopExp_Explorer it(shape, TopAbs_SOLID); it.More(); it.Next())
            collect(it.Current());
        collect(shape);  // faces that don't belong to a solid
    }
    void collectHalves(const TopoDS_Face& face, int index) {
        // Wires are explored on the forward face, and the result is then turned if the face is
        // reversed. A forward edge there gets isForward = false, and the order a, b, c becomes c,
        // b, a, so the loop runs about the outward normal.
        const bool isTurned = face.Orientation() == TopAbs_REVERSED;
        const TopoDS_Face forward = TopoDS::Face(face.Oriented(TopAbs_FORWARD));
        const int firstOfFace = int(m_halves.size());
        bool touchesItself = false;
        for (TopoDS_Iterator wire(forward); wire.More(); wire.Next()) {
            if (wire.Value().ShapeType() != TopAbs_WIRE)
                continue;
            std::vector<Half> halves;
            int count = 0;
            for (TopExp_Explorer all(wire.Value(), TopAbs_EDGE); all.More(); all.Next())
                if (all.Current().Orientation() == TopAbs_INTERNAL) {
                    // An internal edge has the face on both sides, so it is used once in each
                    // direction. Its next stays -1 until followInnerEdges() sets it.
                    for (const bool isForward : {true, false})
                        m_halves.push_back({TopoDS::Edge(all.Current().Oriented(TopAbs_FORWARD)), isForward, index});
                    touchesItself = true;
                } else {
                    ++count;
                }
            if (!count)
                continue;
            // Degenerated edges have no curve in space and are left out, but still counted. If the
            // explorer stops early, for instance after 3 of 4 edges, count remains at 1 and the
            // loop is rejected.
            for (BRepTools_WireExplorer it(TopoDS::Wire(wire.Value()), forward); it.More(); it.Next(), --count)
                if (!BRep_Tool::Degenerated(it.Current()))
                    halves.push_back({it.Current(), (it.Current().Orientation() == TopAbs_FORWARD) != isTurned, index});
            if (count)
                throw Standard_Failure("The edges of a loop aren't connected");
            if (isTurned)
                std::reverse(halves.begin(), halves.end());
            const int first = int(m_halves.size());
            for (std::size_t i = 0; i < halves.size(); ++i) {
                // Indices refer to m_halves, not to the local list: three uses starting at 10 get
                // 11, 12 and 10. A single closed edge is followed by itself.
                halves[i].next = first + int((i + 1) % halves.size());
                m_halves.push_back(halves[i]);
            }
        }
        // This replaces next for all uses of the face, including those just linked, since the
        // ordinary loops may branch off into inner edges.
        if (touchesItself)
            followInnerEdges(firstOfFace, face);
    }

    // Where a solid touches itself along a line within a face, the loop runs along this line and back. At each corner,
    // it continues with the edge farthest to the left, so that it doesn't cross itself.
    void followInnerEdges(int first, const TopoDS_Face& face) {
        const Owner<Surface> surface = fromKernel(BRep_Tool::Surface(face));
        for (int i = first; i < int(m_halves.size()); ++i) {
            const TopoDS_Vertex corner = endOf(m_halves[i]);
            UV uv;
            surface->projectPntToSurf(fromPnt(BRep_Tool::Pnt(corner)), &uv);
            const XYZ normal = (face.Orientation() == TopAbs_REVERSED ? -1 : 1) * surface->getNormalAt(uv);
            // The direction of arrival at the corner, hence the sign: getWayFromCorner() points
            // away from it.
            const XYZ way = -1 * getWayFromCorner(m_halves[i], 1);
            double most = -10;
            for (int next = first; next < int(m_halves.size()); ++next) {
                if (!startOf(m_halves[next]).IsSame(corner))
                    continue;
                const XYZ nextWay = getWayFromCorner(m_halves[next], 0);
                // The angle is positive to the left: 0 is straight on, about 1.57 a left turn and
                // -1.57 a right turn. Going back along the same edge gets -4, below every angle,
                // so it is chosen only at a dead end. A closed edge that follows itself isn't
                // going back.
                const double turn = next != i && m_halves[next].edge.IsSame(m_halves[i].edge)
                                        ? -4  // back
                                        : std::atan2(vecDot(vecCross(way, nextWay), normal), vecDot(way, nextWay));
                if (turn > most) {
                    most = turn;
                    m_halves[i].next = next;
                }
            }
            // Still -10 if no use starts at this corner.
            if (most < -5)
                throw Standard_Failure("The edges of a loop aren't connected");
        }
    }

    // The direction from one end of the edge to a point just beside it. Unlike tangents, these also differ between
    // curves that touch at the corner.
    static XYZ getWayFromCorner(const Half& half, int end) {
        double first = 0, last = 0;
        const handle<Geom_Curve> curve = BRep_Tool::Curve(half.edge, first, last);
        // A forward use ends at the last parameter, and a backward use starts there.
        const bool isLast = half.isForward == (end == 1);
        gp_Pnt corner;
        gp_Vec speed;
        curve->D1(isLast ? last : first, corner, speed);
        // Converts the distance to a parameter step: at speed 2, it is 0.005. The limit on the
        // speed avoids a division by zero, and a short edge is sampled at its middle at most.
        const double step = std::min(kBeside / std::max(speed.Magnitude(), kEps), (last - first) / 2);
        return fromPnt(curve->Value(isLast ? last - step : first + step)) - fromPnt(corner);
    }

    int groupOf(int half) const { return m_faceGroups[m_halves[half].face]; }

    // Finds the counterpart of each edge use. If solids touch along a line, more than two faces meet there; the
    // counterpart is then the next one round the edge, through the material.
    void pairHalves() {
        ShapeMap<std::vector<int>> byEdge;
        for (int i = 0; i < int(m_halves.size()); ++i) {
            if (!byEdge.IsBound(m_halves[i].edge))
                byEdge.Bind(m_halves[i].edge, {});
            byEdge.ChangeFind(m_halves[i].edge).push_back(i);
        }
        for (int i = 0; i < int(m_halves.size()); ++i) {
            const std::vector<int>& all = byEdge.Find(m_halves[i].edge);
            int best = -1;
            // Above 2 pi, so that the first suitable candidate is always accepted.
            double least = 10;
            for (int other : all) {
                // Counterparts run in opposite directions, as both loops go round their outward
                // normals. Uses that already have a twin are skipped, which keeps the pairs
                // mutual.
                if (m_halves[i].twin >= 0 || m_halves[other].twin >= 0 ||
                    m_halves[other].isForward == m_halves[i].isForward ||
                    m_faceBodies[m_halves[other].face] != m_faceBodies[m_halves[i].face])
                    continue;
                const double angle = all.size() > 2 ? angleThroughSolid(m_halves[i], m_halves[other]) : 0;
                if (angle < least) {
                    least = angle;
                    best = other;
                }
            }
            if (best >= 0) {
                m_halves[best].twin = i;
                m_halves[i].twin = best;
            }
        }
        for (int i = 0; i < int(m_halves.size()); ++i) {
            // This also removes seams: the seam of a full cylinder is used twice by the same face,
            // so both uses become inner.
            m_halves[i].isInner = m_halves[i].twin >= 0 && groupOf(i) == groupOf(m_halves[i].twin);
            if (!m_halves[i].isInner)
                m_groups[groupOf(i)].halves.push_back(i);
        }
        // At an inner edge, the loop goes on with whatever follows the edge's twin in the
        // neighbouring piece. The number of steps is limited because a face may have nothing but
        // inner edges: on a sphere with only a seam, the two uses would lead to each other
        // forever.
        for (Half& half : m_halves)  // skips edges within a face
            for (std::size_t steps = 0; m_halves[half.next].isInner && steps < m_halves.size(); ++steps)
                half.next = m_halves[m_halves[half.next].twin].next;
    }

    // The angle about the edge from one face to the other, starting into the material. Both
    // directions are taken at the middle of the edge.
    double angleThroughSolid(const Half& from, const Half& to) const {
        XYZ along;
        tangentOf(from, &along);
        auto intoFace = [&](const Half& half, double sense, XYZ* normal) {
            const TopoDS_Face& face = m_faces[half.face];
            Owner<Surface> surface = fromKernel(BRep_Tool::Surface(face));
            UV uv;
            surface->projectPntToSurf(middleOf(half), &uv);
            *normal = (face.Orientation() == TopAbs_REVERSED ? -1 : 1) * surface->getNormalAt(uv);
            // The face lies to the left of its loop, so this vector points from the edge into the
            // face. The other use runs the opposite way, hence its sense of -1.
            return vecCross(*normal, sense * along);
        };
        XYZ normal, otherNormal;
        const XYZ start = intoFace(from, 1, &normal), end = intoFace(to, -1, &otherNormal);
        // Measured from the first face against its normal. At a cube's edge, this is atan2(1, 0),
        // a quarter turn; at a right-angled notch, -pi/2 becomes 3/2 pi. Zero becomes a full turn,
        // so a face folded back onto the first one comes last.
        const double angle = std::atan2(-vecDot(end, normal), vecDot(end, start));
        return angle < 1e-9 ? angle + 2 * std::numbers::pi : angle;
    }

    // ---- Edges
    // If several edges coincided, returns the one with the same faces.
    Source sourceOf(const Half& half) const {
        const std::vector<Source>* sources = m_edgeSources.Seek(half.edge);
        if (!sources || sources->size() < 2)
            return sources ? sources->front() : Source();
        Source best;
        // Starting at -1 ensures that a source is chosen even if no faces match. If several match
        // equally well, the first one registered is kept.
        int most = -1;
        for (const Source& source : *sources) {
            int common = 0;
            for (int face : {half.face, half.twin < 0 ? -1 : m_halves[half.twin].face})
                for (int side = 0; side < 2 && face >= 0; ++side)
                    if (const Face* old = m_operands[source.operand].edges[source.index]->getFace(side))
                        common += m_groups[m_faceGroups[face]].source == Source{source.operand, old->getIndex()};
            if (common > most) {
                most = common;
                best = source;
            }
        }
        return best;
    }
    TopoDS_Vertex startOf(const Half& half) const {
        // Both functions ignore the edge's own orientation by default, so isForward alone decides.
        return half.isForward ? TopExp::FirstVertex(half.edge) : TopExp::LastVertex(half.edge);
    }
    TopoDS_Vertex endOf(const Half& half) const {
        return half.isForward ? TopExp::LastVertex(half.edge) : TopExp::FirstVertex(half.edge);
    }
    // Whether the second use continues the first as the same edge between the same faces.
    bool continues(int first, int second) const {
        const Half &a = m_halves[first], &b = m_halves[second];
        if (first == second || a.next != second || (a.twin < 0) != (b.twin < 0) || sourceOf(a) != sourceOf(b))
            return false;
        // The adjacent face must continue too, in reverse: after the twin of b comes the twin of
        // a. If a third face meets the corner between them, this fails and the edge ends there.
        if (a.twin >= 0 && (m_halves[b.twin].next != a.twin || groupOf(a.twin) != groupOf(b.twin)))
            return false;
        // A common known source is enough. Edges without one, such as new intersections, must also
        // lie on the same curve.
        return (sourceOf(a).operand >= 0 || liesOnSameCurve(a, b)) && !closesSpline(a, b);
    }
    // Closed lines and circles continue at their start; a closed spline ends there.
    static bool closesSpline(const Half& a, const Half& b) {
        double start = 0, end = 0, otherStart = 0, otherEnd = 0;
        const handle<Geom_Curve> curve = BRep_Tool::Curve(a.edge, start, end);
        BRep_Tool::Curve(b.edge, otherStart, otherEnd);
        const double place = a.isForward ? end : start, next = b.isForward ? otherStart : otherEnd;
        // Compares the parameters where the pieces meet. On a spline from 0 to 1, they are equal
        // at an inner joint, say 0.4 and 0.4, but 1 and 0 where the curve closes, which exceeds
        // half the range.
        return !handle<Geom_BSplineCurve>::DownCast(curve).IsNull() &&
               std::fabs(place - next) > 0.5 * (curve->LastParameter() - curve->FirstParameter());
    }
    static bool liesOnSameCurve(const Half& a, const Half& b) {
        double start = 0, end = 0, otherStart = 0, otherEnd = 0;
        handle<Geom_Curve> first = BRep_Tool::Curve(a.edge, start, end),
                           second = BRep_Tool::Curve(b.edge, otherStart, otherEnd);
        Owner<GCurve> curve = fromKernel(first, start, end);
        // Other curves aren't compared by shape; they must be the same kernel object.
        if (curve->curveType() != CurveType::Line && curve->curveType() != CurveType::Arc)
            return first == second;
        // Start, middle and end are enough, since three points determine a circle.
        for (double share : {0.0, 0.5, 1.0}) {
            double distance = 0;
            if (curve->projectPoint(fromPnt(second->Value(otherStart + share * (otherEnd - otherStart))), nullptr,
                                    nullptr, false, nullptr, &distance) ||
                distance > 1e-6)
                return false;
        }
        return true;
    }

    void makeChains() {
        // The reverse of next, without inner uses.
        std::vector<int> previous(m_halves.size(), -1);
        for (int i = 0; i < int(m_halves.size()); ++i)
            if (!m_halves[i].isInner)
                previous[m_halves[i].next] = i;
        for (int i = 0; i < int(m_halves.size()); ++i) {
            if (m_halves[i].isInner || m_halves[i].chain >= 0)
                continue;
            int first = i;  // go back to the start of the edge or, if it is closed, once round
            // If the pieces 0 to 3 form a closed edge and i is 0, this goes back over 3 and 2 to 1
            // and stops, as 0 comes before it. The chain is then 1, 2, 3, 0.
            while (previous[first] >= 0 && continues(previous[first], first) && previous[first] != i)
                first = previous[first];
            Chain chain{{first}, sourceOf(m_halves[first])};
            while (continues(chain.halves.back(), m_halves[chain.halves.back()].next) &&
                   m_halves[chain.halves.back()].next != first)
                chain.halves.push_back(m_halves[chain.halves.back()].next);
            // Twins get the number as well, so the outer loop doesn't build the same edge again
            // from the other side.
            for (int half : chain.halves) {
                m_halves[half].chain = int(m_chains.size());
                if (m_halves[half].twin >= 0)
                    m_halves[m_halves[half].twin].chain = int(m_chains.size());
            }
            m_chains.push_back(std::move(chain));
        }
        for (Chain& chain : m_chains)
            orient(chain);
    }

    // Old edges keep their direction. A new edge runs forward along the face whose source comes first.
    void orient(Chain& chain) {
        const Half& first = m_halves[chain.halves[0]];
        bool isTurned = false;
        if (chain.source.operand >= 0) {
            const Edge* old = m_operands[chain.source.operand].edges[chain.source.index];
            XYZ middle = middleOf(first), along, oldAlong;
            tangentOf(first, &along);
            // Stays 0 for an edge without a curve, which is straight and has the same direction
            // everywhere.
            double near = 0;
            if (old->getCurve())
                old->getCurve()->projectPoint(middle, nullptr, &near, true);
            old->evalxyz(near, nullptr, &oldAlong);
            isTurned = vecDot(along, oldAlong) < 0;
        } else if (first.twin >= 0) {
            isTurned = m_groups[groupOf(first.twin)].source < m_groups[groupOf(chain.halves[0])].source;
        }
        // The opposite direction consists of the twins in reverse order: a, b becomes twin of b,
        // twin of a. At an open border there are no twins, so the chain stays as it is.
        if (isTurned && first.twin >= 0) {
            std::reverse(chain.halves.begin(), chain.halves.end());
            for (int& half : chain.halves)
                half = m_halves[half].twin;
        }
        // Only closed chains of several pieces get past this point; a single piece never continues
        // itself.
        if (chain.source.operand < 0 || !continues(chain.halves.back(), chain.halves.front()))
            return;
        // A closed edge keeps its starting point, unless another edge ends on it.
        const XYZ& start = m_operands[chain.source.operand].edges[chain.source.index]->getVertex(0);
        auto same = std::find_if(chain.halves.begin(), chain.halves.end(),
                                 [&](int half) { return vecDist(cornerAt(startOf(m_halves[half])), start) <= kEps; });
        if (same != chain.halves.end())
            std::rotate(chain.halves.begin(), same, chain.halves.end());
    }
    static XYZ middleOf(const Half& half) {
        double start = 0, end = 0;
        return fromPnt(BRep_Tool::Curve(half.edge, start, end)->Value((start + end) / 2));
    }
    // The direction of travel at the middle of the edge. It isn't normalised, so only its
    // direction is meaningful.
    static void tangentOf(const Half& half, XYZ* tangent) {
        double start = 0, end = 0;
        gp_Pnt p;
        gp_Vec v;
        BRep_Tool::Curve(half.edge, start, end)->D1((start + end) / 2, p, v);
        *tangent = (half.isForward ? 1 : -1) * XYZ(v.X(), v.Y(), v.Z());
    }

    // Extends the curve of the first piece over the whole chain instead of joining curves. This
    // needs the same parameter speed in all pieces. Forward pieces 0 to 2 and 2 to 5 give 0 + 5 as
    // the new end. Backward, the first piece is 2 to 5, so the new start is 5 - 5 = 0.
    void makeEdge(GeomEdit& edit, const Chain& chain) {
        const Half &first = m_halves[chain.halves.front()], &last = m_halves[chain.halves.back()];
        double start = 0, end = 0, range = 0;
        handle<Geom_Curve> kernelCurve = BRep_Tool::Curve(first.edge, start, end);
        Owner<GCurve> curve = fromKernel(kernelCurve, start, end);
        for (int half : chain.halves) {
            double from = 0, to = 0;
            BRep_Tool::Curve(m_halves[half].edge, from, to);
            range += to - from;
        }
        if (first.isForward)
            curve->setEndParam(1, start + range);
        else
            curve->setEndParam(0, end - range);
        // Must come after the range is set, because start and end refer to the kernel's direction.
        if (!first.isForward)
            curve->flip();
        // Stays null for a line, which is fully described by its two ends.
        SharedConst<GCurve> shared;
        if (curve->curveType() != CurveType::Line)
            shared.reset(curve.release());
        edit.addEdge(cornerAt(startOf(first)), cornerAt(endOf(last)), shared);
    }

    // ---- Faces
    void makeFace(GeomEdit& edit, const Group& group) {
        SharedConst<Surface> surface;
        // A face with a known source shares the operand's surface instead of getting a converted
        // copy.
        if (group.source.operand >= 0)
            surface = m_operands[group.source.operand].faces[group.source.index]->getSharedSurface();
        else
            surface.reset(fromKernel(BRep_Tool::Surface(group.sample)).release());
        Face* face = edit.addFace(surface, false);
        face->setReversed(looksInwards(group.sample, *surface));
        Arr<EdgeLoop> loops;
        for (const int first : group.halves) {
            if (m_halves[first].isInLoop)
                continue;
            Arr<EdgeUse> uses;
            // Follows next until it reaches a use that is already in a loop. Every later use of
            // this loop in group.halves is then skipped.
            for (int at = first; !m_halves[at].isInLoop; at = m_halves[at].next) {
                m_halves[at].isInLoop = true;
                const Chain& chain = m_chains[m_halves[at].chain];
                bool isForward = std::find(chain.halves.begin(), chain.halves.end(), at) != chain.halves.end();
                // An edge of several pieces is entered at its first piece in the loop's direction.
                // For the chain 3, 4 with twins 8, 9, the other face meets 9 first, the twin of
                // the last piece, and adds the edge there as backward.
                if (at == (isForward ? chain.halves.front() : m_halves[chain.halves.back()].twin))  // once per edge
                    uses.push_back({GeomEdit::edges(edit.getGeometry())[m_halves[at].chain], isForward ? 0 : 1});
            }
            loops.push_back(EdgeLoop(std::move(uses), true));
        }
        GeomEdit::setLoops(face, std::move(loops));
        GeomEdit::markOuterLoops(face);
        GeomEdit::updateEnvelope(face);
    }

    // The surface may differ from the kernel's: if two faces coincide, the kernel keeps either of them.
    static bool looksInwards(const TopoDS_Face& kernelFace, const Surface& surface) {
        // Compares the normals of both surfaces at a point on an edge. If they agree, the kernel's
        // orientation applies; if they are opposite, a forward face counts as reversed. Without a
        // usable edge or projection, the result is false.
        Owner<Surface> own = fromKernel(BRep_Tool::Surface(kernelFace));
        TopExp_Explorer edge(kernelFace, TopAbs_EDGE);
        // Degenerated edges have no curve to take a point from.
        while (edge.More() && BRep_Tool::Degenerated(TopoDS::Edge(edge.Current())))
            edge.Next();
        if (!edge.More())
            return false;
        double start = 0, end = 0;
        const handle<Geom_Curve> curve = BRep_Tool::Curve(TopoDS::Edge(edge.Current()), start, end);
        const XYZ point = fromPnt(curve->Value((start + end) / 2));  // not an end, which may be a pole without a normal
        UV uv, ownUV;
        if (surface.projectPntToSurf(point, &uv) || own->projectPntToSurf(point, &ownUV))
            return false;
        bool isSame = vecDot(surface.getNormalAt(uv), own->getNormalAt(ownUV)) > 0;
        return isSame == (kernelFace.Orientation() == TopAbs_REVERSED);
    }

    const std::vector<KernelResult::Operand>& m_operands;
    const ShapeMap<Source>& m_faceSources;
    const ShapeMap<std::vector<Source>>& m_edgeSources;
    std::vector<XYZ> m_corners;
    std::vector<Group> m_groups;
    // These three run in parallel, with one entry per kernel face.
    std::vector<TopoDS_Face> m_faces;
    std::vector<int> m_faceGroups, m_faceBodies;
    // Linked by index, as the vector grows while faces are being collected.
    std::vector<Half> m_halves;
    std::vector<Chain> m_chains;
};
}  // namespace

Owner<Geometry> KernelResult::read(const TopoDS_Shape& shape) {
    // The reader only appends, so results of an earlier call have to go. The registered sources
    // remain for further calls.
    m_faceSources.clear();
    m_edgeSources.clear();
    return Reader(m_data->operands, m_data->faces, m_data->edges).read(shape, &m_faceSources, &m_edgeSources);
}
