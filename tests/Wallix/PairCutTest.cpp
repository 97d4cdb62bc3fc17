// Elements with overlapping solids: either one cuts the other, or the younger one yields.
#include "Kernova/Forms/Opening.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/CutStructureWithPlaneGStep.h"
#include "Wallix/DLLAccess_Wallix.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "tests/Kernova/World.h"
#include "tests/support/TempFile.h"

namespace {

// A wall that passes through a floor.
struct PairCutTest : World {
    VWall* wall = nullptr;
    Floor* floor = nullptr;
    // The wall is 10 long, 0.5 thick and 10 high, so it holds 50. The floor is 10 by 9 by 0.5, so
    // it holds 45, and its solid hangs down from its sketch, from 3.5 to 4. They share 10 * 0.5 *
    // 0.5 = 2.5, the amount that the tests below look for.
    PairCutTest() {
        change([&] {
            const ElementId type = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
            wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 5, 0}, {10, 5, 0}), type, addLevel(0)->getId(), 10);
            floor = Floor::create(
                &doc, type, addSketch(addSketchPlane(addLevel(4)), {{0, 0, 4}, {10, 0, 4}, {10, 9, 4}, {0, 9, 4}}));
        });
    }
};

TEST_F(PairCutTest, CutLastsUntilTheCuttingElementIsDeleted) {
    DLLAccess_Wallix& hosts = DLLAccess_Wallix::getInstance();
    change([&] {
        EXPECT_EQ(hosts.addCutBetween(wall, floor), Err_Success);
        // Once the floor cuts the wall, the opposite cut is refused, and so is a cut of an element
        // by itself.
        EXPECT_NE(hosts.addCutBetween(floor, wall), Err_Success);
        EXPECT_NE(hosts.addCutBetween(wall, wall), Err_Success);
    });
    EXPECT_NEAR(volumeOf(wall), 50 - 10 * 0.5 * 0.5, 1e-9);
    EXPECT_NEAR(volumeOf(floor), 45, 1e-9);
    // The top of the floor goes from 4 to 0.25 and its underside to -0.25. Only the upper half
    // still meets the wall, which starts at 0, so the cut shrinks from 2.5 to 1.25.
    change([&] { floor->setHeightAboveLevel(-3.75); });
    EXPECT_NEAR(volumeOf(wall), 50 - 10 * 0.5 * 0.25, 1e-9) << "the floor is half below the wall";
    change([&] { doc.deleteElementAndChildren(floor->getId()); });
    EXPECT_NEAR(volumeOf(wall), 50, 1e-9);
}

// Each uses the state of the other one before cuts, even after the document is reopened.
TEST_F(PairCutTest, CutsAreTheSameAfterReopening) {
    change([&] {
        EXPECT_EQ(CutPairGStep::addCutPairStep(floor, wall->getId()), Err_Success);
        const SketchPlane* front = addSketchPlane(addPlane(1, 5));
        // The opening spans 2 to 5 in length and 1 to 8 in height, so the floor passes right
        // through it.
        Opening::create(&doc, wall->getId(), addSketch(front, {{2, 5, 1}, {5, 5, 1}, {5, 5, 8}, {2, 5, 8}}));
    });
    EXPECT_NEAR(volumeOf(wall), 50 - 3 * 7 * 0.5, 1e-9);
    // The floor loses the full 2.5, as if the wall had no opening. A wall with its opening would
    // take only 7 * 0.5 * 0.5 = 1.75.
    EXPECT_NEAR(volumeOf(floor), 45 - 10 * 0.5 * 0.5, 1e-9);
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    auto* sameFloor = opened->getElementAs<Floor>(floor->getId());
    Transaction transaction({}, opened.get(), AString("Lift"));
    // The floor now lies between 4.5 and 5, still within the wall and the height of the opening.
    // Moving it forces its cut to be computed again from what was loaded, so the same volume shows
    // that the uncut wall is still known.
    sameFloor->setHeightAboveLevel(1);
    EXPECT_EQ(transaction.commit(), Err_Success);
    EXPECT_NEAR(volumeOf(sameFloor), 45 - 10 * 0.5 * 0.5, 1e-9);
}

