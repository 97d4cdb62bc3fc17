/*
 * Answers geometric questions about solids: what a ray hits, where a point lies, how far two
 * solids are apart and whether they are equal. The tests build on each other: getSolidDistance()
 * looks for contact and containment with classifyPointInSolid(), which casts rays with
 * rayHitsTarget(), and only then measures with the kernel. The functions at the end deal with
 * edges between smoothly connected faces, and hideEdgesBetweenTangentFaces() is the only one here
 * that changes its solid.
 */
#include "Formex/SolidQueries.h"
#include "Formex/BadInput.h"

#include "Formex/CurveTools.h"
#include "Formex/Edge.h"
#include "Formex/FaceUV.h"
#include "Formex/Geometry.h"
#include "Formex/KernelModel.h"
#include "Formex/KernelShapes.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Pictal/GCurve.h"
#include "Pictal/GLine.h"

#include <BRepExtrema_DistShapeShape.hxx>
#include <Standard_Failure.hxx>

#include <algorithm>

// A miss also returns Err_Success, so callers have to look at isHit as well.
Err rayHitsTarget(const XYZ& start, const XYZ& direction, const Geometry& target, double tolerance,
                  TargetHitStruct* hit, const kvo::Closure1<const Face*, bool>* filter, bool onlyForward) {
    if (!hit || !isFinite(start) || !isFinite(direction) || vecIsNull(direction))
        return badInput("rayHitsTarget");
    *hit = TargetHitStruct();
    const GLine ray = GLine::unbounded(start, direction);
    // Distances are compared without their sign, so of hits at -3 and 5 the first wins, unless
    // onlyForward drops it. On a tie, the face found first stays. The small tolerance keeps a hit
    // at the start itself.
    auto isNearer = [&](double param) {
        return !(onlyForward && param < -kVecTolerance) && !(hit->isHit && std::fabs(param) >= std::fabs(hit->param));
    };
    for (int i = 0; i < target.getNumFaces(); ++i) {
        const Face* face = target.getFace(i);
        Arr<XYZ> points;
        Arr<UV> hits;
        if ((filter && !(*filter)(face)) || !face->getSurface())
            continue;
        if (face->surfaceType() == SurfaceType::Other && face->getNumLoops()) {
            for (double param : crossFaceByKernel(*face, ray))
                if (isNearer(param)) {
                    *hit = {true, param, face, {}, nullptr};
                    face->projectPntToSurf(start + param * ray.getDirection(), &hit->uv);
                }
            continue;
        }
        // The surface may go on beyond the face, so each point is checked against the face below.
        // Intersections that aren't single points are skipped.
        if (intersectSurfWithCurve(*face->getSurface(), ray, false, true, nullptr, &points, &hits) !=
            IntersectionResult::Points)
            continue;
        for (int k = 0; k < points.size(); ++k) {
            const double param = vecDot(points[k] - start, ray.getDirection());
            if (!isNearer(param) || !classifyPoint(*face, points[k], 1e-7, false))
                continue;  // holes aren't part of the solid
            *hit = {true, param, face, hits[k], nullptr};
        }
    }
    if (!hit->isHit)
        return Err_Success;
    // Only the edges of the face that was hit are looked at. The limit starts at the tolerance and
    // shrinks with each match, so the nearest edge remains.
    const XYZ point = start + hit->param * ray.getDirection();
    double least = tolerance;
    Arr<Edge*> edges;
    hit->face->getEdges(&edges);
    for (const Edge* edge : edges)
        if (double distance = 0;
            !edge->convertToCrv()->closestPoint(point, nullptr, nullptr, false, &distance) && distance <= least) {
            hit->edge = edge;
            least = distance;
        }
    return Err_Success;
}

