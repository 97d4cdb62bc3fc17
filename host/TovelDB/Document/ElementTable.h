// The elements of one document, by id and by class. It owns them; ids ascend and are never given out twice.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Owner.h"

#include <algorithm>
#include <array>
#include <memory>
#include <set>
#include <unordered_map>
#include <vector>

class ADocument;
class ARuntimeClass;
class Element;

class ElementTable {
public:
    explicit ElementTable(ADocument* doc) : m_doc(doc) {}
    ~ElementTable();

    Element* find(ElementId id) const {
        const size_t page = static_cast<unsigned>(id.getInt()) / kPageSize;
        if (page >= m_pages.size() || !m_pages[page])
            return nullptr;
        return (*m_pages[page])[static_cast<unsigned>(id.getInt()) % kPageSize];
    }
    int size() const { return m_size; }

    // The element learns its id and document; the id must be free.
    void insert(ElementId id, Owner<Element> element);
    // The element keeps its id and forgets the document.
    Owner<Element> take(ElementId id);
    // Exchanges the objects under one id.
    Owner<Element> replace(ElementId id, Owner<Element> element);

    // Elements of the class and of the classes derived from it, ascending; all elements for null.
    std::vector<ElementId> getIds(const ARuntimeClass* elementClass = nullptr) const;
    // Whether there are elements of a kind. The test answers by the class alone, so one of each is asked.
    template <class IsOfKind>
    bool hasAny(IsOfKind isOfKind) const {
        return std::any_of(m_idsByClass.begin(), m_idsByClass.end(), [&](const auto& ofClass) {
            return !ofClass.second.empty() && isOfKind(find(ElementId(*ofClass.second.begin())));
        });
    }

    ElementId reserveIds(int count);  // the first one
    ElementId getNextId() const { return ElementId(m_nextId); }
    // Nothing counts on after an id that only a damaged file can have: soon there would be none left.
    void setNextIdAtLeast(int nextId) { m_nextId = std::max(m_nextId, nextId <= kLargestNextId ? nextId : 1); }

private:
    static constexpr int kLargestNextId = 1'000'000'000;
    static constexpr int kPageSize = 1024;
    using Page = std::array<Element*, kPageSize>;

    void put(ElementId id, Element* element);

    ADocument* m_doc;
    std::vector<std::unique_ptr<Page>> m_pages;
    std::unordered_map<const ARuntimeClass*, std::set<int>> m_idsByClass;
    int m_size = 0;
    int m_nextId = 1;
};

// Deletes an element that is in no document any more: weak links to it read null from then on.
void destroyElement(Owner<Element> element);
