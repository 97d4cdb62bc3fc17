// Leaning columns in a frame, with beams above and between them.
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "tests/FramingEnds/FramedHall.h"

namespace {

// Leans columns between the two levels and checks where their ends go when a joined beam or the
// roof level moves. lean() makes the columns, drawLine() adds the beams, and join() has to come
// after both, since the later moves rely on the joints.
struct LeaningFramesTest : FramedHall {
    const FamilySymbol* post = ColumnFamily{}.load(&project);

    // The column is first drawn upright at its foot; its kind is set before end 1 is moved to the
    // head.
    FamilyInstance* lean(const XYZ& foot, const XYZ& head,
                         SlantedOrVericalColumnType::Enum kind = SlantedOrVericalColumnType::CT_EndPointDriven) {
        FamilyInstance* column = drawColumn(post, foot);
        set(column, SLANTED_COLUMN_TYPE_PARAM, kind);
        change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, head); });
        return column;
    }
};

TEST_F(LeaningFramesTest, AColumnSlantedAlongItsBeamEndsBelowIt) {
    const FamilyInstance *column = lean({0, 0, 0}, {3, 0, 8}), *beam = drawLine({-3, 0, 8}, {12, 0, 8});
    const double whole = volumeOf(column);
    join();
    EXPECT_LT(volumeOf(column), whole - 0.9);
    move(beam, {0, 0, 1});
    expectEnd(column, 1, {3, 0, 9}, "beam raised");
}

TEST_F(LeaningFramesTest, AnAngleDrivenColumnStaysOnTheGround) {
    const FamilyInstance* column = lean({0, 0, 0}, {3, 0, 8}, SlantedOrVericalColumnType::CT_AngleDriven);
    drawLine({3, -5, 8}, {3, 5, 8});
    join();
    change([&] { roof->setElevation_(9); });
    expectEnd(column, 1, {3, 0, 9}, "its head");
    // The beam holds the head at x = 3 while it rises to 9. At the old slope of 3 in 8, the foot
    // comes to 3 - 9 * 3 / 8 = -0.375.
    expectEnd(column, 0, {-0.375, 0, 0}, "its foot");
}

TEST_F(LeaningFramesTest, AColumnBetweenTwoBeamsCannotKeepItsAngle) {
    const FamilyInstance* column = lean({0, 0, 0}, {3, 0, 8}, SlantedOrVericalColumnType::CT_AngleDriven);
    drawLine({3, -5, 8}, {3, 5, 8});
    drawLine({0, -5, 0}, {0, 5, 0});
    join();
    change([&] { roof->setElevation_(9); });
    expectEnd(column, 1, {3, 0, 9}, "roof raised");
}

TEST_F(LeaningFramesTest, ATieFitsBetweenTheLegsAtAnyHeight) {
    lean({0, 0, 0}, {4, 0, 8});
    lean({8, 0, 0}, {4, 0, 8});
    const FamilyInstance* tie = drawLine({2, 0, 4}, {6, 0, 4});
    join();
    for (const double height : {4.1, 6.0, 3.5, 1.0}) {
        // move() takes a distance, so the present height is subtracted. The legs are at x = z / 2
        // and 8 - z / 2: at 6.0 the tie runs from 3 to 5.
        move(tie, {0, 0, height - endOf(tie, 0).z});
        expectEnd(tie, 0, {height / 2, 0, height}, "left");
        expectEnd(tie, 1, {8 - height / 2, 0, height}, "right");
    }
}

}  // namespace