int classifyPointInSolid(const Geometry& solid, const XYZ& point, double eps) {
    if (!isFinite(point)) {
        badInput("classifyPointInSolid");
        return 0;
    }
    Outline box;
    solid.addToBBox(&box);
    if (!box.contains(point, eps))
        return 0;
    // This has to come before the rays: from a point on a face, the side seen at the first hit
    // would say nothing reliable.
    for (int i = 0; i < solid.getNumFaces(); ++i) {
        double distance = 0;
        XYZ foot;
        if (!solid.getFace(i)->projectPntToSurf(point, nullptr, &distance, &foot) && std::fabs(distance) <= eps &&
            solid.getFace(i)->isPntWithinFace(foot, eps))
            return 2;
    }
    // The first face hit by a ray shows either its inner or its outer side. Rays through edges are ambiguous.
    for (const XYZ& direction : {XYZ(0.577, 0.211, 0.789), XYZ(-0.311, 0.871, 0.379), XYZ(0.133, -0.427, 0.894)}) {
        TargetHitStruct hit;
        // If the ray fails or its hit is within 1e-6 of an edge, the next direction is tried. If
        // that happens to all three, the point counts as outside.
        if (rayHitsTarget(point, direction, solid, 1e-6, &hit, nullptr, true) || hit.edge)
            continue;
        if (!hit.isHit)
            return 0;
        XYZ normal;
        hit.face->evaluate(hit.uv, nullptr, &normal);
        // The normal is taken as pointing out of the solid. From the centre of a cube, the first
        // ray leaves through the top, where both point up: 1. From outside, the first face hit
        // looks towards the start: 0.
        return vecDot(normal, direction) > 0;
    }
    return 0;
}

namespace {
// Whether the solids touch with a corner of one on a face of the other.
bool touchAlongFaces(const Geometry& a, const Geometry& b) {
    // Only corners are tested. Two flat faces that cross like a plus sign, without a corner on
    // each other, aren't recognised here, and getSolidDistance() goes on with its further tests.
    auto hasCornerOn = [](const Face& corners, const Face& face) {
        for (int i = 0; i < corners.getNumLoops(); ++i)
            for (const EdgeUse& use : corners.getLoop(i)->getUses())
                if (face.isPntWithinFace(use.start(), 1e-7))
                    return true;
        return false;
    };
    for (int i = 0; i < a.getNumFaces(); ++i)
        for (int k = 0; a.getFace(i)->isPlanar() && k < b.getNumFaces(); ++k) {
            const Face &face = *a.getFace(i), &other = *b.getFace(k);
            if (other.isPlanar() && surfacesAreCoincident(*face.getSurface(), *other.getSurface()) &&
                (hasCornerOn(other, face) || hasCornerOn(face, other)))
                return true;
        }
    return false;
}
}  // namespace

bool geomIsEmpty(const Geometry* solid) { return !solid || !solid->hasFaces(); }

Err findGeomComponents(const Geometry& solid, OwnerArr<Geometry>* components) {
    if (geomIsEmpty(&solid))
        return Err_Failure;
    solid.getComponents(components);
    return Err_Success;
}

Err getSolidDistance(const Geometry& a, const Geometry& b, double* distance) {
    if (!distance)
        return badInput("getSolidDistance");
    if (!a.hasFaces() || !b.hasFaces())
        return Err_InvalidInput;
    Outline boxA, boxB;
    a.addToBBox(&boxA);
    b.addToBBox(&boxB);
    // One corner is enough for containment: if one solid lies wholly within the other, so does its
    // first corner. Overlaps that these tests don't show are left to the kernel.
    if (boxA.intersects(boxB, 1e-7) && (touchAlongFaces(a, b) || classifyPointInSolid(a, b.getEdge(0)->getVertex(0)) ||
                                        classifyPointInSolid(b, a.getEdge(0)->getVertex(0)))) {
        *distance = 0;
        return Err_Success;
    }
    try {
        KernelModel modelA(a), modelB(b);
        BRepExtrema_DistShapeShape extrema(modelA.getShape(), modelB.getShape());
        if (!extrema.IsDone())
            return Err_ModelingFailed;
        *distance = extrema.Value();
        return Err_Success;
    } catch (const Standard_Failure&) {
        return Err_ModelingFailed;
    }
}

