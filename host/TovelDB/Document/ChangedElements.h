// Ids of the elements that changed since the owner of the list last dealt with them. They are listed as they come,
// which every change of every element pays for, and put in order when somebody reads them: ascending, each once.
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
    // A copy: whoever looks at an element may change others by it.
    std::vector<int> get() const {
        std::vector<int> ids = m_ids;
        putInOrder(&ids);
        return ids;
    }

    // Grows whenever any list is taken. As long as it stays the same, an element that was added to the lists of its
    // document is still in them.
    static long getNumTaken() { return s_numTaken.load(std::memory_order_relaxed); }

private:
    static void putInOrder(std::vector<int>* ids) {
        if (!std::is_sorted(ids->begin(), ids->end()))  // new elements come in order
            std::sort(ids->begin(), ids->end());
        ids->erase(std::unique(ids->begin(), ids->end()), ids->end());
    }
    // Grows with the number of different elements only, however often they change.
    void makeRoom() {
        putInOrder(&m_ids);
        m_ids.reserve(2 * m_ids.size() + 8);
    }

    inline static std::atomic<long> s_numTaken = 1;
    std::vector<int> m_ids;
};
