// A globally unique id. Parsed with or without braces, in any case; written in capitals without braces.
#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <cstring>
#include <functional>
#include <string_view>

class AString;

class GUIDvalue {
public:
    constexpr GUIDvalue() = default;  // invalid: all zeros
    // Invalid if the text isn't a GUID. For constants, that is a compiler error.
    constexpr explicit GUIDvalue(std::string_view text) {
        if (!parse(text) && std::is_constant_evaluated())
            throw "not a GUID";
    }
    constexpr explicit GUIDvalue(const char* text) : GUIDvalue(std::string_view(text)) {}
    static GUIDvalue createNew();

    constexpr bool isValid() const { return *this != GUIDvalue(); }
    AString toString() const;
    // Compares bytes. In the first three groups, the lowest byte comes first.
    constexpr auto operator<=>(const GUIDvalue&) const = default;
    const std::array<std::uint8_t, 16>& getBytes() const { return m_bytes; }

    // If the text isn't a GUID, returns false and leaves the id unchanged.
    constexpr bool parse(std::string_view text) {
        if (text.size() == 38 && text.front() == '{' && text.back() == '}')
            text = text.substr(1, 36);
        if (text.size() != 36)
            return false;
        std::array<std::uint8_t, 16> bytes{};
        for (int i = 0, digit = 0; i < 36; ++i) {
            if (i == 8 || i == 13 || i == 18 || i == 23) {
                if (text[i] != '-')
                    return false;
                continue;
            }
            int value = digitValue(text[i]);
            if (value < 0)
                return false;
            int at = kOrder[digit / 2];
            bytes[at] = static_cast<std::uint8_t>(bytes[at] * 16 + value);
            ++digit;
        }
        m_bytes = bytes;
        return true;
    }

private:
    static constexpr int kOrder[16] = {3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15};
    static constexpr int digitValue(char c) {
        return c >= '0' && c <= '9'   ? c - '0'
               : c >= 'a' && c <= 'f' ? c - 'a' + 10
               : c >= 'A' && c <= 'F' ? c - 'A' + 10
                                      : -1;
    }
    std::array<std::uint8_t, 16> m_bytes{};
};

template <>
struct std::hash<GUIDvalue> {
    std::size_t operator()(const GUIDvalue& id) const noexcept {
        std::size_t value;
        std::memcpy(&value, id.getBytes().data() + 8, sizeof value);
        return value;
    }
};
