#include "Wallix/WallEndGStep.h"

#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/Cylinder.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/CurveEndParamByIntStep.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/HostBodyGStep.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCurveDriver.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <vector>

A_CLASS_DEF(WallEndGStep, GeomStep, A_CREATE)
A_FIELDS(WallEndGStep, 1, A_F(m_end))

namespace {

const XYZ kUp(0.0, 0.0, 1.0);

// A wall seen from a joint.
struct WallAt {
    const VWall* wall;
    int end;  // 0 or 1; higher for a wall that passes through

    // The side on the left or right when looking from the end into the wall.
    int getSide(bool isLeft) const { return (end == 0) == isLeft ? 0 : 1; }
    XYZ getDirection() const {
        const XYZ along = wall->getCurve()->getTangent(end);
        return end == 0 ? along : -along;
    }
    XYZ getPoint() const { return wall->getCurve()->getEnd(end); }
};

Owner<Surface> makeSurfaceOfSide(const VWall& wall, int side) {
    const Owner<GCurve> curve = wall.makeSideCurve(side);
    if (!curve)
        return nullptr;
    if (const auto* arc = asKindOf<GArc>(curve.get()))
        return Owner<Surface>(new Cylinder(arc->getCenter(), kUp, arc->getRadius()));
    return Owner<Surface>(new Plane(vecCross(curve->getTangent(0), kUp), curve->getEnd(0)));
}

// False if one of them points away from the intersection.
bool canMeet(const WallAt& a, const WallAt& b) {
    const GCurve& curveA = *a.wall->getCurve();
    const Owner<GCurve> curveB = copyCurveAtHeightOf(*a.wall, *b.wall);
    XYZ crossing;
    return !intersectCurvesNearPnt(curveA, *curveB, a.getPoint(), false, false, &crossing) ||
           (canEndAt(curveA, a.end, crossing) && canEndAt(*curveB, b.end, crossing));
}

// The intersections of the left side of one wall with the right side of the other, seen from the corner, and vice
// versa. False for collinear walls.
bool findCorners(const WallAt& a, const WallAt& b, XYZ (&corners)[2]) {
    if (!canMeet(a, b))
        return false;
    for (int i = 0; i < 2; ++i) {
        const Owner<GCurve> sideA = a.wall->makeSideCurve(a.getSide(i == 0));
        const Owner<GCurve> sideB = b.wall->makeSideCurve(b.getSide(i != 0));
        if (!sideA || !sideB)
            return false;
        const double height = sideA->getEnd(0).z;
        sideB->move({0.0, 0.0, height - sideB->getEnd(0).z});
        if (!intersectCurvesNearPnt(*sideA, *sideB, {a.getPoint().x, a.getPoint().y, height}, false, false,
                                    &corners[i]))
            return false;
    }
    return true;
}

// The side of the other wall that faces this one, or the one behind it. Null for collinear walls.
Owner<Surface> makeSideInCorner(const WallAt& wall, const WallAt& other, bool isBehind = false) {
    const double turn = vecCross(other.getDirection(), wall.getDirection()).z;
    return std::fabs(turn) < 1e-3 ? nullptr : makeSurfaceOfSide(*other.wall, other.getSide((turn > 0.0) != isBehind));
}

// Whether the line between the two corners leaves a curved wall through its inner side.
bool isBehindInnerSide(const WallAt& wall, const XYZ (&corners)[2]) {
    const auto* arc = asKindOf<GArc>(wall.wall->getCurve());
    if (!arc)
        return false;
    const auto getWay = [&](const XYZ& corner) {
        return XYZ(corner.x, corner.y, arc->getCenter().z) - arc->getCenter();
    };
    const XYZ ways[] = {getWay(corners[0]), getWay(corners[1])};
    const int inner = vecLength(ways[0]) < vecLength(ways[1]) ? 0 : 1;
    return vecDot(ways[1 - inner] - ways[inner], ways[inner]) < -kVecTolerance;
}

// Whether a thick and a thin wall continue each other with a slight bend. Their sides only meet far away, so that the
// line between the corners would cut off long wedges.
bool areInLine(const WallAt& a, const WallAt& b, const XYZ (&corners)[2]) {
    const auto getDistance = [](const XYZ& from, const XYZ& to) { return std::hypot(to.x - from.x, to.y - from.y); };
    const double reach = std::max(getDistance(a.getPoint(), corners[0]), getDistance(a.getPoint(), corners[1]));
    return vecDot(a.getDirection(), b.getDirection()) < 0.0 &&
           reach > std::max(a.wall->getWidth(), b.wall->getWidth()) &&
           getDistance(a.getPoint(), b.getPoint()) < kVecTolerance;
}

// The vertical plane through the inner and outer corners. A thin curved wall has no room for it beside a thick wall:
// it ends at the side of the thick one, which continues to the far side of the curved wall. Null for collinear walls,
// unless the other one is from a later phase and starts at a different point.
Owner<Surface> makeMitre(const WallAt& a, const WallAt& b) {
    XYZ corners[2];
    if (!findCorners(a, b, corners)) {
        const bool continues = vecsAreParallel(a.getDirection(), b.getDirection()) == -1 &&
                               getPresence(*b.wall, a.wall->getCreatedPhaseId()) == Presence::NotYetBuilt;
        return Owner<Surface>(continues ? new Plane(a.getDirection(), b.getPoint()) : nullptr);
    }
    if (areInLine(a, b, corners))
        return Owner<Surface>(new Plane((a.getDirection() - b.getDirection()).unit(), a.getPoint()));
    const bool isA = isBehindInnerSide(a, corners), isB = isBehindInnerSide(b, corners);
    if (isA || isB) {
        const auto getRank = [](const WallAt& wall) { return std::pair(wall.wall->getWidth(), wall.wall->getId()); };
        const bool endsAtSide = isA && (!isB || getRank(a) < getRank(b));
        return makeSideInCorner(a, b, !endsAtSide);
    }
    XYZ normal = vecCross(corners[1] - corners[0], kUp);
    return vecUnit(&normal) ? nullptr : Owner<Surface>(new Plane(normal, corners[0]));
}

// Above a lower wall, the higher one continues to the outer corner and has a square end. At an acute corner, it ends at
// the outer face of the lower wall instead, so that no part of it is unsupported. The outer corner with a much thinner
// wall can be within the higher one, which then ends at the joint.
Owner<Surface> makeEndAbove(const WallAt& self, const WallAt& lower) {
    XYZ corners[2];
    if (!findCorners(self, lower, corners) || areInLine(self, lower, corners))
        return nullptr;
    const XYZ along = self.getDirection(), across = lower.getDirection();
    const int outer = vecCross(along, across).z > 0.0 ? 1 : 0;
    if (vecDot(along, across) > kVecTolerance)
        return Owner<Surface>(new Plane(vecCross(across, kUp), corners[outer]));
    const bool isWithin = vecDot(corners[outer] - self.getPoint(), along) > 0.0;
    return Owner<Surface>(new Plane(along, isWithin ? self.getPoint() : corners[outer]));
}

// Whether they are collinear and have the same thickness.
bool isOneLine(const WallAt& a, const WallAt& b) {
    return vecsAreParallel(a.getDirection(), b.getDirection()) && almostEqual(a.wall->getWidth(), b.wall->getWidth());
}

// If three or more walls meet, the corner is formed by two that continue in one line, or else by the two thickest.
// These are moved to the front.
void sortCorner(Arr<WallAt>* corner) {
    if (corner->size() > 2 && !isOneLine((*corner)[0], (*corner)[1]))
        std::stable_sort(corner->begin(), corner->end(), [](const WallAt& a, const WallAt& b) {
            return a.wall->getWidth() > b.wall->getWidth() + kVecTolerance;
        });
}

int findPlace(const WallAt& self, const Arr<WallAt>& corner) {
    int place = 0;
    while (place < corner.size() && (corner[place].wall != self.wall || corner[place].end != self.end))
        ++place;
    return place;
}

// The surface at which a wall ends. If a third wall enters the corner of two others at an angle, it has a different
// surface on its right.
struct Target {
    Owner<Surface> surface, toTheRight;
};

// Null if the other walls continue in one line.
Target findSidesOfCorner(const WallAt& self, const WallAt& a, const WallAt& b) {
    const XYZ way = self.getDirection(), leftwards = vecCross(kUp, way);
    const auto getTurn = [&](const WallAt& wall) {
        const double turn = std::atan2(vecDot(wall.getDirection(), leftwards), vecDot(wall.getDirection(), way));
        return turn < 0.0 ? turn + 2.0 * std::numbers::pi : turn;
    };
    const bool isLeft = getTurn(a) < getTurn(b);
    const WallAt &left = isLeft ? a : b, &right = isLeft ? b : a;
    const int sides[] = {left.getSide(false), right.getSide(true)};
    const Owner<GCurve> ofLeft = left.wall->makeSideCurve(sides[0]), ofRight = right.wall->makeSideCurve(sides[1]);
    XYZ meeting;
    if (!ofLeft || !ofRight)
        return {};
    ofRight->move({0.0, 0.0, ofLeft->getEnd(0).z - ofRight->getEnd(0).z});
    if (!intersectCurvesNearPnt(*ofLeft, *ofRight, {self.getPoint().x, self.getPoint().y, ofLeft->getEnd(0).z}, false,
                                false, &meeting))
        return {};
    const double aside = vecDot(meeting - self.getPoint(), leftwards),
                 half = 0.5 * self.wall->getWidth() - kVecTolerance;
    Target target;
    if (aside < half)
        target.surface = makeSurfaceOfSide(*left.wall, sides[0]);
    if (aside > -half)
        (target.surface ? target.toTheRight : target.surface) = makeSurfaceOfSide(*right.wall, sides[1]);
    return target;
}

// The first two walls form the corner, and any others end at their sides. With four or more, slanting walls overlap the
// others slightly. Where a thick and a thin wall meet in one line, a notch remains beside the thin one.
Target findTarget(const WallAt& self, Arr<WallAt> corner) {
    sortCorner(&corner);
    const int place = findPlace(self, corner);
    if (corner.size() < 2 || place == corner.size())
        return {};
    if (place < 2)
        return {makeMitre(self, corner[1 - place]), nullptr};
    Target target = findSidesOfCorner(self, corner[0], corner[1]);
    if (!target.surface)
        target.surface = makeSideInCorner(self, corner[0]);
    if (!target.surface)
        target.surface = makeSideInCorner(self, corner[1]);
    return target;
}

// ---- Walls of different heights -----------------------------------------------------------------------------------

constexpr double kLeastStretch = 0.01;

// The surface at which a wall ends between two heights. Null: it has a square end at the end of its curve.
struct Stretch {
    double low, high;
    bool meetsOthers;
    Owner<Surface> target, toTheRight;
};

// If several lower walls meet there, ends at the first one beyond which the wall would be unsupported: the one at the
// most acute angle or, of two in one line, the thinner one.
Owner<Surface> findTargetAbove(const WallAt& self, const Arr<WallAt>& corner) {
    const auto getTurn = [&](const WallAt& member) { return vecDot(self.getDirection(), member.getDirection()); };
    const WallAt* lower = nullptr;
    for (const WallAt& member : corner) {
        const double sharper = lower ? getTurn(member) - getTurn(*lower) : 1.0;
        const bool isThinner = lower && member.wall->getWidth() < lower->wall->getWidth();
        if (!vecsAreParallel(self.getDirection(), member.getDirection()) &&
            (sharper > kVecTolerance || (sharper > -kVecTolerance && isThinner)))
            lower = &member;
    }
    return lower ? makeEndAbove(self, *lower) : nullptr;
}

// A square end is a plane, too. Null for curved surfaces.
Owner<Plane> getPlaneOfEnd(const WallAt& self, const Surface* target) {
    const auto* plane = asKindOf<Plane>(target);
    return plane ? plane->copy() : Owner<Plane>(target ? nullptr : new Plane(self.getDirection(), self.getPoint()));
}

bool endAlike(const WallAt& self, const Stretch& a, const Stretch& b) {
    const auto areAlike = [&](const Surface* one, const Surface* other) {
        const Owner<Plane> first = getPlaneOfEnd(self, one), second = getPlaneOfEnd(self, other);
        return first && second && vecsAreParallel(first->getNorm(), second->getNorm()) &&
               std::fabs(first->signedDistance(second->getOrigin())) < kVecTolerance;
    };
    return !a.toTheRight == !b.toTheRight && areAlike(a.target.get(), b.target.get()) &&
           areAlike(a.toTheRight.get(), b.toTheRight.get());
}

bool isCorner(const Arr<WallAt>& members) { return members.size() > 1; }

// From the base to the top of the wall, with an additional height wherever another wall starts or ends.
std::vector<double> findHeights(const WallAt& self, const Arr<WallAt>& corner) {
    double own[2], other[2];
    self.wall->getZSpan(own);
    std::vector<double> heights{own[0], own[1]};
    for (const WallAt& member : corner)
        if (!member.wall->getZSpan(other))
            for (const double height : other)
                if (std::ranges::none_of(heights,
                                         [&](double known) { return std::fabs(known - height) < kLeastStretch; }) &&
                    height > own[0] && height < own[1])
                    heights.push_back(height);
    std::ranges::sort(heights);
    return heights;
}

Arr<WallAt> findWallsAtHeight(const Arr<WallAt>& corner, double height) {
    Arr<WallAt> found;
    double span[2];
    for (const WallAt& member : corner)
        if (!member.wall->getZSpan(span) && span[0] < height && height < span[1])
            found.push_back(member);
    return found;
}

// Starts a new stretch wherever the end of the wall changes. Where the wall is alone, the end depends on the walls
// below it or, if there are none, above it.
std::vector<Stretch> findStretches(const WallAt& self, const Arr<WallAt>& corner) {
    const std::vector<double> heights = findHeights(self, corner);
    std::vector<Arr<WallAt>> members;
    for (size_t i = 1; i < heights.size(); ++i)
        members.push_back(findWallsAtHeight(corner, 0.5 * (heights[i - 1] + heights[i])));
    const auto lowest = std::ranges::find_if(members, isCorner);
    const Arr<WallAt>* next = lowest == members.end() ? &corner : &*lowest;
    std::vector<Stretch> stretches;
    for (size_t i = 0; i < members.size(); ++i) {
        const bool meetsOthers = isCorner(members[i]);
        if (meetsOthers)
            next = &members[i];
        Target target = meetsOthers ? findTarget(self, members[i]) : Target{findTargetAbove(self, *next), nullptr};
        Stretch stretch{heights[i], heights[i + 1], meetsOthers, std::move(target.surface),
                        std::move(target.toTheRight)};
        if (stretches.empty() || !endAlike(self, stretches.back(), stretch)) {
            stretches.push_back(std::move(stretch));
            continue;
        }
        stretches.back().high = stretch.high;
        stretches.back().meetsOthers |= meetsOthers;
    }
    return stretches;
}

// A joint also lists walls that replace others in a later phase. Of walls that never exist at the same time, only the
// last one counts. Views omit elements that don't exist in their phase, so a wall extends to one of a later phase only
// from that phase on. Schedules show its original length, and nothing can be placed in the extension.
Arr<EndInfo> findJoinsAtEnd(const VWall& wall, int end) {
    Arr<EndInfo> members, left;
    wall.getCurveDriver()->getElemsAtControlJoin(end, &members);
    const auto find = [&](const EndInfo& info) {
        const Element* element =
            info.getElementId() == wall.getId() ? &wall : wall.getDocument()->getElement(info.getElementId());
        return elemsCoexist(&wall, element) ? element : nullptr;
    };
    for (const EndInfo& info : members) {
        const Element* member = find(info);
        const auto isReplacedBy = [&](const EndInfo& other) {
            return find(other) && getPresence(*member, find(other)->getCreatedPhaseId()) == Presence::Demolished;
        };
        if (member && std::none_of(members.begin(), members.end(), isReplacedBy))
            left.push_back(info);
    }
    return left;
}

// A wall from an earlier phase may end at a distance from the other one.
int findSideOfCarrier(const WallAt& self, const VWall& carrier, const EndInfo& info) {
    const int side = whichSideIsJoinOn(self.wall, self.end, &carrier);
    return side < 0 && carrier.getCreatedPhaseId() != self.wall->getCreatedPhaseId() ? info.getEnd() - LeftSide : side;
}

// The distance beyond the end of the wall at which the other one crosses its line.
std::optional<double> findCrossing(const WallAt& self, const WallAt& other) {
    XYZ crossing;
    if (!intersectCurvesNearPnt(*self.wall->getCurve(), *copyCurveAtHeightOf(*self.wall, *other.wall), self.getPoint(),
                                false, false, &crossing))
        return std::nullopt;
    return vecDot(self.getPoint() - crossing, self.getDirection());
}

// If walls of several phases meet, some may have been moved since. Returns a wall that extends past the given one to
// reach such a wall; the given wall then ends on its side.
const WallAt* findPassingWall(const WallAt& wall, const Arr<WallAt>& corner) {
    if (corner.size() < 3)
        return nullptr;
    for (const WallAt& other : corner) {
        const std::optional<double> place = other.wall == wall.wall ? std::nullopt : findCrossing(other, wall);
        const double reach = 0.5 * (wall.wall->getWidth() + other.wall->getWidth());
        const auto isFartherOut = [&](const WallAt& third) {
            return third.wall != wall.wall && third.wall != other.wall &&
                   findCrossing(other, third).value_or(*place) > *place + reach;
        };
        if (place && std::ranges::any_of(corner, isFartherOut))
            return &other;
    }
    return nullptr;
}

std::vector<Stretch> findStretches(const WallAt& self) {
    Arr<WallAt> corner;
    std::vector<Stretch> whole(1);
    for (const EndInfo& info : findJoinsAtEnd(*self.wall, self.end)) {
        const auto* member = self.wall->getDocument()->getElementAs<VWall>(info.getElementId());
        if (!member || !member->getCurve())
            continue;
        if (member->hasCurtainWallType_()) {  // it has no solid, so the wall has a square end at its line
            if (const auto beyond = findCrossing(self, {member, info.getEnd()});
                std::fabs(beyond.value_or(0.0)) > kVecTolerance)
                whole[0].target.reset(new Plane(self.getDirection(), self.getPoint() - *beyond * self.getDirection()));
            continue;
        }
        if (info.getEnd() < 2) {
            corner.push_back({member->getId() == self.wall->getId() ? self.wall : member, info.getEnd()});
            continue;
        }
        // This applies at any height: above a lower wall, the wall also ends at that side, and leaves the top of the
        // lower one uncovered. For a gable between two wings, draw two walls that meet there.
        const int side = findSideOfCarrier(self, *member, info);
        whole[0].target = side < 0 ? nullptr : makeSurfaceOfSide(*member, side);
        return whole;
    }
    if (corner.size() < 2 && whole[0].target)
        return whole;
    if (const WallAt* carrier = findPassingWall(self, corner)) {
        whole[0].target = makeSideInCorner(self, *carrier);
        return whole;
    }
    Arr<WallAt> meeting;
    for (const WallAt& member : corner)
        if (!findPassingWall(member, corner))
            meeting.push_back(member);
    return findStretches(self, meeting);
}

// The end in plan, from the left of the wall to its right: u points to the right, v into the wall.
using EndLine = std::vector<UV>;

double getDepthAt(const EndLine& line, double u) {
    size_t i = 1;
    while (i + 1 < line.size() && line[i].u < u)
        ++i;
    const UV &a = line[i - 1], &b = line[i];
    return a.v + (b.v - a.v) * (u - a.u) / (b.u - a.u);
}

// The end as a shell: vertical faces on top of each other, connected by horizontal ones.
class SteppedEnd {
public:
    explicit SteppedEnd(const WallAt& self)
        : m_self(self), m_into(self.getDirection()), m_rightwards(vecCross(m_into, kUp)) {}

