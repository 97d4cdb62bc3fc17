/*
 * Checks that undo, redo and rollback bring documents back exactly, including their elements, ids
 * and waiting steps. Most tests set up elements outside a transaction, change them through
 * commit(), and then walk the history with undo(). Trials can store their changes in an
 * UndoItemList and apply them again, and TwoDocuments adds a content document whose changes travel
 * with those of the project. HeavyLoad makes memory run out at a chosen moment through static
 * flags, which outlive a test and so must be set right before the operation they are meant for.
 */
#include "StandIns.h"

#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Transactions/ADocUndoAndFailureSwapper.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/DrivenTransaction.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/IFailuresPreprocessor.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

#include <new>
#include <utility>

// Can't be written the first time, as when memory runs out.
struct HeavyLoad {
    static inline bool isWritten = false;
    static inline bool isMemoryFull = false;  // for the next copy, or when steps are queried
    HeavyLoad() = default;
    HeavyLoad(const HeavyLoad&) { allocate(); }
    HeavyLoad& operator=(const HeavyLoad&) {
        allocate();
        return *this;
    }
    // Fails once: the flag is cleared before anything else happens. If a new-handler is installed
    // and returns, the call goes on as if memory had been freed, much as operator new tries again.
    // Without a handler it throws.
    static void allocate() {
        if (!std::exchange(isMemoryFull, false))
            return;
        if (const std::new_handler handler = std::get_new_handler())
            handler();
        else
            throw std::bad_alloc();
    }
};
template <>
struct FieldSerialiser<HeavyLoad> {
    // The flag is set before the throw, so only the first write after it was cleared fails and a
    // second attempt gets through.
    static void write(const HeavyLoad&, ObjectWriter&) {
        if (!std::exchange(HeavyLoad::isWritten, true))
            throw std::bad_alloc();
    }
    static void read(HeavyLoad&, ObjectReader&) {}
    static bool visit(HeavyLoad&, FieldVisit&) { return false; }
};
class HeavyElement : public Element {
    A_CLASS(HeavyElement)
public:
    explicit HeavyElement(ADocument* doc) : Element(doc) {}
    // Destructors are noexcept by default, so a bad_alloc here would end the program. Documents
    // can only get past this point with memory full if a new-handler is installed.
    ~HeavyElement() override { HeavyLoad::allocate(); }
    // Adds no steps. It is there so that memory can run out while the steps of an element are
    // being queried.
    void getDetermRegenSteps(Arr<RegenStep*>*) const override { HeavyLoad::allocate(); }
    // There is no setter, so tests have to call preTouch themselves before they change it.
    int m_size = 0;

private:
    HeavyElement() = default;
    HeavyLoad m_load;
};
// m_load holds no data. It is listed so that writing the element also goes through the serialiser
// above, which can fail.
A_CLASS_DEF(HeavyElement, Element, A_CREATE)
A_FIELDS(HeavyElement, 1, A_F(m_size), A_F(m_load))

