/*
 * Checks what happens to callbacks, failure messages and regeneration steps when a transaction is
 * committed, rolled back or interrupted by an exception. A test posts a callback or touches a step
 * in an open transaction, and the work is done in commit or earlier, when EarlierCalls settles the
 * document. The outcome is read from the element's value, counters captured by the lambdas and the
 * list of shown failures. Nested transactions that leave their block without a commit provide the
 * rollbacks. The tests of questions use the same fixture, but post a failure resolution as the
 * callback.
 */
#include "StandIns.h"

#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureResolution.h"

#include <gtest/gtest.h>

#include <new>
#include <stdexcept>
#include <utility>

namespace {

class Callback : public AfterExecutionCallback {
public:
    explicit Callback(std::function<Err(ADocument*)> work) : m_work(std::move(work)) {}
    Err operator()(ADocument* doc) const override { return m_work(doc); }

private:
    std::function<Err(ADocument*)> m_work;
};

Owner<FailureMessage> warningAbout(ElementId id) {
    return Owner<FailureMessage>(new FailureMessage(GeneralFailures::GenericWarning, {id}));
}

struct CallbackTest : testing::Test, StandInWorld {
    StandIn* element = add();
    // Initialized from element, so it must be declared after it. As a copy it can still be used
    // when a test has deleted the element.
    const ElementId id = element->getId();

    // Posts the callback in a transaction and commits it.
    Err run(std::function<Err(ADocument*)> work) {
        // The callback has run when commit returns. If commit throws, the destructor ends the
        // transaction on the way out.
        Transaction transaction({}, &doc, "test");
        doc.postAfterExecutionCallback(Owner<AfterExecutionCallback>(new Callback(std::move(work))), warningAbout(id));
        return transaction.commit();
    }
    size_t numShown() const { return doc.getFailures()->getShown().size(); }