    // False if one of the faces is curved.
    bool make(const std::vector<Stretch>& stretches) {
        EndLine below, line;
        for (size_t i = 0; i < stretches.size(); ++i) {
            const Stretch& stretch = stretches[i];
            const bool isLowest = i == 0, isHighest = i + 1 == stretches.size();
            const bool isMain = stretch.meetsOthers && !m_hasMain;
            m_hasMain |= isMain;
            if (!findLine(stretch, &line) || (!isLowest && !addStep(below, line, stretch.low)) ||
                !addFront(line, stretch.low - (isLowest ? 1.0 : 0.0), stretch.high + (isHighest ? 1.0 : 0.0), isMain))
                return false;
            below = line;
        }
        return true;
    }
    const Arr<const Face*>& getFaces() const { return m_faces; }  // the first one is the face at which it meets others

private:
    UV getPlace(const XYZ& point) const {
        return UV(vecDot(point - m_self.getPoint(), m_rightwards), vecDot(point - m_self.getPoint(), m_into));
    }
    XYZ at(const UV& place, double height) const {
        const XYZ point = m_self.getPoint() + place.u * m_rightwards + place.v * m_into;
        return {point.x, point.y, height};
    }

    // The intersections of the surface with the sides of the wall.
    bool findCrossings(const Surface* target, UV (&crossings)[2]) const {
        const Owner<Plane> plane = getPlaneOfEnd(m_self, target);
        if (!plane)
            return false;
        for (const int i : {0, 1}) {
            const Owner<GCurve> side = m_self.wall->makeSideCurve(m_self.getSide(i == 0));
            if (!side)
                return false;
            const double height = side->getEnd(0).z;
            const XYZ &origin = plane->getOrigin(), &end = m_self.getPoint();
            const GLine across = GLine::unbounded({origin.x, origin.y, height}, vecCross(plane->getNorm(), kUp));
            XYZ crossing;
            if (!intersectCurvesNearPnt(*side, across, {end.x, end.y, height}, false, false, &crossing))
                return false;
            crossings[i] = getPlace(crossing);
        }
        return true;
    }

