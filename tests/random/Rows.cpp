// Rows whose members have settings of their own. These remain when the first member changes, which all others otherwise
// follow.
#include "Components.h"
#include "Ductory/MEPCurve.h"
#include "Instances/FamilyInstance.h"
#include "Motion.h"
#include "Replico/BaseArray.h"
#include "RoomItems.h"
#include "Subjects.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <array>

namespace {

// Tries two rows of single items against a formula for the place, size, type, phase and height of
// their members. `RowStory` rolls the rows and then changes, which pair a function that advances
// the `State` with one that does the same to the document. `expect` turns a state into solids and
// phases, and `look` reads these from the document under the same names. Members are found by
// index, while their numbers tell how many steps they are from the first. A state may be left half
// changed when advancing it returns false, so this is tried on a copy.
enum Setting { Value, Type, Phase, Height, NumSettings };
// Rows that have a wall for each member get this many walls at once, so that later members find
// theirs.
constexpr int kMaxCount = 5;  // of members
constexpr double kSpacing = 14;
constexpr const char* kSettingNames[] = {"value", "type", "phase", "height"};

// Members are kept in ascending order of their numbers. Index 0 is the first member, which the
// others follow.
struct Member {
    int number = 0;  // there are gaps after deletions
    Trf place = {};  // without its own height
    std::array<double, NumSettings> settings{};
    std::array<bool, NumSettings> isOwn{};  // differs from the first member's
};

struct Row {
    // What carries the members: nothing, one wall for the whole row, or the wall with the member's
    // number.
    enum Walls { None, One, OneForEach };

    RoomItem::Kind kind = RoomItem::Desk;
    Walls walls = None;
    std::vector<Member> members;
    // From one number to the next, so it counts twice across a gap of one member.
    XYZ step;

    bool has(Setting setting) const;
    void set(size_t member, Setting setting, double value);
    void transform(const Trf& trf);
    void addMember();
    void setCount(size_t count);
    void remove(size_t member);
    void setDistance(double distance);
    RoomItem getItem(const std::string& name, const Member& member) const;
};

struct State {
    std::vector<double> levels;
    std::map<std::string, RoomItem> walls;
    std::map<std::string, Row> rows;

