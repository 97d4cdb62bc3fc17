// The effect of failures on their transaction.
#include "DependentElement.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "TovelDB/Transactions/IFailuresPreprocessor.h"
#include "TovelDB/Transactions/PostedWarning.h"
#include "TovelDB/Transactions/Transaction.h"

#include <gtest/gtest.h>

namespace {

// Checks whether a transaction survives the failures posted in it, and what is left to show
// afterwards. The fixture commits one element, and change() then raises its elevation by 1 and
// posts a failure in the same transaction. The elevation therefore tells whether the change was
// kept, and shown() tells what was reported. Handlers and preprocessors are installed before
// change() is called, since they act when it commits.
class FailuresTest : public testing::Test {
protected:
    FailuresTest() {
        Transaction transaction({}, &doc, "Build");
        id = doc.addElement(new DependentElement(&doc));
        transaction.commit();
    }
    // Makes a change that posts a failure.
    Err change(const FailureDefinitionId& failure, bool offersDeletion = false) {
        Transaction transaction({}, &doc, "Change");
        // The preprocessor is moved into the options, so it serves a single call and has to be set
        // again before the next one.
        if (preprocessor) {
            EndUndoTransactionOptions options;
            options.setFailuresPreprocessor(std::move(preprocessor));
            transaction.setEndOptions(options);
        }
        // Comes before the write, while the element still holds the elevation that a rollback has
        // to bring back.
        doc.getElement(id)->preTouch();
        doc.getElementAs<DependentElement>(id)->m_elevation += 1;
        for (int i = 0; i < 2; ++i) {  // identical messages are merged
            auto* message = new FailureMessage(failure);
            message->setFailingElement(id);
            message->setMessageString("Why");
            // The offered resolution deletes the failing element itself.
            if (offersDeletion)
                message->addResolution(FailureResolutionType::DeleteElements, new DeleteElements(id));
            doc.postError(message);
        }
        return transaction.commit();
    }
    double elevation() { return doc.getElementAs<DependentElement>(id)->m_elevation; }
    const std::vector<ShownFailure>& shown() { return doc.getFailures()->getShown(); }

    ADocument doc;
    ElementId id;
    Owner<IFailuresPreprocessor> preprocessor;
};

}  // namespace

TEST_F(FailuresTest, WarningsAreShownOnceAndErrorsRollBack) {
    EXPECT_EQ(Err_Success, change(GeneralFailures::GenericWarning));
    EXPECT_EQ(1, elevation());
    ASSERT_EQ(1u, shown().size());
    EXPECT_EQ("The element may not look as expected. Why", shown()[0].text);
    EXPECT_NE(Err_Success, change(GeneralFailures::GenericError));
    // Still 1 from the first change: the second one reached 2 and was rolled back, though its
    // failure was shown.
    EXPECT_EQ(1, elevation());
    EXPECT_EQ(2u, shown().size());
}

TEST_F(FailuresTest, ResolvingAnErrorSavesTheTransaction) {
    int asked = 0;
    doc.getFailures()->setHandler([&](FailuresAccessor& failures) {
        ++asked;
        const Arr<FailureMessageAccessor> messages = failures.getFailureMessages(FailureSeverity::Error);
        EXPECT_TRUE(failures.getAttemptedResolutionTypes(messages[0]).empty());
        failures.resolveFailures(messages);
        return FailureProcessingResult::Resolved;
    });
    EXPECT_EQ(Err_Success, change(GeneralFailures::GenericError, true));
    EXPECT_EQ(1, asked);
    // The transaction was saved at the price of the element, whose deletion was the resolution.
    EXPECT_EQ(nullptr, doc.getElement(id));
    EXPECT_TRUE(shown().empty());
    doc.getTransactions().undo();
    // One undo reverses both the deletion and the raised elevation, so the element is back with 0,
    // not 1.
    EXPECT_EQ(0, elevation());
}

TEST_F(FailuresTest, PreprocessorDecidesBeforeOtherHandlers) {
    preprocessor = Owner<IFailuresPreprocessor>(new RollBackOnErrorsIgnoreWarnings);
    EXPECT_EQ(Err_Success, change(GeneralFailures::GenericWarning));
    preprocessor = Owner<IFailuresPreprocessor>(new RollBackOnErrorsIgnoreWarnings);
    // A deletion is on offer, but the preprocessor rolls back instead, so the element survives
    // with the 1 from the warning's change.
    EXPECT_NE(Err_Success, change(GeneralFailures::GenericError, true));
    EXPECT_EQ(1, elevation());
    EXPECT_TRUE(shown().empty());
}

TEST_F(FailuresTest, ErrorFalselyMarkedResolvedRollsBack) {
    // Claims success without resolving anything, so the error is still there when the handler
    // returns.
    doc.getFailures()->setHandler([](FailuresAccessor&) { return FailureProcessingResult::Resolved; });
    EXPECT_NE(Err_Success, change(GeneralFailures::GenericError));
    EXPECT_EQ(0, elevation());
}

TEST_F(FailuresTest, PostedWarningsExistOnlyWithTheirElement) {
    const auto update = [&](bool post) {
        Transaction transaction({}, &doc, "Warn");
        BasicWarning(57, id).updateWarning(&doc, post);
        // Repeated to show that posting or withdrawing twice has the same effect as doing it once.
        BasicWarning(57, id).updateWarning(&doc, post);
        transaction.commit();
        return doc.getDocWarnings()->getWarnings().size();
    };
    EXPECT_EQ(1u, update(true));
    EXPECT_EQ(0u, update(false));
    EXPECT_EQ(1u, update(true));
    // Each of the two updates that posted showed the warning once, and the withdrawal showed
    // nothing.
    EXPECT_EQ(2u, shown().size());
    Transaction transaction({}, &doc, "Delete");
    doc.deleteElementAndChildren(id);
    transaction.commit();
    EXPECT_TRUE(doc.getDocWarnings()->getWarnings().empty());
    doc.getTransactions().undo();
    EXPECT_EQ(1u, doc.getDocWarnings()->getWarnings().size());
}

TEST_F(FailuresTest, RollingBackATrialKeepsEarlierWarnings) {
    Transaction transaction({}, &doc, "Warn");
    BasicWarning(57, id).updateWarning(&doc, true);
    {
        // Never committed, so it is rolled back at the closing brace and takes warning 58 with it.
        // Warning 57 belongs to the outer transaction and is the one shown.
        Transaction trial({}, &doc, "Trial");
        BasicWarning(58, id).updateWarning(&doc, true);
    }
    transaction.commit();
    EXPECT_EQ(1u, shown().size());
}
