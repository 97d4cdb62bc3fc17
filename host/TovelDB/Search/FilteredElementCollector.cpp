/*
 * Gathers the ids of elements that satisfy a chain of conditions. The chained methods only record
 * conditions and discard the cached result; the work happens in collected() when a result is first
 * requested. It takes candidates from the element table, drops hidden ones, applies the filters
 * and finally merges in the ids of united collectors. Later changes to the document don't refresh
 * the cache, so ids may outlive their elements.
 */
#include "TovelDB/Search/FilteredElementCollector.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"

#include <algorithm>

FilteredElementCollector::FilteredElementCollector(const ADocument* doc) : m_doc(doc) {}

// The set is copied, so the caller's may go away. An empty set admits nothing, unlike a missing
// restriction.
FilteredElementCollector::FilteredElementCollector(const ADocument* doc, const kvo::Set<ElementId>& ids)
    : m_doc(doc), m_restriction(new kvo::Set<ElementId>(ids)) {}

FilteredElementCollector::~FilteredElementCollector() = default;

// The first class selects the candidates in the element table. Further classes become filters, so
// an element must belong to all of them.
FilteredElementCollector& FilteredElementCollector::ofClass(const ARuntimeClass* elementClass) {
    if (m_class)
        return wherePasses(ElementClassFilter(elementClass));
    m_class = elementClass;
    m_ids.reset();
    return *this;
}

FilteredElementCollector& FilteredElementCollector::ofCategoryId(ElementId categoryId) {
    return wherePasses(ElementMulticategoryFilter(kvo::Set<ElementId>{categoryId}));
}

FilteredElementCollector& FilteredElementCollector::whereElementIsElementType() {
    return ofClass(ElementType::s_GetARunTimeClass());
}

// An exclusion can't select candidates from the table, so this is always a filter.
FilteredElementCollector& FilteredElementCollector::whereElementIsNotElementType() {
    return wherePasses(ElementClassFilter(ElementType::s_GetARunTimeClass(), true));
}

FilteredElementCollector& FilteredElementCollector::whereElementIsViewIndependent() {
    return wherePasses(ElementQuickFilterCustom(
        [](const ElementRecord& record) { return !record.getElement()->isElementViewSpecific(); }));
}

// Stores a clone, which is why callers can pass temporaries.
FilteredElementCollector& FilteredElementCollector::wherePasses(const ElementFilter& filter) {
    std::unique_ptr<ElementFilter> copy(filter.clone_());
    // Keeps the filters sorted by speed, with equal ones in the order they were added. With speeds
    // 0, 0, 1, a new filter of speed 0 goes to index 2, ahead of the slow one.
    auto place = std::upper_bound(m_filters.begin(), m_filters.end(), copy->getFilterSpeed_(),
                                  [](int speed, const auto& other) { return speed < other->getFilterSpeed_(); });
    m_filters.insert(place, std::move(copy));
    m_ids.reset();
    return *this;
}

// The other collector is evaluated now, so conditions added to it later have no effect here. Its
// ids bypass this collector's filters, restriction and hiding rules, including filters added
// afterwards.
FilteredElementCollector& FilteredElementCollector::unionWith(const FilteredElementCollector& other) {
    m_others.insert(m_others.end(), other.collected()->begin(), other.collected()->end());
    m_ids.reset();
    return *this;
}

// Kinds accumulate over several calls; nothing here takes one back.
FilteredElementCollector& FilteredElementCollector::allow(unsigned kinds) {
    m_allowed |= kinds;
    m_ids.reset();
    return *this;
}

// Allowing all kinds skips every check, including the one for documents that haven't been
// upgraded, in which everything else is hidden.
bool FilteredElementCollector::isHidden(const Element& element) const {
    if (m_allowed == ~0u)
        return false;
    if (m_doc->isBeforeDocUpgrade())
        return true;
    if (!(m_allowed & Unplaced) && element.isUnplaced_())
        return true;
    if (!(m_allowed & OtherFamilies) && element.isInUserInaccessibleFamily())
        return true;
    // The pointer stays null if slave types are allowed, which makes the final test false.
    const auto* type = m_allowed & SlaveTypes ? nullptr : asKindOf<ElementType>(&element);
    return type && type->isASlave();
}

const std::shared_ptr<const std::vector<ElementId>>& FilteredElementCollector::collected() const {
    if (m_ids)
        return m_ids;
    auto ids = std::make_shared<std::vector<ElementId>>();
    for (ElementId id : m_doc->getElementTable().getIds(m_class)) {
        const Element* element = m_doc->getElement(id);
        if (!element || (m_restriction && !m_restriction->count(id)) || isHidden(*element))
            continue;
        const ElementRecord record(m_doc, element);
        // Stops at the first filter that rejects the element, so slow filters at the end only see
        // what the quick ones left. Without filters, everything passes.
        if (std::all_of(m_filters.begin(), m_filters.end(),
                        [&](const auto& filter) { return filter->passesFilter_(record); }))
            ids->push_back(id);
    }
    // Sorting restores the order by id and brings duplicates together for std::unique: 2, 5 merged
    // with 3, 5 becomes 2, 3, 5.
    if (!m_others.empty()) {
        ids->insert(ids->end(), m_others.begin(), m_others.end());
        std::sort(ids->begin(), ids->end());
        ids->erase(std::unique(ids->begin(), ids->end()), ids->end());
    }
    m_ids = std::move(ids);
    return m_ids;
}

std::vector<ElementId> FilteredElementCollector::getIds() const { return *collected(); }

ElementId FilteredElementCollector::firstElementId() const {
    return collected()->empty() ? ElementId() : collected()->front();
}

Element* FilteredElementCollector::getElement(const ADocument* doc, ElementId id) { return doc->getElement(id); }

// The range shares ownership of the list. Changing the collector during a loop only drops its own
// reference, so the loop continues over the old result.
FilteredElementCollector::Elements FilteredElementCollector::getElements() const {
    return Elements(m_doc, collected());
}

// Elements deleted since the ids were collected are passed over. At the end of the list, or if it
// is empty, m_element is null.
void FilteredElementCollector::Elements::Iterator::skipMissing() {
    const std::vector<ElementId>& ids = *m_elements.m_ids;
    for (m_element = nullptr; m_index < ids.size(); ++m_index)
        if ((m_element = m_elements.m_doc->getElement(ids[m_index])))
            return;
}
