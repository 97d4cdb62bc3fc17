// Prints what each benchmark measured and its limit, and fails when one is beyond it. On a busy machine that happens by
// chance, so those are measured once more first.
#include <benchmark/benchmark.h>

#include <cmath>
#include <cstdio>
#include <string>

// For the allocator. A large document leaves its memory in few large pieces, of which it would give no small ones but
// fetch new pages for them: then large documents seem to be slower than small ones.
extern "C" const char* malloc_conf;
const char* malloc_conf = "dirty_decay_ms:-1,lg_extent_max_active_fit:30";

namespace {

class Printer : public benchmark::BenchmarkReporter {
public:
    std::string beyondLimit;  // matches their names, empty when there are none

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
