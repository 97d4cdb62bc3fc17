/*
 * Draws a kind of element once and tries operations on it in child processes, so that neither
 * changes nor crashes reach the next trial. Steps are sorted by their first operation. For each
 * group, one child carries out that operation and measures the scene, then starts a further child
 * for each second operation. Memory isn't shared between them, so results go through a file: the
 * children append to it, and play reads it at the end. The log refers to steps by index, so their
 * order must not change after sorting.
 */
#include "Play.h"

#include "Kernova/Forms/Opening.h"
#include "Replico/BaseArray.h"
#include "tests/support/ChildProcesses.h"

#include <fstream>
#include <iostream>
#include <sstream>

namespace {

using Ids = std::set<ElementId>;

// Results written by one process and read by another, one line each.
class Log {
public:
    // Opened and closed for each result, so what was written before a process dies is kept. Tabs
    // separate the parts and a newline ends the result, which is why newlines within a line become
    // spaces.
    void write(size_t step, Result result, const std::vector<std::string>& lines) const {
        std::ofstream out(m_file.path, std::ios::app);
        out << step << '\t' << static_cast<char>(result);
        for (std::string line : lines) {
            std::replace(line.begin(), line.end(), '\n', ' ');
            out << '\t' << line;
        }
        out << '\n';
    }
    // The steps have to be in the order that was used for writing. Outcomes come in the order in
    // which they were logged, and a step without a result has none.
    std::vector<Outcome> read(const std::vector<Step>& steps) const {
        std::vector<Outcome> outcomes;
        std::ifstream in(m_file.path);
        for (std::string line, part; std::getline(in, line);) {
            std::stringstream parts(line);
            std::getline(parts, part, '\t');
            Outcome outcome{steps[std::stoul(part)]};
            std::getline(parts, part, '\t');
            outcome.result = static_cast<Result>(part[0]);
            while (std::getline(parts, part, '\t'))
                outcome.lines.push_back(part);
            outcomes.push_back(outcome);
        }
        return outcomes;
    }

private:
    // Created before any process is forked, so all of them know the same path.
    TempFile m_file;
};

// Runs in a child process of its own, so the scene may be left in any state. Exceptions and
// unclaimed reports count as faults of the operation.
void tryOut(Scene& s, const Start& start, const Way& way, size_t step, const Log& log) {
    Trial trial(s, start);
    try {
        way.work(trial);
        // A refused operation has left nothing whose lasting could be checked.
        if (!trial.isRefused())
            trial.expectLasting();
    } catch (const std::exception& error) {
        trial.complain(std::string("threw ") + error.what());
    }
    // Claimed before the loop below, which would otherwise complain about these too.
    while (claimReport("Bending wrong ref plane"))  // expected: planes along an arch are no longer flat
        continue;
    for (const Report& report : ReportSinks::getUnclaimed())
        trial.complain(std::string("reports ") + report.text.c_str() + " " + report.extraText.c_str());
    std::vector<std::string> lines = trial.getFaults();
    // Messages are put in front for the reader. They are no faults, so an operation with a message
    // can still be fine.
    if (!trial.getPostedMessages().empty())
        lines.insert(lines.begin(), "told:" + trial.getPostedMessages());
    // The first case that applies counts: a refusal comes before faults, and faults are less
    // severe if the user was warned of them.
    log.write(step,
              trial.isRefused()           ? Result::Refused
              : trial.getFaults().empty() ? Result::Fine
              : trial.isUserWarned()      ? Result::Told
                                          : Result::Wrong,
              lines);
}

// Replaces members by the group or array that contains them.
void treatHolders(Scene& s, const Ids& hosts) {
    // Becomes true if at least one element has a holder. For an element without one, findHolder
    // gives the element itself.
    bool isHeld = false;
    for (Ids* ids : {&s.subject, &s.base}) {
        Ids now;
        for (const ElementId id : *ids) {
            // A set, so two members of one group become a single entry.
            now.insert(s.findHolder(id));
            isHeld |= s.findHolder(id) != id;
        }
        *ids = now;
    }
    // True without a base, or if subject and base have the same holder. That holder is then
    // removed from the base: subject {9} and base {9, 12} leave base {12}.
    bool isWithBase = s.base.empty();
    for (const ElementId id : s.subject)
        isWithBase |= s.base.erase(id) > 0;
    if (!isHeld)
        return;
    for (const ElementId id : s.doc.getAllElementIds())  // includes trusses, of which only the members are visible
        if (const ElementId holder = s.findHolder(id); holder != id && s.subject.count(holder))
            s.members.insert(id);
    // Looks at the base as it was before its members were replaced. A host outside the holders of
    // the subject stays where it is when they move.
    const bool staysOnHost =
        std::ranges::any_of(hosts, [&](ElementId id) { return !s.subject.count(s.findHolder(id)); });
    // If a host stays behind, the step is cut to a quarter. Otherwise the hosts move along, and
    // the step no longer depends on them.
    if (isWithBase)
        s.stepOnHost = staysOnHost ? 0.25 * s.stepOnHost : XYZ(0, -200, 0);
}

// These aren't visible themselves, but affect others: walls end at planes, and hosts have openings.
template <class T>
Ids getAll(const Scene& s) {
    // Returned as a set because set_difference, used on the results below, needs sorted ranges.
    const std::vector<ElementId> ids = s.doc.getElementTable().getIds(T::s_GetARunTimeClass());
    return {ids.begin(), ids.end()};
}

// Runs the first operation of a pair. If it made copies, the second operation is applied to those instead of the
// originals, and whatever else is now on the same base counts as part of the base. False if the result of the first
// operation was wrong.
bool begin(Scene& s, const Way& first) {
    // Measured before the operation, to tell later what is new. Planes and openings are not among
    // the looks, so they are collected separately.
    const Start start = measure(s);
    const Ids planes = getAll<RefPlane>(s), holes = getAll<Opening>(s);
    Trial trial(s, start);
    first.work(trial);
    // The caller then gives up the whole group, and its steps get no outcome.
    if (!trial.getFaults().empty())
        return false;
    const std::map<ElementId, ElementId>& copies = trial.getCopies();
    // Something that wasn't visible before can't be expected to have a copy, so it doesn't count
    // against the others.
    const auto isCopied = [&](ElementId id) { return copies.count(id) || !start.looks.count(id); };
    const auto isSeen = [&](ElementId id) { return start.looks.count(id) > 0; };
    const auto isInRow = [&](ElementId id) { return s.doc.getElementAs<BaseArray>(s.findHolder(id)) != nullptr; };
    const Ids all = s.all();
    // The second operation moves on to copies only if everything was copied, none of it is in an
    // array, and the copies didn't stay on an existing base. If one of two elements has no copy,
    // the originals remain the subject.
    const bool areCopied = !copies.empty() && (s.base.empty() || !trial.staysOnBase()) &&
                           std::all_of(all.begin(), all.end(), isCopied) &&
                           std::none_of(all.begin(), all.end(), isInRow);
    // Everything was visible and has a copy, so the calls of at() below find an entry for each
    // element.
    const bool areReplaced = areCopied && std::all_of(all.begin(), all.end(), isSeen);
    if (areReplaced) {
        // What was visible before, the originals included, now counts as bystanders.
        for (const auto& [id, look] : start.looks)
            s.bystanders.insert(id);
        for (Ids* ids : {&s.subject, &s.base}) {
            Ids now;
            for (const ElementId id : *ids)
                now.insert(copies.at(id));
            *ids = now;
        }
        s.storey += trial.isUpstairs();
    }
    // Taken after the copies have replaced the originals, but before new elements join the base,
    // because treatHolders needs the actual hosts.
    const Ids hosts = s.base;
    Ids twins;
    for (const auto& [id, copy] : copies)
        twins.insert(copy);
    // Sorts in the elements that are newly visible. The copies that just became subject or base
    // are left out.
    for (const auto& [id, look] : measureLooks(s.doc))
        if (!start.looks.count(id) && !(areReplaced && twins.count(id)))
            (areCopied ? s.bystanders : s.base).insert(id);
    const auto addNew = [](const Ids& now, const Ids& before, Ids* to) {
        std::ranges::set_difference(now, before, std::inserter(*to, to->end()));
    };
    if (!areCopied)
        addNew(getAll<Opening>(s), holes, &s.base);
    else if (!areReplaced)
        addNew(getAll<RefPlane>(s), planes, &s.bystanders);
    // The steps turn with the operation: after a quarter turn, a step along x goes along y. They
    // are directions, so a move doesn't affect them.
    const Trf& way = trial.getAppliedTransform(areReplaced);
    s.stepOnHost = way.mapVector(s.stepOnHost);
    s.stepOffHost = way.mapVector(s.stepOffHost);
    if (s.whenThicker)
        s.whenThicker = way.mapVector(*s.whenThicker);
    // Comes after the steps are turned, because it may set a step that must not be turned again.
    treatHolders(s, hosts);
    if (trial.staysOnBase() && !start.volumes.empty())
        s.stepOnHost = {};  // the base is already cut there
    return true;
}

// A star marks the elements of the subject.
void show(const Start& start) {
    for (const auto& [id, look] : start.looks) {
        std::printf("%s %d%s at %s, volume %s\n", look.kind.c_str(), id.getInt(), start.subject.count(id) ? " *" : "",
                    say(look.shape.middle()).c_str(), say(look.shape.volume).c_str());
        for (const auto& [name, value] : look.values)
            std::printf("      %s = %s\n", name.c_str(), value.c_str());
    }
}

}  // namespace

