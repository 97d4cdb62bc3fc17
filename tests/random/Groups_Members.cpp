// Members that are added, deleted and changed in one group, and in all others with it.
#include "Gathra/ElementGroup.h"
#include "Groups.h"
#include "Motion.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"

namespace {

// `apply` gets the room as it was before.
GroupChange changeRoom(const std::string& room, const std::string& what, const std::function<bool(Room*)>& advance,
                       const std::function<Err(Site&, const GroupState&, const Room&)>& apply) {
    // A change has two halves that must agree: the first advances the expected state, the second
    // does the same to the document. The work in the document runs inside changeInGroup, so that
    // the copies of the group follow. It is given the state from before the change, because new
    // positions and types are derived from the old ones.
    return {room + ": " + what, [=](GroupState* state) { return state->modify(room, advance); },
            [=](Site& site, const GroupState& before) {
                const Element* group = site.get(room);
                return group ? site.changeInGroup(group->getId(),
                                                  [&] { return apply(site, before, before.rooms.at(room)); })
                             : Err_NotFound;
            }};
}

// Finds the item twice, by name in the state and as an element in the document. A name that the
// room lacks makes the change impossible in the state and gives Err_NotFound in the document.
// `place` is worked out from the levels before the change and leads from the room to the site.
GroupChange changeItem(const std::string& room, const std::string& name, const std::string& what,
                       const std::function<bool(Room*, RoomItem*)>& advance,
                       const std::function<Err(Site&, const Room&, const Trf& place, Element*)>& apply) {
    return changeRoom(
        room, name + " " + what,
        [=](Room* changed) {
            const auto item = changed->items.find(name);
            return item != changed->items.end() && advance(changed, &item->second);
        },
        [=](Site& site, const GroupState& state, const Room& before) {
            Element* element = getItem(site, room, name);
            return element ? apply(site, before, before.getPlace(state.levels), element) : Err_NotFound;
        });
}

void deleteWithParts(Site& site, const Element& element) {
    const std::vector<ElementId> parts = listParts(element);
    site.doc->deleteElementsAndChildren(kvo::Set<ElementId>(parts.begin(), parts.end()));
}

Err moveElement(Site& site, const Element* element, const Motion& motion) {
    return motion.apply(site.doc.get(), {element->getId()});
}

}  // namespace

GroupChange addItem(const std::string& room, const std::string& name, const RoomItem& item) {
    // The state's half stays empty here and is set below, before the change is returned. It can't
    // be passed in, since it has to look at the room before modify begins.
    GroupChange change =
        changeRoom(room, name + " added", {}, [=](Site& site, const GroupState& state, const Room& before) {
            const Element* wall = item.wall.empty() ? nullptr : getItem(site, room, item.wall);
            // The place comes from withDrawnPlace here as well as in the state, so that the drawn
            // item and the expected one are put in the same spot.
            const Element* drawn = drawItem(site, before, state.levels, before.withDrawnPlace(item), wall);
            return drawn ? addToGroup(site, room, name, drawn->getId()) : Err_Failure;
        });
    change.advance = [=](GroupState* state) {
        const auto changed = state->rooms.find(room);
        // An item in a wall needs that wall in the room that is modified. This is checked before
        // modify, so a refusal leaves the state untouched.
        if (changed == state->rooms.end() || (!item.wall.empty() && !changed->second.items.contains(item.wall)))
            return false;
        return state->modify(room, [&](Room* each) {
            each->items[name] = each->withDrawnPlace(item);
            return true;
        });
    };
    return change;
}

GroupChange deleteItem(const std::string& room, const std::string& name) {
    return changeItem(
        room, name, "deleted",
        [=](Room* changed, RoomItem*) {
            changed->eraseItem(name);
            // The outer wall isn't in the group, so it doesn't count as a member that remains.
            // With the outer wall and one pipe, deleting the pipe leaves 1 > 1, which is false,
            // and the change is refused. With two pipes and no outer wall it is 1 > 0.
            return changed->items.size() > changed->items.count(kOuterWall);
        },
        [](Site& site, const Room&, const Trf&, const Element* element) {
            deleteWithParts(site, *element);
            return Err_Success;
        });
}

