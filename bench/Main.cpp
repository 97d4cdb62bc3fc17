// The benchmarks print ratios; each has a limit that it must not exceed.
#include <benchmark/benchmark.h>

// For the allocator. A large document leaves its memory in few large pieces, of which it would give no small ones but
// fetch new pages for them: then large documents seem to be slower than small ones.
extern "C" const char* malloc_conf;
const char* malloc_conf = "dirty_decay_ms:-1,lg_extent_max_active_fit:30";

BENCHMARK_MAIN();
