// Tries many seeds of the subjects in parallel. Prints each fault with the fewest changes that cause it.
#include "tests/random/Subjects.h"
#include "tests/support/ChildProcesses.h"
#include "tests/support/TempFile.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <iostream>
#include <sstream>

// Called once by main before the trials. If it returns anything but 1, the program prints its
// usage and stops.
extern "C" int TarnholdModuleEntry(void* module, int reason);

namespace {

struct Options {
    std::string subject;
    int first = 1, last = 100, jobs = 4;
};

// Accepts a subject, then a range, with --jobs anywhere. "12" means 12 to 12 and "5-9" means 5 to
// 9. A third name, another option or --jobs without a number is refused, and fewer than one job
// becomes one.
bool read(int argc, char** argv, Options* options) {
    int numNames = 0;
    for (int i = 1; i < argc; ++i) {
        if (!std::strcmp(argv[i], "--jobs") && i + 1 < argc)
            options->jobs = std::max(1, std::atoi(argv[++i]));
        else if (argv[i][0] == '-' || numNames == 2)
            return false;
        else if (numNames++ == 0)
            options->subject = argv[i];
        else if (const int numRead = std::sscanf(argv[i], "%d-%d", &options->first, &options->last); numRead == 1)
            options->last = options->first;
        else if (numRead != 2)
            return false;
    }
    return options->subject == "all" ||
           std::ranges::any_of(getSubjects(), [&](const Subject& subject) { return options->subject == subject.name; });
}

struct Tally {
    int numTrials = 0, numFaults = 0, numCompared = 0, numRefused = 0;
};

// Tries every `jobs`-th seed and writes a summary.
void tryShare(const Subject& subject, const Options& options, int share, const std::string& path) {
    std::ofstream out(path);
    // With 4 jobs from seed 1, share 2 tries 3, 7, 11 and so on. No seed falls into two shares.
    for (int seed = options.first + share; seed <= options.last; seed += options.jobs) {
        const TrialOutcome outcome = subject.tryOut(seed);
        if (!outcome.fault.empty())
            std::cout << subject.name + (" " + std::to_string(seed)) + ": " + outcome.fault << std::flush;
        // One line per trial, flushed at once. trySeeds counts the lines to find where a process
        // ended, so a line left in the buffer would make it blame an earlier seed.
        out << !outcome.fault.empty() << " " << outcome.numCompared << " " << outcome.numRefused << std::endl;
    }
}

// The shares run in child processes, whose memory the parent can't see, so each returns its
// results in a file of its own.
Tally trySeeds(const Subject& subject, const Options& options) {
    const TempFile results;
    runInParallel(options.jobs, options.jobs,
                  [&](size_t share) { tryShare(subject, options, share, results.path + std::to_string(share)); });
    Tally tally;
    for (int share = 0; share < options.jobs; ++share) {
        std::ifstream in(results.path + std::to_string(share));
        int seed = options.first + share;
        // The seed moves on with each line, and so ends at the first one without a result.
        for (std::string line; std::getline(in, line); seed += options.jobs) {
            std::istringstream words(line);
            int isFault = 0, numCompared = 0, numRefused = 0;
            words >> isFault >> numCompared >> numRefused;
            ++tally.numTrials;
            tally.numFaults += isFault;
            tally.numCompared += numCompared;
            tally.numRefused += numRefused;
        }
        // With 4 jobs from seed 1, share 1 has the seeds 2, 6 and 10; two lines mean that it ended
        // during 10. This counts as one fault but not as a trial, and later seeds of the share
        // remain untried.
        if (seed <= options.last) {
            std::cout << subject.name << " " << seed << ": the program ended before the trial\n";
            ++tally.numFaults;
        }
    }
    return tally;
}

}  // namespace

int main(int argc, char** argv) {
    Options options;
    // The module is only started once the arguments are valid. Wrong usage ends with 2, faults
    // with 1, and a run without faults with 0.
    if (!read(argc, argv, &options) || TarnholdModuleEntry(nullptr, 1) != 1) {
        std::cerr << "tools/random SUBJECT|all [FIRST-LAST] [--jobs NUMBER]\nSubjects:";
        for (const Subject& subject : getSubjects())
            std::cerr << " " << subject.name;
        std::cerr << "\n";
        return 2;
    }
    int numFaults = 0;
    for (const Subject& subject : getSubjects()) {
        if (options.subject != "all" && options.subject != subject.name)
            continue;
        const Tally tally = trySeeds(subject, options);
        numFaults += tally.numFaults;
        std::cout << subject.name << ": " << tally.numTrials << " trials, " << tally.numFaults << " with faults, "
                  << tally.numCompared << " comparisons, " << tally.numRefused << " changes refused\n";
    }
    // _exit doesn't flush the streams, so the summary could be lost without this.
    std::cout.flush();
    _exit(numFaults > 0);  // skip the destructors; freeing the families isn't necessary
}
