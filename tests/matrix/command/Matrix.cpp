// Tries every operation on every kind of element, or random pairs of operations, and checks the results against plain
// geometry. Prints what is wrong, the table of results, and how it differs from expected.txt.
#include "PlayTogether.h"
#include "tests/matrix/Table.h"
#include "tests/support/ChildProcesses.h"

#include <unistd.h>

#include <cstring>
#include <fstream>
#include <iostream>
#include <random>
#include <regex>
#include <sstream>

// Declared by hand here. Both paths through main call it with nullptr and 1, and go on to play
// only if it returns 1.
extern "C" int TarnholdModuleEntry(void* module, int reason);

namespace {

// Filled by read and constant afterwards. The two patterns are searched for within a name, so part
// of a name is enough and can select several kinds or operations.
struct Options {
    std::regex kind{""}, way{""};
    std::string first;  // operation of a pair
    int pairs = 0;      // number of random pairs, for all kinds together
    unsigned seed = 1;
    size_t jobs = 4;
    bool printsEverything = false;
    bool showsScenes = false;
    bool renews = false;  // the expected table

    bool makesTable() const { return !pairs; }
    // With --first the table is still printed, but its results belong to pairs of operations, so
    // comparing them with the expected results of single ones would make no sense.
    bool isComparable() const { return !pairs && first.empty(); }
};

// Returns false for an unknown word beginning with "--" and for a third name, and main then prints
// the usage. Names may stand between the options; the first selects kinds, the second operations.
bool read(int argc, char** argv, Options* options) {
    std::vector<std::string> names;
    for (int i = 1; i < argc; ++i) {
        const std::string word = argv[i];
        // Takes the next word whatever it looks like and moves i past it. At the end of the line
        // it gives an empty string, which atoi reads as 0, so a trailing --jobs still means one
        // job.
        const auto getValue = [&] { return i + 1 < argc ? argv[++i] : ""; };
        if (word == "--first")
            options->first = getValue();
        else if (word == "--pairs")
            options->pairs = std::atoi(getValue());
        else if (word == "--seed")
            options->seed = std::atoi(getValue());
        else if (word == "--jobs")
            options->jobs = std::max(1, std::atoi(getValue()));
        else if (word == "--tell")
            options->printsEverything = true;
        else if (word == "--show")
            options->showsScenes = true;
        else if (word == "--renew")
            options->renews = true;
        else if (word.starts_with("--") || names.size() == 2)
            return false;
        else
            names.push_back(word);
    }
    if (!names.empty())
        options->kind = names[0];
    if (names.size() > 1)
        options->way = names[1];
    return true;
}

// The steps for the table: one for each selected way, each preceded by the same operation if
// --first was given, and by none otherwise.
std::vector<Step> listSteps(const Options& options) {
    std::vector<Step> steps;
    for (const Way& way : getWays())
        if (std::regex_search(way.name, options.way))
            steps.push_back({&way, options.first.empty() ? nullptr : findWay(options.first)});
    return steps;
}

// The pairs for a kind don't depend on which other kinds are run.
std::vector<Step> rollSteps(const Options& options, const Kind& kind, const Scene& scene, int count) {
    // The name alone seeds the generator, so a kind gets its own sequence.
    std::seed_seq seed(kind.name.begin(), kind.name.end());
    std::mt19937 dice(seed);
    // Moves along the kind's sequence: seed 1 starts after 1000 numbers, seed 2 after 2000.
    dice.discard(1000 * options.seed);
    // Rolls again until a way fits the scene. One marked isLast is refused as the first of a pair,
    // since another has to follow it. At least one way must qualify, or the loop wouldn't end.
    const auto roll = [&](bool isFirst) {
        while (true)
            if (const Way& way = getWays()[dice() % getWays().size()];
                (!way.fits || way.fits(scene)) && !(isFirst && way.isLast))
                return &way;
    };
    std::vector<Step> steps;
    for (int i = 0; i < count; ++i) {
        const Way* first = roll(true);
        steps.push_back({roll(false), first});
    }
    return steps;
}

// Writes a file for each kind: its row of the table, followed by the details.
void playKind(const Options& options, const Kind& kind, int pairs, const std::string& path) {
    // The steps are chosen in a callback because random pairs depend on the scene, which play
    // hands over.
    const std::vector<Outcome> outcomes = play(
        kind, [&](const Scene& scene) { return pairs ? rollSteps(options, kind, scene, pairs) : listSteps(options); },
        options.showsScenes);
    // In a table the row has one character for each way, at the way's index in getWays(), and
    // those without an outcome stay Unknown. With pairs it starts empty and grows by one mark for
    // each outcome.
    std::string row(pairs ? 0 : getWays().size(), static_cast<char>(Result::Unknown));
    std::ostringstream text;
    for (const Outcome& outcome : outcomes) {
        const char mark = static_cast<char>(outcome.result);
        if (pairs)
            row += mark;
        else
            row[outcome.step.way - getWays().data()] = mark;
        // --tell adds the details of results that are different with a warning or refused; those
        // of wrong ones are written in any case.
        const bool isTold =
            options.printsEverything && (outcome.result == Result::Told || outcome.result == Result::Refused);
        if (outcome.result != Result::Wrong && !isTold)
            continue;
        text << kind.name << " | " << outcome.step.getName() << " | " << mark << "\n";
        for (const std::string& line : outcome.lines)
            text << "   " << line << "\n";
    }
    // Written only after everything has been played, so a kind that dies on the way leaves no row,
    // and print notices that.
    std::ofstream(path) << row << "\n" << text.str();
}

void playAll(const Options& options, const std::vector<const Kind*>& kinds, const std::string& path) {
    // Rounds up, so at least the requested number is played: 10 pairs for 4 kinds make (10 + 3) /
    // 4 = 3 each, 12 in all. Zero stays zero, which playKind takes as the request for a table.
    // There must be at least one kind.
    const int pairs = (options.pairs + kinds.size() - 1) / kinds.size();
    runInParallel(options.jobs, kinds.size(),
                  [&](size_t i) { playKind(options, *kinds[i], pairs, path + std::to_string(i)); });
}

// Returns the number of changes, or 0 after the expected table has been renewed.
size_t compare(const Options& options, const Table& table) {
    Table expected = Table::readExpected();
    // Changes `expected` as well as listing the differences, so it has to come before
    // writeExpected.
    const std::vector<std::string> changes = expected.update(table);
    if (options.renews)
        expected.writeExpected();
    std::cout << "\n"
              << changes.size() << " results differ from tests/matrix/expected.txt"
              << (options.renews ? ", which has been renewed" : "") << "\n";
    for (const std::string& change : changes)
        std::cout << change << "\n";
    return options.renews ? 0 : changes.size();
}

// Reads the files by the index of their kind, so the output has the order of `kinds`, no matter
// which job finished first. Returns 1 if a result is wrong or differs from the expected table,
// otherwise 0.
int print(const Options& options, const std::vector<const Kind*>& kinds, const std::string& path) {
    std::map<Result, int> counts;
    Table table;
    for (size_t i = 0; i < kinds.size(); ++i) {
        std::ifstream in(path + std::to_string(i));
        std::string row;
        // A dead kind counts as one wrong result, which makes the whole run fail. Its row stays
        // empty, so the loop over the columns does nothing.
        if (!std::getline(in, row)) {
            std::cout << kinds[i]->name << " | died while it was drawn\n";
            ++counts[Result::Wrong];
        }
        // Streaming an empty buffer would set the fail bit of std::cout and silence everything
        // printed after it.
        if (in.peek() != EOF)
            std::cout << in.rdbuf();
        for (size_t column = 0; column < row.size(); ++column) {
            // Undoes the cast in playKind. The column is an index into getWays() only when a table
            // is made; with pairs it merely numbers the outcomes.
            const Result result = static_cast<Result>(row[column]);
            ++counts[result];
            if (options.makesTable() && result != Result::Unknown)
                table.set(kinds[i]->name, getWays()[column].name, result);
        }
    }
    if (options.makesTable())
        std::cout << "\n" << table;
    const size_t changes = options.isComparable() ? compare(options, table) : 0;
    std::cout << counts[Result::Fine] << " fine, " << counts[Result::Wrong] << " wrong, " << counts[Result::Told]
              << " different with a warning, " << counts[Result::Refused] << " refused\n";
    return counts[Result::Wrong] > 0 || changes > 0;
}

}  // namespace

