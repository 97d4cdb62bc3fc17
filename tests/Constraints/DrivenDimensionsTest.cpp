// A labelled dimension outside a sketch drives the dimensions of the sketch. Contradictory sketch dimensions are
// rejected.
#include "Gathra/ElementGroup.h"
#include "Ostrel/DebugMode.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/FailureResolution.h"
#include "tests/Family/BoardFamily.h"

namespace {

// The depth of the board is given by the parameter.
struct DrivenDimensionsTest : BoardFamily {
    LinearConstraint* depth = nullptr;

    // The same two sides are measured twice: by a dimension inside the sketch, which has neither
    // lock nor label, and by a labelled one outside it. The parameter starts at 2, the depth of
    // the board as drawn.
    DrivenDimensionsTest() {
        change([&] {
            table->addUserParam(FURNITURE_THICKNESS, 2.0);
            depth = addDimension(sketch->getCurveElem(0), sketch->getCurveElem(2), {0, 1, 0}, sketch, false);
        });
        label(refTo(sketch->getCurveElem(0)), refTo(sketch->getCurveElem(2)), {0, 1, 0}, {0, 0, 1},
              FURNITURE_THICKNESS);
    }
    // Locks the dimension of the sketch at 3 while the label outside still asks for 2. The
    // displayed value and the locked value are both set, so the lock doesn't simply hold the
    // current depth.
    void contradict() {
        depth->setSegLocked(evaluator, 0, true);
        depth->setSegValue(evaluator, 0, 3);
        depth->setSegLockedValue(evaluator, 0, 3);
    }
};

using HeldOutlinesTest = BoardFamily;

TEST_F(DrivenDimensionsTest, SketchesFollowALabelOutsideThem) {
    // The dimension in the sketch carries no label itself. It counts as driven because the label
    // outside determines the same length.
    EXPECT_TRUE(table->isDimSegDriven(depth->getId(), 0));
    EXPECT_EQ(set(FURNITURE_THICKNESS, 4), Err_Success);
    EXPECT_NEAR(valueOf(depth), 4, 1e-9);
    // The board is 3 wide and 1 high, so a depth of 4 gives 12, and after the undo a depth of 2
    // gives 6.
    EXPECT_NEAR(volumeOf(board), 12, 1e-9);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(valueOf(depth), 2, 1e-9);
    EXPECT_NEAR(volumeOf(board), 6, 1e-9);
}

// The labels and locks are outside the sketches. The first four blocks are drawn before the family has any constraints,
// the others afterwards.
TEST_F(HeldOutlinesTest, OutlinesFollowLabelsAndLocksOutsideTheirSketch) {
    // A block's index modulo NumHolders tells how it is held. Blocks 0 to 3 and 4 to 7 thus go
    // through the same four cases, once for each round of drawing.
    enum Holder { LabelBetweenSides, LabelToAPlane, LockToAPlane, LockToAnotherForm, NumHolders };
    const CurveElem* sides[2 * NumHolders][2] = {};
    const auto drawBlock = [&](int i) {
        // A labelled length has to start at the Width of 3. The block labelled to the left plane
        // at x = 0 therefore begins at -3, while the others run from -2 to 1. The blocks are 2
        // deep and 5 apart in y, so they don't touch.
        const double from = i % NumHolders == LabelToAPlane ? -3 : -2, y = 5 * (i + 1);
        VarSketch* outline =
            addSketch(addSketchPlane(floor), {{from, y, 0}, {1, y, 0}, {1, y + 2, 0}, {from, y + 2, 0}});
        ExtrusionElem::create(&doc, outline, 0, 1);
        sides[i][0] = outline->getCurveElem(3);
        sides[i][1] = outline->getCurveElem(1);
    };
    // Labels hold the left side of a block and locks the right one. The last argument of
    // addDimension locks the segment, so it is true exactly where no label is set.
    const auto hold = [&](int i) {
        const int holder = i % NumHolders;
        const Element* other = holder == LabelBetweenSides ? sides[i][1]
                               : holder == LabelToAPlane   ? static_cast<const Element*>(left)
                               : holder == LockToAPlane    ? static_cast<const Element*>(right)
                                                           : sketch->getCurveElem(1);
        const bool isLabelled = holder == LabelBetweenSides || holder == LabelToAPlane;
        LinearConstraint* dimension =
            addDimension(sides[i][isLabelled ? 0 : 1], other, {1, 0, 0}, nullptr, !isLabelled);
        if (isLabelled)
            dimension->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
    };
    for (const int first : {0, int(NumHolders)}) {
        // Drawing and holding are separate changes, so the outlines are complete before a
        // dimension refers to their sides.
        for (const auto& step : {std::function<void(int)>(drawBlock), std::function<void(int)>(hold)})
            ASSERT_EQ(change([&] {
                          for (int i = first; i < first + NumHolders; ++i)
                              step(i);
                      }),
                      Err_Success);
    }
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    ASSERT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    for (int i = 0; i < 2 * NumHolders; ++i) {
        SCOPED_TRACE(i);
        const double from = sides[i][0]->getCurve()->getEnd(0).x, to = sides[i][1]->getCurve()->getEnd(0).x;
        // Width goes from 3 to 5. A block labelled between its sides becomes 5 wide, and one
        // labelled to the plane at 0 starts at -5. The locked ones keep a gap of 2 to something
        // that moved from 3 to 5, so their right side goes from 1 to 3.
        switch (i % NumHolders) {
            case LabelBetweenSides:
                EXPECT_NEAR(to - from, 5, 1e-9);
                break;
            case LabelToAPlane:
                EXPECT_NEAR(from, -5, 1e-9);
                break;
            default:
                EXPECT_NEAR(to, 3, 1e-9);
        }
    }
}

// The board can no longer keep its distance from both planes. The choice of the driven side is permanent: it survives
// different dimensions, new elements, and a parameter that moves another plane in the same place.
TEST_F(HeldOutlinesTest, ABoardOfFixedWidthFollowsOnlyOnePlane) {
    // Index 0 is the left side and index 1 the right side of the first board. Boards drawn later
    // are not measured.
    const CurveElem* sides[2] = {};
    // The outline is 2.5 wide and leaves a gap of 0.25 to each of the planes at 0 and 3. No
    // dimension ties it to them.
    const auto drawBoard = [&](double y) {
        VarSketch* outline =
            addSketch(addSketchPlane(floor), {{0.25, y, 0}, {2.75, y, 0}, {2.75, y + 1, 0}, {0.25, y + 1, 0}});
        ExtrusionElem::create(&doc, outline, 0, 1);
        return outline;
    };
    const auto expectSides = [&](double from, double to) {
        EXPECT_NEAR(sides[0]->getCurve()->getEnd(0).x, from, 1e-9);
        EXPECT_NEAR(sides[1]->getCurve()->getEnd(0).x, to, 1e-9);
    };
    change([&] {
        table->addUserParam(FURNITURE_THICKNESS, 2.5);
        const VarSketch* outline = drawBoard(5);
        sides[0] = outline->getCurveElem(3);
        sides[1] = outline->getCurveElem(1);
    });
    label(refTo(sides[0]), refTo(sides[1]), {1, 0, 0}, {0, 0, 1}, FURNITURE_THICKNESS);
    ASSERT_EQ(set(FURNITURE_THICKNESS, 4), Err_Success);
    // The right side is the one that stays by its plane, so the left side absorbs the difference:
    // 2.75 - 4 = -1.25. With a Width of 1 for the board it moves to 1.75, although another board
    // has been drawn in between.
    expectSides(-1.25, 2.75);
    change([&] { drawBoard(10); });
    ASSERT_EQ(set(FURNITURE_THICKNESS, 1), Err_Success);
    expectSides(1.75, 2.75);

    // This plane lies at x = 3, exactly where the right one is, but it is the one that Width
    // moves. The right side of the board keeps 0.25 to it: 5 - 0.25 = 4.75, and the left side is 1
    // before that.
    const RefPlane* driven = nullptr;
    change([&] { driven = addPlane(0, 3); });
    label(refTo(left), refTo(driven), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    ASSERT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    expectSides(3.75, 4.75);
}

// Each block follows the one before it in x, and the one after it in y. There, the last one follows the board.
TEST_F(DrivenDimensionsTest, BlocksCanLeadEachOtherInDifferentDirections) {
    VarSketch* outlines[3] = {};
    ASSERT_EQ(
        change([&] {
            // The blocks are 1 by 1 and touch at their corners: block 0 starts at (3, 4), block 1
            // at (4, 3) and block 2 at (5, 2). The lock in each sketch keeps the block 1 deep when
            // its lower side is moved.
            for (const int i : {0, 1, 2}) {
                const XYZ low(3 + i, 4 - i, 0), high = low + XYZ(1, 1, 0);
                outlines[i] = addSketch(addSketchPlane(floor), {low, {high.x, low.y, 0}, high, {low.x, high.y, 0}});
                ExtrusionElem::create(&doc, outlines[i], 0, 1);
                addDimension(outlines[i]->getCurveElem(0), outlines[i]->getCurveElem(2), {0, 1, 0}, outlines[i], true);
            }
            // Both dimensions lock a distance of 0. In x the sketch of the second block holds the
            // link, in y that of the first. The sketches thus depend on each other in both
            // directions, and no single order of whole sketches would do.
            for (const int i : {0, 1}) {
                VarSketch *first = outlines[i], *second = outlines[i + 1];
                addDimension(first->getCurveElem(1), second->getCurveElem(3), {1, 0, 0}, second, true);
                addDimension(second->getCurveElem(2), first->getCurveElem(0), {0, 1, 0}, first, true);
            }
            addDimension(sketch->getCurveElem(2), outlines[2]->getCurveElem(0), {0, 1, 0}, outlines[2], true);
        }),
        Err_Success);
    // In y the chain runs from the board through blocks 2, 1 and 0. At a depth of 4 their lower
    // sides lie at 4, 5 and 6, and at 3 they lie at 3, 4 and 5. The second value checks that they
    // also move back.
    for (const double depth : {4.0, 3.0}) {
        ASSERT_EQ(set(FURNITURE_THICKNESS, depth), Err_Success);
        for (const int i : {0, 1, 2})
            EXPECT_NEAR(outlines[i]->getCurveElem(0)->getCurve()->getEnd(0).y, depth + 2 - i, 1e-9) << i;
    }
}

// The line moved by the user counts as known, and the other side keeps its distance from it.
TEST_F(DrivenDimensionsTest, TheOppositeSideFollowsALineThatIsMoved) {
    // The lower side goes from 0 to -1 and the upper one from 2 to 1. The depth remains 2 and the
    // volume 6, because the label wasn't edited.
    EXPECT_EQ(change([&] { move(sketch->getCurveElem(0), {0, -1, 0}); }), Err_Success);
    EXPECT_NEAR(sketch->getCurveElem(0)->getCurve()->getEnd(0).y, -1, 1e-9);
    EXPECT_NEAR(sketch->getCurveElem(2)->getCurve()->getEnd(0).y, 1, 1e-9);
    EXPECT_NEAR(volumeOf(board), 6, 1e-9);
    EXPECT_TRUE(table->isDimSegDriven(depth->getId(), 0));
}

TEST_F(DrivenDimensionsTest, ALockContradictingTheLabelIsRefusedOrRemoved) {
    // Without agreement the whole change is refused and the lock is gone with it. With agreement
    // the change succeeds, but by dropping the lock, so the label can set the depth to 4
    // afterwards.
    EXPECT_NE(change([&] { contradict(); }), Err_Success);
    EXPECT_FALSE(depth->isSegLocked(evaluator, 0));
    EXPECT_EQ(change([&] { contradict(); }, true), Err_Success);
    EXPECT_EQ(set(FURNITURE_THICKNESS, 4), Err_Success);
    EXPECT_NEAR(volumeOf(board), 12, 1e-9);
}

// The user can't respond while a document is loading, so a warning is posted, and editing can continue.
TEST_F(DrivenDimensionsTest, AContradictionInALoadedDocumentIsAWarning) {
    {
        // The scope ends with this block, so the changes further down are made in a document that
        // is no longer loading.
        const ADocument::LoadingScope loading(&doc);
        EXPECT_EQ(change([&] { contradict(); }), Err_Success);
    }
    const ADocWarnings::List warnings = doc.getDocWarnings()->getWarnings();
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_EQ(warnings[0]->getWarningType(), PostedWarningType::BadFamilyConstraint);
    // The message is created from the stored warning, so the dimension and the way to resolve the
    // conflict must still be available after the change that caused it.
    const Owner<FailureMessage> message(warnings[0]->createBasicFailureMessage(&doc, false));
    ASSERT_TRUE(message);
    EXPECT_EQ(message->getRefsToShow(), kvo::Set<ElementId>{depth->getId()});
    ASSERT_EQ(message->getResolutions().size(), 1u);
    // Has the driven dimensions worked out again while the contradiction still exists. This must
    // succeed too, otherwise the next edit would be blocked.
    EXPECT_EQ(change([&] { table->markAtomTouched(AtomType::DrivenDimsRedo); }), Err_Success);
    // Carrying out the offered resolution removes the lock, and the warning disappears with its
    // cause. From then on the label alone decides the depth.
    EXPECT_EQ(change([&] { message->getResolutions()[0].resolution->execute(&doc); }), Err_Success);
    EXPECT_FALSE(depth->isSegLocked(evaluator, 0));
    EXPECT_TRUE(doc.getDocWarnings()->getWarnings().empty());
    EXPECT_EQ(set(FURNITURE_THICKNESS, 4), Err_Success);
    EXPECT_NEAR(volumeOf(board), 12, 1e-9);
}

// In this debug mode, the copies of a group reuse the result for the first one.
TEST_F(DrivenDimensionsTest, AllGroupsOfATypeFollowTheirLabels) {
    // Both settings have to give the same volumes. The last height set in a round is 1, which is
    // also the height of the leg drawn at the start of the next one.
    for (const bool propagates : {false, true}) {
        SCOPED_TRACE(propagates);
        const DebugModes::ScopedDebugMode propagating("FamDimConstrPropagateGroups", propagates);
        ElementId legId;
        ElementGroup* groups[2] = {};
        change([&] {
            legId = ExtrusionElem::create(
                        &doc, addSketch(addSketchPlane(floor), {{0, 5, 0}, {1, 5, 0}, {1, 6, 0}, {0, 6, 0}}), 0, 1)
                        ->getId();
        });
        // The leg was created in a change of its own, so its end faces can be looked up and
        // dimensioned here.
        change([&] {
            const auto* leg = doc.getElementAs<ExtrusionElem>(legId);
            LinearConstraint* height = LinearConstraint::create(
                &doc, {GeomRef(legId, leg->getEndFaceId(0)), GeomRef(legId, leg->getEndFaceId(1))}, {0, 0, 1},
                {0, 1, 0});
            height->setSegParamId(evaluator, 0, FURNITURE_HEIGHT);
            // The label belongs to the group together with the leg, so the placed copy brings a
            // label of its own.
            groups[0] = ElementGroup::create(&doc, {legId, height->getId()}, "Leg");
            groups[1] = groups[0]->place(Trf::translation(XYZ(5, 0, 0)));
        });
        ASSERT_TRUE(groups[1]);
        // The id is that of the leg in the first group. Its position among the members leads to
        // the matching leg in either group.
        const int index = groups[0]->getGroupHelper()->getMemberIndex(legId);
        for (const double value : {2.5, 1.0}) {
            EXPECT_EQ(set(FURNITURE_HEIGHT, value), Err_Success);
            // The leg covers an area of 1 by 1, so its volume is equal to its height.
            for (const ElementGroup* group : groups)
                EXPECT_NEAR(volumeOf(doc.getElement(group->getGroupHelper()->getMemberIdFromIndex(index))), value,
                            1e-9);
        }
    }
}

}  // namespace
