// How much an object holds, with all that it owns. It is measured by the text in which it is stored.
#pragma once

#include <cstdint>

class AObject;

class ObjectMemoryUsageProfile {
public:
    explicit ObjectMemoryUsageProfile(const AObject& object);
    std::uint64_t getTotalSize() const { return m_totalSize; }

private:
    std::uint64_t m_totalSize;
};
