// Walls with corners and T-joins, and the doors, windows and holes in them.
#include "Buildings.h"
#include "HouseFamilies.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/Instance.h"
#include "Pictal/GLine.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CompoundStructure.h"
#include "Wallix/VWall.h"
#include "Wallix/WallOpening.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

// ---- Plans ---------------------------------------------------------------------------------------------------------

// A partition connects two of the outer walls, and a second one connects it to an outer wall between these. Both are
// given by any two points of their lines.
struct Layout {
    std::vector<XYZ> corners;
    int from, to, side;
    XYZ partition[2], second[2];
};
const std::vector<Layout> kLayouts = {
    {{{0, 0, 0}, {30, 0, 0}, {30, 20, 0}, {0, 20, 0}}, 0, 2, 1, {{13, 0, 0}, {13, 20, 0}}, {{13, 9, 0}, {30, 9, 0}}},
    {{{0, 0, 0}, {32, 0, 0}, {26, 20, 0}, {3, 22, 0}}, 0, 2, 1, {{12, 0, 0}, {15, 20, 0}}, {{13, 9, 0}, {30, 11, 0}}},
    {{{0, 0, 0}, {30, 0, 0}, {30, 14, 0}, {22, 22, 0}, {0, 22, 0}},
     0,
     3,
     1,
     {{12, 0, 0}, {12, 22, 0}},
     {{12, 7, 0}, {30, 7, 0}}},
    {{{0, 0, 0}, {32, 0, 0}, {32, 12, 0}, {20, 12, 0}, {20, 26, 0}, {0, 26, 0}},
     0,
     4,
     3,
     {{9, 0, 0}, {9, 26, 0}},
     {{9, 19, 0}, {20, 19, 0}}},
};

void addJoined(House::Wing* wing, const XYZ (&line)[2], int from, int to) {
    House::Wall& wall = wing->walls.emplace_back();
    std::copy(line, line + 2, wall.ends);
    wall.joins[0].wall = from;
    wall.joins[1].wall = to;
    wall.type = 1;
}

void drawWalls(Site& site, const House& house, const House::Wing& wing, int first, int last) {
    Arr<ElementId> drawn;
    const XYZ up(0, 0, house.getElevation(wing));
    for (int i = first; i <= last; ++i) {
        const House::Wall& wall = wing.walls[i];
        VWall* made = makeNewWall(WallClass::Basic, site.doc.get(), GLine(wall.ends[0] + up, wall.ends[1] + up),
                                  site.ids["type " + std::to_string(wall.type)], site.ids["level 0"], wing.height);
        site.note(nameOf(kFirstWing, nameOfWall(i)), made);
        drawn.push_back(made->getId());
    }
    autoJoin(site.doc.get(), false, drawn);
}

void expectWall(const House& house, const House::Wing& wing, const std::string& wingName, int index,
                Findings* expected) {
    const std::vector<XYZ> outline = house.findOutline(wing, index);
    const std::string name = nameOf(wingName, nameOfWall(index));
    const double bottom = house.getElevation(wing);
    expected->solids[name] = {makePrism(outline, bottom, bottom + wing.height)};
    expected->figures[name + ", volume"] = findArea(outline) * wing.height;
    expected->figures[name + ", length"] = vecDist(wing.walls[index].ends[0], wing.walls[index].ends[1]);
    ++expected->figures["number of walls"];
}

std::string findPieceOfWall(const House::Wing& wing, int index) {
    const House::Join& start = wing.walls[index].joins[0];
    return start.end != House::Join::kSide                      ? "outer walls"
           : findPieceOfWall(wing, start.wall) == "outer walls" ? "partition"
                                                                : "second partition";
}

void addWallPiece(HouseStory* story, const std::string& name, const std::set<std::string>& needs, int first, int last) {
    addPiece(
        story, name, needs,
        [=, house = story->start](Site& site) { drawWalls(site, house, house.wings.at(kFirstWing), first, last); },
        [=](const House& house, const House::Wing& wing, const std::string& wingName, Findings* expected) {
            for (int i = first; i <= last; ++i)
                expectWall(house, wing, wingName, i, expected);
        });
}

