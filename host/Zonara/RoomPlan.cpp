/*
 * Finds out where a room's outline belongs after the walls around it have changed, given each wall
 * before and now. The constructor matches the edges of the outline with the former walls, notes on
 * which side and how far from the location line they run, and closes openings with walls of its
 * own. It then looks for the outline among the areas that the former walls enclose, and stores its
 * corners. The queries enclose areas with the present walls and recognize the room by a corner it
 * has kept. Walls are identified by index, so m_walls only grows at its end.
 */
#include "Zonara/RoomPlan.h"

#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

constexpr double kNear = 0.01;
constexpr XYZ kUp{0.0, 0.0, 1.0};

double getDefaultOffset(double width, bool isGlass) { return isGlass ? 0.0 : width / 2; }

// Of the parameters for the same point of an arc, the one closest to `to`.
double getNearest(const GCurve& curve, double param, double to) {
    double period = 0.0;
    // With a period of 2π, a parameter of 0.1 near 6.2 becomes 0.1 + 2π, about 6.38.
    return curve.isParamCyclic(&period) ? param + period * std::round((to - param) / period) : param;
}

// The part between two points, which may be beyond the ends. Null if the points coincide.
Owner<GCurve> makePart(const GCurve& curve, const XYZ& from, const XYZ& to) {
    double start = 0.0, end = 0.0;
    Owner<GCurve> part = curve.copy();
    if (curve.projectPoint(from, nullptr, &start) || curve.projectPoint(to, nullptr, &end))
        return nullptr;
    // On an arc, this picks the shorter way round. The parameters are then sorted, so the part
    // runs like the curve, whichever point comes first.
    end = getNearest(curve, end, start);
    return part->boundCurve(std::min(start, end), std::max(start, end)) ? nullptr : std::move(part);
}

// A wall along an edge.
struct Lining {
    double start, end;  // raw parameters of the edge
    double offset;      // distance of the edge from the location line, to the left
    bool isReversed;    // the edge has the opposite direction to the wall
};

std::optional<Lining> findLining(const GLine& edge, const GLine& wall, double width) {
    const int sense = vecsAreParallel(edge.getDirection(), wall.getDirection());
    // The cross product points to the left of the edge, which is inside a counter-clockwise
    // outline. An edge along the x axis at y = 0.25, beside a wall at y = 0, has an offset of
    // 0.25, half of a width of 0.5.
    const double offset = vecDot(vecCross(kUp, edge.getDirection()), edge.getOrigin() - wall.getOrigin());
    if (sense == 0 || std::abs(offset) > width / 2 + kNear)
        return std::nullopt;
    const auto getParam = [&](int end) { return vecDot(wall.getEnd(end) - edge.getOrigin(), edge.getDirection()); };
    // The braces make std::minmax return copies. With two plain arguments it would return
    // references to temporaries that no longer exist on the next line.
    const auto [from, to] = std::minmax({getParam(0), getParam(1)});
    return Lining{std::max(from, edge.getEndParam(0)), std::min(to, edge.getEndParam(1)), offset, sense < 0};
}
std::optional<Lining> findLining(const GArc& edge, const GArc& wall, double width) {
    const bool isReversed = edge.getNorm().z * wall.getNorm().z < 0.0;
    // For a wall of radius 10 and an edge of radius 9.75, inwards is 0.25. The centre is to the
    // left of a counter-clockwise edge, so this is its offset; for a clockwise edge, the sign
    // changes.
    const double inwards = wall.getRadius() - edge.getRadius(), half = (wall.getEndParam(1) - wall.getEndParam(0)) / 2;
    double middle = 0.0;
    if (vecDist(edge.getCenter(), wall.getCenter()) > kNear || std::abs(inwards) > width / 2 + kNear ||
        edge.projectPoint(wall.getPoint(0.5), nullptr, &middle))
        return std::nullopt;
    // The two arcs may have different starts and directions, so the wall is carried over by its
    // middle and half its extent, with the middle in the same turn as the edge's.
    middle = getNearest(edge, middle, edge.rawParam(0.5));
    return Lining{std::max(middle - half, edge.getEndParam(0)), std::min(middle + half, edge.getEndParam(1)),
                  edge.getNorm().z > 0.0 ? inwards : -inwards, isReversed};
}
std::optional<Lining> findLining(const GCurve& edge, const WallLine& wall) {
    const auto *line = asKindOf<GLine>(&edge), *wallLine = asKindOf<GLine>(wall.curve.get());
    const auto *arc = asKindOf<GArc>(&edge), *wallArc = asKindOf<GArc>(wall.curve.get());
    const std::optional<Lining> found = line && wallLine ? findLining(*line, *wallLine, wall.width)
                                        : arc && wallArc ? findLining(*arc, *wallArc, wall.width)
                                                         : std::nullopt;
    return found && found->end - found->start > kNear ? found : std::nullopt;
}

