// Creates random documents with many steps and changes them in random ways: in transactions, nested transactions,
// partial regenerations, undo, redo and rollbacks. After each change, every stored value must be correct, no step may
// have run without a reason, undo must restore every byte, and another regeneration must find nothing to do. Increase
// the numbers below for a more thorough test.
#include "RandomSteps.h"

#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Search/ElemRecIterTest.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

// Each mix runs with the seeds 1 to 10 and makes up to 40 changes per seed, so a mix without
// faults stands for 400 changes.
constexpr unsigned kNumSeeds = 10;
constexpr int kNumChanges = 40;
constexpr int Step = RandomElement::Step;
using Event = RandomElement::Event;
using Texts = std::map<ElementId, std::string>;

// An empty list of habits gives elements that only compute. The two flags add operations to
// commitSome() and are independent of the habits.
struct Mix {
    const char* name;
    std::vector<Habit> habits;
    bool hasInner = false;    // nested transactions, both committed and rolled back
    bool hasPartial = false;  // regenerations of some elements only
};

// Keeps one document together with the texts it must have. An operation either moves m_now to
// another recorded state or must leave the document exactly as m_history[m_now] describes it. All
// choices come from m_random, so a seed named in a failure repeats the same choices.
class RandomDocument {
public:
    RandomDocument(unsigned seed, const Mix& mix) : m_random(seed), m_mix(mix) {
        Transaction transaction({}, &m_doc, "registry");
        // The id is reserved before the element exists because step 1 refers to inputs of the
        // registry itself. Clearing the history afterwards keeps undo from removing the registry,
        // so entry 0 of m_history is the state without any undo steps.
        m_registry = m_doc.reserveSequentialIds(1);
        auto* registry = new RandomElement(&m_doc);
        registry->addStep(0);
        registry->addStep(1, {{AtomType::Param, m_registry, 0}, {AtomType::Param, m_registry, 1}});
        RandomElement::add(&m_doc, registry, m_registry);
        transaction.commit();
        transactions().clearHistory();
        m_history = {textsOf(m_doc)};
    }

    // Returns a description of the first fault, or an empty string.
    std::string run() {
        for (int i = 0; i < kNumChanges; ++i) {
            // findNeedlessRuns() looks for reasons in this list only, so it must not contain
            // events of earlier changes.
            RandomElement::events().clear();
            std::string fault = takeAnyWay();
            if (fault.empty())
                fault = findFault();
            if (!fault.empty())
                return "change " + std::to_string(i) + ": " + fault;
        }
        // With every atom touched, nothing can rely on an earlier result. The values built up by
        // many partial updates must be the same as those of this full calculation.
        Transaction transaction({}, &m_doc, "everything");
        markAllAtomsTouched(&m_doc);
        if (transaction.commit() != Err_Success || claimReport("does not come to an end"))
            return "a full regeneration fails";
        return textsOf(m_doc) == m_history[m_now] ? "" : "a full regeneration gives something else";
    }

private:
    DocTransactions& transactions() { return m_doc.getTransactions(); }
    RandomElement* get(ElementId id) const { return m_doc.getElementAs<RandomElement>(id); }
    int any(int count) { return static_cast<int>(m_random() % count); }

    // ---- Operations ---------------------------------------------------------------------------------------------
    std::string takeAnyWay() {
        // One choice in ten is an undo, one a redo and one a transaction without a commit. The
        // other seven commit.
        switch (any(10)) {
            case 0:
                // m_now follows what undo() reports, not the request. At 0 it must stay where it
                // is, because as an unsigned number it would wrap around.
                m_now -= transactions().undo();
                return "";
            case 1:
                m_now += transactions().redo();
                return "";
            case 2: {
                // The transaction ends without a commit, so its changes must vanish. In half of
                // the cases its steps run first, and then their results must vanish too. m_now
                // doesn't move, so findFault() compares with the state before.
                Transaction transaction({}, &m_doc, "given up");
                changeSome(4);
                if (any(2))
                    m_doc.regenerate(RegenerateOptions("given up"));
                return "";
            }
            default:
                return commitSome();
        }
    }

