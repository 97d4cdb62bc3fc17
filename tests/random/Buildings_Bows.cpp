// A curved wall beside the house, with a window, and a straight garden wall that forms a corner with it.
#include "Buildings.h"
#include "HouseFamilies.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/Instance.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

namespace {

// These names are keys in missing, later and story->elements and part of the noted names. isSound
// in Buildings.cpp spells out two of them, so a change has to be made there, too.
constexpr const char *kBow = "curved wall", *kWindow = "window in the curved wall", *kGarden = "garden wall";
constexpr double kUp[] = {0, 0, 1};

// Positive unless the wing is mirrored.
double getHand(const House::Bow& bow) { return vecCross(bow.way, bow.side).z; }

// The same direction in mirrored wings, where its ends are exchanged.
GArc makeArc(const House& house, const House::Wing& wing) {
    // The arc is built on way and its left normal, so its axes are right-handed even where side is
    // mirrored. There the angles change their sign, and the ends swap to stay in ascending order:
    // -0.8 to 0.5 becomes -0.5 to 0.8. The elevation is added here because the centre is kept in
    // plan.
    const House::Bow& bow = wing.bow;
    const bool isMirrored = getHand(bow) < 0;
    return GArc(bow.centre + XYZ(0, 0, house.getElevation(wing)), bow.way, vecCross(XYZ(kUp), bow.way), bow.radius,
                isMirrored ? -bow.ends[1] : bow.ends[0], isMirrored ? -bow.ends[0] : bow.ends[1]);
}

// ---- The corner ----------------------------------------------------------------------------------------------------

bool isCorner(const House::Wing& wing) { return wing.has(kBow) && wing.has(kGarden); }

// Where a line crosses a circle next to a point. False if it doesn't.
bool crossCircle(const XYZ& on, const XYZ& along, const XYZ& centre, double radius, const XYZ& near, XYZ* crossing) {
    // along must be a unit vector. middle is the way along the line to the point nearest to the
    // centre, and away is the distance between these two. From (-10, 3) along x, with the centre
    // at the origin and radius 5, they are 10 and 3, half is 4, and the line crosses at x = -4 and
    // x = 4. If there is no crossing, the output keeps its value.
    const double middle = vecDot(centre - on, along), away = vecLength(on + middle * along - centre);
    if (away > radius)
        return false;
    const double half = std::sqrt(radius * radius - away * away);
    const XYZ points[] = {on + (middle - half) * along, on + (middle + half) * along};
    *crossing = points[vecDist(points[0], near) < vecDist(points[1], near) ? 0 : 1];
    return true;
}

// Lets both walls end where their lines cross. Both ends are near that point, or the change is left out. A garden wall
// that is yet to be drawn moves with the end of the curved wall.
bool settleCorner(House::Wing* wing) {
    House::Bow& bow = wing->bow;
    const XYZ end = bow.getEnd(1);
    if (!wing->has(kGarden)) {
        const XYZ way = end - bow.garden.ends[0];
        for (XYZ& point : bow.garden.ends)
            point += way;
    }
    if (!isCorner(*wing))
        return true;
    XYZ crossing, other;
    const XYZ along = bow.garden.getDirection();
    // The crossing next to the end of the curved wall must also be the one next to the start of
    // the garden wall; otherwise the walls would aim at opposite sides of the circle. The far end
    // has to stay at least 1 beyond the crossing, or the garden wall would shrink to nothing or
    // turn round.
    if (!crossCircle(bow.garden.ends[0], along, bow.centre, bow.radius, end, &crossing) ||
        !crossCircle(bow.garden.ends[0], along, bow.centre, bow.radius, bow.garden.ends[0], &other) ||
        vecDist(crossing, other) > 1e-6 || vecDot(bow.garden.ends[1] - crossing, along) < 1)
        return false;
    bow.garden.ends[0] = crossing;
    bow.ends[1] = bow.findAngle(crossing);
    return true;
}

constexpr int kInner = -1, kOuter = 1;  // the faces of the curved wall

// The intersection of the left or right side of the garden wall with a face of the curved one. At the joint if they
// don't meet.
XYZ crossFaces(const House& house, const House::Bow& bow, int side, int face) {
    // side is 1 for the left and -1 for the right, seen along the garden wall from the joint.
    // crossing starts at the joint, since crossCircle leaves it alone if the line misses the face.
    const XYZ along = bow.garden.getDirection(), start = bow.garden.ends[0];
    XYZ crossing = start;
    crossCircle(start + side * house.wallTypes[bow.garden.type] / 2 * vecCross(XYZ(kUp), along), along, bow.centre,
                bow.radius + face * house.wallTypes[bow.type] / 2, start, &crossing);
    return crossing;
}

// The side of the garden wall that faces the curved one.
int getNearSide(const House::Bow& bow) { return getHand(bow) > 0 ? -1 : 1; }

// The walls meet at the line between the outer and the inner corner. If that line would pass behind the inner face of
// the curved wall, the garden wall continues to that face instead, and the curved wall ends at its side.
bool isGardenThrough(const House& house, const House::Bow& bow) {
    // inner is where the far side meets the inner face, and outer is where the near side meets the
    // outer one. A negative product means that the line from inner to outer first heads towards
    // the centre, into the space behind the inner face.
    const int near = getNearSide(bow);
    const XYZ inner = crossFaces(house, bow, -near, kInner), outer = crossFaces(house, bow, near, kOuter);
    return vecDot(outer - inner, inner - bow.centre) < 0;
}

// The outer face ends at the near side of the garden wall in both cases. The inner face normally
// runs on to the far side, but stops at the near side if the garden wall goes through.
XYZ findEndOfBow(const House& house, const House::Bow& bow, int face) {
    const int near = getNearSide(bow);
    return crossFaces(house, bow, face == kOuter || isGardenThrough(house, bow) ? near : -near, face);
}

// The counterpart of findEndOfBow: normally the near side starts at the outer face and the far
// side at the inner one, so both walls share these two points. If the garden wall goes through,
// both its sides start at the inner face.
XYZ findStartOfGarden(const House& house, const House::Bow& bow, int side) {
    const bool isOuter = side == getNearSide(bow) && !isGardenThrough(house, bow);
    return crossFaces(house, bow, side, isOuter ? kOuter : kInner);
}

// ---- What is there -------------------------------------------------------------------------------------------------

void expectWall(const House& house, const House::Wing& wing, const std::string& name, const std::vector<XYZ>& outline,
                double length, double area, Findings* expected) {
    const double bottom = house.getElevation(wing);
    expected->solids[name] = {makePrism(outline, bottom, bottom + wing.height)};
    expected->figures[name + ", length"] = length;
    expected->figures[name + ", volume"] = area * wing.height;
    ++expected->figures["number of walls"];
}

// The plan area is the sector out to the outer face minus the one out to the inner face. With a
// radius of 8, a thickness of 1 and an angle of 1, this is (72.25 - 56.25) / 2 = 8.
void expectBow(const House& house, const House::Wing& wing, const std::string& wingName, Findings* expected) {
    const House::Bow& bow = wing.bow;
    std::vector<XYZ> outline;
    double area = 0;
    XYZ ends[2];
    for (const int face : {kInner, kOuter}) {
        const double radius = bow.radius + face * house.wallTypes[bow.type] / 2;
        XYZ& end = ends[face == kOuter];
        end = isCorner(wing) ? findEndOfBow(house, bow, face) : bow.centre + radius * bow.getWay(bow.ends[1]);
        area += face * radius * radius * (bow.findAngle(end) - bow.ends[0]) / 2;
        outline.insert(outline.end(), {bow.centre + radius * bow.getWay(bow.ends[0]), end});
    }
    // At a corner, the faces may end at different angles. The signed triangle between the centre
    // and the two ends accounts for the slanted line between them; it is zero if both lie on one
    // radius. The product with way and side keeps the sign right in mirrored wings.
    area += vecDot(vecCross(ends[1] - bow.centre, ends[0] - bow.centre), vecCross(bow.way, bow.side)) / 2;
    expectWall(house, wing, nameOf(wingName, kBow), outline, (bow.ends[1] - bow.ends[0]) * bow.radius, area, expected);
}

void expectGarden(const House& house, const House::Wing& wing, const std::string& wingName, Findings* expected) {
    const House::Wall& garden = wing.bow.garden;
    const XYZ aside = house.wallTypes[garden.type] / 2 * vecCross(XYZ(kUp), garden.getDirection());
    const auto getStart = [&](int side) {
        return isCorner(wing) ? findStartOfGarden(house, wing.bow, side) : garden.ends[0] + side * aside;
    };
    // The points go round the wall, from the left and right start to the right and left end, so
    // that findArea gets a proper polygon.
    const std::vector<XYZ> outline{getStart(1), getStart(-1), garden.ends[1] - aside, garden.ends[1] + aside};
    double area = findArea(outline);
    if (isCorner(wing) && isGardenThrough(house, wing.bow)) {  // it ends at an arc
        // The outline has a straight line where the wall ends at the inner face, which bulges into
        // it. The segment between chord and arc is taken off: for a chord of 1 and a radius of 6,
        // about 0.014.
        const double radius = wing.bow.radius - house.wallTypes[wing.bow.type] / 2,
                     half = std::asin(vecDist(outline[0], outline[1]) / 2 / radius);
        area -= radius * radius * (half - std::sin(2 * half) / 2);
    }
    expectWall(house, wing, nameOf(wingName, kGarden), outline, vecDist(garden.ends[0], garden.ends[1]), area,
               expected);
}

// Its sides are parallel, and its middle is as far behind the chord of the inner face as in a straight wall.
void expectWindow(const House& house, const House::Wing& wing, const std::string& wingName, Findings* expected) {
    const House::Bow& bow = wing.bow;
    const std::string wall = nameOf(wingName, kBow);
    const XYZ way = bow.getWay(bow.window), side = vecCross(XYZ(kUp), way);
    const double half = house.insertWidths[House::Window][0] / 2, bottom = house.getElevation(wing) + kWindowSill;
    std::vector<XYZ> outline;
    // area reaches from the centre out to the face, within half on both sides of the window's
    // middle. The outer area minus the inner one is the plan of the hole, and the sign of face
    // takes that from the volume of the wall. With half 3 and radius 5, depth is 4.
    for (const int face : {-1, 1}) {
        const double radius = bow.radius + face * house.wallTypes[bow.type] / 2,
                     depth = std::sqrt(radius * radius - half * half),
                     area = half * depth + radius * radius * std::asin(half / radius);
        for (const double at : {-half, half})
            outline.push_back(bow.centre + depth * way + at * side);
        expected->figures[wall + ", volume"] -= face * area * kWindowHeight;
    }
    const Corners hole = makePrism(outline, bottom, bottom + kWindowHeight);
    // The hole adds its corners to the solid of the wall, which expectBow must have put there
    // before. The window therefore needs the curved wall as an earlier piece.
    Corners& corners = expected->solids[wall].back();
    corners.insert(corners.end(), hole.begin(), hole.end());
    // sagitta is how far the inner face bulges beyond its chord over the width of the window, such
    // as 1 for an inner radius of 5 and a half width of 3.
    const double inner = bow.radius - house.wallTypes[bow.type] / 2,
                 sagitta = inner - std::sqrt(inner * inner - half * half);
    const Trf place(side, -way, XYZ(kUp),
                    bow.centre + (bow.radius - sagitta) * way + XYZ(0, 0, house.getElevation(wing)));
    for (const Corners& solid : makeInsertSolids(House::Window, 2 * half, kWindowHeight, kWindowSill))
        expected->solids[nameOf(wingName, kWindow)].push_back(moved(solid, place));
    ++expected->figures["number of components"];
}

bool isGardenSound(const House::Wing& wing) {
    constexpr double kLeastLength = 4, kLeastDistance = 4, kLeastSlope = 0.75;
    const House::Wall& garden = wing.bow.garden;
    // The distance is tested at five points of the garden wall, against those straight walls that
    // are still there. The slope keeps it within about 41 degrees of the radius at the corner, so
    // that it leads out of the circle.
    for (const double share : {0.0, 0.25, 0.5, 0.75, 1.0})
        for (int i = 0; i < static_cast<int>(wing.walls.size()); ++i)
            if (const House::Wall& wall = wing.walls[i];
                wing.hasWall(i) &&
                findDistance(garden.ends[0] + share * (garden.ends[1] - garden.ends[0]), wall) < kLeastDistance)
                return false;
    return vecDist(garden.ends[0], garden.ends[1]) > kLeastLength &&
           (!wing.has(kBow) || vecDot(garden.getDirection(), wing.bow.getWay(wing.bow.ends[1])) > kLeastSlope);
}

}  // namespace

