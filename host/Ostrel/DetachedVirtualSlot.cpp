#include "Ostrel/DetachedVirtualSlot.h"

#include "Ostrel/ARuntimeClass.h"

#include <algorithm>
#include <mutex>
#include <unordered_map>
#include <vector>

namespace {
struct Slots {
    std::recursive_mutex mutex;
    std::unordered_map<const ARuntimeClass*, std::vector<const DetachedVirtualSlot*>> byClass;

    static Slots& get() {
        static Slots& slots = *new Slots;
        return slots;
    }
};
}  // namespace

DetachedVirtualSlot::DetachedVirtualSlot(const ARuntimeClass* attachedTo) : m_class(attachedTo) {
    Slots& slots = Slots::get();
    const std::lock_guard lock(slots.mutex);
    slots.byClass[m_class].push_back(this);
}

DetachedVirtualSlot::~DetachedVirtualSlot() {
    Slots& slots = Slots::get();
    const std::lock_guard lock(slots.mutex);
    const auto found = slots.byClass.find(m_class);
    std::erase(found->second, this);
    if (found->second.empty())
        slots.byClass.erase(found);
}

void DetachedVirtualSlot::search(const ARuntimeClass* startingAt, void* result,
                                 bool (*accept)(const DetachedVirtualSlot*, void*)) {
    Slots& slots = Slots::get();
    const std::lock_guard lock(slots.mutex);
    for (const ARuntimeClass* level = startingAt; level; level = level->getBaseClass())
        if (const auto found = slots.byClass.find(level); found != slots.byClass.end())
            for (const DetachedVirtualSlot* slot : found->second)
                if (accept(slot, result))
                    return;
}
