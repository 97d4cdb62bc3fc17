/*
 * Keeps a solid as lists of edges and faces, and copies, builds, merges, checks, measures and
 * splits such solids. A part's index is its position in its list, and each face names its
 * geometry, so fieldsReplaced_ must follow when the body is replaced as a whole. Most edits go
 * through GeomEdit and close with finish. Splitting copies the whole solid once per component,
 * strips what belongs to the others and merges cavities into the body around them.
 */
#include "Formex/Geometry.h"

#include "Formex/CurveLoop.h"
#include "Formex/FaceUV.h"
#include "Formex/GeomEdit.h"
#include "Formex/GeomHistComputer.h"
#include "Formex/Plane.h"
#include "Formex/Profile.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/AString.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/Trf.h"

#include <algorithm>

A_CLASS_DEF(Geometry, GBRep, A_CREATE)
A_FIELDS(Geometry, 1, A_F(m_epsType), A_F(m_body))

// ---- The body -----------------------------------------------------------------------------------------------------

GeomBody& GeomBody::operator=(const GeomBody& other) {
    if (this == &other)
        return *this;
    GeomBody copy;
    copy.edges.reserve(other.edges.size());
    for (const Edge* edge : other.edges) {
        Owner<Edge> made(new Edge(*edge));
        made->m_index = copy.edges.size();
        copy.edges.append(std::move(made));
    }
    copy.faces.reserve(other.faces.size());
    for (const Face* face : other.faces) {
        Owner<Face> made(new Face(*face, Face::WithoutEdges()));
        made->m_index = copy.faces.size();
        Arr<EdgeLoop> loops = face->m_loops;
        // The copied loops still point to the edges of the other body. Each edge's index, which
        // has to equal its position, leads to its counterpart: a use of other.edges[4] becomes one
        // of copy.edges[4].
        for (EdgeLoop& loop : loops)
            for (EdgeUse& use : loop.m_edges)
                use.edge = copy.edges[use.edge->m_index];
        GeomEdit::setLoops(made.get(), std::move(loops));
        made->m_isInOrder = face->m_isInOrder;
        copy.faces.append(std::move(made));
    }
    for (const Face* face : other.consumed)
        copy.consumed.append(face->copy());
    swap(copy);
    return *this;
}

void GeomBody::swap(GeomBody& other) noexcept {
    faces.swap(other.faces);
    edges.swap(other.edges);
    consumed.swap(other.consumed);
}

Geometry::Geometry(const TessEpsCntrl& eps) : m_epsType(eps.getType()) {}

Geometry::Geometry(const Geometry& other) : GBRep(other), m_epsType(other.m_epsType), m_body(other.m_body) {
    fieldsReplaced_();
}

Geometry& Geometry::operator=(const Geometry& other) {
    GBRep::operator=(other);
    m_epsType = other.m_epsType;
    m_body = other.m_body;
    fieldsReplaced_();
    return *this;
}

Geometry::~Geometry() = default;

void Geometry::fieldsReplaced_() {
    for (const OwnerArr<Face>* faces : {&m_body.faces, &m_body.consumed})
        for (Face* face : *faces)
            GeomEdit::setGeometry(face, this);
}

// ---- Ids ----------------------------------------------------------------------------------------------------------

namespace {
// The history of a copied part: the kind, the original part and the caller's number.
template <class Hist>
Hist copiedHist(const GeomCopyData& data, int kind, int computerType, int source) {
    // Without tag pairs or a computer, original part 12 copied with index 3 gets the history
    // (kind, 12, 3). An entry for 12 in m_tagPairs replaces both numbers.
    TagIdxPair from{source, data.m_index};
    if (const TagIdxPair* other = data.m_tagPairs ? kvo::find(*data.m_tagPairs, source) : nullptr)
        from = *other;
    Arr<int> keys;
    // Computed keys take precedence, but only if the call returns zero and delivers exactly as
    // many keys as Hist holds. Otherwise the pair above is used.
    if (data.m_histComputer && !data.m_histComputer->computeKeys(computerType, source, &keys) &&
        keys.size() == Hist::Size)
        return Hist(keys.data());
    return Hist(kind, from.tag, from.idx);
}
}  // namespace

