// A master gets exactly one slave for each shape that its instances need.
#include "Instances/FamilyInstance.h"
#include "Loading/FamilyCarryOver.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "tests/Regeneration/LoadedBoard.h"

namespace {

// Hidden types are FamilySymbol elements as well, so they count along with the visible ones. The
// tests rely on this to notice both missing and surplus hidden types.
int countTypes(const ADocument& doc) { return doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()).size(); }

// Width and height are instance parameters; the height isn't used in the family.
struct HiddenTypesTest : LoadedBoard {
    // The instance flag is set in the default parameters and in both types, so that they agree on
    // which values belong to the instance.
    HiddenTypesTest() {
        change([&] {
            for (FamilyParams* params :
                 {table->getDefaultParamsForWrite(), small->getParamsForWrite(), large->getParamsForWrite()})
                for (ElementId id : {FURNITURE_WIDTH, FURNITURE_HEIGHT, depth})
                    params->setInstanceParam(id, true);
            remapTrivialParamIds(table, table);
        });
    }
    // Opens a transaction of its own, so each placed board is one undo step. The new board starts
    // with the type "small".
    FamilyInstance* place(double x) {
        FamilyInstance* board = nullptr;
        change([&] {
            XYZ at(x, 0, 0);
            board = draw(FamilyInstance::create(&doc, at.data(), small->getId()));
        });
        return board;
    }
    // Opens no transaction, so it has to be called inside change(). Several calls can then share
    // one undo step.
    static void set(FamilyInstance* board, ElementId param, double value) {
        const DoubleParameterValue given(value);
        EXPECT_EQ(board->setParameterValue(param, &given), Err_Success);
    }
};

TEST_F(HiddenTypesTest, ValuesWithoutEffectCreateNoHiddenTypes) {
    FamilyInstance* boards[12];
    for (int i = 0; i < 12; ++i)
        boards[i] = place(10 * i);
    // The boards get twelve different heights, 0 to 11, in one transaction. A single undo further
    // down therefore takes them all back.
    change([&] {
        for (int i = 0; i < 12; ++i)
            set(boards[i], FURNITURE_HEIGHT, i);
    });
    // Looks the boards up by id, because the pointers belong to doc and the check also runs on a
    // reopened document. The two expected types are small and large.
    const auto expectTheirOwnType = [&](const ADocument& document) {
        EXPECT_EQ(countTypes(document), 2);
        for (const FamilyInstance* board : boards)
            EXPECT_EQ(document.getElementAs<FamilyInstance>(board->getId())->getComputedSymbolId(), small->getId());
    };
    expectTheirOwnType(doc);
    expectTheirOwnType(*reopen());
    ASSERT_TRUE(doc.getTransactions().undo());
    expectTheirOwnType(doc);
}

// Some may be kept for a while, but not forever.
TEST_F(HiddenTypesTest, UnusedHiddenTypesAreCleanedUp) {
    // The second board keeps its width of 9 throughout, so cleaning up must spare a hidden type
    // that is still in use.
    FamilyInstance *board = place(0), *other = place(10);
    constexpr int kNumWidths = 100;
    const int before = countTypes(doc);
    // Measures the outline of the computed type and not the parameter, so it shows whether the
    // shape really followed the value.
    const auto widthOf = [](const FamilyInstance* of) { return of->getComputedSymbol()->getOutline().getSize().x; };
    change([&] { set(other, FURNITURE_WIDTH, 9); });
    for (int i = 1; i <= kNumWidths; ++i) {
        // Each width gets its own transaction, from 0.125 up to 12.5. If nothing were cleaned up,
        // nearly a hundred hidden types would pile up and break the limit after some twenty steps.
        // At i = 72 both boards are 9 wide.
        change([&] { set(board, FURNITURE_WIDTH, i * 0.125); });
        ASSERT_LE(countTypes(doc), before + 22) << i;
        ASSERT_NEAR(widthOf(board), i * 0.125, 1e-9);
    }
    EXPECT_NEAR(widthOf(other), 9, 1e-9);
    EXPECT_LE(countTypes(*reopen()), before + 22);
    // Undoing must bring back shapes whose types may have been cleaned up since. The first undo
    // leads from 12.5 to 99 * 0.125 = 12.375, the last one in this loop to 0.125.
    for (int i = kNumWidths - 1; i > 0; --i) {
        ASSERT_TRUE(doc.getTransactions().undo());
        ASSERT_NEAR(widthOf(board), i * 0.125, 1e-9);
    }
    // These two undo the first width of the board and then the width of the other one. After that
    // no hidden type may be left.
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(countTypes(doc), before);
    // The call in the condition does the work, and the loop ends when there is nothing left to
    // redo.
    while (doc.getTransactions().redo()) {
    }
    EXPECT_NEAR(widthOf(board), kNumWidths * 0.125, 1e-9);
}

