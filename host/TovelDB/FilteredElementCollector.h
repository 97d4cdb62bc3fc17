// Finds elements of a document: restricted by filters, in ascending order of id. What a user would not count as an
// element of the document stays hidden until an allowance opens it.
//
//     FilteredElementCollector families(doc);
//     for (Element* element : families.ofClass(Family::s_GetARunTimeClass()).allowElementsForUpgrade_())
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/ElementFilter.h"

#include <memory>
#include <vector>

class ADocument;
class Element;

class FilteredElementCollector {
public:
    explicit FilteredElementCollector(const ADocument* doc);
    // Only elements out of these.
    FilteredElementCollector(const ADocument* doc, const kvo::Set<ElementId>& ids);
    ~FilteredElementCollector();

    FilteredElementCollector& ofClass(const ARuntimeClass* elementClass);
    FilteredElementCollector& ofCategoryId(ElementId categoryId);
    FilteredElementCollector& whereElementIsElementType();
    FilteredElementCollector& whereElementIsNotElementType();
    FilteredElementCollector& whereElementIsViewIndependent();
    FilteredElementCollector& wherePasses(const ElementFilter& filter);
    // Also what the other one finds.
    FilteredElementCollector& unionWith(const FilteredElementCollector& other);

    FilteredElementCollector& allowSlaveSymbols_() { return allow(SlaveTypes); }
    FilteredElementCollector& allowUnplacedGroupMembers_() { return allow(Unplaced); }
    FilteredElementCollector& allowElementsFromNonOwnerFamily_() { return allow(OtherFamilies); }
    FilteredElementCollector& allowUniqueElements_() { return allow(UniqueElements); }
    FilteredElementCollector& allowDummyElements_() { return allow(Dummies); }
    // Everything, also what awaits an upgrade.
    FilteredElementCollector& allowElementsForUpgrade_() { return allow(~0u); }
    FilteredElementCollector& allowElementsForUpgrade() { return allow(~0u); }

    // Ids as they are now; elements that go during the walk are passed over by the iterator.
    const std::vector<ElementId>& getIds() const;
    ElementId firstElementId() const;
    Element* firstElement() const;
    int getElementCount() const { return static_cast<int>(getIds().size()); }

    class Iterator {
    public:
        Iterator(const ADocument* doc, std::shared_ptr<const std::vector<ElementId>> ids, size_t index);
        Element* operator*() const { return m_element; }
        Iterator& operator++();
        bool operator!=(const Iterator& other) const { return m_index != other.m_index; }

    private:
        void skipMissing();
        const ADocument* m_doc;
        std::shared_ptr<const std::vector<ElementId>> m_ids;
        size_t m_index;
        Element* m_element = nullptr;
    };
    Iterator begin() const;
    Iterator end() const;

    // All elements of a class, hidden kinds left out.
    template <class T>
    static std::vector<T*> findAllElementsOfType(const ADocument* doc) {
        std::vector<T*> found;
        for (Element* element : FilteredElementCollector(doc).ofClass(T::s_GetARunTimeClass()))
            found.push_back(static_cast<T*>(element));
        return found;
    }

private:
    enum Hidden : unsigned {
        SlaveTypes = 1,
        Unplaced = 2,
        OtherFamilies = 4,
        UniqueElements = 8,
        Dummies = 16,
        AwaitingUpgrade = 32,
    };
    FilteredElementCollector& allow(unsigned kinds);
    bool isHidden(const Element& element) const;
    void collect() const;

    const ADocument* m_doc;
    std::unique_ptr<kvo::Set<ElementId>> m_restriction;
    const ARuntimeClass* m_class = nullptr;  // the index by class finds the candidates
    std::vector<std::unique_ptr<ElementFilter>> m_filters;
    std::vector<ElementId> m_others;
    unsigned m_allowed = 0;
    mutable std::shared_ptr<const std::vector<ElementId>> m_ids;
};