    // The line extends beyond both sides by the thickness of the wall.
    bool findLine(const Stretch& stretch, EndLine* line) const {
        UV left[2], right[2];
        if (!findCrossings(stretch.target.get(), left) ||
            !findCrossings(stretch.toTheRight ? stretch.toTheRight.get() : stretch.target.get(), right))
            return false;
        const EndLine ofLeft{left[0], left[1]}, ofRight{right[0], right[1]};
        const double from = 2.0 * left[0].u - left[1].u, to = 2.0 * right[1].u - right[0].u;
        *line = {UV(from, getDepthAt(ofLeft, from))};
        if (stretch.toTheRight) {
            const double atLeft = left[0].v - getDepthAt(ofRight, left[0].u),
                         atRight = getDepthAt(ofLeft, right[1].u) - right[1].v;
            const double bend = left[0].u + atLeft / (atLeft - atRight) * (right[1].u - left[0].u);
            line->push_back(UV(bend, getDepthAt(ofLeft, bend)));
        }
        line->push_back(UV(to, getDepthAt(ofRight, to)));
        return true;
    }

    bool addFront(const EndLine& line, double low, double high, bool isMain) {
        for (size_t i = 1; i < line.size(); ++i)
            if (!add({at(line[i - 1], low), at(line[i], low), at(line[i], high), at(line[i - 1], high)},
                     isMain && i == 1))
                return false;
        return true;
    }

