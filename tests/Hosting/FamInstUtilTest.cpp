// Helper functions for whole instances.
#include "Hosting/FamInstUtil.h"

#include <gtest/gtest.h>

// Checks projection of a point along z onto a plane, or along the normal if the plane is vertical,
// together with the distance moved. With normal (0, -0.6, 0.8) the plane is z = 0.75y, so (1, 4,
// 0) rises by 3.
TEST(FamInstUtilTest, PointsAreProjectedVerticallyExceptOntoVerticalPlanes) {
    const struct {
        XYZ origin, normal, point, expected;
        double distance;
    } rows[] = {
        {{0, 0, 0}, {0, 0, 1}, {1, 2, 5}, {1, 2, 0}, -5},
        {{0, 0, 0}, {0, -0.6, 0.8}, {1, 4, 0}, {1, 4, 3}, 3},  // rises with y
        {{3, 0, 0}, {1, 0, 0}, {1, 2, 5}, {3, 2, 5}, 2},
        {{0, 0, 5}, {0, 0, 2}, {1, 2, 5}, {1, 2, 5}, 0},
    };
    for (const auto& row : rows) {
        XYZ result;
        double distance = 0;
        EXPECT_EQ(FamInstUtil::projectVerticalyOntoPlane(row.origin, row.normal, row.point, &result, &distance),
                  Err_Success);
        EXPECT_TRUE(vecAlmostEqual(result, row.expected)) << &row - rows;
        EXPECT_NEAR(distance, row.distance, 1e-9) << &row - rows;
    }
}
