// Names an element within its document. Invalid by default; numbers below -1 are built-in ids.
#pragma once

#include <compare>
#include <functional>

class ElementId {
public:
    constexpr ElementId() = default;
    constexpr explicit ElementId(int value) : m_value(value) {}
    constexpr int getInt() const { return m_value; }
    constexpr bool isValid() const { return m_value != -1; }
    constexpr bool isBuiltIn() const { return m_value < -1; }
    constexpr auto operator<=>(const ElementId&) const = default;

private:
    int m_value = -1;
};

template <>
struct std::hash<ElementId> {
    std::size_t operator()(ElementId id) const noexcept { return std::hash<int>()(id.getInt()); }
};