namespace {

struct UndoTest : testing::Test, StandInWorld {
    UndoTest() { settle(); }
    // The change has to succeed here. Tests that expect a refusal open their own Transaction.
    void commit(const std::function<void()>& change) {
        Transaction transaction({}, &doc, "test");
        change();
        EXPECT_EQ(transaction.commit(), 0);
    }
    DocTransactions& undo() { return doc.getTransactions(); }
};

TEST_F(UndoTest, ElementsKeepTheirAddressAndIdThroughUndoAndRedo) {
    StandIn* changed = add();
    StandIn* removed = add();
    settle();
    StandIn* added = nullptr;
    commit([&] {
        // Two changes in one transaction form one step: undo goes back to 0, not to 2, and redo
        // leads to 3.
        changed->setValue(2);
        changed->setValue(3);
        doc.removeElement_(removed->getId());
        added = add();
    });
    const ElementId addedId = added->getId();

    EXPECT_TRUE(undo().undo());
    EXPECT_EQ(changed->getValue(), 0);
    EXPECT_EQ(doc.getElement(removed->getId()), removed);
    EXPECT_EQ(doc.getElement(addedId), nullptr);
    // The elements were added outside a transaction, so there is nothing further to undo.
    EXPECT_FALSE(undo().undo());

    EXPECT_TRUE(undo().redo());
    EXPECT_EQ(changed->getValue(), 3);
    // The pointer may still be used, because the history keeps removed elements alive. Redo must
    // also find the very same objects, hence the comparison of addresses.
    EXPECT_EQ(doc.getElement(removed->getId()), nullptr);
    EXPECT_EQ(doc.getElement(addedId), added);
    // Redo restores results as well, so no step may be left waiting.
    EXPECT_TRUE(regenerate().empty());
}

TEST_F(UndoTest, ReplacedElementIsRestoredByUndo) {
    StandIn* former = add();
    const ElementId id = former->getId();
    commit([&] { former->setValue(1); });
    // Ends the episode between the two changes, so that the replacement is recorded under the next
    // one, 1.
    doc.endEpisode();
    auto* latter = new StandIn(&doc);
    commit([&] { EXPECT_EQ(doc.replaceElement(id, latter), 0); });
    EXPECT_EQ(doc.getHistory()->getElementEpisodeId(id), 1);
    EXPECT_TRUE(undo().undo());
    EXPECT_EQ(doc.getElement(id), former);
    EXPECT_TRUE(undo().redo());
    EXPECT_EQ(doc.getElement(id), latter);
}

TEST_F(UndoTest, RollbackRevertsTouchesAndSkipsUsedIds) {
    StandIn* element = add();
    element->rows = {{{1001, element->getId()}, {{4, element->getId(), 0}}}};
    settle();
    ElementId lost;
    {
        Transaction transaction({}, &doc, "given up");
        element->setValue(9);
        lost = add()->getId();
        // The deletion is only requested here. Had the rollback left the request behind, the empty
        // commit below would carry it out.
        doc.deleteElementDeferred(element->getId());
    }
    EXPECT_EQ(element->getValue(), 0);
    // Setting the 9 made the step due through its parent atom. The rollback has to withdraw that
    // too.
    EXPECT_TRUE(regenerate().empty());
    commit([] {});
    ASSERT_TRUE(doc.isElementValid(element->getId()));
    // The id of the lost element is not handed out again, although the element never became part
    // of the document for good.
    commit([&] { EXPECT_GT(add()->getId(), lost); });
}

TEST_F(UndoTest, RolledBackInnerTransactionRestoresPendingSteps) {
    StandIn* element = add();
    const Atom step{1001, element->getId()}, added{1002, element->getId()};
    // RowStep keeps a reference to its row, so the row is a named variable that outlives the
    // transaction.
    const StepRow byHand{added, {step}};
    element->rows = {{step, {{4, element->getId(), 0}}}};
    settle();
    Transaction outer({}, &doc, "outer");
    element->setValue(1);
    doc.getRegenStepRepository()->addStep(new RowStep(byHand), &doc);
    {
        Transaction inner({}, &doc, "inner");
        {
            // While this is in place, regenerating does not touch the steps that wait outside it.
            RegenStepRepositorySwapper ownSteps(&doc);
            settle();
        }
        // The added step has the other one as its parent, so the order is fixed. Both steps have
        // now run, but only within the inner transaction. Its rollback makes them due again, so
        // the outer one must run them a second time.
        EXPECT_EQ(regenerate(), (std::vector<Atom>{step, added}));
    }
    EXPECT_EQ(regenerate(), (std::vector<Atom>{step, added}));
    EXPECT_EQ(outer.commit(), 0);
}

TEST_F(UndoTest, TransientElementsAreNotPartOfTransactions) {
    StandIn* preview = nullptr;
    auto addPreview = [&] {
        preview = new StandIn(&doc);
        preview->setTransientBeforeAddingToDocument();
        doc.addElement(preview);
    };
    // A transaction that only adds a transient element has nothing to record, so it leaves no undo
    // step.
    commit(addPreview);
    EXPECT_EQ(undo().getNumUndoSteps(), 0);
    {
        Transaction transaction({}, &doc, "given up");
        addPreview();
    }
    // The second preview was added in a transaction that was given up and is still there: rollback
    // passes over transient elements too.
    EXPECT_EQ(doc.getAllElementIds().size(), 2u);
}

// The failure of a nested trial doesn't affect the outer transaction, and the caller learns the reason.
TEST_F(UndoTest, InnerTransactionFailuresDoNotAffectTheOuterOne) {
    struct Listener : IFailuresPreprocessor {
        explicit Listener(int& numHeard) : numHeard(numHeard) {}
        FailureProcessingResult::Enum preprocessFailures_(FailuresAccessor* failures) override {
            numHeard = failures->getFailureMessages().size();
            return FailureProcessingResult::Continue;
        }
        // A reference to the test's variable, because the options own the listener and the count
        // is read after the trial is gone.
        int& numHeard;
    };
    int numHeard = 0;
    StandIn* element = add();
    Transaction outer({}, &doc, "outer");
    doc.postFailure(new FailureMessage(GeneralFailures::GenericWarning, {element->getId()}));
    {
        Transaction trial({}, &doc, "trial");
        EndUndoTransactionOptions options;
        options.setFailuresPreprocessor(Owner<IFailuresPreprocessor>(new Listener(numHeard)));
        trial.setEndOptions(options);
        // The trial is never committed. Its listener is still told on the way out, and hears the
        // one error but not the warning of the outer transaction.
        doc.postError(new FailureMessage(GeneralFailures::GenericError, {element->getId()}));
    }
    EXPECT_EQ(numHeard, 1);
    EXPECT_EQ(outer.commit(), 0);
    // Only the outer warning is shown; the trial's error went no further than its listener.
    EXPECT_EQ(doc.getFailures()->getShown().size(), 1u);
}

TEST_F(UndoTest, OrphanedInnerTransactionDoesNothingAndReportsIt) {
    StandIn* element = add();
    // Held by pointers so that they can end in the wrong order, which scopes would not allow.
    auto outer = std::make_unique<Transaction>(TransactionIdentity(), &doc, "outer");
    auto inner = std::make_unique<Transaction>(TransactionIdentity(), &doc, "inner");
    auto lost = std::make_unique<Transaction>(TransactionIdentity(), &doc, "lost");
    element->setValue(1);
    EXPECT_EQ(outer->commit(), 0);
    // Other transactions are now open at the same depth.
    Transaction next({}, &doc, "next");
    Transaction nextInner({}, &doc, "next inner");
    element->setValue(2);
    AString reason;
    EXPECT_EQ(inner->commit(&reason), 1);
    EXPECT_FALSE(reason.isEmpty());
    // Destroying an orphan normally means a rollback. Here it must not touch the transaction that
    // has taken its place, so the value 2 has to survive.
    lost = nullptr;
    EXPECT_EQ(nextInner.commit(), 0);
    EXPECT_EQ(next.commit(), 0);
    EXPECT_EQ(element->getValue(), 2);
    // One report for each orphan: the refused commit of inner and the destruction of lost.
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(claimReport("with the one around it"));
}

TEST_F(UndoTest, RefusedCommitReportsAReason) {
    StandIn* element = add();
    Transaction transaction({}, &doc, "refused");
    doc.postError(new FailureMessage(GeneralFailures::GenericError, {element->getId()}));
    AString reason;
    EXPECT_EQ(transaction.commit(&reason), 1);
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_EQ(reason, doc.getFailures()->getShown()[0].text);
}

TEST_F(UndoTest, WritingToAProtectedElementIsRefused) {
    StandIn* element = add();
    commit([&] {
        {
            // The protection lasts as long as the holder, so the same call succeeds right after
            // the inner scope.
            const UntouchableElementHolder holder(&doc, element->getId());
            EXPECT_FALSE(doc.preTouchElement(element));
            EXPECT_TRUE(claimReport("while other code relied on it"));
        }
        EXPECT_TRUE(doc.preTouchElement(element));
    });
}

// ---- Trials that can be repeated ---------------------------------------------------------------------------------

TEST_F(UndoTest, TrialCanBeRolledBackAndReapplied) {
    StandIn* element = add();
    commit([&] { element->setValue(2); });
    const int numSteps = undo().getNumUndoSteps();
    UndoItemList list;
    StandIn* type = nullptr;
    Transaction transaction({}, &doc, "outer");
    {
        // With a list, the rollback at the end of the scope keeps the changes there instead of
        // dropping them.
        ADocUndoAndFailureSwapper trial(&doc, &list);
        element->setValue(8);
        type = add();
        type->makeTransient(&doc);
    }
    const ElementId typeId = type->getId();
    EXPECT_EQ(element->getValue(), 2);
    EXPECT_EQ(doc.getElement(typeId), type);
    EXPECT_FALSE(list.isEmpty());
    {
        // The list is filled, so constructing the trial applies the stored changes at once, and
        // the value is 8 without being set.
        ADocUndoAndFailureSwapper again(&doc, &list);
        EXPECT_EQ(element->getValue(), 8);
    }
    EXPECT_EQ(element->getValue(), 2);
    EXPECT_EQ(transaction.commit(), 0);
    // All that happened in the outer transaction was rolled back, so its commit adds no step.
    EXPECT_EQ(undo().getNumUndoSteps(), numSteps);

    // From here on the element is an ordinary addition that undo and redo cover.
    commit([&] { type->makePermanent(&doc); });
    EXPECT_TRUE(undo().undo());
    EXPECT_EQ(doc.getElement(typeId), nullptr);
    EXPECT_TRUE(undo().redo());
    EXPECT_EQ(doc.getElement(typeId), type);
    EXPECT_TRUE(list.isEmpty());
}

TEST_F(UndoTest, StoredTrialIsDiscardedWhenTheStateChanges) {
    StandIn* element = add();
    UndoItemList list;
    Transaction transaction({}, &doc, "outer");
    element->setValue(2);
    {
        ADocUndoAndFailureSwapper trial(&doc, &list);
        add();
    }
    EXPECT_FALSE(list.isEmpty());
    // Stored changes only fit the state they were made from. A change outside the trial therefore
    // empties the list, even though the trial itself only added an element.
    element->setValue(3);
    EXPECT_TRUE(list.isEmpty());
}

// A step of the final regeneration tries something. The document has no transaction yet, and nothing is recorded for
// undo.
TEST_F(UndoTest, TrialIsRolledBackWhileTheDocumentLoads) {
    StandIn* element = add();
    settle();
    // Loading takes the place of a transaction here. The rollback and the stored list must work
    // without one.
    ADocument::LoadingScope loading(&doc);
    UndoItemList list;
    {
        ADocUndoAndFailureSwapper trial(&doc, &list);
        element->setValue(8);
        add();
    }
    EXPECT_EQ(element->getValue(), 0);
    EXPECT_EQ(doc.getAllElementIds().size(), 1u);
    EXPECT_FALSE(list.isEmpty());
}

// ---- A project and its content document --------------------------------------------------------------------------

struct TwoDocuments : UndoTest {
    StandInWorld content;
    StandIn* inProject = add();
    StandIn* inContent = content.add();
    StandIn* addedToProject = nullptr;
    StandIn* addedToContent = nullptr;

