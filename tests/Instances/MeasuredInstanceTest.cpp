// Dimensions to the sides of a component.
#include "Instances/FamilyInstance.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/Regeneration/LoadedBoard.h"

namespace {

// A cupboard 1 wide, centred on its origin, at x = 4.
struct MeasuredInstanceTest : ProjectWithFamily {
    FamilySymbol* type = nullptr;
    RefPlane* wall = nullptr;
    FamilyInstance* cupboard = nullptr;
    LinearConstraint* dimension = nullptr;

    // Works in steps that build on each other: the family is drawn, loaded with a type of width 1,
    // placed once, and then dimensioned. The dimension comes last because it refers to a face of
    // the placed cupboard.
    MeasuredInstanceTest() {
        change([&] {
            table->addUserParam(FURNITURE_WIDTH, 1.0);
            RefPlane* middle = addPlane(0, 0, "Middle");
            RefPlane* sides[] = {addPlane(0, -0.5, "Left"), addPlane(0, 0.5, "Right")};
            sides[0]->setReferenceName(FamilyPredefRef::Left);
            sides[1]->setReferenceName(FamilyPredefRef::Right);
            // Ties the distance between the two sides to the width parameter, so that a type can
            // set it.
            label(sides[0], sides[1], FURNITURE_WIDTH);
            // Equal segments keep the middle plane halfway between the sides. A width of 1 puts
            // them at -0.5 and 0.5, a width of 2 at -1 and 1.
            LinearConstraint::create(&doc, {refTo(sides[0]), refTo(middle), refTo(sides[1])}, {1, 0, 0}, {0, 0, 1})
                ->setSegsEqual(true);
        });
        change([&] {
            load("Cupboard");
            type = addType("One", 1.0);
        });
        change([&] {
            wall = addPlane(0, 0);
            XYZ at(4, 0, 0);
            cupboard = draw(
                FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, ElementId(), addLevel(0)->getId()));
        });
        change([&] {
            // The face id comes from the type and the element id from the instance; together they
            // mean this cupboard's left side, at 4 - 0.5 = 3.5.
            const GeomRef left(cupboard->getId(), type->getRefFaceId(0), true);
            dimension = LinearConstraint::create(&doc, {refTo(wall), left}, {1, 0, 0}, {0, 0, 1});
        });
    }
};

TEST_F(MeasuredInstanceTest, ADimensionFollowsTheSideOfACupboard) {
    ASSERT_NE(type->getRefFaceId(0), -1);
    ASSERT_TRUE(dimension);
    EXPECT_NEAR(valueOf(dimension), 3.5, 1e-9);
    // The centre stays at x = 4 and the side moves out to 4 - 1 = 3. The reference has to find the
    // same side on the changed shape.
    change([&] { setWidth(type, 2.0); });
    EXPECT_NEAR(valueOf(dimension), 3, 1e-9);
    const XYZ step(1, 0, 0);
    change([&] { cupboard->move(step.data(), nullptr); });
    EXPECT_NEAR(valueOf(dimension), 4, 1e-9);

    const Owner<ADocument> again = reopen();
    // Moves the cupboard in the reopened document only. The dimension there goes from 4 to 5,
    // which shows that it still follows and doesn't merely show a saved number.
    changeIn(again.get(), [&] { again->getElementAs<FamilyInstance>(cupboard->getId())->move(step.data(), nullptr); });
    EXPECT_NEAR(valueOf(again->getElementAs<LinearConstraint>(dimension->getId())), 5, 1e-9);
    // Takes back the move and the width; the edit in the reopened document isn't a step of this
    // one.
    ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
    EXPECT_NEAR(valueOf(dimension), 3.5, 1e-9);
}

// Three cupboards at intervals of 2. The one that is moved stays there, and the others follow.
struct HeldCupboards : MeasuredInstanceTest {
    // The base constructor has already placed the cupboard, so it can be the first of the row. The
    // other two are null until the constructor below draws them.
    FamilyInstance* row[3] = {cupboard};
    LinearConstraint* distances[2] = {};