TEST_F(HiddenTypesTest, BoardLengthIsLimited) {
    FamilyInstance* board = place(0);
    change([&] {
        // The value is refused when it is set, not later in regeneration, so the board keeps using
        // the visible type.
        const DoubleParameterValue tooLong(30001);
        EXPECT_EQ(board->setParameterValue(FURNITURE_WIDTH, &tooLong), Err_InvalidInput);
    });
    EXPECT_EQ(board->getComputedSymbol(), small);
}

TEST_F(HiddenTypesTest, FailedInstanceIsDeletedOrKeepsItsShape) {
    FamilyInstance* boards[3];
    for (int i = 0; i < 3; ++i)
        boards[i] = place(10 * i);
    // Kept because the board itself is deleted later on, and the id is what can still be looked up
    // then.
    const ElementId badId = boards[1]->getId();
    int countBefore = 0;
    // Sets an impossible width and regenerates three times within the transaction. Touching the
    // type choice makes the board choose again in each run, and the count must stay at one extra
    // type instead of growing with each attempt. It reads countBefore by reference, so that has to
    // be set before each use.
    const auto spoil = [&] {
        set(boards[1], FURNITURE_WIDTH, 0);
        for (int run = 0; run < 3; ++run) {
            boards[1]->markAtomTouched(AtomType::TypeChoice);
            doc.regenerate(RegenerateOptions("again"));
            EXPECT_EQ(countTypes(doc), countBefore + 1);
        }
    };
    countBefore = countTypes(doc);
    // Without the second argument the whole transaction fails. The board is then back at its old
    // type and the extra type is gone.
    EXPECT_NE(change(spoil), Err_Success);
    EXPECT_EQ(countTypes(doc), countBefore);
    EXPECT_EQ(boards[1]->getComputedSymbol(), small);
    EXPECT_EQ(change([&] { set(boards[1], FURNITURE_WIDTH, 900 * kMm); }), Err_Success);
    EXPECT_NEAR(boards[1]->getComputedSymbol()->getMinWidth(), 900 * kMm, 1e-9);

    // Takes back the valid width, so that the second attempt starts from the same state as the
    // first. The count has to be taken again, since the hidden type for 900 mm may go with it.
    ASSERT_TRUE(doc.getTransactions().undo());
    countBefore = countTypes(doc);
    // With true as the second argument the change succeeds, at the price of the board that can't
    // be built. Its neighbours must keep their type.
    EXPECT_EQ(change(spoil, true), Err_Success);
    EXPECT_FALSE(doc.getElement(badId));
    EXPECT_EQ(countTypes(doc), countBefore);
    for (int i : {0, 2})
        EXPECT_EQ(boards[i]->getComputedSymbol(), small);
    EXPECT_EQ(countTypes(*reopen()), countBefore);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_TRUE(doc.getElement(badId));
}

// Such as one of several values that only fit together.
TEST_F(HiddenTypesTest, AnImpossibleValueCanBeReplacedInTheSameTransaction) {
    FamilyInstance* board = place(0);
    const int before = countTypes(doc);
    // Nothing regenerates between the two calls, so the zero is replaced before a shape is needed.
    // Just one hidden type may result, the one for 900 mm.
    EXPECT_EQ(change([&] {
                  set(board, FURNITURE_WIDTH, 0);
                  set(board, FURNITURE_WIDTH, 900 * kMm);
              }),
              Err_Success);
    EXPECT_NEAR(board->getComputedSymbol()->getMinWidth(), 900 * kMm, 1e-9);
    EXPECT_EQ(countTypes(doc), before + 1);
}

