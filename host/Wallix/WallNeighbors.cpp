/*
 * Decides from the curves, widths and heights of walls which of them lie directly side by side or
 * end to end. A search by place supplies candidates, and areNeighbors tests them, first by height
 * and direction and then by measured distances. findAllParallelNbrs repeats this from each wall it
 * accepts, so it also reaches walls that don't touch the first one.
 */
#include "Wallix/WallNeighbors.h"

#include "Formex/CurveTools.h"
#include "Formex/TessEpsCntrl.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/ADocument.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

// Arcs need only a common centre in plan, so their radii may differ. An arc and a line are never
// parallel.
bool areParallel(const GCurve& a, const GCurve& b) {
    const auto *arcA = asKindOf<GArc>(&a), *arcB = asKindOf<GArc>(&b);
    if (arcA && arcB) {
        const XYZ between = arcB->getCenter() - arcA->getCenter();
        return std::hypot(between.x, between.y) <= TessEpsCntrl().getVertexEps();
    }
    // For unit tangents, the length of the cross product is the sine of the angle between them, so
    // lines in opposite directions also pass.
    return !arcA && !arcB && vecLength(vecCross(a.getTangent(0), b.getTangent(0))) <= std::sin(kTenthOfDegree);
}

namespace {

bool overlapInHeight(const VWall& a, const VWall& b) {
    const double low = std::max(a.getBaseElevation_(), b.getBaseElevation_());
    // Walls that merely stand on one another, with the top of one at the base of the other, don't
    // overlap.
    return low + kVecTolerance < std::min(a.getBaseElevation_() + a.getHeight(), b.getBaseElevation_() + b.getHeight());
}

// The lateral distance of the second curve from the first one, and the gap between their ends, which is negative if
// they overlap.
void measure(const GCurve& a, const GCurve& b, double* beside, double* gap) {
    double params[2];
    XYZ foot;
    *beside = 0.0;
    for (int end = 0; end < 2; ++end) {
        XYZ point = b.getEnd(end);
        // Without this, a difference in elevation would count as lateral distance.
        point.z = a.getEnd(0).z;
        double distance = 0.0;
        a.projectPoint(point, &foot, &params[end], false, nullptr, &distance);
        *beside = std::max(*beside, distance);
    }
    // Parameters of arcs are angles, which the radius turns into lengths. On a line from 0 to 10,
    // feet at 12 and 15 give a gap of 2, and feet at 8 and 15 give -2.
    const double unit = asKindOf<GArc>(&a) ? static_cast<const GArc&>(a).getRadius() : 1.0;
    *gap = unit * std::max(std::min(params[0], params[1]) - a.getEndParam(1),
                           a.getEndParam(0) - std::max(params[0], params[1]));
}

bool areNeighbors(const VWall& a, const VWall& b) {
    if (!a.getCurve() || !b.getCurve() || !overlapInHeight(a, b) || !areParallel(*a.getCurve(), *b.getCurve()))
        return false;
    double beside = 0.0, gap = 0.0;
    measure(*a.getCurve(), *b.getCurve(), &beside, &gap);
    const double tolerance = TessEpsCntrl().getVertexEps(), reach = 0.5 * (a.getWidth() + b.getWidth());
    // Walls 0.2 and 0.4 wide touch if their curves are 0.3 apart, but they must also overlap in
    // length, or they would meet only at a corner.
    const bool faceToFace = std::fabs(beside - reach) <= tolerance && gap < -tolerance;
    const bool continues = beside < reach - tolerance && std::fabs(gap) <= tolerance;
    return faceToFace || continues;
}

}  // namespace

Arr<VWall*> findNeighborWalls(ADocument* doc, const VWall* wall) {
    kvo::Set<ElementId> near;
    DocumentJoinHandler::get(doc)->findNear(DocumentJoinHandler::getPlace(*wall), &near);
    Arr<VWall*> found;
    for (ElementId id : near) {
        auto* other = doc->getElementAs<VWall>(id);
        if (other && other != wall && areNeighbors(*wall, *other))
            found.push_back(other);
    }
    return found;
}

Arr<VWall*> findAllParallelNbrs(ADocument* doc, const VWall* wall, const std::function<bool(const VWall&)>& accepts) {
    Arr<VWall*> found;
    Arr<const VWall*> toAsk{wall};
    while (!toAsk.empty()) {
        const VWall* next = toAsk[toAsk.size() - 1];
        toAsk.pop_back();
        // The check against the walls already found ends the search, because neighbours lead back
        // to each other. It doesn't continue from a wall that is refused, so walls reached only
        // through that one are left out.
        for (VWall* neighbor : findNeighborWalls(doc, next))
            if (neighbor != wall && !found.contains(neighbor) && (!accepts || accepts(*neighbor))) {
                found.push_back(neighbor);
                toAsk.push_back(neighbor);
            }
    }
    // Makes the result independent of the order in which the walls were reached.
    std::sort(found.begin(), found.end(), [](const VWall* a, const VWall* b) { return a->getId() < b->getId(); });
    return found;
}
