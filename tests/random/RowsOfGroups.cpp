// Rows of groups. The row places the groups, and their phase and design option follow the first one's unless they were
// set on a single group. Members follow modifications of any group, and what one of them loses stays missing there
// only.
//
// Some rooms also have a wall or a slab that carries members of their group. It is in a second group of the same row,
// or in a second row, which then always changes together with the first one.
#include "Components.h"
#include "Gathra/ElementGroup.h"
#include "Groups.h"
#include "Motion.h"
#include "Repetition.h"
#include "Replico/BaseArray.h"
#include "RoomStory.h"
#include "Subjects.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <array>

namespace {

// Tries a row whose members are rooms, each a group with items like those of the others, against a
// formula for the result of changes. `RowState` adds members with numbers and settings to the
// rooms of `GroupState`. Each member names one room, so both lists must grow and shrink together.
// A change advances the state and does the same to the document, where copies appear and vanish,
// so `noteMembers` then gives the names of rooms and outer walls to the present elements.
// `RowStory` has the items drawn first, makes the rows in `finish` and rolls the changes.
enum Setting { Phase, Option, NumSettings };
constexpr const char* kSettingNames[] = {"phase", "option"};
constexpr const char *kRow = "row", *kRowOfWalls = "row of walls";
// Upwards, four rooms starting on level 0 are on levels 0, 2, 4 and 6, and three more levels above
// the last one reach 9, the highest there is.
constexpr int kMaxCount = 4;
constexpr double kRowSpacing = 100, kStorey = kLevelsPerStorey * kHalfStorey;

std::string nameOfValue(int setting, int value) { return kSettingNames[setting] + (" " + std::to_string(value)); }

struct Member {
    std::string room;
    int number = 0;  // there are gaps after deletions
    // Numbers for `nameOfValue`. Option 0 stands for none, as just options 1 and 2 are made.
    std::array<int, NumSettings> settings{};
    std::array<bool, NumSettings> isOwn{};  // differs from the first member's
};

// The members are in ascending order of their numbers, and the others follow the first one.
// `rooms` is sorted by name instead, so its order says nothing about the row.
struct RowState : GroupState {
    std::vector<Member> members;
    XYZ step;                             // in plan
    bool isUpwards = false;               // one room on each storey; the step is null
    std::vector<std::string> rows{kRow};  // in the order in which they are drawn and changed: walls first

