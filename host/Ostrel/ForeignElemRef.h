// The id of an element in another document. A type of its own, so that it is never taken for one of this document.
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
