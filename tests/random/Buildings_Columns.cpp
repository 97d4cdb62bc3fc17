// Columns on a grid, some of them in walls, which keep the shared volume.
#include "Buildings.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Drawing.h"
#include "Pictal/GLine.h"
#include "TovelDB/Helpers/MoveHelper.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace {

// Lays a random grid of two by two lines over the first wing, puts a column at each crossing, and
// later moves or turns these columns. Each piece has one callback that draws it and one that works
// out the findings expected for it. A change has a pair as well: one callback edits the House, the
// other the document, and both must apply the same shift or angle. expectColumn reads the entries
// of walls, rooms and other columns, so its result depends on what was expected before it.
constexpr double kArea = House::Column::kWidth * House::Column::kWidth;

using Outlines = std::vector<std::vector<XYZ>>;

// The area of a polygon within the first convex one, but outside the others.
double findAreaWithin(const std::vector<XYZ>& corners, const Outlines& convex, size_t first = 0) {
    // Each call leaves out what later outlines cover too, so nothing is subtracted twice. If a
    // shared area of 4 lies wholly in both of two others, the loop takes 4 - 4 = 0 for the first
    // and 4 for the second, which leaves 0. There must be an outline at index first.
    const std::vector<XYZ> shared = clip(corners, convex[first]);
    double area = findArea(shared);
    for (size_t other = first + 1; other < convex.size(); ++other)
        area -= findAreaWithin(shared, convex, other);
    return area;
}

Element* drawColumn(Site& site, const House& house, const House::Wing& wing, const House::Column& column) {
    Drawing drawing(site.doc.get());
    const XYZ foot = column.at + XYZ(0, 0, house.getElevation(wing));
    auto* made = asKindOf<FamilyInstance>(drawing.place(drawing.findType("Column", "Column"), foot));
    if (!made)
        return nullptr;
    const ElementId id = made->getId();
    // The column reaches from its wing's level to the next one, as in expectColumn, so both levels
    // must exist.
    made->setRefIds(
        {site.ids["level " + std::to_string(wing.level)], site.ids["level " + std::to_string(wing.level + 1)]});
    // The turn is about the vertical line through the foot, which therefore stays in place. For
    // along = (0, 1), atan2(1, 0) gives a quarter turn.
    rotateElements(site.doc.get(), {id}, GLine(column.at, column.at + XYZ(0, 0, 1)),
                   std::atan2(column.along.y, column.along.x));
    return site.doc->getElement(id);
}

// The volume that the column shares with a wall.
double findVolumeInWall(const House& house, const House::Wing& wing, int wall, const House::Column& column) {
    const Outlines outlines{house.findOutline(column)};
    double volume = findAreaWithin(house.findOutline(wing, wall), outlines) * wing.height;
    const XYZ across = house.getThickness(wing, wall) / 2 * wing.walls[wall].getOutside();
    // An opening gives back what the wall would have taken, but only if the wing has it. A column
    // that shares an area of 2 with a wall 10 high loses 20; if an opening 7 high covers that
    // area, 14 is taken off and 6 remains shared.
    for (const auto& [name, opening] : wing.openings)
        if (opening.wall == wall && wing.has(name)) {
            const XYZ half = opening.width / 2 * wing.walls[wall].getDirection();
            volume -= opening.height * findAreaWithin({opening.at - half - across, opening.at + half - across,
                                                       opening.at + half + across, opening.at - half + across},
                                                      outlines);
        }
    return volume;
}