    bool setCount(size_t count, const std::string& name);
    void remove(size_t member);
    void set(size_t member, Setting setting, int value);
    void setDistance(double distance);
    void moveFirst(const Trf& trf);
    void moveAll(const Trf& trf);
    void slideGroups(double along);  // beside their outer walls
    bool changeWalls(size_t member, const std::function<void(Room*)>& work);
    bool moveWalls(size_t member, const Trf& trf);
    // Also true if there is no outer wall, so callers that need one ask `hasWall` too.
    bool isWallGrouped() const { return rows.size() == 1; }
    bool hasWall(size_t member) const {
        return member < members.size() && rooms.at(members[member].room).items.contains(kOuterWall);
    }
    bool hasOwnInserts() const;  // on walls, but missing in the first group
    // From the first room. Upwards this is no motion, since the step is null and the rooms differ
    // in their levels instead.
    Trf getWayTo(const Member& member) const { return Trf::translation((member.number - members[0].number) * step); }
    bool isPossible() const;
    Findings expect() const;
};

using Change = RandomStory<RowState>::Change;

// ---- The formula ----------------------------------------------------------------------------------------------------

// New rooms are like the first one. They fill gaps left by deletions. False if a level isn't at the height of the step.
bool RowState::setCount(size_t count, const std::string& name) {
    // `i` starts at 0 in each call, so `name` must be new each time: `room 1` gives `room 1.0`,
    // `room 1.1` and so on. A name used before could replace a room that still exists.
    for (int i = 0; members.size() < count; ++i) {
        size_t at = 1;
        // Numbers 0 and 2 leave a gap at index 1, which is filled with number 1 before anything is
        // added at the end.
        while (at < members.size() && members[at].number == members[at - 1].number + 1)
            ++at;
        Member added = members[0];
        added.room = name + "." + std::to_string(i);
        added.number = members[at - 1].number + 1;
        added.isOwn = {};
        // Copied from the first room as it is now, so an item that it has lost is missing here
        // too.
        Room room = rooms.at(members[0].room);
        room.way = getWayTo(added) * room.way;
        if (const int rise = isUpwards ? kLevelsPerStorey * (added.number - members[0].number) : 0) {
            room.level += rise;
            // With the first room on level 0, number 1 rises by 2 levels, so levels 2 to 5 must be
            // 20 above levels 0 to 3. Otherwise the copy couldn't have the same shape. The state
            // is left half changed then.
            for (int i = room.level; i <= room.level + kLevelsPerStorey + 1; ++i)
                if (i >= kNumLevels || levels[i] - levels[i - rise] != kHalfStorey * rise)
                    return false;
        }
        rooms[added.room] = room;
        members.insert(members.begin() + static_cast<std::ptrdiff_t>(at), added);
    }
    while (members.size() > count)
        remove(members.size() - 1);
    return true;
}

void RowState::remove(size_t removed) {
    // Comes first, as the name of the room is read from the member.
    rooms.erase(members[removed].room);
    members.erase(members.begin() + static_cast<std::ptrdiff_t>(removed));
    // Another member may be the first now, so what differs from it is decided anew.
    for (Member& member : members)
        for (const Setting setting : {Phase, Option})
            member.isOwn[setting] = member.settings[setting] != members[0].settings[setting];
}

void RowState::set(size_t changed, Setting setting, int value) {
    members[changed].settings[setting] = value;
    // One loop is enough, as the first member has its final value before it starts. Each member
    // needs its old flag to decide whether it follows, and gets the new one afterwards.
    for (Member& member : members) {
        if (changed == 0 && !member.isOwn[setting])
            member.settings[setting] = value;
        member.isOwn[setting] = member.settings[setting] != members[0].settings[setting];
    }
}

void RowState::setDistance(double distance) {
    // `getWayTo` uses the new step from here on, while `before` takes back the old way. From 100
    // to 102 apart, number 2 goes back by 200 and forth by 204. The first room stays.
    const XYZ before = std::exchange(step, distance * step.unit());
    for (const Member& member : members) {
        Trf& way = rooms.at(member.room).way;
        way = getWayTo(member) * Trf::translation((members[0].number - member.number) * before) * way;
    }
}

void RowState::moveFirst(const Trf& trf) {
    for (const Member& member : members) {
        Trf& way = rooms.at(member.room).way;
        // Takes the room back by its way from the first one, does the motion there and returns. If
        // the first room turns, the others thus turn at their own places and not around the first
        // one. The step stays the same.
        way = getWayTo(member) * trf * getWayTo(member).invert() * way;
    }
}

void RowState::moveAll(const Trf& trf) {
    for (auto& [name, room] : rooms)
        room.way = trf * room.way;
    // A turned or mirrored row has another direction, which members added later have to follow.
    step = trf.mapVector(step);
}

// What only the others have on their walls stays there.
void RowState::slideGroups(double along) {
    const Room& first = rooms.at(members[0].room);
    // The other rooms slide as the first one does, in their own axes, while the outer walls stay.
    for (auto& [name, room] : rooms)
        for (auto& [item, placed] : room.items)
            if (item != kOuterWall && (placed.wall != kOuterWall || first.items.contains(item)))
                placed.place = Trf::translation(along * rooms.at(members[0].room).items.at(kOuterWall).place.getX()) *
                               placed.place;
}

// Walls in a row follow the first one, and those in groups follow each other.
bool RowState::changeWalls(size_t member, const std::function<void(Room*)>& work) {
    // With a row of walls, just the first wall can be changed, and the row passes that on.
    if (!hasWall(member) || (member > 0 && !isWallGrouped()))
        return false;
    for (auto& [name, room] : rooms)
        if (room.items.contains(kOuterWall))
            work(&room);
    return true;
}

// If everything in the groups was drawn on the wall, they move with it, and also those that have lost theirs.
bool RowState::moveWalls(size_t member, const Trf& trf) {
    const auto isOnWall = [](const auto& item) { return item.first == kOuterWall || item.second.wall == kOuterWall; };
    // Copied and judged before anything moves. The groups go along if the first room has nothing
    // but its wall and what this carries, and no other room has a loose item that the first one
    // lacks.
    const std::map<std::string, RoomItem> ofFirst = rooms.at(members[0].room).items;
    const bool areGroupsMoved =
        hasWall(0) && std::ranges::all_of(ofFirst, isOnWall) && std::ranges::all_of(rooms, [&](const auto& room) {
            return std::ranges::all_of(
                room.second.items, [&](const auto& item) { return ofFirst.contains(item.first) || isOnWall(item); });
        });
    if (!changeWalls(member, [&](Room* room) { room->moveItem(kOuterWall, trf); }))
        return false;
    // `moveItem` is for the wall and its inserts, so this is for what the outer wall doesn't carry
    // in this room.
    for (auto& [name, room] : rooms)
        for (auto& item : room.items)
            if (areGroupsMoved && !isOnWall(item))
                item.second.place = trf * item.second.place;
    return true;
}

bool RowState::hasOwnInserts() const {
    const std::map<std::string, RoomItem>& ofFirst = rooms.at(members[0].room).items;
    return std::ranges::any_of(rooms, [&](const auto& room) {
        return std::ranges::any_of(room.second.items, [&](const auto& item) {
            return item.second.wall == kOuterWall && !ofFirst.contains(item.first);
        });
    });
}

bool RowState::isPossible() const {
    // Level 6 is the highest possible for a room, as 6 + 3 = 9 is the last level.
    return GroupState::isPossible() && std::ranges::all_of(rooms, [](const auto& room) {
               return room.second.level + kLevelsPerStorey + 1 < kNumLevels;
           });
}

std::string nameOfSetting(const std::string& room, int setting) { return room + ", " + kSettingNames[setting]; }

Findings RowState::expect() const {
    Findings expected = GroupState::expect();
    for (const Member& member : members) {
        for (const Setting setting : {Phase, Option})
            expected.figures[nameOfSetting(member.room, setting)] = member.settings[setting];
        // Items in a group have its design option. Their phases get no figure here.
        for (const auto& [item, solids] : rooms.at(member.room).items)
            expected.figures[nameOfSetting(nameOfItem(member.room, item), Option)] = member.settings[Option];
    }
    return expected;
}

// ---- The document ---------------------------------------------------------------------------------------------------

double findSetting(const Site& site, const Element& element, Setting setting) {
    const ElementId value = setting == Phase ? element.getCreatedPhaseId() : element.getDesignOptionId();
    // No element is noted as `option 0`, so for that value an invalid id is the match. An unknown
    // phase or option gives -1, which no state expects.
    for (const int i : {0, 1, 2})
        if (const auto known = site.ids.find(nameOfValue(setting, i));
            known != site.ids.end() ? known->second == value : !value.isValid())
            return i;
    return -1;
}

Findings look(const Site& site) {
    Findings found = GroupState::look(site);
    const auto* row = site.get<BaseArray>(kRow);
    for (const auto& [id, name] : GroupState::listNames(site))
        if (const Element* element = site.doc->getElement(id); element && isRoomItem(*element))
            found.figures[nameOfSetting(name, Option)] = findSetting(site, *element, Option);
    // The first element of a member is the group of the room. A group for its outer wall comes
    // second and isn't looked at here.
    for (int i = 0; row && i < row->getCount(); ++i)
        for (const auto& [name, id] : site.ids)
            if (row->getMember(i)[0] == id)
                for (const Setting setting : {Phase, Option})
                    found.figures[nameOfSetting(name, setting)] = findSetting(site, *site.doc->getElement(id), setting);
    return found;
}

std::vector<BaseArray*> listRows(const Site& site, const RowState& state) {
    std::vector<BaseArray*> rows;
    // A missing row is null in the list, which has to be checked before its members are read.
    for (const std::string& name : state.rows)
        rows.push_back(site.get<BaseArray>(name));
    return rows;
}
// The group of the room and that of its outer wall, or this wall itself.
std::vector<ElementId> listMember(const Site& site, const RowState& state, size_t member) {
    std::vector<ElementId> ids;
    for (const BaseArray* row : listRows(site, state))
        for (const ElementId id : row->getMember(static_cast<int>(member)))
            ids.push_back(id);
    return ids;
}

Err noteMembers(Site& site, const RowState& state) {
    // Checked first, as the lines below read members by index from each row.
    for (const BaseArray* row : listRows(site, state))
        if (!row || row->getCount() != static_cast<int>(state.members.size()))
            return Err_Failure;
    for (size_t i = 0; i < state.members.size(); ++i) {
        const std::string& room = state.members[i].room;
        site.noteId(room, site.get<BaseArray>(kRow)->getMember(static_cast<int>(i))[0]);
        for (const ElementId id : listMember(site, state, i))
            for (const ElementId part : listParts(*site.doc->getElement(id)))
                if (id != site.ids[room] && site.doc->getElementAs<HostObj>(part))
                    site.noteId(nameOfItem(room, kOuterWall), part);
    }
    return Err_Success;
}

void drawRow(Site& site, const RowState& state) {
    groupItems(site, "room 0");
    site.change([&] {
        // Set before the rows are made, so that the members can start with phase 0, as in
        // `RowState`.
        site.get("room 0")->setPhaseCreated_(site.ids.at(nameOfValue(Phase, 0)));
        const Element* wall = getItem(site, "room 0", kOuterWall);
        for (const std::string& row : state.rows) {
            // The story lists the row of walls just for rooms with an outer wall, so `wall` is
            // needed there and not for the other row.
            Arr<ElementId> repeated{row == kRow ? site.ids["room 0"] : wall->getId()};
            // The wall gets a group of its own, which comes after that of the room. `noteMembers`
            // and `look` rely on this order, as they take the first element for the room.
            if (wall && state.isWallGrouped())
                repeated.push_back(ElementGroup::create(site.doc.get(), {wall->getId()}, "Wall")->getId());
            site.note(row, BaseArray::create(site.doc.get(), repeated,
                                             Trf::translation(state.isUpwards ? XYZ(0, 0, kStorey) : state.step),
                                             static_cast<int>(state.members.size())));
        }
        site.expect(noteMembers(site, state), "drawing the rows");
    });
}

// ---- Changes --------------------------------------------------------------------------------------------------------

// `apply` is only called if all rows exist.
Change changeRows(const std::string& name, const std::function<bool(RowState*)>& advance,
                  const std::function<Err(Site&, const RowState& before)>& apply) {
    return {name, advance, [=](Site& site, const RowState& before) {
                if (std::ranges::count(listRows(site, before), nullptr))
                    return Err_NotFound;
                // The names belong to the state after the change, in which members may have been
                // added or deleted, while `apply` works with the ids noted before it.
                RowState after = before;
                advance(&after);
                const Err err = apply(site, before);
                return err ? err : noteMembers(site, after);
            }};
}
Change changeEachRow(const std::string& name, const std::function<bool(RowState*)>& advance,
                     const std::function<Err(BaseArray*)>& apply) {
    return changeRows(name, advance, [=](Site& site, const RowState& before) {
        // If the first row fails, the second one isn't tried.
        for (BaseArray* row : listRows(site, before))
            if (const Err err = apply(row))
                return err;
        return Err_Success;
    });
}

Change setCount(int count, const std::string& name) {
    return changeEachRow(
        std::to_string(count) + " rooms",
        [=](RowState* state) { return state->setCount(static_cast<size_t>(count), name); },
        [=](BaseArray* row) { return row->setCount(count); });
}

Change setDistance(double distance) {
    return changeEachRow(
        AString::format("%g apart", distance).c_str(),
        [=](RowState* state) {
            // A null step has no direction, so it can't get another length.
            if (state->isUpwards)
                return false;
            state->setDistance(distance);
            return true;
        },
        [=](BaseArray* row) { return setNumber(row, ARRAY_DISTANCE, distance); });
}

Change remove(size_t member) {
    return changeRows(
        "room " + std::to_string(member) + " deleted",
        [=](RowState* state) {
            if (member >= state->members.size() || state->members.size() < 3)
                return false;
            state->remove(member);
            return true;
        },
        [=](Site& site, const RowState& before) {
            const std::vector<ElementId> deleted = listMember(site, before, member);
            // The members of the groups are listed along with them, so that they are deleted too.
            site.doc->deleteElementsAndChildren(withMembersOfGroups(site.doc.get(), {deleted.begin(), deleted.end()}));
            return Err_Success;
        });
}

Change move(const Motion& motion, bool isWhole) {
    return changeRows((isWhole ? "rows: " : "first room: ") + motion.getName(),
                      [=](RowState* state) {
                          if (!isWhole && motion.kind == Motion::Mirrored && state->hasOwnInserts())
                              return false;  // they aren't mirrored
                          (state->*(isWhole ? &RowState::moveAll : &RowState::moveFirst))(motion.getTransform());
                          return true;
                      },
                      [=](Site& site, const RowState& before) {
                          std::vector<ElementId> moved;
                          for (const std::string& row : before.rows)
                              moved.push_back(site.ids.at(row));
                          // For the first room, its group and its outer wall move together in one
                          // call, even if they are in different rows.
                          return motion.apply(site.doc.get(), isWhole ? moved : listMember(site, before, 0));
                      });
}

// What a copy has lost is missing only there.
Change lose(const std::string& room, const std::string& item) {
    const GroupChange change = loseItem(room, item);
    return {change.name,
            [=](RowState* state) {
                // A later room can lose its outer wall if this is in a group. The first room's
                // wall is the model for the others, and walls in a row of their own aren't in a
                // group that could miss one.
                const bool isRepeated = state->members[0].room == room || !state->isWallGrouped();
                return (item != kOuterWall || !isRepeated) && change.advance(state);
            },
            change.apply};
}

Change slideGroups(double along) {
    return changeRows(
        AString::format("first group slides by %g", along).c_str(),
        [=](RowState* state) {
            if (!state->hasWall(0))
                return false;
            state->slideGroups(along);
            return true;
        },
        [=](Site& site, const RowState& before) {
            const std::string& name = before.members[0].room;
            const Room& room = before.rooms.at(name);
            // The x axis of the wall is given within its room, so the way of the room turns it
            // into a direction in the building. Just the first group is moved here, and the others
            // follow it.
            const XYZ way = along * room.way.mapVector(room.items.at(kOuterWall).place.getX());
            return transformElements(site.doc.get(), {site.ids.at(name)}, Trf::translation(way));
        });
}

// Rows hold their groups, but not the members of these.
Err checkFreedom(Site& site, Err err) {
    // Counts as a failure of the trial, and is still returned like other errors.
    if (err == Err_Forbidden)
        site.fail("members can't be changed");
    return err;
}

Change changeWall(size_t member, const std::string& what, const std::function<bool(RowState*)>& advance,
                  const std::function<Err(Site&, const Trf& place, const RoomItem&, Element*)>& apply) {
    return changeRows("wall of room " + std::to_string(member) + " " + what, advance,
                      [=](Site& site, const RowState& before) {
                          // Taken from the state before the change, so `apply` gets the old place
                          // of the room and the old values of the wall.
                          const std::string& name = before.members[member].room;
                          Element* wall = getItem(site, name, kOuterWall);
                          const Room& room = before.rooms.at(name);
                          const auto work = [&] {
                              return apply(site, room.getPlace(before.levels), room.items.at(kOuterWall), wall);
                          };
                          return wall ? checkFreedom(site, site.changeInGroup(wall->getGroupId(), work)) : Err_NotFound;
                      });
}

Change moveWall(size_t member, const Motion& motion) {
    return changeWall(
        member, motion.getName(), [=](RowState* state) { return state->moveWalls(member, motion.getTransform()); },
        [=](Site& site, const Trf& place, const RoomItem&, const Element* wall) {
            // `moveWalls` uses the motion in the axes of the room, so the document needs it at the
            // place of the room.
            return motion.within(place).apply(site.doc.get(), {wall->getId()});
        });
}

Change changeWallType(size_t member) {
    return changeWall(
        member, "gets the other type",
        [=](RowState* state) {
            return state->changeWalls(
                member, [](Room* room) { room->setType(kOuterWall, 1 - room->items.at(kOuterWall).type); });
        },
        [](Site& site, const Trf&, const RoomItem& item, Element* wall) {
            // `item` is from before the change, so this is the same switch as in the state: type 0
            // becomes 1.
            return setTypeOf(site, wall, item.kind, 1 - item.type);
        });
}

Change setWallHeight(size_t member, double height) {
    return changeWall(
        member, AString::format("is %g high", height).c_str(),
        [=](RowState* state) {
            return state->changeWalls(member, [=](Room* room) { room->setHeight(kOuterWall, height); });
        },
        [=](Site&, const Trf&, const RoomItem& item, Element* wall) { return setValueOf(wall, item.kind, height); });
}

Change set(size_t member, Setting setting, int value) {
    return changeRows(
        AString::format("%s of room %d is %d", kSettingNames[setting], static_cast<int>(member), value).c_str(),
        [=](RowState* state) {
            if (member >= state->members.size() || state->hasWall(member))
                return false;  // what is in a wall has its phase
            state->set(member, setting, value);
            return true;
        },
        [=](Site& site, const RowState& before) {
            Element* group = site.get(before.members[member].room);
            const auto known = site.ids.find(nameOfValue(setting, value));
            // Option 0 isn't noted, so it becomes the invalid id, which `findSetting` reads as no
            // option.
            const ElementId id = known == site.ids.end() ? ElementId() : known->second;
            if (setting == Phase)
                group->setPhaseCreated_(id);
            else
                group->setDesignOptionId(id);
            return Err_Success;
        });
}

Change raise(int level, double height) {
    return {AString::format("level %d at %g", level, height).c_str(),
            [=](RowState* state) { return std::exchange(state->levels[level], height) != height; },
            [=](Site& site, const RowState&) { return raiseLevel(site, level, height); }};
}

// ---- The story ------------------------------------------------------------------------------------------------------

struct RowStory : RoomStory<RowState> {
    explicit RowStory(int seed) : RoomStory(seed) {
        // Rolled before the levels, as a row upwards needs equal storeys: `setCount` refuses
        // copies at other heights.
        start.isUpwards = dice.roll(3) == 0;
        start.levels = rollLevels(&dice, start.isUpwards);
        start.rooms["room 0"] = {};
        if (dice.flip()) {
            RoomItem wall = rollItem(&dice, dice.roll(3) ? RoomItem::Wall : RoomItem::Slab, {0, -20, 0});
            // `rollItemFor` and `pickMember` know the outer wall by this length.
            wall.length = kOuterLength;
            start.rooms["room 0"].items[kOuterWall] = wall;
            if (dice.flip())
                start.rows.insert(start.rows.begin(), kRowOfWalls);
        }
        start.members = {{"room 0"}};
        start.step = start.isUpwards ? XYZ() : XYZ(kRowSpacing, 0, 0);
        // Comes before the items, because `addPiece` enters them in the rooms that exist then.
        start.setCount(2 + dice.roll(2), "room 1");
        // `start` keeps just the rooms and their outer walls. The pieces and changes below go into
        // `now`.
        now = start;
        for (const size_t count = 1 + dice.roll(4); pieces.size() < count;)
            addPiece();
        setting = start.isUpwards ? "upwards" : "in plan";
        if (now.hasWall(0))
            setting += start.isWallGrouped() ? ", each wall in a second group" : ", walls in a second row";
        begin = [state = start](Site& site) {
            openRooms(site, state.levels);
            site.change([&] {
                drawOuterWall(site, "room 0", state.rooms.at("room 0"), state.levels);
                auto* set = Drawing(site.doc.get()).draw(new DesignOptionSet(site.doc.get(), "Layout"));
                for (const int option : {1, 2})
                    site.note(nameOfValue(Option, option), set->addOption(nameOfValue(Option, option).c_str()));
            });
        };
        // Comes after the pieces, so that the group repeated by the row has the items in it.
        finish = [state = start](Site& site) { drawRow(site, state); };
        expect = [](const RowState& state) { return state.expect(); };
        look = ::look;
        listNames = GroupState::listNames;
        // The name is for rooms that the change may add. It grows with the changes, which keeps
        // these rooms apart from earlier ones, and `room 1` was used above.
        while (changes.size() < 10)
            addChange(rollChange("room " + std::to_string(changes.size() + 2)));
    }