bool liesOn(const CurveLoop& outline, const CurveLoop& other, double tolerance) {
    // Start and middle are enough, as each edge ends where the next one starts; the middle tells
    // an arc from its chord.
    return std::ranges::all_of(outline, [&](const GCurve* edge) {
        return std::ranges::all_of(std::initializer_list<double>{0.0, 0.5}, [&](double place) {
            return std::ranges::any_of(other, [&](const GCurve* side) {
                double distance = 0.0;
                return !side->closestPoint(edge->getPoint(place), nullptr, nullptr, true, &distance) &&
                       distance <= tolerance;
            });
        });
    });
}

// The area of an outline in plan, ignoring heights.
class Floor {
public:
    explicit Floor(const CurveLoop& outline)
        : m_height(outline.getCurve(0)->getEnd(0).z),
          m_face(m_geometry.addFace(Plane(kUp, outline.getCurve(0)->getEnd(0)), outline)) {}
    bool contains(const XYZ& point) const {
        return m_face && m_face->isPntWithinFace({point.x, point.y, m_height}, kVecTolerance);
    }

private:
    double m_height;
    Geometry m_geometry;
    // Belongs to m_geometry, which has to be declared before it, as members are initialized in
    // this order.
    const Face* m_face;
};

XYZ findPointBeside(const GCurve& edge, const Floor& floor) {
    // Steps 0.02 to the left of the middle. If that isn't on the floor, the right is taken without
    // a test.
    const XYZ middle = edge.getPoint(0.5), aside = 2 * kNear * vecCross(kUp, edge.getTangent(0.5));
    return floor.contains(middle + aside) ? middle + aside : middle - aside;
}

Owner<CurveLoop> makeCounterClockwise(const CurveLoop& outline) {
    Owner<CurveLoop> loop = outline.copy();
    if (loop->getSignedArea(kUp) < 0.0)
        loop->flip();
    return loop;
}

// Makes curved walls run counter-clockwise, and gives straight walls their former direction, so that left and right
// remain comparable.
void alignWall(PlanWall* wall) {
    for (WallLine* line : {&wall->before, &wall->now})
        if (const auto* arc = asKindOf<GArc>(line->curve.get()); arc && arc->getNorm().z < 0.0)
            line->curve->flip();
    const auto *before = asKindOf<GLine>(wall->before.curve.get()), *now = asKindOf<GLine>(wall->now.curve.get());
    if (before && now && vecDot(before->getDirection(), now->getDirection()) < 0.0)
        wall->now.curve->flip();
}

// The transform from one end of the wall, with the wall's direction, to an end of its current position.
Trf getWallTransform(const PlanWall& wall, int endNow, bool isMirrored) {
    // The frame has its origin at the given end and its x axis along the wall. A negative hand
    // turns the y axis to the other side, which makes the combined transform a reflection.
    const auto getFrame = [](const GCurve& curve, int end, double hand) {
        XYZ along = curve.getEnd(1 - end) - curve.getEnd(end);
        vecUnit(&along);
        return Trf(along, hand * vecCross(kUp, along), kUp, curve.getEnd(end));
    };
    return getFrame(*wall.now.curve, endNow, isMirrored ? -1.0 : 1.0) * getFrame(*wall.before.curve, 0, 1.0).invert();
}