// ---- Openings ------------------------------------------------------------------------------------------------------

Element* drawOpening(Site& site, const House::Opening& opening, const House::Wall& wall, Element* host) {
    Drawing drawing(site.doc.get());
    if (opening.kind != House::Hole)
        return drawing.place(drawing.findType(opening.kind == House::Door ? "Door" : "Window",
                                              opening.kind == House::Door ? "Door" : "Window"),
                             opening.at, host);
    const XYZ half = opening.width / 2 * wall.getDirection(), low(0, 0, opening.sill),
              high(0, 0, opening.sill + opening.height);
    return createWallOpening(static_cast<VWall*>(host), opening.at - half + low, opening.at + half + high);
}

void expectOpening(const House& house, const House::Wing& wing, const std::string& wingName, const std::string& name,
                   Findings* expected) {
    const auto found = wing.openings.find(name);
    if (found == wing.openings.end())
        return;
    const House::Opening& opening = found->second;
    const House::Wall& wall = wing.walls[opening.wall];
    const std::string wallName = nameOf(wingName, nameOfWall(opening.wall));
    const double thickness = house.getThickness(wing, opening.wall), bottom = house.getElevation(wing) + opening.sill;
    const XYZ along = opening.width * wall.getDirection(), across = thickness * wall.getOutside();
    for (const XYZ& corner :
         makeBlock(opening.at - along / 2 - across / 2 + XYZ(0, 0, bottom), along, across, {0, 0, opening.height}))
        expected->solids[wallName].back().push_back(corner);
    expected->figures[wallName + ", volume"] -= thickness * opening.width * opening.height;
    if (opening.kind == House::Hole)
        return;
    const Trf place(wall.getDirection(), wall.getOutside(), {0, 0, 1},
                    opening.at + XYZ(0, 0, house.getElevation(wing)));
    for (const Corners& solid : makeInsertSolids(opening.kind, opening.width, opening.height, opening.sill))
        expected->solids[nameOf(wingName, name)].push_back(moved(solid, place));
    ++expected->figures["number of components"];
}

// ---- Changes -------------------------------------------------------------------------------------------------------

VWall* getWall(Site& site, const std::string& wing, int wall) {
    return site.get<VWall>(nameOf(wing, nameOfWall(wall)));
}

// Neighbours get longer or shorter. Openings move with their wall.
void addWallMove(HouseStory* story, const std::string& wing, int wall, const XYZ& way) {
    addChange(
        story, wing, AString::format("wall %d moved by %g along and %g outwards", wall, way.x, way.y).c_str(),
        [=](const House&, House::Wing* moved) {
            const XYZ shift = moved->walls[wall].map(way);
            for (XYZ& end : moved->walls[wall].ends)
                end += shift;
            for (auto& [name, opening] : moved->openings)
                if (opening.wall == wall)
                    opening.at += shift;
            moved->settleWalls();
            return true;
        },
        [=](Site& site, const House&, const House::Wing& before) {
            const VWall* moved = getWall(site, wing, wall);
            return moved ? transformElements(site.doc.get(), {moved->getId()},
                                             Trf::translation(before.walls[wall].map(way)))
                         : Err_NotFound;
        });
}

// Moves one end. Openings keep their distance from the other one.
void dragEnd(House::Wing* wing, const House::Join& dragged, const XYZ& way) {
    House::Wall& wall = wing->walls[dragged.wall];
    const XYZ held = wall.ends[1 - dragged.end];
    wall.ends[dragged.end] += way;
    for (auto& [name, opening] : wing->openings)
        if (opening.wall == dragged.wall)
            opening.at = held + vecDist(opening.at, held) * (wall.ends[dragged.end] - held).unit();
}

