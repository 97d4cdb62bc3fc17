// Small buildings of one or more storeys, which are changed in part, moved, turned, mirrored and copied as a whole.
#include "Buildings.h"

#include "Formex/CurveLoop.h"
#include "HouseFamilies.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Forms/Opening.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "Subjects.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "Zonara/RoomElem.h"
#include "app/house/InsertFamily.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace {

// ---- The document --------------------------------------------------------------------------------------------------

void begin(Site& site, const House& house) {
    // The levels and types are noted under names such as "level 0" and "type 2", by which addRise
    // and the draw functions find them again. The numbers are the indices in house.levels and
    // house.wallTypes, so the order of these lists must stay as it is.
    site.change([&] {
        Drawing drawing(site.doc.get());
        initStyleSettings(site.doc.get(), UnitSystem::Metric);
        for (size_t i = 0; i < house.levels.size(); ++i)
            site.note("level " + std::to_string(i), drawing.addLevel(house.levels[i]));
        for (size_t i = 0; i < house.wallTypes.size(); ++i)
            site.note("type " + std::to_string(i),
                      drawing.draw(new BasicWallType(site.doc.get(), house.wallTypes[i], WallFunction::Exterior)));
        site.note("slabs",
                  drawing.draw(new BasicWallType(site.doc.get(), house.slabThickness, WallFunction::Exterior)));
    });
    loadHouseFamilies(site);
}

double getValue(const Element& element, ElementId param) {
    // NAN stands for a parameter that is absent or isn't a number, so that it can't pass for a
    // real area or volume of zero.
    const Owner<ParameterValue> value = element.getParameterValue(param);
    return value && value->isDouble() ? value->asDouble() : NAN;
}

Corners getCorners(const RoomElem& room) {
    Corners corners;
    for (const GCurve* edge : room.getOutline())
        corners.push_back(edge->getEnd(0));
    return corners;
}

void lookAt(const Element& element, const std::string& name, Findings* found) {
    // The order of the tests matters: columns are family instances as well and have to be caught
    // by their category before the general case, which records no volume.
    if (const auto* room = asKindOf<RoomElem>(&element)) {
        found->solids[name] = {getCorners(*room)};
        found->figures[name + ", area"] = getValue(element, HOST_AREA_COMPUTED);
    } else if (asKindOf<HostObj>(&element)) {
        found->solids[name] = findSolids(&element);
        found->figures[name + ", volume"] = getValue(element, HOST_VOLUME_COMPUTED);
        if (asKindOf<VWall>(&element))
            found->figures[name + ", length"] = getValue(element, INSTANCE_LENGTH_PARAM);
    } else if (element.getCategoryId() == OST_Columns) {
        Outline box;
        element.getBBox(&box);
        const XYZ at = static_cast<const FamilyInstance&>(element).getTrf().getOrigin();
        const double bottom = box.getMin().z, top = box.getMax().z, volume = Drawing::volumeOfAll(&element);
        found->solids[name] = findColumn(findSolids(&element), at, bottom, top, volume);
        found->figures[name + ", volume"] = volume;
    } else if (asKindOf<FamilyInstance>(&element)) {
        found->solids[name] = findSolids(&element);
    }
}

// Also counts the elements, so that none is left over.
Findings look(const Site& site) {
    Findings found;
    // A name whose element no longer exists adds nothing to the findings, just as the formulas
    // skip an element that a wing doesn't have.
    for (const auto& [name, id] : site.ids)
        if (const Element* element = site.doc->getElement(id))
            lookAt(*element, name, &found);
    // The second argument is a null pointer that just tells the compiler T. A kind without
    // elements gets no entry instead of a zero, which matches the formulas that count by
    // incrementing an entry, too.
    const auto count = [&]<class T>(const char* name, const T*) {
        for (const ElementId id : site.doc->getElementTable().getIds(T::s_GetARunTimeClass()))
            if (const auto* element = site.doc->getElementAs<T>(id); element && !element->isInAFamily())
                ++found.figures[name];
    };
    count("number of walls", static_cast<const VWall*>(nullptr));
    count("number of slabs", static_cast<const SketchedHost*>(nullptr));
    count("number of rooms", static_cast<const RoomElem*>(nullptr));
    count("number of components", static_cast<const FamilyInstance*>(nullptr));
    lookAtSchedules(site, &found);
    return found;
}

// ---- What is possible ----------------------------------------------------------------------------------------------

