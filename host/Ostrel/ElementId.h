// Identifies an element within its document. Invalid by default; values below -1 are built-in ids.
#pragma once

#include <compare>
#include <functional>
#include <iosfwd>

class ElementId {
public:
    constexpr ElementId() = default;
    constexpr explicit ElementId(int value) : m_value(value) {}
    constexpr int getInt() const { return m_value; }
    constexpr bool isValid() const { return m_value != -1; }
    constexpr bool isBuiltIn() const { return m_value < -1; }
    constexpr auto operator<=>(const ElementId&) const = default;
    template <class Char>
    friend std::basic_ostream<Char>& operator<<(std::basic_ostream<Char>& out, ElementId id) {
        return out << id.m_value;
    }

private:
    int m_value = -1;
};

template <>
struct std::hash<ElementId> {
    std::size_t operator()(ElementId id) const noexcept { return std::hash<int>()(id.getInt()); }
};
