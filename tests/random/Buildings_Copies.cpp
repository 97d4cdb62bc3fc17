// Whole wings that are moved, turned, mirrored, copied, grouped and repeated.
#include "Buildings.h"
#include "Gathra/ElementGroup.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Forms/Opening.h"
#include "Repetition.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <cmath>

namespace {

// Moves, copies, stacks and groups whole wings, in the House and in the document alike. Each
// function that adds a change rolls its motion beforehand, and both callbacks capture it, so that
// they agree on the result. The House side goes through copyWing or transform and returns false
// where the change doesn't apply. The document side collects the wing's elements by name, or takes
// its group, and after copying tells the site which new element belongs to which old one.
bool isGrouped(const House& house, const std::string& wing) { return !house.wings.at(wing).group.empty(); }

bool copyWing(House* house, const std::string& from, const std::string& to, int numStoreys, const Trf& way) {
    const auto original = house->wings.find(from);
    // The copy needs a level above its own, because getGap and the tops of columns read it. With 4
    // levels, a wing on level 2 can be copied within its storey (2 + 0 + 1 = 3), but not one
    // higher (4).
    if (original == house->wings.end() ||
        original->second.level + numStoreys + 1 >= static_cast<int>(house->levels.size()))
        return false;
    const auto getGap = [house](int level) { return house->levels[level + 1] - house->levels[level]; };
    House::Wing copy = original->second;
    copy.level += numStoreys;
    if (!copy.columns.empty() && std::fabs(getGap(copy.level) - getGap(original->second.level)) > 2)
        return false;  // columns would end at the level nearest to their height, and not at the next one
    copy.transform(way);
    // Stored only after all checks, so a refusal here leaves the house as it was. The copy keeps
    // the group name, which makes it a member of the same group.
    house->wings[to] = copy;
    return true;
}

// The elements of a wing. Doors, windows and holes needn't be selected to move with their walls.
std::vector<ElementId> findElements(const Site& site, const std::string& wing, bool withOpenings) {
    std::vector<ElementId> ids;
    // The slash keeps out wings whose names merely begin alike. Ids without an element are
    // skipped, and columns stay in although they are family instances like doors and windows.
    for (const auto& [name, id] : site.ids)
        if (const Element* element = name.starts_with(wing + "/") ? site.doc->getElement(id) : nullptr;
            element && (withOpenings || !(asKindOf<Opening>(element) || (asKindOf<FamilyInstance>(element) &&
                                                                         element->getCategoryId() != OST_Columns))))
            ids.push_back(id);
    return ids;
}

Motion rollMotion(Dice* dice, double distance) {
    Motion motion = Motion::roll(dice);
    // An angle from 0 to 6.2, just short of a full turn. It is rolled for every kind of motion,
    // but only a plain move uses it.
    const double way = 0.1 * dice->roll(63);
    if (motion.kind == Motion::Moved)
        motion.point = distance * XYZ(std::cos(way), std::sin(way), 0);
    return motion;
}

}  // namespace

// Pairs the elements of the wing's group with those in each other wing of the same group. Nothing
// is noted if the wing or the other one has no group element in the site.
void noteTwins(Site& site, const House& house, const std::string& wing) {
    const auto* group = site.get<ElementGroup>(nameOf(wing, "group"));
    for (const auto& [name, other] : house.wings)
        if (const auto* twin = site.get<ElementGroup>(nameOf(name, "group"));
            group && twin && name != wing && other.group == house.wings.at(wing).group)
            site.noteCopies(wing, name, [&](ElementId id) { return findTwin(*group, *twin, id); });
}

