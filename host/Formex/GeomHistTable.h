// Ids with their histories, ascending by id, and the way back from a history to its id.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"

#include <vector>

class GeomHistTable {
    A_RECORD(GeomHistTable)
public:
    explicit GeomHistTable(int keyCount = 0) : m_keyCount(keyCount) {}
    int size() const { return m_rows.size() / (m_keyCount + 1); }
    int getId(int row) const { return m_rows[row * (m_keyCount + 1)]; }
    const int* getKeys(int row) const { return &m_rows[row * (m_keyCount + 1)] + 1; }
    int findRow(int id) const;          // -1 when absent
    int findId(const int* keys) const;  // the lowest id with this history, or -1
    void set(int id, const int* keys);  // replaces an earlier history of the id
    void remove(int id);
    void swap(GeomHistTable& other);
    // After reading: drops what is no whole row of so many keys, puts the rows in order, and forgets the way back.
    void repair(int keyCount);

private:
    int lowerRow(int id) const;
    void index() const;
    void enter(int row) const;
    int m_keyCount;
    Arr<int> m_rows;  // id and keys, one after the other
    // Rows by the hash of their keys: each takes the next free place. Twice as many places as rows.
    mutable std::vector<int> m_places;
    mutable bool m_isIndexed = false;
};
