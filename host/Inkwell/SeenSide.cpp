/*
 * Finds the part of a curved face that is turned towards the viewer, in two independent ways. For
 * a cylinder, getSeenSide cuts the given outlines at the plane through the axis that faces the
 * viewer, then joins the open pieces along the two lines where they were cut. For other surfaces,
 * getSeenParts works on triangles with normals: it numbers their corners, cuts each triangle where
 * the surface turns edge-on, groups triangles that share a side, and chains the sides without a
 * neighbour into outlines. Both depend on neighbouring pieces meeting in identical or matching
 * ends.
 */
#include "Inkwell/SeenSide.h"

#include "Formex/Cylinder.h"
#include "Formex/Face.h"
#include "Ostrel/Matrix.h"
#include "Ostrel/VecOps.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <set>

namespace {

using Chain = std::vector<XYZ>;

constexpr double kLeast = 1e-4;  // narrower strips in front of the axis are invisible

// The visible pieces of the outlines. Each open piece ends on the two lines where the surface turns away from the
// viewer; completely visible outlines stay closed.
struct Pieces {
    // While an outline is being added, the last open piece is the one under construction. `front`
    // and `center` must be set before the first call of add.
    std::vector<Chain> open, closed;
    XYZ front;  // perpendicular to the axis; points in front of the axis are visible
    XYZ center;

    double getLead(const XYZ& point) const { return vecDot(point - center, front); }
    bool isSeen(const XYZ& point) const { return getLead(point) > -kLeast; }
    // Interpolates linearly to the point where the lead is zero: with leads 3 and -1, it lies 3 /
    // (3 + 1) = 0.75 of the way. Equal leads would divide by zero.
    XYZ cross(const XYZ& from, const XYZ& to) const {
        const double before = getLead(from), after = getLead(to);
        return before == after ? from : from + before / (before - after) * (to - from);
    }

    void add(const Chain& outline) {
        const auto isHidden = [&](const XYZ& point) { return !isSeen(point); };
        const auto hidden = std::find_if(outline.begin(), outline.end(), isHidden);
        if (hidden == outline.end()) {
            closed.push_back(outline);
            return;
        }
        // The walk starts at a hidden point, so it can't begin in the middle of a visible piece,
        // and the last piece is finished when the walk returns. With four points and the third
        // hidden, the sides are 2-3, 3-0, 0-1 and 1-2.
        const std::size_t count = outline.size(), first = std::distance(outline.begin(), hidden);
        for (std::size_t i = 0; i < count; ++i) {
            const XYZ &from = outline[(first + i) % count], &to = outline[(first + i + 1) % count];
            if (isSeen(to) && !isSeen(from))
                open.push_back({cross(from, to)});
            if (isSeen(to))
                open.back().push_back(to);
            else if (isSeen(from))
                end(cross(from, to));
        }
    }

private:
    void end(const XYZ& point) {
        Chain& chain = open.back();
        chain.push_back(point);
        if (std::none_of(chain.begin(), chain.end(), [&](const XYZ& at) { return getLead(at) > kLeast; }))
            open.pop_back();  // it only touches the line
    }
};

// Each piece has two ends. Along each line, the face is between the first and second end, the third and fourth, and so
// on.
std::vector<int> findPartners(const std::vector<Chain>& pieces, const XYZ& center, const XYZ& side, const XYZ& axis) {
    // Piece i has the ends 2i (its first point) and 2i + 1 (its last), so `end / 2` is the piece
    // and `end ^ 1` its opposite end. The two lists are for the two lines.
    std::vector<std::pair<double, int>> ends[2];
    for (int i = 0; i < int(2 * pieces.size()); ++i) {
        const XYZ& point = i % 2 ? pieces[i / 2].back() : pieces[i / 2].front();
        ends[vecDot(point - center, side) > 0.0].push_back({vecDot(point, axis), i});
    }
    std::vector<int> partners(2 * pieces.size(), -1);
    for (auto& line : ends) {
        std::sort(line.begin(), line.end());
        // Ends at heights 0, 2, 5 and 9 become the pairs 0-2 and 5-9. With an odd number, the last
        // end keeps the partner -1.
        for (std::size_t i = 0; i + 1 < line.size(); i += 2) {
            partners[line[i].second] = line[i + 1].second;
            partners[line[i + 1].second] = line[i].second;
        }
    }
    return partners;
}

}  // namespace

