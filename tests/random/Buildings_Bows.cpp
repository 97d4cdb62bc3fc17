// A curved wall beside the house, with a window in its middle.
#include "Buildings.h"
#include "HouseFamilies.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/Instance.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr const char *kBow = "curved wall", *kWindow = "window in the curved wall";
constexpr double kUp[] = {0, 0, 1};

// Perpendicular to the way from its centre to its middle.
XYZ getSide(const House::Bow& bow) { return vecCross(XYZ(kUp), bow.way); }

GArc makeArc(const House& house, const House::Wing& wing) {
    const House::Bow& bow = wing.bow;
    return GArc(bow.centre + XYZ(0, 0, house.getElevation(wing)), bow.way, getSide(bow), bow.radius, -bow.halfAngle,
                bow.halfAngle);
}

void expectBow(const House& house, const House::Wing& wing, const std::string& wingName, Findings* expected) {
    const House::Bow& bow = wing.bow;
    const std::string name = nameOf(wingName, kBow);
    const double thickness = house.wallTypes[bow.type], bottom = house.getElevation(wing);
    std::vector<XYZ> outline;
    for (const double side : {-0.5, 0.5})
        for (const double angle : {-bow.halfAngle, bow.halfAngle})
            outline.push_back(bow.centre + (bow.radius + side * thickness) *
                                               (std::cos(angle) * bow.way + std::sin(angle) * getSide(bow)));
    expected->solids[name] = {makePrism(outline, bottom, bottom + wing.height)};
    expected->figures[name + ", length"] = 2 * bow.halfAngle * bow.radius;
    expected->figures[name + ", volume"] = 2 * bow.halfAngle * bow.radius * thickness * wing.height;
    ++expected->figures["number of walls"];
}

// Its sides are parallel, and its middle is as far behind the chord of the inner face as in a straight wall.
void expectWindow(const House& house, const House::Wing& wing, const std::string& wingName, Findings* expected) {
    const House::Bow& bow = wing.bow;
    const std::string wall = nameOf(wingName, kBow);
    const double half = house.insertWidths[House::Window][0] / 2, bottom = house.getElevation(wing) + kWindowSill;
    std::vector<XYZ> outline;
    for (const int side : {-1, 1}) {
        const double radius = bow.radius + side * house.wallTypes[bow.type] / 2,
                     depth = std::sqrt(radius * radius - half * half),
                     area = half * depth + radius * radius * std::asin(half / radius);
        for (const double at : {-half, half})
            outline.push_back(bow.centre + depth * bow.way + at * getSide(bow));
        expected->figures[wall + ", volume"] -= side * area * kWindowHeight;
    }
    const Corners hole = makePrism(outline, bottom, bottom + kWindowHeight);
    Corners& corners = expected->solids[wall].back();
    corners.insert(corners.end(), hole.begin(), hole.end());
    const double inner = bow.radius - house.wallTypes[bow.type] / 2,
                 sagitta = inner - std::sqrt(inner * inner - half * half);
    const Trf place(getSide(bow), -1 * bow.way, XYZ(kUp),
                    bow.centre + (bow.radius - sagitta) * bow.way + XYZ(0, 0, house.getElevation(wing)));
    for (const Corners& solid : makeInsertSolids(House::Window, 2 * half, kWindowHeight, kWindowSill))
        expected->solids[nameOf(wingName, kWindow)].push_back(moved(solid, place));
    ++expected->figures["number of components"];
}

}  // namespace

bool isBowSound(const House& house, const House::Wing& wing) {
    constexpr double kLeastDistance = 4;
    const House::Bow& bow = wing.bow;
    if (!wing.has(kBow))
        return !wing.has(kWindow);
    const bool isClear = std::ranges::all_of(wing.walls, [&](const House::Wall& wall) {
        const double at = std::clamp(vecDot(bow.centre - wall.ends[0], wall.getDirection()), 0.0,
                                     vecDist(wall.ends[0], wall.ends[1]));
        return vecDist(bow.centre, wall.ends[0] + at * wall.getDirection()) > kLeastDistance;
    });
    const double half = house.insertWidths[House::Window][0] / 2 + 0.5;
    return isClear && bow.radius * std::sin(bow.halfAngle) > half + 1;
}

void addBow(HouseStory* story, Dice* dice) {
    House::Wing& wing = story->start.wings[kFirstWing];
    const House::Wall& beside = wing.walls[0];
    const XYZ away = vecCross(beside.getDirection(), XYZ(kUp));
    wing.bow = {0.5 * (beside.ends[0] + beside.ends[1]) + 8 * away, away, 6.0 + dice->roll(4),
                0.5 + 0.1 * dice->roll(10), dice->roll(3)};
    if (dice->roll(4)) {
        wing.missing.insert({kBow, kWindow});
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
    addElement(
        story, kWindow, {kBow}, !wing.has(kBow) || dice->roll(3) == 0,
        [](Site& site, const House& house, const std::string& wingName) -> Element* {
            const House::Wing& now = house.wings.at(wingName);
            Drawing drawing(site.doc.get());
            const Element* wall = site.get(nameOf(wingName, kBow));
            return wall ? drawing.place(
                              drawing.findType("Window", nameOfInsertType(0).c_str()),
                              now.bow.centre + now.bow.radius * now.bow.way + XYZ(0, 0, house.getElevation(now)), wall)
                        : nullptr;
        },
        expectWindow);
}

void addBowChange(HouseStory* story, Dice* dice, const std::string& wing) {
    if (!story->elements.contains(kBow))
        return;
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
                    return bow.changeTypeIdInternal(site.ids["type " + std::to_string(type)], nullptr, false);
                });
        case 1:
            return addElementChange(
                story, wing, kBow, AString::format("gets radius %g and angle %g", radius, 2 * halfAngle).c_str(),
                [=](const House&, House::Wing* changed) {
                    changed->bow.radius = radius;
                    changed->bow.halfAngle = halfAngle;
                    return true;
                },
                [=](Site& site, Element& bow, const House::Wing& before) {
                    Owner<GCurve> curve = static_cast<VWall&>(bow).getCurve()->copy();
                    const auto* arc = asKindOf<GArc>(curve.get());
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
                    changed->bow.centre += changed->walls[0].map(way);
                    return true;
                },
                [=](Site& site, const Element& bow, const House::Wing& before) {
                    return transformElements(site.doc.get(), {bow.getId()}, Trf::translation(before.walls[0].map(way)));
                });
    }
}
