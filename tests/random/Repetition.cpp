/*
 * Rolls a way to repeat elements, predicts the motion to each copy and makes the copies in a
 * document, as a row or as a second group. Whatever is made is noted in the site under a prefix
 * and the given name. The later lookup goes by the same two prefixes, so they have to be changed
 * in both places.
 */
#include "Repetition.h"

#include "Gathra/ElementGroup.h"
#include "Replico/BaseArray.h"
#include "Site.h"

Repetition Repetition::roll(Dice* dice, double reach, int maxInRow) {
    const bool isRow = dice->flip();
    const int numCopies = isRow ? 1 + dice->roll(maxInRow) : 1;
    Motion step = Motion::roll(dice, reach);
    // getWays scales nothing but the point, so the step of a row has to be a plain move.
    if (isRow)
        step.kind = Motion::Moved;
    return {step, numCopies, isRow};
}

std::string Repetition::getName() const {
    return (isRow ? "repeated " + std::to_string(numCopies) + " times " : "as a group ") + step.getName();
}

std::vector<Motion> Repetition::getWays() const {
    std::vector<Motion> ways(numCopies, step);
    // With a step of 2 along x, three copies lie at 2, 4 and 6 from the originals.
    for (int i = 1; i < numCopies; ++i)
        ways[i].point = (i + 1) * step.point;
    return ways;
}

static std::vector<ElementId> listCopies(const BaseArray& row) {
    std::vector<ElementId> ids;
    // Member 0 holds the originals, which is also why the row is created with one more member than
    // there are copies.
    for (int i = 1; i < row.getCount(); ++i)
        for (const ElementId id : row.getMember(i))
            ids.push_back(id);
    return ids;
}

std::vector<ElementId> Repetition::apply(Site& site, const std::string& name, const std::vector<ElementId>& ids) const {
    std::vector<ElementId> copies;
    if (isRow) {
        const BaseArray* row = BaseArray::create(site.doc.get(), Arr<ElementId>(ids.begin(), ids.end()),
                                                 step.getTransform(), numCopies + 1);
        site.note("row of " + name, row);
        return row ? listCopies(*row) : copies;
    }
    ElementGroup* first = makeGroup(site, "group of " + name, ids);
    const ElementGroup* second = first ? first->place(step.getTransform()) : nullptr;
    site.note("copied group of " + name, second);
    if (second)
        for (const ElementId id : ids)
            copies.push_back(findTwin(*first, *second, id));
    return copies;
}

std::vector<ElementId> listCopies(const Site& site, const std::string& name) {
    std::vector<ElementId> ids;
    if (const auto* row = site.get<BaseArray>("row of " + name))
        ids = listCopies(*row);
    if (const auto* group = site.get<ElementGroup>("copied group of " + name))
        for (const auto& [index, id] : group->getMembers())
            ids.push_back(id);
    return ids;
}

ElementGroup* makeGroup(Site& site, const std::string& name, const std::vector<ElementId>& ids) {
    ElementGroup* group = ElementGroup::create(site.doc.get(), Arr<ElementId>(ids.begin(), ids.end()), name.c_str());
    site.note(name, group);
    return group;
}

// Both groups list corresponding members under the same index, whatever their ids are. An id that
// is neither a member nor the group itself gives a default id.
ElementId findTwin(const ElementGroup& group, const ElementGroup& other, ElementId id) {
    for (const auto& [index, member] : group.getMembers())
        if (member == id)
            return other.getMembers().at(index);
    return id == group.getId() ? other.getId() : ElementId();
}