    std::string commitSome() {
        // A commit needn't add an undo step, as change() sometimes does nothing. Only a higher
        // number of steps shows that there is a new state to record.
        const int numStepsBefore = transactions().getNumUndoSteps();
        Transaction transaction({}, &m_doc, "change");
        changeSome(4);
        if (m_mix.hasInner && any(2))
            changeWithin();
        if (m_mix.hasPartial && any(2))
            regenerateSome();
        if (transaction.commit() != Err_Success)
            return "the commit fails";
        if (claimReport("does not come to an end"))
            return "no end";
        if (transactions().getNumUndoSteps() > numStepsBefore) {
            // Cuts off the states that could have been redone before this commit. For example,
            // with five entries and m_now at 2, entries 0 to 2 remain and the new texts become
            // entry 3.
            m_history.resize(++m_now);
            m_history.push_back(textsOf(m_doc));
        }
        return findNeedlessRuns();
    }

    void changeWithin() {
        // The list of events isn't part of the document, so a rollback doesn't shorten it. Without
        // this copy, a run that was rolled back would count as the last one, and the necessary run
        // after it would look needless.
        const auto eventsBefore = RandomElement::events();
        Transaction inner({}, &m_doc, "inner");
        changeSome(3);
        if (any(2)) {
            inner.commit();
            return;
        }
        if (any(2))
            m_doc.regenerate(RegenerateOptions("inner"));
        inner.rollBack();
        RandomElement::events() = eventsBefore;
    }

    void regenerateSome() {
        // Leaves out the ids with one remainder, for example 4, 7 and 10 if leftOut is 1. Their
        // steps stay pending and must run in the commit that follows.
        struct TwoThirds : ElemRecIterTest {
            explicit TwoThirds(int leftOut) : leftOut(leftOut) {}
            bool operator()(const ElemRecAccess* record) const override { return record->id().getInt() % 3 != leftOut; }
            int leftOut;
        } some(any(3));
        m_doc.regenerate(RegenerateOptions("partial"), &some);
    }

    // ---- Changes ------------------------------------------------------------------------------------------------
    std::vector<ElementId> getDrawn() const {
        // Elements made by a habit belong to the element that created them. They are neither
        // changed directly nor offered as parents.
        std::vector<ElementId> drawn;
        for (ElementId id : m_doc.getAllElementIds())
            if (get(id)->getHabit() != Habit::Made && get(id)->getHabit() != Habit::Type)
                drawn.push_back(id);
        return drawn;
    }

    void changeSome(int most) {
        // Counts down to 0 inclusive, so there is at least one change: any(4) gives 0 to 3, which
        // makes one to four changes.
        for (int i = any(most); i >= 0; --i)
            change();
    }

    void change() {
        const std::vector<ElementId> drawn = getDrawn();
        // The registry counts as drawn, so a new document first gets three more elements. Later
        // this also refills a document after removals.
        if (drawn.size() < 4 || any(8) == 0) {
            draw();
            return;
        }
        RandomElement* element = get(drawn[any(static_cast<int>(drawn.size()))]);
        switch (any(8)) {
            case 0:
                // Gives step 0 up to two new parents. These needn't have changed themselves, so
                // the touch at the end is the step's reason to run.
                element->preTouch();
                element->clearParents(0);
                for (int i = any(3); i > 0; --i)
                    element->addStep(0, {anyParent(element->getId())});
                element->touch(Step, 0);
                break;
            case 1:
                // The registry has to stay because elements that choose a type refer to it by its
                // id.
                if (any(2) && element->getId() != m_registry)
                    remove(element);
                break;
            case 2:
                // Nothing has changed here, so the step may run but must arrive at the same value.
                element->touch(Step, any(element->getNumSteps()));
                break;
            default:
                element->setInput(any(3), any(10));
        }
    }

    // Touches everything that depends on the element before deleting it.
    void remove(RandomElement* element) {
        const EarlierCalls::Whole call;  // otherwise the deletion would first bring what was touched up to date
        const ElementId id = element->getId();
        for (ElementId other : m_doc.getAllElementIds()) {
            // draw() creates at most five steps, numbered 0 to 4, so this bound covers them. The
            // element itself is left out because it is about to go.
            for (int step = 0; other != id && step < 6; ++step) {
                const std::vector<Atom> parents = get(other)->getParentsOf(step);
                if (std::any_of(parents.begin(), parents.end(), [id](const Atom& a) { return a.getElementId() == id; }))
                    get(other)->touch(Step, step);
            }
        }
        for (ElementId made : element->getMade())
            if (m_doc.isElementValid(made))
                m_doc.deleteElementAndChildren(made);
        m_doc.deleteElementAndChildren(id);
    }