void addCornerMove(HouseStory* story, const std::string& wing, int wall, const XYZ& way) {
    addChange(
        story, wing,
        AString::format("corner at the end of wall %d moved by %g along and %g outwards", wall, way.x, way.y).c_str(),
        [=](const House&, House::Wing* moved) {
            const XYZ shift = moved->walls[wall].map(way);
            const House::Join next = moved->walls[wall].joins[1];
            dragEnd(moved, {wall, 1}, shift);
            dragEnd(moved, next, shift);
            moved->settleWalls();
            return true;
        },
        [=](Site& site, const House& house, const House::Wing& before) {
            const House::Wall& first = before.walls[wall];
            const XYZ corner = first.ends[1] + first.map(way) + XYZ(0, 0, house.getElevation(before));
            VWall *one = getWall(site, wing, wall), *other = getWall(site, wing, first.joins[1].wall);
            if (!one || !other)
                return Err_NotFound;
            EarlierCalls::settle(site.doc.get());  // walls get new ends without waiting for earlier calls
            const Err err = one->getCurveDriverForWrite()->setLineEnd(one, 1, corner);
            return err ? err : other->getCurveDriverForWrite()->setLineEnd(other, first.joins[1].end, corner);
        });
}

void addTypeChange(HouseStory* story, const std::string& wing, int wall, int type) {
    addChange(
        story, wing, AString::format("wall %d gets type %d", wall, type).c_str(),
        [=](const House&, House::Wing* changed) {
            changed->walls[wall].type = type;
            return true;
        },
        [=](Site& site, const House&, const House::Wing&) {
            VWall* changed = getWall(site, wing, wall);
            return changed ? changed->changeTypeIdInternal(site.ids["type " + std::to_string(type)], nullptr, false)
                           : Err_NotFound;
        });
}

void addThickening(HouseStory* story, int type, double thickness) {
    addChange(
        story, AString::format("type %d is %g thick", type, thickness).c_str(),
        [=](House* house) {
            house->wallTypes[type] = thickness;
            return true;
        },
        [=](Site& site, const House&) {
            auto* changed = site.get<BasicWallType>("type " + std::to_string(type));
            CompoundStructure layers = changed->getCompoundStructure();
            layers.getLayersForWrite()[0].m_width = thickness;
            return changed->setCompoundStructure(layers);
        });
}

void addWallHeight(HouseStory* story, const std::string& wing, double height) {
    addChange(
        story, wing, AString::format("walls are %g high", height).c_str(),
        [=](const House&, House::Wing* changed) {
            changed->height = height;
            return true;
        },
        [=](Site& site, const House&, const House::Wing& before) {
            Err err = Err_Success;
            for (int i = 0; i < static_cast<int>(before.walls.size()) && !err; ++i)
                if (VWall* wall = getWall(site, wing, i))
                    err = wall->setHeight(height);
            return err;
        });
}

// ---- What is possible ----------------------------------------------------------------------------------------------

struct Span {
    double from, to;
};
bool areApart(const Span& a, const Span& b) { return a.to < b.from || b.to < a.from; }

// Where another wall ends on the side of this one.
std::vector<Span> findJoinsOnSide(const House& house, const House::Wing& wing, int index) {
    std::vector<Span> taken;
    const House::Wall& wall = wing.walls[index];
    for (size_t i = 0; i < wing.walls.size(); ++i)
        for (const int end : {0, 1})
            if (const House::Join& join = wing.walls[i].joins[end];
                join.wall == index && join.end == House::Join::kSide) {
                const double at = vecDot(wing.walls[i].ends[end] - wall.ends[0], wall.getDirection()),
                             slant = std::fabs(vecCross(wing.walls[i].getDirection(), wall.getDirection()).z),
                             half = (house.getThickness(wing, static_cast<int>(i)) + house.getThickness(wing, index)) /
                                    slant;
                taken.push_back({at - half, at + half});
            }
    return taken;
}