bool hasGone(const PlanWall& wall, const Trf& way) {
    const GCurve &before = *wall.before.curve, &now = *wall.now.curve;
    const auto isThere = [&](double place, double placeNow) {
        return vecDist(way.mapPoint(before.getPoint(place)), now.getPoint(placeNow)) <= kNear;
    };
    // The ends may have been swapped. The middle is tested too, since arcs that bulge to different
    // sides share their ends.
    return isThere(0.5, 0.5) && ((isThere(0.0, 0.0) && isThere(1.0, 1.0)) || (isThere(0.0, 1.0) && isThere(1.0, 0.0)));
}

std::vector<WallLine> copyLines(const std::vector<PlanWall>& walls, WallLine PlanWall::*time) {
    std::vector<WallLine> lines;
    // A wall without a curve still gets an entry, so that the indices in a face also fit m_walls.
    for (const PlanWall& wall : walls)
        lines.push_back(
            {(wall.*time).curve ? (wall.*time).curve->copy() : nullptr, (wall.*time).width, (wall.*time).isLining});
    return lines;
}

}  // namespace

bool areAlike(const CurveLoop& a, const CurveLoop& b, double tolerance) {
    return liesOn(a, b, tolerance) && liesOn(b, a, tolerance);
}

XYZ findPointWithin(const CurveLoop& outline) {
    return findPointBeside(**std::ranges::max_element(outline, {}, &GCurve::approxLength), Floor(outline));
}

// Checks the midpoints of all edges. A few may be outside, beside a wall that ends inside one of the outlines.
bool liesWithin(const CurveLoop& place, const CurveLoop& outline) {
    const Floor own(place), around(outline);
    const auto numWithin =
        std::ranges::count_if(place, [&](const GCurve* edge) { return around.contains(findPointBeside(*edge, own)); });
    // A strict majority: of four edges, three have to be within.
    return 2 * numWithin > place.getNumCurves();
}

RoomPlan::RoomPlan(const CurveLoop& outline, std::vector<PlanWall> walls)
    : m_outline(makeCounterClockwise(outline)), m_walls(std::move(walls)), m_numWalls(int(m_walls.size())) {
    // Directions come first, because readEdge stores sides relative to them.
    std::ranges::for_each(m_walls, [](PlanWall& wall) { alignWall(&wall); });
    for (const GCurve* edge : *m_outline)
        readEdge(*edge);
    for (const auto& [key, side] : m_sides)
        m_walls[key.first].before.isLining = m_walls[key.first].now.isLining = true;
    // Has to be read here: so far only openings were added, while addMissingEnd appends further
    // walls.
    m_hasOpenEdges = int(m_walls.size()) > m_numWalls;
    // Needs the sides found by readEdge, and may turn walls round, so it precedes addMissingEnd,
    // which compares their ends.
    followMirror();
    for (int i = 0; i < m_numWalls; ++i)
        for (const int end : {0, 1})
            addMissingEnd(i, end);
    if (!findOwnPlace()) {
        leaveOutWallsWithin();
        findOwnPlace();
    }
}
RoomPlan::~RoomPlan() = default;

// If all walls along a room were mirrored together, the order of the walls round it is reversed.
void RoomPlan::followMirror() {
    std::vector<const PlanWall*> lining;
    for (const auto& [key, side] : m_sides)
        if (key.first < m_numWalls)
            lining.push_back(&m_walls[key.first]);
    if (lining.empty() || std::ranges::any_of(lining, [](const PlanWall* wall) { return !wall->now.curve; }))
        return;
    const auto findLiningTransform = [&](bool isMirrored) -> std::optional<Trf> {
        for (const int end : {0, 1})
            if (const Trf way = getWallTransform(*lining[0], end, isMirrored);
                std::ranges::all_of(lining, [&](const PlanWall* wall) { return hasGone(*wall, way); }))
                return way;
        return std::nullopt;
    };
    // A plain movement takes precedence, so a symmetrical room that fits both ways isn't taken as
    // mirrored.
    const std::optional<Trf> mirror = findLiningTransform(false) ? std::nullopt : findLiningTransform(true);
    if (!mirror)
        return;
    m_mirrored = makeCounterClockwise(*m_outline->transformLoop(*mirror));
    // A room to the left of a wall along +x lies below it when mirrored in the x axis. The wall
    // has to run along -x then, for the room to be to its left again. Arcs need no such change, as
    // they keep running counter-clockwise.
    for (PlanWall& wall : m_walls)  // keeps the room on the same side as before
        if (const auto* before = asKindOf<GLine>(wall.before.curve.get()), *now = asKindOf<GLine>(wall.now.curve.get());
            before && now && vecDot(mirror->mapVector(before->getDirection()), now->getDirection()) > 0.0)
            wall.now.curve->flip();
}

