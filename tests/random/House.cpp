/*
 * Works out the plan of a house from the centre lines of its walls. Walls have two ends and the
 * indices of the walls they join; settleWalls() moves joined ends to the crossings of these lines,
 * and transform() moves or mirrors a wing. Outlines of walls, rooms and columns are computed on
 * request: those of walls and rooms by shifting centre lines by half a thickness and crossing them
 * again. Crossings, areas and clipping depend on x and y only.
 */
#include "House.h"

#include <algorithm>
#include <cmath>

namespace {

// A quarter turn counterclockwise that keeps the length of horizontal vectors: (1, 0) becomes (0,
// 1).
XYZ leftOf(const XYZ& direction) { return {-direction.y, direction.x, 0}; }

// Positive for counterclockwise corners and negative for clockwise ones. Callers use the sign to
// tell on which side the inside is.
double findSignedArea(const std::vector<XYZ>& corners) {
    double area = 0;
    for (size_t i = 0; i < corners.size(); ++i)
        area += vecCross(corners[i], corners[(i + 1) % corners.size()]).z / 2;
    return area;
}

// The directions are parallel for walls that continue in one line.
bool areParallel(const XYZ& a, const XYZ& b) { return std::fabs(vecCross(a, b).z) < 1e-6; }

}  // namespace

std::string nameOfWall(int wall) { return "wall " + std::to_string(wall); }
bool House::Wing::hasWall(int wall) const { return has(nameOfWall(wall)); }

// The length of alongA cancels out. For (0, 0) along (1, 0) and (4, -2) along (0, 1), the factor
// is 4 / 1 and the result is (4, 0). The directions must not be parallel, or the divisor is zero.
XYZ findCrossing(const XYZ& a, const XYZ& alongA, const XYZ& b, const XYZ& alongB) {
    return a + vecCross(b - a, alongB).z / vecCross(alongA, alongB).z * alongA;
}

double findDistance(const XYZ& point, const House::Wall& wall) {
    // Clamped to the wall, so that points beyond an end are measured to that end: (13, 4) is 5
    // away from a wall between (0, 0) and (10, 0).
    const double at =
        std::clamp(vecDot(point - wall.ends[0], wall.getDirection()), 0.0, vecDist(wall.ends[0], wall.ends[1]));
    return vecDist(point, wall.ends[0] + at * wall.getDirection());
}

double findArea(const std::vector<XYZ>& corners) { return std::fabs(findSignedArea(corners)); }

std::vector<XYZ> clip(std::vector<XYZ> corners, const std::vector<XYZ>& within) {
    // The corners are cut by one edge after the other, which requires a convex outline to clip
    // with. The sign makes depths positive inside it for both directions of rotation.
    const double turn = findSignedArea(within) < 0 ? -1 : 1;
    for (size_t edge = 0; edge < within.size(); ++edge) {
        const XYZ from = within[edge], along = within[(edge + 1) % within.size()] - from;
        const auto getDepth = [&](const XYZ& point) { return turn * vecCross(along, point - from).z; };
        std::vector<XYZ> left;
        for (size_t i = 0; i < corners.size(); ++i) {
            const XYZ &point = corners[i], &next = corners[(i + 1) % corners.size()];
            const double depth = getDepth(point), nextDepth = getDepth(next);
            if (depth >= 0)
                left.push_back(point);
            // Exactly one of the two depths is negative here, so their difference can't be zero.
            // Depths of 3 and -1 put the new corner at 3/4 of the way.
            if ((depth >= 0) != (nextDepth >= 0))  // stays between them, even if they are almost on the edge
                left.push_back(point + depth / (depth - nextDepth) * (next - point));
        }
        corners = std::move(left);
    }
    return corners;
}

Corners makePrism(const std::vector<XYZ>& outline, double bottom, double top) {
    Corners corners;
    for (const double height : {bottom, top})
        for (const XYZ& point : outline)
            corners.push_back({point.x, point.y, height});
    return corners;
}

XYZ House::Wall::getOutside() const { return (isMirrored ? -1 : 1) * leftOf(getDirection()); }

XYZ House::Bow::getWay(double angle) const { return std::cos(angle) * way + std::sin(angle) * side; }
double House::Bow::findAngle(const XYZ& point) const {
    return std::atan2(vecDot(point - centre, side), vecDot(point - centre, way));
}

