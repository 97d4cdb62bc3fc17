// A story about rooms that are groups of one type: the items of the first one are drawn and grouped, and then change in
// any of them.
#pragma once

#include "Groups.h"
#include "Motion.h"

// Rolls the items of a first room and then changes to it or its copies, while `now` holds the
// state that these lead to. A derived story calls `addPiece` until it has enough items and then
// `addChange` until it has enough changes. Both try a step on a copy of `now` and keep it if
// `isPossible` accepts the result, so a refused roll leaves the state as it was. One pair of dice
// serves for everything, so the order of rolls decides which story a seed gives.
constexpr double kSpacing = 14;  // of the items
constexpr double kOuterLength = 60;

template <class State>  // GroupState or derived from it
struct RoomStory : RandomStory<State> {
    using Change = typename RandomStory<State>::Change;

    Dice dice;
    State now;  // after all changes so far
    int numItems = 0;

    explicit RoomStory(int seed) : dice(seed) {}

    std::string rollItemFor(const Room& room, RoomItem* item) {
        constexpr const char* kNames[] = {"desk", "wall", "window", "sign", "slab", "beam",
                                          "pipe", "post", "roof",   "row",  "pair"};
        const bool isWallBare = room.items.contains(kOuterWall) && room.listInserts(kOuterWall).empty();
        // While the outer wall carries nothing, the roll is between window and sign, which are
        // neighbours in the enumeration.
        const auto kind = static_cast<RoomItem::Kind>(isWallBare ? RoomItem::Window + dice.roll(2) : dice.roll(11));
        // Counted even if the item is refused later, so no name or spot comes twice. Spot 7 is at
        // (28, 14), in the second line of five.
        const int spot = numItems++;
        const bool isFirst = room.items.size() == room.items.count(kOuterWall);  // the group is placed by its level
        const int step = !isFirst && dice.roll(3) == 0;
        *item = rollItem(&dice, kind, {kSpacing * (spot % 5), kSpacing * (spot / 5), 0}, step);
        if (kind == RoomItem::Window || kind == RoomItem::Sign) {
            const std::string wall = pickItem(room, [&](const RoomItem& other) {
                return other.kind == RoomItem::Wall || (kind == RoomItem::Sign && other.length == kOuterLength);
            });
            if (wall.empty())
                return "";
            // At least 1.5 from either end: up to 58.5 on the outer wall of 60, and up to 8.5 on a
            // wall of 10.
            putInWall(room, wall, 1.5 + 0.5 * dice.roll(wall == kOuterWall ? 115 : 15), item);
            item->isNested = dice.roll(3) == 0;
        }
        return kNames[kind] + (" " + std::to_string(spot));
    }
    template <class Test>
    std::string pickItem(const Room& room, const Test& test) {
        std::vector<std::string> names;
        for (const auto& [name, item] : room.items)
            if (test(item))
                names.push_back(name);
        return names.empty() ? "" : dice.pick(names);
    }
    std::string pickMember(const Room& room) {
        // The outer wall is recognized by its length of 60 and left out.
        return pickItem(room, [](const RoomItem& item) { return item.length < kOuterLength; });
    }

    void addPiece() {
        RoomItem item;
        const std::string name = rollItemFor(now.rooms["room 0"], &item);
        if (name.empty())
            return;
        // Indexes of the pieces that this one depends on: the first piece for an item on the upper
        // level, as the group is placed by it, and the piece that drew its wall.
        std::set<int> needed;
        if (item.step > 0)
            needed.insert(0);
        for (size_t i = 0; i < this->pieces.size(); ++i)
            if (this->pieces[i].name == item.wall)
                needed.insert(static_cast<int>(i));
        const auto draw = [=, levels = this->start.levels](Site& site) {
            const Element* wall = site.get(nameOfItem("room 0", item.wall));
            site.note(nameOfItem("room 0", name), drawItem(site, {}, levels, item, wall));
        };
        this->pieces.push_back({.name = name, .draw = draw, .needs = needed, .enter = [=](State* state) {
                                    for (auto& [room, copy] : state->rooms)
                                        copy.items[name] = item;
                                }});
        if (State next = now; this->pieces.back().enter(&next), next.isPossible())
            now = next;
        else
            this->pieces.pop_back();
    }
    void addChange(Change change) {
        // The check becomes part of the stored change, so later calls of `advance` make it too.
        change.advance = [advance = change.advance](State* state) { return advance(state) && state->isPossible(); };
        if (State next = now; change.advance(&next)) {
            now = next;
            this->changes.push_back(std::move(change));
        }
    }
    // Changes the item, or adds another one. There are 12 kinds.
    GroupChange rollItemChange(const std::string& room, const std::string& name, int kind) {
        const Room& chosen = now.rooms[room];
        // From kind 3 on, `name` must be an item of the room. It may be empty for kinds 0 to 2,
        // which don't use it.
        switch (kind) {
            case 0:
            case 1:
            case 2: {
                RoomItem item;
                std::string added;
                while (added.empty())  // a window without a wall
                    added = rollItemFor(chosen, &item);
                return addItem(room, added, item);
            }
            case 3:
                return deleteItem(room, name);
            case 4:
                return loseItem(room, dice.flip() ? name : kOuterWall);
            case 5:
            case 6:
                return moveItem(room, name, Motion::roll(&dice, 2));
            case 7:
                return slideItem(room, name, 0.5 * (dice.roll(7) - 3));
            case 8:
            case 9:
                return setItemValue(room, name, rollValue(&dice, chosen.items.at(name).kind));
            default:
                return changeItemType(room, name);
        }
    }
};
