/*
 * Applies one change to the closed bodies of a geometry and another to its open shells. A body is
 * open if any of its edges has a face on one side only. For each run, the shells are moved to a
 * temporary geometry, both parts are changed, and the shells are put back. The run is first tried
 * on a copy, so both changes can be called twice and must behave the same each time.
 */
#include "Formex/OpenShells.h"

#include "Formex/GeomEdit.h"
#include "Ostrel/Matrix.h"

#include <algorithm>

namespace {
// Whether the body of each face is open, by face.
std::vector<bool> findOpen(const Geometry& geometry) {
    // Faces with a common edge belong to the same body; touching at a point doesn't join them.
    EquivalenceRelationTracker bodies(geometry.getNumFaces());
    for (int i = 0; i < geometry.getNumEdges(); ++i)
        if (const Edge& edge = *geometry.getEdge(i); edge.getFace(0) && edge.getFace(1))
            bodies.unionNodes(edge.getFace(0)->getIndex(), edge.getFace(1)->getIndex());
    std::vector<bool> isOpen(geometry.getNumFaces());
    // This needs a second pass, because roots are final only after all faces have been joined.
    // Only the root is marked here, and the last loop passes the mark on to each face.
    for (int i = 0; i < geometry.getNumEdges(); ++i)
        if (const Edge& edge = *geometry.getEdge(i); !edge.getFace(0) != !edge.getFace(1))
            isOpen[bodies.findRoot(edge.getFace(edge.getFace(0) ? 0 : 1)->getIndex())] = true;
    std::vector<bool> result(geometry.getNumFaces());
    for (int i = 0; i < geometry.getNumFaces(); ++i)
        result[i] = isOpen[bodies.findRoot(i)];
    return result;
}

// An empty isMoved moves everything. Released entries stay as nulls during the loop, so that the
// indices keep matching isMoved.
void moveFaces(OwnerArr<Face>& from, const std::vector<bool>& isMoved, Geometry* to, OwnerArr<Face>& target) {
    for (int i = 0; i < from.size(); ++i)
        if (isMoved.empty() || isMoved[i]) {
            GeomEdit::setGeometry(from[i], to);
            target.append(from.release(i));
        }
    from.removeNulls();
}

// Moves the open shells to a separate geometry. Their consumed faces return with them.
void splitOffShells(Geometry* geometry, Geometry* shells) {
    const std::vector<bool> isOpen = findOpen(*geometry);
    OwnerArr<Edge>& edges = GeomEdit::edges(*geometry);
    // Edges go first, while the face indices still match isOpen. One face is enough to decide, as
    // both faces of an edge are in the same body.
    for (int i = 0; i < edges.size(); ++i)
        if (const Face* face = edges[i]->getFace(edges[i]->getFace(0) ? 0 : 1); isOpen[face->getIndex()])
            GeomEdit::edges(*shells).append(edges.release(i));
    edges.removeNulls();
    moveFaces(GeomEdit::faces(*geometry), isOpen, shells, GeomEdit::faces(*shells));
    shells->setGenerator(geometry->getGenerator());
    GeomEdit(*shells).finish();
    GeomEdit(*geometry).finish();
}

void putBack(Geometry* shells, Geometry* geometry) {
    moveFaces(GeomEdit::consumed(*shells), {}, geometry, GeomEdit::consumed(*geometry));
    moveFaces(GeomEdit::faces(*shells), {}, geometry, GeomEdit::faces(*geometry));
    OwnerArr<Edge>& edges = GeomEdit::edges(*shells);
    for (int i = 0; i < edges.size(); ++i)
        GeomEdit::edges(*geometry).append(edges.release(i));
    edges.removeNulls();
    GeomEdit(*geometry).finish();
}

Err change(Geometry* geometry, const GeometryChange& changeSolids, const GeometryChange& changeShells) {
    Geometry shells(geometry->getEpsCntrl());
    splitOffShells(geometry, &shells);
    // A part without faces is skipped, and the shells aren't touched once the solids have failed.
    Err err = geometry->hasFaces() ? changeSolids(geometry) : Err_Success;
    if (!err && shells.hasFaces())
        err = changeShells(&shells);
    // Needed after a failure too, because the local geometry would otherwise take its faces and
    // edges with it.
    putBack(&shells, geometry);
    return err;
}
}  // namespace

bool isAllOpen(const Geometry& geometry) {
    const std::vector<bool> isOpen = findOpen(geometry);
    // all_of is true for an empty list, so a geometry without faces needs its own test.
    return !isOpen.empty() && std::all_of(isOpen.begin(), isOpen.end(), [](bool open) { return open; });
}

Err changeSolidsAndShells(Geometry* geometry, const GeometryChange& changeSolids, const GeometryChange& changeShells) {
    Geometry trial(*geometry);
    if (Err err = change(&trial, changeSolids, changeShells))
        return err;
    // The change is repeated instead of copying the trial, because a copy would replace the face
    // objects.
    return change(geometry, changeSolids, changeShells);
}
