/*
 * Checks how dimensions hold, measure and follow the elements they refer to. The tests draw inside
 * change(), edit in a further change and read the outcome once that has returned, because lines
 * and measured values settle when the change ends. In the outlines, getCurveElem(i) is the line
 * that starts at corner i, so 1 is the right side at x = 3 and 3 is the left side at x = 0. A
 * final true in addDimension() locks the value.
 */
#include "Kernova/Datums/PointElement.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "World.h"

#include <cmath>

TEST_F(World, LaterConflictingLockYieldsAndCanBeUnlocked) {
    LinearConstraint *first = nullptr, *second = nullptr;
    VarSketch* sketch = nullptr;
    change([&] {
        sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        first = addDimension(sketch->getCurveElem(3), sketch->getCurveElem(1), {1, 0, 0}, sketch, true);
        second = addDimension(sketch->getCurveElem(3), sketch->getCurveElem(1), {1, 0, 0}, sketch, true);
    });  // a redundant one does no harm
    // The loop runs on the original and on the reopened document, so which of the two locks came
    // later must survive saving. Elements are looked up by id, as the pointers from the drawing
    // belong to the first document only.
    const Owner<ADocument> opened = reopen();
    for (ADocument* document : {&doc, opened.get()}) {
        auto* later = document->getElementAs<Dimension>(second->getId());
        // Asks for 4 between two lines that the first dimension locks at 3, so both locks can't be
        // kept.
        const auto contradict = [&] {
            later->setSegValue(evaluator, 0, 4);
            later->setSegLockedValue(evaluator, 0, 4);
        };
        EXPECT_NE(changeIn(document, contradict), Err_Success);  // an unresolved error rolls the change back
        EXPECT_EQ(later->getSegLockedValue(evaluator, 0), 3);
        // With true the error is resolved instead: the later lock is given up, the first one
        // stays, and the distance is still 3.
        EXPECT_EQ(changeIn(document, contradict, true), Err_Success);
        EXPECT_TRUE(document->getElementAs<Dimension>(first->getId())->isSegLocked(evaluator, 0));
        EXPECT_FALSE(later->isSegLocked(evaluator, 0));
        EXPECT_NEAR(valueOf(later), 3, 1e-9);
        ASSERT_TRUE(document->getTransactions().undo());
        EXPECT_TRUE(later->isSegLocked(evaluator, 0));
    }
}

TEST_F(World, DimensionKeepsLinesApartUnlessItOnlyMeasures) {
    VarSketch* sketch = nullptr;
    LinearConstraint* width = nullptr;
    change([&] {
        sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        width = addDimension(sketch->getCurveElem(3), sketch->getCurveElem(1), {1, 0, 0}, sketch, false);
    });
    // The dimension isn't locked, yet it keeps its 3: the right line goes from 3 to 4 and takes
    // the left one from 0 to 1.
    change([&] { move(sketch->getCurveElem(1), {1, 0, 0}); });
    EXPECT_NEAR(sketch->getCurveElem(3)->getCurve()->getEnd(0).x, 1, 1e-9);
    EXPECT_NEAR(valueOf(width), 3, 1e-9);
    change([&] { width->setRefDim(true); });
    // Now that it only measures, the right line goes on to 5 alone. The left one stays at 1, and
    // the value becomes 4.
    change([&] { move(sketch->getCurveElem(1), {1, 0, 0}); });
    EXPECT_NEAR(sketch->getCurveElem(3)->getCurve()->getEnd(0).x, 1, 1e-9);
    EXPECT_NEAR(valueOf(width), 4, 1e-9);
}

