// The parameters that the palette shows for beams, and which of them can be changed.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Kernova/Datums/Level.h"
#include "Pictal/GCurve.h"
#include "tests/Positioning/FramingWorld.h"

#include <numbers>

namespace {

// A beam of 0.5 x 1, 8 long. Its top is 1 above its level, which is at 3.
struct FramingParametersTest : FramingWorld {
    const Level* level = nullptr;
    FamilyInstance* beam = nullptr;

    // The line at height 4 runs along the top of the section, so the beam takes up the heights
    // from 3 to 4.
    FramingParametersTest() {
        change([&] { level = Drawing(&project).addLevel(3); });
        beam = draw(new GLine(XYZ(0, 0, 4), XYZ(8, 0, 4)));
    }
    // Reads doubles and integers alike, as the tables below mix lengths with enumerators. An error
    // becomes -1000 minus its code, so a test can expect a certain error and a missing value can't
    // pass for a real one.
    static double read(const Element* member, ElementId id) {
        const Owner<ParameterValue> value = member->getParameterValue(id);
        return getErrFromParameterValue(value) ? -1000.0 - int(getErrFromParameterValue(value))
               : value->isDouble()             ? value->asDouble()
                                               : value->asInteger();
    }
};

TEST_F(FramingParametersTest, BeamReportsItsPosition) {
    // The elevations of the ends are measured from the level, so 4 - 3 = 1. Those at the top and
    // bottom are absolute: 4, and 4 - 1 = 3.
    const struct {
        ElementId param;
        double value;
    } rows[] = {
        {STRUCTURAL_BEAM_END0_ELEVATION, 1},
        {STRUCTURAL_BEAM_END1_ELEVATION, 1},
        {STRUCTURAL_REFERENCE_LEVEL_ELEVATION, 3},
        {STRUCTURAL_ELEVATION_AT_TOP, 4},
        {STRUCTURAL_ELEVATION_AT_BOTTOM, 3},
        {STRUCTURAL_FRAME_CUT_LENGTH, 8},
        {INSTANCE_LENGTH_PARAM, 8},
        {STRUCT_FRAM_JOIN_STATUS, 0},
        {STRUCTURAL_BEAM_ORIENTATION, BeamOrientation::Flush},
        {BEAM_V_JUSTIFICATION, BeamVJustification::Top},
        {BEAM_H_JUSTIFICATION, BeamHJustification::Origin},
    };
    for (const auto& [param, value] : rows)
        EXPECT_NEAR(read(beam, param), value, 1e-9) << param.getInt();
    set(beam, YZ_JUSTIFICATION, YZJustificationOption::Independent);
    // When the ends are justified independently, one value can't stand for both, and the shared
    // parameter reports this instead of choosing an end.
    EXPECT_EQ(read(beam, BEAM_V_JUSTIFICATION), -1000.0 - int(Err_NotExpressible));
    EXPECT_FALSE(beam->isParameterModifiable(BEAM_V_JUSTIFICATION_OTHER_VALUE));
}

TEST_F(FramingParametersTest, SettingAnEndElevationMovesTheBeamEnd) {
    ASSERT_TRUE(beam->isParameterModifiable(STRUCTURAL_BEAM_END1_ELEVATION));
    set(beam, STRUCTURAL_BEAM_END1_ELEVATION, 3);
    // Finds the beam by its id in the given document, so the same check serves the project and its
    // reopened copy. The curve must agree with the parameters: an elevation of 3 puts the end at 3
    // + 3 = 6.
    const auto expectEnds = [&](const ADocument& in, double start, double end) {
        const auto* member = in.getElementAs<FamilyInstance>(beam->getId());
        EXPECT_NEAR(read(member, STRUCTURAL_BEAM_END0_ELEVATION), start, 1e-9);
        EXPECT_NEAR(read(member, STRUCTURAL_BEAM_END1_ELEVATION), end, 1e-9);
        EXPECT_TRUE(vecAlmostEqual(member->getCurveDriver()->getCurve()->getEnd(1), XYZ(8, 0, 3 + end)));
    };
    expectEnds(project, 1, 3);
    // The top now rises from 4 to 6, so it has no single elevation.
    EXPECT_EQ(read(beam, STRUCTURAL_ELEVATION_AT_TOP), -1000.0 - int(Err_NotAvailableNow)) << "it slopes";
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    expectEnds(*opened, 1, 3);
    set(opened.get(), beam->getId(), STRUCTURAL_BEAM_END0_ELEVATION, 3);
    // Raising the start to 3 as well makes the beam level again, which shows that the reopened
    // beam can still be edited.
    expectEnds(*opened, 3, 3);
    // The project has its own undo history. Its last change is the raised end, whatever was done
    // in the opened copy.
    ASSERT_TRUE(project.getTransactions().undo());
    expectEnds(project, 1, 1);
}

TEST_F(FramingParametersTest, BothBraceEndElevationsCanBeSetTogether) {
    FamilyInstance* brace = draw(new GLine(XYZ(0, 9, 4), XYZ(4, 9, 8)), StructuralType::Brace);
    const DoubleParameterValue low(0.5), high(4);
    // Both values are set before the commit, so the second must build on the first. Starting again
    // from the old line would put the lower end back at 4. The results are 3 + 0.5 = 3.5 and 3 + 4
    // = 7.
    change([&] {
        EXPECT_EQ(brace->setParameterValue(STRUCTURAL_ATTACHMENT_START_VALUE_ELEVATION, &low), Err_Success);
        EXPECT_EQ(brace->setParameterValue(STRUCTURAL_ATTACHMENT_END_VALUE_ELEVATION, &high), Err_Success);
    });
    const GCurve* line = brace->getCurveDriver()->getCurve();
    EXPECT_TRUE(vecAlmostEqual(line->getEnd(0), XYZ(0, 9, 3.5)));
    EXPECT_TRUE(vecAlmostEqual(line->getEnd(1), XYZ(4, 9, 7)));
}

TEST_F(FramingParametersTest, ReadOnlyAndInvalidFramingValuesAreRefused) {
    // A vertical member from 4 to 8. An elevation of 1 for its upper end would be 3 + 1 = 4,
    // exactly where it starts.
    FamilyInstance* upright = draw(new GLine(XYZ(9, 0, 4), XYZ(9, 0, 8)));
    const struct {
        FamilyInstance* member;
        ElementId param;
        double value;
    } rows[] = {{beam, STRUCTURAL_FRAME_CUT_LENGTH, 9},         // a measured value
                {upright, STRUCTURAL_BEAM_END1_ELEVATION, 1}};  // the member would have no length
    for (const auto& [member, param, value] : rows) {
        const DoubleParameterValue asked(value);
        change([&] { EXPECT_NE(member->setParameterValue(param, &asked), Err_Success) << param.getInt(); });
    }
}

TEST_F(FramingParametersTest, SectionRotationMustBeLessThanAFullTurn) {
    // The limits themselves are refused in both directions. Three quarters of a turn is the only
    // valid row.
    constexpr double full = 2 * std::numbers::pi;
    const struct {
        double angle;
        Err err;
    } rows[] = {
        {-full, Err_InvalidInput}, {0.75 * full, Err_Success}, {full, Err_InvalidInput}, {3 * full, Err_InvalidInput}};
    for (const auto& [angle, err] : rows) {
        const DoubleParameterValue value(angle);
        const auto turn = [&] { EXPECT_EQ(beam->setParameterValue(STRUCTURAL_BEND_DIR_ANGLE, &value), err) << angle; };
        // A refused angle must make the whole transaction fail too, so the error can't pass
        // unnoticed.
        EXPECT_EQ(World::changeIn(&project, turn) == Err_Success, err == Err_Success) << "the user hears of it";
    }
    // The rows after the valid one were refused and must have left its angle in place.
    EXPECT_DOUBLE_EQ(read(beam, STRUCTURAL_BEND_DIR_ANGLE), 0.75 * full);
}

TEST_F(FramingParametersTest, OlderJustificationParametersAlsoMoveABeam) {
    // The third column is the lowest corner of the beam's box. With Bottom, the section stands on
    // the line at 4. An offset of 0.5 lifts it from 3 to 3.5. With Left, it lies between -0.5 and
    // 0 across the line.
    const struct {
        ElementId param;
        double value;
        XYZ low;
    } rows[] = {
        {BEAM_V_JUSTIFICATION, BeamVJustification::Bottom, {0, -0.25, 4}},
        {BEAM_V_JUSTIFICATION_OTHER_VALUE, 0.5, {0, -0.25, 3.5}},
        {BEAM_H_JUSTIFICATION, BeamHJustification::Left, {0, -0.5, 3}},
    };
    for (const auto& [param, value, low] : rows) {
        set(beam, param, value);
        // The size stays 8 x 0.5 x 1, since a justification only moves the section.
        expectBox(beam, low, low + XYZ(8, 0.5, 1), "changed");
        EXPECT_EQ(read(beam, param), value);
        // Takes back the row's change, so that every row starts from the same position and the
        // expected corners don't add up.
        ASSERT_TRUE(project.getTransactions().undo());
        expectBox(beam, {0, -0.25, 3}, {8, 0.25, 4}, "undone");
    }
    const IntegerParameterValue nothing(99);
    change([&] { EXPECT_EQ(beam->setParameterValue(BEAM_V_JUSTIFICATION, &nothing), Err_InvalidInput); });
    const DoubleParameterValue higher(2);
    change([&] { EXPECT_NE(beam->setParameterValue(FAMILY_BASE_LEVEL_OFFSET_PARAM, &higher), Err_Success); });
    set(beam, BEAM_H_JUSTIFICATION, BeamHJustification::Left);
    // Only the justification may show in the box. The heights are still 3 to 4, so the refused
    // offset didn't come into effect with this later change either.
    expectBox(beam, {0, -0.5, 3}, {8, 0, 4}, "it stands between no levels");
}

}  // namespace