// Rooms are drawn before, and exclude the columns in them. The area of columns that overlap counts once.
void expectColumn(const House& house, const House::Wing& wing, const std::string& wingName, const std::string& name,
                  Findings* expected) {
    const House::Column& column = wing.columns.at(name);
    const double bottom = house.getElevation(wing), top = house.levels[wing.level + 1], whole = kArea * (top - bottom);
    double volume = whole;
    Outlines outlines{house.findOutline(column)};
    for (int i = 0; i < static_cast<int>(wing.walls.size()); ++i)
        if (expected->solids.contains(nameOf(wingName, nameOfWall(i))))
            volume -= findVolumeInWall(house, wing, i, column);
    // This must run before the column gets its own entry below. Otherwise its outline would be in
    // the list twice, and the area that it takes from rooms would come out as 0.
    for (const auto& [other, drawn] : wing.columns)
        if (expected->solids.contains(nameOf(wingName, other)))
            outlines.push_back(house.findOutline(drawn));
    if (volume < 1e-6)  // completely within walls
        volume = whole;
    expected->solids[nameOf(wingName, name)] =
        findColumn({makePrism(outlines[0], bottom, top)}, column.at, bottom, top, volume);
    expected->figures[nameOf(wingName, name) + ", volume"] = volume;
    ++expected->figures["number of components"];
    for (const auto& [room, walls] : wing.rooms)
        if (const auto found = expected->figures.find(nameOf(wingName, room) + ", area");
            found != expected->figures.end())
            found->second -= findAreaWithin(house.findOutline(wing, walls), outlines);
}

// For unit vectors this is sine times cosine of the angle between them, which is 0 for parallel
// and for perpendicular directions, so either pair of sides of the square column may follow the
// line. A turn by 90° passes, while 45° gives 0.5.
bool isAlong(const House::Column& column, const XYZ& direction) {
    return std::fabs(vecCross(column.along, direction).z * vecDot(column.along, direction)) < 1e-9;
}

// Columns on a grid line, or beyond its ends, move with it in all storeys, unless they are grouped or none of their
// sides is parallel to it.
void addGridMove(BuildingStory* story, const std::string& line, double distance) {
    // A positive distance goes to the right of the line's direction: a line along x moves towards
    // (0, -1, 0). The move keeps that direction, so the vector is the same before and after it.
    const auto getWay = [=](const House& house) {
        const House::GridLine& grid = house.grid.at(line);
        return distance * vecCross((grid.ends[1] - grid.ends[0]).unit(), {0, 0, 1});
    };
    addChange(
        story, AString::format("grid line %s moved by %g", line.c_str(), distance).c_str(),
        [=](House* house) {
            const XYZ way = getWay(*house);
            House::GridLine& grid = house->grid.at(line);
            const XYZ along = (grid.ends[1] - grid.ends[0]).unit();
            for (auto& [wingName, wing] : house->wings)
                for (auto& [name, column] : wing.columns)
                    if (wing.group.empty() && isAlong(column, along) &&
                        std::fabs(vecCross(column.at - grid.ends[0], along).z) < 1e-6)
                        column.at += way;
            // The ends move last, because the loop compares the columns with the old position of
            // the line.
            for (XYZ& end : grid.ends)
                end += way;
            return true;
        },
        [=](Site& site, const House& house) {
            const Element* grid = site.get("grid " + line);
            return grid ? transformElements(site.doc.get(), {grid->getId()}, Trf::translation(getWay(house)))
                        : Err_NotFound;
        });
}

void addColumnTurn(BuildingStory* story, const std::string& wing, const std::string& name, int degrees) {
    const double angle = degrees * std::numbers::pi / 180;
    addElementChange(
        story, wing, name, AString::format("turned by %d°", degrees).c_str(),
        [=](const House& house, House::Wing* changed) {
            House::Column& column = changed->columns.at(name);
            // A wing that is mirrored relative to the named one has to turn the opposite way, so
            // its axis points down.
            const bool isMirrored = changed->isMirrored != house.wings.at(wing).isMirrored;  // in a copy of the group
            Trf turn;
            turn.setToRotationAtPoint(column.at, {0, 0, isMirrored ? -1.0 : 1.0}, angle);
            column.along = turn.mapVector(column.along);
            return true;
        },
        [=](Site& site, const Element& column, const House::Wing& before) {
            const XYZ& at = before.columns.at(name).at;
            return rotateElements(site.doc.get(), {column.getId()}, GLine(at, at + XYZ(0, 0, 1)), angle);
        });
}

