// When a side of a component is dragged, its own width changes and the opposite side stays in place.
#include "Instances/FamilyInstance.h"
#include "Pictal/Pick.h"
#include "tests/Regeneration/LoadedBoard.h"

namespace {

// The shelf is centred on its origin, and its width is an instance parameter.
struct ShelfTest : ProjectWithFamily {
    FamilySymbol* type = nullptr;

    // The family is built in one change, then loaded in a second one, where the type that the
    // tests place is created.
    ShelfTest() {
        change([&] {
            table->addUserParam(FURNITURE_WIDTH, 2.0);
            // As an instance parameter, the width can differ between shelves of the same type, so
            // a drag must not resize a neighbour.
            table->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_WIDTH, true);
            RefPlane *left = addPlane(0, -1), *middle = addPlane(0, 0), *right = addPlane(0, 1);
            middle->setDefinesOrigin(true);
            VarSketch* outline = addSketch(addSketchPlane(addLevel(0)), {{-1, 0, 0}, {1, 0, 0}, {1, 1, 0}, {-1, 1, 0}});
            // The outline's curves follow its points in order, so curve 3 is the side at x = -1
            // and curve 1 the side at x = 1.
            addDimension(left, outline->getCurveElem(3), {1, 0, 0}, outline, true);
            addDimension(right, outline->getCurveElem(1), {1, 0, 0}, outline, true);
            label(left, right, FURNITURE_WIDTH);
            // Equal segments keep the origin plane halfway between the sides. A drag of one side
            // therefore has to shift the origin too, or the opposite side would move.
            LinearConstraint::create(&doc, {refTo(left), refTo(middle), refTo(right)}, {1, 0, 0}, {0, 0, 1},
                                     ElementId())
                ->setSegsEqual(true);
            ExtrusionElem::create(&doc, outline, 0, 0.1);
        });
        change([&] {
            load("Shelf");
            type = draw(table->createSymbol());
            type->setName("Shelf");
        });
    }
    FamilyInstance* place(XYZ at) {
        FamilyInstance* shelf = nullptr;
        change([&] { shelf = draw(FamilyInstance::create(&doc, at.data(), type->getId())); });
        return shelf;
    }
    // Looks for the handle whose plane passes through (x, 0, 0) in the project. Without a match it
    // records a failure and returns a pick of the whole shelf.
    static Pick pickSide(const FamilyInstance* shelf, double x) {
        const FamilySymbol* shown = shelf->getComputedSymbol();
        for (int i = 0; i < shown->getNumHandles(); ++i) {
            GeomRef ref;
            Plane plane;
            if (shelf->getHandle(i, &ref, &plane, nullptr, nullptr) == Err_Success &&
                std::abs(plane.signedDistance({x, 0, 0})) < 1e-9) {
                Pick side(shelf->getId());
                side.pushTag(ref.getGeomTag());
                side.setInstance();
                side.setSurface();
                return side;
            }
        }
        ADD_FAILURE() << "no side at " << x;
        return Pick(shelf->getId());
    }
    // The box and origin are in the symbol's coordinates, so they go through the shelf's transform
    // before they are compared. From 4 to 6.5 the origin must be at 5.25 and the width 2.5.
    static void expectShelf(const FamilyInstance* shelf, double from, double to) {
        XYZ low, high, origin;
        ASSERT_TRUE(shelf->getComputedSymbol()->getBBox(&low, &high));
        shelf->getComputedSymbol()->getOrigin(&origin);
        EXPECT_NEAR(shelf->getTrf().mapPoint(low).x, from, 1e-9);
        EXPECT_NEAR(shelf->getTrf().mapPoint(high).x, to, 1e-9);
        EXPECT_NEAR(shelf->getTrf().mapPoint(origin).x, (from + to) / 2, 1e-9);
        EXPECT_NEAR(shelf->getParameterValue(FURNITURE_WIDTH)->asDouble(), to - from, 1e-9);
    }
};

TEST_F(ShelfTest, DraggingOneSideKeepsTheOtherInPlace) {
    FamilyInstance *shelf = place({5, 0, 0}), *other = place({5, 4, 0});
    expectShelf(shelf, 4, 6);
    // The pick is looked up again for each drag, by the place where the side is now.
    const auto drag = [&](double side, const XYZ& step) {
        const Pick pick = pickSide(shelf, side);
        EXPECT_EQ(change([&] { EXPECT_EQ(shelf->movePick(step.data(), pick, nullptr), Err_Success); }), Err_Success);
    };
    drag(6, {0.5, 0.3, 0});
    expectShelf(shelf, 4, 6.5);
    expectShelf(other, 4, 6);
    const Owner<ADocument> opened = reopen();
    expectShelf(opened->getElementAs<FamilyInstance>(shelf->getId()), 4, 6.5);
    drag(4, {-1, 0, 0});
    expectShelf(shelf, 3, 6.5);
    // Each drag was its own change, so two undos lead from 3 to 6.5 back to 4 to 6.
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    expectShelf(shelf, 4, 6);
}

TEST_F(ShelfTest, ADragIsNotAffectedByAnotherChangeThatIsRolledBack) {
    FamilyInstance* shelf = place({5, 0, 0});
    const Pick side = pickSide(shelf, 6);
    const auto drag = [&](const XYZ& step) { EXPECT_EQ(shelf->movePick(step.data(), side, nullptr), Err_Success); };
    doc.getTransactions().begin("Refused");
    // This would put the side at 9. If anything of it outlived the rollback, the next drag of 0.5
    // would not end at 6.5.
    drag({3, 0, 0});
    doc.getTransactions().rollBack(0, nullptr);
    change([&] { drag({0.5, 0, 0}); });
    expectShelf(shelf, 4, 6.5);
    ASSERT_TRUE(doc.getTransactions().undo());
    // Here the rollback happens inside the change that holds the drag. Only the inner move by 1
    // may be lost, while the drag by 2 still takes the side from 6 to 8.
    change([&] {
        drag({2, 0, 0});
        const int depth = doc.getTransactions().begin("Refused");
        move(shelf, {1, 0, 0});
        doc.getTransactions().rollBack(depth, nullptr);
    });
    expectShelf(shelf, 4, 8);
}

}  // namespace