    Room makeRoom() const;
    bool isPossible() const;
    Findings expect() const;
};

using Change = RandomStory<State>::Change;

// By index, so a name passes to the next member when one is deleted.
std::string nameOfMember(const std::string& row, size_t member) { return row + "/" + std::to_string(member); }
std::string nameOfWall(const std::string& row) { return "wall of " + row; }
// Here `member` is the number of the member, which stays the same after deletions.
std::string nameOfWall(const std::string& row, size_t member) { return nameOfMember(nameOfWall(row), member); }
std::string nameOfPhase(double phase) { return AString::format("phase %g", phase).c_str(); }

// ---- The formula ----------------------------------------------------------------------------------------------------

// Inserts have the phase of their wall.
bool Row::has(Setting setting) const {
    // The last line is for types. Posts have neither a value nor a type to set, roofs no value,
    // and pipes no type.
    return setting == Phase    ? walls == None
           : setting == Height ? kind == RoomItem::Desk || kind == RoomItem::Window
           : setting == Value  ? kind != RoomItem::Post && kind != RoomItem::Roof
                               : kind != RoomItem::Post && kind != RoomItem::Pipe;
}

// A new value for the first member goes to those that have none of their own. If the first has
// phase 0 and another its own phase 2, setting the first to 1 leaves that one at 2.
void Row::set(size_t changed, Setting setting, double value) {
    members[changed].settings[setting] = value;
    if (changed == 0)
        for (Member& member : members)
            if (!member.isOwn[setting])
                member.settings[setting] = value;
    // Comes after the loop above, which needs the old flags. A member whose value now equals the
    // first's follows it again.
    for (Member& member : members)
        member.isOwn[setting] = member.settings[setting] != members[0].settings[setting];
}

void Row::transform(const Trf& trf) {
    for (Member& member : members)
        member.place = trf * member.place;
    // The step is a direction, so it turns with the row but ignores the translation.
    step = trf.mapVector(step);
}

// In the first gap left by a deletion, otherwise at the end.
void Row::addMember() {
    // With numbers 0, 1 and 3, this stops at index 2 and the new member gets number 2. Numbers
    // missing before the first member aren't filled, as the search starts after it.
    size_t at = 1;
    while (at < members.size() && members[at].number == members[at - 1].number + 1)
        ++at;
    // The copy has the first member's settings and none of its own, even in a gap where the
    // deleted member differed.
    Member added = members[0];
    added.number = members[at - 1].number + 1;
    added.place = Trf::translation((added.number - members[0].number) * step) * added.place;
    members.insert(members.begin() + static_cast<std::ptrdiff_t>(at), added);
}
void Row::setCount(size_t count) {
    while (members.size() < count)
        addMember();
    // Cuts from the end, whatever settings the last members have. The first one stays unless
    // `count` is 0, so the flags of the others remain right.
    members.resize(count);
}

// The next one replaces the first. The others stay as they are.
void Row::remove(size_t removed) {
    members.erase(members.begin() + static_cast<std::ptrdiff_t>(removed));
    // The flags are relative to the first member. If one with phase 2 takes its place, those with
    // phase 0 now count as having their own.
    for (Member& member : members)
        for (const Setting setting : {Value, Type, Phase, Height})
            member.isOwn[setting] = member.settings[setting] != members[0].settings[setting];
}

void Row::setDistance(double distance) {
    const XYZ now = distance * step.unit();
    // The first member stays. From 5 to 5.2 apart, the member three numbers after it moves by 0.6.
    // This needs the old step, so the new one is stored afterwards.
    for (Member& member : members)
        member.place = Trf::translation((member.number - members[0].number) * (now - step)) * member.place;
    step = now;
}

RoomItem Row::getItem(const std::string& name, const Member& member) const {
    // The height is added along the z axis of the room, whatever way the item is turned. The
    // fields after `wall` keep their defaults, so the length is 10.
    return {kind, static_cast<int>(member.settings[Type]), member.settings[Value],
            Trf::translation({0, 0, member.settings[Height]}) * member.place,
            walls == None ? "" : nameOfWall(name, walls == One ? 0 : member.number)};
}

Room State::makeRoom() const {
    Room room;
    room.items = walls;
    for (const auto& [name, row] : rows)
        for (size_t i = 0; i < row.members.size(); ++i)
            room.items[nameOfMember(name, i)] = row.getItem(name, row.members[i]);
    return room;
}

// A new member whose wall has been moved may be in front of it, or inside.
bool isOnFace(const Room& room, const RoomItem& item, const RoomItem& first) {
    // Measured along y of the wall that carries the sign, so that signs on walls in different
    // places can be compared.
    const auto getDistance = [&](const RoomItem& sign) {
        return room.items.at(sign.wall).place.invert().mapPoint(sign.place.getOrigin()).y;
    };
    // A missing wall means false. If the first of five is deleted, for example, the next new
    // member gets number 5, but the walls end at 4. The first member is checked before the others,
    // so its wall is known to exist when they are compared with it.
    return item.wall.empty() || (room.items.contains(item.wall) && almostEqual(getDistance(item), getDistance(first)));
}

bool State::isPossible() const {
    const Room room = makeRoom();
    for (const auto& [name, row] : rows)
        for (const Member& member : row.members)
            if (!isOnFace(room, row.getItem(name, member), row.getItem(name, row.members[0])))
                return false;
    std::vector<XYZ> taken;
    return std::ranges::all_of(room.items, [&](const auto& item) {
        if (!item.second.wall.empty())
            return room.items.contains(item.second.wall) && room.isInWall(item.first);
        const XYZ middle = item.second.getMiddle();
        taken.push_back(middle);
        // Compares with those before it and leaves out the last, which is the item itself.
        // Neighbours 14 apart pass, and anything nearer than 11 fails.
        return std::ranges::none_of(taken.begin(), taken.end() - 1,
                                    [&](const XYZ& other) { return vecDist2d(other, middle) < 11; });
    });
}

Findings State::expect() const {
    Findings expected = makeRoom().expect(levels);
    // Walls get no figure for their phase, and `look` skips them too.
    for (const auto& [name, row] : rows)
        for (size_t i = 0; i < row.members.size(); ++i)
            expected.figures[nameOfMember(name, i) + ", phase"] = row.members[i].settings[Phase];
    return expected;
}

// ---- The document ---------------------------------------------------------------------------------------------------

Element* getMember(const Site& site, const std::string& row, size_t index) {
    const auto* array = site.get<BaseArray>(row);
    const auto member = static_cast<int>(index);
    return array && member < array->getCount() && array->getMember(member).size() == 1
               ? site.doc->getElement(array->getMember(member)[0])
               : nullptr;
}

std::map<ElementId, std::string> listNames(const Site& site) {
    std::map<ElementId, std::string> names;
    for (const auto& [name, id] : site.ids)
        if (const auto* row = site.get<BaseArray>(name))
            for (int i = 0; i < row->getCount(); ++i)
                names[row->getMember(i).empty() ? ElementId() : row->getMember(i)[0]] = nameOfMember(name, i);
        else if (name.starts_with(nameOfWall("")))
            names[id] = name;
    return names;
}

Findings look(const Site& site) {
    const std::map<ElementId, std::string> names = listNames(site);
    Findings found;
    // Goes through the whole document rather than the known names, so that an item left over or
    // made by mistake also appears in the findings. Such items share one entry.
    for (const ElementId id : site.doc->getAllElementIds()) {
        const Element* element = site.doc->getElement(id);
        if (!isRoomItem(*element))
            continue;
        const auto known = names.find(id);
        const std::string name = known == names.end() ? "something else" : known->second;
        found.solids[name] = findItemSolids(*element);
        if (!name.starts_with(nameOfWall("")))
            for (const double phase : {0, 1, 2})
                if (element->getCreatedPhaseId() == site.ids.at(nameOfPhase(phase)))
                    found.figures[name + ", phase"] = phase;
    }
    return found;
}

Err apply(const Site& site, Element* element, RoomItem::Kind kind, const Member& before, Setting setting,
          double value) {
    switch (setting) {
        case Value:
            return setValueOf(element, kind, value);
        case Type:
            return setTypeOf(site, element, kind, static_cast<int>(value));
        case Phase:
            element->setPhaseCreated_(site.ids.at(nameOfPhase(value)));
            return Err_Success;
        // The parameter may also contain the height of the place itself, so the new height is
        // added as a difference. If it reads 3.25 with a height of 0.25, a height of 0.6 makes it
        // 3.6.
        default: {
            const ElementId param =
                kind == RoomItem::Window ? INSTANCE_SILL_HEIGHT_PARAM : INSTANCE_FREE_HOST_OFFSET_PARAM;
            EarlierCalls::settle(site.doc.get());  // the first member may have got another height
            const Owner<ParameterValue> now = element->getParameterValue(param);
            return now && now->isDouble() ? setNumber(element, param, now->asDouble() + value - before.settings[Height])
                                          : Err_NotApplicable;
        }
    }
}

// The walls are drawn first, as many as the longest row needs.
void drawRow(Site& site, const State& state, const std::string& name) {
    const Row& row = state.rows.at(name);
    const Room room = state.makeRoom();
    for (const auto& [wall, item] : state.walls)
        if (wall.starts_with(nameOfWall(name)))
            site.note(wall, drawItem(site, room, state.levels, item, nullptr));
    // Just the first member is drawn as an item. The row makes the others from it, which is enough
    // because they have no settings of their own yet.
    const RoomItem first = row.getItem(name, row.members[0]);
    const Element* drawn =
        drawItem(site, room, state.levels, first, first.wall.empty() ? nullptr : site.get(first.wall));
    const BaseArray* array = drawn ? BaseArray::create(site.doc.get(), {drawn->getId()}, Trf::translation(row.step),
                                                       static_cast<int>(row.members.size()))
                                   : nullptr;
    if (!array)
        site.fail(name + " not drawn");
    site.note(name, array);
}

// ---- Changes --------------------------------------------------------------------------------------------------------

Change changeRow(const std::string& name, const std::string& what, const std::function<bool(Row*)>& advance,
                 const std::function<Err(Site&, const Row&, BaseArray*)>& apply) {
    // Finds the row for both functions. If it doesn't exist, the state refuses the change, and the
    // document reports that nothing was found.
    return {name + ": " + what,
            [=](State* state) {
                const auto row = state->rows.find(name);
                return row != state->rows.end() && advance(&row->second);
            },
            [=](Site& site, const State& before) {
                auto* array = site.get<BaseArray>(name);
                return array ? apply(site, before.rows.at(name), array) : Err_NotFound;
            }};
}

Change set(const std::string& name, size_t member, Setting setting, double value) {
    return changeRow(
        name, AString::format("%s of %d is %g", kSettingNames[setting], static_cast<int>(member), value).c_str(),
        [=](Row* row) {
            if (member >= row->members.size() || row->members[member].settings[setting] == value || !row->has(setting))
                return false;
            row->set(member, setting, value);
            return true;
        },
        [=](Site& site, const Row& before, const BaseArray*) {
            Element* element = getMember(site, name, member);
            return element ? apply(site, element, before.kind, before.members[member], setting, value) : Err_NotFound;
        });
}

Change moveRow(const std::string& name, const XYZ& way, bool isWhole) {
    return changeRow(
        name, AString::format("%s moved by (%g %g)", isWhole ? "row" : "first member", way.x, way.y).c_str(),
        [=](Row* row) {
            // The forecast is the same for the whole row and its first member, as the others
            // follow that one. A row in a wall can move along x but not out of the wall.
            row->transform(Trf::translation(way));
            return row->walls == Row::None || way.y == 0;
        },
        [=](Site& site, const Row&, const BaseArray* array) {
            const Element* moved = isWhole ? array : getMember(site, name, 0);
            return moved ? transformElements(site.doc.get(), {moved->getId()}, Trf::translation(way)) : Err_NotFound;
        });
}

Change transformRow(const std::string& name, const Motion& motion) {
    return changeRow(
        name, motion.getName(),
        [=](Row* row) {
            row->transform(motion.getTransform());
            // Rows with walls aren't turned or mirrored, as this would take the members out of
            // them.
            return row->walls == Row::None;
        },
        [=](Site& site, const Row&, const BaseArray* array) { return motion.apply(site.doc.get(), {array->getId()}); });
}

Change remove(const std::string& name, size_t member) {
    return changeRow(
        name, std::to_string(member) + " deleted",
        [=](Row* row) {
            // At least two members have to remain.
            if (member >= row->members.size() || row->members.size() < 3)
                return false;
            row->remove(member);
            return true;
        },
        [=](Site& site, const Row&, const BaseArray*) {
            const Element* element = getMember(site, name, member);
            if (!element)
                return Err_NotFound;
            site.doc->deleteElementAndChildren(element->getId());
            return Err_Success;
        });
}

Change setCount(const std::string& name, int count) {
    return changeRow(
        name, std::to_string(count) + " members",
        [=](Row* row) {
            row->setCount(static_cast<size_t>(count));
            return true;
        },
        [=](Site&, const Row&, BaseArray* array) { return array->setCount(count); });
}

Change setDistance(const std::string& name, double distance) {
    return changeRow(
        name, AString::format("%g apart", distance).c_str(),
        [=](Row* row) {
            row->setDistance(distance);
            // Walls don't follow a new distance, so members that have a wall each would end up
            // away from theirs.
            return row->walls != Row::OneForEach;
        },
        [=](Site&, const Row&, BaseArray* array) { return setNumber(array, ARRAY_DISTANCE, distance); });
}

// With everything in it or on it. The others follow the first member along their walls.
Change moveWall(const std::string& wall, const XYZ& way) {
    return {AString::format("%s moved by (%g %g)", wall.c_str(), way.x, way.y).c_str(),
            [=](State* state) {
                const auto moved = state->walls.find(wall);
                if (moved == state->walls.end())
                    return false;
                moved->second.place = Trf::translation(way) * moved->second.place;
                for (auto& [name, row] : state->rows) {
                    const bool isOfFirst = row.getItem(name, row.members[0]).wall == wall;
                    // If wall 0 moves by (0.25, 0.5), the sign on it moves with it, while the
                    // signs on the other walls move by 0.25 along x and keep their distance from
                    // their own faces.
                    for (Member& member : row.members)
                        if (row.getItem(name, member).wall == wall) {
                            member.place = Trf::translation(way) * member.place;
                            if (!isOfFirst && way.x != 0)
                                return false;  // it would only stay there until the first member changes
                        } else if (isOfFirst)
                            member.place = Trf::translation({way.x, 0, 0}) * member.place;
                }
                return true;
            },
            [=](Site& site, const State&) {
                const Element* element = site.get(wall);
                return element ? transformElements(site.doc.get(), {element->getId()}, Trf::translation(way))
                               : Err_NotFound;
            }};
}

Change raise(int level, double height) {
    return {AString::format("level %d at %g", level, height).c_str(),
            [=](State* state) { return std::exchange(state->levels[level], height) != height; },
            [=](Site& site, const State&) { return raiseLevel(site, level, height); }};
}

// ---- The story ------------------------------------------------------------------------------------------------------

struct RowStory : RandomStory<State> {
    Dice dice;
    State now;  // after all changes so far

