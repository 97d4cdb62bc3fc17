/*
 * Turns the location lines of walls into a network and traces the closed faces between them.
 * Building a Net joins wall ends and crossings into nodes, cuts the walls into segments there,
 * stores each segment in both directions, and drops those hidden in thicker walls. findFaces then
 * follows the segments from node to node until each direction has been used once. A face can be
 * passed through withoutDeadEnds to remove walls that are merely walked round, and makeFaceOutline
 * offsets its segments and joins them into a loop. Walls are referred to by index throughout, so
 * the same list must be used for all steps.
 */
#include "Zonara/WallFaces.h"

#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <map>
#include <numbers>
#include <numeric>
#include <optional>
#include <set>
#include <utility>

namespace {

// Tolerance for lengths and distances, and also the smallest area accepted for an outline.
constexpr double kNear = 0.01;
constexpr XYZ kUp{0.0, 0.0, 1.0};

// Half of the thicker wall, plus the tolerance: widths of 0.5 and 0.3 give 0.25 + 0.01 = 0.26.
double getReach(const WallLine& a, const WallLine& b) { return std::max(a.width, b.width) / 2 + kNear; }
// Parameters of an arc are angles, so they are multiplied by the radius: from 0 to 0.5 at a radius
// of 10 is a length of 5. For other curves the difference of the parameters is taken as the
// length.
double getLength(const WallLine& wall, double start, double end) {
    const auto* arc = asKindOf<GArc>(wall.curve.get());
    return std::abs(end - start) * (arc ? arc->getRadius() : 1.0);
}

// For example, an end of a chimney or lining. `distance` is measured between the location lines.
bool endsBeside(const WallLine& wall, int end, const WallLine& other, double* param, double* distance) {
    // Largest sine of the angle between the walls, nearly 6 degrees. The sign is ignored, so the
    // walls may run in opposite directions.
    constexpr double kSlight = 0.1;
    bool isOnWall = false;
    // Widths of 0.1 and 0.6 allow a distance of 0.35 + 0.01, which means that the faces of the two
    // walls touch.
    return !other.curve->projectPoint(wall.curve->getEnd(end), nullptr, param, false, &isOnWall, distance) &&
           isOnWall && *distance <= (wall.width + other.width) / 2 + kNear &&
           std::abs(vecCross(wall.curve->getTangent(end), other.curve->getTangent(*param, false)).z) <= kSlight;
}

// ---- The network of walls ------------------------------------------------------------------------------------------

class Net {
public:
    // The steps depend on their order: nodes must be joined before walls are cut, and hidden
    // segments can only be found among the cut ones. The list of walls is held by reference and
    // must outlive this object.
    explicit Net(const std::vector<WallLine>& walls)
        : m_walls(walls), m_stops(walls.size()), m_isMet(2 * walls.size()), m_next(2 * walls.size()) {
        std::iota(m_next.begin(), m_next.end(), 0);
        findMeetings();
        cutWalls();
        leaveOutWallsInOthers();
    }
    std::vector<WallFace> findFaces();

private:
    struct Stop {
        double param;
        int node;
    };
    // An end that meets the side of another wall.
    struct Way {
        // `end` is also the number of its node: 2 * wall for the start of a wall, 2 * wall + 1 for
        // its end.
        int end, wall;
        double param, distance;
    };
    // Each wall segment exists once in both directions.
    struct Directed {
        WallStretch stretch;
        int node;  // start of the segment
    };

    // Finds the representative of a joined node, and shortens the path on the way so that later
    // searches are faster.
    int getNode(int node) {
        while (m_next[node] != node)
            node = m_next[node] = m_next[m_next[node]];
        return node;
    }
    // Stored node numbers may stop being representatives after this, so they have to go through
    // getNode again before they are compared.
    void unite(int a, int b) { m_next[getNode(a)] = getNode(b); }
    void findMeetings();
    void meet(int a, int b, std::vector<Way>* ways, std::vector<Way>* waysBeside);
    void stopAtNearestWalls(std::vector<Way> ways);
    void cutWalls();
    void leaveOutWallsInOthers();
    void sortAround(std::vector<int>* leaving) const;

