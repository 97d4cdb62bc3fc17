// A round column of 0.25 between two levels: it is split, measured along its line, and known to analysis.
#include "CurveDrivers/SweptProfile.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/support/ColumnFamily.h"

namespace {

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
            EXPECT_EQ(FreeInstCreator::finishFamilyInstance(&project, column, FreeInstCreator::Permanent, false),
                      Err_Success);
        });
        return column;
    }
    void TearDown() override { expectSamePlacesInFile(project); }
};

TEST_F(RoundColumnTest, IsSplitIntoTwoThatMeetAtTheNearestLevel) {
    FamilyInstance* lower = place();
    expectHeights(lower, 0, 10);
    ElementId upperId;
    EXPECT_TRUE(lower->canSplit());
    change([&] { EXPECT_EQ(lower->split(&project, 0.5, &upperId), Err_Success); });
    const auto* upper = project.getElementAs<FamilyInstance>(upperId);
    ASSERT_TRUE(upper);
    EXPECT_EQ(project.getElementAs<Level>(lower->getRefId(1))->getElevation(), 6);
    EXPECT_DOUBLE_EQ(lower->getRefLevelOffset(1), -1);
    EXPECT_EQ(upper->getRefId(0), lower->getRefId(1));
    EXPECT_DOUBLE_EQ(upper->getRefLevelOffset(0), -1);
    expectHeights(lower, 0, 5);
    expectHeights(upper, 5, 10);
    EXPECT_TRUE(lower->getAnalyticalModelId().isValid());
    EXPECT_TRUE(upper->getAnalyticalModelId().isValid());
    EXPECT_NE(lower->getAnalyticalModelId(), upper->getAnalyticalModelId());
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_FALSE(project.getElement(upperId));
    expectHeights(lower, 0, 10);
}

TEST_F(RoundColumnTest, IsACircleSweptAlongItsLine) {
    FamilyInstance* column = place();
    const DoubleParameterValue shorter(-5);
    change([&] { EXPECT_EQ(column->setParameterValue(FAMILY_TOP_LEVEL_OFFSET_PARAM, &shorter), Err_Success); });
    const Owner<SweptProfile> swept = column->getSweptProfile();
    ASSERT_TRUE(swept);
    EXPECT_TRUE(vecAlmostEqual(swept->getDrivingCurve()->getEnd(0), XYZ(0, 0, 0)));
    EXPECT_TRUE(vecAlmostEqual(swept->getDrivingCurve()->getEnd(1), XYZ(0, 0, 5)));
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
    EXPECT_NEAR(length, M_PI / 2, 1e-6);
    EXPECT_TRUE(FamilyInstance::sameProfilePolycurves(profile, profile, 0));
}

}  // namespace