void addMotion(BuildingStory* story, Dice* dice, const std::string& wing) {
    const Motion motion = rollMotion(dice, 1 + dice->roll(60));
    const bool withOpenings = dice->flip();
    addChange(
        story, wing + ": " + motion.getName(),
        [=](House* house) {
            const auto moved = house->wings.find(wing);
            if (moved == house->wings.end())
                return false;
            moved->second.transform(motion.getTransform());
            return true;
        },
        [=](Site& site, const House&) {
            const Element* group = site.get(nameOf(wing, "group"));
            // A grouped wing moves as one element, its group. Otherwise the elements are selected
            // one by one, with or without the openings as rolled.
            return motion.apply(site.doc.get(), group ? std::vector<ElementId>{group->getId()}
                                                      : findElements(site, wing, withOpenings));
        });
}

void addCopy(BuildingStory* story, Dice* dice, const std::string& wing, const std::string& copyName) {
    const Motion motion = rollMotion(dice, 45 + dice->roll(30));
    addChange(
        story, wing + ": copied as " + copyName + ", " + motion.getName(),
        [=](House* house) {
            // copyWing comes first because it returns false for a wing that doesn't exist, for
            // which the lookup in isGrouped would throw.
            return copyWing(house, wing, copyName, 0, motion.getTransform()) && !isGrouped(*house, wing);
        },
        [=](Site& site, const House&) {
            const std::vector<ElementId> ids = findElements(site, wing, true),
                                         copies = motion.applyToCopies(site.doc.get(), ids);
            if (copies.empty())
                return Err_NotApplicable;
            // The copies are in the order of ids, so the position of an id finds its copy: with
            // ids 7, 9 and 12, the copy of 9 is copies[1]. An id outside the list has no valid
            // position.
            site.noteCopies(wing, copyName,
                            [&](ElementId id) { return copies[std::ranges::find(ids, id) - ids.begin()]; });
            return Err_Success;
        });
}

static Err pasteStorey(Site& site, const std::string& wing, const std::string& copyName, const Level* level) {
    std::map<ElementId, ElementId> copies;
    PasteOptions options;
    options.levelId = level->getId();
    const Err err = paste(site.doc.get(), site.doc.get(), findElements(site, wing, true), options, &copies);
    // The map is filled by paste, so it is used only if that succeeded.
    if (!err)
        site.noteCopies(wing, copyName, [&](ElementId id) { return copies[id]; });
    return err;
}

void addStorey(BuildingStory* story, const std::string& wing, const std::string& copyName) {
    addChange(
        story, wing + ": copied to the next storey as " + copyName,
        [=](House* house) { return copyWing(house, wing, copyName, 1, Trf()) && !isGrouped(*house, wing); },
        [=](Site& site, const House& house) {
            return pasteStorey(site, wing, copyName,
                               site.get<Level>("level " + std::to_string(house.wings.at(wing).level + 1)));
        });
}

// The first group consists of the wing itself, and the second one is added next to it.
void addGroup(BuildingStory* story, Dice* dice, const std::string& wing, const std::string& copyName) {
    const Motion motion = rollMotion(dice, 45 + dice->roll(30));
    addChange(
        story, wing + ": grouped and repeated as " + copyName + ", " + motion.getName(),
        [=](House* house) {
            const auto original = house->wings.find(wing);
            if (original == house->wings.end())
                return false;
            // Named before copyWing runs, so that the copy takes over the same group. A wing that
            // is already grouped keeps its name, and further copies join that group.
            if (original->second.group.empty())
                original->second.group = copyName;
            return copyWing(house, wing, copyName, 0, motion.getTransform());
        },
        [=](Site& site, const House& house) {
            const std::string name = nameOf(wing, "group");
            // This needs the house from before the change, in which a wing without a group is
            // still ungrouped; only then is the group made instead of looked up.
            auto* first = isGrouped(house, wing) ? site.get<ElementGroup>(name)
                                                 : makeGroup(site, name, findElements(site, wing, true));
            const ElementGroup* second = first ? first->place(motion.getTransform()) : nullptr;
            if (!second)
                return Err_Failure;
            site.noteCopies(wing, copyName, [&](ElementId id) { return findTwin(*first, *second, id); });
            return Err_Success;
        });
}
