/*
 * Checks vectors, transforms, boxes and small matrix routines against results that can be worked
 * out by hand. Most functions return an error code, with 0 for success, and deliver their result
 * through a pointer. Comparisons allow for rounding, except where an exact value such as 0 is
 * itself the rule.
 */
#include "Ostrel/Matrix.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Ostrel/Validation.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {
constexpr double pi = std::numbers::pi;
void expectSame(const XYZ& a, const XYZ& b) { EXPECT_TRUE(vecAlmostEqual(a, b)) << a.x << " " << a.y << " " << a.z; }
Trf turnAboutZ(double angle) {
    Trf turn;
    turn.setToRotation({0, 0, 1}, angle);
    return turn;
}
}  // namespace

TEST(Math, TheSecondTransformIsAppliedFirst) {
    Trf turn = turnAboutZ(pi / 2), result;
    Trf shift = Trf::translation({1, 0, 0});
    Trf::concatTrf(turn, shift, &result);
    // The origin is shifted to (1, 0, 0) and then turned to (0, 1, 0). The other order would give
    // (1, 0, 0).
    expectSame(result.mapPoint({}), {0, 1, 0});
    // The result may be written over one of the inputs.
    Trf::concatTrf(turn, shift, &turn);
    EXPECT_EQ(turn, result);
}

TEST(Math, AnglesAreCounterClockwiseAboutTheNormal) {
    // Seen against the normal +z, the way from +x to -y is three quarters of a full turn. Without
    // a normal, as in the next line, the smaller angle is returned.
    EXPECT_NEAR(vecAngle({1, 0, 0}, {0, -1, 0}, {0, 0, 1}), 4.71238898038469, 1e-12);
    EXPECT_NEAR(vecAngle({1, 0, 0}, {0, -1, 0}), pi / 2, 1e-12);
    // The second vector lies slightly clockwise of the first, which would strictly be almost a
    // full turn; such a tiny difference counts as 0.
    EXPECT_EQ(vecAngle({1, 0, 0}, {1, -1e-10, 0}, {0, 0, 1}), 0);
    // The sign tells same from opposite direction, and 0 means not parallel. The slant of 1e-7 is
    // within the tolerance here but not for the exact variant, and a zero vector is parallel to
    // nothing.
    EXPECT_EQ(vecsAreParallel({1, 0, 0}, {-2, 1e-7, 0}), -1);
    EXPECT_EQ(vecsAreParallelExact({1, 0, 0}, {-2, 1e-7, 0}), 0);
    EXPECT_EQ(vecsAreParallel({0, 0, 0}, {1, 0, 0}), 0);
    EXPECT_EQ(vecGetBaseIndex({0, -3, 0}), 1);
}

