/*
 * Creates random ids and writes ids as text, with kOrder mapping text positions to bytes.
 */
#include "Ostrel/GUIDvalue.h"

#include "Ostrel/AString.h"

#include <random>

GUIDvalue GUIDvalue::createNew() {
    std::random_device source;
    GUIDvalue id;
    for (std::uint8_t& byte : id.m_bytes)
        byte = static_cast<std::uint8_t>(source());
    // Keeps the low half: 0xAB becomes 0x4B. Byte 7 is written first in its group, so the 4 leads
    // it.
    id.m_bytes[7] = (id.m_bytes[7] & 0x0F) | 0x40;  // version 4, random
    id.m_bytes[8] = (id.m_bytes[8] & 0x3F) | 0x80;
    return id;
}

AString GUIDvalue::toString() const {
    static constexpr char digits[] = "0123456789ABCDEF";
    std::string text;
    for (int i = 0; i < 16; ++i) {
        if (i == 4 || i == 6 || i == 8 || i == 10)
            text += '-';
        text += digits[m_bytes[kOrder[i]] >> 4];
        text += digits[m_bytes[kOrder[i]] & 15];
    }
    return text;
}
