// The id of an element in another document. A separate type, so that it can't be mistaken for an id in this document.
#pragma once

#include "Ostrel/ElementId.h"

class ForeignElemRef {
public:
    constexpr ForeignElemRef() = default;
    constexpr explicit ForeignElemRef(ElementId id) : m_id(id) {}

    constexpr ElementId id() const { return m_id; }
    constexpr bool isValid() const { return m_id.isValid(); }

    constexpr auto operator<=>(const ForeignElemRef&) const = default;

private:
    ElementId m_id;
};
