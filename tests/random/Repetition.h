// Elements that are repeated in a row, or as groups that change together.
#pragma once

#include "Motion.h"

class ElementGroup;
struct Site;

struct Repetition {
    Motion step;
    int numCopies = 1;
    bool isRow = false;

    static Repetition roll(Dice* dice, double reach, int maxInRow);
    std::string getName() const;
    std::vector<Motion> getWays() const;  // from the originals to each copy
    // Returns the copies of all elements in the same order, one copy after another. None if that failed.
    std::vector<ElementId> apply(Site& site, const std::string& name, const std::vector<ElementId>& ids) const;
};

// What `apply` has made under this name, as it is now.
std::vector<ElementId> listCopies(const Site& site, const std::string& name);

// Notes the new group under this name. Null if the elements can't be grouped.
ElementGroup* makeGroup(Site& site, const std::string& name, const std::vector<ElementId>& ids);
// The element that another group has in place of this one, which may also be the group itself.
ElementId findTwin(const ElementGroup& group, const ElementGroup& other, ElementId id);