    const std::vector<WallLine>& m_walls;
    std::vector<std::vector<Stop>> m_stops;
    std::vector<char> m_isMet;  // by end
    std::vector<int> m_next;    // union-find structure for nodes: both ends of each wall, followed by crossings
    // Opposite directions are neighbours at an even and the following odd index, so `i ^ 1` is the
    // way back along segment i.
    std::vector<Directed> m_directed;
};

void Net::findMeetings() {
    std::vector<Outline> boxes(m_walls.size());
    std::vector<Way> ways, waysBeside;
    for (int i = 0; i < int(m_walls.size()); ++i) {
        const GCurve* curve = m_walls[i].curve.get();
        // A wall without a curve is skipped but keeps its index and its two nodes, so the
        // numbering stays valid.
        if (!curve)
            continue;
        curve->addToBBox(&boxes[i]);
        boxes[i].addMargin_(m_walls[i].width / 2 + kNear);
        // A closed wall, such as a full circle, starts and ends at the same node.
        if (curve->isClosed())
            unite(2 * i, 2 * i + 1);
        // Visits each pair once, when the box of the earlier wall is already known.
        for (int other = 0; other < i; ++other)
            if (m_walls[other].curve && boxes[i].intersects(boxes[other]))
                meet(i, other, &ways, &waysBeside);
    }
    // Whether an end has met anything is only certain after all pairs. A lining's end beside a
    // wall counts only if it has no proper meeting.
    std::ranges::copy_if(waysBeside, std::back_inserter(ways), [&](const Way& way) { return !m_isMet[way.end]; });
    stopAtNearestWalls(std::move(ways));
}

void Net::meet(int a, int b, std::vector<Way>* ways, std::vector<Way>* waysBeside) {
    std::vector<XYZ> met;
    for (const auto& [one, other] : {std::pair(a, b), std::pair(b, a)})
        for (const int end : {0, 1}) {
            // findWallMeeting sets these only if it gets as far as the side of the wall, so they
            // are used for result 2 but not for joined ends.
            double param = 0.0, distance = 0.0;
            const int at = findWallMeeting(m_walls[one], end, m_walls[other], &param, &distance);
            if (at < 0) {
                if (m_walls[one].isLining && endsBeside(m_walls[one], end, m_walls[other], &param, &distance))
                    waysBeside->push_back({2 * one + end, other, param, distance});
                continue;
            }
            m_isMet[2 * one + end] = true;
            met.push_back(m_walls[one].curve->getEnd(end));
            if (at == 2)
                ways->push_back({2 * one + end, other, param, distance});
            else
                unite(2 * one + end, 2 * other + at);
        }
    const GCurve &curve = *m_walls[a].curve, &other = *m_walls[b].curve;
    Arr<double> params, otherParams;
    Arr<XYZ> points;
    if (intersectCurves(curve, other, true, &params, &otherParams, &points) != IntersectionResult::Points)
        return;
    // With two walls 0.5 wide, this is 3 * 0.26 = 0.78. Without it, walls that overlap slightly at
    // a corner would get a second node beside the joint, and a tiny segment between the two.
    const double reach = 3 * getReach(m_walls[a], m_walls[b]);  // a crossing near a joined end belongs to that joint
    for (int i = 0; i < int(points.size()); ++i) {
        if (std::ranges::any_of(met, [&](const XYZ& end) { return vecDist(end, points[i]) <= reach; }))
            continue;
        // A crossing gets one new node that is shared by both walls, each with its own parameter.
        const int node = int(m_next.size());
        m_next.push_back(node);
        m_stops[a].push_back({params[i], node});
        m_stops[b].push_back({otherParams[i], node});
    }
}

// Assigns each end or corner to the closest wall that it meets.
void Net::stopAtNearestWalls(std::vector<Way> ways) {
    // The closest walls come first, so the first way accepted for a node is the best one.
    std::ranges::sort(ways, {}, &Way::distance);
    std::set<int> ended;
    for (const Way& way : ways) {
        // Ends that were joined to a corner share this node, and the corner stops at one wall
        // only. This needs all joints from findMeetings to be complete.
        const int node = getNode(way.end);
        // Skips walls that already start or end at this node, which would otherwise get a needless
        // loop at their own end.
        if (node != getNode(2 * way.wall) && node != getNode(2 * way.wall + 1) && ended.insert(node).second)
            m_stops[way.wall].push_back({way.param, node});
    }
}

void Net::cutWalls() {
    for (int i = 0; i < int(m_walls.size()); ++i) {
        const GCurve* curve = m_walls[i].curve.get();
        if (!curve)
            continue;
        std::vector<Stop>& stops = m_stops[i];
        // With its own two ends added, each wall has at least two stops, so a wall that meets
        // nothing still gives one segment.
        stops.push_back({curve->getEndParam(0), 2 * i});
        stops.push_back({curve->getEndParam(1), 2 * i + 1});
        std::ranges::stable_sort(stops, {}, &Stop::param);
        for (size_t k = 1; k < stops.size(); ++k)  // several walls may end at the same point
            if (getLength(m_walls[i], stops[k - 1].param, stops[k].param) <= kNear)
                unite(stops[k - 1].node, stops[k].node);
    }
    // Runs after all walls have had their close stops joined, because the nodes are stored in
    // their final form here and a later joint would not reach them.
    for (int i = 0; i < int(m_walls.size()); ++i)
        for (size_t k = 1; k < m_stops[i].size(); ++k) {
            const Stop &from = m_stops[i][k - 1], &to = m_stops[i][k];
            const int start = getNode(from.node), end = getNode(to.node);
            // A short piece that returns to its own node lies inside a joint: for a width of 0.5,
            // up to 1.01 long. Longer ones, such as a full circle, are real loops and stay.
            if (start == end && getLength(m_walls[i], from.param, to.param) <= 2 * m_walls[i].width + kNear)
                continue;
            // Both directions must be added together and in this order, since other methods find
            // the opposite one by its index.
            m_directed.push_back({{i, false, from.param, to.param}, start});
            m_directed.push_back({{i, true, to.param, from.param}, end});
        }
}

// A partition may continue inside a thick wall. Parallel segments between the same two nodes are treated as one wall.
void Net::leaveOutWallsInOthers() {
    std::map<std::pair<int, int>, std::vector<int>> between;
    // Steps over pairs of directions. The smaller node comes first in the key, so segments are
    // grouped whichever way their walls run.
    for (int i = 0; i < int(m_directed.size()); i += 2)
        between[std::minmax(m_directed[i].node, m_directed[i + 1].node)].push_back(i);
    std::set<int> leftOut;
    for (auto& [nodes, stretches] : between) {
        const auto getWall = [&](int i) -> const WallLine& { return m_walls[m_directed[i].stretch.wall]; };
        // With the thickest first, each segment needs to be compared only with those before it.
        std::ranges::stable_sort(stretches, std::greater(), [&](int i) { return getWall(i).width; });
        for (size_t i = 1; i < stretches.size(); ++i) {
            const WallStretch& stretch = m_directed[stretches[i]].stretch;
            const XYZ middle = getWall(stretches[i]).curve->getPoint((stretch.start + stretch.end) / 2, false);
            if (std::any_of(stretches.begin(), stretches.begin() + i, [&](int thicker) {
                    double distance = 0.0;
                    // A partition 0.1 wide, 0.1 away from the line of a wall 0.5 wide, gives 0.1 +
                    // 0.05 = 0.15, which is below 0.26, so it is left out.
                    return !getWall(thicker).curve->closestPoint(middle, nullptr, nullptr, true, &distance) &&
                           distance + getWall(stretches[i]).width / 2 <= getWall(thicker).width / 2 + kNear;
                }))
                leftOut.insert({stretches[i], stretches[i] + 1});
        }
    }
    // Counts positions as they were before the removal, as leftOut has them. Both directions go
    // together, so the remaining ones still form pairs.
    int index = 0;
    std::erase_if(m_directed, [&](const Directed&) { return leftOut.count(index++) > 0; });
}

// Sorts counter-clockwise by direction, measured on a circle round all ends that meet there.
void Net::sortAround(std::vector<int>* leaving) const {
    constexpr double kAhead = 0.5, kSteps = 1e4;
    const auto getStart = [&](int i) {
        const WallStretch& stretch = m_directed[i].stretch;
        return m_walls[stretch.wall].curve->getPoint(stretch.start, false);
    };
    // Joined ends can lie apart by up to about the width of a wall, so directions are measured
    // from their average position.
    XYZ centre;
    for (const int i : *leaving)
        centre += getStart(i) / double(leaving->size());
    double radius = kAhead;
    // The circle grows with the distance of the ends: if the farthest is 0.4 from the centre, the
    // radius is 0.5 + 0.8 = 1.3. Close to the centre, the offsets between the ends would distort
    // the angles.
    for (const int i : *leaving)
        radius = std::max(radius, kAhead + 2 * vecDist(getStart(i), centre));
    const auto getDirection = [&](int i) {
        const WallStretch& stretch = m_directed[i].stretch;
        const WallLine& wall = m_walls[stretch.wall];
        // A segment shorter than the radius is measured at its far end.
        const double part = std::min(1.0, radius / getLength(wall, stretch.start, stretch.end));
        const XYZ ahead = wall.curve->getPoint(std::lerp(stretch.start, stretch.end, part), false) - centre;
        // Rounded to 0.0001, so that segments in practically the same direction compare as equal
        // and the wall index decides.
        const double angle = std::round(std::atan2(ahead.y, ahead.x) * kSteps);
        // Due west can come out as either -pi or +pi. Both become +31416 here, as otherwise such a
        // segment could be sorted first or last by chance.
        const bool isWest = angle <= -std::round(std::numbers::pi * kSteps);
        // The index is negated for reversed segments because the order round a node is mirrored at
        // the other end. Walls 3 and 5 that run side by side leave one node as 3, 5 and the other
        // as -5, -3, so the same wall stays on the same side.
        return std::pair(isWest ? -angle : angle, stretch.isReversed ? -stretch.wall : stretch.wall);
    };
    std::ranges::sort(*leaving, {}, getDirection);
}

std::vector<WallFace> Net::findFaces() {
    std::map<int, std::vector<int>> nodes;
    for (int i = 0; i < int(m_directed.size()); ++i)
        nodes[m_directed[i].node].push_back(i);
    // The path continues with the next segment on the left.
    std::vector<int> following(m_directed.size());
    for (auto& [node, leaving] : nodes) {
        sortAround(&leaving);
        // For someone arriving against leaving[i], the one before it counter-clockwise is the
        // leftmost turn: coming from the south, west is tried before north. With a single segment
        // at the node the index is its own, so the path turns back at a dead end.
        for (size_t i = 0; i < leaving.size(); ++i)
            following[leaving[i] ^ 1] = leaving[(i + leaving.size() - 1) % leaving.size()];
    }
    std::vector<WallFace> faces;
    std::vector<char> isDone(m_directed.size());
    for (int first = 0; first < int(m_directed.size()); ++first) {
        if (isDone[first])
            continue;
        WallFace& face = faces.emplace_back();
        // Each segment has exactly one predecessor, so the path comes back to `first` and each
        // direction ends up in one face. Inner faces run counter-clockwise, and the one round the
        // outside clockwise.
        for (int i = first; !isDone[i]; i = following[i]) {
            isDone[i] = true;
            face.push_back(m_directed[i].stretch);
        }
    }
    return faces;
}

// ---- Outlines ------------------------------------------------------------------------------------------------------

struct Edge {
    Owner<GCurve> curve;  // in the direction of the edge, but with the ends of the wall
    XYZ end;              // end of the segment
    int source;           // a step belongs to the previous edge
};

// True only for the same direction of travel. Lines must lie on one another, and arcs must share
// centre, radius and sense of rotation.
bool continues(const GCurve& before, const GCurve& after) {
    const auto *line = asKindOf<GLine>(&before), *nextLine = asKindOf<GLine>(&after);
    if (line && nextLine)
        return vecsAreParallel(line->getDirection(), nextLine->getDirection()) > 0 &&
               std::abs(vecDot(vecCross(kUp, line->getDirection()), nextLine->getOrigin() - line->getOrigin())) <=
                   kVecTolerance;
    const auto *arc = asKindOf<GArc>(&before), *nextArc = asKindOf<GArc>(&after);
    return arc && nextArc && vecDist(arc->getCenter(), nextArc->getCenter()) <= kVecTolerance &&
           std::abs(arc->getRadius() - nextArc->getRadius()) <= kVecTolerance &&
           (arc->getNorm().z > 0.0) == (nextArc->getNorm().z > 0.0);
}

// Null if the edge would have no length, or run in the opposite direction.
Owner<GCurve> makeBetween(const GCurve& edge, const XYZ& start, const XYZ& end) {
    Owner<GCurve> curve = edge.copy();
    if (auto* line = asKindOf<GLine>(curve.get())) {
        // Measured along the line, so an edge that would run backwards gives a negative length and
        // is refused as well.
        if (vecDot(end - start, line->getDirection()) < kNear)
            return nullptr;
        line->setEnds(start, end);
        return curve;
    }
    double from = 0.0, to = 0.0, period = 0.0, params[2];
    if (curve->getEndParams(params) || curve->projectPoint(start, nullptr, &from) ||
        curve->projectPoint(end, nullptr, &to))
        return nullptr;
    // Projection may return a parameter that is a full turn off. With a former start at 6.0 and a
    // projected one at 0.1, round(5.9 / 6.28) = 1 turn is added, which gives 6.38.
    if (curve->isParamCyclic(&period)) {  // closest to its former end
        from += period * std::round((params[0] - from) / period);
        to += period * std::round((params[1] - to) / period);
    }
    return from < to && curve->boundCurve(from, to) == Err_Success ? std::move(curve) : nullptr;
}

// At its start (0) or end (1), by the length of its continuation there.
void extend(GCurve* curve, int end, const GCurve& continuation) {
    // Only for curves that satisfy `continues`, since the parameters must measure the same thing:
    // 0 to 5, continued by a length of 3, becomes 0 to 8. makeBetween needs the full range to
    // choose the right turn of an arc.
    const double length = continuation.getEndParam(1) - continuation.getEndParam(0);
    curve->setEndParam(end, curve->getEndParam(end) + (end == 0 ? -length : length));
}

// Merges adjacent collinear edges.
void mergeEdges(std::vector<Edge>* edges) {
    std::vector<Edge> merged;
    for (Edge& edge : *edges)
        if (!merged.empty() && continues(*merged.back().curve, *edge.curve)) {
            extend(merged.back().curve.get(), 1, *edge.curve);
            merged.back().end = edge.end;
        } else {
            merged.push_back(std::move(edge));
        }
    // The first and last edges are neighbours too. The size is checked so that a single closed
    // edge isn't merged with itself.
    if (merged.size() > 1 && continues(*merged.back().curve, *merged.front().curve)) {
        // The first edge keeps its own end and source, because the joined edge still ends where it
        // did.
        extend(merged.front().curve.get(), 0, *merged.back().curve);
        merged.pop_back();
    }
    *edges = std::move(merged);
}

// Empty if the edges are parallel; they are then connected by a step or the end of a wall.
std::optional<XYZ> findCorner(const Edge& before, const Edge& after) {
    constexpr double kParallel = 1e-6, kSlight = 0.2;
    XYZ feet[2], ahead[2], corner;
    for (const int i : {0, 1}) {
        const GCurve& curve = i == 0 ? *before.curve : *after.curve;
        double param = 0.0;
        // Both curves are compared where they pass the end of the segment, as an offset curve has
        // no corner of its own yet.
        if (curve.projectPoint(before.end, &feet[i], &param))
            return std::nullopt;
        ahead[i] = curve.getTangent(param, false);
    }
    const double turn = std::abs(vecCross(ahead[0], ahead[1]).z), step = vecDist(feet[0], feet[1]);
    // Parallel edges have no intersection, but if they are in line the foot on the next edge
    // serves as the corner.
    if (turn < kParallel)
        return step <= kNear ? std::optional(feet[1]) : std::nullopt;
    if (!intersectCurvesNearPnt(*before.curve, *after.curve, before.end, false, false, &corner))
        return std::nullopt;
    // Nearly parallel edges would meet in a long spike. With a step of 0.1 and a turn of 0.1, the
    // corner is about 1.0 away, more than the 0.21 allowed, so a step is used instead.
    const bool isFarAhead =
        turn < kSlight && vecDot(ahead[0], ahead[1]) > 0.0 && vecDist(corner, feet[0]) > 2 * step + kNear;
    return isFarAhead ? std::nullopt : std::optional(corner);
}

std::vector<Edge> withSteps(const std::vector<Edge>& edges) {
    std::vector<Edge> complete;
    for (size_t i = 0; i < edges.size(); ++i) {
        const Edge &edge = edges[i], &next = edges[(i + 1) % edges.size()];
        // Curves are copied because makeFaceOutline needs the edges again if this attempt fails.
        complete.push_back({edge.curve->copy(), edge.end, edge.source});
        XYZ from, to;
        if (!findCorner(edge, next) && !edge.curve->projectPoint(edge.end, &from) &&
            !next.curve->projectPoint(edge.end, &to) && vecDist(from, to) > kNear)
            complete.push_back({Owner<GCurve>(new GLine(from, to)), edge.end, edge.source});
    }
    return complete;
}

// Null if there is no room for an edge.
Owner<CurveLoop> makeOutline(const std::vector<Edge>& edges, int* unfit) {
    const int count = int(edges.size());
    std::vector<XYZ> starts(count);
    for (int i = 0; i < count; ++i) {
        // The edge before the first one is the last, so the corners form a closed ring.
        const auto corner = findCorner(edges[(i + count - 1) % count], edges[i]);
        *unfit = edges[i].source;
        if (!corner)
            return nullptr;
        starts[i] = *corner;
    }
    Owner<CurveLoop> outline(new CurveLoop);
    for (int i = 0; i < count; ++i) {
        // Runs from its own corner to that of the next edge. With only one edge, both are the same
        // point, and the range of the former curve tells a full turn from none.
        Owner<GCurve> curve = makeBetween(*edges[i].curve, starts[i], starts[(i + 1) % count]);
        *unfit = edges[i].source;
        if (!curve)
            return nullptr;
        outline->append(std::move(curve));
    }
    return outline;
}

}  // namespace

