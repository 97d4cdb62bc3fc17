// Times two ways of doing a thing in turn and prints their ratio, which is what the speed targets are about.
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
    work();  // the other one has left its own things in the processor's cache
    const double start = getNanosecondsOfThread();
    for (int i = 0; i < repeats; ++i)
        work();
    return (getNanosecondsOfThread() - start) / repeats;
}

// The least time of many short runs: what others do on the machine only ever adds. Waiting for them does not count.
constexpr int kNumRuns = 9;

template <class Work>
double leastNanoseconds(Work&& work, int repeats) {
    double least = std::numeric_limits<double>::max();
    for (int run = 0; run < kNumRuns; ++run)
        least = std::min(least, nanosecondsOfEach(work, repeats));
    return least;
}

// Ten small worlds hold as much as a large one, so that the processor works on both from the same distance. What their
// ratio shows is growth alone: 1 when each thing costs the same, however many there are.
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

// A change goes over all its things several times, and those of a small world are still at hand then. On a busy machine
// that was up to 1.26.
constexpr double kLimitAgainstTen = 1.3;

// tools/bench prints both, and fails when the limit is exceeded.
inline void reportMeasured(benchmark::State& state, double limit, double measured) {
    state.counters["limit"] = limit;
    state.counters["measured"] = measured;
}

// Both give the time that they took. They run in turn, so that both find the machine as busy: a few times when the
// limit is far, and many times before it counts as exceeded.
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
