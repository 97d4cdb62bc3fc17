// Walls with corners and T-joins.
#include "Buildings.h"
#include "HouseFamilies.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/Instance.h"
#include "Motion.h"
#include "Pictal/GLine.h"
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
    // Indices of outer walls, where wall i runs from corner i to corner i + 1. In the first plan
    // the partition joins walls 0 and 2, at y = 0 and y = 20, and the second one runs from it to
    // wall 1 at x = 30. Going round from the first index, side comes before to, which addWalls
    // relies on when it lists the rooms.
    int from, to, side;
    XYZ partition[2], second[2];
};
// Each plan goes counterclockwise. The points of a partition need not lie on the walls it meets:
// in the second plan the first partition passes x = 13.35 at y = 9, while the second one is given
// from x = 13. addWalls settles the ends later.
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

// Sets just the wall of each join. The end keeps its default, which has to be kSide, because
// findPieceOfWall, addSlabs and addWallChange recognise a partition by that.
void addJoined(House::Wing* wing, const XYZ (&line)[2], int from, int to) {
    House::Wall& wall = wing->walls.emplace_back();
    std::copy(line, line + 2, wall.ends);
    wall.joins[0].wall = from;
    wall.joins[1].wall = to;
    wall.type = 1;
}

VWall* drawWall(Site& site, const House& house, const House::Wing& wing, int index) {
    const XYZ up(0, 0, house.getElevation(wing));
    const House::Wall& wall = wing.walls[index];
    return makeNewWall(WallClass::Basic, site.doc.get(), GLine(wall.ends[0] + up, wall.ends[1] + up),
                       site.ids["type " + std::to_string(wall.type)], site.ids["level " + std::to_string(wing.level)],
                       wing.height);
}