bool isBowSound(const House& house, const House::Wing& wing) {
    constexpr double kLeastDistance = 4;
    const House::Bow& bow = wing.bow;
    // The garden wall can't come before the curved one has been drawn, but it may stay when that
    // is deleted.
    if (wing.has(kGarden) && (wing.later.contains(kBow) || !isGardenSound(wing)))
        return false;
    // A window can't be without its wall, so deleting the curved wall is refused while the window
    // is there.
    if (!wing.has(kBow))
        return !wing.has(kWindow);
    const bool isClear = std::ranges::all_of(
        wing.walls, [&](const House::Wall& wall) { return findDistance(bow.centre, wall) > kLeastDistance; });
    // free is the angle from the window to the nearer end of the wall, limited to 1.5 because the
    // sine falls again beyond a quarter turn. The sideways distance to that end must exceed half
    // the window and a margin. With a radius of 6 and an angle of 0.5 it is about 2.88, so without
    // a corner half the width must be below about 1.38.
    const double half = house.insertWidths[House::Window][0] / 2 + 0.5,
                 free = std::min({bow.window - bow.ends[0], bow.ends[1] - bow.window, 1.5});
    return isClear && bow.radius * std::sin(free) > half + (isCorner(wing) ? 2 : 1);
}

void addBow(BuildingStory* story, Dice* dice) {
    House::Wing& wing = story->start.wings[kFirstWing];
    // Needs the walls to be rolled already. away points to the right of wall 0 and is angle 0 of
    // the arc, which at first reaches equally far to both sides.
    const House::Wall& beside = wing.walls[0];
    const XYZ away = vecCross(beside.getDirection(), XYZ(kUp));
    House::Bow& bow = wing.bow;
    bow.centre = 0.5 * (beside.ends[0] + beside.ends[1]) + 8 * away;
    bow.way = away;
    bow.side = vecCross(XYZ(kUp), away);
    bow.radius = 6 + dice->roll(4);
    bow.ends[1] = 0.5 + 0.1 * dice->roll(10);
    bow.ends[0] = -bow.ends[1];
    bow.type = dice->roll(3);
    bow.garden.ends[0] = bow.getEnd(1);
    bow.garden.ends[1] = bow.getEnd(1) + (6 + dice->roll(6)) * bow.getWay(bow.ends[1] - 0.15 * (dice->roll(9) - 4));
    bow.garden.type = dice->roll(3);
    // Three of four houses have no curved wall. Nothing is entered in story->elements for them, so
    // addBowChange returns without a change.
    if (dice->roll(4)) {
        wing.missing.insert({kBow, kWindow, kGarden});
        return;
    }
    addElement(
        story, kBow, {}, dice->roll(5) == 0,
        [](Site& site, const House& house, const std::string& wingName) {
            const House::Wing& now = house.wings.at(wingName);
            return makeNewWall(WallClass::Basic, site.doc.get(), makeArc(house, now),
                               site.ids["type " + std::to_string(now.bow.type)],
                               site.ids["level " + std::to_string(now.level)], now.height);
        },
        expectBow);
    // If the curved wall is drawn later, it is already marked as missing here, and the window has
    // to wait as well.
    addElement(
        story, kWindow, {kBow}, !wing.has(kBow) || dice->roll(3) == 0,
        [](Site& site, const House& house, const std::string& wingName) -> Element* {
            const House::Wing& now = house.wings.at(wingName);
            Drawing drawing(site.doc.get());
            const Element* wall = site.get(nameOf(wingName, kBow));
            return wall ? drawing.place(drawing.findType("Window", nameOfInsertType(0).c_str()),
                                        now.bow.centre + now.bow.radius * now.bow.getWay(now.bow.window) +
                                            XYZ(0, 0, house.getElevation(now)),
                                        wall)
                        : nullptr;
        },
        expectWindow);
    wing.missing.insert(kGarden);  // until it is drawn
    if (dice->flip())
        return;
    const bool isLater = !wing.has(kBow) || dice->roll(3) == 0;
    addElement(
        story, kGarden, {kBow}, isLater,
        [](Site& site, const House& house, const std::string& wingName) {
            const House::Wing& now = house.wings.at(wingName);
            const House::Wall& garden = now.bow.garden;
            const XYZ up(0, 0, house.getElevation(now));
            VWall* made = makeNewWall(WallClass::Basic, site.doc.get(), GLine(garden.ends[0] + up, garden.ends[1] + up),
                                      site.ids["type " + std::to_string(garden.type)],
                                      site.ids["level " + std::to_string(now.level)], now.height);
            autoJoin(site.doc.get(), false, {made->getId()});
            return made;
        },
        expectGarden);
    // The garden wall was marked as missing above, so drawing it has to remove that mark. One that
    // is drawn later keeps it until it is added.
    if (!isLater)
        story->pieces.back().enter = [](House* house) { house->wings[kFirstWing].missing.erase(kGarden); };
}

