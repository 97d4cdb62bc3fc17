// For indexes that process changed elements when they are queried.
#pragma once

#include "TovelDB/Document/ChangedElements.h"

// Short lists are kept and processed again each time: clearing them would make every element report its changes again
// to all lists.
inline std::vector<int> getOrTake(ChangedElements* changed) {
    constexpr size_t kFew = 100;
    std::vector<int> ids = changed->get();
    if (ids.size() > kFew)
        changed->clear();
    return ids;
}
