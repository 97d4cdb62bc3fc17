#include "StandIns.h"

#include "TovelDB/Document/ElemRecAccess.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Regeneration/BoolCallback.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "TovelDB/Search/ElemRecIterTest.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureResolution.h"

#include <gtest/gtest.h>

namespace {

using Atoms = std::vector<Atom>;

// Google Test creates this object anew for each test, so no document, pending step or result
// carries over to the next one.
struct RegenerationTest : testing::Test, StandInWorld {};

// An instance depends on its type. Selecting the type may create a new one, whose own steps must run before the
// instance continues.
TEST_F(RegenerationTest, NewTypesRunTheirStepsBeforeTheInstance) {
    StandIn* master = add();
    StandIn* instance = add();
    StandIn* slave = nullptr;
    const ElementId m = master->getId(), i = instance->getId();
    auto chooseType = [&] {
        // Only the first run creates a type. Later runs return here and change nothing, so the
        // steps that follow have no reason to run.
        if (slave)
            return;
        instance->change();
        slave = new StandIn(&doc);
        const ElementId t = doc.reserveSequentialIds(1);
        auto change = [&slave] { slave->change(); };
        slave->rows = {{{109, t}, {}, change}, {{1257, t}, {{109, t}}, change}, {{3, t}, {{1257, t}}, change}};
        doc.addElement_impl(slave, t);
        // Row 1 is step 962. It gets this parent while the regeneration is already under way, and
        // so it must wait for all three steps of the new type.
        instance->rows[1].parents.push_back({3, t});
    };
    instance->hasFinish = true;
    instance->rows = {{{225, i}, {{109, m}}, chooseType},
                      {{962, i}, {{225, i}}, [] {}, {}, true},
                      {{6, i}, {{962, i}}, [&] { instance->change(); }},
                      {{746, i}, {{6, i}, {962, i}}, [] {}, {}, true}};
    // Drops the steps that are pending for the new elements, so that the touch below is the only
    // cause of the run.
    doc.clearRegenSteps();

    master->markAtomTouched(109);
    const Atoms first = regenerate();
    const ElementId t = slave->getId();
    // No row has type 1. This last entry comes from hasFinish and runs after all rows of the
    // instance.
    EXPECT_EQ(first, (Atoms{{225, i}, {109, t}, {1257, t}, {3, t}, {962, i}, {6, i}, {746, i}, {1, i}}));

    master->markAtomTouched(109);
    EXPECT_EQ(regenerate(), (Atoms{{225, i}}));
    EXPECT_TRUE(regenerate().empty());
}

// An atom without an index stands for all indices, a class for all of its elements.
TEST_F(RegenerationTest, StepsRunWhenTheirParentAtomsAreTouched) {
    StandIn* changed = add();
    StandIn* follower = add();
    const ElementId c = changed->getId(), f = follower->getId();
    const ARuntimeClass* anyElement = Element::s_GetARunTimeClass();
    struct Case {
        Atom parent, touched;
        bool runs;
    };
    for (const auto& [parent, touched, runs] : std::vector<Case>{
             {{4, c, 7}, {4, c, 7}, true},
             {{4, c, 7}, {4, c, 8}, false},
             {{4, c, 7}, {4, c, -1}, true},
             {{4, c, -1}, {4, c, 7}, false},
             {{4, c, 7}, {5, c, 7}, false},
             {{4, anyElement, 7}, {4, c, 7}, true},
             {{4, anyElement, 7}, {4, c, -1}, true},
             {{4, anyElement, 7}, {4, c, 8}, false},
             {{4, ElementType::s_GetARunTimeClass(), 7}, {4, c, 7}, false},
         }) {
        follower->rows = {{{1001, f}, {parent}}};
        follower->change();
        // The change makes the step of the follower due. It has to run here, or it would be
        // counted as an effect of the touch.
        settle();
        doc.markAtomTouched(touched);
        EXPECT_EQ(regenerate().size(), runs ? 1u : 0u) << parent << " " << touched;
    }
}

// Listing parents takes up much of a regeneration.
TEST_F(RegenerationTest, StepsListTheirParentsAtMostTwice) {
    StandIn* first = add();
    StandIn* second = add();
    const ElementId f = first->getId(), s = second->getId();
    // Every step changes its own element while it runs, which is a reason to ask for parents
    // again. The test limits how often that happens.
    first->rows = {{{1001, f}, {{4, f, 0}}, [&] { first->change(); }}};
    second->rows = {{{1001, s}, {{1001, f}}, [&] { second->change(); }},
                    {{1002, s}, {{1001, s}}, [&] { second->change(); }}};
    // The second round starts with dependencies that are known from the first, and the same limit
    // applies.
    for (int i = 0; i < 2; ++i) {
        first->change();
        second->change();
        first->markAtomTouched(4, 0);
        RegenLog log(&doc);
        settle();
        EXPECT_EQ(log.getExecuted().size(), 3u);
        // Three steps that are asked twice each give 6.
        EXPECT_LE(log.getNumAsked(), 6);
    }
}

TEST_F(RegenerationTest, ErrorStopsTheRunAndTheNextOneContinues) {
    StandIn* e = add();
    const Atom a{1001, e->getId()}, b{1002, e->getId()};
    e->rows = {{a, {}}, {b, {a}}};
    e->rows[0].result = static_cast<Err>(3);
    doc.markAtomTouched(a);
    // Step b depends on a and is due as well, but the error keeps it from running.
    EXPECT_EQ(regenerate(), (Atoms{a}));
    EXPECT_EQ(result, 3);
    e->rows[0].result = Err_Success;
    // The failed step isn't repeated. Only b is left from the previous run.
    EXPECT_EQ(regenerate(), (Atoms{b}));

    // Asks to stop at the first opportunity. No step runs, so the next regeneration still finds
    // both a and b.
    struct Stop : BoolCallback {
        bool operator()() override { return true; }
    } stop;
    doc.markAtomTouched(a);
    EXPECT_EQ(doc.regenerate(RegenerateOptions("stopped", &stop)), 50);
    EXPECT_EQ(regenerate(), (Atoms{a, b}));
}

// The dependency didn't exist when the step was handled, and the second step has never run.
TEST_F(RegenerationTest, NewDependencyOnACompletedStepTakesEffect) {
    StandIn* first = add();
    StandIn* second = add();
    const Atom a{1001, first->getId()}, b{1001, second->getId()};
    second->rows = {{b, {}}};
    // While a runs, it makes itself a parent of b. By then a has been handled, so b must be found
    // through the new dependency and not through those known at the start.
    first->rows = {{a, {{4, first->getId(), 0}}, [&] {
                        second->rows[0].parents = {a};
                        second->change();
                        first->markAtomTouched(5, 0);
                    }}};
    settle();
    // Takes the dependency away again, so that it is new once more when a runs for the last time.
    second->rows[0].parents = {};
    second->change();
    settle();
    first->markAtomTouched(4, 0);
    EXPECT_EQ(regenerate(), (Atoms{a, b}));
}

// Posts depend on the floor below their handrail. Their parents were queried while the handrail was elsewhere, and they
// haven't changed themselves.
TEST_F(RegenerationTest, DependantsOfUndoneChangesListParentsAgain) {
    StandIn *floor = add(), *rail = add(), *post = add();
    const Atom top{4, floor->getId(), 0}, place{5, rail->getId(), 0}, line{1001, rail->getId()},
        own{1001, post->getId()};
    // The line and the post get the same parents, but the post also depends on the place of the
    // rail. This is its only link to the rail.
    const auto standOn = [&](const Atoms& parents) {
        rail->rows = {{line, parents}};
        post->rows = {{own, parents}};
        post->rows[0].parents.push_back(place);
    };
    standOn({top});
    settle();
    {
        Transaction leaving({}, &doc, "Leave");
        rail->setValue(1);
        standOn({});
        // The post itself doesn't change, so it is marked by hand. Otherwise its old dependency on
        // the floor could remain known, and the test would prove nothing.
        doc.getRegenDependencyIndex().markChanged(post->getId());
        settle();
        leaving.commit();
    }
    ASSERT_TRUE(doc.getTransactions().undo());
    // The test sets the rows back itself, to match the value of the rail that undo has restored.
    standOn({top});
    Transaction raising({}, &doc, "Raise");
    doc.markAtomTouched(top);
    // The post must run although only the rail was changed by the undo. Its dependency on the
    // floor has to be found again through the place of the rail.
    EXPECT_EQ(regenerate(), (Atoms{line, own}));
}

// The dependencies of all other elements are still valid.
TEST_F(RegenerationTest, UndoRechecksOnlyElementsWithNewDependencies) {
    StandIn *wall = add(), *moved = add(), *renamed = add();
    const Atom top{4, wall->getId(), 0};
    moved->rows = {{{1001, moved->getId()}, {}}};
    renamed->rows = {{{1001, renamed->getId()}, {top}}};
    renamed->setValue(1);
    settle();
    {
        // Both elements change their values, but only the moved one gets a different parent. The
        // renamed one depends on the wall before and after.
        Transaction change({}, &doc, "Change");
        moved->setValue(2);
        renamed->setValue(2);
        moved->rows[0].parents = {top};
        settle();
        change.commit();
    }
    RegenDependencyIndex& dependencies = doc.getRegenDependencyIndex();
    // Undo removes the new dependency and redo brings it back. In both directions only the moved
    // element has to be asked for its parents.
    const std::vector<ElementId> toAsk{moved->getId()};
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(dependencies.takeChanged(), toAsk);
    ASSERT_TRUE(doc.getTransactions().redo());
    EXPECT_EQ(dependencies.takeChanged(), toAsk);
}

// The failing step touches something that another step has already processed, so that step must run again.
TEST_F(RegenerationTest, FailedRunKeepsPendingSteps) {
    StandIn* e = add();
    const Atom param{4, e->getId(), 0}, a{1001, e->getId()}, b{1002, e->getId()};
    // Step a runs after b and touches the parent of b, so b is due again at the moment when a
    // fails.
    e->rows = {{a, {b}, [&] { doc.markAtomTouched(param); }}, {b, {param}, [&] { e->change(); }}};
    e->rows[0].result = static_cast<Err>(3);
    settle();
    // The step already fails in settle(), so whatever that run has left pending is dropped before
    // the real test begins.
    doc.clearRegenSteps();
    doc.markAtomTouched(param);
    EXPECT_EQ(regenerate(), (Atoms{b, a}));
    e->rows[0].work = [] {};
    e->rows[0].result = Err_Success;
    // Step b runs because of the touch made by the failed step. It changes the element, so a
    // follows.
    EXPECT_EQ(regenerate(), (Atoms{b, a}));
}

// For example, after adding an element and touching what depends on it.
TEST_F(RegenerationTest, TouchedStepRunsEvenIfItsParentDoesNothing) {
    StandIn* idle = add();
    StandIn* follower = add();
    const Atom a{1001, idle->getId()}, b{1001, follower->getId()};
    idle->rows = {{a, {}}};
    follower->rows = {{b, {a}}};
    settle();
    // Adds the step of the idle element without touching it. Its work changes nothing and gives b
    // no reason to run, so b must run because of its own touch.
    addDetermStepsToRegen(idle, &doc, nullptr);
    doc.markAtomTouched(b);
    EXPECT_EQ(regenerate(), (Atoms{a, b}));
}

TEST_F(RegenerationTest, NestedRegenerationNeedsItsOwnSteps) {
    StandIn* outer = add();
    StandIn* inner = add();
    Atoms ranInside;
    const Atom a{1001, outer->getId()}, b{1001, inner->getId()};
    inner->rows = {{b, {}}};
    settle();
    // The row is set only after settle(), so its work first runs in the regeneration that is
    // tested.
    outer->rows = {{a, {}, [&] {
                        EXPECT_EQ(doc.regenerate(RegenerateOptions("nested")), Err_Failure);
                        EXPECT_TRUE(claimReport("within another one"));
                        // Replaces the pending steps until the end of the work. The inner run sees
                        // only b, and the steps of the outer run are neither executed nor lost.
                        RegenStepRepositorySwapper ownSteps(&doc);
                        doc.markAtomTouched(b);
                        ranInside = regenerate();
                    }}};
    outer->change();
    doc.markAtomTouched(a);
    // The outer list contains only a, as b belongs to the nested run.
    EXPECT_EQ(regenerate(), (Atoms{a}));
    EXPECT_EQ(ranInside, (Atoms{b}));
    EXPECT_TRUE(doc.getRegenStepRepository()->isEmpty());
}

TEST_F(RegenerationTest, OuterRunNoticesChangesCheckedByANestedOne) {
    StandIn* outer = add();
    StandIn* e = add();
    const Atom a{1001, outer->getId()}, b{1001, e->getId()}, late{1002, e->getId()};
    // The assignment in the next line keeps this capacity. So adding the second row during the run
    // doesn't move the first one.
    e->rows.reserve(2);
    e->rows = {{b, {}}};
    settle();
    outer->rows = {{a, {b}, [&] {
                        // The row is added only once, even if this step runs again.
                        if (e->rows.size() == 2)
                            return;
                        e->change();
                        e->rows.push_back({late, {{4, outer->getId(), 0}}});
                        {
                            RegenStepRepositorySwapper ownSteps(&doc);
                            // No row depends on this atom. It gives the nested run something to
                            // process, in which it may also look at the changed element e.
                            doc.markAtomTouched({99, outer->getId()});
                            settle();
                        }
                        // This touch comes after the nested run, so only the outer one can execute
                        // the new step. It must know the parents of that step although the nested
                        // run may have checked e already.
                        outer->markAtomTouched(4, 0);
                    }}};
    outer->change();
    doc.markAtomTouched(b);
    EXPECT_EQ(regenerate(), (Atoms{b, a, late}));
}

TEST_F(RegenerationTest, ReplacedElementRunsTheNewObjectsSteps) {
    StandIn* replacer = add();
    StandIn* old = add();
    const Atom a{1001, replacer->getId()}, b{1001, old->getId()}, c{1002, old->getId()};
    bool ranNew = false;
    // The work of the old object must not run after the replacement, although its steps are due
    // because of a.
    old->rows = {{b, {a}, [] { ADD_FAILURE(); }}, {c, {a}, [] { ADD_FAILURE(); }}};
    replacer->rows = {{a, {}, [&] {
                           auto* successor = new StandIn(&doc);
                           // The successor takes over the id, so its step has the same atom b as
                           // the old one, and only ranNew shows whose work was done. It has no row
                           // for c, so that step must disappear.
                           successor->rows = {{b, {a}, [&] { ranNew = true; }}};
                           doc.replaceElement(b.getElementId(), successor);
                       }}};
    doc.clearRegenSteps();
    old->change();
    doc.markAtomTouched(a);
    EXPECT_EQ(regenerate(), (Atoms{a, b}));
    EXPECT_TRUE(ranNew);
}

// The family can guess that touching type 20 of one element requires a solve, followed by a step
// for another element. The fields are initialized in this order, so family and q must come before
// the rows that use their ids.
struct GuessedSolve : RegenerationTest {
    StandIn* family = add();
    StandIn* p = add();
    StandIn* q = add();
    const ElementId f = family->getId();
    StepRow solve{{39, f}, {{38, f}}, [] {}, {}, true};
    StepRow move{{20, q->getId()}, {{39, f}}, [this] { q->change(); }};