    // Adds horizontal faces between the two lines, one from each of their intersections to the next, slightly beyond
    // the sides of the wall.
    bool addStep(const EndLine& below, const EndLine& above, double height) {
        const double reach = 0.55 * m_self.wall->getWidth();
        std::vector<double> places{-reach, reach};
        for (const EndLine* line : {&below, &above})
            if (line->size() > 2)
                places.push_back((*line)[1].u);
        std::ranges::sort(places);
        const auto getGap = [&](double u) { return getDepthAt(above, u) - getDepthAt(below, u); };
        for (size_t i = 1; i < places.size(); ++i)
            if (const double from = getGap(places[i - 1]), to = getGap(places[i]);
                std::min(from, to) < -kVecTolerance && std::max(from, to) > kVecTolerance) {
                const double crossing = places[i - 1] + from / (from - to) * (places[i] - places[i - 1]);
                places.insert(places.begin() + i++, crossing);
            }
        double from = places[0];
        Arr<XYZ> corners;
        for (const double u : places) {
            const bool isMeeting = std::fabs(getGap(u)) <= kVecTolerance, isLast = u == reach;
            const auto hasCorner = [&](const EndLine& line) {
                return corners.empty() || isMeeting || isLast || (line.size() > 2 && line[1].u == u);
            };
            const bool isCornerBelow = hasCorner(below), isCornerAbove = !isMeeting && hasCorner(above);
            if (isCornerBelow)
                corners.push_back(at(UV(u, getDepthAt(below, u)), height));
            if (isCornerAbove)
                corners.insertAt(0, at(UV(u, getDepthAt(above, u)), height));
            if (!isMeeting && !isLast)
                continue;
            if (corners.size() > 2 && !isBeside(from, u) && !add(corners, false))
                return false;
            from = u;
            corners = {at(UV(u, getDepthAt(below, u)), height)};
        }
        return true;
    }
    bool isBeside(double from, double to) const {
        const double half = 0.5 * m_self.wall->getWidth() - kVecTolerance;
        return to < -half || from > half;
    }

