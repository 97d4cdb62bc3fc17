// A round column of 0.25 between two levels: it is split, measured along its line, and known to analysis.
#include "Authoring/NewFamily.h"
#include "CurveDrivers/SweptProfile.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/Outline.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/Kernova/World.h"

namespace {

struct RoundColumnTest : testing::Test {
    ADocument project;
    TempFile file;
    Drawing building{&project};
    FamilySymbol* type = nullptr;
    Level *base = nullptr, *top = nullptr;

    RoundColumnTest() {
        drawFamily();
        change([&] {
            initStyleSettings(&project, UnitSystem::Metric);
            base = building.addLevel(0);
            building.addLevel(6);
            top = building.addLevel(10);
        });
        EXPECT_EQ(
            ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&project, file.path, nullptr, nullptr),
            Err_Success);
        claimReport("Uugh - could not find a preview-worthy view");
        type =
            project.getElementAs<FamilySymbol>(project.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass())[0]);
    }
    void drawFamily() {
        ADocument doc;
        initStyleSettings(&doc, UnitSystem::Metric);
        const Family* family = createFamilyOfCategory(&doc, OST_StructuralColumns, false);
        ASSERT_TRUE(family);
        World::changeIn(&doc, [&] {
            Drawing author(&doc);
            const auto* lower = doc.getElementAs<Level>(family->getDummyRefId(0));
            const auto* upper = doc.getElementAs<Level>(family->getDummyRefId(1));
            VarSketch* outline = author.draw(new VarSketch(&doc, author.addSketchPlane(lower)->getId()));
            for (double from : {0.0, M_PI})
                outline->addCurve(
                    Owner<GCurve>(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 0.25, from, from + M_PI)));
            ExtrusionElem* shaft = ExtrusionElem::create(&doc, outline, 0, upper->getElevation());
            const GeomRef end(shaft->getId(), shaft->getEndFaceId(1));
            LinearConstraint::create(&doc, {Drawing::refTo(upper), end}, {0, 0, 1}, {0, 1, 0})
                ->setSegLocked(author.evaluator, 0, true);
        });
        ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    }
    template <class Work>
    void change(Work work) {
        EXPECT_EQ(World::changeIn(&project, work), Err_Success);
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
    static void expectHeights(const FamilyInstance* column, double from, double to) {
        Outline box;
        ASSERT_TRUE(column->getBBox(&box));
        EXPECT_NEAR(box.getMin().z, from, 1e-6);
        EXPECT_NEAR(box.getMax().z, to, 1e-6);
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
