/*
 * Checks how structural columns appear in plan views, both as a cut solid and as a coarse symbol.
 * The second test authors a family in its own document, saves it, loads it into the project and
 * places it along a slanted axis. It then dimensions the symbol's centre from two fixed planes, so
 * that moving the column or the cut shows up as changed dimension values.
 */
#include "Inkwell/ViewPicture.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Pictal/FamElemVisibility.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Views/DBView.h"
#include "tests/support/ColumnFamily.h"

struct ColumnInPlanTest : ColumnProject {
    ColumnInPlanTest() : ColumnProject(ColumnFamily{0.5}, 0, 8) {}
};

TEST_F(ColumnInPlanTest, ColumnIsCutInPlan) {
    DBViewPlan* plan = nullptr;
    change([&] {
        ColumnFamily::place(&building, type, {2, 3, 0}, base, top);
        plan = building.draw(new DBViewPlan(&project, ElementId(), base->getId()));
    });
    // The column is 0.5 square, so the cut area is 0.5 * 0.5 = 0.25.
    EXPECT_NEAR(ViewPicture(plan).getCutArea(), 0.25, 1e-6);
}

// In coarse plans it is a symbol, with a cross in its centre at the height of the cut.
TEST_F(ColumnInPlanTest, LeaningColumnIsDimensionedToItsSymbolsCentre) {
    const TempFile file;
    const AString path = (file.folder + "/leaning").c_str();
    {
        // The inner scope ends this document's life before the project loads the saved file.
        ADocument doc;
        initStyleSettings(&doc, UnitSystem::Metric);
        ASSERT_TRUE(createFamilyOfCategory(&doc, OST_StructuralColumns, false));
        World::changeIn(&doc, [&] {
            drawPost(&doc, 0.5);
            Drawing author(&doc);
            const SketchPlane* floor = author.addSketchPlane(author.addPlane(2, 0));
            using Bit = FamElemVisibility::Bit;
            // These are two opposite edges of the 0.5 square post, at y = -0.25 and y = 0.25.
            for (const double side : {-0.25, 0.25}) {
                CurveElem* line = CurveElem::create(&doc, Owner<GCurve>(new GLine({-0.25, side, 0}, {0.25, side, 0})),
                                                    floor->getId(), CurveElem::Type::Detail);
                line->getFamilyHelper()->setFamElemVisibility(FamElemVisibility(unsigned(Bit::Plan | Bit::Coarse)),
                                                              true);
            }
        });
        ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    }
    const FamilySymbol* leaning = loadFamily(&project, path);
    DBViewPlan* plan = nullptr;
    const RefPlane* zeros[2] = {};
    FamilyInstance* column = nullptr;
    change([&] {
        plan = building.draw(new DBViewPlan(&project, ElementId(), base->getId()));
        // The family's symbol lines are set visible for coarse plans, so the view has to be at
        // that level.
        plan->setViewDetailLevel(ViewDetailLevel::Coarse);
        for (const int axis : {0, 1})
            zeros[axis] = building.addPlane(axis, 0);
        // The axis runs from x = 2 to x = 6 over a height of 8 while y stays 3, so x grows by 0.5
        // for each unit of height.
        column = building.draw(FamilyInstance::create(&project, new GLine({2, 3, 0}, {6, 3, 8}), leaning->getId(),
                                                      StructuralType::Column));
        column->setRefId(0, base->getId());
        column->setRefId(1, top->getId());
    });
    const LinearConstraint* dimensions[2] = {};
    // Picks one line of the cross by its tags, turns the pick into a reference and dimensions it
    // from the zero plane of that axis. The direction is (1, 0, 0) for axis 0 and (0, 1, 0) for
    // axis 1.
    const auto measure = [&](int axis, ElementId view) {
        Pick line(column->getId());
        line.pushTag(200000);
        line.pushTag(axis);  // the type's own axes are rotated by 90 degrees
        GeomRef ref;
        EXPECT_TRUE(column->convertPickToGeomRef(line, &ref));
        change([&] {
            dimensions[axis] = LinearConstraint::create(&project, {Drawing::refTo(zeros[axis]), ref},
                                                        {1.0 - axis, double(axis), 0}, {0, 0, 1}, ElementId(), view);
        });
    };
    // This has to run before the loop, which overwrites the same slot with the dimension made in
    // the plan.
    measure(0, ElementId());
    EXPECT_FALSE(dimensions[0]) << "it is only there in the plan";
    for (const int axis : {0, 1})
        measure(axis, plan->getId());
    ASSERT_TRUE(dimensions[0] && dimensions[1]);
    // At height 4 the axis is at x = 2 + 4 * 0.5 = 4, while y is 3 at every height.
    EXPECT_NEAR(building.valueOf(dimensions[0]), 4, 1e-6);
    EXPECT_NEAR(building.valueOf(dimensions[1]), 3, 1e-6);
    // The existing dimensions must follow the column: 4 + 1 = 5 and 3 + 2 = 5.
    change([&] { Drawing::move(column, {1, 2, 0}); });
    EXPECT_NEAR(building.valueOf(dimensions[0]), 5, 1e-6);
    EXPECT_NEAR(building.valueOf(dimensions[1]), 5, 1e-6);
    change([&] { plan->setCutPlaneOffset(2); });
    // The moved axis starts at x = 3, so a cut at height 2 gives 3 + 2 * 0.5 = 4. Only the
    // dimension along the lean can show this change.
    EXPECT_NEAR(building.valueOf(dimensions[0]), 4, 1e-6) << "it leans back there";
}
