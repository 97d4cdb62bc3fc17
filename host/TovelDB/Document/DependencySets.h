// Parents that an element can lose one by one, but not too many of: each carries a weight, and the element goes when
// the weights of those that are gone reach the threshold.
#pragma once

#include "Ostrel/ElementId.h"

#include <utility>
#include <vector>

class DependencySets {
public:
    struct DependencySet {
        int threshold = 1;
        std::vector<std::pair<ElementId, int>> weights;
    };

    // "Goes when all of them are gone" is a threshold equal to their number, with weight 1 each.
    void addSet(DependencySet set) { m_sets.push_back(std::move(set)); }
    const std::vector<DependencySet>& getSets() const { return m_sets; }
    bool isEmpty() const { return m_sets.empty(); }

private:
    std::vector<DependencySet> m_sets;
};