std::vector<std::vector<XYZ>> getSeenSide(const Face& face, const Cylinder& surface,
                                          const std::vector<std::vector<XYZ>>& outlines, const XYZ& towardsEye) {
    const XYZ axis = surface.getAxis();
    // The part of the direction that is perpendicular to the axis. Looking along the axis leaves
    // nothing to normalize, and the result is empty.
    XYZ front = towardsEye - vecDot(towardsEye, axis) * axis;
    if (outlines.empty() || outlines[0].empty() || vecUnit(&front) != Err_Success)
        return {};
    const XYZ point = outlines[0][0], outwards = point - surface.getCenter();
    // Negative if the normal points towards the axis, as in a hole. Then the visible half is the
    // one behind the axis, so `front` is reversed.
    const double facing = vecDot(face.getNormal(point), outwards - vecDot(outwards, axis) * axis);
    Pieces pieces;
    pieces.center = surface.getCenter();
    pieces.front = facing < 0.0 ? -front : front;
    for (const Chain& outline : outlines)
        pieces.add(outline);

    std::vector<Chain> seen = std::move(pieces.closed);
    // The sign of the side direction doesn't matter, as it merely decides which line comes first.
    const std::vector<int> partners = findPartners(pieces.open, pieces.center, vecCross(axis, front), axis);
    std::vector<bool> isUsed(pieces.open.size());
    for (std::size_t first = 0; first < pieces.open.size(); ++first) {
        Chain joined;
        // `end` is where the walk enters a piece; it leaves at `end ^ 1` and goes on at that end's
        // partner. An odd end means that the piece is followed backwards. With two pieces and the
        // partners 1-2 and 3-0, it enters at 0, then at 2, and stops at 0 because that piece is
        // used.
        for (int end = int(2 * first); end >= 0 && !isUsed[end / 2]; end = partners[end ^ 1]) {
            const Chain& piece = pieces.open[end / 2];
            isUsed[end / 2] = true;
            if (end % 2)
                joined.insert(joined.end(), piece.rbegin(), piece.rend());
            else
                joined.insert(joined.end(), piece.begin(), piece.end());
        }
        if (!joined.empty())
            seen.push_back(std::move(joined));
    }
    return seen;
}

// ---- Other round surfaces ------------------------------------------------------------------------------------------

namespace {

using Side = std::pair<int, int>;  // of a triangle, from one point to the next

// Numbered, so that neighbouring triangles have the same ones.
class Points {
public:
    explicit Points(const XYZ& towardsEye) : m_towardsEye(towardsEye) {}

    // Corners are the same if they round to the same grid position: 1.0000002 and 1.0 both become
    // 1000000. The first normal is kept, but a later zero normal replaces it, which makes the
    // point edge-on for all its triangles.
    int add(const Corner& corner) {
        constexpr double kGrid = 1e-6;
        const auto at = [](double place) { return std::lround(place / kGrid); };
        const auto [known, isNew] =
            m_numbers.try_emplace({at(corner.point.x), at(corner.point.y), at(corner.point.z)}, int(m_points.size()));
        if (isNew)
            m_points.push_back(corner);
        else if (corner.normal == XYZ())
            m_points[known->second].normal = {};
        return known->second;
    }
    // Where the surface turns away from the viewer between two points.
    int addTurn(int from, int to) {
        // An end that is already edge-on is the turning point itself. After this, one end faces
        // the viewer and the other doesn't, so the division below can't be by zero.
        for (const int end : {from, to})
            if (isEdgeOn(end))
                return end;
        // The key ignores the direction, because two neighbours pass their common side in opposite
        // directions and must get the same number. Facings of 0.6 and -0.2 put the point at 0.6 /
        // 0.8 = 0.75.
        const auto [known, isNew] = m_turns.try_emplace(std::minmax(from, to), int(m_points.size()));
        if (isNew)
            m_points.push_back(findBetween(from, to, getFacing(from) / (getFacing(from) - getFacing(to))));
        return known->second;
    }
    // Adds the end of a side. Where the surface turns away from the viewer, its outline is round.
    void append(const Side& side, Chain* outline) const {
        constexpr double kStep = 0.1;
        const auto [from, to] = side;
        // For unit normals, their distance is nearly the angle between them. A turn of 0.25 adds
        // points at 0.4 and 0.8 of the way before the end; other sides stay straight.
        const double turn = isEdgeOn(from) && isEdgeOn(to) ? vecDist(m_points[from].normal, m_points[to].normal) : 0.0;
        for (double place = kStep; place < turn; place += kStep)
            outline->push_back(findBetween(from, to, place / turn).point);
        outline->push_back(m_points[to].point);
    }
    bool isSeen(int number) const { return getFacing(number) > kEdgeOn; }
    const XYZ& operator[](int number) const { return m_points[number].point; }

private:
    static constexpr double kEdgeOn = 1e-6;
    double getFacing(int number) const { return vecDot(m_points[number].normal, m_towardsEye); }
    bool isEdgeOn(int number) const { return std::fabs(getFacing(number)) <= kEdgeOn; }
    Corner findBetween(int from, int to, double place) const {
        const Corner &start = m_points[from], &end = m_points[to];
        // Equal normals give a height of zero, as do both ends. On a ball of radius 1, with points
        // 0.2 apart, the middle is raised by 0.25 / 2 * 0.04 = 0.005.
        const XYZ way = end.point - start.point, turn = end.normal - start.normal, normal = start.normal + place * turn;
        const double height = place * (1.0 - place) / 2 * vecDot(turn, way);  // of the surface above the straight line
        return {start.point + place * way + height * normal, normal};
    }

