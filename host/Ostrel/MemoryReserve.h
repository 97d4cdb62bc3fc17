// Memory for work that must not stop halfway, such as undo. If memory runs out while an object of this class exists,
// the reserve is released, and the allocation is tried again.
#pragma once

#include <new>

class MemoryReserve {
public:
    MemoryReserve();
    ~MemoryReserve();
    MemoryReserve(const MemoryReserve&) = delete;
    MemoryReserve& operator=(const MemoryReserve&) = delete;

private:
    std::new_handler m_previous;
};