void addColumnMove(BuildingStory* story, const std::string& wing, const std::string& name, const XYZ& way) {
    addElementChange(
        story, wing, name, AString::format("moved by (%g %g)", way.x, way.y).c_str(),
        [=](const House&, House::Wing* changed) {
            changed->columns.at(name).at += changed->walls[0].map(way);
            return true;
        },
        [=](Site& site, const Element& column, const House::Wing& before) {
            return transformElements(site.doc.get(), {column.getId()}, Trf::translation(before.walls[0].map(way)));
        });
}

}  // namespace

// Returns the given solids if volume is that of an uncut column, within 1e-6. For any other volume
// the result is a single entry with two points, the ends of the column's axis, so the shape that
// walls leave over isn't worked out.
std::vector<Corners> findColumn(const std::vector<Corners>& solids, const XYZ& at, double bottom, double top,
                                double volume) {
    const bool isWhole = std::fabs(volume - (top - bottom) * kArea) < 1e-6;
    return isWhole ? solids : std::vector<Corners>{{{at.x, at.y, bottom}, {at.x, at.y, top}}};
}

void addColumns(BuildingStory* story, Dice* dice) {
    if (dice->roll(3) == 0)
        return;
    House& house = story->start;
    House::Wing& wing = house.wings[kFirstWing];
    const XYZ corner = wing.walls[0].ends[0], x = wing.walls[0].getDirection(), y = vecCross({0, 0, 1}, x);
    double places[2][2];
    for (const int axis : {0, 1})
        for (const int i : {0, 1}) {
            // The first line of each axis is 0 to 8 away from the corner and the second one 10 to
            // 18, in steps of 0.5, so they are at least 2 apart.
            const double at = places[axis][i] = 10 * i + 0.5 * dice->roll(17);
            const std::string name = axis ? std::to_string(i + 1) : std::string(1, static_cast<char>('A' + i));
            // Lettered lines are spaced along x and run along y, numbered ones the other way
            // round. Each reaches 60 to both sides of from.
            const XYZ from = corner + at * (axis ? y : x), along = 60 * (axis ? x : y);
            house.grid[name] = {{from - along, from + along}};
            addPiece(
                story, "grid line " + name, {},
                [=](Site& site) {
                    site.note("grid " + name,
                              Drawing(site.doc.get())
                                  .draw(new Grid(site.doc.get(), from - along, from + along, name.c_str())));
                },
                [](const House&, const House::Wing&, const std::string&, Findings*) {});
        }
    for (const int i : {0, 1})
        for (const int j : {0, 1}) {
            const std::string name = "column " + std::string(1, static_cast<char>('A' + i)) + std::to_string(j + 1);
            House::Column column{corner + places[0][i] * x + places[1][j] * y, x};
            wing.columns[name] = column;
            addElement(
                story, name, {}, dice->roll(5) == 0,
                [=](Site& site, const House& now, const std::string& wingName) {
                    // The column is looked up in the house passed in, and not captured, so that a
                    // changed or copied one is drawn at its current place.
                    const House::Wing& changed = now.wings.at(wingName);
                    return drawColumn(site, now, changed, changed.columns.at(name));
                },
                [=](const House& now, const House::Wing& changed, const std::string& wingName, Findings* expected) {
                    expectColumn(now, changed, wingName, name, expected);
                });
        }
}

void addColumnChange(BuildingStory* story, Dice* dice, const std::string& wing) {
    const House& house = story->start;
    const auto& columns = house.wings.at(kFirstWing).columns;
    if (columns.empty())
        return;
    const double distance = 0.5 * dice->roll(13) - 3;
    // addColumns makes the grid together with the columns, so there are four lines to choose from
    // once the check above has passed.
    if (dice->flip())
        return addGridMove(story, std::next(house.grid.begin(), dice->roll(4))->first, distance);
    // The name comes from the first wing but is used in the given one. This works for copies
    // because copyWing keeps the names of the columns.
    const std::string name = std::next(columns.begin(), dice->roll(static_cast<int>(columns.size())))->first;
    if (dice->roll(3) == 0)
        return addColumnTurn(story, wing, name, dice->pick(std::array{30, 45, 90}));
    addColumnMove(story, wing, name, {distance, 0.5 * dice->roll(13) - 3, 0});
}