bool RoomPlan::findOwnPlace() {
    m_placesBefore = findPlaces(&PlanWall::before);
    const auto own = std::ranges::find_if(
        m_placesBefore, [&](const Place& place) { return place.outline && areAlike(*place.outline, *m_outline); });
    // m_face and m_corners stay empty then, so keepsCorner never succeeds, and findOutline can
    // only return a mirrored outline.
    if (own == m_placesBefore.end())
        return false;
    m_face = own->face;
    m_corners = findCorners(m_face);
    return true;
}

// A hall may be drawn across a cabin that is against its wall.
void RoomPlan::leaveOutWallsWithin() {
    const Floor floor(*m_outline);
    for (int i = 0; i < m_numWalls; ++i) {
        PlanWall& wall = m_walls[i];
        if (wall.before.curve && !m_sides.count({i, false}) && !m_sides.count({i, true}) &&
            floor.contains(wall.before.curve->getPoint(0.5))) {
            // The entries stay, as removing them would shift the indices of later walls.
            wall.before.curve.reset();
            wall.now.curve.reset();
        }
    }
}

// ---- Edges --------------------------------------------------------------------------------------------------------

void RoomPlan::readEdge(const GCurve& edge) {
    std::vector<std::pair<Lining, int>> linings;
    for (int i = 0; i < m_numWalls; ++i)
        if (const auto lining = findLining(edge, m_walls[i].before)) {
            linings.emplace_back(*lining, i);
            // If several edges run along the same side of a wall, the longest one decides on the
            // offset.
            Side& side = m_sides[{i, lining->isReversed}];
            if (const double length = lining->end - lining->start; length > side.length)
                side = {length, lining->offset};
        }
    // Going along the edge, start is the end of the part covered so far. With walls at 0 to 4 and
    // 6 to 10, the gap from 4 to 6 is passed on together with the first wall. A gap before the
    // first wall goes with that wall.
    std::ranges::sort(linings, {}, [](const auto& lining) { return lining.first.start; });
    double start = edge.getEndParam(0);
    int beside = linings.empty() ? -1 : linings[0].second;
    for (const auto& [lining, wall] : linings) {
        addOpenEdge(edge, start, lining.start, beside);
        if (lining.end > start) {
            start = lining.end;
            beside = wall;
        }
    }
    addOpenEdge(edge, start, edge.getEndParam(1), beside);
}

bool RoomPlan::isAtWall(const XYZ& point) const {
    constexpr double kCorner = 0.75;  // at most half the thickness of each wall at a corner
    for (int i = 0; i < m_numWalls; ++i) {
        const WallLine& wall = m_walls[i].before;
        double distance = 0.0;
        if (wall.curve && !wall.curve->closestPoint(point, nullptr, nullptr, true, &distance) &&
            (distance <= wall.width / 2 + kNear ||
             std::min(vecDist(point, wall.curve->getEnd(0)), vecDist(point, wall.curve->getEnd(1))) <=
                 kCorner * wall.width))
            return true;
    }
    return false;
}

