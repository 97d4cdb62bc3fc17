// A table of ids and their histories, sorted by id, with reverse lookup.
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
    int findRow(int id) const;          // -1 if not found
    int findId(const int* keys) const;  // the lowest id with this history, or -1
    void set(int id, const int* keys);  // replaces any earlier history of the id
    void remove(int id);
    void swap(GeomHistTable& other);
    // Call this after reading: removes incomplete rows, sorts the rest and resets the reverse lookup.
    void repair(int keyCount);

private:
    int lowerRow(int id) const;
    void index() const;
    void enter(int row) const;
    int m_keyCount;
    Arr<int> m_rows;  // id and keys of each row, one row after another
    // A hash table of rows by their keys, with linear probing and twice as many places as rows.
    mutable std::vector<int> m_places;
    mutable bool m_isIndexed = false;
};
