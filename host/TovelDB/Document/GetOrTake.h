// For an index that looks at what has changed whenever it is asked.
#pragma once

#include "TovelDB/Document/ChangedElements.h"

// A short list stays, and its elements are looked at again each time: taking it would have all elements reported again
// to everybody.
inline std::vector<int> getOrTake(ChangedElements* changed) {
    constexpr size_t kFew = 100;
    std::vector<int> ids = changed->get();
    if (ids.size() > kFew)
        changed->clear();
    return ids;
}