int main(int argc, char** argv) {
    // Handled before read, which would refuse this word. The rest of the line has options of its
    // own.
    if (argc > 1 && !std::strcmp(argv[1], "--together")) {
        const int status = TarnholdModuleEntry(nullptr, 1) == 1 ? playAllTogether(argc - 2, argv + 2) : 2;
        std::cout.flush();
        _exit(status);
    }
    Options options;
    if (!read(argc, argv, &options)) {
        std::cerr << "tools/matrix [--first OPERATION | --pairs NUMBER --seed NUMBER | --renew] [--jobs NUMBER] "
                     "[--tell] [--show] [KIND [OPERATION]]\n";
        return 2;
    }
    const Way* first = findWay(options.first);
    if (!options.first.empty() && (!first || first->isLast)) {
        std::cerr << "There is no first operation \"" << options.first << "\"\n";
        return 2;
    }
    std::vector<const Kind*> kinds;
    for (const Kind& kind : getKinds())
        if (std::regex_search(kind.name, options.kind))
            kinds.push_back(&kind);
    // Random pairs aren't chosen by operation, so an empty list of steps matters only for a table.
    if (kinds.empty() || (options.makesTable() && listSteps(options).empty())) {
        std::cerr << "There is no " << (kinds.empty() ? "kind" : "operation")
                  << " with this name. See tests/matrix/expected.txt\n";
        return 2;
    }
    if (TarnholdModuleEntry(nullptr, 1) != 1)
        return 2;
    int status = 0;
    {
        // The inner block ends the life of this object before _exit, which would skip its
        // destructor.
        const TempFile results;
        playAll(options, kinds, results.path);
        status = print(options, kinds, results.path);
    }
    // _exit doesn't flush the streams, so buffered output would be lost without this.
    std::cout.flush();
    _exit(status);  // skip the destructors; freeing the families isn't necessary
}
