// Identifies a message text in resources/ by its name. Numbers are not unique, and new texts don't need one.
#pragma once

#include <compare>
#include <string_view>

class ResourceId {
public:
    constexpr ResourceId() = default;
    constexpr ResourceId(const char* name, int number = 0) : m_name(name), m_number(number) {}  // a constant name
    constexpr const char* getName() const { return m_name; }
    constexpr int getNumber() const { return m_number; }
    constexpr bool isValid() const { return *m_name; }

    friend constexpr auto operator<=>(const ResourceId& a, const ResourceId& b) {
        const auto byName = std::string_view(a.m_name) <=> std::string_view(b.m_name);
        return byName != 0 ? byName : a.m_number <=> b.m_number;
    }
    friend constexpr bool operator==(const ResourceId& a, const ResourceId& b) { return (a <=> b) == 0; }

private:
    const char* m_name = "";
    int m_number = 0;
};
