/*
 * Tests openings by the volume they leave in one wall. The wall is 20 long, 0.5 thick and 10 high,
 * so it starts at 100, and each outline of 3 by 7 takes 10.5 from it. Openings are made from a
 * sketch, from two points or from void extrusions, and are then moved, deleted, undone or copied.
 * The volume is read after change() has returned, when the wall has been regenerated.
 */
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/Opening.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "Wallix/WallOpening.h"
#include "World.h"

struct OpeningTest : World {
    Level* floor = nullptr;
    VWall* wall = nullptr;
    OpeningTest() {
        change([&] {
            floor = addLevel(0);
            auto* type = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior));
            wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {20, 0, 0}), type->getId(), floor->getId(), 10);
        });
    }
    // A rectangle in the plane y = 0, 3 wide and 7 high, standing on z = 0. Curve 1 is its right
    // edge; moving that by 1 makes the cut 4 * 7 * 0.5 = 14.
    VarSketch* outline(double from) {
        return addSketch(addSketchPlane(addPlane(1, 0)),
                         {{from, 0, 0}, {from + 3, 0, 0}, {from + 3, 0, 7}, {from, 0, 7}});
    }
    int numSteps() const {
        int count = 0;
        for (GeomStepListIter it(wall->getGeomSteps()); !it.isDone(); it.increment())
            ++count;
        return count;
    }
};

TEST_F(OpeningTest, OpeningCutsItsHostUntilDeleted) {
    const int stepsBefore = numSteps();
    Opening* opening = nullptr;
    change([&] { opening = Opening::create(&doc, wall->getId(), outline(2)); });
    ASSERT_TRUE(opening);
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
    change([&] { move(opening->getSketch()->getCurveElem(1), {1, 0, 0}); });
    EXPECT_NEAR(volumeOf(wall), 86, 1e-9);
    // Deleting the sketch takes the opening with it, and the wall must also lose the step that cut
    // it.
    change([&] { doc.deleteElementAndChildren(opening->getSketchId()); });
    EXPECT_NEAR(volumeOf(wall), 100, 1e-9);
    EXPECT_EQ(numSteps(), stepsBefore);
    doc.getTransactions().undo();
    EXPECT_NEAR(volumeOf(wall), 86, 1e-9);
}

// An opening drawn on the wall follows it. One drawn on a plane stays there, and a warning says so.
TEST_F(OpeningTest, OpeningDrawnOnAWallFollowsIt) {
    Opening* own = nullptr;
    change([&] {
        own = createWallOpening(wall, {2, 1, 1}, {5, 1, 8});
        // Both points have the same x, so the opening would have no width along the wall and none
        // is made.
        EXPECT_FALSE(createWallOpening(wall, {2, 1, 1}, {2, 5, 8}));
    });
    ASSERT_TRUE(own);
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
    const auto start = [&] { return own->getSketch()->getCurveElem(0)->getCurve()->getEnd(0); };
    const XYZ before = start();
    for (const XYZ& way : {XYZ(30, 0, 0), XYZ(0, 4, 0)}) {
        const XYZ last = start();
        ASSERT_EQ(change([&] { move(wall, way); }), Err_Success);
        EXPECT_NEAR(vecDist(start(), last + way), 0, 1e-9) << way.x;
        EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
    }
    doc.getTransactions().undo();
    doc.getTransactions().undo();
    EXPECT_NEAR(vecDist(start(), before), 0, 1e-9);
    for (const ShownFailure& shown : doc.getFailures()->getShown())
        ADD_FAILURE() << shown.text;

    change([&] { Opening::create(&doc, wall->getId(), outline(10)); });
    EXPECT_NEAR(volumeOf(wall), 79, 1e-9);
    // The wall now runs from x = 30 to 50. The opening on the plane stays at 10 to 13 and misses
    // it, while the wall's own opening still takes its 10.5.
    change([&] { move(wall, {30, 0, 0}); });
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_EQ(doc.getFailures()->getShown()[0].id, CutFailures::InstanceNotCuttingAnything);
}

TEST_F(OpeningTest, OpeningLargerThanItsHostCutsNothing) {
    EXPECT_EQ(change([&] {
                  // The outline covers the whole face of the wall. Cutting would leave nothing, so
                  // the wall stays whole and a warning is shown, yet the change succeeds.
                  Opening::create(
                      &doc, wall->getId(),
                      addSketch(addSketchPlane(addPlane(1, 0)), {{-1, 0, -1}, {21, 0, -1}, {21, 0, 11}, {-1, 0, 11}}));
              }),
              Err_Success);
    EXPECT_NEAR(volumeOf(wall), 100, 1e-9);
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_EQ(doc.getFailures()->getShown()[0].id, CutFailures::InstanceNotCuttingAnything);
}

TEST_F(OpeningTest, VoidsCutTheHostOfTheirOpening) {
    ExtrusionElem* hole = nullptr;
    ComplexOpening* opening = nullptr;
    change([&] {
        hole = ExtrusionElem::create(&doc, outline(2), -1, 1, true);
        opening = ComplexOpening::create(&doc, wall->getId(), hole->getId());
        ASSERT_TRUE(opening);
        EXPECT_EQ(opening->addVoid(hole->getId()), Err_InvalidInput);  // it already cuts the host
        EXPECT_EQ(opening->addVoid(ExtrusionElem::create(&doc, outline(10), -1, 1, true)->getId()), Err_Success);
    });
    EXPECT_NEAR(volumeOf(wall), 79, 1e-9);
    change([&] { doc.deleteElementAndChildren(hole->getId()); });
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
    EXPECT_EQ(opening->getVoids().size(), 1u);
    // The map holds the void's id as its value. With the last void gone the wall is whole again.
    change([&] { doc.deleteElementAndChildren(opening->getVoids().begin()->second); });
    EXPECT_NEAR(volumeOf(wall), 100, 1e-9);
}

TEST_F(OpeningTest, CopiedOpeningsAndWallsKeepTheirCuts) {
    Opening* drawn = nullptr;
    ComplexOpening* carved = nullptr;
    change([&] {
        drawn = Opening::create(&doc, wall->getId(), outline(2));
        const auto* hole = ExtrusionElem::create(&doc, outline(10), -1, 1, true);
        carved = ComplexOpening::create(&doc, wall->getId(), hole->getId());
    });
    kvo::Map<ElementId, ElementId> copies;
    const auto copy = [&](const Arr<ElementId>& ids) {
        copies.clear();
        change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, ids, &copies), Err_Success); });
    };
    copy({drawn->getId(), carved->getId()});
    EXPECT_NEAR(volumeOf(wall), 79, 1e-9) << "they cut the same";
    // The copies lie exactly on their originals and remove nothing more until they are moved. Side
    // by side, four cuts of 10.5 leave 100 - 42 = 58. For the complex opening it is the void that
    // has to move.
    change([&] {
        move(doc.getElement(copies[drawn->getId()]), {3, 0, 0});
        move(doc.getElement(doc.getElementAs<ComplexOpening>(copies[carved->getId()])->getVoids().begin()->second),
             {3, 0, 0});
    });
    EXPECT_NEAR(volumeOf(wall), 58, 1e-9);

    copy({wall->getId()});
    // The copied wall has four cuts of its own, and copying must not change the cuts of the
    // original.
    EXPECT_NEAR(volumeOf(doc.getElement(copies[wall->getId()])), 58, 1e-9);
    EXPECT_NEAR(volumeOf(wall), 58, 1e-9);
}