Err compareGeometries(const Geometry& a, const Geometry& b, double eps, bool* differ) {
    if (!differ || !isFinite(eps))
        return badInput("compareGeometries");
    *differ = true;
    if (a.getNumFaces() != b.getNumFaces() || a.getNumEdges() != b.getNumEdges())
        return Err_Success;
    // Equal solids have the same edges at the same positions, and faces of the same kind and size. Their edges are
    // usually in the same order.
    const int numEdges = b.getNumEdges();
    std::vector<bool> isTaken(numEdges);
    for (int i = 0; i < numEdges; ++i) {
        XYZ middle, start = a.getEdge(i)->getVertex(0), end = a.getEdge(i)->getVertex(1);
        a.getEdge(i)->evalxyz(0.5, &middle);
        int found = -1;
        // Starts at the same index and wraps around: with 12 edges, edge 10 is compared with 10,
        // 11, 0, 1 and so on. If the order is the same, one try per edge is enough.
        for (int n = 0; n < numEdges && found < 0; ++n) {
            const int k = (i + n) % numEdges;
            if (isTaken[k])
                continue;
            const Edge& other = *b.getEdge(k);
            XYZ otherMiddle;
            other.evalxyz(0.5, &otherMiddle);
            const bool isSame =
                vecAlmostEqual(start, other.getVertex(0), eps) && vecAlmostEqual(end, other.getVertex(1), eps);
            const bool isTurned =
                vecAlmostEqual(start, other.getVertex(1), eps) && vecAlmostEqual(end, other.getVertex(0), eps);
            // The middle tells apart curves with the same ends, such as the two halves of a
            // circle.
            if (vecAlmostEqual(middle, otherMiddle, eps) && (isSame || isTurned))
                found = k;
        }
        if (found < 0)
            return Err_Success;
        isTaken[found] = true;
    }
    auto areasOf = [](const Geometry& solid) {
        std::vector<std::pair<int, double>> areas;
        for (int i = 0; i < solid.getNumFaces(); ++i)
            areas.emplace_back(solid.getFace(i)->surfaceType(), solid.getFace(i)->getArea());
        std::sort(areas.begin(), areas.end());
        return areas;
    };
    Outline box;
    a.addToBBox(&box);
    // An edge of length L that is off by eps changes an area by about eps * L, so the slack grows
    // with the size: an eps of 0.001 and a diagonal of 9 give 0.01.
    const double slack = eps * (1 + vecLength(box.getSize()));
    // Sorted by kind and area, so the order of the faces doesn't matter. Both lists are equally
    // long because the face counts were compared above, and std::equal relies on that.
    const auto areasA = areasOf(a), areasB = areasOf(b);
    *differ = !std::equal(areasA.begin(), areasA.end(), areasB.begin(), [&](const auto& x, const auto& y) {
        return x.first == y.first && std::fabs(x.second - y.second) <= slack;
    });
    return Err_Success;
}

// ---- Edges between smoothly connected faces
// ---------------------------------------------------------------------------

static bool isBetweenTangentFaces(const Edge& edge, double angle) {
    if (!edge.getFace(0) || !edge.getFace(1))
        return false;
    // Three places, since faces can be tangent at one point of an edge and not along it. The
    // negated test also rejects an angle that isn't a number.
    for (double along : {0.1, 0.5, 0.9}) {
        XYZ point;
        edge.evalxyz(along, &point);
        if (!(vecAngle(edge.getFace(0)->getNormal(point), edge.getFace(1)->getNormal(point)) <= angle))
            return false;
    }
    return true;
}

bool showsEdgesBetweenTangentFaces(const Geometry& solid, double angle, const kvo::Set<int>* edgeIds) {
    for (int i = 0; i < solid.getNumEdges(); ++i)
        if (const Edge* edge = solid.getEdge(i);
            !edge->isHidden() && (!edgeIds || edgeIds->contains(edge->getTag())) && isBetweenTangentFaces(*edge, angle))
            return true;
    return false;
}

void hideEdgesBetweenTangentFaces(Geometry* geometry, double angle, const kvo::Set<int>* edgeIds) {
    if (!geometry || !isFinite(angle)) {
        badInput("hideEdgesBetweenTangentFaces");
        return;
    }
    for (int i = 0; i < geometry->getNumEdges(); ++i)
        if (Edge* edge = geometry->getEdge(i);
            (!edgeIds || edgeIds->contains(edge->getTag())) && isBetweenTangentFaces(*edge, angle))
            edge->setDisplayCode(DisplayCode::Hidden);
}