// At an opening, the edge is treated like a continuation of the adjacent wall.
void RoomPlan::addOpenEdge(const GCurve& edge, double start, double end, int beside) {
    if (end - start <= kNear)
        return;
    // The gap is a corner or the end of a wall, not an opening. If no wall runs along this edge,
    // its middle is kept for findStep.
    if (const XYZ middle = edge.getPoint((start + end) / 2, false); isAtWall(middle)) {
        if (beside < 0)
            m_steps.push_back(middle);
        return;
    }
    const WallLine* wall = beside >= 0 ? &m_walls[beside].before : nullptr;
    PlanWall open;
    // Placed on the line of the adjacent wall rather than on the edge, and given the same sides
    // and offsets below. Without such a wall, the edge itself is used, with no width and an offset
    // of 0.
    open.before.curve = makePart(wall ? *wall->curve : edge, edge.getPoint(start, false), edge.getPoint(end, false));
    if (!open.before.curve)
        return;
    open.before.width = open.now.width = wall ? wall->width : 0.0;
    const GCurve* wallNow = wall ? m_walls[beside].now.curve.get() : nullptr;
    const GCurve& line = wallNow ? *wallNow : *open.before.curve;
    open.now.curve = makePart(line, findEndNow(open.before, 0, line), findEndNow(open.before, 1, line));
    if (wall)
        for (const bool isReversed : {false, true})
            if (const auto side = m_sides.find({beside, isReversed}); side != m_sides.end())
                m_sides[{int(m_walls.size()), isReversed}] = side->second;
    // Comes last, as wall and wallNow point into m_walls, which may be reallocated here.
    m_walls.push_back(std::move(open));
}

// It is extended to its former end.
XYZ RoomPlan::findEndNow(const WallLine& line, int end, const GCurve& now) const {
    XYZ point = line.curve->getEnd(end);
    double nearest = 1e30;
    int at = -1;
    const GCurve* to = nullptr;
    // Looks for the former wall that this end met. A result of 0 or 1 is an end of that wall, and
    // 2 a place along it; meetings at an end are preferred by treating their distance as 0.
    for (int i = 0; i < m_numWalls; ++i) {
        double distance = 0.0;
        const int meeting =
            m_walls[i].before.curve ? findWallMeeting(line, end, m_walls[i].before, nullptr, &distance) : -1;
        if (meeting >= 0 && (meeting < 2 ? 0.0 : distance) < nearest) {
            nearest = meeting < 2 ? 0.0 : distance;
            at = meeting;
            to = m_walls[i].now.curve.get();
        }
    }
    if (to && at < 2)
        point = to->getEnd(at);
    XYZ result;
    // Along a wall, the line is cut by that wall's present curve. Otherwise, or if they don't
    // meet, the point is projected onto the line; if that fails too, it's returned as it is.
    if ((to && at == 2 && intersectCurvesNearPnt(now, *to, point, false, false, &result)) ||
        !now.projectPoint(point, &result))
        return result;
    return point;
}

// A wall whose end has stayed in place, while the adjacent wall was moved away. A gap that is too narrow to walk
// through doesn't open the room.
void RoomPlan::addMissingEnd(int wall, int end) {
    constexpr double kPassage = 1.5;
    const PlanWall& own = m_walls[wall];
    if (!own.before.curve || !own.now.curve ||
        vecDist(own.before.curve->getEnd(end), own.now.curve->getEnd(end)) > kNear)
        return;
    const XYZ start = own.now.curve->getEnd(end);
    std::optional<XYZ> ahead, aside;
    for (int i = 0; i < m_numWalls; ++i) {
        const PlanWall& other = m_walls[i];
        if (i == wall || !other.now.curve)
            continue;
        if (findWallMeeting(own.now, end, other.now) >= 0)
            return;
        if (!other.before.curve || findWallMeeting(own.before, end, other.before) < 0)
            continue;
        XYZ point;
        double distance = 0.0;
        if (intersectCurvesNearPnt(*own.now.curve, *other.now.curve, start, false, true, &point) &&
            vecDist(start, point) <= kPassage)
            ahead = point;
        else if (asKindOf<GArc>(own.now.curve.get()) &&
                 !other.now.curve->closestPoint(start, &point, nullptr, true, &distance) && distance <= kPassage)
            aside = point;  // a curved wall continues in a different direction
    }
    if (!ahead && !aside)
        return;
    PlanWall missing;
    missing.isGlass = own.isGlass;
    // Has no former curve, so it only encloses areas in the present. A gap of 1.2 is closed this
    // way, one of 2.0 stays open.
    missing.now = {ahead ? makePart(*own.now.curve, start, *ahead) : Owner<GCurve>(new GLine(start, *aside)),
                   own.now.width};
    // getCorner then treats it as part of the wall, so that corners keep their identity.
    m_partOf[int(m_walls.size())] = wall;
    m_walls.push_back(std::move(missing));
}

