// Times two ways of doing a thing in turn and prints their ratio, which is what the speed targets are about.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>
#include <limits>

inline double getNanosecondsOfThread() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return 1e9 * now.tv_sec + now.tv_nsec;
}

// The least time of many short runs: what others do on the machine only ever adds. Waiting for them does not count.
template <class Work>
double leastNanoseconds(Work&& work, int repeats) {
    double least = std::numeric_limits<double>::max();
    for (int run = 0; run < 9; ++run) {
        const double start = getNanosecondsOfThread();
        for (int i = 0; i < repeats; ++i)
            work();
        least = std::min(least, (getNanosecondsOfThread() - start) / repeats);
    }
    return least;
}

template <class Work, class Reference>
void reportRatio(benchmark::State& state, double limit, Work&& work, Reference&& reference, int repeats = 2000) {
    double ratio = std::numeric_limits<double>::max();
    for (auto _ : state)
        ratio = std::min(ratio, leastNanoseconds(work, repeats) / leastNanoseconds(reference, repeats));
    state.counters["ratio"] = ratio;
    state.counters["limit"] = limit;
}