// Without a generator the copy keeps all ids. With one, parts that have an id are registered anew
// under a history that by default names their original.
Owner<Geometry> Geometry::copy(const GeomCopyData& data) const {
    Owner<Geometry> result(new Geometry(*this));
    if (!data.m_generator)
        return result;
    result->m_generator = data.m_generator;
    result->dropConsumedFaces();
    for (Face* face : result->m_body.faces)
        if (face->getTag() != -1)
            data.m_generator->updateForFace(
                face, copiedHist<FaceHist>(data, FaceHistoryKind::CopiedFace, GeomHistComputer::Face, face->getTag()));
    // Edges are registered only on request. Otherwise they lose the id taken over from the
    // original, so that no edge carries an id which the new generator didn't give.
    for (Edge* edge : result->m_body.edges)
        if (edge->getTag() != -1 && !data.m_copyEdges)
            edge->setTag(-1);
        else if (edge->getTag() != -1)
            data.m_generator->updateForEdge(
                edge, copiedHist<EdgeHist>(data, EdgeHistoryKind::CopiedEdge, GeomHistComputer::Edge, edge->getTag()));
    GeomEdit(*result).finish(true);
    return result;
}

int Geometry::setGeometryTag(GeomGenerator* generator, const CurveHist& history) {
    if (generator)
        generator->updateForCurve(this, history);
    return getTag();
}

// ---- Content ------------------------------------------------------------------------------------------------------

namespace {
// Parts are sorted by id; those without one come last.
template <class T>
T* findTag(const OwnerArr<T>& nodes, int tag) {
    for (T* node : nodes)
        if (node->getTag() == tag)
            return node;
    return nullptr;
}
}  // namespace

// The index alone proves nothing: a consumed face names this geometry too, and its index may
// belong to another face. Therefore the face at that position is compared as well.
bool Geometry::hasFace(const Face* face) const {
    return face && face->getGeometry() == this && face->getIndex() < getNumFaces() && getFace(face->getIndex()) == face;
}

// -1 means that a part has no id, so a search for it would return the first part without one.
Face* Geometry::getFaceWithTag(int tag) const { return tag == -1 ? nullptr : findTag(m_body.faces, tag); }
Edge* Geometry::getEdgeWithTag(int tag) const { return tag == -1 ? nullptr : findTag(m_body.edges, tag); }

void Geometry::getEdges(Arr<Edge*>* edges) const {
    for (Edge* edge : m_body.edges)
        edges->push_back(edge);
}

// ---- Construction and simple edits --------------------------------------------------------------------------------

Face* Geometry::addFace(const Plane& plane, const OwnerArr<CurveLoop>& loops, const FaceHist* history) {
    Profile profile;
    if (loops.empty() || profile.build(loops, plane.getNorm(), getEpsCntrl()))
        return nullptr;
    GeomEdit edit(*this);
    Face* face = edit.addFace(SharedConst<Surface>(plane.copy(false).release()), false, history);
    Arr<EdgeLoop> boundary;
    for (const Profile::Loop& loop : profile.loops) {
        Arr<EdgeUse> uses;
        for (const Profile::Side& side : loop.sides) {
            EdgeHist named(EdgeHistoryKind::EdgeOnCurve, side.tag);
            uses.push_back({edit.addEdge(side.start, side.end, side.curve, side.tag == -1 ? nullptr : &named), 0});
        }
        boundary.push_back(EdgeLoop(std::move(uses), loop.isOuter));
    }
    GeomEdit::setLoops(face, std::move(boundary));
    GeomEdit::updateEnvelope(face);
    edit.finish();
    return face;
}