    void draw() {
        const ElementId id = m_doc.reserveSequentialIds(1);
        // Two of the numbers stand for no habit. With seven habits, two in nine elements have none
        // on average, and with an empty list no element has one.
        const int habit = any(static_cast<int>(m_mix.habits.size()) + 2);
        auto* element = new RandomElement(&m_doc, habit < 2 ? Habit::None : m_mix.habits[habit - 2]);
        for (int input = 0; input < 3; ++input)
            element->setInput(input, any(10));
        if (any(2))
            element->setFinishes();
        const int numSteps = element->getHabit() == Habit::PostCallback ? 3 : 2 + any(4);
        for (int step = 0; step < numSteps; ++step) {
            // Creates the step even if the loop below adds no parents. A parent within the same
            // element has a lower number, as any(step) is less than step, so the steps of one
            // element can't form a ring.
            element->addStep(step);
            for (int i = any(4); i > 0; --i)
                element->addStep(step, {anyParent(id)});
            if (step > 0 && any(2))
                element->addStep(step, {{Step, id, any(step)}});
        }
        const Atom ownInput(AtomType::Param, id, 1);
        switch (element->getHabit()) {
            case Habit::ChooseType:
                element->setTypes(m_registry);
                element->addStep(1, {ownInput});
                // Step 1 selects the type, so step 2 must wait for it and also for the step of
                // whatever type is selected then. This parent can be a different atom after each
                // run of step 1.
                element->addStep(2, {{Step, id, 1}, {Step, id, RandomElement::kChosenType}});
                break;
            case Habit::TouchOwnParent:
                element->addStep(1, {ownInput});
                break;
            case Habit::PostCallback:
                element->addStep(1, {ownInput});
                // Drops the random parents, so that step 2 follows input 8. anyParent() offers the
                // same input to other elements.
                element->clearParents(2);
                element->addStep(2, {{AtomType::Param, id, 8}});
                break;
            default:
                break;
        }
        // Neither draw() nor change() sets input 7; they use inputs 0 to 2.
        if (any(3) == 0)
            element->addStep(any(numSteps), {{AtomType::Param, id, 7}});
        RandomElement::add(&m_doc, element, id);
        // If the previous element writes to the next one, there is one now.
        if (RandomElement* before = get(ElementId(id.getInt() - 1));
            before && before->getHabit() == Habit::WriteElsewhere)
            before->touch(Step, 1);
    }

    // Only earlier elements can be parents, which prevents rings.
    Atom anyParent(ElementId follower) {
        const std::vector<ElementId> drawn = getDrawn();
        const RandomElement* parent = drawn.empty() ? nullptr : get(drawn[any(static_cast<int>(drawn.size()))]);
        // Ids grow, so a parent must have a lower id than its follower. If follower 5 draws
        // element 7, it gets one of its own inputs instead, which can't close a ring.
        if (!parent || parent->getId() >= follower || any(4) == 0)
            return {AtomType::Param, follower, any(3)};
        const ElementId id = parent->getId();
        if (parent->hasFinish() && any(4) == 0)
            return {AtomType::Finish, id};
        if (any(4) == 0)
            return {AtomType::Param, id, any(3)};
        if (parent->getHabit() == Habit::PostCallback && any(2))
            return {AtomType::Param, id, 8};
        return {Step, id, any(parent->getNumSteps())};
    }

    // ---- Checks -------------------------------------------------------------------------------------------------
    std::string findFault() {
        // Right after a commit that added a state, this can't differ. It matters after undo, redo,
        // a transaction that was given up, and a commit without an undo step.
        if (textsOf(m_doc) != m_history[m_now])
            return "the document is not what it was";
        std::string stale;
        for (ElementId id : m_doc.getAllElementIds())
            stale += get(id)->getStale();
        if (!stale.empty())
            return "stale:" + stale;
        // This check comes last because the regeneration could repair a stale value before it is
        // noticed.
        RegenLog log(&m_doc);
        m_doc.regenerate(RegenerateOptions("again"));
        return log.getExecuted().empty() ? "" : std::string("runs again: ") + log.getExecuted()[0].asString().c_str();
    }

