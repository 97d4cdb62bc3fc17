// Floors and flat roofs, which keep their outline when walls move, and rooms, which follow their walls.
#include "Buildings.h"
#include "Formex/CurveTools.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/Opening.h"
#include "Wallix/SketchedHost.h"
#include "Zonara/RoomElem.h"

#include <algorithm>
#include <cmath>

namespace {

// ---- Floors and roofs ----------------------------------------------------------------------------------------------

SketchedHost* drawSlab(Site& site, const House& house, const std::string& wingName, const std::string& name) {
    Drawing drawing(site.doc.get());
    const House::Wing& wing = house.wings.at(wingName);
    const House::Slab& slab = wing.slabs.at(name);
    const bool isRoof = name == "roof";
    const auto* level = site.get<Level>("level " + std::to_string(wing.level));
    // Takes the corners by value, so raising them to the wing's elevation leaves the house's plan
    // as it is. Outline and hole both go through here and so lie at the same height.
    const auto addSketch = [&](std::vector<XYZ> corners) {
        for (XYZ& corner : corners)
            corner.z = house.getElevation(wing);
        return drawing.addSketch(drawing.addSketchPlane(level), corners);
    };
    VarSketch* outline = addSketch(slab.corners);
    const ElementId type = site.ids["slabs"];
    SketchedHost* made = isRoof ? static_cast<SketchedHost*>(Roof::create(site.doc.get(), type, outline))
                                : Floor::create(site.doc.get(), type, outline);
    // The sketch stays at the level; only this offset lifts a roof. expectSlab adds the same
    // slab.height to the elevation.
    if (isRoof)
        made->setHeightAboveLevel(slab.height);
    if (!slab.hole.empty())
        site.note(nameOf(wingName, "stairwell"), Opening::create(site.doc.get(), made->getId(), addSketch(slab.hole)));
    return made;
}

void expectSlab(const House& house, const House::Wing& wing, const std::string& wingName, const std::string& name,
                Findings* expected) {
    const House::Slab& slab = wing.slabs.at(name);
    // A floor hangs below its height and a roof sits on it. With elevation 10 and thickness 1, a
    // floor of height 0 reaches from 9 to 10 and a roof of height 8 from 18 to 19.
    const double bottom = house.getElevation(wing) + slab.height - (slab.isFloor ? house.slabThickness : 0),
                 top = bottom + house.slabThickness;
    Corners corners = makePrism(slab.corners, bottom, top);
    const Corners hole = makePrism(slab.hole, bottom, top);
    corners.insert(corners.end(), hole.begin(), hole.end());
    expected->solids[nameOf(wingName, name)] = {corners};
    expected->figures[nameOf(wingName, name) + ", volume"] =
        (findArea(slab.corners) - findArea(slab.hole)) * house.slabThickness;
    ++expected->figures["number of slabs"];
}

void addSlab(BuildingStory* story, Dice* dice, const std::string& name, const House::Slab& slab) {
    story->start.wings[kFirstWing].slabs[name] = slab;
    addElement(
        story, name, {}, dice->roll(5) == 0,
        [=](Site& site, const House& house, const std::string& wingName) {
            return drawSlab(site, house, wingName, name);
        },
        [=](const House& house, const House::Wing& wing, const std::string& wingName, Findings* expected) {
            expectSlab(house, wing, wingName, name, expected);
        });
}

// The lines beside it get longer or shorter.
void addEdgeMove(BuildingStory* story, const std::string& wing, const std::string& name, int edge, double distance) {
    // Counts corners from the start of the edge and wraps round: 0 and 1 are its ends, 2 is the
    // far end of the next edge.
    const auto getCorner = [=](const House::Wing& changed, int i) {
        const std::vector<XYZ>& corners = changed.slabs.at(name).corners;
        return corners[(edge + i) % corners.size()];
    };
    // The edge slides along the one after it, so a positive distance shortens that one.
    const auto getWay = [=](const House::Wing& changed) {
        return distance * (getCorner(changed, 2) - getCorner(changed, 1)).unit();
    };
    addElementChange(
        story, wing, name, AString::format("gets its edge %d moved by %g", edge, distance).c_str(),
        [=](const House&, House::Wing* changed) {
            std::vector<XYZ>& corners = changed->slabs.at(name).corners;
            // All of these are worked out before a corner changes, since they read the corners
            // that are about to move.
            const XYZ way = getWay(*changed), along = getCorner(*changed, 1) - getCorner(*changed, 0),
                      across = vecCross(along, {0, 0, 1}),
                      before = getCorner(*changed, 0) - corners[(edge + corners.size() - 1) % corners.size()];
            // The start slides along the edge before it, just far enough to keep the moved edge
            // parallel to its old line. Take a 30 by 20 rectangle, edge 0 from (0, 0) to (30, 0)
            // and distance 2: way is (0, 2), before is (0, -20) and the factor is -60 / 600 =
            // -0.1, which takes the start to (0, 2) and the end to (30, 2).
            corners[edge] += vecDot(way, across) / vecDot(before, across) * before;
            corners[(edge + 1) % corners.size()] += way;
            // False when the edge has shrunk to nothing or now points the other way, as it does
            // after sliding past the place where its neighbours meet.
            const bool hasRoom = vecDot(getCorner(*changed, 1) - getCorner(*changed, 0), along) > 0;
            const bool losesDoors =  // with a warning
                distance > 0 && name == "floor" && std::ranges::any_of(changed->openings, [](const auto& opening) {
                    return opening.second.kind == House::Door;
                });
            return hasRoom && !losesDoors;
        },
        [=](Site&, const Element& slab, const House::Wing& before) {
            // Moves only the sketch line, by the way taken from the wing before the change. This
            // relies on the sketch keeping its lines in the order of the corners.
            return Drawing::move(static_cast<const SketchedHost&>(slab).getSketch()->getCurveElem(edge),
                                 getWay(before));
        });
}

// Floors and roofs share one type and one thickness, so the change applies to the house and not to
// a single wing.
void addThickness(BuildingStory* story, double thickness) {
    addChange(
        story, AString::format("floors and roofs are %g thick", thickness).c_str(),
        [=](House* house) {
            house->slabThickness = thickness;
            return true;
        },
        [=](Site& site, const House&) { return setThickness(site, "slabs", thickness); });
}

// ---- Rooms ---------------------------------------------------------------------------------------------------------

Element* drawRoom(Site& site, const House& house, const std::string& wingName, const std::string& name) {
    const House::Wing& wing = house.wings.at(wingName);
    std::vector<XYZ> corners = house.findOutline(wing, wing.rooms.at(name));
    for (XYZ& corner : corners)
        corner.z = house.getElevation(wing);
    return RoomElem::create(site.doc.get(), makePolygon(Arr<XYZ>(corners.begin(), corners.end())), wing.height);
}

void expectRoom(const House& house, const House::Wing& wing, const std::string& wingName, const std::string& name,
                Findings* expected) {
    const std::vector<XYZ> outline = house.findOutline(wing, wing.rooms.at(name));
    // A room is expected as its outline at floor level, without corners at the top.
    Corners& corners = expected->solids[nameOf(wingName, name)].emplace_back();
    for (const XYZ& corner : outline)
        corners.push_back(corner + XYZ(0, 0, house.getElevation(wing)));
    expected->figures[nameOf(wingName, name) + ", area"] = findArea(outline);
    ++expected->figures["number of rooms"];
}

}  // namespace