static void addGardenChange(BuildingStory* story, Dice* dice, const std::string& wing) {
    const int type = dice->roll(3);
    const XYZ way(0.5 * dice->roll(9) - 2, 0.5 * dice->roll(9) - 2, 0);
    const double length = 0.5 * dice->roll(9) - 2;
    switch (dice->roll(3)) {
        case 0:
            return addElementChange(
                story, wing, kGarden, AString::format("gets type %d", type).c_str(),
                [=](const House&, House::Wing* changed) {
                    changed->bow.garden.type = type;
                    return true;
                },
                [=](Site& site, Element& garden, const House::Wing&) {
                    return Drawing::changeType(&garden, site.ids["type " + std::to_string(type)]);
                });
        case 1:
            return addElementChange(
                story, wing, kGarden, AString::format("gets longer by %g", length).c_str(),
                [=](const House&, House::Wing* changed) {
                    House::Wall& garden = changed->bow.garden;
                    garden.ends[1] += length * garden.getDirection();
                    return true;
                },
                [=](Site&, Element& garden, const House::Wing& before) {
                    const XYZ end = static_cast<VWall&>(garden).getCurve()->getEnd(1);
                    return garden.getCurveDriverForWrite()->setLineEnd(&garden, 1,
                                                                       end + length * before.bow.garden.getDirection());
                });
        default:
            addElementChange(
                story, wing, kGarden, AString::format("moved by (%g %g)", way.x, way.y).c_str(),
                [=](const House&, House::Wing* changed) {
                    // way is given relative to wall 0, and map turns it into the direction of each
                    // wing, so that turned or mirrored twins change alike.
                    for (XYZ& end : changed->bow.garden.ends)
                        end += changed->walls[0].map(way);
                    return settleCorner(changed);
                },
                [=](Site& site, const Element& garden, const House::Wing& before) {
                    return transformElements(site.doc.get(), {garden.getId()},
                                             Trf::translation(before.walls[0].map(way)));
                });
    }
}