    bool add(const Arr<XYZ>& corners, bool isMain) {
        CurveLoop outline;
        for (int i = 0; i < corners.size(); ++i)
            outline.append(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % corners.size()])));
        const XYZ normal = vecCross(corners[1] - corners[0], corners[2] - corners[1]).unit();
        const Face* face = m_shell.addFace(Plane(normal, corners[0]), outline);
        if (face)
            m_faces.insertAt(isMain ? 0 : m_faces.size(), face);
        return face;
    }

    const WallAt& m_self;
    const XYZ m_into, m_rightwards;
    Geometry m_shell;
    Arr<const Face*> m_faces;
    bool m_hasMain = false;
};

bool sewOnto(const WallAt& self, const std::vector<Stretch>& stretches, Geometry* solid, Face* end) {
    Arr<Face*> newFaces;
    SteppedEnd shell(self);
    if ((stretches.size() > 1 || stretches[0].toTheRight) && shell.make(stretches) &&
        SewShell(solid, shell.getFaces(), {end}, &newFaces) == Err_Success)
        return true;
    const auto main = std::ranges::find_if(stretches, &Stretch::meetsOthers);
    const Surface* target = (main == stretches.end() ? stretches.front() : *main).target.get();
    return target && SewShell(solid, *target, {end}, &newFaces) == Err_Success;
}