Face* Geometry::addFace(const Plane& plane, const CurveLoop& loop, const FaceHist* history) {
    OwnerArr<CurveLoop> loops;
    loops.append(loop.copy());
    return addFace(plane, loops, history);
}

Face* Geometry::addFace(const Surface& surface, const CurveLoop& loop, const FaceHist* history) {
    if (const auto* plane = asKindOf<Plane>(&surface))
        return addFace(*plane, loop, history);
    if (!loop.isValid(getEpsCntrl()))
        return nullptr;
    // Samples each curve at 0 and 0.5. A point that can't be projected or is too far from the
    // surface refuses the face before anything is added.
    for (const GCurve* curve : loop)
        for (double t : {0.0, 0.5}) {
            double distance = 0;
            if (surface.projectPntToSurf(curve->getPoint(t), nullptr, &distance) ||
                std::fabs(distance) > getEpsCntrl().getVertexEps())
                return nullptr;
        }
    GeomEdit edit(*this);
    Face* face = edit.addFace(SharedConst<Surface>(surface.copy(false).release()), false, history);
    Arr<EdgeUse> uses;
    for (const GCurve* curve : loop) {
        const bool isStraight = curve->curveType() == CurveType::Line;
        EdgeHist named(EdgeHistoryKind::EdgeOnCurve, curve->getTag());
        uses.push_back({edit.addEdge(curve->getEnd(0), curve->getEnd(1),
                                     SharedConst<GCurve>(isStraight ? nullptr : curve->copy().release()),
                                     curve->getTag() == -1 ? nullptr : &named),
                        0});
    }
    // uses is copied, not moved, because it may be needed again below for the reversed loop.
    GeomEdit::setLoops(face, {EdgeLoop(uses)});
    if (!isOuterLoop(*face, *face->getFirstLoop())) {  // the face must have the orientation of its surface
        // Turns the loop round without touching the edges: AB, BC, CA become AC, CB, BA, which
        // means the opposite order and side 1 of every edge.
        std::reverse(uses.begin(), uses.end());
        for (EdgeUse& use : uses)
            use.side = 1;
        GeomEdit::setLoops(face, {EdgeLoop(uses)});
    }
    GeomEdit::updateEnvelope(face);
    edit.finish();
    return face;
}

// Takes a loose face together with the edges it owns. A face that already belongs to a geometry is
// refused, and as the argument owns it, it is deleted on return.
Face* Geometry::acquireFace(Owner<Face> owned) {
    Face* face = owned.get();
    if (!face || face->getGeometry())
        return nullptr;
    for (int i = 0; i < GeomEdit::ownEdges(*face).size(); ++i)
        m_body.edges.append(GeomEdit::ownEdges(*face).release(i));
    GeomEdit::ownEdges(*face).clear();
    m_body.faces.append(std::move(owned));
    face->setFlag(NodeFlag::Live);
    GeomEdit(*this).finish();
    return face;
}

// Moves the edges and faces themselves, so the pointers between them stay valid. The other
// geometry is destroyed here, along with its consumed faces.
void Geometry::acquireGeometry(Owner<Geometry> other) {
    if (!other)
        return;
    for (int i = 0; i < other->m_body.edges.size(); ++i)
        m_body.edges.append(other->m_body.edges.release(i));
    for (int i = 0; i < other->m_body.faces.size(); ++i)
        m_body.faces.append(other->m_body.faces.release(i));
    other->m_body.edges.clear();
    other->m_body.faces.clear();
    GeomEdit(*this).finish();
}

void Geometry::removeFace(Face* face) {
    if (!hasFace(face))
        return;
    GeomEdit edit(*this);
    edit.dropFace(face);
    edit.finish();
}