void drawOuterWalls(Site& site, const House& house, int count) {
    Arr<ElementId> drawn;
    for (int i = 0; i < count; ++i) {
        const VWall* made = drawWall(site, house, house.wings.at(kFirstWing), i);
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
    // addSchedules takes the number of rows it expects from this count.
    ++expected->figures["number of walls"];
}

void addOuterWalls(BuildingStory* story, int count) {
    // The drawing callback gets no house, so it keeps a copy of the start as it is at this moment.
    // addWalls therefore calls this only after the walls are settled and turned.
    addPiece(
        story, "outer walls", {}, [=, house = story->start](Site& site) { drawOuterWalls(site, house, count); },
        [=](const House& house, const House::Wing& wing, const std::string& wingName, Findings* expected) {
            for (int i = 0; i < count; ++i)
                if (wing.hasWall(i))
                    expectWall(house, wing, wingName, i, expected);
        });
}

void addPartition(BuildingStory* story, Dice* dice, int index) {
    const House::Wing& wing = story->start.wings[kFirstWing];
    // Join 0 alone decides what must be drawn first. For the second partition that is the first
    // one, which itself needs the outer walls, so the outer wall at the other end is covered as
    // well.
    const int meets = wing.walls[index].joins[0].wall;
    addElement(
        story, nameOfWall(index), {findPieceOfWall(meets, wing)}, !wing.hasWall(meets) || dice->roll(5) == 0,
        [=](Site& site, const House& house, const std::string& wingName) {
            VWall* made = drawWall(site, house, house.wings.at(wingName), index);
            autoJoin(site.doc.get(), false, {made->getId()});
            return made;
        },
        [=](const House& house, const House::Wing& changed, const std::string& wingName, Findings* expected) {
            expectWall(house, changed, wingName, index, expected);
        });
}

// ---- Changes -------------------------------------------------------------------------------------------------------

// Neighbours get longer or shorter. Openings move with their wall.
void addWallMove(BuildingStory* story, const std::string& wing, int wall, const XYZ& way, const std::set<int>& others) {
    std::string name = AString::format("moved by %g along and %g outwards", way.x, way.y).c_str();
    for (const int other : others)
        name += ", with " + nameOfWall(other);
    addElementChange(
        story, wing, nameOfWall(wall), name,
        [=](const House&, House::Wing* moved) {
            // One shift serves the whole group, so the other walls go the same way in the plan as
            // this one and not along their own directions.
            const XYZ shift = moved->walls[wall].map(way);
            // A set, because the others may include the moved wall itself, which would otherwise
            // be shifted twice.
            std::set<int> all = others;
            all.insert(wall);
            for (const int each : all)
                for (XYZ& end : moved->walls[each].ends)
                    end += shift;
            for (auto& [opening, at] : moved->openings)
                if (all.contains(at.wall))
                    at.at += shift;
            moved->settleWalls();
            return std::ranges::all_of(all, [&](int each) { return moved->hasWall(each); });
        },
        [=](Site& site, const Element& moved, const House::Wing& before) {
            kvo::Set<ElementId> all{moved.getId()};
            for (const int other : others)
                if (const VWall* with = getWall(site, wing, other))
                    all.insert(with->getId());
            return transformElements(site.doc.get(), all, Trf::translation(before.walls[wall].map(way)));
        });
}

// About its middle. Its ends follow the walls that it connects.
void addPartitionTurn(BuildingStory* story, const std::string& wing, int wall, double angle) {
    const auto getTurn = [=](const House::Wing& in) {
        const House::Wall& turned = in.walls[wall];
        // A turn looks reversed in a mirrored wing, hence the sign. Both callbacks take middle and
        // angle from here, each from the wing before the change, so house and document turn about
        // the same point.
        return Motion{Motion::Turned, 0.5 * (turned.ends[0] + turned.ends[1]), in.isMirrored ? -angle : angle};
    };
    addElementChange(
        story, wing, nameOfWall(wall), AString::format("rotated by %g", angle).c_str(),
        [=](const House&, House::Wing* turned) {
            const Trf turn = getTurn(*turned).getTransform();
            House::Wall& partition = turned->walls[wall];
            for (XYZ& end : partition.ends)
                end = turn.mapPoint(end);
            for (auto& [opening, at] : turned->openings)
                if (at.wall == wall)
                    at.at = turn.mapPoint(at.at);
            turned->settleWalls();
            // Read after settling. An outer wall gives false, as its start meets the end of
            // another wall and not a side.
            return partition.joins[0].end == House::Join::kSide;
        },
        [=](Site& site, const Element& turned, const House::Wing& before) {
            return getTurn(before).apply(site.doc.get(), {turned.getId()});
        });
}

// Moves one end. Openings keep their distance from the other one.
void dragEnd(House::Wing* wing, const House::Join& dragged, const XYZ& way) {
    House::Wall& wall = wing->walls[dragged.wall];
    // The end must be 0 or 1, as it serves as an index here; a join with kSide must not be passed
    // in. addWallChange sees to that by choosing only walls that end at a corner.
    const XYZ held = wall.ends[1 - dragged.end];
    wall.ends[dragged.end] += way;
    // Keeps the distance and takes the new direction. With the held end at (0, 0) and the other
    // one dragged from (10, 0) to (6, 8), an opening at (5, 0) lands 5 along (0.6, 0.8), at (3,
    // 4).
    for (auto& [name, opening] : wing->openings)
        if (opening.wall == dragged.wall)
            opening.at = held + vecDist(opening.at, held) * (wall.ends[dragged.end] - held).unit();
}

void addCornerMove(BuildingStory* story, const std::string& wing, int wall, const XYZ& way) {
    addChange(
        story, wing,
        AString::format("corner at the end of wall %d moved by %g along and %g outwards", wall, way.x, way.y).c_str(),
        [=](const House&, House::Wing* moved) {
            // Worked out once, before the first drag, since that drag changes the wall's
            // direction. Both walls must get the same shift to keep a common corner.
            const XYZ shift = moved->walls[wall].map(way);
            const House::Join next = moved->walls[wall].joins[1];
            if (next.wall < 0 || !moved->hasWall(wall))
                return false;
            dragEnd(moved, {wall, 1}, shift);
            dragEnd(moved, next, shift);
            moved->settleWalls();
            return true;
        },
        [=](Site& site, const House& house, const House::Wing& before) {
            const House::Wall& first = before.walls[wall];
            // Plans are flat while the drawn lines lie at the wing's elevation, so that is added
            // to the new corner, as in drawWall.
            const XYZ corner = first.ends[1] + first.map(way) + XYZ(0, 0, house.getElevation(before));
            VWall *one = getWall(site, wing, wall), *other = getWall(site, wing, first.joins[1].wall);
            if (!one || !other)
                return Err_NotFound;
            const Err err = one->getCurveDriverForWrite()->setLineEnd(one, 1, corner);
            return err ? err : other->getCurveDriverForWrite()->setLineEnd(other, first.joins[1].end, corner);
        });
}

void addTypeChange(BuildingStory* story, const std::string& wing, int wall, int type) {
    addElementChange(
        story, wing, nameOfWall(wall), AString::format("gets type %d", type).c_str(),
        [=](const House&, House::Wing* changed) {
            changed->walls[wall].type = type;
            return true;
        },
        [=](Site& site, Element& changed, const House::Wing&) {
            return Drawing::changeType(&changed, site.ids["type " + std::to_string(type)]);
        });
}

void addThickening(BuildingStory* story, int type, double thickness) {
    addChange(
        story, AString::format("type %d is %g thick", type, thickness).c_str(),
        [=](House* house) {
            house->wallTypes[type] = thickness;
            return true;
        },
        [=](Site& site, const House&) { return setThickness(site, "type " + std::to_string(type), thickness); });
}

void addWallHeight(BuildingStory* story, const std::string& wing, double height) {
    addChange(
        story, wing, AString::format("walls are %g high", height).c_str(),
        [=](const House&, House::Wing* changed) {
            changed->height = height;
            return true;
        },
        [=](Site& site, const House&, const House::Wing&) {
            Err err = Err_Success;
            // Finds the walls by name, since a wing's elements are noted under its name and a
            // slash; the slash keeps wings apart whose names begin alike. Rooms and slabs match
            // too, so the loop relies on get returning null for what is not a wall. After the
            // first error no further wall is changed.
            for (const auto& [name, id] : site.ids)
                if (auto* wall = name.starts_with(wing + "/") && !err ? site.get<VWall>(name) : nullptr)
                    err = wall->setHeight(height);
            return err;
        });
}

// ---- What is possible ----------------------------------------------------------------------------------------------

struct Span {
    double from, to;
};
// Spans that only touch count as overlapping: 0 to 2 and 2 to 4 are not apart.
bool areApart(const Span& a, const Span& b) { return a.to < b.from || b.to < a.from; }

// Where another wall ends on the side of this one.
std::vector<Span> findJoinsOnSide(const House& house, const House::Wing& wing, int index) {
    std::vector<Span> taken;
    const House::Wall& wall = wing.walls[index];
    for (size_t i = 0; i < wing.walls.size(); ++i)
        for (const int end : {0, 1})
            if (const House::Join& join = wing.walls[i].joins[end];
                join.wall == index && join.end == House::Join::kSide && wing.hasWall(static_cast<int>(i))) {
                // Reserves the sum of both thicknesses to each side of the joint, and more for a
                // slanted wall. Thicknesses of 0.5 and 1 reserve 1.5 each way at a right angle,
                // and 3 at 30 degrees, where the sine is 0.5.
                const double at = vecDot(wing.walls[i].ends[end] - wall.ends[0], wall.getDirection()),
                             slant = std::fabs(vecCross(wing.walls[i].getDirection(), wall.getDirection()).z),
                             half = (house.getThickness(wing, static_cast<int>(i)) + house.getThickness(wing, index)) /
                                    slant;
                taken.push_back({at - half, at + half});
            }
    return taken;
}

// Walls are joined when they are moved to others.
bool isFreeEndSound(const House::Wing& wing, int index, int end) {
    constexpr double kLeastDistance = 3;
    for (int i = 0; i < static_cast<int>(wing.walls.size()); ++i)
        if (i != index && wing.hasWall(i) && findDistance(wing.walls[index].ends[end], wing.walls[i]) < kLeastDistance)
            return false;
    return true;
}

bool isWallSound(const House& house, const House::Wing& wing, int index) {
    // The angle limit is compared with the sine between two directions, so 0.35 means about 20
    // degrees.
    constexpr double kLeastAngle = 0.35, kLeastLength = 3;
    const House::Wall& wall = wing.walls[index];
    const XYZ along = wall.getDirection();
    // Comes before the outline, so that findOutline is asked only when the joined walls exist and
    // meet at a large enough angle.
    for (const int end : {0, 1})
        if (const int other = wall.joins[end].wall;
            other < 0
                ? !isFreeEndSound(wing, index, end)
                : !wing.hasWall(other) || std::fabs(vecCross(along, wing.walls[other].getDirection()).z) < kLeastAngle)
            return false;
    const std::vector<XYZ> outline = house.findOutline(wing, index);
    Span free{0, 1e9};  // between its joints, on both sides
    for (const int side : {0, 1}) {
        // Outline corners 0 and 1 lie at the start of the wall, 2 and 3 at its end. The later
        // start and the earlier end count, so that both faces are clear: starts at -0.5 and 0.5
        // with ends at 19.5 and 20.5 leave 0.5 to 19.5.
        free.from = std::max(free.from, vecDot(outline[side] - wall.ends[0], along));
        free.to = std::min(free.to, vecDot(outline[2 + side] - wall.ends[0], along));
    }
    if (free.to - free.from < kLeastLength)
        return false;
    std::vector<Span> taken = findJoinsOnSide(house, wing, index);
    for (const auto& [name, opening] : wing.openings)
        if (opening.wall == index && wing.has(name)) {
            // An opening needs 0.2 of wall on each side and above it, so a width of 3 takes 1.7
            // each way.
            const double at = vecDot(opening.at - wall.ends[0], along), half = opening.width / 2 + 0.2;
            taken.push_back({at - half, at + half});
            if (opening.sill + opening.height > wing.height - 0.2)
                return false;
        }
    // Comparing each span with the earlier ones is enough to cover every pair once.
    for (size_t i = 0; i < taken.size(); ++i)
        if (taken[i].from < free.from || taken[i].to > free.to ||
            std::any_of(taken.begin(), taken.begin() + i,
                        [&](const Span& other) { return !areApart(other, taken[i]); }))
            return false;
    return true;
}

}  // namespace