    // A step may only run again if it is new, was touched, or a parent has changed since its last run.
    std::string findNeedlessRuns() const {
        const auto& events = RandomElement::events();
        std::map<Atom, size_t> lastRun;
        std::string needless;
        for (size_t i = 0; i < events.size(); ++i) {
            const auto& [what, atom] = events[i];
            // This is null if the element was deleted after its step ran. Such runs are recorded
            // but not judged.
            const RandomElement* element = get(atom.getElementId());
            if (what != Event::Run)
                continue;
            // Only events between two runs of the same step count. If it ran at positions 1 and 5,
            // the second run needs a reason at 2, 3 or 4.
            const size_t since = lastRun.count(atom) ? lastRun[atom] + 1 : 0;
            lastRun[atom] = i;
            // The step that depends on the selected type had a different parent before.
            if (!element || atom.getType() != Step ||
                (element->getHabit() == Habit::ChooseType && atom.getOtherData() == 2))
                continue;
            const std::vector<Atom> parents = element->getParentsOf(atom.getOtherData());
            // The run of a parent is no reason by itself; the parent must have been changed or
            // touched. An event for type 0 of the element is a reason for all of its steps.
            const bool hasReason = std::any_of(events.begin() + since, events.begin() + i, [&](const auto& event) {
                return event.first != Event::Run &&
                       (event.second == atom || event.second == Atom(0, atom.getElementId()) ||
                        std::find(parents.begin(), parents.end(), event.second) != parents.end());
            });
            if (!hasReason)
                needless += std::string(" ") + atom.asString().c_str();
        }
        return needless.empty() ? "" : "needless:" + needless;
    }

    ADocument m_doc;
    std::mt19937 m_random;
    // Only a reference, so the mix must outlive the document. The test parameter does.
    const Mix& m_mix;
    ElementId m_registry;
    // Entries before m_now can be reached by undo, those after it by redo.
    std::vector<Texts> m_history;  // after each undo step
    size_t m_now = 0;
};

struct RandomStepsTest : testing::TestWithParam<Mix> {
    void TearDown() override {
        while (claimReport("A callback after a change has failed"))  // some callbacks throw
            continue;
    }
};

TEST_P(RandomStepsTest, RandomStepsProduceCorrectValues) {
    // An empty string means no fault. A seed that fails doesn't keep the others from running.
    for (unsigned seed = 1; seed <= kNumSeeds; ++seed)
        EXPECT_EQ(RandomDocument(seed, GetParam()).run(), "") << "seed " << seed;
}

const std::vector<Habit> kAllButErrors{Habit::MakeElements,   Habit::ChooseType, Habit::WriteElsewhere,
                                       Habit::TouchOwnParent, Habit::Try,        Habit::KeepFromTrial,
                                       Habit::PostCallback};
std::vector<Habit> allHabits() {
    std::vector<Habit> all = kAllButErrors;
    all.push_back(Habit::Fail);
    return all;
}

// Each habit is tested alone before the combinations, so a fault in a single mix points to its
// habit. The names become parts of the test names and must be unique.
INSTANTIATE_TEST_SUITE_P(
    Mixes, RandomStepsTest,
    testing::Values(Mix{"Plain", {}}, Mix{"Inner", {}, true}, Mix{"Partial", {}, false, true},
                    Mix{"MakeElements", {Habit::MakeElements}}, Mix{"ChooseType", {Habit::ChooseType}},
                    Mix{"WriteElsewhere", {Habit::WriteElsewhere}}, Mix{"TouchOwnParent", {Habit::TouchOwnParent}},
                    Mix{"Try", {Habit::Try}}, Mix{"KeepFromTrial", {Habit::KeepFromTrial}},
                    Mix{"PostCallback", {Habit::PostCallback}}, Mix{"Fail", {Habit::Fail}},
                    Mix{"AllButErrors", kAllButErrors, true, true}, Mix{"All", allHabits(), true, true}),
    [](const auto& info) { return info.param.name; });

}  // namespace
