/*
 * Tries out a room that is grouped and placed several times, where a change in one copy has to
 * show up in the others. GroupState is the formula: modify changes one room, and follow carries
 * the change over to the rest. In the document, items are found by their index in the group, which
 * is the same for all copies. The outer wall stays outside the group, so each operation on a whole
 * room draws, moves or deletes it separately. expect and look use the same names of room and item,
 * so that their findings can be compared.
 */
#include "Groups.h"

#include "Components.h"
#include "Ductory/MEPCurve.h"
#include "Gathra/ElementGroup.h"
#include "Instances/FamilyInstance.h"
#include "Motion.h"
#include "Repetition.h"
#include "RoomStory.h"
#include "Subjects.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// listNames recognises groups by it.
constexpr const char* kRoom = "room ";  // the beginning of the names of all groups
constexpr double kRooms = 150;          // the distance between rooms

}  // namespace

// The slash separates items from groups, whose own names have none.
std::string nameOfItem(const std::string& room, const std::string& item) { return room + "/" + item; }

// An outer wall has an id for each room. Other items have one index for all rooms, which leads to
// the matching member of each group. The result is null if the group or the index is unknown.
Element* getItem(const Site& site, const std::string& room, const std::string& item) {
    if (item == kOuterWall)
        return site.get(nameOfItem(room, item));
    const auto* group = site.get<ElementGroup>(room);
    const auto index = site.indices.find(item);
    return group && index != site.indices.end()
               ? site.doc->getElement(group->getGroupHelper()->getMemberIdFromIndex(index->second))
               : nullptr;
}

// Does nothing for a room whose outer wall is gone.
void drawOuterWall(Site& site, const std::string& name, const Room& room, const std::vector<double>& levels) {
    if (const auto wall = room.items.find(kOuterWall); wall != room.items.end())
        site.noteId(nameOfItem(name, kOuterWall), drawItem(site, room, levels, wall->second, nullptr)->getId());
}

static void noteItem(Site& site, const ElementGroup& group, const std::string& name, const Element& item) {
    const auto getIndex = [&](ElementId id) { return group.getGroupHelper()->getMemberIndex(id); };
    // This has to come before the new entry, which has one of these indices itself and would be
    // erased again.
    for (const ElementId part : listParts(item))  // their indices were used by others, whose addition was undone
        std::erase_if(site.indices, [&](const auto& known) { return known.second == getIndex(part); });
    site.indices[name] = getIndex(item.getId());
}

void groupItems(Site& site, const std::string& room) {
    std::map<std::string, ElementId> drawn;
    // Picks what was drawn for this room and strips the prefix, so "room 0/x" becomes "x". The
    // outer wall is left out.
    for (const auto& [name, id] : site.ids)
        if (name.starts_with(room + "/") && !name.ends_with(kOuterWall))
            drawn[name.substr(room.size() + 1)] = id;
    site.change([&] {
        Arr<ElementId> ids;
        // Parts that already belong to a group are left out, but the item itself is added in any
        // case.
        for (const auto& [name, id] : drawn)
            for (const ElementId part : listParts(*site.doc->getElement(id)))
                if (part == id || !site.doc->getElement(part)->getGroupId().isValid())
                    ids.push_back(part);
        const ElementGroup* made = ElementGroup::create(site.doc.get(), ids, "Room");
        if (!made)
            return site.fail("not grouped");
        site.note(room, made);
        // Members have indices once the group exists, so they can't be noted earlier.
        for (const auto& [name, id] : drawn)
            noteItem(site, *made, name, *site.doc->getElement(id));
    });
}

// The room must already be grouped. Parts that have come into a group by themselves are skipped.
// The name is noted after all parts are in, so a failure leaves the indices as they were.
Err addToGroup(Site& site, const std::string& room, const std::string& name, ElementId id) {
    auto* group = site.get<ElementGroup>(room);
    for (const ElementId part : listParts(*site.doc->getElement(id)))
        if (!site.doc->getElement(part)->getGroupId().isValid() && !group->addMember(part))
            return Err_Failure;
    noteItem(site, *group, name, *site.doc->getElement(id));
    return Err_Success;
}

// ---- The formula ----------------------------------------------------------------------------------------------------

// Whether only one of two rooms has the wall of a sign. This doesn't matter for walls outside the group.
static bool isLostInOne(const std::string& wall, const std::string& other) {
    // An item on a wall here but on none there gives true. Equal walls give false, and so does the
    // outer wall on either side.
    return wall != other && wall != kOuterWall && other != kOuterWall;
}