bool isWallSound(const House& house, const House::Wing& wing, int index) {
    constexpr double kLeastAngle = 0.35, kLeastLength = 3;
    const House::Wall& wall = wing.walls[index];
    const XYZ along = wall.getDirection();
    for (const House::Join& join : wall.joins)
        if (join.wall >= 0 && std::fabs(vecCross(along, wing.walls[join.wall].getDirection()).z) < kLeastAngle)
            return false;
    const std::vector<XYZ> outline = house.findOutline(wing, index);
    Span free{0, 1e9};  // between its joints, on both sides
    for (const int side : {0, 1}) {
        free.from = std::max(free.from, vecDot(outline[side] - wall.ends[0], along));
        free.to = std::min(free.to, vecDot(outline[2 + side] - wall.ends[0], along));
    }
    if (free.to - free.from < kLeastLength)
        return false;
    std::vector<Span> taken = findJoinsOnSide(house, wing, index);
    for (const auto& [name, opening] : wing.openings)
        if (opening.wall == index) {
            const double at = vecDot(opening.at - wall.ends[0], along), half = opening.width / 2 + 0.2;
            taken.push_back({at - half, at + half});
            if (opening.sill + opening.height > wing.height - 0.2)
                return false;
        }
    for (size_t i = 0; i < taken.size(); ++i)
        if (taken[i].from < free.from || taken[i].to > free.to ||
            std::any_of(taken.begin(), taken.begin() + i,
                        [&](const Span& other) { return !areApart(other, taken[i]); }))
            return false;
    return true;
}

}  // namespace

bool areWallsSound(const House& house, const House::Wing& wing) {
    for (int i = 0; i < static_cast<int>(wing.walls.size()); ++i)
        if (!isWallSound(house, wing, i))
            return false;
    return true;
}

void addWalls(HouseStory* story, Dice* dice) {
    const Layout& layout = dice->pick(kLayouts);
    House::Wing& wing = story->start.wings[kFirstWing];
    const int count = static_cast<int>(layout.corners.size());
    for (int i = 0; i < count; ++i) {
        House::Wall& wall = wing.walls.emplace_back();
        wall.ends[0] = layout.corners[i];
        wall.ends[1] = layout.corners[(i + 1) % count];
        wall.joins[0] = {(i + count - 1) % count, 1};
        wall.joins[1] = {(i + 1) % count, 0};
    }
    const int numPartitions = dice->roll(3);
    if (numPartitions > 0)
        addJoined(&wing, layout.partition, layout.from, layout.to);
    if (numPartitions > 1)
        addJoined(&wing, layout.second, count, layout.side);
    wing.settleWalls();
    // Every other building is at an odd angle.
    Trf turn;
    turn.setToRotationAtPoint({5, 5, 0}, {0, 0, 1}, dice->flip() ? 0 : 0.1 * (1 + dice->roll(60)));
    wing.transform(turn);

    const auto around = [&](int from, int to) {
        House::Room walls;
        for (int i = from; i != to; i = (i + 1) % count)
            walls.push_back(i);
        walls.push_back(to);
        return walls;
    };
    addWallPiece(story, "outer walls", {}, 0, count - 1);
    if (numPartitions == 0) {
        wing.rooms["hall"] = around(0, count - 1);
        return;
    }
    addWallPiece(story, "partition", {"outer walls"}, count, count);
    wing.rooms["back room"] = around(layout.to, layout.from);
    wing.rooms["back room"].push_back(count);
    wing.rooms["front room"] = around(layout.from, numPartitions == 1 ? layout.to : layout.side);
    if (numPartitions > 1) {
        addWallPiece(story, "second partition", {"partition"}, count + 1, count + 1);
        wing.rooms["side room"] = around(layout.side, layout.to);
        wing.rooms["side room"].insert(wing.rooms["side room"].end(), {count, count + 1});
        wing.rooms["front room"].push_back(count + 1);
    }
    wing.rooms["front room"].push_back(count);
}

