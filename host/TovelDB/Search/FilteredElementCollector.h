// Finds elements of a document that pass all filters, in ascending order of id. Elements that users wouldn't expect are
// hidden unless explicitly allowed:
//
//     FilteredElementCollector families(doc);
//     families.ofClass(Family::s_GetARunTimeClass()).allowElementsForUpgrade_();
//     for (Element* element : families.getElements())
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/Search/ElementFilter.h"

#include <memory>
#include <vector>

class ADocument;
class Element;

class FilteredElementCollector {
public:
    explicit FilteredElementCollector(const ADocument* doc);
    // Only searches these elements.
    FilteredElementCollector(const ADocument* doc, const kvo::Set<ElementId>& ids);
    ~FilteredElementCollector();

    FilteredElementCollector& ofClass(const ARuntimeClass* elementClass);
    FilteredElementCollector& ofCategoryId(ElementId categoryId);
    FilteredElementCollector& whereElementIsElementType();
    FilteredElementCollector& whereElementIsNotElementType();
    FilteredElementCollector& whereElementIsViewIndependent();
    FilteredElementCollector& wherePasses(const ElementFilter& filter);
    // Adds the results of another collector.
    FilteredElementCollector& unionWith(const FilteredElementCollector& other);

    FilteredElementCollector& allowSlaveSymbols_() { return allow(SlaveTypes); }
    FilteredElementCollector& allowUnplacedGroupMembers_() { return allow(Unplaced); }
    FilteredElementCollector& allowElementsFromNonOwnerFamily_() { return allow(OtherFamilies); }
    // Has no effect, because unique elements and dummies are never hidden.
    FilteredElementCollector& allowUniqueElements_() { return *this; }
    // Includes all hidden elements, for upgrades.
    FilteredElementCollector& allowElementsForUpgrade_() { return allow(~0u); }
    FilteredElementCollector& allowElementsForUpgrade() { return allow(~0u); }

    // The current results.
    std::vector<ElementId> getIds() const;
    ElementId firstElementId() const;
    int getElementCount() const { return static_cast<int>(collected()->size()); }

    class Elements;
    // For iterating. The result is independent of the collector and skips elements that are deleted during the
    // iteration.
    Elements getElements() const;

    // All elements of a class, except hidden ones.
    template <class T>
    static std::vector<T*> findAllElementsOfType(const ADocument* doc) {
        std::vector<T*> found;
        for (ElementId id : FilteredElementCollector(doc).ofClass(T::s_GetARunTimeClass()).getIds())
            found.push_back(static_cast<T*>(getElement(doc, id)));
        return found;
    }

private:
    enum Hidden : unsigned {
        SlaveTypes = 1,
        Unplaced = 2,
        OtherFamilies = 4,
    };
    static Element* getElement(const ADocument* doc, ElementId id);
    FilteredElementCollector& allow(unsigned kinds);
    bool isHidden(const Element& element) const;
    const std::shared_ptr<const std::vector<ElementId>>& collected() const;

    const ADocument* m_doc;
    std::unique_ptr<kvo::Set<ElementId>> m_restriction;
    const ARuntimeClass* m_class = nullptr;  // candidates are taken from the index of this class
    std::vector<std::unique_ptr<ElementFilter>> m_filters;
    std::vector<ElementId> m_others;
    unsigned m_allowed = 0;
    mutable std::shared_ptr<const std::vector<ElementId>> m_ids;
};

class FilteredElementCollector::Elements {
public:
    class Iterator {
    public:
        Iterator(const Elements& elements, size_t index) : m_elements(elements), m_index(index) { skipMissing(); }
        Element* operator*() const { return m_element; }
        Iterator& operator++() {
            ++m_index;
            skipMissing();
            return *this;
        }
        bool operator!=(const Iterator& other) const { return m_index != other.m_index; }

    private:
        void skipMissing();

        const Elements& m_elements;
        size_t m_index;
        Element* m_element = nullptr;
    };

    Elements(const ADocument* doc, std::shared_ptr<const std::vector<ElementId>> ids)
        : m_doc(doc), m_ids(std::move(ids)) {}
    Iterator begin() const { return Iterator(*this, 0); }
    Iterator end() const { return Iterator(*this, m_ids->size()); }

private:
    const ADocument* m_doc;
    std::shared_ptr<const std::vector<ElementId>> m_ids;
};
