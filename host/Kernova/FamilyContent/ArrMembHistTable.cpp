/*
 * Keeps a growing map from array, member and part to an index, and numbers new entries from a
 * counter that never goes back.
 */
#include "Kernova/FamilyContent/ArrMembHistTable.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"

A_CLASS_DEF(ArrMembHistTable, AObject, A_CREATE)
A_FIELDS(ArrMembHistTable, 1, A_F(m_leadingIdx), A_F(m_awaitingUpgrade), A_F(m_indices))

int ArrMembHistTable::getEffectiveIdx(int arrayIdx, int member, int part) {
    const auto [entry, isNew] = m_indices.try_emplace({arrayIdx, {member, part}}, -1);
    if (isNew) {
        // Raises the counter to 1048575 on first use, so the first index is 1048576 and the next
        // 1048577.
        startUsing();
        entry->second = ++m_leadingIdx;
    }
    return entry->second;
}

// Finds the place that has this index in the other table, then looks that place up here, adding it
// if it is new. An index the other table doesn't know, such as 7, is returned unchanged.
int ArrMembHistTable::takeIdx(const ArrMembHistTable& other, int idx) {
    for (const auto& [key, known] : other.m_indices)
        if (known == idx)
            return getEffectiveIdx(key.first, key.second.first, key.second.second);
    return idx;
}

kvo::Map<int, std::array<int, 3>> ArrMembHistTable::getPlaces() const {
    kvo::Map<int, std::array<int, 3>> places;
    for (const auto& [key, index] : m_indices)
        places[index] = {key.first, key.second.first, key.second.second};
    return places;
}

void ArrMembHistTable::dump(ADumpContext& out) const {
    out.printf("ArrMembHistTable: %d indices, the last one %d\n", int(m_indices.size()), m_leadingIdx);
    for (const auto& [key, index] : m_indices)
        out.printf("  array %d, member %d, part %d: %d\n", key.first, key.second.first, key.second.second, index);
}