    explicit RowStory(int seed) : dice(seed) {
        start.levels = rollLevels(&dice, false);
        for (const int number : {0, 1})
            addRow(number);
        now = start;
        // `start` stays without rows. The pieces add them to a state, here in the order in which
        // they were made.
        for (const Piece& piece : pieces)
            piece.enter(&now);
        begin = [levels = start.levels](Site& site) { openRooms(site, levels); };
        expect = [](const State& state) { return state.expect(); };
        look = ::look;
        listNames = ::listNames;
        // Refused changes don't count, so this rolls on until ten are possible.
        while (changes.size() < 10)
            addChange();
    }

    void addRow(int number) {
        constexpr const char* kNames[] = {"desks", "walls", "windows", "signs", "slabs",
                                          "beams", "pipes", "posts",   "roofs"};
        Row row;
        row.kind = static_cast<RoomItem::Kind>(dice.roll(9));
        const std::string name = kNames[row.kind] + (" " + std::to_string(number));
        const XYZ corner(0, 100 * number, 0);
        RoomItem first = rollItem(&dice, row.kind, corner);
        row.step = {kSpacing, 0, 0};
        std::map<std::string, RoomItem> walls;
        if (row.kind == RoomItem::Sign || row.kind == RoomItem::Window) {
            row.walls = row.kind == RoomItem::Window || dice.flip() ? Row::One : Row::OneForEach;
            // In a shared wall the first member is 4 from the end, so a fifth one is at 4 + 4 * 5
            // = 24 of 30. With a wall each, the step leads from wall to wall.
            row.step = row.walls == Row::One ? XYZ(5, 0, 0) : XYZ(0, kSpacing, 0);
            for (int i = 0; i < (row.walls == Row::One ? 1 : kMaxCount); ++i) {
                RoomItem wall = rollItem(&dice, RoomItem::Wall, corner + i * row.step);
                wall.length = 30;
                wall.type = 0;
                walls[nameOfWall(name, i)] = wall;
            }
            Room room;
            room.items = walls;
            putInWall(room, nameOfWall(name, 0), 4, &first);
            first.type = 0;
        }
        Member member;
        member.place = first.place;
        // In the order of `Setting`. The height starts at 0, as the place already contains what
        // was rolled.
        member.settings = {first.value, 1.0 * first.type, 0, 0};
        row.members = {member};
        row.setCount(2 + dice.roll(2));
        const auto enter = [=](State* state) {
            state->rows[name] = row;
            state->walls.insert(walls.begin(), walls.end());
        };
        // Contains no other row, so the drawing of this one doesn't depend on them.
        State drawn = start;
        enter(&drawn);
        pieces.push_back({.name = name, .draw = [=](Site& site) { drawRow(site, drawn, name); }, .enter = enter});
    }
    void addChange() {
        Change change = rollChange();
        // The stored function includes the check, so it also holds when the change is advanced
        // again later.
        change.advance = [advance = change.advance](State* state) { return advance(state) && state->isPossible(); };
        if (State next = now; change.advance(&next)) {
            now = next;
            changes.push_back(std::move(change));
        }
    }
    // Later members get values that the rolls for the first one avoid, such as type 2 instead of 0
    // or 1, phase 2 instead of 1, or 0.1 more height. This way they get settings of their own
    // rather than matching the first by chance.
    double rollSetting(const Row& row, size_t member, Setting setting) {
        const bool isFirst = member == 0;
        switch (setting) {
            case Value:
                return rollValue(&dice, row.kind) + (isFirst ? 0 : 0.02);
            case Type:
                // Windows have two types, so the first gets 0 and the others get 1.
                return row.kind == RoomItem::Window ? !isFirst : isFirst ? dice.roll(2) : 2;
            case Phase:
                return isFirst ? 1 : 2;
            default:
                return 0.25 * dice.roll(3) + (isFirst ? 0 : 0.1);
        }
    }
    Change rollChange() {
        const auto row = std::next(now.rows.begin(), dice.roll(static_cast<int>(now.rows.size())));
        const std::string& name = row->first;
        // The first member has an extra chance, since the others follow it.
        const size_t member = dice.flip() ? 0 : dice.roll(static_cast<int>(row->second.members.size()));
        const int level = dice.roll(2);
        const XYZ way(0.25 * (dice.roll(5) - 2), row->second.walls == Row::None ? 0.25 * (dice.roll(5) - 2) : 0, 0);
        switch (dice.roll(17)) {
            case 0:
                return moveRow(name, way, true);
            case 1:
                return moveRow(name, way, false);
            case 2:
            case 3:
                return remove(name, member);
            case 4:
            case 5:
                return setCount(name, 2 + dice.roll(kMaxCount - 1));
            case 6:
                return setDistance(name, vecLength(row->second.step) + 0.1 * dice.roll(3));
            case 7:
                // For a row without walls, or with a shared one and a number above 0, `moveWall`
                // doesn't find this name and refuses the change.
                return moveWall(nameOfWall(name, dice.roll(kMaxCount)), 0.25 * XYZ(dice.roll(3), dice.roll(5) - 2, 0));
            case 8:
                return raise(level, rollLevel(&dice, level));
            case 9:
                return transformRow(name, Motion::roll(&dice, 5));
            // Seven of the 17 rolls come here, so settings change more often than anything else.
            default: {
                const auto setting = static_cast<Setting>(dice.roll(NumSettings));
                return set(name, member, setting, rollSetting(row->second, member, setting));
            }
        }
    }
};

}  // namespace

TrialOutcome tryRows(int seed) {
    prepareRooms();
    return tryOut(RowStory(seed), seed);
}