// ---- Enclosed areas -----------------------------------------------------------------------------------------------

double RoomPlan::getOffset(int wall, bool isReversed) const {
    const auto side = m_sides.find({wall, isReversed});
    return side != m_sides.end() ? side->second.offset
           : wall < m_numWalls   ? getDefaultOffset(m_walls[wall].before.width, m_walls[wall].wasGlass)
                                 : 0.0;
}

double RoomPlan::getOffsetNow(int wall, bool isReversed) const {
    const PlanWall& seen = m_walls[wall];
    // The former offset means nothing for a new wall or one that changed to or from glass, and a
    // width of 0 couldn't be divided by.
    if (!seen.before.curve || seen.wasGlass != seen.isGlass || !(seen.before.width > 0.0))
        return getDefaultOffset(seen.now.width, seen.isGlass);
    // Keeps the proportion: 0.1 in a wall of 0.2 becomes 0.15 in one of 0.3, and a room drawn to
    // the centre line stays there.
    return getOffset(wall, isReversed) * seen.now.width / seen.before.width;
}

// Rooms may be drawn round a wall that ends inside them, or across it.
WallFace RoomPlan::reduce(const WallFace& face) const {
    return withoutDeadEnds(face, [&](int wall) { return m_sides.count({wall, false}) || m_sides.count({wall, true}); });
}

std::pair<int, int> RoomPlan::getCorner(const WallStretch& before, const WallStretch& after) const {
    const auto getSide = [&](const WallStretch& stretch) {
        const auto part = m_partOf.find(stretch.wall);
        // Each side of a wall gets its own number: 6 and 7 for wall 3.
        return 2 * (part == m_partOf.end() ? stretch.wall : part->second) + stretch.isReversed;
    };
    return {getSide(before), getSide(after)};
}

RoomPlan::Corners RoomPlan::findCorners(const WallFace& face) const {
    Corners corners;
    // The last stretch is followed by the first. A wall followed by its own extension isn't a
    // corner, but a single closed wall counts as one, so that a round room can be recognized.
    for (size_t i = 0; i < face.size(); ++i)
        if (const auto corner = getCorner(face[i], face[(i + 1) % face.size()]);
            corner.first != corner.second || face.size() == 1)
            corners.emplace(corner, findStep(face[i]));
    return corners;
}

// If a third wall starts at the end of a wall, rooms may be drawn up to its face.
RoomPlan::Step RoomPlan::findStep(const WallStretch& stretch) const {
    const WallLine& wall = m_walls[stretch.wall].before;
    if (!wall.curve || m_steps.empty())
        return {};
    const XYZ end = wall.curve->getPoint(stretch.end, false);
    const auto isThere = [&](const WallLine& other) {
        double distance = 0.0;
        return other.curve && !other.curve->closestPoint(end, nullptr, nullptr, true, &distance) &&
               distance <= other.width / 2;
    };
    double thickest = wall.width;
    for (int i = 0; i < m_numWalls; ++i)
        if (isThere(m_walls[i].before))
            thickest = std::max(thickest, m_walls[i].before.width);
    const auto at = std::ranges::find_if(m_steps, [&](const XYZ& step) { return vecDist(step, end) <= thickest; });
    if (at == m_steps.end())
        return {};
    // Positive if the step is beyond the wall's end in the direction of the outline.
    Step step{(stretch.isReversed ? -1.0 : 1.0) * vecDot(*at - end, wall.curve->getTangent(stretch.end, false))};
    for (int i = 0; i < m_numWalls && step.wall < 0; ++i) {
        const WallLine& third = m_walls[i].before;
        if (i != stretch.wall && std::abs(std::abs(step.ahead) - third.width / 2) <= kNear && isThere(third))
            step.wall = i;
    }
    return step;
}