    Motion rollWallMotion() {
        Motion motion = Motion::roll(&dice, 2);
        // Outer walls aren't mirrored, so such a roll becomes a turn.
        if (motion.kind == Motion::Mirrored)
            motion.kind = Motion::Turned;
        return motion;
    }
    Change onEachRow(Change change) const {
        // With a second row, the count or distance is set once in each, which takes two calls.
        change.isOneCall = start.rows.size() == 1;
        return change;
    }
    Change rollChange(const std::string& nextRoom) {
        const size_t member = dice.flip() ? 0 : dice.roll(static_cast<int>(now.members.size()));
        const std::string& room = now.members[member].room;
        const std::string name = pickMember(now.rooms[room]);
        const int level = dice.roll(kNumLevels);
        // A room with nothing but its outer wall gets an item. Kinds 24 to 30 need the outer wall
        // of the first room. Kinds 0 to 11 are those of `rollItemChange`, except 4, where `lose`
        // has conditions of its own.
        const int kind = name.empty() ? 0 : dice.roll(now.hasWall(0) ? 31 : 24);
        switch (kind) {
            case 4:
                return lose(room, dice.flip() ? name : kOuterWall);
            case 12:
            case 13:
                return move(Motion::roll(&dice, 5), false);
            case 14:
                return move(Motion::roll(&dice, 5), true);
            case 15:
                return remove(member);
            case 16:
            case 17:
                return onEachRow(setCount(2 + dice.roll(kMaxCount - 1), nextRoom));
            case 18:
                return onEachRow(setDistance(kRowSpacing + dice.roll(3)));
            case 19:
            case 20:
                // The first room gets 0 or 1 and the others get 2, so that their phase normally
                // differs from the first one's and has to remain when that changes.
                return set(member, Phase, member == 0 ? dice.roll(2) : 2);
            case 21:
            case 22:
                return set(member, Option, member == 0 ? dice.roll(2) : 2);
            case 23:
                return raise(level, rollLevel(&dice, level));
            case 24:
                return slideGroups(0.5 * (dice.roll(7) - 3));
            case 25:
            case 26:
            case 27:
                return moveWall(member, rollWallMotion());
            case 28:
            case 29:
                return changeWallType(member);
            case 30:
                // Kind 30 isn't rolled unless the first room has an outer wall, so `at` finds it.
                // It may be a slab, which has other values.
                return setWallHeight(member,
                                     rollValue(&dice, now.rooms[now.members[0].room].items.at(kOuterWall).kind));
            default: {
                const GroupChange change = rollItemChange(room, name, kind);
                return {change.name, change.advance, [=](Site& site, const RowState& state) {
                            // The row must leave the members of its groups free, so a refusal is a
                            // failure here too.
                            return checkFreedom(site, change.apply(site, state));
                        }};
            }
        }
    }
};

}  // namespace

TrialOutcome tryRowsOfGroups(int seed) {
    prepareRooms();
    return tryOut(RowStory(seed), seed);
}
