#include "RandomStory.h"

#include "Ostrel/ReportSinks.h"
#include "tests/support/TimeLimit.h"

#include <array>
#include <cstdio>

namespace {

constexpr int kSeconds = 120;  // of processor time for one trial

std::string findReport() {
    const Arr<Report> reports = ReportSinks::getUnclaimed();
    return reports.empty() ? ""
                           : AString::format("internal report: %s (%s:%d)", reports[0].text.c_str(),
                                             reports[0].file.c_str(), reports[0].line)
                                 .c_str();
}
void write(FILE* out, const std::string& text) { std::fwrite(text.c_str(), 1, text.size() + 1, out); }

}  // namespace

Plan::Plan(int seed, int numPieces, int numChanges) {
    Dice dice(~seed);  // the story rolls its own with the seed
    const std::vector<std::vector<Kind>> ways{{Undo}, {Undo, Redo}, {Undo, Undo, Redo}, {Reopen}};
    drawsAtOnce = dice.flip();
    const bool isOneTransaction = seed % 4 == 0;
    for (int i = 0; i < numPieces; ++i)
        pieces.insert(i);
    for (int i = 0; i < numChanges; ++i) {
        steps.push_back({dice.roll(4) && !isOneTransaction ? Apply : ApplyWithNext, i});
        if (dice.roll(4) == 0 && steps.back().kind == Apply)
            for (const Kind kind : dice.pick(ways))
                steps.push_back({kind});
    }
    if (isOneTransaction)
        steps.insert(steps.end(), {{Undo}, {Redo}, {Reopen}});
}

TrialOutcome runApart(const std::function<TrialOutcome()>& work) {
    int ends[2];
    TrialOutcome outcome;
    if (pipe(ends))
        return {"no pipe"};
    std::fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        close(ends[0]);
        limitTime(kSeconds);
        ReportSinks::clear();
        outcome = work();
        if (outcome.fault.empty())
            outcome.fault = findReport();
        FILE* out = fdopen(ends[1], "w");
        write(out, std::to_string(outcome.numCompared));
        write(out, std::to_string(outcome.numRefused));
        write(out, outcome.fault);
        std::fclose(out);
        _exit(0);
    }
    close(ends[1]);
    std::string text;
    std::array<char, 4096> part;
    for (ssize_t size; (size = read(ends[0], part.data(), part.size())) > 0;)
        text.append(part.data(), size);
    close(ends[0]);
    int status = 0;
    waitpid(child, &status, 0);
    if (status || text.empty()) {
        outcome.fault = hasExceededTime(status) ? kTakesTooLong : "crashes\n";
        return outcome;
    }
    const char* next = text.c_str();
    const auto take = [&] {
        const std::string one = next;
        next += one.size() + 1;
        return one;
    };
    outcome.numCompared = std::stoi(take());
    outcome.numRefused = std::stoi(take());
    outcome.fault = take();
    return outcome;
}

void reduce(Plan* plan, const std::vector<std::set<int>>& needs, const std::function<bool(const Plan&)>& fails) {
    const auto tryLess = [&](Plan less) {
        const bool isEnough = fails(less);
        if (isEnough)
            *plan = std::move(less);
        return isEnough;
    };
    for (bool again = true; again;) {
        again = false;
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
            while (std::erase_if(less.pieces, lacksPiece))
                continue;
            if (!less.pieces.empty())
                again |= tryLess(less);
        }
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
