// Intersects faces with lines, and tests whether faces and edges coincide.
#include "Formex/BadInput.h"
#include "Formex/CurveTools.h"
#include "Formex/Edge.h"
#include "Formex/FaceTools.h"
#include "Formex/FaceUV.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"

#include <algorithm>

namespace {
// Hits are appended to those already in the array. The array may be null, so the hits are counted
// separately for the return value.
bool meet(const Face& face, const GLine& line, Arr<UV>* hits, double eps, bool within, bool ignoreHoles) {
    if (!isFinite(line.getOrigin()) || !isFinite(line.getDirection()) || !isFinite(eps)) {
        badInput("a meeting of a face and a line");
        return false;
    }
    Arr<XYZ> points;
    Arr<UV> uvs;
    if (!face.getSurface() || intersectSurfWithCurve(*face.getSurface(), line, line.isBounded(), true, nullptr, &points,
                                                     &uvs) != IntersectionResult::Points)
        return false;
    int count = 0;
    for (int i = 0; i < points.size(); ++i) {
        // The lower limit gives the boundary some width even if the caller passes 0, as
        // doesLineIntFaceInOuterBd() does.
        if (within && !classifyPointInFormerLoops(face, points[i], std::max(eps, 1e-7), ignoreHoles))
            continue;
        ++count;
        if (hits)
            hits->push_back(uvs[i]);
    }
    return count > 0;
}
}  // namespace

bool intersectFaceWithLine(const Face& face, const GLine& line, Arr<UV>* hits, double eps, bool within) {
    return meet(face, line, hits, eps, within, false);
}

bool doesLineIntFaceInOuterBd(const Face& face, const GLine& line, Arr<UV>* hits) {
    return meet(face, line, hits, 0, true, true);
}

bool facesAreCoincident(const Face& a, const Face& b, bool* sameSense, double eps, const Trf* relative) {
    if (!a.getSurface() || !b.getSurface())
        return false;
    Owner<Surface> moved;
    const Surface* other = b.getSurface();
    if (relative) {
        // Transforms a copy, as the surface of b must not change.
        moved = other->copy();
        if (moved->transform(*relative))
            return false;
        other = moved.get();
    }
    bool isSame = false;
    if (!surfacesAreCoincident(*a.getSurface(), *other, &isSame, eps))
        return false;
    // Opposed surfaces still give faces of the same sense if just one of the faces is reversed:
    // isSame is false, the flags differ, and false == false is true.
    if (sameSense)
        *sameSense = isSame == (a.isReversed() == b.isReversed());
    return true;
}

Err edgeOverlapsFace(const Edge& edge, const Face& face, double eps, bool* overlaps) {
    if (!overlaps || !isFinite(eps))
        return badInput("edgeOverlapsFace");
    if (!face.getSurface())
        return Err_InvalidInput;
    *overlaps = false;
    eps = std::max(eps, 1e-7);
    // The points at which the edge crosses the boundary of the face. Each section between them is either inside or
    // outside.
    Owner<GCurve> curve = edge.convertToCrv();
    // With both ends included, an edge that crosses nothing is tested as one section.
    std::vector<double> stops{0, 1};
    Arr<Edge*> bounds;
    face.getEdges(&bounds);
    for (const Edge* bound : bounds) {
        Arr<double> params;
        intersectCurves(*curve, *bound->convertToCrv(), true, &params);
        // Brings the curve's own parameters to the range from 0 to 1 that evalxyz() takes below.
        for (double param : params)
            stops.push_back(curve->normParam(param));
    }
    std::sort(stops.begin(), stops.end());
    for (std::size_t i = 1; i < stops.size(); ++i) {
        double distance = 0;
        XYZ middle, foot;
        edge.evalxyz((stops[i - 1] + stops[i]) / 2, &middle);
        // The middle decides for the whole section. Sections up to ten times eps long are skipped,
        // 1e-6 at the least eps, as their middle is too close to the boundary to tell. The middle
        // must also lie on the surface within eps, and a place on the boundary counts as in the
        // face.
        if ((stops[i] - stops[i - 1]) * curve->approxLength() <= 10 * eps ||
            face.projectPntToSurf(middle, nullptr, &distance, &foot) || std::fabs(distance) > eps ||
            !classifyPoint(face, foot, eps, false))
            continue;
        *overlaps = true;
        break;
    }
    return Err_Success;
}