    TwoDocuments() {
        // Links the content document to the project. Both are settled afterwards, because the
        // elements above were added after the base fixture had settled.
        content.doc.setMainDocument(&doc);
        settle();
        content.settle();
    }
    // Needs an open transaction in the project. The driven one commits at the end, but its changes
    // still stand or fall with that outer transaction.
    void changeBoth() {
        inProject->setValue(1);
        addedToProject = add();
        DrivenTransaction driven(&doc, true);
        driven.start(&content.doc, "driven");
        inContent->setValue(1);
        addedToContent = content.add();
        EXPECT_EQ(driven.commit(), 0);
    }
    // Gives the values of the project and the content element, a space, and then the number of
    // elements in each document. The start is "00 11", and changeBoth() leads to "11 22".
    std::string state() const {
        return std::to_string(inProject->getValue()) + std::to_string(inContent->getValue()) + " " +
               std::to_string(doc.getAllElementIds().size()) + std::to_string(content.doc.getAllElementIds().size());
    }
};

TEST_F(TwoDocuments, ProjectAndContentAreUndoneTogether) {
    commit([&] { changeBoth(); });
    EXPECT_EQ(state(), "11 22");
    EXPECT_TRUE(undo().undo());
    EXPECT_EQ(state(), "00 11");
    EXPECT_TRUE(undo().redo());
    EXPECT_EQ(state(), "11 22");
}

TEST_F(TwoDocuments, ProjectAndContentAreRolledBackTogether) {
    ElementId lost;
    {
        Transaction transaction({}, &doc, "given up");
        changeBoth();
        lost = addedToContent->getId();
    }
    EXPECT_EQ(state(), "00 11");
    // The content document also has to skip ids used in a transaction that was rolled back,
    // although that transaction was driven by the project.
    const Transaction transaction({}, &content.doc, "next");
    EXPECT_GT(content.add()->getId(), lost);
}

TEST_F(TwoDocuments, ContentErrorAlsoRefusesTheProjectChange) {
    Transaction transaction({}, &doc, "refused");
    inProject->setValue(1);
    DrivenTransaction::startIfNeeded(&doc, &content.doc, "driven");
    inContent->setValue(1);
    // The error is posted only in the content document, yet the commit of the project must fail
    // and both values go back to 0.
    content.doc.postError(new FailureMessage(GeneralFailures::GenericError, {inContent->getId()}));
    EXPECT_NE(transaction.commit(), 0);
    EXPECT_EQ(state(), "00 11");
}

// The results computed in the content document for one type can be restored for the next without running any steps.
TEST_F(TwoDocuments, ContentResultsAreReusedWithoutRecomputing) {
    const Atom step{1001, inContent->getId()};
    // The step doubles the value it finds, so a repeated run would show up as a wrong number.
    inContent->rows = {{step, {{4, inContent->getId(), 0}}, [&] { inContent->setValue(2 * inContent->getValue()); }}};
    content.settle();
    UndoItemList computed;
    commit([&] {
        // In the first round the list is empty: 4 is set and the step makes it 8. In the second
        // the stored 8 is applied and no step may run. Each round adds 8 to the project's value.
        for (const std::vector<Atom>& steps : {std::vector<Atom>{step}, std::vector<Atom>{}}) {
            {
                ADocUndoAndFailureSwapper trial(&content.doc, &computed);
                if (computed.isEmpty())
                    inContent->setValue(4);
                EXPECT_EQ(content.regenerate(), steps);
                EXPECT_EQ(inContent->getValue(), 8);
                inProject->setValue(inProject->getValue() + inContent->getValue());
            }
            EXPECT_EQ(inContent->getValue(), 0);
        }
    });
    // Reads as 16 in the project and 0 in the content document, followed by one element in each.
    EXPECT_EQ(state(), "160 11");
    EXPECT_TRUE(undo().undo());
    EXPECT_EQ(state(), "00 11");
}

TEST_F(TwoDocuments, CachedContentResultsAreDiscardedByUndo) {
    UndoItemList computed;
    commit([&] { changeBoth(); });
    {
        ADocUndoAndFailureSwapper trial(&content.doc, &computed);
        inContent->setValue(4);
    }
    EXPECT_FALSE(computed.isEmpty());
    // Undoing the project step also changes the content document, so results that were computed
    // from its former state no longer fit.
    EXPECT_TRUE(undo().undo());
    EXPECT_TRUE(computed.isEmpty());
}

TEST_F(TwoDocuments, ContentChangesDuringRegenerationAreKept) {
    const Atom step{1001, inProject->getId()};
    inProject->rows = {{step, {}, [&] {
                            inProject->change();
                            // The transaction of the content document starts only while the
                            // project's commit is already running its steps. It must still be
                            // committed and closed with it.
                            DrivenTransaction::startIfNeeded(&doc, &content.doc, "driven");
                            inContent->setValue(1);
                        }}};
    commit([&] { doc.markAtomTouched(step); });
    // The project's value stays 0, because its step calls change() without setting anything.
    EXPECT_EQ(state(), "01 11");
    EXPECT_FALSE(content.doc.getTransactions().isOpen());
}

// The oldest steps are dropped, but a group is never split.
TEST_F(UndoTest, UndoHistoryDropsWholeStepsWhenMemoryIsFull) {
    StandIn* element = add();
    settle();
    int value = 0;
    const auto changeOnce = [&] { commit([&] { element->setValue(++value); }); };
    changeOnce();
    // A limit this small leaves room for no second step, but the newest one is always kept. After
    // the values 2 and 3, one step remains.
    undo().setMaxHistoryMemory(1);
    changeOnce();
    changeOnce();
    EXPECT_EQ(undo().getNumUndoSteps(), 1);
    {
        TransactionGroup group({}, &doc, "Group");
        for (int i = 0; i < 3; ++i)
            changeOnce();
        // While the group is open nothing is dropped: one older step and the three new ones. Its
        // commit merges the three, and only then can the older step go.
        EXPECT_EQ(undo().getNumUndoSteps(), 4);
        EXPECT_EQ(group.commit(), 0);
    }
    EXPECT_EQ(undo().getNumUndoSteps(), 1);
    EXPECT_TRUE(undo().undo());
    // Undoing the group leads from 6 back to 3, and the steps before that are gone.
    EXPECT_EQ(element->getValue(), 3);
    EXPECT_FALSE(undo().undo());
    EXPECT_TRUE(undo().redo());
    EXPECT_EQ(element->getValue(), 6);
    undo().setMaxHistoryMemory(1 << 20);
    for (int i = 0; i < 100; ++i)
        changeOnce();
    // The larger limit keeps the group and the 100 new steps.
    EXPECT_EQ(undo().getNumUndoSteps(), 101);
}

TEST_F(UndoTest, ChangeWhoseMemoryCannotBeEstimatedIsRecorded) {
    auto* element = new HeavyElement(&doc);
    commit([&] { doc.addElement(element); });
    commit([&] {
        element->preTouch();
        ++element->m_size;
    });
    // Shows that a write was tried. Whether or not it failed, the change must be in the history,
    // as the undo below proves.
    EXPECT_TRUE(HeavyLoad::isWritten);
    EXPECT_EQ(element->m_size, 1);
    EXPECT_TRUE(undo().undo());
    EXPECT_EQ(element->m_size, 0);
}

TEST_F(UndoTest, UndoAndRedoAreCompleteAlthoughMemoryRunsOut) {
    StandIn* removed = add();
    settle();
    auto* element = new HeavyElement(&doc);
    commit([&] { doc.addElement(element); });
    commit([&] {
        doc.removeElement_(removed->getId());
        element->preTouch();
        ++element->m_size;
    });
    // Set just before the undo, so that the failure falls into it. The step covers two elements,
    // and a half-finished undo would show in one of them. The flag works once and is set again for
    // the redo.
    HeavyLoad::isMemoryFull = true;
    EXPECT_TRUE(undo().undo());
    EXPECT_EQ(element->m_size, 0);
    EXPECT_EQ(doc.getElement(removed->getId()), removed);
    HeavyLoad::isMemoryFull = true;
    EXPECT_TRUE(undo().redo());
    EXPECT_EQ(element->m_size, 1);
}

TEST_F(UndoTest, RepeatedTrialIsUndoneAlthoughMemoryRunsOut) {
    auto* element = new HeavyElement(&doc);
    commit([&] { doc.addElement(element); });
    UndoItemList changes;
    {
        const ADocUndoAndFailureSwapper trial(&doc, &changes);
        element->preTouch();
        ++element->m_size;
    }
    {
        const ADocUndoAndFailureSwapper trial(&doc, &changes);
        EXPECT_EQ(element->m_size, 1);
        // Set as the last action in the scope, so that memory runs out during the rollback at its
        // end.
        HeavyLoad::isMemoryFull = true;
    }
    EXPECT_EQ(element->m_size, 0);
}

TEST_F(UndoTest, ElementIsRecordedAgainAfterMemoryHasRunOut) {
    auto* element = new HeavyElement(&doc);
    commit([&] { doc.addElement(element); });
    commit([&] {
        HeavyLoad::isMemoryFull = true;
        EXPECT_THROW(element->preTouch(), std::bad_alloc);
        // The failed call may not leave the element marked as recorded. Otherwise this call would
        // do nothing and undo could not bring back 0.
        element->preTouch();
        ++element->m_size;
    });
    EXPECT_TRUE(undo().undo());
    EXPECT_EQ(element->m_size, 0);
}

// The undone change of the follower hasn't been followed yet when memory runs out for the steps of another element.
TEST_F(UndoTest, StepFollowsItsNewParentAfterMemoryHasRunOut) {
    auto* full = new HeavyElement(&doc);
    doc.addElement(full);
    StandIn *former = add(), *parent = add(), *follower = add();
    settle();
    int followed = 0;
    // Points the step of follower at another parent. The rows are not among the listed fields, so
    // undo does not restore them, and the test sets them again itself.
    const auto follow = [&](const StandIn* element) {
        follower->rows = {{{1001, follower->getId()}, {{4, element->getId(), 0}}, [=, &followed] {
                               followed = element->getValue();
                           }}};
    };
    commit([&] {
        follow(former);
        // Touching the follower is what makes the document ask for its steps again and learn of
        // the new parent.
        follower->setValue(1);
    });
    EXPECT_TRUE(undo().undo());
    follow(parent);
    {
        Transaction transaction({}, &doc, "fails");
        full->preTouch();
        // Makes the document query the steps of full during the commit, which is where memory runs
        // out.
        full->markAtomTouched(AtomType::Finish);
        HeavyLoad::isMemoryFull = true;
        EXPECT_NE(transaction.commit(), 0);
    }
    commit([&] { parent->setValue(2); });
    // If the failed commit had lost the note that the follower changed, its step would still hang
    // on former, and followed would stay 0.
    EXPECT_EQ(followed, 2);
}

TEST_F(UndoTest, DocumentCanBeClosedAlthoughMemoryRunsOut) {
    {
        ADocument other;
        other.addElement(new HeavyElement(&other));
        HeavyLoad::isMemoryFull = true;
    }
    // The flag is cleared only when the failure happens, so this shows that memory did run out
    // while the document was being destroyed.
    EXPECT_FALSE(HeavyLoad::isMemoryFull);
}

TEST_F(UndoTest, DocumentCanBeSavedAgainAfterMemoryHasRunOut) {
    commit([&] { doc.addElement(new HeavyElement(&doc)); });
    // Cleared after the commit, so that writes made while recording the change do not use up the
    // failure meant for saving.
    HeavyLoad::isWritten = false;
    const TempFile file;
    AString message;
    EXPECT_EQ(DocumentFile::saveAs(&doc, file.path, &message), Err_Failure);
    EXPECT_STREQ(message.c_str(), "There is not enough memory.");
    EXPECT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
}

// Freeing everything at once would make a small change slow if a large one had been undone before.
TEST_F(UndoTest, DiscardedRedoStepsAreFreedGradually) {
    StandIn* element = add();
    settle();
    const auto alive = std::make_shared<int>();
    commit([&] {
        // The lambda is never needed as a guess. It carries a shared pointer, so that the use
        // count tells how many elements are still alive.
        for (int i = 0; i < 200; ++i)
            add()->guess = [alive](const Atom&, RegenStepRepository*) { return false; };
    });
    undo().undo();
    commit([&] { element->setValue(1); });
    EXPECT_FALSE(undo().redo());
    // The new change has made redo impossible, but more than half of the 200 undone elements still
    // exist. The 20 commits that follow must free the rest, leaving only the test's own pointer.
    EXPECT_GT(alive.use_count(), 100);
    for (int i = 0; i < 20; ++i)
        commit([&] { element->setValue(2 + i); });
    EXPECT_EQ(alive.use_count(), 1);
}

TEST_F(UndoTest, TransactionGroupIsOneUndoStep) {
    StandIn* element = add();
    commit([&] { element->setValue(1); });
    // Opened after the first commit, so one undo takes back 3 and 2 together and stops at 1.
    TransactionGroup group({}, &doc, "both");
    commit([&] { element->setValue(2); });
    commit([&] { element->setValue(3); });
    EXPECT_EQ(group.commit(), 0);
    EXPECT_TRUE(undo().undo());
    EXPECT_EQ(element->getValue(), 1);
}

}  // namespace