// Draws before choosing, so the choice can depend on the scene. This process never carries out an
// operation itself, so each group starts from the scene as drawn.
std::vector<Outcome> play(const Kind& kind, const std::function<std::vector<Step>(const Scene&)>& choose,
                          bool isShown) {
    constexpr int kSeconds = 120;
    const Log log;
    Scene s;
    kind.draw(s);
    // Reports from drawing would otherwise be blamed on each trial.
    ReportSinks::clear();
    std::vector<Step> steps = choose(s);
    // Brings equal first operations together, which the loop below relies on. Being stable, it
    // keeps the chosen order within a group.
    std::stable_sort(steps.begin(), steps.end(), [](const Step& a, const Step& b) { return a.first < b.first; });
    // Steps with the same first operation share its result.
    for (size_t from = 0, to = 0; from < steps.size(); from = to) {
        while (to < steps.size() && steps[to].first == steps[from].first)
            ++to;
        const auto playThese = [&] {
            if (steps[from].first && !begin(s, *steps[from].first))
                return;
            // Measured after the first operation, so the second is judged by what it changes
            // itself. All trials of the group inherit this.
            const Start start = measure(s);
            if (isShown)
                show(start);
            // A way without a fits function is tried on any scene. A trial that crashes or takes
            // too long is logged from here, as it can't do so itself.
            for (size_t i = from; i < to; ++i)
                if (steps[i].way->fits && !steps[i].way->fits(s))
                    log.write(i, Result::NotApplicable, {});
                else if (runInChildProcess(kSeconds, [&] { tryOut(s, start, *steps[i].way, i, log); }) !=
                         ProcessEnd::Finished)
                    log.write(i, Result::Wrong, {"died"});
        };
        // The limit allows for each trial and once more for the beginning: 3 steps get 4 * 120 =
        // 480 seconds. If this process dies, results already logged remain and the first step of
        // the group gets the blame.
        if (runInChildProcess(kSeconds * (to - from + 1), playThese) != ProcessEnd::Finished)
            log.write(from, Result::Wrong, {"died while it began"});
    }
    return log.read(steps);
}