bool isSound(const House& house) {
    // Finds a circle around the wing in plan: the middle is the mean of the wall ends, and the
    // radius reaches the farthest of them, the far side of the curved wall and the far end of the
    // garden wall. The middle is added up in place, so it has to come in as zero.
    const auto getCircle = [](const House::Wing& wing, XYZ* middle) {
        for (const House::Wall& wall : wing.walls)
            *middle += 0.5 / wing.walls.size() * (wall.ends[0] + wall.ends[1]);
        double radius = 0;
        for (const House::Wall& wall : wing.walls)
            for (const XYZ& end : wall.ends)
                radius = std::max(radius, vecDist(end, *middle));
        if (wing.has("curved wall"))
            radius = std::max(radius, vecDist(wing.bow.centre, *middle) + wing.bow.radius);
        return wing.has("garden wall") ? std::max(radius, vecDist(wing.bow.garden.ends[1], *middle)) : radius;
    };
    for (auto one = house.wings.begin(); one != house.wings.end(); ++one) {
        const House::Wing& wing = one->second;
        // The level above is read as well, so a wing can't stand on the last level. Storeys may be
        // higher than the wing but not lower: between levels 10 and 20, a height of 10 just fits.
        if (house.levels[wing.level + 1] - house.levels[wing.level] < wing.height || !areWallsSound(house, wing) ||
            !areRoomsSound(wing) || !isBowSound(house, wing))
            return false;
        for (auto other = std::next(one); other != house.wings.end(); ++other) {
            XYZ a, b;
            // Wings on the same level keep 4 between their circles. With radii of 12 and 15, the
            // middles must be at least 31 apart.
            const double reach = getCircle(wing, &a) + getCircle(other->second, &b) + 4;
            if (wing.level == other->second.level && vecDist(a, b) < reach)
                return false;
        }
    }
    return true;
}

void addRise(BuildingStory* story, Dice* dice) {
    // Rolls 0 to 3, so the topmost level stays where it is. The rise runs from -1.5 to 1.5 in
    // steps of 0.5 and may be zero.
    const int level = dice->roll(4);
    const double rise = 0.5 * dice->roll(7) - 1.5;
    addChange(
        story, AString::format("level %d raised by %g", level, rise).c_str(),
        [=](House* house) {
            house->levels[level] += rise;
            return std::ranges::is_sorted(house->levels);
        },
        [=](Site& site, const House& house) {
            // The house given here is the one before the change, so the rise has to be added
            // again.
            return site.get<Level>("level " + std::to_string(level))->setElevation_(house.levels[level] + rise);
        });
}

}  // namespace

std::string nameOf(const std::string& wing, const std::string& element) { return wing + "/" + element; }

static int findPiece(const BuildingStory& story, const std::string& name) {
    // A piece must be added after those it needs, or their names aren't found here and an
    // exception ends the construction of the story.
    const auto found = std::ranges::find(story.pieces, name, &BuildingStory::Piece::name);
    if (found == story.pieces.end())
        throw std::invalid_argument("There is no piece with the name " + name);
    return static_cast<int>(found - story.pieces.begin());
}

void addPiece(BuildingStory* story, const std::string& name, const std::set<std::string>& needs,
              const std::function<void(Site&)>& draw, const ExpectInWing& expect) {
    std::set<int> needed;
    for (const std::string& other : needs)
        needed.insert(findPiece(*story, other));
    story->pieces.push_back({.name = name,
                             .draw = draw,
                             .expect =
                                 [=](const House& house, Findings* expected) {
                                     for (const auto& [wingName, wing] : house.wings)
                                         if (wing.has(name))
                                             expect(house, wing, wingName, expected);
                                 },
                             .needs = needed});
}

void addElement(BuildingStory* story, const std::string& name, const std::set<std::string>& needs, bool isLater,
                const DrawInWing& draw, const ExpectInWing& expect) {
    story->elements[name] = draw;
    // The house is copied at this point, so draw sees the start as it is now. What it reads has to
    // be rolled before.
    const auto drawNow = [=, house = story->start](Site& site) {
        if (!isLater)
            site.note(nameOf(kFirstWing, name), draw(site, house, kFirstWing));
    };
    addPiece(story, name, needs, drawNow, expect);
    if (!isLater)
        return;
    // A later element still is a piece, but its draw function does nothing. It is missing from the
    // start, and entering the piece marks it as later, which the change made by addAddition
    // requires.
    story->start.wings[kFirstWing].missing.insert(name);
    story->pieces.back().enter = [=](House* house) { house->wings[kFirstWing].later.insert(name); };
}

void addChange(BuildingStory* story, const std::string& name, const std::function<bool(House*)>& advance,
               const std::function<Err(Site&, const House&)>& apply) {
    // This changes the house in place and may leave it half changed when it returns false, so it
    // has to be given a copy, as in tryBuildings. isSound checks the whole building, not just the
    // wing that changed.
    story->changes.push_back({name, [=](House* house) { return advance(house) && isSound(*house); }, apply});
}

