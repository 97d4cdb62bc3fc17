// Beams are positioned relative to their line by their justification.
#include "Ostrel/ReportSinks.h"
#include "Parameters/FamilyParamSetUtil.h"
#include "Pictal/GArc.h"
#include "TovelDB/Project/SIMPrep.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "Types/FamilySymbol.h"
#include "tests/Positioning/FramingWorld.h"

#include <numbers>

namespace {

using JustificationTest = FramingWorld;

// Draws straight and curved beams along known lines and checks by box, frame and volume where the
// solid ends up when justification, offset, angle or extension change. The expected numbers follow
// from the line and the section of 0.5 x 1. Undo and changes in a reopened project are checked as
// well, since the beam has to be rebuilt on these paths too. The last test hands parameters from
// one beam to the next through the project's defaults.
TEST_F(JustificationTest, BeamPositionFollowsItsJustification) {
    const FamilyInstance* slanting = draw(new GLine(XYZ(0, 0, 10), XYZ(8, 6, 10)));
    // The line is 10 long (8, 6 and 10 form a right triangle), so the volume is 10 x 0.5 x 1 = 5.
    EXPECT_NEAR(volumeOf(slanting), 5, 1e-6);
    const FamilyInstance* beam = draw(new GLine(XYZ(0, 0, 10), XYZ(10, 0, 10)));
    // A new beam hangs below its line: its top is at the line's height of 10 and its width of 0.5
    // is centred on y = 0.
    const XYZ low(0, -0.25, 9), high(10, 0.25, 10);
    expectBox(beam, low, high, "new");
    const struct {
        const char* what;
        ElementId param;
        double value;
        XYZ low, high;
    } rows[] = {
        {"bottom", Z_JUSTIFICATION, ZJustification::Bottom, {0, -0.25, 10}, {10, 0.25, 11}},
        {"center", Z_JUSTIFICATION, ZJustification::Center, {0, -0.25, 9.5}, {10, 0.25, 10.5}},
        {"origin", Z_JUSTIFICATION, ZJustification::Origin, {0, -0.25, 9.6}, {10, 0.25, 10.6}},
        {"left", Y_JUSTIFICATION, YJustification::Left, {0, -0.5, 9}, {10, 0, 10}},
        {"right", Y_JUSTIFICATION, YJustification::Right, {0, 0, 9}, {10, 0.5, 10}},
        {"to the left", Y_OFFSET_VALUE, 0.3, {0, 0.05, 9}, {10, 0.55, 10}},
        {"higher", Z_OFFSET_VALUE, 0.5, {0, -0.25, 9.5}, {10, 0.25, 10.5}},
        {"turned", STRUCTURAL_BEND_DIR_ANGLE, std::numbers::pi / 2, {0, -1, 9.75}, {10, 0, 10.25}},
        {"extended", END_EXTENSION, 2, {0, -0.25, 9}, {12, 0.25, 10}},
    };
    for (const auto& row : rows) {
        set(beam, row.param, row.value);
        expectBox(beam, row.low, row.high, row.what);
        // Each row is a single change, so one undo restores the new beam and the next row starts
        // from the same box.
        ASSERT_TRUE(project.getTransactions().undo());
        expectBox(beam, low, high, "undone");
    }

    change([&] {
        for (const int unknown : {-1, 99}) {
            const IntegerParameterValue value(unknown);
            // The setter refuses both numbers, but the change around it still has to succeed, as
            // change() expects.
            EXPECT_NE(project.getElement(beam->getId())->setParameterValue(Z_JUSTIFICATION, &value), Err_Success);
        }
    });
    expectBox(beam, low, high, "refused");
    set(beam, Z_JUSTIFICATION, ZJustification::Bottom);
    const Owner<ADocument> opened = reopen();
    ASSERT_TRUE(opened);
    const auto* read = opened->getElementAs<FamilyInstance>(beam->getId());
    expectBox(read, {0, -0.25, 10}, {10, 0.25, 11}, "opened");
    set(opened.get(), read->getId(), Y_JUSTIFICATION, YJustification::Left);
    // Both justifications count now: Bottom, read from the file, keeps z from 10 to 11, and Left
    // gives y from -0.5 to 0.
    expectBox(read, {0, -0.5, 10}, {10, 0, 11}, "changed afterwards");
}

TEST_F(JustificationTest, BeamEndsCanHaveDifferentOffsets) {
    const FamilyInstance* beam = draw(new GLine(XYZ(0, 0, 10), XYZ(3, 0, 10)));
    set(beam, Z_JUSTIFICATION, ZJustification::Origin);
    set(beam, YZ_JUSTIFICATION, YZJustificationOption::Independent);
    set(beam, END_Z_OFFSET_VALUE, 4);
    const Trf& frame = beam->getTrf();
    // Raising one end by 4 over a length of 3 gives a beam 5 long. Its x axis is (3, 0, 4) / 5,
    // its middle is at z = 10 + 4 / 2 = 12, and its volume is 5 x 0.5 x 1 = 2.5.
    EXPECT_TRUE(vecAlmostEqual(frame.getX(), {0.6, 0, 0.8}) && vecAlmostEqual(frame.getZ(), {-0.8, 0, 0.6}));
    EXPECT_TRUE(vecAlmostEqual(frame.getOrigin(), {1.5, 0, 12}));
    EXPECT_NEAR(volumeOf(beam), 2.5, 1e-6);
}

TEST_F(JustificationTest, ArchIsJustifiedRelativeToItsArc) {
    const FamilyInstance* arch = draw(new GArc(XYZ(0, 0, 3), XYZ(1, 0, 0), XYZ(0, 1, 0), 10, 0, std::numbers::pi / 2));
    EXPECT_NEAR(volumeOf(arch), 2.5 * std::numbers::pi, 0.01);
    set(arch, Y_JUSTIFICATION, YJustification::Left);
    // The left side now lies on the arc, so the section spans radii 10 to 10.5 and its centre runs
    // at 10.25: 10.25 x pi / 2 x 0.5 = 2.5625 x pi.
    EXPECT_NEAR(volumeOf(arch), 2.5625 * std::numbers::pi, 0.01);
    expectBox(arch, {0, 0, 2}, {10.5, 10.5, 3}, "left");
    ASSERT_TRUE(project.getTransactions().undo());
    expectBox(arch, {0, 0, 2}, {10.25, 10.25, 3}, "undone");
    const Owner<ADocument> opened = reopen();
    ASSERT_TRUE(opened);
    const auto* read = opened->getElementAs<FamilyInstance>(arch->getId());
    set(opened.get(), read->getId(), Y_JUSTIFICATION, YJustification::Left);
    expectBox(read, {0, 0, 2}, {10.5, 10.5, 3}, "changed after opening");
    while (claimReport("Bending wrong ref plane"))  // expected: planes along an arch are no longer flat
        continue;
}

// New beams created like a selected one get its justification.
TEST_F(JustificationTest, BeamCreatedLikeAnotherCopiesItsJustification) {
    const FamilyInstance* beam = draw(new GLine(XYZ(0, 0, 10), XYZ(10, 0, 10)));
    set(beam, Z_JUSTIFICATION, ZJustification::Bottom);
    set(beam, Y_OFFSET_VALUE, 0.3);
    Owner<SIMPrep> preparation;
    type->getCreateInstanceCommand(&project, beam, nullptr, &preparation);
    FamilyInstance* next = draw(new GLine(XYZ(0, 0, 20), XYZ(10, 0, 20)));
    change([&] {
        SymbolIdMgr* defaults = getSymbolIdMgrForWrite(&project);
        // The defaults have to be filled from the preparation before the next line reads the new
        // beam's parameter set from them.
        preparation->setSIMDef(defaults);
        EXPECT_EQ(copyParams(&project, defaults->getParamSet(getParamSetKeyForFamInst(next)), next), Err_Success);
    });
    expectBox(next, {0, 0.05, 20}, {10, 0.55, 21}, "the next one");
}

}  // namespace
