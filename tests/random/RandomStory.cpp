/*
 * Lays out the steps of a random trial, runs a trial in a child process, and shrinks a plan that
 * fails. `tryOut` makes a plan, runs it apart, and on a fault lets `reduce` run ever smaller plans
 * the same way. Results come back from the child through a temporary file, with the counts on the
 * first line and the text of the fault after it.
 */
#include "RandomStory.h"

#include "Ostrel/ReportSinks.h"
#include "tests/support/ChildProcesses.h"
#include "tests/support/TempFile.h"

#include <fstream>
#include <iterator>

namespace {

constexpr int kSeconds = 120;  // of processor time for one trial

std::string findReport() {
    const Arr<Report> reports = ReportSinks::getUnclaimed();
    return reports.empty() ? ""
                           : AString::format("internal report: %s (%s:%d)", reports[0].text.c_str(),
                                             reports[0].file.c_str(), reports[0].line)
                                 .c_str();
}

}  // namespace

Plan::Plan(int seed, int numPieces, int numChanges) {
    Dice dice(~seed);  // the story rolls its own with the seed
    const std::vector<std::vector<Kind>> ways{{Undo}, {Undo, Redo}, {Undo, Undo, Redo}, {Reopen}};
    drawsAtOnce = dice.flip();
    // Every fourth seed puts all changes into one transaction, which is then undone, redone and
    // reopened as a whole.
    const bool isOneTransaction = seed % 4 == 0;
    for (int i = 0; i < numPieces; ++i)
        pieces.insert(i);
    for (int i = 0; i < numChanges; ++i) {
        steps.push_back({dice.roll(4) && !isOneTransaction ? Apply : ApplyWithNext, i});
        // Only after `Apply`, since a step in between would part an `ApplyWithNext` from the
        // change it shares a transaction with.
        if (dice.roll(4) == 0 && steps.back().kind == Apply)
            for (const Kind kind : dice.pick(ways))
                steps.push_back({kind});
    }
    if (isOneTransaction)
        steps.insert(steps.end(), {{Undo}, {Redo}, {Reopen}});
}

TrialOutcome runApart(const std::function<TrialOutcome()>& work) {
    const TempFile result;
    const ProcessEnd end = runInChildProcess(kSeconds, [&] {
        // Drops earlier reports, so that `findReport` sees only those of this trial.
        ReportSinks::clear();
        const TrialOutcome outcome = work();
        std::ofstream(result.path) << outcome.numCompared << " " << outcome.numRefused << "\n"
                                   << (outcome.fault.empty() ? findReport() : outcome.fault);
    });
    TrialOutcome outcome;
    std::ifstream in(result.path);
    in >> outcome.numCompared >> outcome.numRefused;
    // Skips the line break after the counts, and the rest is the fault.
    in.ignore();
    outcome.fault.assign(std::istreambuf_iterator<char>(in), {});
    // Replaces whatever the file holds, which may be incomplete.
    if (end != ProcessEnd::Finished)
        outcome.fault = end == ProcessEnd::TookTooLong ? kTakesTooLong : "crashes\n";
    return outcome;
}

void reduce(Plan* plan, const std::vector<std::set<int>>& needs, const std::function<bool(const Plan&)>& fails) {
    const auto tryLess = [&](Plan less) {
        const bool isEnough = fails(less);
        if (isEnough)
            *plan = std::move(less);
        return isEnough;
    };
    // Starts over after each pass that removed something, as that may make more removable.
    for (bool again = true; again;) {
        again = false;
        // Backwards, so that erasing a step doesn't shift those still to be tried.
        for (size_t i = plan->steps.size(); i-- > 0;) {
            Plan less = *plan;
            less.steps.erase(less.steps.begin() + i);
            again |= tryLess(less);
        }
        for (int piece = static_cast<int>(needs.size()); piece-- > 0;) {
            if (!plan->pieces.contains(piece))
                continue;
            Plan less = *plan;
            less.pieces.erase(piece);
            const auto lacksPiece = [&](int other) {
                return std::ranges::any_of(needs[other], [&](int needed) { return !less.pieces.contains(needed); });
            };
            // Repeats because a removed piece may be needed by others: without 1, 2 goes, and then
            // 3 that needs 2.
            while (std::erase_if(less.pieces, lacksPiece))
                continue;
            if (!less.pieces.empty())
                again |= tryLess(less);
        }
        // These simplifications don't ask for another pass.
        for (size_t i = 0; i < plan->steps.size(); ++i)
            if (plan->steps[i].kind == Plan::ApplyWithNext) {
                Plan less = *plan;
                less.steps[i].kind = Plan::Apply;
                tryLess(less);
            }
        if (Plan less = *plan; !less.drawsAtOnce) {
            less.drawsAtOnce = true;
            tryLess(less);
        }
    }
}
