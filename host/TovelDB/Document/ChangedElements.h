// Ids of the elements that changed since the list was last cleared. Adding is cheap, because every change to an element
// does it; ids are only sorted and made unique when the list is read.
#pragma once

#include "Ostrel/ElementId.h"

#include <algorithm>
#include <atomic>
#include <utility>
#include <vector>

class ChangedElements {
public:
    void add(ElementId id) {
        if (m_ids.size() == m_ids.capacity())
            makeRoom();
        m_ids.push_back(id.getInt());
    }
    std::vector<int> take() {
        ++s_numTaken;
        putInOrder(&m_ids);
        return std::exchange(m_ids, {});
    }
    void clear() {
        ++s_numTaken;
        m_ids = {};
    }
    bool isEmpty() const { return m_ids.empty(); }
    // Returns a copy, because processing the elements may change others.
    std::vector<int> get() const {
        std::vector<int> ids = m_ids;
        putInOrder(&ids);
        return ids;
    }

    // Increases whenever any list is taken. While it stays the same, an element that was added to its document's lists
    // is still in them.
    static long getNumTaken() { return s_numTaken.load(std::memory_order_relaxed); }

private:
    static void putInOrder(std::vector<int>* ids) {
        if (!std::is_sorted(ids->begin(), ids->end()))  // new elements are already in order
            std::sort(ids->begin(), ids->end());
        ids->erase(std::unique(ids->begin(), ids->end()), ids->end());
    }
    // Removes duplicates first, so the size depends only on the number of different elements.
    void makeRoom() {
        putInOrder(&m_ids);
        m_ids.reserve(2 * m_ids.size() + 8);
    }

    inline static std::atomic<long> s_numTaken = 1;
    std::vector<int> m_ids;
};
