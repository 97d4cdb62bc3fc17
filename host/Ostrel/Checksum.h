// Detects whether a stored description has changed. The sum is the same on every machine.
#pragma once

#include <cstdint>
#include <string_view>

inline std::int64_t getChecksum(std::string_view text) {
    std::uint64_t sum = 14695981039346656037u;
    for (const char letter : text)
        sum = (sum ^ static_cast<unsigned char>(letter)) * 1099511628211u;
    return static_cast<std::int64_t>(sum);
}
