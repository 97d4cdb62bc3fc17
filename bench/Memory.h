// The amount of memory in use.
#pragma once

#include <malloc.h>

#include <cstddef>

// The allocator that the programs are linked with, if installed. Its memory isn't included in mallinfo.
extern "C" int mallctl(const char* name, void* old, std::size_t* oldSize, void* fresh, std::size_t freshSize)
    __attribute__((weak));

inline std::size_t getAllocatedBytes() {
    if (!mallctl)
        return mallinfo2().uordblks;
    std::size_t epoch = 1, bytes = 0, size = sizeof(bytes);
    mallctl("epoch", nullptr, nullptr, &epoch, sizeof(epoch));  // updates the statistics
    mallctl("stats.allocated", &bytes, &size, nullptr, 0);
    return bytes;
}