// What has changed in one room changes in another one. Members that this one has lost stay lost, and so does what would
// be in or on them. Signs that are already there no longer follow.
static void follow(const Room& before, const Room& now, Room* room) {
    for (const auto& [name, item] : now.items) {
        const auto former = before.items.find(name);
        const auto own = room->items.find(name);
        // A new item is added if it needs no wall or if this room still has its wall. Otherwise a
        // sign on the outer wall still appears, but without a wall, and anything else is left out.
        if (former == before.items.end()) {
            const bool hasWall = item.wall.empty() || room->items.contains(item.wall);
            if (hasWall || (item.kind == RoomItem::Sign && item.wall == kOuterWall))
                (room->items[name] = item).wall = hasWall ? item.wall : "";
        } else if (own != room->items.end() && !item.isLike(former->second) &&
                   !isLostInOne(item.wall, own->second.wall)) {
            // The assignment replaces the whole item, so its wall is put back afterwards. A sign
            // that had come loose in this room thus stays loose.
            const std::string wall = own->second.wall;
            own->second = item;
            own->second.wall = wall;
        }
    }
    // Compares with the room before the change, so what this room alone has or lacks isn't
    // touched.
    for (const auto& [name, item] : before.items)
        if (!now.items.contains(name))
            room->eraseItem(name);
    // Comes last, because the walls may have been changed or removed above.
    for (auto& [name, item] : room->items)
        if (item.kind == RoomItem::Sign && !item.wall.empty() && !room->isOnWall(name))
            item.wall = "";
}

// False means that the room doesn't exist or that `work` refused, and the other rooms are then
// left alone.
bool GroupState::modify(const std::string& name, const std::function<bool(Room*)>& work) {
    const auto changed = rooms.find(name);
    if (changed == rooms.end())
        return false;
    // Has to be a copy made before `work` changes the room, as follow needs both states to see
    // what is different.
    const Room before = changed->second;
    if (!work(&changed->second))
        return false;
    for (auto& [other, room] : rooms)
        if (other != name)
            follow(before, changed->second, &room);
    return true;
}

// Items in walls have to fit there and take no spot of their own. All others need some distance
// from each other, across all rooms.
bool GroupState::isPossible() const {
    struct Spot {
        const Room* room;
        XYZ middle;
    };
    std::vector<Spot> taken;
    for (const auto& [name, room] : rooms)
        for (const auto& [itemName, item] : room.items) {
            if (!item.wall.empty()) {
                if (!room.isInWall(itemName))
                    return false;
                continue;
            }
            const XYZ middle = room.way.mapPoint(item.getMiddle());
            // Rooms may be exactly above each other.
            if (std::ranges::any_of(taken, [&](const Spot& other) {
                    // Compared in plan. Items this close are accepted if their rooms are at least
                    // a storey apart and have the same way, as with a copy straight above. Two
                    // items of one room share a level, so they don't get this exception.
                    return vecDist2d(other.middle, middle) < kSpacing - 2 &&
                           (std::abs(other.room->level - room.level) < kLevelsPerStorey ||
                            !other.room->way.isEqual(room.way));
                }))
                return false;
            taken.push_back({&room, middle});
        }
    return true;
}

Findings GroupState::expect() const {
    Findings expected;
    for (const auto& [name, room] : rooms)
        for (const auto& [item, solids] : room.expect(levels).solids)
            expected.solids[nameOfItem(name, item)] = solids;
    return expected;
}

// Turns names into ids the other way round: from each element, including the parts of items, to
// its name. Outer walls are found by their own ids. Other names with a slash are passed over, as
// those items are reached through the group and its indices.
std::map<ElementId, std::string> GroupState::listNames(const Site& site) {
    std::map<ElementId, std::string> names;
    for (const auto& [room, groupId] : site.ids)
        if (room.ends_with(kOuterWall))
            names[groupId] = room;
        else if (room.starts_with(kRoom) && room.find('/') == std::string::npos)
            for (const auto& [item, index] : site.indices)
                if (const Element* element = getItem(site, room, item))
                    for (const ElementId part : listParts(*element))
                        names[part] = nameOfItem(room, item);
    return names;
}