// The network is temporary; the faces hold only wall indices and parameters.
std::vector<WallFace> findWallFaces(const std::vector<WallLine>& walls) { return Net(walls).findFaces(); }

WallFace withoutDeadEnds(const WallFace& face, const std::function<bool(int wall)>& isKept) {
    // The parameters can be compared exactly, because both directions of a segment were made from
    // the same two values.
    const auto turnsBack = [&](const WallStretch& before, const WallStretch& after) {
        return before.wall == after.wall && before.isReversed != after.isReversed && before.start == after.end &&
               before.end == after.start && !isKept(before.wall);
    };
    // Works like a stack, so that whole branches vanish: for A, B, B back, A back, the two Bs
    // cancel first, and then A meets its own way back.
    WallFace way;
    for (const WallStretch& stretch : face)
        if (!way.empty() && turnsBack(way.back(), stretch))
            way.pop_back();
        else
            way.push_back(stretch);
    // The start of a face is arbitrary and may lie within a dead end, so the two ends of the list
    // are cancelled against each other too.
    while (way.size() > 1 && turnsBack(way.back(), way.front())) {
        way.pop_back();
        way.erase(way.begin());
    }
    return way;
}

Owner<CurveLoop> makeFaceOutline(const WallFace& face, const std::vector<WallLine>& walls,
                                 const GetEdgeOffset& getOffset, const GetStepAhead& getAhead) {
    std::vector<Edge> edges;
    for (size_t i = 0; i < face.size(); ++i) {
        const WallStretch& stretch = face[i];
        const GCurve& wall = *walls[stretch.wall].curve;
        Owner<GCurve> curve = wall.copy();
        // The range of a curve has to ascend, so a reversed segment is first cut to its range and
        // then flipped.
        curve->setEndParam(0, std::min(stretch.start, stretch.end));
        curve->setEndParam(1, std::max(stretch.start, stretch.end));
        if (stretch.isReversed)
            curve->flip();
        // The offset is requested by wall and direction, so the two sides of a wall can have
        // different ones.
        curve = curve->offset(-getOffset(stretch.wall, stretch.isReversed), kUp);
        if (!curve)
            return nullptr;
        const double ahead = getAhead ? getAhead(stretch, face[(i + 1) % face.size()]) : 0.0;
        // The end is taken from the location line, not the offset curve, and can be moved along
        // the direction of travel. findCorner projects it onto the edges later.
        const XYZ end = wall.getPoint(stretch.end, false) + ahead * curve->getTangent(1.0);
        edges.push_back({std::move(curve), end, int(i)});
    }
    // An edge that doesn't fit, such as a short one between deep offsets, is removed and the rest
    // tried again. Its neighbours may then be collinear, so merging is repeated each time.
    for (size_t tries = edges.size(); tries > 0; --tries) {
        mergeEdges(&edges);
        int unfit = 0;
        // A face round the outside runs clockwise and has a negative area, so it gives null, as do
        // slivers.
        if (Owner<CurveLoop> outline = makeOutline(withSteps(edges), &unfit))
            return outline->getSignedArea(kUp) > kNear ? std::move(outline) : nullptr;
        std::erase_if(edges, [&](const Edge& edge) { return edge.source == unfit; });
    }
    return nullptr;
}

// Returns 0 or 1 for the end of the other wall that is met, 2 for its side, and -1 for none. Ends
// are tested first, so near a corner a joint of ends is preferred to a stop on the side.
int findWallMeeting(const WallLine& wall, int end, const WallLine& other, double* param, double* distance) {
    const double reach = getReach(wall, other);
    const XYZ point = wall.curve->getEnd(end);
    for (const int at : {0, 1})
        if (vecDist(point, other.curve->getEnd(at)) <= reach)
            return at;
    double away = 0.0;
    bool isOnWall = false;
    const bool ends = !other.curve->projectPoint(point, nullptr, param, false, &isOnWall, &away) && isOnWall;
    if (distance)
        *distance = away;
    return ends && away <= reach ? 2 : -1;
}
