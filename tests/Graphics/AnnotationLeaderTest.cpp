// Leaders that point at a symbol end at the midpoint of its closer side.
#include "Kernova/Sketches/CurveElem.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Helpers/LeaderHelper.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Graphics/FamilyProject.h"

namespace {

using AnnotationLeaderTest = FamilyProject;

TEST_F(AnnotationLeaderTest, LeadersEndAtTheNearerSideOfASymbol) {
    const FamilySymbol* type = addFamily("Mark", OST_GenericAnnotation, [&](Family* family) {
        family->setIsModel(false);
        const ElementId plane = addSketchPlane(addLevel(0))->getId();
        // The outline is 4 wide and 2 high around the family's origin. Placed at (10, 5), its left
        // and right sides lie at x = 8 and x = 12, with midpoints (8, 5) and (12, 5).
        const XYZ corners[] = {{-2, -1, 0}, {2, -1, 0}, {2, 1, 0}, {-2, 1, 0}};
        for (int i = 0; i < 4; ++i)
            CurveElem::create(&doc, Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])), plane,
                              CurveElem::Type::Detail);
    });
    FamilyInstance* mark = place(type, {10, 5, 0});
    DBView* plan = nullptr;
    change([&] {
        plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        mark->setOwnerDBView(plan);
    });
    const LeaderHelper* helper = mark->getLeaderHelper();
    XYZ left, right, nearest;
    // Without a point to aim from, the helper still has to choose a side, and the check on left.x
    // below pins that choice to the left one.
    ASSERT_EQ(helper->getLeaderAttachPoint(nullptr, &left, plan->getId()), Err_Success);
    const XYZ fromRight(100, 5, 0), fromLeft(-100, 5, 0);
    ASSERT_EQ(helper->getLeaderAttachPoint(&fromRight, &right, plan->getId()), Err_Success);
    EXPECT_LT(left.x, 10);
    // Averaging the two ends must give the insertion point, as with 8 and 12 giving 10. This also
    // fails if both calls return the same side.
    EXPECT_TRUE(vecAlmostEqual(0.5 * (left + right), {10, 5, 0}));
    // An invalid view id still yields the attach point, but it also raises the report claimed
    // below.
    ASSERT_EQ(helper->getLeaderAttachPoint(&fromLeft, &nearest, ElementId()), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(nearest, left));
    EXPECT_TRUE(claimReport("Caller did not supply workable a pDBView."));

    const FamilyInstance* block = place(addFamily("Block", OST_Furniture,
                                                  [&](Family*) {
                                                      addBlock({0, 0, 0}, {1, 1, 1});
                                                  }),
                                        {0, 0, 0});
    // A furniture block has no such attach point, even with a valid view.
    EXPECT_EQ(block->getLeaderHelper()->getLeaderAttachPoint(nullptr, &nearest, plan->getId()), Err_Failure);
    claimReport("Caller did not supply workable a pDBView.");
}

}  // namespace