TEST(Math, TransformsMapOneFrameOntoAnother) {
    Trf result;
    Trf leftHanded({-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {});
    ASSERT_EQ(Trf::findTrf(leftHanded, Trf::translation({5, 0, 0}), &result), 0);
    // In the mirrored frame the point has x = -2, and the frame at (5, 0, 0) puts that at 3.
    expectSame(result.mapPoint({2, 0, 0}), {3, 0, 0});

    ASSERT_EQ(Trf::findRigidBodyTrf({1, 1, 0}, {1, 0, 0}, {0, 0, 1}, {0, 0, 2}, {0, 1, 0}, {0, 0, 1}, &result), 0);
    // The point lies 1 along the first direction and 1 along the second from (1, 1, 0). The same
    // steps from (0, 0, 2) along +y and +z lead to (0, 1, 3).
    expectSame(result.mapPoint({2, 1, 1}), {0, 1, 3});
    EXPECT_TRUE(TrfValidation::isRigidBodyTransformation_(result));
    EXPECT_FALSE(TrfValidation::isRigidBodyTransformation_(leftHanded));
    // The two directions of the first frame are parallel and so define no frame.
    EXPECT_NE(Trf::findRigidBodyTrf({}, {1, 0, 0}, {2, 0, 0}, {}, {0, 1, 0}, {0, 0, 1}, &result), 0);

    // Only directions count, not the lengths 2 and 3: +y goes to -y and +x to +z, which takes (1,
    // 5, 0) to (0, -5, 1).
    ASSERT_EQ(result.setToMinimalTransform({0, 2, 0}, {0, -3, 0}, {1, 0, 0}, {0, 0, 1}), 0);
    expectSame(result.mapPoint({1, 5, 0}), {0, -5, 1});
    EXPECT_NEAR(result.det(), 1, 1e-12);
}

TEST(Math, RotationAxisAndAngleCanBeRecovered) {
    for (double angle : {0.3, 2.0, pi}) {
        Trf turn;
        XYZ axis, expected = XYZ(1, 2, -1).unit();
        double found = 0;
        ASSERT_EQ(turn.setToRotationAtPoint({4, 5, 6}, expected, angle), 0);
        expectSame(turn.mapPoint({4, 5, 6}), {4, 5, 6});
        ASSERT_EQ(turn.extractRotationAxisAndAngle(&axis, &found), 0);
        EXPECT_NEAR(found, angle, 1e-9);
        // A turn by pi about an axis is the same as one about its opposite, so the sign of the
        // axis is left open.
        EXPECT_NEAR(std::fabs(vecDot(axis, expected)), 1, 1e-12);
    }
    Err err = Err_Success;
    // Two of the rows are parallel, so there is no inverse.
    Trf({1, 0, 0}, {2, 0, 0}, {0, 0, 1}, {}).invert(&err);
    EXPECT_NE(err, 0);
}

TEST(Math, EmptyBoxesStayEmpty) {
    Outline box;
    // A huge margin must not turn the empty box into one that holds something.
    box.addMargin_(1e31);
    box.transform(Trf::translation({1, 1, 1}));
    EXPECT_TRUE(box.isEmpty());
    EXPECT_FALSE(box.intersects(Outline({-1, -1, -1}, {1, 1, 1}), 1e31));
    box.addPoint({1, 0, 0});
    box.addPoint({3, 1, 0});
    box.transform(turnAboutZ(pi / 2));
    // The quarter turn takes (1, 0, 0) to (0, 1, 0) and (3, 1, 0) to (-1, 3, 0); minimum and
    // maximum have to be sorted out anew.
    expectSame(box.getMin(), {-1, 1, 0});
    expectSame(box.getMax(), {0, 3, 0});
}

TEST(Math, TransformedBoxesContainAllCorners) {
    const Trf skewed({0.6, -0.8, 0.1}, {-2, 0.3, 0}, {0, 0.5, -1}, {7, -3, 2});
    Outline box({-1, 2, -4}, {3, 5, 0}), corners;
    // Mapping all eight corners one by one gives the expected box.
    for (int i = 0; i < 8; ++i)
        corners.addPoint(skewed.mapPoint(box.getCorner(i)));
    box.transform(skewed);
    expectSame(box.getMin(), corners.getMin());
    expectSame(box.getMax(), corners.getMax());
}

TEST(Math, BasisAcceptsOnlyIndependentRows) {
    Matrix basis(true);
    EXPECT_EQ(addToBasis(Arr<double>{3, 4, 0}, &basis), 0);
    EXPECT_EQ(addToBasis(Arr<double>{1, 1, 0}, &basis), 0);
    // The first two rows already span the plane z = 0, so this one is refused and the basis keeps
    // two rows.
    EXPECT_EQ(addToBasis(Arr<double>{-7, 2, 0}, &basis), 6);
    ASSERT_EQ(basis.numRows(), 2);
    EXPECT_NEAR(dotProduct(basis[0], basis[1], 3), 0, 1e-15);
    EXPECT_NEAR(dotProduct(basis[1], basis[1], 3), 1, 1e-15);
    expectSame(projectPerpToBasis(basis, {1, 2, 3}), {0, 0, 3});
    EXPECT_EQ(basis.insertColumn(3), 0);
    EXPECT_EQ(basis.deleteColumn(0), 0);
    // The first row is (0.6, 0.8, 0). With a zero column added at the end and the first removed,
    // it becomes (0.8, 0, 0).
    EXPECT_NEAR(basis[0][0], 0.8, 1e-15);
    EXPECT_EQ(basis[0][2], 0);
}

TEST(Math, LeastSquaresDistributesTheError) {
    Matrix a(3, 3);  // the third unknown doesn't occur
    a[0][0] = a[1][1] = 1;
    a[2][0] = a[2][1] = 1;
    Arr<double> x;
    // The equations x = 1, y = 2 and x + y = 6 miss each other by 3. Spread evenly, that is 1 for
    // each: x = 2, y = 3 and a sum of 5.
    ASSERT_EQ(solveNormalEqs(a, {1, 2, 6}, &x), 0);
    EXPECT_NEAR(x[0], 2, 1e-12);
    EXPECT_NEAR(x[1], 3, 1e-12);
    EXPECT_EQ(x[2], 0);
    EquivalenceRelationTracker classes(5);
    classes.unionNodes(4, 2);
    classes.unionNodes(3, 4);
    EXPECT_EQ(classes.findRoot(3), classes.findRoot(2));
    EXPECT_NE(classes.findRoot(1), classes.findRoot(2));
}