    GuessedSolve() {
        doc.clearRegenSteps();
        family->constrained = {f, p->getId(), q->getId()};
        family->guess = [this](const Atom& atom, RegenStepRepository* repository) {
            EXPECT_FALSE(repository->hasStep({99, p->getId()}));
            EXPECT_TRUE(repository->isAtomTouched({99, p->getId()}, &doc));
            // Guesses only for atoms of type 20, and only if 38 of the family is touched. Once the
            // solve is touched it returns false, so a second question doesn't add the solve again.
            if (atom.getType() != 20 || repository->isAtomTouched({39, f}, &doc) ||
                !repository->isAtomTouched({38, f}, &doc))
                return false;
            auto* ambiguous = new RowStep(move);
            // Both a guess and a definite step can exist for the same atom. The mark tells the
            // repository that this one is only a guess.
            AmbiguousRegenStepAccess::setAmbiguous(ambiguous);
            repository->addStep(new RowStep(solve), &doc);
            repository->addStep(ambiguous, &doc);
            return true;
        };
        // Nothing has a step for type 99. The guess checks that it is nevertheless known as
        // touched.
        p->markAtomTouched(99);
        p->markAtomTouched(20);
    }
};

TEST_F(GuessedSolve, GuessedSolveRunsOnlyWhenTheFamilyRegenerates) {
    // Touches the family, but not its atom 38. So the guess is refused, and the touch of type 20
    // alone runs nothing.
    family->markAtomTouched(4, 1);
    EXPECT_TRUE(regenerate().empty());
}

TEST_F(GuessedSolve, GuessedSolveRunsOnceBeforeItsPlanes) {
    doc.getRegenStepRepository()->addStep(new DoNothingStep(38, f), &doc);
    EXPECT_EQ(regenerate(), (Atoms{{38, f}, {39, f}, {20, q->getId()}}));
}

TEST_F(GuessedSolve, GuessedSolveYieldsToADefiniteStep) {
    bool ranDefinite = false;
    // Has the same atom as the guessed step, so the list of executed steps couldn't tell them
    // apart. The flag shows which work was done.
    const StepRow definite{{20, q->getId()}, {}, [&] { ranDefinite = true; }};
    doc.getRegenStepRepository()->addStep(new DoNothingStep(38, f), &doc);
    doc.getRegenStepRepository()->addStep(new RowStep(definite), &doc);
    regenerate();
    EXPECT_TRUE(ranDefinite);
}

// ---- Touching while running --------------------------------------------------------------------------------------

struct TouchingWhileRunning : RegenerationTest {
    StandIn* e = add();
    const Atom a{1001, e->getId()}, b{1002, e->getId()}, c{1003, e->getId()};
    TouchingWhileRunning() { doc.clearRegenSteps(); }
    void addByHand(const std::vector<StepRow>& rows) {
        // The steps read their rows while they run, so the rows must exist until the regeneration
        // is over.
        for (const StepRow& row : rows)
            doc.getRegenStepRepository()->addStep(new RowStep(row), &doc);
    }
};

TEST_F(TouchingWhileRunning, TouchedCompletedStepRunsAgain) {
    const std::vector<StepRow> rows{{a, {}},
                                    {b,
                                     {},
                                     [&] {
                                         // Touches itself while running, then a step that is
                                         // completed and one that is still pending. Only the
                                         // completed step a gets another run; b isn't repeated,
                                         // and c runs once as planned.
                                         doc.markAtomTouched(b);
                                         doc.markAtomTouched(a);
                                         doc.markAtomTouched(c);
                                     },
                                     {a}},
                                    {c, {}, [] {}, {b}}};
    addByHand(rows);
    EXPECT_EQ(regenerate(), (Atoms{a, b, c, a}));
    EXPECT_TRUE(doc.getRegenStepRepository()->isEmpty());
}

TEST_F(TouchingWhileRunning, EndlessTouchingOfStepsIsStopped) {
    const std::vector<StepRow> rows{{a, {}, [&] { doc.markAtomTouched(b); }}, {b, {}, [&] { doc.markAtomTouched(a); }}};
    addByHand(rows);
    // The two steps take turns, so 20 runs are ten of each.
    EXPECT_EQ(regenerate().size(), 20u);
    // Stopping is reported but isn't an error of the run. The remaining steps are dropped, so the
    // next regeneration doesn't begin the same loop again.
    EXPECT_EQ(result, Err_Success);
    EXPECT_TRUE(claimReport("does not come to an end"));
    EXPECT_TRUE(doc.getRegenStepRepository()->isEmpty());
}

TEST_F(TouchingWhileRunning, EndlessAddingOfStepsIsStopped) {
    std::vector<StepRow> rows{{a, {}}, {b, {}}};
    auto add = [&](int row) { doc.getRegenStepRepository()->addStep(new RowStep(rows[row]), &doc); };
    // The work is set after the rows because it needs the function add, which needs the rows. Only
    // a is added at the start; from then on each step adds the other one.
    rows[0].work = [&] { add(1); };
    rows[1].work = [&] { add(0); };
    add(0);
    EXPECT_EQ(regenerate().size(), 20u);
    EXPECT_TRUE(claimReport("does not come to an end"));
    EXPECT_TRUE(doc.getRegenStepRepository()->isEmpty());
}

TEST_F(TouchingWhileRunning, TouchingAStepAlsoRunsItsFollowers) {
    e->rows = {{a, {}}, {b, {a}}};
    doc.markAtomTouched(a);
    EXPECT_EQ(regenerate(), (Atoms{a, b}));
    // A step that is added but not touched runs alone. Its work changes nothing, so b, which
    // followed the touch above, has no reason to run now.
    doc.getRegenStepRepository()->addStep(new RowStep(e->rows[0]), &doc);
    EXPECT_EQ(regenerate(), (Atoms{a}));
}

// ---- Rings -------------------------------------------------------------------------------------------------------

using Rings = TouchingWhileRunning;

TEST_F(Rings, OrderOnlyDependenciesBreakCycles) {
    // Step a needs b, and b should come after a if possible. The second wish is given up, so both
    // run and no failure is posted.
    const std::vector<StepRow> rows{{a, {b}}, {b, {}, [] {}, {a}}};
    addByHand(rows);
    EXPECT_EQ(regenerate().size(), 2u);
    EXPECT_EQ(doc.getFailures()->getNumPosted(), 0);
}

TEST_F(Rings, CyclesAreReportedWhileOtherStepsRun) {
    std::vector<StepRow> rows{{a, {b}}, {b, {a}}, {c, {}}};
    addByHand(rows);
    // Neither a nor b can go first, so both stay pending. The independent step c still runs, and
    // the regeneration counts as successful.
    EXPECT_EQ(regenerate(), (Atoms{c}));
    EXPECT_EQ(result, Err_Success);
    EXPECT_EQ(doc.getFailures()->getNumPosted(), 1);
    const std::string steps = doc.getFailures()->findFirst(0)->getMessageStrings().at(0).c_str();
    for (const Atom& atom : {a, b}) {
        const Element* element = doc.getElement(atom.getElementId());
        EXPECT_NE(steps.find(RegenLog::describe(atom, element->getRuntimeClass()).c_str()), std::string::npos) << steps;
    }

    // No step is added again. The pending steps read the changed row, so a can now run first and b
    // after it.
    rows[0].parents.clear();
    EXPECT_EQ(regenerate(), (Atoms{a, b}));
}

// The selected resolution opens the ring within the same commit.
TEST_F(Rings, ResolutionBreaksACycleDuringTheCommit) {
    // Clears the parents in the row itself, not in a copy. The step refers to the same row, so it
    // has no parent when the regeneration continues.
    struct FreeStep : FailureResolution {
        explicit FreeStep(StepRow& row) : FailureResolution(FailureCallbackType::DoNothing), row(row) {}
        Err execute(const ControlledDocAccess&) override {
            row.parents.clear();
            return Err_Success;
        }
        StepRow& row;
    };
    // Each step of the ring offers to free itself. It doesn't matter which one is asked for the
    // message, as clearing either row opens the ring.
    struct RingStep : RowStep {
        explicit RingStep(StepRow& row) : RowStep(row), row(row) {}
        Owner<FailureMessage> getFailureMessageForCircularChain(const ControlledConstDocAccess&,
                                                                const kvo::Set<ElementId>& ids, bool) const override {
            Owner<FailureMessage> message(new FailureMessage(GeneralFailures::GenericError, ids));
            message->addResolution(FailureResolutionType::Custom, new FreeStep(row));
            return message;
        }
        StepRow& row;
    };
    int numRuns = 0;
    std::vector<StepRow> rows{{a, {b}, [&] { ++numRuns; }}, {b, {a}, [&] { ++numRuns; }}};
    // Selects the resolutions at once, as a user would, and lets the commit continue.
    doc.getFailures()->setHandler([](FailuresAccessor& failures) {
        failures.resolveFailures(failures.getFailureMessages());
        return FailureProcessingResult::Continue;
    });
    Transaction transaction({}, &doc, "test");
    for (StepRow& row : rows)
        doc.getRegenStepRepository()->addStep(new RingStep(row), &doc);
    EXPECT_EQ(transaction.commit(), 0);
    // Each step runs exactly once, so the ring was opened before either of them had run.
    EXPECT_EQ(numRuns, 2);
}

// ---- Regenerating a part of the document -------------------------------------------------------------------------

TEST_F(RegenerationTest, FilteredRegenerationLeavesOtherStepsPending) {
    StandIn* outside = add();
    StandIn* inside = add();
    const Atom param{4, outside->getId(), 7}, b{1002, outside->getId()}, a{1001, inside->getId()};
    outside->rows = {{b, {param}, [&] { outside->change(); }}};
    // Depends on the touched atom and also on a step of the other element, which the filter leaves
    // out.
    inside->rows = {{a, {param, b}, [&] { inside->change(); }}};
    settle();

    struct Only : ElemRecIterTest {
        explicit Only(ElementId id) : m_id(id) {}
        bool operator()(const ElemRecAccess* record) const override { return record->id() == m_id; }
        ElementId m_id;
    } only(inside->getId());
    doc.markAtomTouched(param);
    // Step a runs although its parent b is still pending, because b belongs to an element outside
    // the filter.
    EXPECT_EQ(regenerate(&only), (Atoms{a}));
    EXPECT_TRUE(doc.getRegenStepRepository()->hasStep(b));
    // The full run catches up on b. That changes the outer element, so a has to run a second time
    // with the new result.
    EXPECT_EQ(regenerate(), (Atoms{b, a}));
}

}  // namespace
