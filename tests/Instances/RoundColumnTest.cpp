// A round column of diameter 0.25 between two levels is split, measured along its line and analysed.
#include "CurveDrivers/SweptProfile.h"
#include "Placement/FreeInstCreator.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/support/ColumnFamily.h"

namespace {

// Places a round column through the steps of an interactive creator, splits it and checks both
// parts in memory and in a reopened file. The fixture supplies the family of width 0.5 and levels
// at 0 and 10, and adds one at 6 for the split to find. After each test, TearDown saves the
// project and compares all positions as read and as recomputed.
struct RoundColumnTest : ColumnProject {
    RoundColumnTest() : ColumnProject({.width = 0.5, .isRound = true}, 0, 10) {
        change([&] { building.addLevel(6); });
    }
    FamilyInstance* place() {
        FamilyInstance* column = nullptr;
        change([&] {
            FreeInstCreator creator(&project, nullptr, type->getId(), true);
            creator.initialize();
            EXPECT_EQ(creator.setColumnLevelData(base->getId(), top->getId(), false, 0.0), Err_Success);
            EXPECT_EQ(creator.createFamilyInstance(&column, FreeInstCreator::Permanent), Err_Success);
            // Finishing is a separate step after creation and gets the same mode, Permanent.
            EXPECT_EQ(FreeInstCreator::finishFamilyInstance(&project, column, FreeInstCreator::Permanent, false),
                      Err_Success);
        });
        return column;
    }
    static void expectCircleSweptTo(const FamilyInstance* column, double height) {
        const Owner<SweptProfile> swept = column->getSweptProfile();
        ASSERT_TRUE(swept);
        // The line is measured from the column's own base, so it starts at zero and ends at the
        // column's height.
        EXPECT_TRUE(vecAlmostEqual(swept->getDrivingCurve()->getEnd(0), XYZ(0, 0, 0)));
        EXPECT_TRUE(vecAlmostEqual(swept->getDrivingCurve()->getEnd(1), XYZ(0, 0, height)));
        EXPECT_NEAR(swept->getStartSetBack(), 0, 1e-6);
        EXPECT_NEAR(swept->getEndSetBack(), 0, 1e-6);
        const GPolyCurve* profile = swept->getSweptProfile();
        double length = 0;
        for (int i = 0; i < profile->getNumCurves(); ++i) {
            const auto* arc = asKindOf<const GArc>(profile->getCurve(i));
            ASSERT_TRUE(arc);
            EXPECT_NEAR(arc->getRadius(), 0.25, 1e-6);
            length += arc->exactLengthSlowlyComputed();
        }
        // The arcs must add up to the full circumference, 2 x pi x 0.25 = pi / 2, however many of
        // them form the circle.
        EXPECT_NEAR(length, M_PI / 2, 1e-6);
        EXPECT_TRUE(FamilyInstance::sameProfilePolycurves(profile, profile, 0));
    }
    void TearDown() override { expectSamePlacesInFile(project); }
};

TEST_F(RoundColumnTest, AColumnIsSplitAtTheNearestLevel) {
    FamilyInstance* lower = place();
    expectHeights(lower, 0, 10);
    ElementId upperId;
    EXPECT_TRUE(lower->canSplit());
    // Half of the height from 0 to 10 is 5. The level at 6 is nearest to it, being 1 away while
    // the others are 5 away.
    change([&] { EXPECT_EQ(lower->split(&project, 0.5, &upperId), Err_Success); });
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    // The same checks run on both documents, so the split must be stored completely. The lower
    // part keeps the id of the original column.
    for (const ADocument* in : {static_cast<const ADocument*>(&project), static_cast<const ADocument*>(opened.get())}) {
        const auto *below = in->getElementAs<FamilyInstance>(lower->getId()),
                   *above = in->getElementAs<FamilyInstance>(upperId);
        ASSERT_TRUE(below && above);
        EXPECT_EQ(in->getElementAs<Level>(below->getRefId(1))->getElevation(), 6);
        // The split lies at 5 and the level at 6, hence the offset of -1. The upper part starts
        // from the same level with the same offset, so the two meet without a gap.
        EXPECT_DOUBLE_EQ(below->getRefLevelOffset(1), -1);
        EXPECT_EQ(above->getRefId(0), below->getRefId(1));
        EXPECT_DOUBLE_EQ(above->getRefLevelOffset(0), -1);
        expectHeights(below, 0, 5);
        expectHeights(above, 5, 10);
        EXPECT_TRUE(in->getElement(below->getAnalyticalModelId()));
        EXPECT_TRUE(in->getElement(above->getAnalyticalModelId()));
        EXPECT_NE(below->getAnalyticalModelId(), above->getAnalyticalModelId());
        expectCircleSweptTo(below, 5);
    }
    // The split was one change, so a single undo must remove the upper part and give the lower one
    // its full height again.
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_FALSE(project.getElement(upperId));
    expectHeights(lower, 0, 10);
    expectCircleSweptTo(lower, 10);
}

}  // namespace
