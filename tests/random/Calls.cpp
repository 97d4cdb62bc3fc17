/*
 * Makes a random series of calls from a seed and checks that the building they leave doesn't
 * depend on how they are shared among transactions. tryCalls runs each trial in a process of its
 * own. A trial draws the things, makes the calls in a transaction each, undoes them, and repeats
 * the accepted ones in a single transaction, at last with other calls given up in between. Stages
 * are compared by the looks of elements and the names of messages, and each relies on undoing to
 * bring back the same start. When a fault is found, the plan is reduced before the fault is
 * reported.
 */
#include "Calls.h"

#include "Instances/FamilyInstance.h"
#include "Subjects.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "tests/support/Look.h"

#include <algorithm>
#include <optional>
#include <ranges>

namespace {

struct Series {
    std::vector<const Thing*> things;  // drawn before the calls
    std::vector<Call> calls;
};

using Texts = std::map<std::string, std::string>;  // of messages, by name
constexpr const char* kRoomStays = "String_Zonara_KeepsOutline";
constexpr const char* kOverlapsOther = "String_Family_MightntPlaceInserts";

// What calls have made of the building, and which elements may depend on how they were made.
struct Result {
    Looks looks;
    std::set<ElementId> excused;
};

// The same calls draw elements in the same order, but may give them other ids.
std::map<std::pair<std::string, int>, ElementId> listInOrder(const Looks& looks) {
    // The key is a kind and a rank within that kind, counted from 0. If the looks list a wall, a
    // door and another wall, their keys are (wall, 0), (door, 0) and (wall, 1), whatever their ids
    // are.
    std::map<std::pair<std::string, int>, ElementId> ids;
    std::map<std::string, int> counts;
    for (const auto& [id, look] : looks)
        ids[{look.kind, counts[look.kind]++}] = id;
    return ids;
}
// Both results are copies, because excused pairs are erased from them. The ranks are listed before
// anything is erased, so the remaining elements keep their partners.
std::string differenceOf(Result expected, Result found) {
    const auto others = listInOrder(found.looks);
    for (const auto& [place, id] : listInOrder(expected.looks))
        if (const auto twin = others.find(place);
            twin != others.end() && (expected.excused.contains(id) || found.excused.contains(twin->second))) {
            // The pair leaves both sides even if only one of them was excused, or its partner
            // would seem to be added or missing. An excused element without a partner stays in the
            // comparison.
            expected.looks.erase(id);
            found.looks.erase(twin->second);
        }
    return differenceOfRedrawn(expected.looks, found.looks);
}

class CallsTrial {
public:
    // Keeps pointers into series.calls, so the series has to outlive the trial.
    CallsTrial(const Series& series, const Plan& plan) : m_site(getEmptyBuilding()) {
        for (const int thing : plan.pieces)
            m_site.change([&] { m_site.note(series.things[thing]->name, series.things[thing]->draw(m_site)); });
        m_site.takeMessages();
        // undoAll goes on until nothing is left to undo. Without this it would also take away the
        // things that were just drawn.
        m_site.doc->getTransactions().clearHistory();
        m_names = m_site.ids;
        for (const Plan::Step& step : plan.steps)
            m_calls.push_back(&series.calls[step.change]);
        // A full list of its own, since callApart removes the refused calls from m_calls, and
        // Attempts::Refused needs just those.
        m_toGiveUp = m_calls;
    }