// A cupboard with a type parameter for the length of its handle. The handle is shared, and 96 long by default.
struct SharedHandleTest : ProjectWithFamily {
    // Members are set up before the constructor body runs, so the mode is already on when the
    // tracker is attached there.
    const DebugModes::ScopedDebugMode on{"FamilySlaveTrackersOn"};
    FamilySymbol* handle = nullptr;
    FamilySymbol* cupboards[2] = {};

    // The first transaction builds the family: the width of the nested handle is an instance
    // parameter, bound to the width of the cupboard. The second loads it and adds two types. The
    // tracker is attached before these types exist, so it has to learn of their handles as they
    // appear.
    SharedHandleTest() {
        change([&] {
            table->addUserParam(FURNITURE_WIDTH, 96 * kMm);
            Family* nested = addSharedFamily("Handle");
            nested->addUserParam(FURNITURE_WIDTH, 96 * kMm);
            nested->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_WIDTH, true);
            handle = draw(nested->createSymbol());
            XYZ at(0, 0, 0);
            PEP::bindProp(draw(FamilyInstance::create(&doc, at.data(), handle->getId())), FURNITURE_WIDTH,
                          FURNITURE_WIDTH);
        });
        change([&] {
            load("Cupboard");
            EXPECT_TRUE(handle->attachFamilySlaveTrackerIfNeeded(&doc).isValid());
            cupboards[0] = addType("Small", 128 * kMm);
            cupboards[1] = addType("Large", 192 * kMm);
        });
    }
    // Rounds to whole millimetres, so that the sets can be compared exactly in spite of
    // floating-point errors. Equal lengths merge in the set, which is why the number of types is
    // checked separately.
    kvo::Set<double> getLengths(const kvo::Set<ElementId>& types) {
        kvo::Set<double> lengths;
        for (ElementId id : types) {
            ParamStorage value;
            doc.getElementAs<FamilySymbol>(id)->getParams().getParam(&doc, FURNITURE_WIDTH, &value);
            lengths.insert(std::round(value.getDbl() / kMm));
        }
        return lengths;
    }
};

TEST_F(SharedHandleTest, RegeneratingOwnersCreatesNoExtraHiddenTypes) {
    // Holds the slaves but not the master: 128 and 192 come from the two cupboards, while the
    // master keeps 96.
    kvo::Set<ElementId> handles;
    collectSlavesAndInstancesOfMaster(&doc, handle->getId(), &handles, nullptr);
    EXPECT_EQ(getLengths(handles), (kvo::Set<double>{128, 192}));
    EXPECT_EQ(getLengths({handle->getId()}), (kvo::Set<double>{96}));
    EXPECT_EQ(handles.size(), 2u);
    EXPECT_EQ(handle->getSlaveTrackerCell()->getSlaveIds(), handles) << "types that other types need are tracked too";
    // Compares the ids and not just their number, so replacing a hidden type by an equal new one
    // would fail too. The cupboards are looked up by id because the document can be a reopened
    // one.
    const auto expectSameAfterRuns = [&](ADocument* document) {
        for (int run = 0; run < 5; ++run)
            changeIn(document, [&] {
                for (const FamilySymbol* cupboard : cupboards)
                    document->getElementAs<FamilySymbol>(cupboard->getId())->markTouchedAfterParamChange();
            });
        kvo::Set<ElementId> after;
        collectSlavesAndInstancesOfMaster(document, handle->getId(), &after, nullptr);
        EXPECT_EQ(after, handles);
    };
    expectSameAfterRuns(&doc);
    expectSameAfterRuns(reopen().get());
    // Takes back the last of the five runs. The runs after it must still find the same hidden
    // types.
    ASSERT_TRUE(doc.getTransactions().undo());
    expectSameAfterRuns(&doc);
}

}  // namespace
