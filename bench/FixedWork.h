// What a single step costs, in units of a piece of work that stays the same whatever becomes of the system: numbers are
// read from a text and put in order. Ratios of large to small don't show when both get slower; these do.
#pragma once

#include "bench/Ratio.h"

#include <charconv>
#include <map>
#include <string>

// About a millisecond.
inline void readFixedNumbers() {
    static const std::string text = [] {
        std::string numbers;
        for (unsigned i = 0; i < 10000; ++i)
            numbers += std::to_string(i * 2654435761u % 1000003u) + ' ';
        return numbers;
    }();
    std::map<int, int> counts;
    for (const char* next = text.data(); next != text.data() + text.size(); ++next) {
        int number = 0;
        next = std::from_chars(next, text.data() + text.size(), number).ptr;
        ++counts[number];
    }
    benchmark::DoNotOptimize(counts.size());
}

template <class Step>
void reportStep(benchmark::State& state, double limit, Step&& step) {
    reportRatio(state, limit, step, readFixedNumbers, 1);
}