void addSlabs(BuildingStory* story, Dice* dice) {
    const House::Wing& wing = story->start.wings[kFirstWing];
    std::vector<XYZ> corners;
    // A partition starts on the side of another wall and is skipped. That leaves one corner for
    // each outer wall, in order, so addWalls has to run first.
    for (const House::Wall& wall : wing.walls)
        if (wall.joins[0].end != House::Join::kSide)
            corners.push_back(wall.ends[0]);
    if (dice->flip()) {
        House::Slab floor{.corners = corners, .isFloor = true};
        if (dice->flip()) {
            // The hole spans 20 to 40 percent of both edges that meet at corner 0. In a 30 by 20
            // rectangle x is (6, 0) and y is (0, 4), so it goes from (6, 4) to (12, 8).
            const XYZ x = 0.2 * (corners[1] - corners[0]), y = 0.2 * (corners.back() - corners[0]),
                      low = corners[0] + x + y;
            floor.hole = {low, low + x, low + x + y, low + y};
        }
        addSlab(story, dice, "floor", floor);
    }
    if (dice->flip())
        addSlab(story, dice, "roof", {.corners = corners, .height = wing.height});
}

void addRooms(BuildingStory* story, Dice* dice) {
    House::Wing& start = story->start.wings[kFirstWing];
    for (const auto& [name, walls] : start.rooms) {
        if (dice->roll(4) == 0) {
            start.missing.insert(name);
            continue;
        }
        std::set<std::string> needs;  // also the partitions that would divide it
        // The outer walls share one piece name, which the set keeps once: four outer walls and one
        // partition leave two names.
        for (int wall = 0; wall < static_cast<int>(start.walls.size()); ++wall)
            needs.insert(findPieceOfWall(wall, start));
        const bool hasWalls = std::ranges::all_of(walls, [&](int wall) { return start.hasWall(wall); });
        addElement(
            story, name, needs, !hasWalls || dice->roll(5) == 0,
            [=](Site& site, const House& house, const std::string& wingName) {
                return drawRoom(site, house, wingName, name);
            },
            [=](const House& now, const House::Wing& wing, const std::string& wingName, Findings* expected) {
                expectRoom(now, wing, wingName, name, expected);
            });
    }
}

void addSlabChange(BuildingStory* story, Dice* dice, const std::string& wing) {
    // Names and corner counts come from the first wing's starting slabs, whichever wing is
    // changed. An edge move shifts corners but adds or removes none, so the counts stay valid.
    const auto& slabs = story->start.wings[kFirstWing].slabs;
    if (slabs.empty())
        return;
    if (dice->roll(3) == 0)
        return addThickness(story, 0.25 * (1 + dice->roll(6)));
    const auto& [name, slab] = *std::next(slabs.begin(), dice->roll(static_cast<int>(slabs.size())));
    // The distance runs from -2 to 2 in steps of 0.5 and can be 0.
    addEdgeMove(story, wing, name, dice->roll(static_cast<int>(slab.corners.size())), 0.5 * dice->roll(9) - 2);
}
