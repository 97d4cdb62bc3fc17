#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ViewPicture.h"
#include "tests/support/ColumnFamily.h"

struct ColumnInPlanTest : ColumnProject {
    ColumnInPlanTest() : ColumnProject(ColumnFamily{0.5}, 0, 8) {}
};

TEST_F(ColumnInPlanTest, IsDrawnCut) {
    DBViewPlan* plan = nullptr;
    change([&] {
        ColumnFamily::place(&building, type, {2, 3, 0}, base, top);
        plan = building.draw(new DBViewPlan(&project, ElementId(), base->getId()));
    });
    EXPECT_NEAR(ViewPicture(plan).getCutArea(), 0.25, 1e-6);
}