// The hidden side faces have no openings. Trims one of them to the length of the visible side and keeps its id.
void endHiddenSide(GRep* graphics, const Geometry& solid, const GeomStep& body, int side) {
    const Face* seen = solid.getFaceWithTag(body.getFaceId(FaceHist(FaceHistoryKind::SweepSide, side)));
    const int id = body.getFaceId(FaceHist(HostBodyGStep::kUncutSide, side));
    Arr<GNode*> found;
    parseForGNodes_(
        graphics,
        [id](const GNode* node) {
            const auto* geometry = asKindOf<Geometry>(node);
            return geometry && geometry->getFaceWithTag(id) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
        },
        &found);
    if (!seen || found.empty())
        return;
    auto* faces = static_cast<Geometry*>(found[0]);
    kvo::Map<const Edge*, Edge*> edges;
    Owner<Face> copy = seen->standAloneCopy(nullptr, nullptr, &edges);
    for (const auto& [edge, own] : edges)
        own->setTag(-1);  // edges of the solid keep their names
    faces->removeFace(faces->getFaceWithTag(id));
    Face* added = faces->acquireFace(std::move(copy));
    added->setTag(id);
    added->setDisplayCode(DisplayCode::Hidden);
}

// The length that another wall takes up at the end of this one, whether it ends there or passes through. At an obtuse
// angle, the corner of its end extends farthest.
double getOccupiedLengthOf(const WallAt& member, const WallAt& self) {
    const GCurve& curve = *self.wall->getCurve();
    const bool endsBlunt = member.end < 2 && vecDot(member.getDirection(), self.getDirection()) < 0.0;
    double taken = 0.0;
    for (const int side : {0, 1}) {
        const Owner<GCurve> line = member.wall->makeSideCurve(side);
        if (!line)
            continue;
        line->move({0.0, 0.0, self.getPoint().z - line->getEnd(0).z});
        XYZ corner = self.getPoint();
        if (endsBlunt)
            corner = line->getEnd(side == 0 ? 1 - member.end : member.end);  // the side curves run round the wall
        else
            intersectCurvesNearPnt(curve, *line, self.getPoint(), false, false, &corner);
        taken = std::max(taken, vecDot(corner - self.getPoint(), self.getDirection()));
    }
    return taken;
}

