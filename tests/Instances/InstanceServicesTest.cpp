// What tags, rooms and exporters in other modules can query about a door and its wall.
#include "Annora/IndependentTag.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Exceptions.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Helpers/DesignPropertyManager.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/Viewer.h"
#include "Wallix/HostElementQuestion.h"
#include "tests/Instances/DoorWorld.h"

// Queries a door and its wall the way tags, rooms, views and building systems do, and checks both
// the answers and the refusals for elements of the wrong kind. The class at the top names a
// component "Supply 1" and is used only by the test that lets another module supply the names. The
// other tests share a fixture that draws a wall and a plan of its level, then places the door in
// the wall.
class SupplyProperties : public DesignPropertyManager {
    A_CLASS(SupplyProperties)
public:
    void getName(AString* name) const override { *name = "Supply 1"; }
};
A_CLASS_DEF(SupplyProperties, DesignPropertyManager, A_CREATE)
A_FIELDS(SupplyProperties, 1)

namespace {

struct InstanceServicesTest : DoorWorld {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    VWall* wall = nullptr;
    FamilyInstance* door = nullptr;
    DBViewPlan* plan = nullptr;

    InstanceServicesTest() {
        change([&] {
            wall = addWall({0, 0, 0}, {10, 0, 0});
            plan = draw(new DBViewPlan(&doc, ElementId(), level->getId()));
        });
        door = place({4, 0, 0}, wall);
    }
};

// At 1:100, a distance of 0.01 on paper is 1 in the model.
TEST_F(InstanceServicesTest, DoorTagsArePlacedBesideTheWall) {
    const HostOrLinkElementId id(door->getId());
    XYZ head;
    ASSERT_EQ(module->getDefHeadPosForDoorWindowTag(&doc, id, plan, &head, false, 0), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(head, {4, 0, head.z})) << head.x << ' ' << head.y;
    // The offset is given on paper: 0.01 times 100 moves the head 1 away from the wall line, from
    // y 0 to y 1.
    ASSERT_EQ(module->getDefHeadPosForDoorWindowTag(&doc, id, plan, &head, true, 0.01), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(head, {4, 1, head.z})) << head.x << ' ' << head.y;
    EXPECT_EQ(module->getDefHeadPosForDoorWindowTag(&doc, HostOrLinkElementId(wall->getId()), plan, &head, true, 0),
              Err_NotApplicable);
    // The head still held the position from the successful call, so a null vector shows that a
    // refusal resets it.
    EXPECT_TRUE(vecIsNull(head));
    XYZ reached;
    module->getModelTestPointForIndependentTag(plan, door, {9, 9, 7}, &reached);
    // The x comes from the door and the z from the point that was passed in; the y is left open.
    EXPECT_TRUE(vecAlmostEqual(reached, {4, reached.y, 7})) << reached.x << ' ' << reached.z;
    EXPECT_THROW(module->getTagTextForIndependentTag(nullptr), InvalidOperationException);
}

TEST_F(InstanceServicesTest, OtherModulesCanQueryTheKindOfAnElement) {
    // Depends on the order of the enumeration: the wall answers yes up to and including
    // TakesInserts and no to the questions after it.
    for (int question = 0; question <= HostElementQuestion::IsCurtainWall; ++question) {
        EXPECT_EQ(module->testHostElementKind(wall, question), question <= HostElementQuestion::TakesInserts)
            << question;
        EXPECT_FALSE(module->testHostElementKind(door, question)) << question;
    }
    EXPECT_FALSE(module->testHostElementKind(wall, 8));
    EXPECT_TRUE(claimReport("Not implemented"));
    XYZ origin;
    EXPECT_TRUE(module->getInstanceOrigin(door, &origin));
    EXPECT_NEAR(origin.x, 4, 1e-9);
    EXPECT_FALSE(module->getInstanceOrigin(wall, &origin));
    // Starts with a value so that the last check shows that a failed call clears it.
    ElementId category(7);
    EXPECT_EQ(module->getTagFamilyCategoryId(&doc, type->getId(), &category), Err_Failure) << "a door is no tag";
    EXPECT_TRUE(claimReport("tag family is model family!"));
    EXPECT_FALSE(category.isValid());
}

TEST_F(InstanceServicesTest, BuildingSystemsCanNameTheirComponents) {
    struct Systems : DLLAccess_Ductory {
        DesignPropertyManager* createDesignPropertyManager(Element*) const override { return new SupplyProperties; }
    };
    AString name;
    EXPECT_EQ(door->getName(&name), "900 x 2100");
    // Nothing uses this object directly; its existence makes the next door get its name from the
    // property manager. The first name is therefore read before it is created.
    const Systems systems;
    EXPECT_EQ(place({8, 0, 0}, wall)->getName(&name), "Supply 1");
}

TEST_F(InstanceServicesTest, SwappingADoorsRoomsDoesNotFlipIt) {
    // A copy, so it keeps the placement from before the change for the comparison.
    const Trf before = door->getTrf();
    change([&] { EXPECT_EQ(module->flipFromToRoomIfPossible(door), Err_Success); });
    EXPECT_TRUE(door->getTrf().isEqual(before));
    EXPECT_TRUE(door->flippedFromToRoom());
    EXPECT_EQ(module->flipFromToRoomIfPossible(wall), Err_Failure);
}

TEST_F(InstanceServicesTest, CurveCrossingsWithTheCutPlaneAreFound) {
    const double height = plan->getCutPlaneElev_();
    // The first line crosses the plane upwards and counts as along, the second downwards and
    // counts as against. The slanted line is ignored, and the last one ends at -8, before it
    // reaches the plane.
    Arr<XYZ> along, against;
    for (const GLine& line : {GLine({1, 1, -9}, {1, 1, 9}), GLine({2, 2, 9}, {2, 2, -9}), GLine({0, 0, -9}, {9, 0, 9}),
                              GLine({3, 3, -9}, {3, 3, -8})})
        module->getCutPlaneCrossingsOfCurve(plan, &line, &along, &against, door);
    ASSERT_EQ(along.size(), 1);
    // The expected point lies 1 below the cut plane and not on it.
    EXPECT_TRUE(vecAlmostEqual(along[0], {1, 1, height - 1}));
    ASSERT_EQ(against.size(), 1);
    EXPECT_TRUE(vecAlmostEqual(against[0], {2, 2, height - 1}));

    DBViewSection* section = nullptr;
    change([&] {
        section = draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
        const XYZ origin, right(1, 0, 0), up(0, 0, 1);
        // Right (1, 0, 0) and up (0, 0, 1) give a normal of (0, -1, 0), so the line below, which
        // runs towards positive y, counts as against.
        section->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
        section->getViewerForWrite()->setBoundOffset(2, 0, -3);  // limits the depth of the view
    });
    const GLine line({5, -9, 5}, {5, 9, 5});
    module->getCutPlaneCrossingsOfCurve(section, &line, &along, &against, door);
    // Results are appended: entry 0 is still the one from the plan, and entry 1 is the new
    // crossing, at y 1 where the section plane passes through y 0.
    ASSERT_EQ(against.size(), 2);
    EXPECT_TRUE(vecAlmostEqual(against[1], {5, 1, 5}));
}

}  // namespace