// Without a face, region is itself taken for the face to remove. Otherwise only the region leaves
// its face, and the generator must forget its nodes, as it may still point to the region.
void Geometry::removeFace(GFace* region, bool, const kvo::Set<int>*, Face* face, const void*) {
    if (!face)
        return removeFace(asKindOf<Face>(region));
    if (face->releaseRegion(region) && m_generator)
        m_generator->forgetNodes();
}

// The generator forgets its nodes first, so that it holds no pointers to parts that are about to
// be destroyed.
void Geometry::removeAll() {
    if (m_generator)
        m_generator->forgetNodes();
    GeomBody().swap(m_body);
}

// ---- Measures -----------------------------------------------------------------------------------------------------

double Geometry::computeVolume() const {
    // An open shell encloses no volume, so the result is 0. Otherwise it has a sign: a shell that
    // is inside out gives a negative volume, which assignCavitiesToBodies relies on.
    if (isGeometryOpen() || !hasFaces())
        return 0;
    const XYZ origin = getNumEdges() ? getEdge(0)->getVertex(0) : XYZ();  // near the solid, for accuracy
    double volume = 0;
    for (const Face* face : m_body.faces)
        volume += measureFace(*face, origin).volume;
    return volume;
}

double Geometry::computeArea() const {
    double area = 0;
    for (const Face* face : m_body.faces)
        area += face->getArea();
    return area;
}

bool Geometry::isGeometryOpen() const {
    return std::any_of(m_body.edges.begin(), m_body.edges.end(),
                       [](const Edge* edge) { return !edge->getFace(0) || !edge->getFace(1); });
}

bool Geometry::validate(const GeomValidationOptions&, AString* reason) const {
    auto refuse = [reason](const AString& text) {
        if (reason)
            *reason = text;
        return false;
    };
    const double eps = getEpsCntrl().getVertexEps();
    for (const Face* face : m_body.faces)
        for (int i = 0; i < face->getNumLoops(); ++i) {
            const Arr<EdgeUse>& uses = face->getLoop(i)->getUses();
            for (int k = 0; k < uses.size(); ++k)
                if (!vecAlmostEqual(uses[k].end(), uses[(k + 1) % uses.size()].start(), eps))
                    return refuse(AString::format("A loop of face %d is open.", face->getTag()));
        }
    if (isGeometryOpen())
        return refuse("An edge lacks a face.");
    // Written as a negation so that an undefined volume is refused too. A geometry without faces
    // passes.
    if (hasFaces() && !(computeVolume() > 0))
        return refuse("The solid is inside out or flat.");
    return true;
}

// A shell that is inside out is a cavity of the smallest body that contains it.
static void assignCavitiesToBodies(OwnerArr<Geometry>* shells) {
    const auto boxOf = [](const Geometry* body) {
        Outline box;
        body->addToBBox(&box);
        return box;
    };
    for (int i = 0; i < shells->size(); ++i) {
        const Geometry* cavity = (*shells)[i];
        if (cavity->computeVolume() >= 0)
            continue;
        Geometry* around = nullptr;
        double least = 0;
        // The smallest positive volume wins: a cavity within bodies of 1000 and 8 goes to the one
        // of 8. Slots emptied by earlier releases stay null until removeNulls, hence the test of
        // body.
        for (Geometry* body : *shells)
            if (body && body != cavity && boxOf(body).contains(boxOf(cavity)))
                if (double volume = body->computeVolume(); volume > 0 && (!around || volume < least)) {
                    around = body;
                    least = volume;
                }
        if (around)
            around->acquireGeometry(shells->release(i));
    }
    shells->removeNulls();
}