Findings GroupState::look(const Site& site) {
    const std::map<ElementId, std::string> names = listNames(site);
    Findings found;
    // Goes through the whole document, not just the known names. An element that no room accounts
    // for gets a name that expect doesn't use, so its solids are reported as a difference.
    for (const ElementId id : site.doc->getAllElementIds())
        if (const Element* element = site.doc->getElement(id); isRoomItem(*element)) {
            const auto name = names.find(id);
            std::vector<Corners>& solids = found.solids[name == names.end() ? "something else" : name->second];
            for (const Corners& solid : findItemSolids(*element))
                solids.push_back(solid);
        }
    return found;
}

// ---- Whole groups ---------------------------------------------------------------------------------------------------

namespace {

using Levels = std::vector<double>;

// Leads from the first room back to the origin and from there to the second one. Between unturned
// rooms at 0 and 150, this is a shift by 150.
Trf findWay(const Room& from, const Room& to, const Levels& levels) {
    return to.getPlace(levels) * from.getPlace(levels).invert();
}

// Copies the room as it is at that moment, including what it has lost. The name tells mirrored
// ways first, then turned ones: the limit of 0.9 is just above the cosine of 30 degrees, 0.866,
// which is the smallest turn that rollWay makes.
GroupChange placeGroup(const std::string& room, const std::string& copy, const Trf& way, int level) {
    return {room +
                AString::format(": placed on level %d at (%g %g)%s as ", level, way.getOrigin().x, way.getOrigin().y,
                                way.det() < 0        ? " mirrored"
                                : way.getX().x < 0.9 ? " turned"
                                                     : "")
                    .c_str() +
                copy,
            [=](GroupState* state) {
                const auto original = state->rooms.find(room);
                if (original == state->rooms.end())
                    return false;
                Room copied{way, level, original->second.items};
                // The outer wall goes through withDrawnPlace here and again below where it is
                // drawn, so that formula and document agree.
                if (const auto wall = copied.items.find(kOuterWall); wall != copied.items.end())
                    wall->second = copied.withDrawnPlace(wall->second);
                state->rooms[copy] = copied;
                return true;
            },
            [=](Site& site, const GroupState& before) {
                // This room exists, because the step above refuses the change otherwise. The new
                // room is built in the same way, from the state before the change.
                const Room& original = before.rooms.at(room);
                Room copied{way, level, original.items};
                if (const auto wall = copied.items.find(kOuterWall); wall != copied.items.end())
                    wall->second = copied.withDrawnPlace(wall->second);
                // Placing the group repeats just its members, so the outer wall is drawn
                // separately.
                drawOuterWall(site, copy, copied, before.levels);
                auto* group = site.get<ElementGroup>(room);
                const ElementGroup* placed = group ? group->place(findWay(original, copied, before.levels)) : nullptr;
                if (placed)
                    site.noteId(copy, placed->getId());
                return placed ? Err_Success : Err_Failure;
            }};
}

GroupChange moveGroup(const std::string& room, const Motion& motion) {
    return {room + ": " + motion.getName(),
            [=](GroupState* state) {
                const auto moved = state->rooms.find(room);
                if (moved == state->rooms.end())
                    return false;
                moved->second.way = motion.getTransform() * moved->second.way;
                return true;
            },
            [=](Site& site, const GroupState&) {
                const Element* group = site.get(room);
                // The outer wall is moved along in the same step. The invalid id for a missing
                // group isn't used, since Err_NotFound is returned then.
                std::vector<ElementId> moved{group ? group->getId() : ElementId()};
                if (const Element* wall = getItem(site, room, kOuterWall))
                    moved.push_back(wall->getId());
                return group ? motion.apply(site.doc.get(), moved) : Err_NotFound;
            }};
}

GroupChange deleteGroup(const std::string& room) {
    // Refuses to delete the last room, so there is one left for later changes to pick.
    return {room + ": deleted", [=](GroupState* state) { return state->rooms.erase(room) && !state->rooms.empty(); },
            [=](Site& site, const GroupState&) {
                const auto* group = site.get<ElementGroup>(room);
                if (!group)
                    return Err_NotFound;
                // The members are collected along with the group, and the outer wall is added
                // because it isn't one of them.
                kvo::Set<ElementId> deleted = withMembersOfGroups(site.doc.get(), {group->getId()});
                if (const Element* wall = getItem(site, room, kOuterWall))
                    deleted.insert(wall->getId());
                site.doc->deleteElementsAndChildren(deleted);
                return Err_Success;
            }};
}

GroupChange raiseLevelTo(int level, double height) {
    // Sets the height and compares it with the former one in one step. A level that is already
    // there makes the change pointless, so it is refused.
    return {AString::format("level %d at %g", level, height).c_str(),
            [=](GroupState* state) { return std::exchange(state->levels[level], height) != height; },
            [=](Site& site, const GroupState&) { return raiseLevel(site, level, height); }};
}

void group(Site& site, const GroupState& state) {
    // The items must be grouped before the group can be placed a second time. The outer wall of
    // the first room is already there from `begin`, but the second room needs its own.
    groupItems(site, "room 0");
    site.change([&] {
        const Room &from = state.rooms.at("room 0"), &to = state.rooms.at("room 1");
        drawOuterWall(site, "room 1", to, state.levels);
        site.note("room 1", site.get<ElementGroup>("room 0")->place(findWay(from, to, state.levels)));
    });
}

// ---- The story ------------------------------------------------------------------------------------------------------

struct GroupStory : RoomStory<GroupState> {
    explicit GroupStory(int seed) : RoomStory(seed) {
        start.levels = rollLevels(&dice, false);
        now = start;
        start.rooms["room 0"] = {};
        // Starts at kLevelsPerStorey, the distance that isPossible demands between rooms with the
        // same way.
        start.rooms["room 1"] = {rollWay(1), kLevelsPerStorey + dice.roll(5), {}};
        RoomItem wall = rollItem(&dice, RoomItem::Wall, {0, -20, 0});
        wall.length = kOuterLength;
        // Both rooms get the same outer wall, each fitted to its own place.
        for (auto& [name, room] : start.rooms)
            room.items[kOuterWall] = room.withDrawnPlace(wall);
        // Repeated now that the rooms exist, as the pieces build on `now`.
        now = start;
        // The number is rolled once, from 1 to 4. The loop counts pieces, not attempts, so an
        // attempt without a result is repeated.
        for (const size_t count = 1 + dice.roll(4); pieces.size() < count;)
            addPiece();
        begin = [state = start](Site& site) {
            openRooms(site, state.levels);
            site.change([&] { drawOuterWall(site, "room 0", state.rooms.at("room 0"), state.levels); });
        };
        finish = [state = start](Site& site) { group(site, state); };
        expect = [](const GroupState& state) { return state.expect(); };
        look = GroupState::look;
        listNames = GroupState::listNames;
        // Numbers begin at 2, as rooms 0 and 1 are taken. A refused change leaves the size as it
        // is, so the next attempt uses the same number, and no two accepted copies share one.
        while (changes.size() < 10)
            addChange(rollChange(static_cast<int>(changes.size()) + 2));
    }

