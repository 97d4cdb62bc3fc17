// Elements whose solids meet: one is cut by the other, or the younger one gives way.
#include "Wallix/BasicWallType.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/DLLAccess_Wallix.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "tests/Kernova/World.h"

namespace {

// A wall that goes up through a floor.
struct PairCutTest : World {
    VWall* wall = nullptr;
    Floor* floor = nullptr;
    PairCutTest() {
        change([&] {
            const ElementId type = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
            wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 5, 0}, {10, 5, 0}), type, addLevel(0)->getId(), 10);
            floor = Floor::create(
                &doc, type, addSketch(addSketchPlane(addLevel(4)), {{0, 0, 4}, {10, 0, 4}, {10, 9, 4}, {0, 9, 4}}));
        });
    }
};

TEST_F(PairCutTest, OneElementIsCutByTheOtherUntilThatGoes) {
    DLLAccess_Wallix* hosts = DLLAccess_Wallix::getInstance();
    change([&] {
        EXPECT_EQ(hosts->addCutBetween(wall, floor), Err_Success);
        EXPECT_NE(hosts->addCutBetween(floor, wall), Err_Success);
        EXPECT_NE(hosts->addCutBetween(wall, wall), Err_Success);
    });
    EXPECT_NEAR(volumeOf(wall), 50 - 10 * 0.5 * 0.5, 1e-9);
    EXPECT_NEAR(volumeOf(floor), 45, 1e-9);
    change([&] { floor->setHeightAboveLevel(-3.75); });
    EXPECT_NEAR(volumeOf(wall), 50 - 10 * 0.5 * 0.25, 1e-9) << "the floor is half below the wall";
    change([&] { doc.deleteElementAndChildren(floor->getId()); });
    EXPECT_NEAR(volumeOf(wall), 50, 1e-9);
}

TEST_F(PairCutTest, OfTwoJoinedSolidsTheYoungerGivesWay) {
    change([&] { EXPECT_EQ(CleanPairGStep::addCleanPair(floor, wall), Err_Success); });
    EXPECT_NEAR(volumeOf(wall), 50, 1e-9);
    EXPECT_NEAR(volumeOf(floor), 45 - 10 * 0.5 * 0.5, 1e-9);
    EXPECT_TRUE(CleanPairGStep::cleaningWith(wall, floor->getId()));
    change([&] { EXPECT_TRUE(CleanPairGStep::removeCleanPair(wall, floor)); });
    EXPECT_NEAR(volumeOf(floor), 45, 1e-9);
}

}  // namespace