GroupChange loseItem(const std::string& room, const std::string& name) {
    return {room + ": " + name + " lost",
            [=](GroupState* state) {
                // The state is edited directly and not through modify, just as the document is
                // changed without changeInGroup below. This way the loss stays in the one room.
                const auto changed = state->rooms.find(room);
                if (changed == state->rooms.end() || !changed->second.items.contains(name))
                    return false;
                changed->second.eraseItem(name);
                return changed->second.items.size() > changed->second.items.count(kOuterWall);
            },
            [=](Site& site, const GroupState&) {
                const Element* element = getItem(site, room, name);
                if (!element)
                    return Err_NotFound;
                deleteWithParts(site, *element);
                return Err_Success;
            }};
}

GroupChange moveItem(const std::string& room, const std::string& name, const Motion& motion) {
    // Turned about its middle, or mirrored there.
    const auto find = [=](const RoomItem& item) {
        // For a turn or a mirroring, the point is given relative to the middle of the item, so the
        // middle is added. For a move, the point is the way itself and must stay as it is.
        Motion around = motion;
        if (motion.kind != Motion::Moved)
            around.point += item.getMiddle();
        return around;
    };
    return changeItem(
        room, name, motion.getName(),
        [=](Room* changed, const RoomItem* item) {
            changed->moveItem(name, find(*item).getTransform());
            return item->wall.empty();
        },
        [=](Site& site, const Room& before, const Trf& place, const Element* element) {
            // The motion is found from the item as it was before, which is what the state's half
            // used too, and then brought from the room to the site.
            return moveElement(site, element, find(before.items.at(name)).within(place));
        });
}

GroupChange slideItem(const std::string& room, const std::string& name, double along) {
    const auto getWay = [=](const Room& in) {  // the same in all rooms, even if their outer walls run the other way
        // The way follows the x axis of the wall. For an outer wall that runs backwards, the sign
        // is turned: with `along` 2 and x (-1, 0, 0) the way is (2, 0, 0), as it is for x (1, 0,
        // 0).
        const std::string wall = in.items.at(name).wall;
        const XYZ x = in.items.at(wall).place.getX();
        return wall == kOuterWall && x.x < 0 ? -along * x : along * x;
    };
    return changeItem(
        room, name, AString::format("slides by %g", along).c_str(),
        [=](Room* changed, const RoomItem* item) {
            // This has to come before getWay, which looks up the wall with at() and would throw
            // for an item without one.
            if (item->wall.empty())
                return false;
            changed->moveItem(name, Trf::translation(getWay(*changed)));
            return true;
        },
        [=](Site& site, const Room& before, const Trf& place, const Element* element) {
            return moveElement(site, element, Motion{Motion::Moved, getWay(before)}.within(place));
        });
}

GroupChange setItemValue(const std::string& room, const std::string& name, double value) {
    // The exchange stores the value and compares it with the old one, so setting the value that
    // the item already has is refused as no change.
    return changeItem(
        room, name, AString::format("gets the value %g", value).c_str(),
        [=](Room*, RoomItem* item) { return std::exchange(item->value, value) != value; },
        [=](Site&, const Room& before, const Trf&, Element* element) {
            return setValueOf(element, before.items.at(name).kind, value);
        });
}

GroupChange changeItemType(const std::string& room, const std::string& name) {
    return changeItem(
        room, name, "gets the other type",
        [=](Room* changed, RoomItem* item) {
            // The types are 0 and 1, so 1 - type is the other one. The document's half takes the
            // old type from `before`, and so arrives at the same result. Pipes and posts are
            // refused.
            changed->setType(name, 1 - item->type);
            return item->kind != RoomItem::Pipe && item->kind != RoomItem::Post;
        },
        [=](Site& site, const Room& before, const Trf&, Element* element) {
            const RoomItem& item = before.items.at(name);
            return setTypeOf(site, element, item.kind, 1 - item.type);
        });
}