    // The rooms are side by side, or above the first one.
    Trf rollWay(int number) {
        // One in four rooms gets the way of the first room and is thus above it or at its place,
        // depending on the level.
        if (dice.roll(4) == 0)
            return now.rooms["room 0"].way;
        Trf way;
        // Of the other rooms, a quarter is just shifted, a quarter mirrored and half turned.
        if (const int kind = dice.roll(4); kind == 1)
            way.setMirrorTrf({}, vecGetBasis(dice.roll(2)));
        else if (kind > 1)
            way.setToRotation({0, 0, 1}, dice.pick(std::array{90, 180, 270, 30}) * std::numbers::pi / 180);
        // The shift comes after the turn, so room 2 is at 300 along X, however it is turned.
        return Trf::translation({kRooms * number, 0, 0}) * way;
    }
    GroupChange rollChange(int number) {
        const std::string room = std::next(now.rooms.begin(), dice.roll(static_cast<int>(now.rooms.size())))->first;
        const std::string name = pickMember(now.rooms[room]);
        const int level = dice.roll(kNumLevels);
        // Twelve of sixteen rolls change an item, and the others a whole room or a level. If there
        // is no member to pick, it is the item change of kind 0.
        const int kind = name.empty() ? 0 : dice.roll(16);
        switch (kind) {
            case 12:
                // Levels are rolled low enough that the one a storey higher still exists.
                return placeGroup(room, kRoom + std::to_string(number), rollWay(number),
                                  dice.roll(kNumLevels - kLevelsPerStorey - 1));
            case 13:
                return moveGroup(room, Motion::roll(&dice, 5));
            case 14:
                return deleteGroup(room);
            case 15:
                return raiseLevelTo(level, rollLevel(&dice, level));
            default:
                return rollItemChange(room, name, kind);
        }
    }
};

}  // namespace

TrialOutcome tryGroups(int seed) {
    prepareRooms();
    return tryOut(GroupStory(seed), seed);
}