TEST_F(PairCutTest, MemberEndsAtAPlaneOrAnotherMember) {
    using Cut = CutStructureWithPlaneGStep;
    RefPlane* plane = nullptr;
    VWall* across = nullptr;
    change([&] {
        plane = addPlane(0, 8);
        // This wall is centred on x = 6 and 0.5 thick, so its faces are at 5.75 and 6.25.
        across = makeNewWall(WallClass::Basic, &doc, GLine({6, 1, 0}, {6, 9, 0}), wall->getTypeId(),
                             wall->getBaseLevelId(), 10);
        EXPECT_EQ(Cut::addCutStructureWithPlaneGStep(wall, plane->getId()), Err_Success);
        EXPECT_EQ(Cut::addCutStructureWithPlaneGStep(wall, wall->getId()), Err_InvalidInput);
    });
    EXPECT_NEAR(volumeOf(wall), 40, 1e-9);
    // The plane goes from x = 8 to x = 7, and the end of the wall follows it: 7 * 0.5 * 10 = 35.
    change([&] { move(plane, {-1, 0, 0}); });
    EXPECT_NEAR(volumeOf(wall), 35, 1e-9);
    change([&] { Cut::addCutStructureWithPlaneGStep(wall, across->getId(), true, 0); });
    // Both cuts apply together. What remains is the piece between the far face of the other wall,
    // at 6.25, and the plane at 7, which is 0.75 long.
    EXPECT_NEAR(volumeOf(wall), (7 - 6.25) * 5, 1e-9);
    change([&] { Cut::split(floor, wall); });
    EXPECT_EQ(Cut::getAllCutStructureWithPlaneGSteps(wall).size(), 1);
    // The step that is left must be the one with the plane, as the wall reaches to x = 7 again.
    EXPECT_NEAR(volumeOf(wall), 35, 1e-9);
    change([&] { doc.deleteElementAndChildren(plane->getId()); });
    EXPECT_NEAR(volumeOf(wall), 50, 1e-9);
}

TEST_F(PairCutTest, YoungerOfTwoJoinedSolidsIsCut) {
    change([&] { EXPECT_EQ(CleanPairGStep::addCleanPair(floor, wall), Err_Success); });
    EXPECT_NEAR(volumeOf(wall), 50, 1e-9);
    // The floor was created after the wall, so it is the one that loses the shared 2.5.
    EXPECT_NEAR(volumeOf(floor), 45 - 10 * 0.5 * 0.5, 1e-9);
    EXPECT_TRUE(CleanPairGStep::cleaningWith(wall, floor->getId()));
    bool disjoint = false;
    EXPECT_EQ(CleanPairGStep::areGRepsDisjoint(wall, floor, &disjoint), Err_Success);
    EXPECT_TRUE(disjoint) << "they share no place any more";
    // The pair was added as floor and wall but is removed as wall and floor: the order of the two
    // does not matter here.
    change([&] { EXPECT_TRUE(CleanPairGStep::removeCleanPair(wall, floor)); });
    EXPECT_NEAR(volumeOf(floor), 45, 1e-9);
    EXPECT_EQ(CleanPairGStep::areGRepsDisjoint(wall, floor, &disjoint), Err_Success);
    EXPECT_FALSE(disjoint);
}

// Otherwise, both would lose the shared volume.
TEST_F(PairCutTest, ExplicitCutReplacesTheJoin) {
    const auto expectVolumes = [&](double ofWall, double ofFloor) {
        EXPECT_NEAR(volumeOf(wall), ofWall, 1e-9);
        EXPECT_NEAR(volumeOf(floor), ofFloor, 1e-9);
    };
    change([&] { EXPECT_EQ(CleanPairGStep::addCleanPair(floor, wall), Err_Success); });
    expectVolumes(50, 42.5);
    // This cut goes against the join, in which the floor yields. If both applied, the volumes
    // would be 47.5 and 42.5, and the shared 2.5 would belong to neither.
    change([&] { EXPECT_EQ(CutPairGStep::addCutPairStep(wall, floor->getId()), Err_Success); });
    expectVolumes(47.5, 45);
    change([&] { EXPECT_TRUE(CutPairGStep::removeCutPairStep(wall, floor->getId())); });
    // The join was only overruled, not removed, so it takes effect again once the explicit cut is
    // gone.
    expectVolumes(50, 42.5);
}

TEST_F(PairCutTest, ElementThatWouldVanishStaysWholeWithAWarning) {
    const Floor* within = nullptr;
    change([&] {
        const SketchPlane* plane = addSketchPlane(addLevel(2));
        const ElementId type = floor->getTypeId();
        // This small floor is 1 by 0.2 by 0.5. It lies between 4.9 and 5.1 in y, inside the wall's
        // 4.75 to 5.25, so the wall would take away all of it.
        within = Floor::create(&doc, type, addSketch(plane, {{2, 4.9, 2}, {3, 4.9, 2}, {3, 5.1, 2}, {2, 5.1, 2}}));
    });
    change(
        [&] { EXPECT_EQ(CutPairGStep::addCutPairStep(doc.getElement(within->getId()), wall->getId()), Err_Success); });
    EXPECT_NEAR(volumeOf(within), 0.1, 1e-9);
    // This has to stop the test when it fails, because the next line reads the first entry.
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1);
    EXPECT_NE(doc.getFailures()->getShown()[0].text.str().find("nothing would be left"), std::string::npos);
}

}  // namespace