    HeldCupboards() {
        change([&] {
            for (int i : {1, 2}) {
                // Gives x = 7 and x = 10. With a width of 1, the gap between neighbours is 3 - 0.5
                // - 0.5 = 2.
                XYZ at(4 + 3 * i, 0, 0);
                row[i] = draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, ElementId(),
                                                     cupboard->getAssocLevelId()));
            }
        });
        change([&] {
            for (int i : {0, 1})
                distances[i] =
                    LinearConstraint::create(&doc, {sideOf(row[i], 2), sideOf(row[i + 1], 0)}, {1, 0, 0}, {0, 0, 1});
        });
    }
    // Side 0 is the left face and side 2 the right one. The cupboards share one type, so the same
    // face ids serve for each of them.
    GeomRef sideOf(const FamilyInstance* instance, int side) const {
        return GeomRef(instance->getId(), type->getRefFaceId(side), true);
    }
    // Holds both distances at their present value. Tests that leave it out have dimensions that
    // only measure.
    void lock() {
        change([&] {
            for (LinearConstraint* distance : distances)
                distance->setSegLocked(evaluator, 0, true);
        });
    }
    // The three numbers in places are the x of the three cupboards, not a point. Each distance is
    // also measured anew and compared with its stored value, so a stale dimension fails even if
    // the cupboards stand right.
    void expectAt(const XYZ& places) {
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(row[i]->getTrf().getOrigin().x, places.data()[i], 1e-9) << i;
        for (LinearConstraint* distance : distances) {
            double measured = 0;
            EXPECT_EQ(distance->measureSeg(0, &measured), Err_Success);
            EXPECT_NEAR(valueOf(distance), measured, 1e-9);
        }
    }
    // Checks the move itself and returns the result of the whole change, as a move can be accepted
    // while the regeneration after it fails.
    Err moveOne(int i) {
        return change([&] {
            EXPECT_EQ(transformElements(&doc, {row[i]->getId()}, Trf::translation({1, 0, 0})), Err_Success);
        });
    }
};

TEST_F(HeldCupboards, CupboardsWithLockedDistancesMoveTogether) {
    lock();
    // Each cupboard is the moved one once, so the locks must work from either end and from the
    // middle. Every round shifts the row by 1, ending at 7, 10 and 13.
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(moveOne(i), Err_Success);
        expectAt({5.0 + i, 8.0 + i, 11.0 + i});
    }
    // A locked distance can still be edited. The first cupboard stays at 7, the second goes to 7 +
    // 0.5 + 3 + 0.5 = 11, and the lock of 2 takes the third to 14.
    EXPECT_EQ(change([&] { EXPECT_EQ(distances[0]->editSegValue(0, 3), Err_Success); }), Err_Success);
    expectAt({7, 11, 14});
    // The gaps of 3 and 2 hold while the half widths grow to 1: 7 + 1 + 3 + 1 = 12 and 12 + 1 + 2
    // + 1 = 16.
    EXPECT_EQ(change([&] { setWidth(type, 2); }), Err_Success);
    expectAt({7, 12, 16});
}

TEST_F(HeldCupboards, EditingADimensionMovesItsCupboard) {
    // Without locks only the second cupboard moves, from 7 to 8; the third stays at 10 and its
    // distance shrinks to 1.
    EXPECT_EQ(change([&] { EXPECT_EQ(distances[0]->editSegValue(0, 3), Err_Success); }), Err_Success);
    expectAt({4, 8, 10});
    // The edited value isn't held either: the first cupboard moves alone and the distance goes
    // from 3 back to 2.
    EXPECT_EQ(moveOne(0), Err_Success);
    expectAt({5, 8, 10});
}

TEST_F(HeldCupboards, ADimensionBetweenPinnedCupboardsCannotBeEdited) {
    lock();
    change([&] {
        for (int i : {1, 2})
            row[i]->setLocked_(true);
    });
    // The edit is refused because both cupboards at its ends are pinned, yet the change around it
    // succeeds with nothing moved.
    EXPECT_EQ(change([&] { EXPECT_EQ(distances[1]->editSegValue(0, 3), Err_NotApplicable); }), Err_Success);
    expectAt({4, 7, 10});
}

}  // namespace