Err setThickness(Site& site, const std::string& type, double thickness) {
    auto* changed = site.get<BasicWallType>(type);
    // A copy: the new width counts only once it is handed back below. Just layer 0 is changed, so
    // the thickness is the total only for a type with a single layer.
    CompoundStructure layers = changed->getCompoundStructure();
    layers.getLayersForWrite()[0].m_width = thickness;
    return changed->setCompoundStructure(layers);
}

VWall* getWall(const Site& site, const std::string& wing, int wall) {
    return site.get<VWall>(nameOf(wing, nameOfWall(wall)));
}

std::string findPieceOfWall(int wall, const House::Wing& wing) {
    // The outer walls form one piece, named as in addOuterWalls, while a partition is a piece
    // under its own name. If the two strings differed, partitions and rooms would ask for a piece
    // that does not exist.
    return wing.walls[wall].joins[0].end == House::Join::kSide ? nameOfWall(wall) : "outer walls";
}

bool areWallsSound(const House& house, const House::Wing& wing) {
    for (int i = 0; i < static_cast<int>(wing.walls.size()); ++i)
        if (wing.hasWall(i) && !isWallSound(house, wing, i))
            return false;
    // The loop above sees openings only through walls that exist, so an opening whose wall is gone
    // has to be caught here.
    return std::ranges::all_of(wing.openings, [&](const auto& opening) {
        return !wing.has(opening.first) || wing.hasWall(opening.second.wall);
    });
}

