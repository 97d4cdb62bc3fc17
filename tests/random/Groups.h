// Groups whose members change in any copy. All copies have the same members in the same places, except for those that a
// copy has lost outside a modification.
#pragma once

#include "RandomStory.h"
#include "RoomItems.h"

struct Motion;

struct GroupState {
    std::vector<double> levels;
    std::map<std::string, Room> rooms;  // one for each group

    // Changes a room in a modification of its group, which all others follow. False if `work` returns false.
    bool modify(const std::string& room, const std::function<bool(Room*)>& work);
    bool isPossible() const;  // the items neither meet nor leave their walls
    Findings expect() const;
    static Findings look(const Site& site);
    static std::map<ElementId, std::string> listNames(const Site& site);
};
using GroupChange = RandomStory<GroupState>::Change;

// Beside each room, outside its group. It may carry members.
constexpr const char* kOuterWall = "outer wall";

std::string nameOfItem(const std::string& room, const std::string& item);
Element* getItem(const Site& site, const std::string& room, const std::string& item);  // null if it doesn't exist
void drawOuterWall(Site& site, const std::string& name, const Room& room, const std::vector<double>& levels);
// Groups everything that was drawn in the room, except for the outer wall.
void groupItems(Site& site, const std::string& room);
// During a modification of the group.
Err addToGroup(Site& site, const std::string& room, const std::string& name, ElementId id);

// Changes of members (Groups_Members.cpp)
GroupChange addItem(const std::string& room, const std::string& name, const RoomItem& item);
GroupChange deleteItem(const std::string& room, const std::string& name);
GroupChange loseItem(const std::string& room, const std::string& name);  // outside a modification
GroupChange moveItem(const std::string& room, const std::string& name, const Motion& motion);
GroupChange slideItem(const std::string& room, const std::string& name, double along);  // in its wall
GroupChange setItemValue(const std::string& room, const std::string& name, double value);
GroupChange changeItemType(const std::string& room, const std::string& name);
