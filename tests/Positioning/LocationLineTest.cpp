// The location line of a beam can be offset from the line that the user draws, and lengths can be rounded for
// fabrication.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "tests/Positioning/FramingWorld.h"

namespace {

// Checks beams whose ends are offset from the drawn line, by a fixed amount or relative to another
// beam, and the helpers that round lengths and convert justifications. The offset tests set the
// rule for one end through GeomPosUtil, then move or delete the other beam in a separate change
// and read the box, which shows that the end follows without being edited itself. End 0 is the
// start of a line and end 1 its far end.
struct LocationLineTest : FramingWorld {
    // The mode isn't tied to a project, so the destructor has to turn it off again, or it would
    // stay on for the tests that run later.
    LocationLineTest() { DebugModes::setDebugMode("EnableLocationLineOffsetting", true); }
    ~LocationLineTest() override { DebugModes::setDebugMode("EnableLocationLineOffsetting", false); }
};

TEST_F(LocationLineTest, BeamEndCanBeOffsetFromItsLocation) {
    FamilyInstance* beam = draw(new GLine(XYZ(0, 0, 10), XYZ(10, 0, 10)));
    change([&] {
        EXPECT_EQ(
            GeomPosUtil::computeLocationCurveOffset(beam, 1, {12, 0, 10}, LocationLineOffsetType::Local, ElementId()),
            Err_Success);
    });
    expectBox(beam, {0, -0.25, 9}, {12, 0.25, 10}, "longer");
    // Only the drawn line changes, to run from 2 to 10. The offset of 2 at the other end is kept,
    // so the beam still ends at 12 until that offset is turned off below, and then at 10.
    change([&] { GeomPosUtil::setGeomCurveEnd(beam, 0, {2, 0, 10}); });
    expectBox(beam, {2, -0.25, 9}, {12, 0.25, 10}, "drawn shorter");
    change([&] { GeomPosUtil::enableLocationCurveOffsettingAtEnd(beam, 1, false); });
    expectBox(beam, {2, -0.25, 9}, {10, 0.25, 10}, "at its place");
}

TEST_F(LocationLineTest, BeamEndFollowsTheFaceOfAnotherBeam) {
    FamilyInstance* beam = draw(new GLine(XYZ(0, 0, 10), XYZ(9, 0, 10)));
    FamilyInstance* girder = draw(new GLine(XYZ(10, -5, 10), XYZ(10, 5, 10)));
    change([&] {
        // The girder is 0.5 wide around x = 10, so its near face is at 9.75, which is 0.75 past
        // the drawn end of the beam.
        GeomPosUtil::setLocationCurveOffsetting(beam, 1, LocationLineOffsetType::JoinedElem, girder->getId(),
                                                OffsetYReferenceType::Right, OffsetZReferenceType::Top);
    });
    expectBox(beam, {0, -0.25, 9}, {9.75, 0.25, 10}, "at the girder's left face");
    change([&] { transformElements(&project, {girder->getId()}, Trf::translation({1, 0, 0})); });
    expectBox(beam, {0, -0.25, 9}, {10.75, 0.25, 10}, "after the girder");
    change([&] { project.deleteElementAndChildren(girder->getId()); });
    // The beam is looked up again by its id because it has to outlive the girder it referred to.
    // Its end then falls back to the drawn one at 9.
    const auto* left = project.getElementAs<FamilyInstance>(beam->getId());
    ASSERT_TRUE(left);
    expectBox(left, {0, -0.25, 9}, {9, 0.25, 10}, "without it");
}

TEST_F(LocationLineTest, BeamEndKeepsItsDistanceFromAnotherBeam) {
    FamilyInstance* beam = draw(new GLine(XYZ(0, 0, 10), XYZ(9, 0, 10)));
    const FamilyInstance* girder = draw(new GLine(XYZ(12, -5, 10), XYZ(12, 5, 10)));
    change([&] {
        // The given point is 1 short of the girder at 12, and it is this distance that is kept,
        // not the point: with the girder at 13, the end is at 12.
        EXPECT_EQ(GeomPosUtil::computeLocationCurveOffset(beam, 1, {11, 0, 10}, LocationLineOffsetType::JoinedElem,
                                                          girder->getId()),
                  Err_Success);
    });
    expectBox(beam, {0, -0.25, 9}, {11, 0.25, 10}, "one before it");
    change([&] { transformElements(&project, {girder->getId()}, Trf::translation({1, 0, 0})); });
    expectBox(beam, {0, -0.25, 9}, {12, 0.25, 10}, "after it");
}

// A corner without a joint: each beam ends at the near face of the other.
TEST_F(LocationLineTest, TwoBeamsCanEndAtEachOthersFaces) {
    FamilyInstance *beam = draw(new GLine(XYZ(0, 0, 10), XYZ(9, 0, 10))),
                   *girder = draw(new GLine(XYZ(10, 1, 10), XYZ(10, 6, 10)));
    const auto measure = [&](FamilyInstance* one, int end, const FamilyInstance* from) {
        change([&] {
            GeomPosUtil::setLocationCurveOffsetting(one, end, LocationLineOffsetType::JoinedElem, from->getId(),
                                                    OffsetYReferenceType::Right, OffsetZReferenceType::Top);
        });
    };
    measure(beam, 1, girder);
    // From here on each beam refers to the other. The moves below shift one at a time to see that
    // the other still follows in spite of this ring.
    measure(girder, 0, beam);
    expectBox(beam, {0, -0.25, 9}, {9.75, 0.25, 10}, "the beam");
    Outline box;
    ASSERT_TRUE(girder->getBBox(&box));
    // The absolute value accepts either side face of the beam, at y = -0.25 or 0.25.
    EXPECT_NEAR(std::fabs(box.getMin().y), 0.25, 1e-6);
    change([&] { transformElements(&project, {girder->getId()}, Trf::translation({1, 0, 0})); });
    expectBox(beam, {0, -0.25, 9}, {10.75, 0.25, 10}, "after the girder");
    change([&] { transformElements(&project, {beam->getId()}, Trf::translation({0, 1, 0})); });
    ASSERT_TRUE(girder->getBBox(&box));
    EXPECT_NEAR(std::fabs(box.getMin().y - 1), 0.25, 1e-6) << "after the beam";
}

TEST_F(LocationLineTest, LengthsAndSetbacksAreRoundedTogether) {
    const struct {
        double length, setback, other, roundOff, newLength, newSetback;
    } rows[] = {{10.8, 0.2, 0.1, 1, 10, 0},
                {10.3, 0.2, 0.1, 1, 11, 1},
                {10.3, 0.25, 0.0, 1, 10, 1},
                {10.3, 0.0, 0.5, 1, 10, 0},
                {7.0, 0.5, 0.5, 0.5, 7, 0.5}};
    for (const auto& row : rows) {
        double length = row.length, setback = row.setback;
        // Length and setback are passed by reference and replaced by multiples of roundOff. The
        // length isn't simply rounded to the nearest one: with the same setback of 0.2 and other
        // of 0.1, 10.8 becomes 10 with a setback of 0, while 10.3 becomes 11 with a setback of 1.
        GeomPosUtil::roundLengthAndSetback_(length, setback, row.other, row.roundOff);
        EXPECT_NEAR(length, row.newLength, 1e-9);
        EXPECT_NEAR(setback, row.newSetback, 1e-9);
    }
}

TEST_F(LocationLineTest, OldAndNewJustificationsConvertWherePossible) {
    const struct {
        ZJustification::Enum zJust;
        double offset;
        Err err;
        BeamVJustification::Enum vJust;
        double vOffset;
    } rows[] = {{ZJustification::Top, 0, Err_Success, BeamVJustification::Top, 0},
                {ZJustification::Top, 0.5, Err_Success, BeamVJustification::Other, 0.5},
                {ZJustification::Bottom, 0, Err_Success, BeamVJustification::Bottom, 0},
                {ZJustification::Bottom, 0.5, Err_NotExpressible, BeamVJustification::Bottom, 0},
                {ZJustification::Center, 0, Err_Success, BeamVJustification::Center, 0},
                {ZJustification::Origin, 0, Err_Success, BeamVJustification::Origin, 0}};
    for (const auto& row : rows) {
        BeamVJustification::Enum vJust;
        ZJustification::Enum back;
        // Both offsets start from 7, which no row expects, so a function that leaves one unset is
        // noticed.
        double vOffset = 7, backOffset = 7;
        EXPECT_EQ(GeomPosUtil::TranslateNewZJust2OldVJust(row.zJust, row.offset, &vJust, &vOffset), row.err);
        EXPECT_EQ(vJust, row.vJust);
        EXPECT_EQ(vOffset, row.vOffset);
        GeomPosUtil::TranslateOldVJust2NewZJust(vJust, vOffset, &back, &backOffset);
        EXPECT_EQ(back, row.zJust);
        // Bottom with an offset has no old form: the error comes with Bottom and 0, so the way
        // back loses the 0.5. Top with 0.5 survives the round trip as Other.
        EXPECT_EQ(backOffset, row.err ? 0.0 : row.offset);
    }
    for (const YJustification::Enum yJust : {YJustification::Left, YJustification::Origin, YJustification::Right}) {
        BeamHJustification::Enum hJust;
        YJustification::Enum back;
        EXPECT_EQ(GeomPosUtil::TranslateNewYJust2OldHJust(yJust, &hJust), Err_Success);
        GeomPosUtil::TranslateOldHJust2NewYJust(hJust, &back);
        EXPECT_EQ(back, yJust);
    }
}

}  // namespace