void Geometry::getComponents(OwnerArr<Geometry>* components) const {
    // A face can belong to several bodies, so connectivity is determined per region.
    std::vector<std::vector<int>> nodes(getNumFaces());
    int count = 0;
    // nodes[i][k] is the node of loop k of face i, and count shifts each face's regions to numbers
    // of their own. If the loops of face 0 lie in regions 0, 0, 1, they get nodes 0, 0, 1 and
    // count becomes 2; the single loop of face 1 then gets node 2.
    for (int i = 0; i < getNumFaces(); ++i) {
        nodes[i] = regionsOfLoops(*getFace(i));
        if (nodes[i].empty())
            nodes[i].push_back(0);  // face without edges
        int regionCount = 1 + *std::max_element(nodes[i].begin(), nodes[i].end());
        for (int& node : nodes[i])
            node += count;
        count += regionCount;
    }
    EquivalenceRelationTracker bodies(count);
    // An edge joins the regions on its two sides. A face's loops lie in one array, so subtracting
    // the first loop gives the loop's number k. Edges that lack a face join nothing.
    for (const Edge* edge : m_body.edges)
        if (edge->getFace(0) && edge->getFace(1))
            bodies.unionNodes(nodes[edge->getFace(0)->getIndex()][edge->getLoop(0) - edge->getFace(0)->getFirstLoop()],
                              nodes[edge->getFace(1)->getIndex()][edge->getLoop(1) - edge->getFace(1)->getFirstLoop()]);
    OwnerArr<Geometry> found;
    for (int root = 0; root < count; ++root) {
        if (bodies.findRoot(root) != root)
            continue;
        Owner<Geometry> body(new Geometry(*this));
        body->dropConsumedFaces();
        GeomEdit edit(*body);
        // The copy has its faces in the same order, so i and nodes apply to both solids. Going
        // backwards keeps the faces still to come at their positions when one is dropped.
        for (int i = getNumFaces(); i-- > 0;) {
            Face* face = body->getFace(i);
            Arr<EdgeLoop> kept;
            for (int k = 0; k < face->getNumLoops(); ++k)
                if (bodies.findRoot(nodes[i][k]) == root)
                    kept.push_back(*face->getLoop(k));
            // Drops a face if none of its loops belongs to this body. A face that never had loops
            // is judged by its single node instead.
            if (kept.empty() && (face->getNumLoops() || bodies.findRoot(nodes[i][0]) != root)) {
                edit.dropFace(face);
            } else if (kept.size() < face->getNumLoops()) {
                GeomEdit::setLoops(face, std::move(kept));
                GeomEdit::updateEnvelope(face);
            }
        }
        edit.finish();
        found.append(std::move(body));
    }
    // A cavity shares no edge with the shell around it and so has come out as a component of its
    // own.
    assignCavitiesToBodies(&found);
    for (int i = 0; i < found.size(); ++i)
        components->append(found.release(i));
}

// ---- GNode --------------------------------------------------------------------------------------------------------

Err Geometry::transform(const Trf& trf) {
    if (!trf.isConformal())
        return Err_InvalidInput;
    std::vector<Face*> faces(m_body.faces.begin(), m_body.faces.end());
    faces.insert(faces.end(), m_body.consumed.begin(), m_body.consumed.end());
    GeomEdit::transform(m_body.edges, faces.data(), int(faces.size()), trf);
    GeomEdit(*this).finish();
    return Err_Success;
}

void Geometry::addToBBox(Outline* box) const {
    for (const Edge* edge : m_body.edges)
        edge->addToBBox(box);
    // A bounded planar face lies within the box of its edges, which are already included. A curved
    // face can bulge beyond its edges, and a face without loops has none.
    for (const Face* face : m_body.faces)
        if (!face->isPlanar() || !face->getNumLoops())
            face->addToBBox(box);
}

Reach Geometry::getReach(const XYZ& direction) const {
    Reach reach;
    for (const Edge* edge : m_body.edges)
        reach.add(edge->getReach(direction));
    // On a plane or cylinder, a straight line through any point of a bounded face runs to the
    // edges, and one of its ends reaches at least as far in the given direction. Surfaces of type
    // Other may reach further than their edges.
    for (const Face* face : m_body.faces)
        if (face->surfaceType() == SurfaceType::Other)
            reach.add(face->getReach(direction));
    return reach;
}
