// A family's solids follow its parameters: a label moves a plane, the plane a line, the line a solid; a label also holds
// the height of a solid.
#include "BoardFamily.h"

namespace {

using ParametricContentTest = BoardFamily;

TEST_F(ParametricContentTest, SolidFollowsThePlanesThatAParameterMoves) {
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    EXPECT_NEAR(volumeOf(board), 6, 1e-9);
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    EXPECT_NEAR(right->getOrigin().x, 5, 1e-9);
    EXPECT_NEAR(volumeOf(board), 10, 1e-9);
    doc.getTransactions().undo();
    EXPECT_NEAR(volumeOf(board), 6, 1e-9);
}

TEST_F(ParametricContentTest, LabelBetweenTheEndsOfASolidDrivesItsHeight) {
    label(refTo(floor), GeomRef(board->getId(), board->getEndFaceId(1)), {0, 0, 1}, {0, 1, 0}, FURNITURE_HEIGHT);
    EXPECT_EQ(set(FURNITURE_HEIGHT, 2.5), Err_Success);
    EXPECT_NEAR(board->getEndParam(1), 2.5, 1e-9);
    EXPECT_NEAR(volumeOf(board), 15, 1e-9);
    EXPECT_EQ(set(FURNITURE_HEIGHT, 0.5), Err_Success);
    EXPECT_NEAR(volumeOf(board), 3, 1e-9);
}

TEST_F(ParametricContentTest, LabelBetweenLinesOfASketchDrivesTheSketch) {
    change([&] {
        LinearConstraint* depth = addDimension(sketch->getCurveElem(0), sketch->getCurveElem(2), {0, 1, 0}, sketch, false);
        depth->setSegParamId(evaluator, 0, FURNITURE_HEIGHT);
    });
    EXPECT_EQ(set(FURNITURE_HEIGHT, 4), Err_Success);
    EXPECT_NEAR(volumeOf(board), 12, 1e-9);
}

}  // namespace