// Ignores walls that fill cells of a curtain wall: they depend on it, so it can't depend on them.
Arr<WallAt> findOthersAtEnd(const VWall& wall, int end) {
    Arr<WallAt> others;
    for (const EndInfo& info : findJoinsAtEnd(wall, end)) {
        const auto* member = wall.getDocument()->getElementAs<VWall>(info.getElementId());
        if (member && member != &wall && member->getCurve() && !member->isHostPanel_())
            others.push_back({member, info.getEnd()});
    }
    return others;
}

}  // namespace

double getOccupiedLengthAtEnd(const VWall& wall, int end) {
    double taken = 0.0, own[2], span[2];
    if (!wall.getCurve() || wall.getZSpan(own))
        return taken;
    const double half = 0.5 * (own[1] - own[0]) + kVecTolerance;  // a curtain wall continues above lower walls
    for (const WallAt& member : findOthersAtEnd(wall, end))
        if (!member.wall->hasCurtainWallType_() && !member.wall->getZSpan(span) &&
            std::min(span[1], own[1]) - std::max(span[0], own[0]) > half)
            taken = std::max(taken, getOccupiedLengthOf(member, {&wall, end}));
    return taken;
}

void addPhasesAtEnd(const VWall& wall, int end, Arr<Atom>* parents) {
    Arr<EndInfo> members;
    wall.getCurveDriver()->getElemsAtControlJoin(end, &members);
    for (const EndInfo& info : members)
        for (const ElementId phase : {PHASE_CREATED, PHASE_DEMOLISHED})
            parents->push_back(Atom(AtomType::Param, info.getElementId(), phase));
}

