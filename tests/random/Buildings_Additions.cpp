// Elements that are drawn or deleted later. Rooms are only drawn between walls, and walls aren't deleted while they
// bound a room: it would stay as it is, with a warning.
#include "Buildings.h"
#include "Gathra/ElementGroup.h"

#include <algorithm>

namespace {

int findWall(const House::Wing& wing, const std::string& name) {
    // The index is also the number in the joins, openings and rooms of the wing. The result is -1
    // for names that aren't those of straight walls.
    for (int i = 0; i < static_cast<int>(wing.walls.size()); ++i)
        if (nameOfWall(i) == name)
            return i;
    return -1;
}

// Neighbours keep their length, and end there.
void deleteWall(House::Wing* wing, int index) {
    // The wall itself stays in the list, so that the indices of the others still fit; the caller
    // marks it as missing. Its openings go with it.
    for (House::Wall& other : wing->walls)
        for (House::Join& join : other.joins)
            if (join.wall == index)
                join = {};
    for (const auto& [name, opening] : wing->openings)
        if (opening.wall == index)
            wing->missing.insert(name);
}

}  // namespace

bool areRoomsSound(const House::Wing& wing) {
    // A room that isn't there yet may have lost a wall, but then it can't be added while that wall
    // is missing.
    return std::ranges::all_of(wing.rooms, [&](const auto& room) {
        return !wing.has(room.first) || std::ranges::all_of(room.second, [&](int wall) { return wing.hasWall(wall); });
    });
}

void addAddition(BuildingStory* story, Dice* dice, const std::string& wing) {
    std::vector<std::string> names;
    for (const auto& [name, draw] : story->elements)
        if (!story->start.wings[kFirstWing].has(name))
            names.push_back(name);
    if (names.empty())
        return;
    const std::string name = dice->pick(names);
    addChange(
        story, wing, name + " added",
        [=](const House& house, House::Wing* changed) {
            // A twin that is mirrored against the wing where the wall is drawn gets a mirrored
            // wall. In that wing itself both sides are equal, so the flag is false even if the
            // wing is mirrored.
            if (const int wall = findWall(*changed, name); wall >= 0)
                changed->walls[wall].isMirrored = changed->isMirrored != house.wings.at(wing).isMirrored;
            // Both marks are needed: an element that was deleted is missing but not later, so it
            // isn't added again.
            return changed->missing.erase(name) && changed->later.erase(name);
        },
        [=, draw = story->elements.at(name)](Site& site, const House& house, const House::Wing&) {
            const Element* made = draw(site, house, wing);
            if (!made)
                return Err_Failure;
            site.noteId(nameOf(wing, name), made->getId());
            // In a group, the element has to become a member, or it wouldn't belong to what the
            // twins share.
            auto* group = site.get<ElementGroup>(nameOf(wing, "group"));
            return !group || group->addMember(made->getId()) ? Err_Success : Err_Failure;
        });
}

void addDeletion(BuildingStory* story, Dice* dice, const std::string& wing) {
    std::vector<std::string> names;
    for (const auto& [name, draw] : story->elements)
        names.push_back(name);
    const int numWalls = static_cast<int>(story->start.wings[kFirstWing].walls.size());
    const std::string name = names.empty() || dice->roll(3) == 0 ? nameOfWall(dice->roll(numWalls)) : dice->pick(names);
    addElementChange(
        story, wing, name, "deleted",
        [=](const House&, House::Wing* changed) {
            if (const int wall = findWall(*changed, name); wall >= 0)
                deleteWall(changed, wall);
            changed->missing.insert(name);
            return true;
        },
        [=](Site& site, const Element& deleted, const House::Wing&) {
            // Openings in a deleted wall go as its children, as deleteWall foresees.
            return site.doc->deleteElementAndChildren(deleted.getId());
        });
}