    // Commits a change that a nested transaction has replaced before being rolled back. The step sees both.
    void commitAfterRollback(const std::function<void()>& step) {
        // The step has {4, id, 0} as its input, so it runs for each value set below: first with
        // -1, then with 1.
        element->rows = {{{1001, id}, {{4, id, 0}}, step}};
        doc.clearRegenSteps();
        Transaction transaction({}, &doc, "test");
        element->setValue(-1);
        EarlierCalls::settle(&doc);
        {
            // Never committed, so the end of the block restores the value -1 and the state that
            // belongs to it. The outer commit must then act on what the step did for -1.
            Transaction inner({}, &doc, "inner");
            element->setValue(1);
            EarlierCalls::settle(&doc);
        }
        EXPECT_EQ(transaction.commit(), 0);
    }
    int followed = 0;  // the last value seen by a step
};

// The message posted with a callback is only used if the callback fails.
TEST_F(CallbackTest, CallbackMessageIsShownOnlyOnFailure) {
    struct Case {
        int result;
        size_t warnings;
    };
    for (const auto& [result, warnings] : {Case{0, 0}, Case{49, 1}}) {
        // The fixture is shared by both cases, so messages of the first would be counted in the
        // second.
        doc.getFailures()->clearShown();
        // The copy is needed because C++17 lambdas can't capture structured bindings. The values
        // set are 1 and 50, and both remain: a returned error costs a warning, but not the
        // callback's changes.
        EXPECT_EQ(run([&, result = result](ADocument*) {
                      element->setValue(result + 1);
                      return static_cast<Err>(result);
                  }),
                  0);
        EXPECT_EQ(numShown(), warnings);
        EXPECT_EQ(element->getValue(), result + 1);
    }
}

// An exception undoes the callback's own changes, unlike a returned error. The transaction is
// committed nevertheless, with the message as a warning.
TEST_F(CallbackTest, ThrowingCallbackIsRolledBackAndOthersStillRun) {
    bool ranOther = false;
    Transaction transaction({}, &doc, "test");
    auto post = [&](std::function<Err(ADocument*)> work) {
        doc.postAfterExecutionCallback(Owner<AfterExecutionCallback>(new Callback(std::move(work))), warningAbout(id));
    };
    post([&](ADocument*) -> Err {
        element->setValue(5);
        throw std::runtime_error("no");
    });
    post([&](ADocument*) {
        ranOther = true;
        return Err_Success;
    });
    EXPECT_EQ(transaction.commit(), 0);
    EXPECT_EQ(element->getValue(), 0);
    EXPECT_EQ(numShown(), 1u);
    EXPECT_TRUE(ranOther);
}

// The callback fails, but its message is about the element that it has just removed, so there is
// nothing left to warn about.
TEST_F(CallbackTest, DeletedElementsCauseNoWarnings) {
    EXPECT_EQ(run([&](ADocument* d) {
                  d->removeElement_(id);
                  return Err_Failure;
              }),
              0);
    EXPECT_EQ(numShown(), 0u);
}

TEST_F(CallbackTest, EndlesslyRepostedCallbackIsStopped) {
    int numRuns = 0;
    // Captured by reference, because the function posts copies of itself. The variable must
    // therefore outlive the commit that runs them.
    std::function<Err(ADocument*)> again = [&](ADocument* d) {
        ++numRuns;
        d->postAfterExecutionCallback(Owner<AfterExecutionCallback>(new Callback(again)), nullptr);
        return Err_Success;
    };
    EXPECT_EQ(run(again), 0);
    // The limit on rounds of callbacks within one commit.
    EXPECT_EQ(numRuns, 20);
    EXPECT_TRUE(claimReport("Callbacks keep posting others"));
}

// The callbacks change inputs of a step, and the last one also deletes an element.
TEST_F(CallbackTest, LastCallbacksChangesAreProcessedInTheTransaction) {
    StandIn* surplus = add();
    const ElementId surplusId = surplus->getId();
    element->rows = {{{1001, id}, {{4, id, 0}}, [&] { followed = element->getValue(); }}};
    // Lets the new step run once before the test, so that later runs are due to the callbacks.
    element->change();
    settle();
    int numRuns = 0;
    std::function<Err(ADocument*)> again = [&](ADocument* d) {
        // Sets 1, 2 and so on up to 20. The step can see 20 only if the document is regenerated
        // once more after the last callback.
        element->setValue(++numRuns);
        // The last run before the limit, so no later callback can trigger the deletion.
        if (numRuns == 20)
            surplus->setMoribund(true);
        d->postAfterExecutionCallback(Owner<AfterExecutionCallback>(new Callback(again)), nullptr);
        return Err_Success;
    };
    EXPECT_EQ(run(again), 0);
    EXPECT_TRUE(claimReport("Callbacks keep posting others"));
    EXPECT_EQ(followed, numRuns);
    EXPECT_FALSE(doc.isElementValid(surplusId));
}

// Like the finish of a beam that requests another geometry step.
TEST_F(CallbackTest, StepThatRunsTwicePostsItsCallbackOnce) {
    StandIn* other = add();
    // The follower has the step as its input and thus runs after it. It touches the step again,
    // which gives a second run in the same commit.
    const Atom step{1001, id}, follower{1001, other->getId()};
    int numRuns = 0, numCallbacks = 0;
    element->rows = {{step, {}, [&] {
                          element->change();
                          ++numRuns;
                          auto callback = [&](ADocument*) {
                              ++numCallbacks;
                              return Err_Success;
                          };
                          doc.postAfterExecutionCallback(new Callback(callback), nullptr);
                      }}};
    other->rows = {{follower, {step}, [&] {
                        // Without this condition the two steps would keep triggering each other.
                        if (numRuns == 1)
                            doc.markAtomTouched(step);
                    }}};
    doc.clearRegenSteps();
    Transaction transaction({}, &doc, "test");
    doc.markAtomTouched(step);
    EXPECT_EQ(transaction.commit(), 0);
    EXPECT_EQ(numRuns, 2);
    // Both runs have posted a callback, and the second post replaces the first instead of adding
    // to it.
    EXPECT_EQ(numCallbacks, 1);
}

TEST_F(CallbackTest, CallbackRunsIfTheOneThatReplacedItIsRolledBack) {
    int numCallbacks = 0;
    const auto callback = [&](ADocument*) {
        ++numCallbacks;
        return Err_Success;
    };
    // The step posts for -1 and again for 1, where the second callback replaces the first. The
    // rollback removes the second, so the first must be back: a count of 0 would mean that it was
    // lost, and 2 that both ran.
    commitAfterRollback([&] {
        element->change();
        doc.postAfterExecutionCallback(new Callback(callback), nullptr);
    });
    EXPECT_EQ(numCallbacks, 1);
}

TEST_F(CallbackTest, MessageIsShownIfTheCallbackFailsAgainAfterARollback) {
    const auto fail = [](ADocument*) { return Err_Failure; };
    Transaction transaction({}, &doc, "test");
    doc.postAfterExecutionCallback(Owner<AfterExecutionCallback>(new Callback(fail)), warningAbout(id));
    {
        Transaction inner({}, &doc, "inner");
        element->setValue(1);
        // The callback fails here for the first time. The rollback takes back its run along with
        // the message, so commit runs it again and must not treat the message as already shown.
        EarlierCalls::settleWithCallbacks(&doc);
    }
    EXPECT_EQ(transaction.commit(), 0);
    EXPECT_EQ(numShown(), 1u);
}

TEST_F(CallbackTest, FailureIsShownIfTheChangeThatResolvedItIsRolledBack) {
    // The step fails for -1 but not for 1, so the inner transaction resolves the failure. With -1
    // restored, it must be shown.
    commitAfterRollback([&] {
        element->change();
        if (element->getValue() < 0)
            doc.postFailure(warningAbout(id));
    });
    EXPECT_EQ(numShown(), 1);
}

TEST_F(CallbackTest, ChangeIsRolledBackIfMemoryRunsOutInACallback) {
    // Set outside the transaction, so a rollback leads back to 1 and not to the initial 0.
    element->setValue(1);
    const auto callback = [&](ADocument*) -> Err {
        element->setValue(2);
        throw std::bad_alloc();
    };
    // Running out of memory is passed on to the caller, whereas other exceptions of a callback
    // become warnings.
    EXPECT_THROW(run(callback), std::bad_alloc);
    EXPECT_EQ(element->getValue(), 1);
}

TEST_F(CallbackTest, CallbackRunsAgainIfTheCallerContinuesAfterMemoryHasRunOut) {
    bool isMemoryFull = true;
    const auto callback = [&](ADocument*) -> Err {
        // Throws in the first run only, since the exchange clears the flag before the exception
        // leaves.
        if (std::exchange(isMemoryFull, false))
            throw std::bad_alloc();
        element->setValue(1);
        return Err_Success;
    };
    Transaction transaction({}, &doc, "test");
    doc.postAfterExecutionCallback(Owner<AfterExecutionCallback>(new Callback(callback)), nullptr);
    // The transaction remains open after the exception, and the callback stays posted for the
    // commit.
    EXPECT_THROW(EarlierCalls::settleWithCallbacks(&doc), std::bad_alloc);
    EXPECT_EQ(transaction.commit(), 0);
    EXPECT_EQ(element->getValue(), 1);
}

// ---- Questions ---------------------------------------------------------------------------------------------------

class Answer : public FailureResolution {
    A_CLASS(Answer)
public:
    explicit Answer(StandIn* element, int value)
        : FailureResolution(FailureCallbackType::DoNothing), m_element(element), m_value(value) {}
    Err execute(const ControlledDocAccess&) override {
        m_element->setValue(m_value);
        return Err_Success;
    }

private:
    // Not owned; the element must exist until the answer is executed.
    StandIn* m_element;
    int m_value;
};
A_CLASS_DEF(Answer, FailureResolution, A_KIND_ONLY)

struct QuestionTest : CallbackTest {
    Err ask(const FailureDefinitionId& definition = GeneralFailures::GenericWarning) {
        Transaction transaction({}, &doc, "test");
        Owner<FailureMessage> question(new FailureMessage(definition, {id}));
        // The value 1 stands for the answer chosen from the message and 2 for the default that the
        // wrapper executes if nobody has chosen.
        question->addResolution(FailureResolutionType::Custom, new Answer(element, 1));
        doc.postAfterExecutionCallback(new FailureResolutionAEWrapper(new Answer(element, 2)), question.release());
        return transaction.commit();
    }
};

TEST_F(QuestionTest, WrapperProvidesADefaultAnswer) {
    EXPECT_EQ(ask(), 0);
    EXPECT_EQ(element->getValue(), 2);
}

// The default answer succeeds, so the message is dropped before its severity can matter to the
// commit.
TEST_F(QuestionTest, AnsweredErrorDoesNotRollBack) {
    EXPECT_EQ(ask(GeneralFailures::GenericError), 0);
    EXPECT_EQ(element->getValue(), 2);
}

TEST_F(QuestionTest, WrapperDoesNotOverrideTheUsersAnswer) {
    doc.getFailures()->setHandler([](FailuresAccessor& failures) {
        const auto messages = failures.getFailureMessages();
        failures.resolveFailures(messages);
        // With no messages there is nothing resolved, and the processing simply continues.
        return messages.size() > 0 ? FailureProcessingResult::Resolved : FailureProcessingResult::Continue;
    });
    EXPECT_EQ(ask(), 0);
    EXPECT_EQ(element->getValue(), 1);
}

// ---- Steps that fail ---------------------------------------------------------------------------------------------

// Each of them stops a regeneration, and the next regeneration continues.
TEST_F(CallbackTest, EveryStepRunsDespiteErrorsInOthers) {
    int numRuns = 0;
    std::vector<StandIn*> failing;
    for (int i = 0; i < 50; ++i) {
        StandIn* one = add();
        // The element is captured by value because the step runs after the loop, when the loop's
        // variable no longer exists.
        one->rows = {{{1001, one->getId()}, {}, [&, one] {
                          ++numRuns;
                          doc.postFailure(warningAbout(one->getId()));
                      }}};
        one->rows[0].result = Err_Failure;
        failing.push_back(one);
    }
    doc.clearRegenSteps();
    Transaction transaction({}, &doc, "test");
    for (StandIn* one : failing)
        one->markAtomTouched(1001);
    EarlierCalls::settle(&doc);
    EXPECT_EQ(numRuns, 50) << "before the next call";
    // All steps are touched again, and the commit has to run them despite the failures of the
    // first round: 50 + 50 = 100.
    for (StandIn* one : failing)
        one->markAtomTouched(1001);
    EXPECT_EQ(transaction.commit(), 0);
    EXPECT_EQ(numRuns, 100);
}

TEST_F(CallbackTest, ThrowingStepRollsBackAndIsNamed) {
    element->rows = {{{1001, id}, {}, [&] {
                          element->setValue(3);
                          // Not derived from std::exception, so a handler for that class alone
                          // would miss it.
                          throw "not an exception class";
                      }}};
    Transaction transaction({}, &doc, "test");
    {
        Transaction inner({}, &doc, "inner");
        element->markAtomTouched(1001);
        // A nested commit passes the exception on, while the outermost one below turns it into an
        // error code and a message that names the element.
        EXPECT_ANY_THROW(inner.commit());
        EXPECT_EQ(element->getValue(), 0);
    }
    element->markAtomTouched(1001);
    EXPECT_NE(transaction.commit(), 0);
    EXPECT_EQ(element->getValue(), 0);
    ASSERT_EQ(numShown(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].elements.count(id));
    EXPECT_FALSE(doc.getTransactions().isOpen());
}

}  // namespace