void addParentsOfOccupiedLength(const VWall& wall, Arr<Atom>* parents) {
    for (const int end : {0, 1}) {
        addPhasesAtEnd(wall, end, parents);
        for (const WallAt& member : findOthersAtEnd(wall, end)) {
            member.wall->addBodyParents(parents);
            parents->push_back(Atom(AtomType::TypeInUse, member.wall->getId()));
            parents->push_back(HostObjAttr::getTotalLayersWidthAtom(member.wall->getTypeId()));
        }
    }
}

WallEndGStep::WallEndGStep(VWall* wall, int end) : GeomStep(wall), m_end(end) {}

void WallEndGStep::update(VWall* wall, int end) {
    const GeomStep* found = nullptr;
    for (const GeomStep* step : wall->getGeomSteps().getGList(GStepType::Join))
        if (const auto* endStep = asKindOf<WallEndGStep>(step); endStep && endStep->getEnd() == end)
            found = step;
    const bool isJoined = wall->getCurveDriver()->isJoinedAtEnd(end);
    wall->preTouch();
    wall->markAtomTouched(AtomType::CurveEnd, end);
    wall->markAtomTouched(AtomType::CurveEndPoint, end);  // moves the end to its new neighbours
    if (isJoined && found)
        found->markMyAtomTouched();
    else if (isJoined)
        wall->getGeomStepsForWrite().addGStep(new WallEndGStep(wall, end));
    else if (found)
        wall->getGeomStepsForWrite().removeGStep(found->getId());
}

// Depends on the shape of the other walls, but not on cuts in them.
void WallEndGStep::getParents(Arr<Atom>* parents) const {
    addPhasesAtEnd(*static_cast<const VWall*>(getElement()), m_end, parents);
    Arr<EndInfo> members;
    getElement()->getCurveDriver()->getElemsAtControlJoin(m_end, &members);
    for (const EndInfo& info : members) {
        const auto* wall = asKindOf<VWall>(getOtherElement(info.getElementId()));
        if (!wall || wall == getElement())
            continue;
        parents->push_back(Atom(AtomType::TypeInUse, wall->getId()));
        parents->push_back(HostObjAttr::getTotalLayersWidthAtom(wall->getTypeId()));
        wall->addBodyParents(parents);
    }
}

// If the wall can't end there, it keeps its square end.
Err WallEndGStep::regen(Element* element) {
    const auto* wall = static_cast<const VWall*>(element);
    const GeomStep* body = wall->getGeomSteps().findGStep(wall->getGeomSteps().firstBRepGStep());
    GRep* graphics = element->getGRepForWrite();
    Geometry* solid = graphics ? graphics->getGeometry() : nullptr;
    const WallAt self{wall, m_end};
    const std::vector<Stretch> stretches = findStretches(self);
    if (!solid || !body || std::ranges::all_of(stretches, [](const Stretch& each) { return !each.target; }))
        return Err_Success;
    Face* end = solid->getFaceWithTag(body->getFaceId(FaceHist(FaceHistoryKind::SweepSide, 2 + m_end)));
    if (!end)
        return Err_Success;
    solid->setGenerator(this);
    if (sewOnto(self, stretches, solid, end))
        for (int side = 0; side < 2; ++side)
            endHiddenSide(graphics, *solid, *body, side);
    return Err_Success;
}
