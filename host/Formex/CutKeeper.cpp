/*
 * Reuses the result of an earlier cut when an equal solid is cut by the same plane. Cuts are
 * looked up by the address of the solid's first surface, then compared by plane and by every face
 * and edge. A match replaces the solid with a copy of the stored result; otherwise the cut runs
 * and is recorded if it succeeds. The newest keeper on each thread is the one in use, so keepers
 * must be destroyed in reverse order on the thread that made them.
 */
#include "Formex/CutKeeper.h"

#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Ostrel/VecOps.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <utility>

namespace {

struct Cut {
    Geometry before, after;  // keep the shared surfaces alive, so that their addresses identify them
    XYZ normal, along;
    double height;
    int newFace;  // -1 if there is none

    // Where the origin lies within the plane doesn't matter, only its height along the normal. The
    // x direction must agree too.
    bool isAt(const Plane& plane) const {
        return vecAlmostEqual(normal, plane.getNorm()) && vecAlmostEqual(along, plane.getX()) &&
               almostEqual(height, vecDot(plane.getOrigin(), plane.getNorm()));
    }
};

bool haveSameStyle(const GNode& a, const GNode& b) {
    return a.getTag() == b.getTag() && a.getGStyleId() == b.getGStyleId() && a.getFlags() == b.getFlags();
}

bool areCopies(const Edge& a, const Edge& b) {
    return a.getSharedCurve() == b.getSharedCurve() && a.getVertex(0) == b.getVertex(0) &&
           a.getVertex(1) == b.getVertex(1) && haveSameStyle(a, b);
}

// Faces with regions never count as copies.
bool areCopies(const Face& a, const Face& b) {
    if (a.getSharedSurface() != b.getSharedSurface() || a.isReversed() != b.isReversed() || a.getNumRegions() ||
        b.getNumRegions() || a.getRenderStyleId() != b.getRenderStyleId() || a.getNumLoops() != b.getNumLoops() ||
        !haveSameStyle(a, b))
        return false;
    for (int i = 0; i < a.getNumLoops(); ++i)
        if (!std::ranges::equal(a.getLoop(i)->getUses(), b.getLoop(i)->getUses(), [](const auto& one, const auto& two) {
                // The edges belong to different solids, so their indices are compared; the edges
                // themselves are checked by the overload for solids.
                return one.side == two.side && one.edge->getIndex() == two.edge->getIndex();
            }))
            return false;
    return true;
}

bool areCopies(const Geometry& a, const Geometry& b) {
    if (a.getNumFaces() != b.getNumFaces() || a.getNumEdges() != b.getNumEdges())
        return false;
    for (int i = 0; i < a.getNumFaces(); ++i)
        if (!areCopies(*a.getFace(i), *b.getFace(i)))
            return false;
    for (int i = 0; i < a.getNumEdges(); ++i)
        if (!areCopies(*a.getEdge(i), *b.getEdge(i)))
            return false;
    return true;
}

}  // namespace

// One surface can have several entries, for different planes or solids.
struct CutKeeper::Cuts {
    std::unordered_multimap<const Surface*, Cut> byFirstSurface;
    static thread_local Cuts* s_current;
};
thread_local CutKeeper::Cuts* CutKeeper::Cuts::s_current = nullptr;

// m_cuts is declared before m_outer and is therefore ready here.
CutKeeper::CutKeeper() : m_cuts(new Cuts), m_outer(std::exchange(Cuts::s_current, m_cuts.get())) {}
CutKeeper::~CutKeeper() { Cuts::s_current = m_outer; }

Err CutKeeper::cutOnce(Geometry* solid, const Plane& plane, Face** cutFace, const std::function<Err(Face**)>& cut) {
    if (!Cuts::s_current)
        return cut(cutFace);
    auto& known = Cuts::s_current->byFirstSurface;
    // The solid must have at least one face.
    const Surface* first = solid->getFace(0)->getSurface();
    for (auto [at, end] = known.equal_range(first); at != end; ++at)
        if (const Cut& same = at->second; same.isAt(plane) && areCopies(same.before, *solid)) {
            // The info is taken from the solid before it is overwritten.
            Geometry after(same.after);
            after.assignGInfo(*solid);
            *solid = after;
            if (cutFace)
                *cutFace = same.newFace < 0 ? nullptr : solid->getFace(same.newFace);
            return Err_Success;
        }
    // The cut changes the solid in place, so its earlier state is copied first.
    const Geometry before(*solid);
    Face* made = nullptr;
    if (const Err err = cut(&made))
        return err;
    // The face is stored as an index, since its pointer is no use in later copies.
    known.emplace(first, Cut{before, *solid, plane.getNorm(), plane.getX(), vecDot(plane.getOrigin(), plane.getNorm()),
                             made ? made->getIndex() : -1});
    if (cutFace)
        *cutFace = made;
    return Err_Success;
}