// The thickness of the third wall may have changed.
double RoomPlan::getAheadNow(const Step& step) const {
    const PlanWall* wall = step.wall >= 0 ? &m_walls[step.wall] : nullptr;
    // At the face of a wall of 0.4, ahead is 0.2; if that wall is now 0.6 thick, it becomes 0.3.
    return wall && wall->now.curve ? step.ahead * wall->now.width / wall->before.width : step.ahead;
}

std::vector<RoomPlan::Place> RoomPlan::findPlaces(WallLine PlanWall::*time) const {
    const std::vector<WallLine> lines = copyLines(m_walls, time);
    std::vector<Place> places;
    for (const WallFace& around : findWallFaces(lines)) {
        WallFace face = reduce(around);
        Owner<CurveLoop> outline = makeFaceOutline(
            face, lines,
            [&](int wall, bool isReversed) {
                return time == &PlanWall::now ? getOffsetNow(wall, isReversed) : getOffset(wall, isReversed);
            },
            [&](const WallStretch& before, const WallStretch& after) {
                // m_corners is only filled after the former places have been found, so their steps
                // are looked up directly.
                if (time == &PlanWall::before)
                    return findStep(before).ahead;
                const auto corner = m_corners.find(getCorner(before, after));
                return corner == m_corners.end() ? 0.0 : getAheadNow(corner->second);
            });
        places.push_back({std::move(face), std::move(outline)});
    }
    return places;
}

const std::vector<RoomPlan::Place>& RoomPlan::getPlacesNow() const {
    // Created at the first query and then kept, as findOutline, findOutlineAround and
    // findNewPlaces return pointers into it. It needs m_corners, so it isn't used by the
    // constructor.
    if (m_placesNow.empty())
        m_placesNow = findPlaces(&PlanWall::now);
    return m_placesNow;
}

// Where a wall continues another one in a straight line doesn't count: a partition may have been moved past it.
bool RoomPlan::keepsCorner(const WallFace& face) const {
    const auto getDirection = [&](const WallStretch& stretch) {
        const auto* line = asKindOf<GLine>(m_walls[stretch.wall].now.curve.get());
        return line ? (stretch.isReversed ? -1.0 : 1.0) * line->getDirection() : XYZ();
    };
    for (size_t i = 0; i < face.size(); ++i) {
        const WallStretch &before = face[i], &after = face[(i + 1) % face.size()];
        // A positive result means the same direction, so the walls are in line.
        if (m_corners.count(getCorner(before, after)) &&
            vecsAreParallel(getDirection(before), getDirection(after)) <= 0)
            return true;
    }
    return false;
}

const CurveLoop* RoomPlan::findOutline() const {
    // The order of the walls is reversed in a mirrored room, so corners can't be compared; its
    // outline has to match an enclosed area instead.
    if (m_mirrored)
        return isBetweenWalls(*m_mirrored) ? m_mirrored.get() : nullptr;
    const Place* own = nullptr;
    for (const Place& place : getPlacesNow()) {
        if (!keepsCorner(place.face))
            continue;
        // If two areas have kept a corner, for example after a room was divided, neither is
        // preferred.
        if (own)
            return nullptr;
        own = &place;
    }
    return own ? own->outline.get() : nullptr;
}

const CurveLoop* RoomPlan::findOutlineAround(const XYZ& point) const {
    for (const Place& place : getPlacesNow())
        if (place.outline && Floor(*place.outline).contains(point))
            return place.outline.get();
    return nullptr;
}

bool RoomPlan::isBetweenWalls(const CurveLoop& outline) const {
    return std::ranges::any_of(getPlacesNow(),
                               [&](const Place& place) { return place.outline && areAlike(outline, *place.outline); });
}