    const XYZ m_towardsEye;
    std::map<std::array<long, 3>, int> m_numbers;
    std::map<Side, int> m_turns;
    std::vector<Corner> m_points;
};

std::vector<Chain> connect(std::set<Side> sides, const Points& points) {
    std::vector<Chain> outlines;
    while (!sides.empty()) {
        Chain& outline = outlines.emplace_back();
        for (auto side = sides.begin(); side != sides.end();) {
            // Copied because erasing the side invalidates the iterator.
            const int to = side->second;
            points.append(*side, &outline);
            sides.erase(side);
            // Numbers aren't negative, so -1 finds the first side that starts at `to`. If there is
            // none, the outline is complete. The sides 1-2, 2-5 and 5-1 give the points 2, 5, 1.
            side = sides.lower_bound({to, -1});
            if (side != sides.end() && side->first != to)
                break;
        }
    }
    return outlines;
}

}  // namespace

std::vector<SeenPart> getSeenParts(const std::vector<Triangle>& surface, const XYZ& towardsEye) {
    Points points(towardsEye);
    std::vector<std::array<int, 3>> triangles;
    for (const auto& [a, b, c] : surface)
        triangles.push_back({points.add(a), points.add(b), points.add(c)});
    std::map<Side, int> sides;  // of the visible parts of triangles, with their index
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        std::vector<int> part;
        // Walks around the triangle and keeps visible corners and turning points. If just corner 0
        // is visible, the part is corner 0, the turn on 0-1 and the turn on 2-0. A hidden triangle
        // leaves it empty.
        for (const int corner : {0, 1, 2}) {
            const int from = triangles[i][corner], to = triangles[i][(corner + 1) % 3];
            if (points.isSeen(from))
                part.push_back(from);
            if (points.isSeen(from) != points.isSeen(to))
                part.push_back(points.addTurn(from, to));
        }
        // Between two visible corners, an edge-on corner is added twice; the side from it to
        // itself is dropped here.
        for (std::size_t k = 0; k < part.size(); ++k)
            if (const Side side(part[k], part[(k + 1) % part.size()]); side.first != side.second)
                sides[side] = int(i);
    }
    // Neighbours with the same orientation contain their common side in opposite directions. A
    // side without its reverse is therefore on the border.
    const auto findOther = [&](const Side& side) { return sides.find({side.second, side.first}); };
    EquivalenceRelationTracker parts(int(surface.size()));
    for (const auto& [side, triangle] : sides)
        if (const auto other = findOther(side); other != sides.end())
            parts.unionNodes(triangle, other->second);
    std::map<int, std::pair<std::set<Side>, std::vector<XYZ>>> found;  // the border and corners of each part
    for (const auto& [side, triangle] : sides) {
        auto& [border, corners] = found[parts.findRoot(triangle)];
        // Added once per side, so corners shared by several triangles are repeated.
        corners.push_back(points[side.first]);
        if (findOther(side) == sides.end())
            border.insert(side);
    }
    std::vector<SeenPart> seen;
    for (auto& [root, part] : found)
        seen.push_back({connect(std::move(part.first), points), std::move(part.second)});
    return seen;
}
