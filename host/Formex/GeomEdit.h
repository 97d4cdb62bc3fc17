// Edits solids face by face and loop by loop; for use within this library only. Each operation keeps the links between
// faces, loops and edges consistent. The caller must make sure that the result is a solid, and must call finish() at
// the end.
#pragma once

#include "Formex/Geometry.h"

#include <vector>

class GeomEdit {
public:
    explicit GeomEdit(Geometry& geometry) : m_geometry(geometry) {}
    Geometry& getGeometry() const { return m_geometry; }

    // ---- Adding. If the geometry has a generator and a history is given, the new part gets an id.
    Face* addFace(const SharedConst<Surface>& surface, bool reversed, const FaceHist* history = nullptr);
    Edge* addEdge(const XYZ& start, const XYZ& end, const SharedConst<GCurve>& curve = nullptr,
                  const EdgeHist* history = nullptr);
    // Replaces the face's loops.
    static void setLoops(Face* face, Arr<EdgeLoop> loops);
    // Keeps the marked loops and appends others.
    static void changeLoops(Face* face, const std::vector<char>& isKept, Arr<EdgeLoop> added);
    static void setEnds(Edge* edge, const XYZ& start, const XYZ& end) {
        edge->m_ends[0] = start;
        edge->m_ends[1] = end;
    }
    static void flip(Edge* edge);  // reverses its direction without changing its faces
    static void setCurve(Edge* edge, const SharedConst<GCurve>& curve) { edge->m_curve = curve; }
    // Transforms surfaces, curves, points and everything on the faces. When mirroring, the loops are reversed to keep
    // their orientation; edges keep their ends and swap their sides.
    static void transform(const OwnerArr<Edge>& edges, Face* const* faces, int faceCount, const Trf& trf);

    // Merges two faces on the same surface. The edges between them are removed.
    void joinFaces(Face* face, Face* other);
    // For stand-alone faces: takes over loops and edges.
    static void takeBoundary(Face* face, Owner<Face> other);

    // ---- Removing
    void consumeFace(Face* face);  // removes it from the body, but it can still be read
    void dropFace(Face* face);
    void dropLooseEdges();  // edges without a face

    // ---- Finishing
    // Distinguishes outer loops from holes by their orientation.
    static void markOuterLoops(Face* face, int first = 0);
    // Sets the surface's envelope to the box of the loops.
    static void updateEnvelope(Face* face);
    // Removes loose edges and sorts the parts. Unchanged loops are still sorted, unless ids were reassigned.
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
    static void putOutOfOrder(Edge* edge);  // call this when it gets another id, so that its loops are sorted again
    static void renumber(GeomBody& body);
    static void storeLoops(Face* face);  // only for stand-alone faces

private:
    static void linkLoop(Face* face, int index);
    static void unlinkLoop(Face* face, const EdgeLoop& loop);
    static void orderLoops(Face* face, bool idsChanged);

    Geometry& m_geometry;
};

// The loops as points and curves, for tests after the edges have been removed.
struct FormerLoops {
    struct Loop {
        bool isOuter;
        std::vector<std::pair<XYZ, SharedConst<GCurve>>>
            edges;  // start point of each edge, and its curve if it isn't straight
    };
    std::vector<Loop> loops;
};
