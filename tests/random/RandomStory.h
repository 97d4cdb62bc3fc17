// A random trial of one document: what is drawn, how it is changed afterwards, and what it must contain at each point
// according to formulas. `State` holds whatever these formulas depend on.
//
// Several changes may share a transaction, and they are undone, redone, and continued in the reopened file. A refused
// change must change nothing. Messages to the user are faults, too, unless the story expects some: everything that is
// tried should just work.
#pragma once

#include "Findings.h"
#include "Site.h"
#include "TovelDB/Transactions/DocTransactions.h"

#include <functional>
#include <set>
#include <string>
#include <vector>

template <class State>
struct RandomStory {
    struct Piece {
        std::string name;
        std::function<void(Site&)> draw;
        std::function<void(const State&, Findings*)> expect = [](const State&, Findings*) {};
        std::set<int> needs = {};  // the indices of pieces that it is drawn on
        std::function<bool(const State&)> fits = [](const State&) { return true; };  // whether it can exist
        std::function<void(State*)> enter = [](State*) {};                           // adds it to the initial state
    };
    struct Change {
        std::string name;
        std::function<bool(State*)> advance;            // what the state becomes; false if the change isn't possible
        std::function<Err(Site&, const State&)> apply;  // changes the document, which has the former state
        bool isOneCall = true;                          // or several, of which any may be refused
        bool opensProject = false;  // continues in another document, where nothing can be undone at first
    };

    State start;
    std::string setting;  // describes `start` in reports of faults; may be empty
    std::vector<Piece> pieces;
    std::vector<Change> changes;
    std::function<Findings(const Site&)> look;  // what the document contains
    // What it must contain, in addition to the pieces.
    std::function<Findings(const State&)> expect = [](const State&) { return Findings(); };
    // What happens to the state at the end of each transaction.
    std::function<void(State*)> settle = [](State*) {};
    // Run before and after the pieces are drawn, in transactions of their own. May be empty.
    std::function<void(Site&)> begin, finish;
    // If this is set, users may be warned. An element that a warning names may differ from its formula: the change is
    // then undone. Returns the names of the elements in Findings.
    std::function<std::map<ElementId, std::string>(const Site&)> listNames;
};

// A change that is always possible. `set` changes the state, `apply` the document.
template <class State, class Set, class Apply>
typename RandomStory<State>::Change makeSetting(const std::string& name, Set set, Apply apply) {
    return {name,
            [=](State* state) {
                set(state);
                return true;
            },
            [=](Site& site, const State&) { return apply(site); }};
}

// What happens in a trial, in this order.
struct Plan {
    enum Kind { Apply, ApplyWithNext, Undo, Redo, Reopen };
    struct Step {
        Kind kind = Apply;
        int change = -1;
    };
    std::set<int> pieces;
    std::vector<Step> steps;
    bool drawsAtOnce = true;

    Plan(int seed, int numPieces, int numChanges);
};

struct TrialOutcome {
    std::string fault;  // what is wrong; empty if everything was right
    int numCompared = 0, numRefused = 0;
};

template <class State>
class RandomTrial {
public:
    RandomTrial(const RandomStory<State>& story, const Plan& plan) : m_story(story), m_plan(plan) {
        for (const int piece : plan.pieces)
            story.pieces[piece].enter(&m_past[0]);
        story.settle(&m_past[0]);
    }

    TrialOutcome run() {
        draw();
        compare("drawn");
        for (size_t i = 0; i < m_plan.steps.size() && !isOver(); ++i) {
            m_step = std::to_string(i + 1);
            switch (m_plan.steps[i].kind) {
                case Plan::Undo:
                    travel(-1);
                    break;
                case Plan::Redo:
                    travel(1);
                    break;
                case Plan::Reopen:
                    reopen();
                    break;
                default:
                    apply(&i);
            }
        }
        return m_outcome;
    }

private:
    using Change = typename RandomStory<State>::Change;