    TrialOutcome run() {
        const Looks start = measureLooks(*m_site.doc);
        callApart();
        // The exchange empties m_excused, so that what is gathered next belongs to the single
        // transaction alone.
        const Result apart{measureLooks(*m_site.doc), std::exchange(m_excused, {})};
        TrialOutcome outcome{"", 1, m_numRefused};
        undoAll();
        if (const std::string difference = differenceOfRedrawn(start, measureLooks(*m_site.doc)); !difference.empty())
            outcome.fault = "undone, " + difference + "\n";
        else if (const std::optional<Texts> messages = callTogether(m_calls.size()); !messages)
            outcome.fault = "refused in one transaction: " + m_refusal + "\n";
        else if (const std::string difference = differenceOf(apart, {measureLooks(*m_site.doc), m_excused});
                 !difference.empty())
            outcome.fault = "in one transaction, " + difference + "\n";
        else {
            // Measured before compareMessages, which may undo everything and make only the first
            // few calls again.
            const Looks together = measureLooks(*m_site.doc);
            outcome.fault = compareMessages(*messages);
            for (const Attempts attempts : {Attempts::OneByOne, Attempts::Together, Attempts::Refused})
                if (outcome.fault.empty())
                    outcome.fault = compareWithAttempts(attempts, start, together, *messages);
        }
        return outcome;
    }

private:
    // Calls that are made between the others: in nested transactions, and rolled back, or those that are refused.
    enum class Attempts { None, OneByOne, Together, Refused };
    // Leaves out the calls that are refused.
    void callApart() {
        std::vector<const Call*> accepted;
        for (const Call* call : m_calls) {
            const bool isAccepted = m_site.change([&] { return call->make(m_site); });
            // Taken before the result is looked at, so that the messages of a refused call don't
            // count as those of the next one. As only accepted calls are kept, m_messages[i]
            // belongs to m_calls[i] afterwards.
            const Texts messages = takeMessages();
            if (isAccepted) {
                accepted.push_back(call);
                m_messages.push_back(messages);
            }
            m_numRefused += !isAccepted;
        }
        m_calls = accepted;
    }
    // The messages after the first calls. None if one of these was refused.
    std::optional<Texts> callTogether(size_t count, Attempts attempts = Attempts::None) {
        // The first call that fails ends the loop, and its error refuses the whole transaction,
        // including the calls before it.
        const bool isAccepted = m_site.change([&] {
            for (size_t i = 0; i < count; ++i) {
                if (const Err err = m_calls[i]->make(m_site))
                    return err;
                if (attempts != Attempts::None)
                    giveUpOthers(i, attempts);
            }
            return Err_Success;
        });
        const Texts messages = takeMessages();
        if (isAccepted)
            return messages;
        // With a smaller count the caller only asks whether a message appears, so there is no
        // refusal to report.
        m_refusal = m_calls.size() == count ? join(messages) : "";
        return std::nullopt;
    }
    template <class Work>
    void giveUp(const Work& work) {
        // A call may enter new elements under their names, such as a copy. After the rollback
        // these ids would stand for nothing.
        const auto names = m_site.ids;
        DocTransactions& transactions = m_site.doc->getTransactions();
        const int depth = transactions.begin("Given up");
        work();
        transactions.rollBack(depth, nullptr);
        m_site.ids = names;
    }
    bool isRefused(const Call& call) {
        Err err = Err_Success;
        giveUp([&] { err = call.make(m_site); });
        // A call that isn't applicable found nothing to work on, so it doesn't count as refused.
        return err && err != Err_NotApplicable;
    }
    // Their messages would also refuse the transaction.
    void makeRefused(const Call& call) {
        const auto names = m_site.ids;
        DocFailures& failures = *m_site.doc->getFailures();
        const int lastMessage = failures.getLastKey();
        // Not rolled back: if a refused call leaves something behind in the building,
        // compareWithAttempts sees the difference.
        call.make(m_site);
        failures.takeErrors(lastMessage);
        m_site.ids = names;
    }
    void giveUpOthers(size_t last, Attempts attempts) {
        std::vector<const Call*> others;
        // The three that follow in the full list, from its start again after its end: with 5 calls
        // and last = 3 these are 4, 0 and 1. A list of fewer than 3 gives some of them twice.
        for (size_t i = 1; i <= 3; ++i)
            others.push_back(m_toGiveUp[(last + i) % m_toGiveUp.size()]);
        // isRefused tries each call in a nested transaction first, because makeRefused keeps what
        // a call does, and an accepted one would change the building.
        if (attempts == Attempts::Refused) {
            for (const Call* call : others)
                if (isRefused(*call))
                    makeRefused(*call);
        } else if (attempts == Attempts::OneByOne)
            for (const Call* call : others)
                giveUp([&] { call->make(m_site); });
        else
            giveUp([&] {
                // Each call gets a transaction within the one that is given up, so it is finished
                // before all of them are rolled back as one.
                for (const Call* call : others)
                    m_site.change([&] { return call->make(m_site); });
            });
        m_site.takeMessages();
    }
    std::string compareWithAttempts(Attempts attempts, const Looks& start, const Looks& together,
                                    const Texts& messages) {
        undoAll();
        const std::string when = attempts == Attempts::Refused    ? "after calls that were refused, "
                                 : attempts == Attempts::Together ? "after calls that were rolled back together, "
                                                                  : "after calls that were rolled back, ";
        std::optional<Texts> others = callTogether(m_calls.size(), attempts);
        if (!others)
            return when + "refused: " + m_refusal + "\n";
        // Nothing is excused here: both times the same calls were made in the same order in one
        // transaction.
        if (const std::string difference = differenceOfRedrawn(together, measureLooks(*m_site.doc));
            !difference.empty())
            return when + difference + "\n";
        // Both maps are sorted by name, so equal sequences of keys mean the same names. The texts
        // may differ.
        if (!std::ranges::equal(std::views::keys(*others), std::views::keys(messages)))
            return when + "other messages: " + join(*others) + "not " + join(messages) + "\n";
        undoAll();
        const std::string difference = differenceOfRedrawn(start, measureLooks(*m_site.doc));
        return difference.empty() ? "" : when + "undone, " + difference + "\n";
    }
    void undoAll() {
        while (m_site.doc->getTransactions().undo())
            continue;
        // Undoing changes the building but not the names, which may still stand for elements that
        // the calls had drawn.
        m_site.ids = m_names;
    }

