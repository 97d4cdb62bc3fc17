// The benchmarks print ratios; each has a limit that it must not exceed.
#include <benchmark/benchmark.h>

BENCHMARK_MAIN();