    bool isOver() const { return !m_outcome.fault.empty(); }
    void draw() {
        const auto drawPiece = [&](int piece) { m_story.pieces[piece].draw(m_site); };
        if (m_story.begin)
            m_story.begin(m_site);
        if (m_plan.drawsAtOnce)
            m_site.change([&] { std::ranges::for_each(m_plan.pieces, drawPiece); });
        else
            for (const int piece : m_plan.pieces)
                m_site.change([&] { drawPiece(piece); });
        if (m_story.finish)
            m_story.finish(m_site);
        m_site.doc->getTransactions().clearHistory();
    }
    // Undo and redo; there may be nothing to undo.
    void travel(int way) {
        if (m_now + way < 0 || m_now + way >= static_cast<int>(m_past.size()))
            return;
        DocTransactions& transactions = m_site.doc->getTransactions();
        m_now += way;
        if (way < 0 ? transactions.undo() : transactions.redo())
            compare(way < 0 ? "undone" : "redone");
        else
            m_outcome.fault = m_step + ": can't be undone or redone";
    }
    void startAgain(const State& state) {
        m_past = {state};
        m_now = 0;
    }
    void reopen() {
        startAgain(State(m_past[m_now]));
        if (m_site.reopen())
            compare("reopened");
        else
            m_outcome.fault = m_step + ": the file can't be opened";
    }
    bool opensProject(size_t i) const {
        const int change = m_plan.steps[i].change;
        return change >= 0 && m_story.changes[change].opensProject;
    }
    void openProject(const Change& change) {
        State state = m_past[m_now];
        if (!change.advance(&state) || !fits(state))
            return;
        if (change.apply(m_site, m_past[m_now]))
            m_site.fail("refused: " + change.name);
        startAgain(state);
        compare(change.name);
    }
    // Makes the change at `*i` and those that share its transaction.
    void apply(size_t* i) {
        if (opensProject(*i))
            return openProject(m_story.changes[m_plan.steps[*i].change]);
        State state = m_past[m_now];
        std::vector<std::pair<const Change*, State>> changes;  // with the state before each
        for (bool hasNext = true; hasNext; *i += hasNext) {
            const Plan::Step& step = m_plan.steps[*i];
            State next = state;
            if (m_story.changes[step.change].advance(&next) && fits(next)) {
                changes.emplace_back(&m_story.changes[step.change], state);
                state = next;
            }
            hasNext = step.kind == Plan::ApplyWithNext && *i + 1 < m_plan.steps.size() &&
                      m_plan.steps[*i + 1].change >= 0 && !opensProject(*i + 1);
        }
        if (changes.empty())
            return;
        m_story.settle(&state);
        // A single call that is refused must change nothing. After several, the caller has to roll back.
        const bool isOneCall = changes.size() == 1 && changes[0].first->isOneCall;
        bool isRefused = false;
        const int numUndoSteps = m_site.doc->getTransactions().getNumUndoSteps();
        const bool isAccepted = m_site.change([&] {
            for (const auto& [change, before] : changes)
                if (const Err err = change->apply(m_site, before)) {
                    isRefused = true;
                    return isOneCall ? Err_Success : err;
                }
            return Err_Success;
        });
        if (!isAccepted || isRefused) {
            m_site.takeMessages();
            ++m_outcome.numRefused;
            state = m_past[m_now];
        }
        if (m_site.doc->getTransactions().getNumUndoSteps() > numUndoSteps) {
            m_past.resize(m_now + 1);
            m_past.push_back(state);
            ++m_now;
        } else {
            m_past[m_now] = state;  // nothing to undo, such as a value that was set again
        }
        if (compare(changes.back().first->name); m_hasWarned) {
            travel(-1);
            m_past.resize(m_now + 1);
        }
    }
    bool fits(const State& state) const {
        return std::ranges::all_of(m_plan.pieces, [&](int piece) { return m_story.pieces[piece].fits(state); });
    }
    void compare(const std::string& when) {
        m_hasWarned = false;
        m_outcome.fault = m_site.takeFault();
        const Messages all = m_site.takeMessages();
        const std::set<ElementId> warned = getElements(all);
        const std::string messages = join(all);
        if (!messages.empty() && !m_story.listNames)
            m_outcome.fault += m_step + " " + when + " with a message: " + messages + "\n";
        if (isOver())
            return;
        Findings expected = m_story.expect(m_past[m_now]), found = m_story.look(m_site);
        for (const int piece : m_plan.pieces)
            m_story.pieces[piece].expect(m_past[m_now], &expected);
        std::string text = differenceOf(expected, found);
        if (!text.empty() && !warned.empty()) {
            leaveOut(warned, &expected);
            leaveOut(warned, &found);
            text = differenceOf(expected, found);
            m_hasWarned = text.empty();
        }
        if (!text.empty())
            m_outcome.fault = m_step + " " + when + ":\n" + text + messages + (messages.empty() ? "" : "\n");
        if (m_story.listNames)
            for (const auto& [id, name] : m_story.listNames(m_site))
                m_names[id] = name;
        ++m_outcome.numCompared;
    }

    void leaveOut(const std::set<ElementId>& warned, Findings* findings) const {
        for (const ElementId id : warned)
            if (const auto name = m_names.find(id); name != m_names.end())
                findings->leaveOut(name->second);
    }

    const RandomStory<State>& m_story;
    const Plan& m_plan;
    Site m_site;
    std::vector<State> m_past{m_story.start};
    int m_now = 0;  // in m_past
    std::string m_step = "0";
    std::map<ElementId, std::string> m_names;  // also of elements that no longer exist
    bool m_hasWarned = false;                  // of the last differences
    TrialOutcome m_outcome;
};

inline constexpr const char* kTakesTooLong = "takes too long\n";  // a fault that would take too long to reduce
// Runs `work` in a process of its own, so that a crash or an endless loop is a fault like any other.
TrialOutcome runApart(const std::function<TrialOutcome()>& work);
// Leaves out steps and pieces while `fails`. `needs` are those of each piece.
void reduce(Plan* plan, const std::vector<std::set<int>>& needs, const std::function<bool(const Plan&)>& fails);

// Tries the story for one seed. The fault names the fewest pieces and changes that cause it.
template <class State>
TrialOutcome tryOut(const RandomStory<State>& story, int seed) {
    Plan plan(seed, static_cast<int>(story.pieces.size()), static_cast<int>(story.changes.size()));
    const auto run = [&](const Plan& tried) {
        return runApart([&] { return RandomTrial<State>(story, tried).run(); });
    };
    TrialOutcome outcome = run(plan);
    if (outcome.fault.empty() || outcome.fault == kTakesTooLong)
        return outcome;
    std::vector<std::set<int>> needs;
    for (const auto& piece : story.pieces)
        needs.push_back(piece.needs);
    reduce(&plan, needs, [&](const Plan& tried) { return !run(tried).fault.empty(); });
    outcome.fault = run(plan).fault;
    if (!story.setting.empty())
        outcome.fault += "  " + story.setting + "\n";
    for (const int piece : plan.pieces)
        outcome.fault += "  " + story.pieces[piece].name + "\n";
    constexpr const char* kNames[] = {"", " (in one transaction with the next)", "undo", "redo", "reopen"};
    for (size_t i = 0; i < plan.steps.size(); ++i) {
        const Plan::Step& step = plan.steps[i];
        outcome.fault += "  " + std::to_string(i + 1) + ". " +
                         (step.change < 0 ? "" : story.changes[step.change].name) + kNames[step.kind] + "\n";
    }
    return outcome;
}
