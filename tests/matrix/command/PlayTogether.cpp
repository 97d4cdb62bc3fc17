/*
 * Plays pairs of changes on each selected kind and prints those that come out differently. The
 * list of pairs is made once, before the jobs start, so all kinds try the same ones. Each job
 * plays one kind, prints its differences itself and appends two counts to a temporary file they
 * all share; the totals are added up when all jobs are done. The module must have been started
 * before, as main in Matrix.cpp does.
 */
#include "PlayTogether.h"

#include "tests/matrix/Together.h"
#include "tests/support/ChildProcesses.h"

#include <cstring>
#include <fstream>
#include <iostream>
#include <random>
#include <regex>

namespace {

struct Options {
    std::regex kind{""}, change{""};
    int pairs = 0;  // random ones for each kind, also of the ways; 0 for all pairs of ordinary changes
    unsigned seed = 1;
    size_t jobs = 4;
};

// Starts at index 0 because the caller has already removed the program's name and --together. A
// missing number counts as 0.
bool read(int argc, char** argv, Options* options) {
    int numNames = 0;
    for (int i = 0; i < argc; ++i) {
        const auto getNumber = [&] { return i + 1 < argc ? std::atoi(argv[++i]) : 0; };
        if (!std::strcmp(argv[i], "--pairs"))
            options->pairs = getNumber();
        else if (!std::strcmp(argv[i], "--seed"))
            options->seed = getNumber();
        else if (!std::strcmp(argv[i], "--jobs"))
            options->jobs = std::max(1, getNumber());
        else if (argv[i][0] == '-' || numNames == 2)
            return false;
        else
            (numNames++ ? options->change : options->kind) = argv[i];
    }
    return true;
}

std::vector<ChangePair> listPairs(const Options& options) {
    const std::vector<Change>& all = getChanges();
    std::vector<ChangePair> pairs;
    // Drops a change paired with itself and pairs whose name doesn't match. A null `first` stands
    // for no earlier change and passes the first test.
    const auto add = [&](const Change* first, const Change* second) {
        const ChangePair pair{first, second};
        if (first != second && std::regex_search(pair.getName(), options.change))
            pairs.push_back(pair);
    };
    if (options.pairs) {
        std::mt19937 dice(options.seed);
        // Rejected pairs don't count, so this goes on until enough have passed. About one in ten
        // has no first change.
        while (static_cast<int>(pairs.size()) < options.pairs)
            add(dice() % 10 ? &all[dice() % all.size()] : nullptr, &all[dice() % all.size()]);
        return pairs;
    }
    // Each change is tried without a first one, but combined only if both are ordinary, and then
    // in both orders: three ordinary changes give 3 + 6 = 9 pairs before the filter.
    for (const Change& second : all) {
        add(nullptr, &second);
        for (const Change& first : all)
            if (first.isOrdinary && second.isOrdinary)
                add(&first, &second);
    }
    return pairs;
}

}  // namespace

int playAllTogether(int argc, char** argv) {
    Options options;
    if (!read(argc, argv, &options)) {
        std::cerr << "tools/matrix --together [--pairs NUMBER --seed NUMBER] [--jobs NUMBER] [KIND [CHANGE]]\n";
        return 2;
    }
    const std::vector<ChangePair> pairs = listPairs(options);
    const TempFile results;
    std::vector<const Kind*> kinds;
    for (const Kind& kind : getKinds())
        if (std::regex_search(kind.name, options.kind))
            kinds.push_back(&kind);
    runInParallel(options.jobs, kinds.size(), [&](size_t i) {
        const Comparison comparison = playTogether(*kinds[i], pairs);
        std::ostringstream text;
        for (const std::string& line : comparison.lines)
            text << kinds[i]->name << " | " << line << "\n";
        // Printed in one piece, so that the lines of kinds played at the same time stay together.
        std::cout << text.str() << std::flush;
        // The line is put together before it is written, so that jobs appending at the same time
        // don't mix their numbers.
        std::ofstream(results.path, std::ios::app)
            << std::to_string(comparison.numCompared) + " " + std::to_string(comparison.lines.size()) + "\n";
    });
    int numCompared = 0, numDifferent = 0, compared = 0, different = 0;
    // The lines come in the order in which the jobs finished, which doesn't matter for sums.
    for (std::ifstream in(results.path); in >> compared >> different;)
        numCompared += compared, numDifferent += different;
    std::cout << numCompared << " pairs compared, " << numDifferent << " differ\n";
    return numDifferent > 0;
}
