// Times two alternatives in turn and reports their ratio. The speed targets are limits for these ratios.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <ctime>
#include <functional>
#include <limits>
#include <memory>

inline double getNanosecondsOfThread() {
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return 1e9 * now.tv_sec + now.tv_nsec;
}

template <class Work>
double nanosecondsOfEach(Work&& work, int repeats) {
    work();  // warm-up: the other alternative has replaced the cache content
    const double start = getNanosecondsOfThread();
    for (int i = 0; i < repeats; ++i)
        work();
    return (getNanosecondsOfThread() - start) / repeats;
}

// Takes the minimum of many short runs, because other processes can only add time. Waiting for them isn't counted.
constexpr int kNumRuns = 9;

template <class Work>
double leastNanoseconds(Work&& work, int repeats) {
    double least = std::numeric_limits<double>::max();
    for (int run = 0; run < kNumRuns; ++run)
        least = std::min(least, nanosecondsOfEach(work, repeats));
    return least;
}

// Ten small documents contain as much as a large one, so both use the processor's caches in the same way. The ratio
// then only shows growth: it is 1 if the time per element doesn't depend on their number.
template <class World>
class Ten {
public:
    template <class... Args>
    explicit Ten(const Args&... args) {
        for (std::unique_ptr<World>& world : m_worlds)
            world = std::make_unique<World>(args...);
    }
    template <class Work>
    void each(const Work& work) const {
        for (const std::unique_ptr<World>& world : m_worlds)
            std::invoke(work, *world);
    }

private:
    std::array<std::unique_ptr<World>, 10> m_worlds;
};

// A change visits its elements several times, and those of a small document are then still in the cache. On a busy
// machine, this alone gives ratios of up to 1.26.
constexpr double kLimitAgainstTen = 1.3;

// tools/bench prints both, and fails if the limit is exceeded.
inline void reportMeasured(benchmark::State& state, double limit, double measured) {
    state.counters["limit"] = limit;
    state.counters["measured"] = measured;
}

// Both functions return the time they took. They are called in turn, so that both are affected equally by other
// processes: only a few times if the ratio is far below the limit, and many times before the limit counts as exceeded.
template <class Work, class Reference>
void reportTimes(benchmark::State& state, double limit, Work&& work, Reference&& reference) {
    constexpr double kFar = 0.85;
    double least = std::numeric_limits<double>::max(), leastOfReference = least;
    for (auto _ : state) {
        for (int run = 1; run <= 3 * kNumRuns; ++run) {
            least = std::min(least, work());
            leastOfReference = std::min(leastOfReference, reference());
            const double share = least / leastOfReference / limit;
            if ((run >= kNumRuns / 3 && share <= kFar) || (run >= kNumRuns && share <= 1))
                break;
        }
    }
    reportMeasured(state, limit, least / leastOfReference);
}

template <class Work, class Reference>
void reportRatio(benchmark::State& state, double limit, Work&& work, Reference&& reference, int repeats = 2000) {
    reportTimes(
        state, limit, [&] { return nanosecondsOfEach(work, repeats); },
        [&] { return nanosecondsOfEach(reference, repeats); });
}
