// Owns the elements of a document, indexed by id and class. Ids ascend and are never reused.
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

    // Sets the element's id and document. The id must be free.
    void insert(ElementId id, Owner<Element> element);
    // The element keeps its id, but no longer refers to the document.
    Owner<Element> take(ElementId id);
    // Replaces the element with this id and returns the old one.
    Owner<Element> replace(ElementId id, Owner<Element> element);

    // Elements of the class and its derived classes, in ascending order; null for all elements.
    std::vector<ElementId> getIds(const ARuntimeClass* elementClass = nullptr) const;
    // Whether any element is of a kind. The test must depend only on the class, because it is called for one element
    // per class.
    template <class IsOfKind>
    bool hasAny(IsOfKind isOfKind) const {
        return std::any_of(m_idsByClass.begin(), m_idsByClass.end(), [&](const auto& ofClass) {
            return !ofClass.second.empty() && isOfKind(find(ElementId(*ofClass.second.begin())));
        });
    }

    ElementId reserveIds(int count);  // returns the first
    ElementId getNextId() const { return ElementId(m_nextId); }
    // Ignores huge ids from damaged files; continuing after them would soon exhaust the range.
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

// Destroys an element that has been removed from its document, and resets weak links to it.
void destroyElement(Owner<Element> element);
