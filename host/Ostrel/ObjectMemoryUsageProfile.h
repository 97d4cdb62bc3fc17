// The memory used by an object and everything it owns, estimated from the length of its stored text.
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