void addWalls(BuildingStory* story, Dice* dice) {
    const Layout& layout = dice->pick(kLayouts);
    House::Wing& wing = story->start.wings[kFirstWing];
    const int count = static_cast<int>(layout.corners.size());
    for (int i = 0; i < count; ++i) {
        House::Wall& wall = wing.walls.emplace_back();
        wall.ends[0] = layout.corners[i];
        wall.ends[1] = layout.corners[(i + 1) % count];
        // The start meets end 1 of the previous wall, and the end meets end 0 of the next. Adding
        // count keeps the index from going negative: wall 0 of four gets (0 + 4 - 1) % 4 = 3.
        wall.joins[0] = {(i + count - 1) % count, 1};
        wall.joins[1] = {(i + 1) % count, 0};
    }
    const int numPartitions = dice->roll(3);
    if (numPartitions > 0)
        addJoined(&wing, layout.partition, layout.from, layout.to);
    // The first partition has the index count, right after the outer walls, and the second one
    // starts on it.
    if (numPartitions > 1)
        addJoined(&wing, layout.second, count, layout.side);
    wing.settleWalls();
    // Every other building is at an odd angle.
    Trf turn;
    turn.setToRotationAtPoint({5, 5, 0}, {0, 0, 1}, dice->flip() ? 0 : 0.1 * (1 + dice->roll(60)));
    wing.transform(turn);

    const auto around = [&](int from, int to) {
        House::Room walls;
        // The last wall is added after the loop, so the range may wrap round: with four outer
        // walls, going from 2 to 0 gives 2, 3, 0.
        for (int i = from; i != to; i = (i + 1) % count)
            walls.push_back(i);
        walls.push_back(to);
        return walls;
    };
    addOuterWalls(story, count);
    if (numPartitions == 0) {
        wing.rooms["hall"] = around(0, count - 1);
        return;
    }
    addPartition(story, dice, count);
    // Each list goes round its room in order, partitions included, so the order of the insertions
    // below matters. In the first plan with both partitions the back room gets 2, 3, 0, 4, the
    // front room 0, 1, 5, 4 and the side room 1, 2, 4, 5.
    wing.rooms["back room"] = around(layout.to, layout.from);
    wing.rooms["back room"].push_back(count);
    wing.rooms["front room"] = around(layout.from, numPartitions == 1 ? layout.to : layout.side);
    if (numPartitions > 1) {
        addPartition(story, dice, count + 1);
        wing.rooms["side room"] = around(layout.side, layout.to);
        wing.rooms["side room"].insert(wing.rooms["side room"].end(), {count, count + 1});
        wing.rooms["front room"].push_back(count + 1);
    }
    wing.rooms["front room"].push_back(count);
}

