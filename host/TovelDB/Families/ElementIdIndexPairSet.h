// The contents of a family: element ids with their member indices. An index is given once, from 1 upwards, and stays
// with its member through every copy and reload; geometry that a type stored finds its member by it.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"

class ElementIdIndexPairSet : public AObject {
    A_CLASS(ElementIdIndexPairSet)
public:
    using const_iterator = kvo::Map<ElementId, int>::const_iterator;

    int size() const { return static_cast<int>(m_indices.size()); }
    bool isEmpty() const { return m_indices.empty(); }
    bool contains(ElementId id) const { return m_indices.find(id) != m_indices.end(); }

    // Pairs of id and index, ascending by id.
    const_iterator begin() const { return m_indices.begin(); }
    const_iterator end() const { return m_indices.end(); }

    // The new member's index; a member that is there keeps its own.
    int insert(ElementId id);
    // With an index that it has elsewhere. False, with a new index instead, when another member has that one.
    bool insert(ElementId id, int index);
    bool erase(ElementId id);
    void clear() { m_indices.clear(); }  // the next index goes on

    bool lookupIndex(ElementId id, int* index) const;
    // For many look-ups, an empty cache is passed along; the first one fills it.
    using IdByIndex = kvo::Map<int, ElementId>;
    bool lookupId(int index, ElementId* id, Owner<IdByIndex>* cache = nullptr) const;

    Arr<ElementId> getIds() const;
    void getIds(Arr<ElementId>* ids) const;
    void appendIds(kvo::Set<ElementId>* ids) const;
    void appendIds(Arr<ElementId>* ids) const;
    kvo::Set<int> getIndices() const;
    void getIndices(kvo::Set<int>* indices) const;
    int getNextIndex() const { return m_nextIndex; }

    // The same members under other ids, as in a copy of the family. Ids that the map lacks are left out.
    void assignRemapped(const ElementIdIndexPairSet& other, const kvo::Map<ElementId, ElementId>& ids);

protected:
    // Two members with one index: the lower id keeps it, the other gets a new one, with one warning.
    void fieldsReplaced_() override;

private:
    kvo::Map<ElementId, int> m_indices;
    int m_nextIndex = 1;
};

class ElementIdIndexPairSetIter {
public:
    explicit ElementIdIndexPairSetIter(const ElementIdIndexPairSet& set) : m_it(set.begin()), m_end(set.end()) {}
    bool atEnd() const { return m_it == m_end; }
    void next() { ++m_it; }
    ElementId getId() const { return m_it->first; }
    int getIndex() const { return m_it->second; }

private:
    ElementIdIndexPairSet::const_iterator m_it;
    ElementIdIndexPairSet::const_iterator m_end;
};
