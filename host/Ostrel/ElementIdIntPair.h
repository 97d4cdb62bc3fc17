// An element and a number within it, for instance a dimension and one of its segments. Sorted by id, then number.
#pragma once

#include "Ostrel/ElementId.h"

struct ElementIdIntPair {
    constexpr ElementIdIntPair() = default;
    constexpr ElementIdIntPair(ElementId id, int number) : m_id(id), m_int(number) {}

    constexpr ElementId getElementId() const { return m_id; }
    constexpr int getInt() const { return m_int; }
    constexpr auto operator<=>(const ElementIdIntPair&) const = default;

    ElementId m_id;
    int m_int = -1;
};

template <>
struct std::hash<ElementIdIntPair> {
    std::size_t operator()(const ElementIdIntPair& pair) const noexcept {
        return std::hash<ElementId>()(pair.m_id) * 31 + unsigned(pair.m_int);
    }
};
