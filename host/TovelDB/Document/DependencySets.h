// Parents that an element can partly lose. Each has a weight, and the element is deleted when the weights of its lost
// parents reach the threshold.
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

    // For "delete when all are gone", set the weights to 1 and the threshold to the number of parents.
    void addSet(DependencySet set) { m_sets.push_back(std::move(set)); }
    const std::vector<DependencySet>& getSets() const { return m_sets; }
    bool isEmpty() const { return m_sets.empty(); }

private:
    std::vector<DependencySet> m_sets;
};