void addWallChange(BuildingStory* story, Dice* dice, const std::string& wing) {
    const House::Wing& drawn = story->start.wings[kFirstWing];
    const auto rollWall = [&] { return dice->roll(static_cast<int>(drawn.walls.size())); };
    const int wall = rollWall(), type = dice->roll(3);
    const auto getWay = [&] { return 0.5 * dice->roll(13) - 3; };
    // The outward part runs from -3 to 3 in steps of 0.5. The part along the wall does so only on
    // a roll of 0 and is 0 otherwise.
    const XYZ way(dice->roll(3) ? 0 : getWay(), getWay(), 0);
    switch (dice->roll(7)) {
        case 0:
            return addThickening(story, type, 0.25 * (1 + dice->roll(7)));
        case 1:
            return addTypeChange(story, wing, wall, type);
        case 2:
            return addWallHeight(story, wing, 7.5 + 0.5 * dice->roll(6));
        case 3:
            // Only outer walls have a corner at their end. A partition goes on to case 4 and is
            // turned there.
            if (drawn.walls[wall].joins[1].end != House::Join::kSide)
                return addCornerMove(story, wing, wall, way);
            [[fallthrough]];
        case 4:
            // Partitions turn by -0.6 to 0.6. An outer wall goes on to the move below, which also
            // takes rolls 5 and 6.
            if (drawn.walls[wall].joins[0].end == House::Join::kSide)
                return addPartitionTurn(story, wing, wall, 0.1 * (dice->roll(13) - 6));
            [[fallthrough]];
        default:
            addWallMove(story, wing, wall, way, dice->flip() ? std::set<int>{} : std::set{rollWall(), rollWall()});
    }
}
