// Steps that try something while they run, and undo it.
#include "FamilyStandIns.h"
#include "StandIns.h"

#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Transactions/ADocUndoAndFailureSwapper.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "TovelDB/Transactions/IFailuresPreprocessor.h"

#include <gtest/gtest.h>

namespace {

// The element's step runs the trial.
struct TrialTest : testing::Test, StandInWorld {
    // These initialisers run in order of declaration and after the base classes. The document
    // therefore exists before add() is called, and both elements exist before their ids go into
    // the atoms.
    StandIn* element = add();
    StandIn* other = add();
    const Atom step{1001, element->getId()}, otherStep{1001, other->getId()};

    // Returns the result of the commit in which the trial runs as the step of element. Settling
    // first keeps steps left from adding elements out of that commit. The step has no parents, so
    // nothing would start it unless it is marked by hand.
    Err run(std::function<void()> trial, Err result = Err_Success, const Atom& alsoTouched = {}) {
        settle();
        element->rows = {{step, {}, std::move(trial)}};
        element->rows[0].result = result;
        Transaction transaction({}, &doc, "test");
        other->change();  // its steps have changed
        doc.markAtomTouched(step);
        doc.markAtomTouched(alsoTouched);
        return transaction.commit();
    }
    size_t numShown() const { return doc.getFailures()->getShown().size(); }
};

// Covers another step that has already run and one that is still waiting.
TEST_F(TrialTest, TrialLeavesTheRunUnchanged) {
    const Atom input{4, other->getId(), 0};
    // With only input as a parent, otherStep need not wait for the trial. With step as a second
    // parent it has to run after it. In both rounds input is marked by run(), so otherStep is due
    // once.
    for (const std::vector<Atom>& parents : {std::vector<Atom>{input}, std::vector<Atom>{input, step}}) {
        int numRuns = 0;
        other->rows = {{otherStep, parents, [&] { ++numRuns; }}};
        EXPECT_EQ(run(
                      [&] {
                          // Leaving the scope takes back the value 5 and the mark on otherStep.
                          // The mark must neither cause a second run nor cancel the one that was
                          // due.
                          ADocUndoAndFailureSwapper trial(&doc);
                          other->setValue(5);
                          doc.markAtomTouched(otherStep);
                      },
                      Err_Success, input),
                  0);
        EXPECT_EQ(numRuns, 1);
        EXPECT_EQ(other->getValue(), 0);
    }
}

// Needed for the types of shared nested components. The trial may have failed before the type's own steps could run.
TEST_F(TrialTest, TrialCanKeepANewElement) {
    auto* family = new FamilyStandIn(&doc);
    doc.addElement(family);
    // Makes the family the owner of elements that are added later, which is what the
    // containsElementId checks rely on.
    doc.setOwnerFamilyId(family->getId());
    for (bool isRegenerated : {true, false}) {
        int numRuns = 0;
        StandIn* type = nullptr;
        EXPECT_EQ(run([&] {
                      {
                          // Declared before the trial and so destroyed after it: the trial is
                          // rolled back while its own set of steps is still in place.
                          RegenStepRepositorySwapper ownSteps(&doc);
                          ADocUndoAndFailureSwapper trial(&doc);
                          type = new StandIn(&doc);
                          // The row needs the id in its atom before the element is added, so the
                          // id is reserved first and then passed to addElement_impl.
                          const ElementId id = doc.reserveSequentialIds(1);
                          type->rows = {{{1001, id}, {}, [&numRuns, type] {
                                             ++numRuns;
                                             type->setValue(7);
                                         }}};
                          doc.addElement_impl(type, id);
                          // In the first round the step runs inside the trial and may not run
                          // again later. In the second it is still due when the trial ends and
                          // must run afterwards. Both rounds expect one run and the value 7.
                          if (isRegenerated)
                              doc.regenerate(RegenerateOptions("trial"));
                          // A transient element is not removed by the rollback. makePermanent then
                          // hands it to the outer transaction, so that a later undo removes it
                          // from the document and the family.
                          type->makeTransient(&doc);
                      }
                      type->makePermanent(&doc);
                  }),
                  0);
        const ElementId id = type->getId();
        EXPECT_EQ(numRuns, 1);
        EXPECT_EQ(type->getValue(), 7);
        EXPECT_TRUE(family->containsElementId(id));
        EXPECT_TRUE(doc.getTransactions().undo());
        EXPECT_FALSE(doc.isElementValid(id));
        EXPECT_FALSE(family->containsElementId(id));
    }
}

// ---- Failures ----------------------------------------------------------------------------------------------------

TEST_F(TrialTest, TrialDoesNotHideAFailedStep) {
    // The posted error disappears with the trial, so the step's failing result is all that is left
    // to report. One message must still be shown.
    EXPECT_NE(run(
                  [&] {
                      ADocUndoAndFailureSwapper trial(&doc);
                      doc.postError(new FailureMessage(GeneralFailures::GenericError, {element->getId()}));
                  },
                  Err_Failure),
              0);
    EXPECT_EQ(numShown(), 1u);
}

TEST_F(TrialTest, SilentStepFailureIsReportedWithItsElement) {
    EXPECT_NE(run([] {}, Err_Failure), 0);
    ASSERT_EQ(numShown(), 1u);
    const AString name = getShortDescriptiveName(element);
    // Searching for an empty name would find it at position 0 in any text, and the next check
    // would prove nothing.
    EXPECT_FALSE(name.isEmpty());
    EXPECT_EQ(doc.getFailures()->getShown()[0].text.find(name), 0u);
}

// Succeeds without changing anything, so an error can count as resolved while the document stays
// as it is.
class EmptyResolution : public FailureResolution {
    A_CLASS(EmptyResolution)
public:
    EmptyResolution() : FailureResolution(FailureCallbackType::DoNothing) {}
    Err execute(const ControlledDocAccess&) override { return Err_Success; }
};
A_CLASS_DEF(EmptyResolution, FailureResolution, A_KIND_ONLY)

TEST_F(TrialTest, TrialFailsIfOnlySomeErrorsAreResolved) {
    struct ResolveWhatCanBe : IFailuresPreprocessor {
        // Collects the messages first and resolves them in one call, so that the list is not
        // changed while it is being walked.
        FailureProcessingResult::Enum preprocessFailures_(FailuresAccessor* failures) override {
            Arr<FailureMessageAccessor> resolvable;
            for (const FailureMessageAccessor& message : failures->getFailureMessages())
                if (message.hasResolutions())
                    resolvable.append(message);
            failures->resolveFailures(resolvable);
            return FailureProcessingResult::Continue;
        }
    } preprocessor;
    Transaction outer({}, &doc, "outer");
    ADocUndoAndFailureSwapper trial(&doc);
    Owner<FailureMessage> resolvable(new FailureMessage(GeneralFailures::GenericError, {element->getId()}));
    resolvable->addResolution(FailureResolutionType::Custom, new EmptyResolution);
    doc.postError(std::move(resolvable));
    doc.postError(new FailureMessage(GeneralFailures::GenericError, {other->getId()}));
    // The first call resolves the error of element, which is progress, so it does not report a
    // failure yet. The error of other has no resolution, so the second call can get no further and
    // returns true.
    EXPECT_FALSE(trial.hasSubTransactionError(&preprocessor));  // try again
    EXPECT_TRUE(trial.hasSubTransactionError(&preprocessor));
}

}  // namespace
