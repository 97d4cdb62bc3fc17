// Speed targets for documents: the time for a change must not depend on the size of the document.
#include "bench/Ratio.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"

#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

namespace {

// Measures changing, undoing, touching and regenerating in documents of different sizes. In the
// first fixture, twenty elements have a step that depends on the first element, so changing that
// one sets off a known, small amount of work among 1,000 or 100,000 elements. The second fixture
// feeds the document a long chain of empty steps, which shows the cost of ordering them alone.
// Step counts are compared as well as times, because they don't vary with the load of the machine.
constexpr int kFollowingType = 1001;

// Has one step, which depends on the parameter of another element.
class Follower : public Element {
    A_CLASS(Follower)
public:
    Follower(ADocument* doc, ElementId master) : Element(doc), m_master(master) {}
    // Elements without a valid master add no step of their own, which keeps the independent ones
    // out of the work.
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override {
        if (m_master.isValid())
            steps->append(new FollowerStep(Atom(kFollowingType, getId()), m_master));
        Element::getDetermRegenSteps(steps);
    }
    void setValue(double value) {
        preTouch();
        m_value = value;
        // The 7 must match the one in FollowerStep's parent atom. With another number, the
        // followers' steps wouldn't depend on this change.
        markAtomTouched(AtomType::Param, 7);
    }

private:
    Follower() = default;
    class FollowerStep : public RegenStep {
    public:
        FollowerStep(const Atom& atom, ElementId master) : RegenStep(atom), m_master(master) {}
        // With a list it names the master's atom as the parent; with null it runs and touches the
        // follower. The step keeps its own copy of the master's id, so it can answer without
        // looking up the element.
        Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
            if (parents)
                parents->append(Atom(AtomType::Param, m_master, 7));
            else
                doc->getElement(getElementId())->preTouch();
            return Err_Success;
        }

    private:
        ElementId m_master;
    };
    ElementId m_master;
    double m_value = 0;
};
A_CLASS_DEF(Follower, Element, A_CREATE)
A_FIELDS(Follower, 1, A_F(m_master), A_F(m_value))

// Twenty elements depend on the first one; the others are independent.
struct Building {
    explicit Building(int numElements) {
        Transaction transaction({}, &doc, "Build");
        for (int i = 0; i < numElements; ++i) {
            // elements[0] is read only from i = 1 on, when it has been added to the document and
            // its id can be used. Elements 1 to 20 follow it.
            elements.push_back(new Follower(&doc, i >= 1 && i <= 20 ? elements[0]->getId() : ElementId()));
            doc.addElement(elements.back());
        }
        transaction.commit();
    }
    void changeMaster() {
        Transaction transaction({}, &doc, "Change");
        elements[0]->setValue(++value);
        transaction.commit();
    }
    // Elements 100 to 199 have no followers, so the transaction holds these hundred changes and
    // sets off no follower's step. The document must have at least 200 elements.
    void change100() {
        Transaction transaction({}, &doc, "Change 100");
        for (int i = 100; i < 200; ++i)
            elements[i]->setValue(++value);
        transaction.commit();
    }
    ADocument doc;
    std::vector<Follower*> elements;
    double value = 0;
};

constexpr int kSmall = 1000, kLarge = 100000;

void ChangeInALargeDocument(benchmark::State& state) {
    Building small(kSmall), large(kLarge);
    // Packs two counts into one number: 45 steps asked and 20 executed give 45020. This stays
    // unambiguous while fewer than 1,000 steps are executed. The log has to be created before the
    // change so that it can record it.
    auto count = [](Building& building) {
        RegenLog log(&building.doc);
        building.changeMaster();
        return log.getNumAsked() * 1000 + static_cast<int>(log.getExecuted().size());
    };
    if (count(small) != count(large))
        state.SkipWithError("The large document asks or runs other steps");
    reportRatio(
        state, 1.5, [&] { large.changeMaster(); }, [&] { small.changeMaster(); }, 50);
}
BENCHMARK(ChangeInALargeDocument)->Iterations(1);