void House::Wing::settleWalls() {
    // Crossings are found from a copy, so that ends moved earlier in the loop have no influence on
    // later ones.
    const std::vector<Wall> lines = walls;
    for (size_t i = 0; i < walls.size(); ++i)
        for (const int end : {0, 1})
            if (const int other = walls[i].joins[end].wall; other >= 0)
                walls[i].ends[end] = findCrossing(lines[i].ends[0], lines[i].getDirection(), lines[other].ends[0],
                                                  lines[other].getDirection());
}

void House::Wing::transform(const Trf& trf) {
    const auto move = [&](XYZ& point) { point = trf.mapPoint(point); };
    const bool isMirror = trf.det() < 0;
    // Toggled and not set, since a second mirroring cancels the first.
    isMirrored ^= isMirror;
    for (Wall& wall : walls) {
        std::ranges::for_each(wall.ends, move);
        wall.isMirrored ^= isMirror;
    }
    for (auto& [name, opening] : openings)
        move(opening.at);
    for (auto& [name, slab] : slabs) {
        std::ranges::for_each(slab.corners, move);
        std::ranges::for_each(slab.hole, move);
    }
    move(bow.centre);
    // Directions are mapped as vectors, so a translation doesn't change them.
    bow.way = trf.mapVector(bow.way);
    bow.side = trf.mapVector(bow.side);
    std::ranges::for_each(bow.garden.ends, move);
    for (auto& [name, column] : columns) {
        move(column.at);
        column.along = trf.mapVector(column.along);
    }
}

std::vector<XYZ> House::findOutline(const Wing& wing, int index) const {
    const Wall& wall = wing.walls[index];
    const XYZ along = wall.getDirection(), aside = getThickness(wing, index) / 2 * leftOf(along);
    // Where the left or right side ends. At a corner, it meets the side of the other wall that is outside if this one
    // is, or inside. Elsewhere, both sides meet the nearer side of the other wall.
    const auto findEnd = [&](int end, double side) {
        const Join& join = wall.joins[end];
        const XYZ start = wall.ends[end] + side * aside;
        if (join.wall < 0)
            return start;
        const Wall& other = wing.walls[join.wall];
        const XYZ theirs = other.getDirection(), left = leftOf(theirs);
        // If both walls start or both end at the corner, they run in opposite senses around it,
        // and the left side of one meets the right side of the other. If one ends where the other
        // starts, left meets left.
        const double theirSide = join.end == Join::kSide
                                     ? (vecDot(wall.ends[1 - end] - wall.ends[end], left) > 0 ? 1 : -1)
                                 : join.end == end ? -side
                                                   : side;
        return areParallel(along, theirs)
                   ? start
                   : findCrossing(start, along, other.ends[0] + theirSide * getThickness(wing, join.wall) / 2 * left,
                                  theirs);
    };
    return {findEnd(0, 1), findEnd(0, -1), findEnd(1, -1), findEnd(1, 1)};
}

std::vector<XYZ> House::findOutline(const Wing& wing, const Room& room) const {
    const int count = static_cast<int>(room.size());
    const auto getWall = [&](int i) -> const Wall& { return wing.walls[room[(i + count) % count]]; };
    std::vector<XYZ> centres, corners;  // of the centre lines, and of the faces
    for (int i = 0; i < count; ++i)
        centres.push_back(findCrossing(getWall(i).ends[0], getWall(i).getDirection(), getWall(i + 1).ends[0],
                                       getWall(i + 1).getDirection()));
    const double turn = findSignedArea(centres) < 0 ? -1 : 1;
    const auto getFace = [&](int i) {
        // Runs around the room, whichever way the wall itself was drawn, so that turn can shift
        // the face inwards. A room of 4 by 3 between centre lines with walls 0.2 thick measures
        // 3.8 by 2.8.
        const XYZ way = (centres[i % count] - centres[(i + count - 1) % count]).unit();
        return centres[i % count] + turn * getThickness(wing, room[i % count]) / 2 * leftOf(way);
    };
    for (int i = 0; i < count; ++i)
        corners.push_back(
            findCrossing(getFace(i), getWall(i).getDirection(), getFace(i + 1), getWall(i + 1).getDirection()));
    return corners;
}

std::vector<XYZ> House::findOutline(const Column& column) const {
    // leftOf() keeps the length, which makes the outline a square around the column's point.
    const XYZ x = Column::kWidth / 2 * column.along, y = leftOf(x);
    return {column.at + x + y, column.at - x + y, column.at - x - y, column.at + x - y};
}