void addBowChange(BuildingStory* story, Dice* dice, const std::string& wing) {
    if (!story->elements.contains(kBow))
        return;
    if (story->elements.contains(kGarden) && dice->flip())
        return addGardenChange(story, dice, wing);
    const int type = dice->roll(3);
    const double radius = 5 + 0.5 * dice->roll(9), halfAngle = 0.5 + 0.1 * dice->roll(10);
    const XYZ way(0.5 * dice->roll(13) - 3, 0.5 * dice->roll(13) - 3, 0);
    switch (dice->roll(3)) {
        case 0:
            return addElementChange(
                story, wing, kBow, AString::format("gets type %d", type).c_str(),
                [=](const House&, House::Wing* changed) {
                    changed->bow.type = type;
                    return true;
                },
                [=](Site& site, Element& bow, const House::Wing&) {
                    return Drawing::changeType(&bow, site.ids["type " + std::to_string(type)]);
                });
        case 1:
            return addElementChange(
                story, wing, kBow, AString::format("gets radius %g and angle %g", radius, 2 * halfAngle).c_str(),
                [=](const House&, House::Wing* changed) {
                    House::Bow& bow = changed->bow;
                    // If the radius changes, the window keeps its share of the angle: with ends at
                    // -0.5 and 0.5, a window at 0.2 goes to 0.4 when halfAngle is 1. Otherwise its
                    // angle stays.
                    const double middle = (bow.ends[0] + bow.ends[1]) / 2, length = bow.ends[1] - bow.ends[0];
                    if (bow.radius != radius)  // the window keeps its relative position
                        bow.window = middle + (bow.window - middle) * 2 * halfAngle / length;
                    bow.radius = radius;
                    bow.ends[0] = middle - halfAngle;
                    bow.ends[1] = middle + halfAngle;
                    return settleCorner(changed);
                },
                [=](Site& site, Element& bow, const House::Wing&) {
                    EarlierCalls::settle(site.doc.get());  // its corner may have moved
                    Owner<GCurve> curve = static_cast<VWall&>(bow).getCurve()->copy();
                    const auto* arc = asKindOf<GArc>(curve.get());
                    // The middle is taken from the drawn arc, whose angles have the opposite sign
                    // in a mirrored wing. As the new range is symmetric about it, the same formula
                    // fits both cases.
                    const double middle = 0.5 * (arc->getEndParam(0) + arc->getEndParam(1));
                    return bow.getCurveDriverForWrite()->setCurve(
                        &bow,
                        Owner<GCurve>(new GArc(arc->getCenter(), arc->getX(), arc->getY(), radius, middle - halfAngle,
                                               middle + halfAngle)),
                        true, true);
                });
        default:
            addElementChange(
                story, wing, kBow, AString::format("moved by (%g %g)", way.x, way.y).c_str(),
                [=](const House&, House::Wing* changed) {
                    // Just the centre moves. The ends are angles and come along, until
                    // settleCorner trims the wall to a garden wall that stays in place.
                    changed->bow.centre += changed->walls[0].map(way);
                    return settleCorner(changed);
                },
                [=](Site& site, const Element& bow, const House::Wing& before) {
                    return transformElements(site.doc.get(), {bow.getId()}, Trf::translation(before.walls[0].map(way)));
                });
    }
}