std::vector<const CurveLoop*> RoomPlan::findNewPlaces() const {
    std::vector<const CurveLoop*> outlines;
    for (const Place& place : getPlacesNow())
        if (place.outline && std::ranges::none_of(m_placesBefore, [&](const Place& before) {
                return before.outline && areAlike(*place.outline, *before.outline);
            }))
            outlines.push_back(place.outline.get());
    return outlines;
}

bool RoomPlan::isMovedWithWalls(const CurveLoop& outline) const {
    const Owner<CurveLoop> now = makeCounterClockwise(outline);
    const auto isAlong = [](const CurveLoop& loop, const WallLine& wall) {
        return std::ranges::any_of(loop, [&](const GCurve* edge) { return findLining(*edge, wall).has_value(); });
    };
    return std::ranges::any_of(m_walls, [&](const PlanWall& wall) {
        return wall.before.curve && wall.now.curve && !arcsOrLinesAreTheSame(*wall.before.curve, *wall.now.curve) &&
               isAlong(*m_outline, wall.before) && isAlong(*now, wall.now);
    });
}

// Whether no part of an edge longer than a corner has lost its wall or has a different one.
bool RoomPlan::isLinedAsBefore() const {
    double thickest = 0.0;
    for (const PlanWall& wall : m_walls)
        thickest = std::max({thickest, wall.before.width, wall.now.width});
    return std::ranges::all_of(*m_outline, [&](const GCurve* edge) {
        double lengths[] = {0.0, 0.0};
        for (int i = 0; i < m_numWalls; ++i)
            for (const int time : {0, 1})
                if (const auto lining = findLining(*edge, time == 0 ? m_walls[i].before : m_walls[i].now))
                    lengths[time] += lining->end - lining->start;
        // A neighbouring wall that gets thicker or thinner can change the length at a corner. With
        // walls of 0.5, a difference of 0.4 is accepted and 0.6 isn't.
        return std::abs(lengths[1] - lengths[0]) <= thickest + kNear;
    });
}

std::vector<const GCurve*> RoomPlan::findOpenEdges() const {
    std::vector<const GCurve*> open;
    for (const GCurve* edge : *m_outline) {
        double length = 0.0;
        for (int i = 0; i < m_numWalls; ++i)
            if (const auto lining = findLining(*edge, m_walls[i].before))
                length += lining->end - lining->start;
        // An edge of 4 is open if less than about 2 of it has a wall.
        if (length < (edge->getEndParam(1) - edge->getEndParam(0)) / 2 - kNear)
            open.push_back(edge);
    }
    return open;
}

Owner<CurveLoop> RoomPlan::makeOutlineWithWalls() const {
    // The negative offset puts the outline on the far side of the location line: from 0.2 to -0.2,
    // the outer face of a wall of 0.4. An edge drawn along the centre line stays there.
    Owner<CurveLoop> outline = makeFaceOutline(m_face, copyLines(m_walls, &PlanWall::before),
                                               [&](int wall, bool isReversed) { return -getOffset(wall, isReversed); });
    return outline ? std::move(outline) : m_outline->copy();
}

Owner<CurveLoop> RoomPlan::makeOutlineAtFaces() const {
    return makeFaceOutline(m_face, copyLines(m_walls, &PlanWall::before), [&](int wall, bool isReversed) {
        const double offset = getOffset(wall, isReversed);
        // Moves edges from within a wall to its face: with a width of 0.4, 0 becomes 0.2. Edges
        // beyond the face, at glass or at openings stay.
        return wall < m_numWalls && !m_walls[wall].wasGlass ? std::max(offset, m_walls[wall].before.width / 2) : offset;
    });
}

bool RoomPlan::isInWalls() const {
    bool isWithin = false, isAtFace = false;
    // Each side sets one of the two flags, so the result is true only if some edges run inside
    // walls and others at a face. Glass is left out, as its edges run along the location line by
    // default.
    for (const auto& [key, side] : m_sides)
        if (const PlanWall& wall = m_walls[key.first]; !wall.wasGlass)
            (side.offset < wall.before.width / 2 - kNear ? isWithin : isAtFace) = true;
    return isWithin && isAtFace;
}
