// Measures a single step in units of a fixed amount of work (parsing and sorting numbers), which doesn't depend on the
// system. Ratios of large to small documents don't show when both get slower; this does.
#pragma once

#include "bench/Ratio.h"

#include <charconv>
#include <map>
#include <string>

// Takes about a millisecond.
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
