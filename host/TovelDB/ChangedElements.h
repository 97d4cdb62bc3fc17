// Ids of the elements that changed since the owner of the list last dealt with them.
#pragma once

#include "Ostrel/ElementId.h"

#include <unordered_set>
#include <utility>

class ChangedElements {
public:
    void add(ElementId id) { m_ids.insert(id.getInt()); }
    std::unordered_set<int> take() {
        ++s_numTaken;
        return std::exchange(m_ids, {});
    }
    void clear() { take(); }
    bool isEmpty() const { return m_ids.empty(); }
    const std::unordered_set<int>& get() const { return m_ids; }

    // Grows whenever any list is taken. As long as it stays the same, an element that was added to the lists of its
    // document is still in them.
    static long getNumTaken() { return s_numTaken; }

private:
    inline static long s_numTaken = 1;
    std::unordered_set<int> m_ids;
};
