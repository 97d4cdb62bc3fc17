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
    return hash;
}
}  // namespace

int GeomHistTable::lowerRow(int id) const {
    int low = 0, high = size();
    if (high && getId(high - 1) < id)  // as nearly always when rows are added
        return high;
    while (low < high) {
        int middle = (low + high) / 2;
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

void GeomHistTable::index() const {
    m_ids.clear();
    for (int row = 0; row < size(); ++row)
        m_ids.emplace(hashOf(getKeys(row), m_keyCount), getId(row));
    m_isIndexed = true;
}

int GeomHistTable::findId(const int* keys) const {
    if (!m_isIndexed)
        index();
    int found = -1;
    auto [begin, end] = m_ids.equal_range(hashOf(keys, m_keyCount));
    for (auto at = begin; at != end; ++at)
        if ((found < 0 || at->second < found) && std::equal(keys, keys + m_keyCount, getKeys(findRow(at->second))))
            found = at->second;
    return found;
}

void GeomHistTable::set(int id, const int* keys) {
    const int width = m_keyCount + 1, row = lowerRow(id);
    if (row < size() && getId(row) == id) {
        std::copy(keys, keys + m_keyCount, &m_rows[row * width] + 1);
        m_isIndexed = false;
        return;
    }
    for (int i = 0; i < width; ++i)
        m_rows.push_back(i ? keys[i - 1] : id);
    std::rotate(m_rows.begin() + row * width, m_rows.end() - width, m_rows.end());
    if (m_isIndexed)
        m_ids.emplace(hashOf(keys, m_keyCount), id);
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
    m_isIndexed = other.m_isIndexed = false;
}

void GeomHistTable::repair() {
    m_isIndexed = false;
    const int width = m_keyCount + 1;
    m_rows.resize(size() * width);
    bool inOrder = true;
    for (int row = 1; row < size(); ++row)
        inOrder = inOrder && getId(row - 1) < getId(row);
    if (inOrder)
        return;
    std::vector<std::vector<int>> rows;
    for (int row = 0; row < size(); ++row)
        rows.emplace_back(&m_rows[row * width], &m_rows[row * width] + width);
    std::stable_sort(rows.begin(), rows.end(), [](const auto& a, const auto& b) { return a[0] < b[0]; });
    m_rows.clear();
    for (const std::vector<int>& row : rows)
        if (size() == 0 || getId(size() - 1) != row[0])
            m_rows.append(row.begin(), row.end());
}
