// Encodes characters in UTF-8.
#pragma once

#include <string>

// Writes a lead byte marking the length, then six bits per byte, highest first: U+20AC becomes E2
// 82 AC.
inline void appendUtf8(char32_t code, std::string* text) {
    int more = code < 0x80 ? 0 : code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
    *text += static_cast<char>(more ? (0xFF00 >> (more + 1) & 0xFF) | code >> 6 * more : code);
    while (more--)
        *text += static_cast<char>(0x80 | (code >> 6 * more & 0x3F));
}