    // If a wall is deleted and another one drawn or moved next, the room between them stays as it is, with a warning,
    // in one of the two cases. The edges of overlapping openings depend on the order in which they were cut: a door
    // that was moved to a second wall only cuts it at the end of the transaction.
    void excuse(const Message& message) {
        // Has to run before anything is undone, since the hosts of the inserts are looked up in
        // the building as it is now.
        if (message.name == kRoomStays)
            m_excused.insert(message.elements.begin(), message.elements.end());
        else if (message.name == kOverlapsOther)
            for (const ElementId id : message.elements)
                if (const auto* insert = m_site.doc->getElementAs<FamilyInstance>(id))
                    m_excused.insert(insert->getHostId());
    }
    // These compare the building before and after a transaction, so they may depend on what else was moved or drawn.
    static bool isAboutDifferences(const std::string& name) {
        return name == kRoomStays || name == "String_Zonara_NewPlace" || name == "String_Family_StandsInWall" ||
               name == "String_Family_LeftByFloor";
    }
    // A message may only be missing if a later call has settled the matter.
    std::string compareMessages(const Texts& together) {
        std::set<std::string> apart;
        for (size_t i = 0; i < m_calls.size(); ++i)
            for (const auto& [name, text] : m_messages[i]) {
                apart.insert(name);
                if (together.contains(name) || isAboutDifferences(name))
                    continue;
                undoAll();
                // If call 2 gave a message that is missing at the end, calls 0 to 2 are made
                // together. If it appears then, a later call has settled it; otherwise it's a
                // fault.
                if (const std::optional<Texts> first = callTogether(i + 1); !first || !first->contains(name))
                    return "doesn't say in one transaction: " + text + "\n";
            }
        for (const auto& [name, text] : together)
            if (!apart.contains(name) && !isAboutDifferences(name))
                return "only says in one transaction: " + text + "\n";
        return "";
    }
    Texts takeMessages() {
        Texts texts;
        for (const Message& message : m_site.takeMessages()) {
            // Of several messages with the same name the last text stays, which is enough as
            // comparisons go by name.
            texts[message.name] = message.text;
            excuse(message);
        }
        return texts;
    }
    static std::string join(const Texts& messages) {
        std::string all;
        for (const auto& [name, text] : messages)
            all += text + " ";
        return all;
    }