void addChange(BuildingStory* story, const std::string& wing, const std::string& name,
               const std::function<bool(const House&, House::Wing*)>& advance,
               const std::function<Err(Site&, const House&, const House::Wing&)>& apply) {
    addChange(
        story, wing + ": " + name,
        [=](House* house) {
            const auto changed = house->wings.find(wing);
            if (changed == house->wings.end())
                return false;
            const std::string group = changed->second.group;
            return std::ranges::all_of(house->wings, [&](auto& each) {
                // Without the test for an empty name, all wings outside of groups would count as
                // twins of each other. Wings that aren't concerned pass without a call of advance.
                const bool isTwin = !group.empty() && each.second.group == group;
                return (each.first != wing && !isTwin) || advance(*house, &each.second);
            });
        },
        [=](Site& site, const House& house) {
            // The change is applied just once, in the named wing. If that belongs to a group, the
            // other groups of its type follow, and noteTwins then finds their elements, so that
            // the names in site.ids still lead to what look compares.
            const Element* group = site.get(nameOf(wing, "group"));
            const Err err = site.changeInGroup(group ? group->getId() : ElementId(),
                                               [&] { return apply(site, house, house.wings.at(wing)); });
            noteTwins(site, house, wing);
            return err;
        });
}

void addElementChange(BuildingStory* story, const std::string& wing, const std::string& element,
                      const std::string& name, const std::function<bool(const House&, House::Wing*)>& advance,
                      const std::function<Err(Site&, Element&, const House::Wing&)>& apply) {
    addChange(
        story, wing, element + " " + name,
        [=](const House& house, House::Wing* changed) { return changed->has(element) && advance(house, changed); },
        [=](Site& site, const House&, const House::Wing& before) {
            Element* changed = site.get(nameOf(wing, element));
            return changed ? apply(site, *changed, before) : Err_NotFound;
        });
}

static BuildingStory rollHouse(Dice* dice) {
    BuildingStory story;
    House& house = story.start;
    // Five levels give four storeys of 10, and the height of 9, 9.5 or 10 rolled below fits in
    // each of them.
    house.levels = {0, 10, 20, 30, 40};
    house.wallTypes = {1, 0.5, 1.5};
    house.slabThickness = 0.75;
    house.wings[kFirstWing].height = 9 + 0.5 * dice->roll(3);
    // The walls come first, because addBow takes its place from walls[0].
    addWalls(&story, dice);
    addOpenings(&story, dice);
    addBow(&story, dice);
    addSlabs(&story, dice);
    addRooms(&story, dice);
    addColumns(&story, dice);
    if (dice->flip())
        addSchedules(&story);
    // house refers into story, but the lambda captures a copy of the house itself, which remains
    // valid after story has been returned.
    story.begin = [house](Site& site) { begin(site, house); };
    story.look = look;
    return story;
}

static House drawAll(const BuildingStory& story) {
    // Pieces may alter the house when they are entered, as the garden wall does when it stops
    // being missing. The result is the state from which the first change starts.
    House house = story.start;
    for (const BuildingStory::Piece& piece : story.pieces)
        piece.enter(&house);
    return house;
}

TrialOutcome tryBuildings(int seed) {
    Dice dice(seed);
    BuildingStory story = rollHouse(&dice);
    House now = drawAll(story);  // after all changes so far
    while (!isSound(now)) {
        story = rollHouse(&dice);
        now = drawAll(story);
    }
    std::vector<std::string> wings{kFirstWing};
    // i also counts the rejected attempts, so a copy name is never used twice, though the numbers
    // may have gaps.
    for (int i = 0; story.changes.size() < 8; ++i) {
        const size_t numChanges = story.changes.size(), numWings = wings.size();
        const std::string wing = dice.pick(wings), copy = "copy " + std::to_string(i);
        switch (dice.roll(17)) {
            case 0:
                addMotion(&story, &dice, wing);
                break;
            case 1:
                addCopy(&story, &dice, wing, copy);
                wings.push_back(copy);
                break;
            case 2:
                addStorey(&story, wing, copy);
                wings.push_back(copy);
                break;
            case 3:
                addGroup(&story, &dice, wing, copy);
                wings.push_back(copy);
                break;
            case 4:
                addRise(&story, &dice);
                break;
            case 5:
                addSlabChange(&story, &dice, wing);
                break;
            case 6:
                addColumnChange(&story, &dice, wing);
                break;
            case 7:
            case 8:
                addOpeningChange(&story, &dice, wing);
                break;
            case 9:
            case 10:
                addAddition(&story, &dice, wing);
                break;
            case 11:
                addDeletion(&story, &dice, wing);
                break;
            case 12:
                addBowChange(&story, &dice, wing);
                break;
            default:
                addWallChange(&story, &dice, wing);
        }
        // A function may return without adding a change. Then the last change is an old one, and
        // the comparison of sizes keeps it from being advanced twice. A change is tried on a copy
        // of the house, and if it fails, it is dropped together with the wing it would have made.
        if (House next = now; story.changes.size() > numChanges && story.changes.back().advance(&next))
            now = next;
        else {
            story.changes.resize(numChanges);
            wings.resize(numWings);
        }
    }
    drawHouseFamilies();
    return tryOut(story, seed);
}
