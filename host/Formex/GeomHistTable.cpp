/*
 * Keeps histories in one flat array, each row being an id followed by its keys, in ascending order
 * of id. Searches by id use this order; searches by keys use a hash table of row numbers, which
 * findId builds when needed. Appending a row at the end can extend the hash table, while other
 * changes to the rows discard it.
 */
#include "Formex/GeomHistTable.h"

#include "Ostrel/ADDTable.h"

#include <algorithm>
#include <vector>

A_RECORD_DEF(GeomHistTable)
A_FIELDS(GeomHistTable, 1, A_F(m_keyCount), A_F(m_rows))

namespace {
std::size_t hashOf(const int* keys, int count) {
    std::size_t hash = 0;
    for (int i = 0; i < count; ++i)
        hash = (hash ^ unsigned(keys[i])) * 0x9E3779B97F4A7C15u + (hash >> 29);
    // The place in the hash table comes from the low bits alone, so the high bits are folded in.
    return hash ^ (hash >> 32);
}
}  // namespace

// Interpolation search: ids are almost evenly distributed over the rows.
int GeomHistTable::lowerRow(int id) const {
    int low = 0, high = size();
    while (low < high) {
        const int first = getId(low), last = getId(high - 1);
        if (id <= first)
            return low;
        if (id > last)
            return high;
        // No division by zero: first < id <= last holds here. With ids 0, 1, 2, 5, 9 and a search
        // for 5, the guess is row 2, which is too low; the middle of rows 3 and 4 then leaves only
        // row 3.
        int guess = low + int(double(id - first) / (last - first) * (high - 1 - low));
        if (getId(guess) >= id && getId(guess - (guess > low)) < id)
            return guess;
        if (getId(guess) < id)
            low = guess + 1;
        else
            high = guess;
        if (low >= high)
            break;
        const int middle = (low + high) / 2;  // at least halves the range, however ids are distributed
        if (getId(middle) < id)
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

int GeomHistTable::findRow(int id) const {
    int row = lowerRow(id);
    return row < size() && getId(row) == id ? row : -1;
}

void GeomHistTable::enter(int row) const {
    // The number of places is a power of two, so the mask acts as a remainder. Some places always
    // stay empty, which ends this loop and the one in findId.
    std::size_t place = hashOf(getKeys(row), m_keyCount) & (m_places.size() - 1);
    while (m_places[place] >= 0)
        place = (place + 1) & (m_places.size() - 1);
    m_places[place] = row;
}

void GeomHistTable::index() const {
    std::size_t count = 16;
    while (count < 3 * std::size_t(size()))
        count *= 2;
    m_places.assign(count, -1);
    for (int row = 0; row < size(); ++row)  // so that the lowest id with a history is found first
        enter(row);
    m_isIndexed = true;
}

int GeomHistTable::findId(const int* keys) const {
    if (!m_isIndexed)
        index();
    for (std::size_t place = hashOf(keys, m_keyCount) & (m_places.size() - 1); m_places[place] >= 0;
         place = (place + 1) & (m_places.size() - 1))
        if (const int row = m_places[place]; std::equal(keys, keys + m_keyCount, getKeys(row)))
            return getId(row);
    return -1;
}

void GeomHistTable::set(int id, const int* keys) {
    const int width = m_keyCount + 1, row = lowerRow(id);
    if (row < size() && getId(row) == id) {
        std::copy(keys, keys + m_keyCount, &m_rows[row * width] + 1);
        // The row still sits at the place for its old keys.
        m_isIndexed = false;
        return;
    }
    for (int i = 0; i < width; ++i)
        m_rows.push_back(i ? keys[i - 1] : id);
    std::rotate(m_rows.begin() + row * width, m_rows.end() - width, m_rows.end());
    // A row inserted further up shifts the numbers of those after it, so only one at the end can
    // be entered directly. The hash table must also stay less than half full: 16 places serve up
    // to 7 rows, and the eighth makes the next findId build a larger one.
    m_isIndexed = m_isIndexed && row + 1 == size() && m_places.size() > 2 * std::size_t(size());
    if (m_isIndexed)
        enter(row);
}

void GeomHistTable::remove(int id) {
    if (int row = findRow(id); row >= 0) {
        const int* first = &m_rows[row * (m_keyCount + 1)];
        m_rows.erase(first, first + m_keyCount + 1);
        m_isIndexed = false;
    }
}

void GeomHistTable::swap(GeomHistTable& other) {
    std::swap(m_keyCount, other.m_keyCount);
    m_rows.swap(other.m_rows);
    // The places aren't swapped, so neither hash table fits its rows any more.
    m_isIndexed = other.m_isIndexed = false;
}

void GeomHistTable::repair(int keyCount) {
    m_isIndexed = false;
    if (m_keyCount != keyCount)
        *this = GeomHistTable(keyCount);
    const int width = m_keyCount + 1;
    // size() rounds down, so this cuts off an incomplete last row: 10 numbers at width 4 become 8.
    m_rows.resize(size() * width);
    bool inOrder = true;
    for (int row = 1; row < size(); ++row)
        inOrder = inOrder && getId(row - 1) < getId(row);
    if (inOrder)
        return;
    std::vector<std::vector<int>> rows;
    for (int row = 0; row < size(); ++row)
        rows.emplace_back(&m_rows[row * width], &m_rows[row * width] + width);
    // Stable, so that of several rows with the same id the one stored first is kept below.
    std::stable_sort(rows.begin(), rows.end(), [](const auto& a, const auto& b) { return a[0] < b[0]; });
    m_rows.clear();
    for (const std::vector<int>& row : rows)
        if (size() == 0 || getId(size() - 1) != row[0])
            m_rows.append(row.begin(), row.end());
}