    Site& m_site;
    std::map<std::string, ElementId> m_names;  // before the calls
    std::vector<const Call*> m_calls, m_toGiveUp;
    std::vector<Texts> m_messages;  // of each call in a transaction of its own
    std::set<ElementId> m_excused;
    std::string m_refusal;
    int m_numRefused = 0;
};

Series rollSeries(Dice* dice) {
    Series series;
    std::vector<Target> targets;
    std::vector<const Thing*> later;
    // Things left for later count as missing, and so do those that need them. This way a whole
    // chain is put off, though only direct needs are checked.
    std::set<std::string> missing;
    for (const Thing& thing : getThings()) {
        targets.push_back({thing.name, thing.kind});
        const bool isPossible =
            std::ranges::none_of(thing.needs, [&](const std::string& name) { return missing.contains(name); });
        if (isPossible && dice->roll(8))
            series.things.push_back(&thing);
        else {
            later.push_back(&thing);
            missing.insert(thing.name);
        }
    }
    if (dice->flip()) {  // the calls then concern each other more often
        constexpr int kNeighbors = 8;
        // Leaves room for all neighbors: of 30 targets the first is at most number 22, and 22 + 8
        // = 30. There have to be at least 8 targets.
        const auto first = targets.begin() + dice->roll(static_cast<int>(targets.size()) - kNeighbors + 1);
        targets = std::vector<Target>(first, first + kNeighbors);
    }
    const int numCalls = 4 + dice->roll(9);
    for (int i = 0; i < numCalls; ++i)
        if (!later.empty() && dice->roll(3) == 0) {
            // Taken from the front, so that things are drawn in the order of getThings, after
            // those they need.
            const Thing* thing = later.front();
            later.erase(later.begin());
            series.calls.push_back({thing->name + " drawn", [=](Site& site) {
                                        const Element* drawn = thing->draw(site);
                                        site.note(thing->name, drawn);
                                        return drawn ? Err_Success : Err_NotApplicable;
                                    }});
        } else {
            series.calls.push_back(rollCall(dice, &targets));
        }
    return series;
}

}  // namespace

TrialOutcome tryCalls(int seed) {
    getEmptyBuilding();
    Dice dice(seed);
    const Series series = rollSeries(&dice);
    Plan plan(seed, static_cast<int>(series.things.size()), 0);
    // The plan gets one step per call instead. Its numbers are positions in the series, which
    // stays whole, so they remain valid when the plan is reduced.
    plan.steps.clear();
    for (size_t i = 0; i < series.calls.size(); ++i)
        plan.steps.push_back({Plan::Apply, static_cast<int>(i)});
    plan.drawsAtOnce = true;
    const auto run = [&](const Plan& tried) { return runApart([&] { return CallsTrial(series, tried).run(); }); };
    TrialOutcome outcome = run(plan);
    if (outcome.fault.empty() || outcome.fault == kTakesTooLong)
        return outcome;
    // For each thing the positions of those it needs. rollSeries has put a thing in this list only
    // if its needs are there too.
    std::vector<std::set<int>> needs;
    for (const Thing* thing : series.things) {
        std::set<int>& needed = needs.emplace_back();
        for (size_t i = 0; i < series.things.size(); ++i)
            if (thing->needs.contains(series.things[i]->name))
                needed.insert(static_cast<int>(i));
    }
    // Any fault keeps a smaller plan, even one other than the first. That's why the plan is run
    // once more below, to report the fault that belongs to what is left.
    reduce(&plan, needs, [&](const Plan& tried) { return !run(tried).fault.empty(); });
    outcome.fault = run(plan).fault;
    for (const int thing : plan.pieces)
        outcome.fault += "  " + series.things[thing]->name + "\n";
    for (const Plan::Step& step : plan.steps)
        outcome.fault += "  - " + series.calls[step.change].name + "\n";
    return outcome;
}
