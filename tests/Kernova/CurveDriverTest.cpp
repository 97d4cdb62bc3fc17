#include "Kernova/CurveDriver.h"
#include "World.h"

// Whoever joins, offsets or trims by a curve counts on these directions.
TEST_F(World, TangentsFollowTheCurveOrLeadIntoTheMember) {
    CurveElem* member = nullptr;
    change([&] {
        member = CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 5, 0}, {0, 0, 0})), addSketchPlane(addLevel(0))->getId(),
                                   CurveElem::Type::Model);
    });
    XYZ along, into;
    ASSERT_EQ(member->getCurveDriver()->getTangAtControl(1, &along, true, true), Err_Success);
    ASSERT_EQ(member->getCurveDriver()->getTangAtControl(1, &into, true, false), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(along, {0, -1, 0}));
    EXPECT_TRUE(vecAlmostEqual(into, {0, 1, 0}));
    ASSERT_EQ(member->getCurveDriver()->getTangAtControl(0, &into, true, false), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(into, {0, -1, 0}));
    EXPECT_TRUE(vecAlmostEqual(GLine({0, 0, 0}, {9, 0, 0}).offset(1, {0, 0, 1})->getEnd(0), {0, -1, 0}));
}
