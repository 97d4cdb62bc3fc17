/*
 * Puts 8 MiB aside and, while an object exists, gives it back to the heap through a new-handler.
 */
#include "Ostrel/MemoryReserve.h"

#include <atomic>
#include <cstdlib>

namespace {

constexpr std::size_t kSize = 8 << 20;  // enough for tens of thousands of elements
std::atomic<void*> s_reserve = std::malloc(kSize);

void release() {
    void* reserve = s_reserve.exchange(nullptr);
    // With the reserve gone, throwing ends the retry loop of operator new, which would otherwise
    // call the handler forever.
    if (!reserve)
        throw std::bad_alloc();
    std::free(reserve);
}

void refill() {
    if (!s_reserve)
        std::free(s_reserve.exchange(std::malloc(kSize)));
}

}  // namespace

MemoryReserve::MemoryReserve() {
    refill();
    m_previous = std::set_new_handler(release);
}

MemoryReserve::~MemoryReserve() {
    std::set_new_handler(m_previous);
    refill();
}
