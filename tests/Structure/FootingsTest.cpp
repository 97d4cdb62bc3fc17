// Footings stay under their columns.
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Instances/InstanceEnumerations.h"
#include "Kernova/Datums/Grid.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "tests/FramingEnds/FramedHall.h"
#include "tests/support/DrawnFamily.h"

namespace {

// Footings of 2 x 2 x 1 with their tops at 0, and posts of 0.5 on them.
struct FootingsTest : FramedHall {
    // The extrusion reaches from -1 up to the sketch plane at 0, so the family's origin is the
    // centre of the top face. A footing placed at a point therefore has its top centre there,
    // which is what expectAt measures.
    const FamilySymbol* block = loadDrawnFamily(&project, "Block", OST_StructuralFoundation, [](ADocument* drawn) {
        Drawing author(drawn);
        ExtrusionElem::create(drawn,
                              author.addSketch(author.addSketchPlane(author.addPlane(2, 0)),
                                               {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}}),
                              -1, 0);
    });
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    FamilyInstance* drawFooting(const XYZ& at) {
        FamilyInstance* footing = nullptr;
        change([&] { footing = asKindOf<FamilyInstance>(building.place(block, at)); });
        return footing;
    }
    // Takes the middle of the bounding box in x and y and its upper side in z. The box stays
    // centred only while the footing isn't turned off its own symmetry. A failed ASSERT leaves
    // this helper, not the test that called it.
    static void expectAt(const FamilyInstance* footing, const XYZ& at, const char* what) {
        Outline box;
        ASSERT_TRUE(footing->getBBox(&box));
        const XYZ top(0.5 * (box.getMin().x + box.getMax().x), 0.5 * (box.getMin().y + box.getMax().y), box.getMax().z);
        EXPECT_TRUE(vecAlmostEqual(top, at, 1e-6)) << what << ": " << top.x << ' ' << top.y << ' ' << top.z;
    }
};

TEST_F(FootingsTest, FootingFollowsItsColumn) {
    FamilyInstance* footing = drawFooting({10, 0, 0});
    FamilyInstance* other = drawFooting({20, 5, 0});
    // The other footing spans x from 19 to 21, so the columns at 20.5 and 19.5 both stand on it.
    FamilyInstance *column = drawColumn(post, {10, 0, 0}), *next = drawColumn(post, {20.5, 5, 0});
    drawColumn(post, {19.5, 5, 0});  // two on one footing
    const Grid* grid = nullptr;
    // The grid line runs through the first column at x = 10, which lets the column follow the grid
    // later.
    change([&] { grid = building.draw(new Grid(&project, {10, -5, 0}, {10, 3, 0}, "A")); });
    move(column, {1, 2, 0});
    expectAt(footing, {11, 2, 0}, "moved");
    // Brings the column back onto the grid line at x = 10, so that moving the line by 3 leads to
    // 13.
    ASSERT_TRUE(project.getTransactions().undo());
    move(grid, {3, 0, 0});
    expectAt(footing, {13, 0, 0}, "with its grid line");
    change([&] {
        // Both ids are in one call, so the footing must move by 1 in total, from 13 to 14, and not
        // once more for its column.
        EXPECT_EQ(transformElements(&project, {column->getId(), footing->getId()}, Trf::translation({1, 0, 0})),
                  Err_Success);
    });
    expectAt(footing, {14, 0, 0}, "both");
    set(column, FAMILY_BASE_LEVEL_OFFSET_PARAM, -2);
    expectAt(footing, {14, 0, -2}, "a longer column");
    // The offset of -2 still applies on top of the level's new elevation: 1 - 2 = -1.
    change([&] { EXPECT_EQ(ground->setElevation_(1), Err_Success); });
    expectAt(footing, {14, 0, -1}, "with their level");
    move(next, {0.25, 0, 0});
    // In x the footing stays at 20, because its second column stood still; z is 1 from the raised
    // level.
    expectAt(other, {20, 5, 1}, "one of two has moved");
}

TEST_F(FootingsTest, FootingMovesOnceWhenColumnAndLevelMove) {
    const FamilyInstance *footing = drawFooting({10, 0, 0}), *column = drawColumn(post, {10, 0, 0});
    change([&] {
        // The level changes between two moves of the column, so the footing has to end at the sum
        // of the three: x 10 + 1, y 2 + 2, z 1. Following any of them twice would overshoot.
        transformElements(&project, {column->getId()}, Trf::translation({1, 2, 0}));
        ground->setElevation_(1);
        transformElements(&project, {column->getId()}, Trf::translation({0, 2, 0}));
    });
    expectAt(footing, {11, 4, 1}, "after all three");
    ASSERT_TRUE(project.getTransactions().undo());
    expectAt(footing, {10, 0, 0}, "undone");
    ASSERT_TRUE(project.getTransactions().redo());
    expectAt(footing, {11, 4, 1}, "done again");
}

TEST_F(FootingsTest, AFootingGoesAlongAlsoWhenTheSameChangeMakesSomethingTemporary) {
    const FamilyInstance *footing = drawFooting({10, 0, 0}), *column = drawColumn(post, {10, 0, 0});
    change([&] {
        Grid* line = building.draw(new Grid(&project, {50, -5, 0}, {50, 3, 0}, "A"));
        transformElements(&project, {column->getId()}, Trf::translation({1, 2, 0}));
        // The grid becomes transient after the column has moved but before the change ends, and
        // the footing must still arrive.
        line->makeTransient(&project);
    });
    expectAt(footing, {11, 2, 0}, "moved");
}

TEST_F(FootingsTest, AFootingStaysOnItsSideOfAMirroredColumn) {
    FamilyInstance *footing = drawFooting({10.3, 0.2, 0}), *column = drawColumn(post, {10, 0, 0});
    // Only the column is passed. The plane x = 20 takes it from 10 to 30 and the footing from 10.3
    // to 29.7; a plain shift by 20 would leave the footing on the wrong side, at 30.3.
    change([&] { EXPECT_EQ(mirrorElements(&project, {column->getId()}, Plane({1, 0, 0}, {20, 0, 0})), Err_Success); });
    expectAt(footing, {29.7, 0.2, 0}, "mirrored");
}

TEST_F(FootingsTest, FootingFollowsItsColumnInEveryGroup) {
    FamilyInstance *footing = drawFooting({0, 0, 0}), *column = drawColumn(post, {0, 0, 0});
    ElementGroup *first = nullptr, *second = nullptr;
    change([&] { first = ElementGroup::create(&project, {footing->getId(), column->getId()}, "Support"); });
    change([&] { second = first->place(Trf::translation({0, 20, 0})); });
    change([&] {
        // The move has to lie between beginModification and finishModification, so that it counts
        // as an edit of the group and reaches its other placement.
        EXPECT_EQ(first->beginModification(), Err_Success);
        EXPECT_EQ(transformElements(&project, {column->getId()}, Trf::translation({3, 0, 0})), Err_Success);
        EXPECT_EQ(first->finishModification(), Err_Success);
    });
    expectAt(footing, {3, 0, 0}, "first");
    // Members have the same index in both placements, so the index of the first footing finds its
    // counterpart in the second.
    const ElementId other = second->getMembers().at(first->getGroupHelper()->getMemberIndex(footing->getId()));
    expectAt(project.getElementAs<FamilyInstance>(other), {3, 20, 0}, "second");
}

}  // namespace