TEST_F(World, DimensionDropsSegmentsOfDeletedReferences) {
    struct Case {
        std::vector<int> deleted;
        double lengths[2];  // 0: no such segment; both are 0 if the dimension is deleted, too
    };
    // The planes stand at 0, 2, 4 and 6. Without the one at 2, the segments are 0 to 4 and 4 to 6.
    // Without the first two, only 4 to 6 is left. With a single plane left there is nothing to
    // measure, and the dimension goes as well.
    for (const Case& c : {Case{{1}, {4, 2}}, Case{{0, 1}, {2, 0}}, Case{{0, 2, 3}, {0, 0}}}) {
        LinearConstraint* dimension = nullptr;
        RefPlane* planes[4] = {};
        change([&] {
            for (int i = 0; i < 4; ++i)
                planes[i] = addPlane(0, 2 * i);
            dimension = LinearConstraint::create(
                &doc, {refTo(planes[2]), refTo(planes[0]), refTo(planes[3]), refTo(planes[1])}, {1, 0, 0}, {0, 0, 1});
        });
        const ElementId id = dimension->getId();
        // The references are passed as 4, 0, 6, 2, so in that order the first segment would
        // measure 4.
        EXPECT_DOUBLE_EQ(valueOf(dimension), 2);  // references are sorted by position
        change([&] {
            Arr<ElementId> ids;
            for (int i : c.deleted)
                ids.push_back(planes[i]->getId());
            doc.deleteElementsAndChildren(ids);
        });
        // Looked up again by id, because the deletion may have taken the dimension with it; the
        // result is then null.
        dimension = doc.getElementAs<LinearConstraint>(id);
        for (int seg = 0; seg < 2; ++seg) {
            const bool isThere = dimension && seg < dimension->getNumSegs(evaluator);
            EXPECT_DOUBLE_EQ(isThere ? dimension->getSegValue(evaluator, seg) : 0, c.lengths[seg]);
        }
        // Brings back what this case deleted; the next case draws planes of its own.
        EXPECT_TRUE(doc.getTransactions().undo());
    }
}

TEST_F(World, SketchDimensionsRotateWithTheirForm) {
    LinearConstraint* width = nullptr;
    ExtrusionElem* board = nullptr;
    change([&] {
        VarSketch* sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        width = addDimension(sketch->getCurveElem(3), sketch->getCurveElem(1), {1, 0, 0}, sketch, true);
        board = ExtrusionElem::create(&doc, sketch, 0, 1);
    });
    const GLine axis({0, 0, 0}, {0, 0, 1});
    EXPECT_EQ(change([&] { EXPECT_EQ(rotateElements(&doc, {board->getId()}, axis, std::acos(0.0)), Err_Success); }),
              Err_Success);
    // A quarter turn takes the direction (1, 0, 0) to (0, 1, 0). Without this the dimension would
    // measure across the turned lines' distance and find none.
    EXPECT_NEAR(vecDot(width->getDimDir(), {0, 1, 0}), 1, 1e-9);
    change([&] {
        width->setSegValue(evaluator, 0, 5);
        width->setSegLockedValue(evaluator, 0, 5);
    });
    // The new width of 5 must act along the turned direction: 5 x 2 x 1 = 10.
    EXPECT_NEAR(volumeOf(board), 10, 1e-9);
}

TEST_F(World, SketchPointsFollowTheirDimensions) {
    ReferencePoint* point = nullptr;
    VarSketch* sketch = nullptr;
    RefPlane* wall = nullptr;
    LinearConstraint* distance = nullptr;
    change([&] {
        wall = addPlane(0, 0);
        sketch = addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        point = ReferencePoint::create(&doc, Trf::translation({1, 1, 0}), 0, nullptr, nullptr, ElementId());
        // The point has to belong to the sketch, since it is the sketch that moves it when the
        // dimension asks for it.
        EXPECT_EQ(sketch->absorbPointElem(point), Err_Success);
        distance = addDimension(wall, point, {1, 0, 0}, sketch, true);
    });
    EXPECT_DOUBLE_EQ(valueOf(distance), 1);
    change([&] { move(wall, {5, 0, 0}); });
    // The locked distance of 1 puts the point at 5 + 1 = 6, and its y is left alone.
    EXPECT_TRUE(vecAlmostEqual(point->getPosition(), {6, 1, 0}));
    EXPECT_DOUBLE_EQ(sketch->getCurveElem(1)->getCurve()->getEnd(0).x, 3) << "nothing holds the lines";
    // Without the point only the wall is left to refer to, so the dimension is deleted too, and
    // the sketch must not keep an entry for the point.
    change([&] { doc.deleteElementAndChildren(point->getId()); });
    EXPECT_TRUE(sketch->getPointMap().empty());
    EXPECT_FALSE(doc.getElement(distance->getId()));
}