void addOpenings(HouseStory* story, Dice* dice) {
    House::Wing& wing = story->start.wings[kFirstWing];
    constexpr const char* kNames[] = {"door", "window", "hole"};
    for (int i = 0; i < 4; ++i) {
        House::Opening opening;
        opening.kind = static_cast<House::Insert>(dice->roll(3));
        opening.wall = dice->roll(static_cast<int>(wing.walls.size()));
        const House::Wall& wall = wing.walls[opening.wall];
        opening.at = wall.ends[0] + 0.1 * (1 + dice->roll(9)) * (wall.ends[1] - wall.ends[0]);
        opening.width = opening.kind == House::Hole ? 1 + dice->roll(4) : 3;
        opening.height = opening.kind == House::Door ? kDoorHeight : kWindowHeight;
        opening.sill = opening.kind == House::Door ? 0 : kWindowSill;
        const std::string name = kNames[opening.kind] + (" " + std::to_string(i));
        wing.openings[name] = opening;
        if (!areWallsSound(story->start, wing)) {
            wing.openings.erase(name);
            continue;
        }
        addPiece(
            story, name, {findPieceOfWall(wing, opening.wall)},
            [=](Site& site) {
                site.note(nameOf(kFirstWing, name),
                          drawOpening(site, opening, wall, getWall(site, kFirstWing, opening.wall)));
            },
            [=](const House& house, const House::Wing& changed, const std::string& wingName, Findings* expected) {
                expectOpening(house, changed, wingName, name, expected);
            });
    }
}

void addWallChange(HouseStory* story, Dice* dice, const std::string& wing) {
    const House::Wing& drawn = story->start.wings[kFirstWing];
    const int wall = dice->roll(static_cast<int>(drawn.walls.size())), type = dice->roll(3);
    const auto getWay = [&] { return 0.5 * dice->roll(13) - 3; };
    const XYZ way(dice->roll(3) ? 0 : getWay(), getWay(), 0);
    switch (dice->roll(6)) {
        case 0:
            return addThickening(story, type, 0.25 * (1 + dice->roll(7)));
        case 1:
            return addTypeChange(story, wing, wall, type);
        case 2:
            return addWallHeight(story, wing, 7.5 + 0.5 * dice->roll(6));
        case 3:
            if (drawn.walls[wall].joins[1].end != House::Join::kSide)
                return addCornerMove(story, wing, wall, way);
            [[fallthrough]];
        default:
            addWallMove(story, wing, wall, way);
    }
}

// ---- Changes of openings -------------------------------------------------------------------------------------------

void addOpeningChange(HouseStory* story, Dice* dice, const std::string& wing) {
    const auto& openings = story->start.wings[kFirstWing].openings;
    if (openings.empty())
        return;
    const std::string name = std::next(openings.begin(), dice->roll(static_cast<int>(openings.size())))->first;
    const XYZ way(0.5 * dice->roll(13) - 3, 0, name.starts_with("door") ? 0 : 0.25 * dice->roll(9) - 1);
    const auto getWay = [=](const House::Wing& changed) {
        return changed.walls[changed.openings.at(name).wall].map(way);
    };
    addChange(
        story, wing, AString::format("%s moved by %g and raised by %g", name.c_str(), way.x, way.z).c_str(),
        [=](const House&, House::Wing* changed) {
            const auto found = changed->openings.find(name);
            if (found == changed->openings.end())
                return false;
            const XYZ shift = getWay(*changed);
            found->second.at += XYZ(shift.x, shift.y, 0);
            found->second.sill += way.z;
            return found->second.sill > (name.starts_with("door") ? -1 : 0.2);
        },
        [=](Site& site, const House&, const House::Wing& before) {
            const Element* opening = site.get(nameOf(wing, name));
            return opening ? transformElements(site.doc.get(), {opening->getId()}, Trf::translation(getWay(before)))
                           : Err_NotFound;
        });
}
