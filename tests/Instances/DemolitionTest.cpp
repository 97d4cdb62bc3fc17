// Walls go, and take along what cannot do without them.
#include "Pictal/Pick.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "tests/Instances/DoorWorld.h"

namespace {

// A door with a handle, through a wall and another one behind it.
struct DemolitionTest : InsertWorld {
    VWall *front = nullptr, *behind = nullptr;
    FamilyInstance* door = nullptr;
    double whole = 0;

    DemolitionTest() : InsertWorld(OST_Doors, "900 x 2100", {-0.45, 0, 0}, {0.45, 0, 2.1}, 0.0, true) {
        change([&] {
            front = addWall({0, 0, 0}, {10, 0, 0});
            behind = addWall({0, 0.3, 0}, {10, 0.3, 0});
        });
        whole = behind->getGeometry()->computeVolume();
        door = place({4, 0, 0}, front);
        change([&] { door->addExtraHostId(behind->getId()); });
    }
    bool undo() { return doc.getTransactions().undo(); }
};

TEST_F(DemolitionTest, ADoorStaysWithTheWallThatIsLeftAndItsHandleWithTheDoor) {
    ASSERT_EQ(door->getSubInstTable().size(), 1u);
    const ElementId handle = door->getSubInstTable().begin()->first, doorId = door->getId();
    EXPECT_NEAR(whole - behind->getGeometry()->computeVolume(), 0.567, 1e-9);
    change([&] {
        EXPECT_EQ(deletePicks(&doc, {doc.getElement(handle)->getWholeElementPick()}), Err_Forbidden);
        EXPECT_TRUE(doc.getElement(handle));
    });

    change([&] { EXPECT_EQ(deletePicks(&doc, {behind->getWholeElementPick()}), Err_Success); });
    EXPECT_EQ(door->getHostId(), front->getId());
    EXPECT_FALSE(door->isMultiHost());
    EXPECT_TRUE(doc.getElement(handle));
    expectSamePlacesInFile(doc);
    ASSERT_TRUE(undo());
    EXPECT_TRUE(door->isMultiHost());

    change([&] { EXPECT_EQ(deletePicks(&doc, {front->getWholeElementPick()}), Err_Success); });
    EXPECT_FALSE(doc.getElement(doorId));
    EXPECT_FALSE(doc.getElement(handle));
    EXPECT_NEAR(behind->getGeometry()->computeVolume(), whole, 1e-9);
    ASSERT_TRUE(undo());
    EXPECT_TRUE(doc.getElement(handle));
    EXPECT_NEAR(whole - behind->getGeometry()->computeVolume(), 0.567, 1e-9);
}

}  // namespace
