// The contents of a family: element ids and their member indices. Indices start at 1, are never reused, and survive
// copying and reloading. Geometry stored in types refers to members by index.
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

    // Pairs of id and index, in ascending order of id.
    const_iterator begin() const { return m_indices.begin(); }
    const_iterator end() const { return m_indices.end(); }

    // Returns the index of the new member; existing members keep theirs.
    int insert(ElementId id);
    // Uses the index that the member has elsewhere. If it is taken, assigns a new one and returns false.
    bool insert(ElementId id, int index);
    bool erase(ElementId id);
    void clear() { m_indices.clear(); }  // doesn't reset the next index

    bool lookupIndex(ElementId id, int* index) const;
    // For repeated look-ups, pass an empty cache; the first call fills it.
    using IdByIndex = kvo::Map<int, ElementId>;
    bool lookupId(int index, ElementId* id, Owner<IdByIndex>* cache = nullptr) const;

    Arr<ElementId> getIds() const;
    void getIds(Arr<ElementId>* ids) const;
    void appendIds(kvo::Set<ElementId>* ids) const;
    void appendIds(Arr<ElementId>* ids) const;
    kvo::Set<int> getIndices() const;
    void getIndices(kvo::Set<int>* indices) const;
    int getNextIndex() const { return m_nextIndex; }

    // Copies the members with new ids, for instance for a copy of the family. Members missing from `ids` are left out.
    void assignRemapped(const ElementIdIndexPairSet& other, const kvo::Map<ElementId, ElementId>& ids);

protected:
    // If two members share an index, the one with the lower id keeps it and the other gets a new one, with a single
    // warning.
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
