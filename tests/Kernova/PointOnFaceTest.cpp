/*
 * Tests that a point set on the sloping top of a form takes its frame from the face, moves with it
 * when the driver regenerates, and keeps its last place once the face is gone.
 */
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Pictal/Pick.h"
#include "World.h"

TEST_F(World, PointFollowsItsFaceUntilTheFaceIsDeleted) {
    Level* level = nullptr;
    ExtrusionElem* ramp = nullptr;
    VarSketch* sketch = nullptr;
    change([&] {
        level = addLevel(0);
        // The top has a slope of 1 in 10.
        sketch = addSketch(addSketchPlane(addPlane(1, 0)), {{0, 0, 0}, {20, 0, 0}, {20, 0, 5}, {0, 0, 3}});
        ramp = ExtrusionElem::create(&doc, sketch, -5, 5);
    });
    PointOnFaceDriver driver(0, ramp->getId(), false, true);
    // Curve 2 is the edge from (20, 0, 5) to (0, 0, 3), so its side face is the slope, at height 4
    // where x = 10.
    const int top = ramp->getSideFaceId(sketch->getTagOfCurveElement(sketch->getCurveElemId(2)));
    Pick pick;
    ASSERT_TRUE(ramp->convertGeomRefToPick(GeomRef(ramp->getId(), top), &pick));
    const XYZ dir(1, 0, 0);
    EXPECT_NE(driver.setData(&doc, pick, {90, 0, 4}, &dir, false, nullptr), Err_Success);  // misses
    ASSERT_EQ(driver.setData(&doc, pick, {10, 0, 4}, &dir, false, nullptr), Err_Success);
    const auto frame = [&] {
        Trf trf;
        driver.getData(&doc, nullptr, nullptr, &trf);
        return trf;
    };
    EXPECT_TRUE(vecAlmostEqual(frame().getOrigin(), {10, 0, 4}));
    // A rise of 1 in 10 gives the normal (-1, 0, 10) / sqrt(101), about (-0.0995, 0, 0.9950).
    EXPECT_NEAR(frame().getZ().x, -0.0995, 1e-4);
    EXPECT_NEAR(frame().getZ().z, 0.9950, 1e-4);
    EXPECT_GT(frame().getX().x, 0.99);

    change([&] { move(ramp, {0, 0, 2}); });
    EXPECT_EQ(driver.regen(&doc, false), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(frame().getOrigin(), {10, 0, 6}));
    change([&] { doc.deleteElementAndChildren(ramp->getId()); });
    EXPECT_NE(driver.regen(&doc, false), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(frame().getOrigin(), {10, 0, 6}));
}
