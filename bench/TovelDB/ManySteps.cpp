// Four times as many steps, callbacks or trials take about four times as long, however they depend on each other.
#include "bench/Ratio.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Transactions/ADocUndoAndFailureSwapper.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"

#include <functional>
#include <vector>

namespace {

// Measures how the time of a transaction grows when 2,000 elements change instead of 500. Each
// benchmark passes a function that sets up every worker: what its first step does, what that step
// must run after, and what a second step follows. A crew builds the workers in one transaction;
// changeAll then touches the parameter of each, and the commit sets off the steps. The patterns
// chosen are those in which the steps depend on each other most: a shared hub, a whole class,
// pairs, a ring of trials, and callbacks on one target.
constexpr int kFirst = 1001, kSecond = 1002;  // atom types of the steps

// The first step runs when the element's parameter is touched; a second one can depend on other atoms.
class Worker : public Element {
    A_CLASS(Worker)
public:
    explicit Worker(ADocument* doc) : Element(doc) {}
    // Defined after WorkerStep, because it creates such steps while their code in turn needs the
    // complete Worker.
    void getDetermRegenSteps(Arr<RegenStep*>* steps) const override;

    // Run by the first step only, and may be empty. Of the public members here, only values is
    // registered as a field of the class.
    std::function<void()> work;
    std::vector<Atom> runsAfter;  // the first step depends on these
    std::vector<Atom> secondFollows;
    kvo::Map<int, int> values;

private:
    Worker() = default;
};
A_CLASS_DEF(Worker, Element, A_CREATE)
A_FIELDS(Worker, 1, A_F(values))

class WorkerStep : public RegenStep {
public:
    WorkerStep(int type, ElementId worker) : RegenStep(type, worker) {}
    // Has two uses: with a list it only adds the atoms that the step depends on, and with null it
    // does the work. The first step depends on parameter 0 of its own worker, the one that
    // changeAll touches; the second depends on whatever secondFollows holds.
    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        auto* worker = doc->getElementAs<Worker>(getElementId());
        if (!parents) {
            worker->preTouch();
            if (getAtom().getType() == kFirst && worker->work)
                worker->work();
        } else if (getAtom().getType() == kFirst) {
            parents->append({AtomType::Param, getElementId(), 0});
        } else {
            for (const Atom& parent : worker->secondFollows)
                parents->append(parent);
        }
        return Err_Success;
    }
    void getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const override {
        if (getAtom().getType() == kFirst)
            for (const Atom& parent : doc->getElementAs<Worker>(getElementId())->runsAfter)
                parents->append(parent);
    }
};

// The second step exists only if it has something to follow, so benchmarks that leave
// secondFollows empty have one step per worker.
void Worker::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    steps->append(new WorkerStep(kFirst, getId()));
    if (!secondFollows.empty())
        steps->append(new WorkerStep(kSecond, getId()));
}

struct Crew {
    using Prepare = std::function<void(Crew&, Worker*, int)>;
    Crew(int size, const Prepare& prepare) {
        Transaction transaction({}, &doc, "Hire");
        for (int i = 0; i < size; ++i) {
            workers.push_back(new Worker(&doc));
            doc.addElement(workers.back());
        }
        // This needs a loop of its own: prepare may ask for the id of any other worker, including
        // later ones, so all of them must have been added first. It still comes before the commit.
        for (int i = 0; i < size; ++i)
            prepare(*this, workers[i], i);
        transaction.commit();
    }
    void changeAll() {
        Transaction transaction({}, &doc, "Work");
        for (Worker* worker : workers)
            worker->markAtomTouched(AtomType::Param, 0);
        transaction.commit();
        doc.getTransactions().clearHistory();  // otherwise each round would mainly measure memory allocation
    }
    ADocument doc;
    std::vector<Worker*> workers;
};

// With four times the workers, linear growth gives a ratio of about 4 and quadratic growth about
// 16. The limit of 8 lies between them, so it tolerates noise but not a cost for every pair.
void reportGrowth(benchmark::State& state, const Crew::Prepare& prepare) {
    Crew small(500, prepare), large(2000, prepare);
    reportRatio(
        state, 8, [&] { large.changeAll(); }, [&] { small.changeAll(); }, 1);
}

void AllTouchWhatAllFollow(benchmark::State& state) {
    reportGrowth(state, [](Crew& crew, Worker* worker, int) {
        Worker* hub = crew.workers[0];
        // Every first step touches the same atom and every second step follows it. Handling each
        // touch for each follower would take 4,000,000 operations for 2,000 workers but 250,000
        // for 500.
        worker->work = [hub] { hub->markAtomTouched(AtomType::Param, 1); };
        worker->secondFollows = {{AtomType::Param, hub->getId(), 1}};
    });
}
BENCHMARK(AllTouchWhatAllFollow)->Iterations(1);

void AllFollowAClass(benchmark::State& state) {
    reportGrowth(state, [](Crew&, Worker* worker, int) {
        // The atom carries the class in place of an element id, so all second steps name one and
        // the same parent.
        worker->secondFollows = {{kFirst, Worker::s_GetARunTimeClass()}};
    });
}
BENCHMARK(AllFollowAClass)->Iterations(1);

void PairsThatRunAfterEachOther(benchmark::State& state) {
    reportGrowth(state, [](Crew& crew, Worker* worker, int i) {
        // Flipping the lowest bit pairs 0 with 1, 6 with 7 and so on, and each of the two is to
        // run after the other, which is a cycle. The number of workers must be even, or the last
        // one would look beyond the end of the vector.
        worker->runsAfter = {{kFirst, crew.workers[i ^ 1]->getId()}};
    });
}
BENCHMARK(PairsThatRunAfterEachOther)->Iterations(1);

void AllTrySomething(benchmark::State& state) {
    reportGrowth(state, [](Crew& crew, Worker* worker, int i) {
        // The last worker goes on to worker 0, so the workers form a ring. Each touches the very
        // atom that the next one's first step depends on, but does so while the trial is in scope.
        Worker* next = crew.workers[(i + 1) % crew.workers.size()];
        worker->work = [&crew, next] {
            ADocUndoAndFailureSwapper trial(&crew.doc);
            next->preTouch();
            next->markAtomTouched(AtomType::Param, 0);
        };
    });
}
BENCHMARK(AllTrySomething)->Iterations(1);

// Each callback changes an element whose size is proportional to the number of callbacks.
void AllPostCallbacks(benchmark::State& state) {
    struct Write : AfterExecutionCallback {
        Write(Worker* target, int key) : target(target), key(key) {}
        Err operator()(ADocument*) const override {
            target->preTouch();
            // Each worker writes under its own number, so the map grows to 2,000 entries in the
            // large crew and later rounds overwrite them. Copying the whole map for every callback
            // would therefore make the cost quadratic.
            target->values[key] = key;
            return Err_Success;
        }
        Worker* target;
        int key;
    };
    reportGrowth(state, [](Crew& crew, Worker* worker, int i) {
        Worker* target = crew.workers[0];
        // The step only posts the callback; the write to the target is left to the callback
        // itself.
        worker->work = [&crew, target, i] { crew.doc.postAfterExecutionCallback(new Write(target, i), nullptr); };
    });
}
BENCHMARK(AllPostCallbacks)->Iterations(1);

}  // namespace