void UndoInALargeDocument(benchmark::State& state) {
    Building small(kSmall), large(kLarge);
    small.change100();
    large.change100();
    // The redo restores the change that the undo took back, so every round starts from the same
    // state with the same hundred elements to handle.
    auto undoAndRedo = [](Building& building) {
        building.doc.getTransactions().undo();
        building.doc.getTransactions().redo();
    };
    reportRatio(
        state, 1.2, [&] { undoAndRedo(large); }, [&] { undoAndRedo(small); }, 50);
}
BENCHMARK(UndoInALargeDocument)->Iterations(1);

void PreTouchAgain(benchmark::State& state) {
    Building building(kSmall);
    std::unordered_map<int, int> map;
    for (int i = 0; i < kSmall; ++i)
        map[i * 7] = i;
    // Stays open during the whole measurement. The first 100 calls of preTouch reach every element
    // used, so all later calls find one that was already touched in this transaction, and that is
    // the case to be measured.
    Transaction transaction({}, &building.doc, "Change");
    int key = 0;
    auto preTouch = [&] {
        key = (key + 1) % 100;
        building.elements[key]->preTouch();
    };
    auto lookUp = [&] {
        // The counter is shared with preTouch and stays below 100, so key * 7 is in the map and
        // the result of find can be used unchecked.
        key = (key + 1) % 100;
        benchmark::DoNotOptimize(map.find(key * 7)->second);
    };
    reportRatio(state, 3, preTouch, lookUp, 20000);
}
BENCHMARK(PreTouchAgain)->Iterations(1);

// Steps that do nothing, each depending on the previous one.
class ChainStep : public RegenStep {
public:
    explicit ChainStep(int place) : RegenStep(atomAt(place)), m_place(place) {}
    // All steps share one element id and differ only in their place, which makes it easy to name
    // the previous one.
    static Atom atomAt(int place) { return Atom(AtomType::Param, ElementId(1), place); }
    Err executeOrGetParents(const ControlledDocAccess&, Arr<Atom>* parents) override {
        // Place 0 starts the chain and has no parent; place 5 depends on place 4.
        if (parents && m_place > 0)
            parents->append(atomAt(m_place - 1));
        return Err_Success;
    }

private:
    int m_place;
};

struct Chain {
    ADocument doc;
    int length;
    explicit Chain(int length) : length(length) { doc.addElement(new Follower(&doc, ElementId())); }
    void run() {
        // Adds the steps in the reverse of the order they have to run in: for a length of 3 it
        // adds 2, 1, 0, but they must run as 0, 1, 2. The order of adding is thus no help to the
        // document.
        for (int i = length; i-- > 0;)
            doc.getRegenStepRepository()->addStep(new ChainStep(i), &doc);
        doc.regenerate(RegenerateOptions("chain"));
    }
};

void LongChain(benchmark::State& state) {
    Chain longOne(10000);
    const Ten<Chain> shortOnes(1000);
    reportRatio(
        state, kLimitAgainstTen, [&] { longOne.run(); }, [&] { shortOnes.each(&Chain::run); }, 3);
}
BENCHMARK(LongChain)->Iterations(1);

void ChainAgainstAPlainWalk(benchmark::State& state) {
    constexpr int length = 10000;
    Chain chain(length);
    // Does by hand the least that ordering the chain requires: it records every step's parents,
    // then follows them from the last step back to the first. Building the map is included because
    // run() has to add its steps too.
    auto walk = [] {
        std::map<Atom, std::vector<Atom>> parents;
        for (int i = length; i-- > 0;)
            parents[ChainStep::atomAt(i)] = i > 0 ? std::vector{ChainStep::atomAt(i - 1)} : std::vector<Atom>();
        std::map<Atom, bool> visited;
        std::vector<Atom> stack{ChainStep::atomAt(length - 1)};
        while (!stack.empty()) {
            const Atom atom = stack.back();
            stack.pop_back();
            // A new atom gets the value false from visited[atom], so exchange returns false the
            // first time and true from then on. Each atom is therefore expanded once, even if it
            // were on the stack twice.
            if (std::exchange(visited[atom], true))
                continue;
            for (const Atom& parent : parents[atom])
                stack.push_back(parent);
        }
        benchmark::DoNotOptimize(visited.size());
    };
    reportRatio(
        state, 20, [&] { chain.run(); }, walk, 3);
}
BENCHMARK(ChainAgainstAPlainWalk)->Iterations(1);

}  // namespace
