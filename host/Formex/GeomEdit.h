// How the sources of this library change solids: face by face and loop by loop. Every operation leaves the links
// between faces, loops and edges whole; the caller sees to it that the result is a solid, and calls finish() at the
// end.
#pragma once

#include "Formex/Geometry.h"

#include <vector>

class GeomEdit {
public:
    explicit GeomEdit(Geometry& geometry) : m_geometry(geometry) {}
    Geometry& getGeometry() const { return m_geometry; }

    // ---- Making. With a history, and when the geometry has a generator, the part gets its id.
    Face* addFace(const SharedConst<Surface>& surface, bool reversed, const FaceHist* history = nullptr);
    Edge* addEdge(const XYZ& start, const XYZ& end, const SharedConst<GCurve>& curve = nullptr,
                  const EdgeHist* history = nullptr);
    // Takes the place of the loops that the face had.
    static void setLoops(Face* face, Arr<EdgeLoop> loops);
    // Leaves the loops that are marked, and adds others behind them.
    static void changeLoops(Face* face, const std::vector<char>& isKept, Arr<EdgeLoop> added);
    static void setEnds(Edge* edge, const XYZ& start, const XYZ& end) {
        edge->m_ends[0] = start;
        edge->m_ends[1] = end;
    }
    static void flip(Edge* edge);  // it runs the other way; its faces stay as they are
    static void setCurve(Edge* edge, const SharedConst<GCurve>& curve) { edge->m_curve = curve; }
    // Moves surfaces, curves and points, and what lies on the faces. A mirror turns the loops round, so that they run
    // right again; edges keep their ends, and change their sides instead.
    static void transform(const OwnerArr<Edge>& edges, Face* const* faces, int faceCount, const Trf& trf);

    // Makes one face of two on the same surface. The edges between them are gone.
    void joinFaces(Face* face, Face* other);
    // For faces that stand alone: takes over loops and edges.
    static void takeBoundary(Face* face, Owner<Face> other);

    // ---- Taking away
    void consumeFace(Face* face);  // no longer part of the body, but still readable
    void dropFace(Face* face);
    void dropLooseEdges();  // those without a face

    // ---- Finishing
    // Tells outer loops from holes by the sense in which they run.
    static void markOuterLoops(Face* face, int first = 0);
    // The envelope of the surface becomes the box of the loops.
    static void updateEnvelope(Face* face);
    // Fixed order, no loose edges. Faces whose loops did not change are in order already, unless ids were given again.
    void finish(bool idsChanged = false) {
        dropLooseEdges();
        putInOrder(idsChanged);
    }
    void putInOrder(bool idsChanged = false);

    static GeomBody& body(Geometry& geometry) { return geometry.m_body; }
    static OwnerArr<Face>& faces(Geometry& geometry) { return geometry.m_body.faces; }
    static OwnerArr<Edge>& edges(Geometry& geometry) { return geometry.m_body.edges; }
    static OwnerArr<Edge>& ownEdges(Face& face) { return face.m_ownEdges; }
    static OwnerArr<Face>& consumed(Geometry& geometry) { return geometry.m_body.consumed; }
    static void setGeometry(Face* face, Geometry* geometry) { face->m_geometry = geometry; }
    static const SharedConst<FormerLoops>& formerLoops(const Face* face) { return face->m_formerLoops; }
    static void keepFormerLoops(Face* face);
    static void setFormerLoops(Face* face, Owner<FormerLoops> loops);
    static void dropFormerLoops(Face* face);
    static void linkLoops(Face* face);
    static void putOutOfOrder(Edge* edge);  // it gets another id: the loops through it must be looked at again
    static void renumber(GeomBody& body);
    static void storeLoops(Face* face);  // of a face that stands alone

private:
    static void linkLoop(Face* face, int index);
    static void unlinkLoop(Face* face, const EdgeLoop& loop);
    static void orderLoops(Face* face, bool idsChanged);

    Geometry& m_geometry;
};

// The loops as points and curves, for tests after the edges are gone.
struct FormerLoops {
    struct Loop {
        bool isOuter;
        std::vector<std::pair<XYZ, SharedConst<GCurve>>>
            edges;  // the start of each, and its curve when it is not straight
    };
    std::vector<Loop> loops;
};
