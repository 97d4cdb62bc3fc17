// Prints the result and the limit of each benchmark, and fails if a limit is exceeded. Because that can happen by
// chance on a busy machine, those benchmarks are run once more first.
#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdio>
#include <string>

// Allocator settings. When a large document frees its memory in a few large pieces, the default allocator doesn't split
// them for small allocations but fetches new pages. Large documents would then appear slower than small ones.
extern "C" const char* malloc_conf;
const char* malloc_conf = "dirty_decay_ms:-1,lg_extent_max_active_fit:30";

namespace {

class Printer : public benchmark::BenchmarkReporter {
public:
    std::string beyondLimit;  // a pattern that matches their names; empty if there are none

    bool ReportContext(const Context&) override { return true; }
    void ReportRuns(const std::vector<Run>& runs) override {
        for (const Run& run : runs) {
            const double limit = run.counters.at("limit");
            const double measured = std::round(100 * run.counters.at("measured")) / 100;
            const bool isBeyond = !(measured <= limit);
            std::printf("%s: limit %g, measured %g%s\n", run.run_name.function_name.c_str(), limit, measured,
                        isBeyond ? " (too much)" : "");
            if (isBeyond)
                beyondLimit += (beyondLimit.empty() ? "^(" : "|") + run.run_name.str();
        }
        std::fflush(stdout);
    }
    void Finalize() override {
        if (!beyondLimit.empty())
            beyondLimit += ")$";
    }
};

}  // namespace

int main(int argc, char** argv) {
    benchmark::Initialize(&argc, argv);
    Printer first, second;
    if (benchmark::ReportUnrecognizedArguments(argc, argv) || benchmark::RunSpecifiedBenchmarks(&first) == 0)
        return 1;
    if (first.beyondLimit.empty())
        return 0;
    std::printf("Once more:\n");
    benchmark::RunSpecifiedBenchmarks(&second, first.beyondLimit);
    return !second.beyondLimit.empty();
}
