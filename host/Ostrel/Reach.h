// The extent of something along a direction, measured from the origin. Empty if the minimum exceeds the maximum, as in
// a new one.
#pragma once

#include <algorithm>

struct Reach {
    double low = 1e30, high = -1e30;
    void add(double place) {
        low = std::min(low, place);
        high = std::max(high, place);
    }
    void add(const Reach& other) {
        low = std::min(low, other.low);
        high = std::max(high, other.high);
    }
    bool isEmpty() const { return !(low <= high); }
};
