// The previous state of all elements changed by the open transactions; null for new elements. The list doesn't change
// while it is being used, and is shared by all callers until the next change.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

#include <memory>

class Element;

class FormerElements {
public:
    using Map = kvo::Map<ElementId, const Element*>;
    using key_type = Map::key_type;

    explicit FormerElements(std::shared_ptr<const Map> elements) : m_elements(std::move(elements)) {}

    Map::const_iterator begin() const { return m_elements->begin(); }
    Map::const_iterator end() const { return m_elements->end(); }
    Map::const_iterator find(ElementId id) const { return m_elements->find(id); }
    std::size_t count(ElementId id) const { return m_elements->count(id); }
    operator const Map&() const { return *m_elements; }

private:
    std::shared_ptr<const Map> m_elements;
};
