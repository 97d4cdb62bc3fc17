#define A_SOURCE "Family\\ElementIdIndexPairSet"
#include "TovelDB/Families/ElementIdIndexPairSet.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/KnownFields.h"

#include <algorithm>
#include <utility>

A_CLASS_DEF(ElementIdIndexPairSet, AObject, A_CREATE)
A_FIELDS(ElementIdIndexPairSet, 0, A_F(m_indices), A_F(m_nextIndex))

int ElementIdIndexPairSet::insert(ElementId id) {
    auto [it, isNew] = m_indices.emplace(id, m_nextIndex);
    if (isNew)
        ++m_nextIndex;
    return it->second;
}

bool ElementIdIndexPairSet::insert(ElementId id, int index) {
    ElementId other;
    const bool isTaken = index < 1 || (index < m_nextIndex && lookupId(index, &other) && !(other == id));
    if (isTaken) {
        insert(id);
        return false;
    }
    m_indices[id] = index;
    m_nextIndex = std::max(m_nextIndex, index + 1);
    return true;
}

bool ElementIdIndexPairSet::erase(ElementId id) { return m_indices.erase(id) > 0; }

bool ElementIdIndexPairSet::lookupIndex(ElementId id, int* index) const {
    auto it = m_indices.find(id);
    if (it == m_indices.end())
        return false;
    if (index)
        *index = it->second;
    return true;
}

bool ElementIdIndexPairSet::lookupId(int index, ElementId* id, Owner<IdByIndex>* cache) const {
    if (!cache) {
        for (const auto& [memberId, memberIndex] : m_indices) {
            if (memberIndex != index)
                continue;
            *id = memberId;
            return true;
        }
        return false;
    }
    if (!*cache) {
        *cache = Owner<IdByIndex>(new IdByIndex);
        for (const auto& [memberId, memberIndex] : m_indices)
            (*cache)->emplace(memberIndex, memberId);
    }
    auto it = (*cache)->find(index);
    if (it == (*cache)->end())
        return false;
    *id = it->second;
    return true;
}

Arr<ElementId> ElementIdIndexPairSet::getIds() const {
    Arr<ElementId> ids;
    appendIds(&ids);
    return ids;
}

void ElementIdIndexPairSet::getIds(Arr<ElementId>* ids) const {
    ids->clear();
    appendIds(ids);
}

void ElementIdIndexPairSet::appendIds(kvo::Set<ElementId>* ids) const {
    for (const auto& [id, index] : m_indices)
        ids->insert(id);
}

void ElementIdIndexPairSet::appendIds(Arr<ElementId>* ids) const {
    for (const auto& [id, index] : m_indices)
        ids->append(id);
}

kvo::Set<int> ElementIdIndexPairSet::getIndices() const {
    kvo::Set<int> indices;
    getIndices(&indices);
    return indices;
}

void ElementIdIndexPairSet::getIndices(kvo::Set<int>* indices) const {
    for (const auto& [id, index] : m_indices)
        indices->insert(index);
}

void ElementIdIndexPairSet::assignRemapped(const ElementIdIndexPairSet& other,
                                           const kvo::Map<ElementId, ElementId>& ids) {
    kvo::Map<ElementId, int> indices;
    for (const auto& [id, index] : other.m_indices)
        if (auto it = ids.find(id); it != ids.end())
            indices.emplace(it->second, index);
    m_indices.swap(indices);
    m_nextIndex = other.m_nextIndex;
}

void ElementIdIndexPairSet::fieldsReplaced_() {
    if (areFieldsKnown())
        return;  // families have thousands of members and are copied on every change
    // Members usually get ids and indices in the same order, so both ascend in most sets.
    constexpr int kMaxIndex = 1 << 30;
    if (m_nextIndex > kMaxIndex)
        m_nextIndex = 1;
    int last = 0;
    const bool ascends = std::all_of(m_indices.begin(), m_indices.end(),
                                     [&](const auto& each) { return each.second > std::exchange(last, each.second); });
    if (ascends && last < kMaxIndex) {
        m_nextIndex = std::max(m_nextIndex, last + 1);
        return;
    }
    kvo::Set<int> taken;
    Arr<ElementId> doubles;
    for (const auto& [id, index] : m_indices) {
        if (index < 1 || index >= kMaxIndex || !taken.insert(index).second)
            doubles.append(id);
        else
            m_nextIndex = std::max(m_nextIndex, index + 1);
    }
    if (doubles.size() == 0)
        return;
    A_WARN(AString::format("%d family members shared an index and got a new one", doubles.size()));
    for (int i = 0; i < doubles.size(); ++i)
        m_indices[doubles[i]] = m_nextIndex++;
}
