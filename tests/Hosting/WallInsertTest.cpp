// Doors cut openings in their walls and move with them.
#include "Formex/Plane.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "tests/Instances/DoorWorld.h"

namespace {

using WallInsertTest = DoorWorld;

// Puts doors into straight walls, edits either of them and checks what the wall has lost and where
// the door stands. The wall's solid shows the opening by its volume or its edges, the door's
// transform shows the position, and the document's list of shown failures tells of doors that no
// longer cut. Edits run inside change, and placing a door is a step of its own, so the number of
// undo calls must match the steps being taken back.
TEST_F(WallInsertTest, ADoorCutsItsWallAndMovesWithIt) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    const double whole = wall->getGeometry()->computeVolume();
    const FamilyInstance* door = place({4, 0, 0}, wall);
    // The jambs lie 0.45 to either side of a door, as the test of moves within a wall measures, so
    // 0.567 is a width of 0.9 times 0.63 for height and thickness together.
    EXPECT_NEAR(whole - wall->getGeometry()->computeVolume(), 0.567, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(door->getTrf().getOrigin(), XYZ(4, 0, 0)));
    // The faces are asked for anew at each call, because flipping the door must return the same
    // two faces in the opposite order.
    const auto getFaceIds = [&] {
        Arr<const Face*> faces;
        EXPECT_EQ(door->getInsertionFacesForHost(wall, nullptr, &faces, nullptr), Err_Success);
        return std::pair(faces[0]->getIndex(), faces[1]->getIndex());
    };
    const auto [front, back] = getFaceIds();
    EXPECT_NE(front, back);
    change([&] { const_cast<FamilyInstance*>(door)->flipY(); });
    EXPECT_EQ(getFaceIds(), std::pair(back, front));
    // Takes back the flip alone, so the move below starts from the door as it was placed.
    ASSERT_TRUE(doc.getTransactions().undo());

    const XYZ step(0, 2, 0);
    // The door isn't moved itself. It has to follow from (4, 0, 0) to (4, 2, 0), and its opening
    // with it.
    change([&] { wall->move(step.data(), nullptr); });
    EXPECT_TRUE(vecAlmostEqual(door->getTrf().getOrigin(), XYZ(4, 2, 0)));
    EXPECT_NEAR(whole - wall->getGeometry()->computeVolume(), 0.567, 1e-9);
    // The first undo takes back the wall's move and the second the placing of the door, which
    // leaves the wall without an opening.
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(wall->getGeometry()->computeVolume(), whole, 1e-9);
}

TEST_F(WallInsertTest, MovingDoorsToAnotherWallClosesTheOldOpening) {
    VWall *first = nullptr, *second = nullptr;
    change([&] {
        first = addWall({0, 0, 0}, {10, 0, 0});
        second = addWall({0, 5, 0}, {10, 5, 0});
    });
    FamilyInstance* door = place({4, 0, 0}, first);
    // Measured on the second wall while it has no door. Both walls are built alike, so this is
    // also what the first one must return to.
    const double whole = second->getGeometry()->computeVolume();
    // The second argument is the distance along the new wall: 7.0 in a wall that starts at (0, 5)
    // puts the door at (7, 5).
    change([&] { door->changeHost(second->getId(), 7.0); });
    EXPECT_NEAR(first->getGeometry()->computeVolume(), whole, 1e-9);
    EXPECT_NEAR(whole - second->getGeometry()->computeVolume(), 0.567, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(door->getTrf().getOrigin(), XYZ(7, 5, 0)));
    change([&] { first->setHeightAboveLevel(0.24); });  // the first wall is on a plinth
    // The door starts in the second wall, goes up to the raised one and comes back down. Its
    // height must be taken from the new host each time, or 0.24 would be missing at first or left
    // over afterwards.
    for (const auto& [wall, due] : {std::pair(first, XYZ(7, 0, 0.24)), std::pair(second, XYZ(7, 5, 0))}) {
        change([&] { door->changeHost(wall->getId(), 7.0); });
        EXPECT_TRUE(vecAlmostEqual(door->getTrf().getOrigin(), due)) << due.y;
    }
}

TEST_F(WallInsertTest, DoorsFaceTheSameSideInAReversedWall) {
    VWall *first = nullptr, *second = nullptr, *across = nullptr, *mirrored = nullptr;
    change([&] {
        first = addWall({0, 0, 0}, {10, 0, 0});
        second = addWall({0, 5, 0}, {10, 5, 0});
        across = addWall({10, -5, 0}, {0, -5, 0});  // its exterior is on the opposite side
        mirrored = addWall({0, 9, 0}, {10, 9, 0});
    });
    FamilyInstance* door = place({4, 0, 0}, first);
    change([&] {
        // This plane crosses the wall at its middle, x = 5, and so exchanges its ends. The plane
        // of the next call contains the line y = 9 of the other wall and so exchanges its sides.
        EXPECT_EQ(mirrorElements(&doc, {first->getId()}, Plane({1, 0, 0}, {5, 0, 0})), Err_Success);
        EXPECT_EQ(mirrorElements(&doc, {mirrored->getId()}, Plane({0, 1, 0}, {0, 9, 0})), Err_Success);
    });
    // Read after the mirroring, so it is the direction that the moves from wall to wall have to
    // keep or reverse.
    const XYZ facing = door->getTrf().getY();
    const auto expectFacing = [&](const VWall* wall, const XYZ& due) {
        change([&] { door->changeHost(wall->getId(), 4); });
        EXPECT_TRUE(vecAlmostEqual(door->getTrf().getY(), due)) << wall->getCurve()->getEnd(0).y;
    };
    // The second wall comes before both reversed ones, so each of them is entered from a wall of
    // ordinary direction. The wall that was mirrored lengthwise counts as ordinary at the end.
    expectFacing(second, facing);
    expectFacing(across, -facing);
    expectFacing(second, facing);
    expectFacing(mirrored, -facing);
    expectFacing(first, facing);
}

// The opening follows the door, and the door stays in a wall.
TEST_F(WallInsertTest, ADoorCanBeMovedWithinItsWall) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    FamilyInstance* door = place({4, 0, 0}, wall);
    // Checks the door and its opening separately, since either could move without the other. An
    // edge counts as a jamb if its first vertex is 0.45 from x: for a door at 4 that is 3.55 or
    // 4.45, far from the wall's ends at 0 and 10.
    const auto expectAt = [&](double x) {
        EXPECT_TRUE(vecAlmostEqual(door->getTrf().getOrigin(), XYZ(x, 0, 0)));
        int numJambs = 0;
        const Geometry* solid = wall->getGeometry();
        for (int i = 0; i < solid->getNumEdges(); ++i)
            numJambs += std::fabs(std::fabs(solid->getEdge(i)->getVertex(0).x - x) - 0.45) < 1e-9;
        EXPECT_GT(numJambs, 0) << x;
    };
    expectAt(4);
    change([&] { door->changeHost(wall->getId(), 8.0); });
    expectAt(8);
    // Neither id gives the door a wall to go to. The change has to be reported, and the door stays
    // at 8 instead of going to 2.
    for (const ElementId none : {ElementId(999999), level->getId()}) {
        change([&] { door->changeHost(none, 2.0); });
        EXPECT_TRUE(claimReport("An insert keeps its host"));
        expectAt(8);
    }
}

TEST_F(WallInsertTest, ADoorIsDeletedOnlyWithItsOwnWall) {
    VWall *wall = nullptr, *behind = nullptr;
    const Level* upper = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {10, 0, 0});
        behind = addWall({0, 0.3, 0}, {10, 0.3, 0});
        upper = addLevel(1);
    });
    const double whole = wall->getGeometry()->computeVolume();
    FamilyInstance* door = place({4, 0, 0}, wall);
    // Ids are kept because the elements are deleted and brought back below, where they are looked
    // up again.
    const ElementId doorId = door->getId(), wallId = wall->getId();
    change([&] {
        // Ties the door to two more elements that it must outlive. The upper level is at 1 and the
        // elevation is -1, so the door still stands at height 0.
        door->addExtraHostId(behind->getId());
        door->setAssocLevelId(upper->getId());
        door->setElevation(-1);
    });
    const Trf place = door->getTrf();
    EXPECT_NEAR(place.getOrigin().z, 0, 1e-9);
    // Both are deleted in one step. The door has to drop the extra host and pass to the other
    // level without changing its place, although its elevation was measured from the deleted one.
    change([&] { doc.deleteElementsAndChildren(Arr<ElementId>{behind->getId(), upper->getId()}); });
    ASSERT_EQ(doc.getElement(doorId), door);
    EXPECT_TRUE(door->getExtraHostIds().empty());
    EXPECT_EQ(door->getAssocLevelId(), level->getId());
    EXPECT_TRUE(door->getTrf().isEqual(place));

    change([&] { doc.deleteElementAndChildren(wallId); });
    EXPECT_FALSE(doc.getElement(doorId));
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getElement(doorId));
    // Deleting in the other direction: the wall outlives its door and closes the opening.
    change([&] { doc.deleteElementAndChildren(doorId); });
    EXPECT_NEAR(doc.getElement(wallId)->getGeometry()->computeVolume(), whole, 1e-9);
}

TEST_F(WallInsertTest, ADoorThatLeavesItsWallIsReported) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    FamilyInstance* door = place({4, 0, 0}, wall);
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    const XYZ away(20, 0, 0);
    // Moves the door from x = 4 to x = 24, past the end of the wall at x = 10.
    change([&] { door->move(away.data(), nullptr); });
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("doesn't cut")) << doc.getFailures()->getShown()[0].text;
}

// The two sides of a wall are equivalent for a door unless a layer on one side wraps round it.
// The wall is shortened up to a partition that is thinner and lower.
TEST_F(WallInsertTest, ADoorBeyondANewCornerIsReported) {
    VWall* wall = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {10, 0, 0});
        VWall* partition = addWall({5, 0, 0}, {5, -8, 0});
        Drawing::changeType(partition, draw(new BasicWallType(&doc, 0.1, WallFunction::Interior))->getId());
        partition->setHeight(2.5);
        autoJoin(&doc, true, {});
    });
    place({8, 0, 0}, wall);
    // Placing and joining may have shown something already, and the count below is meant for the
    // shortening alone.
    doc.getFailures()->clearShown();
    // The wall now ends at x = 5, where the partition meets it, and the door at x = 8 has nothing
    // left to cut.
    change([&] { wall->getCurveDriverForWrite()->setLineEnd(wall, 1, {5, 0, 0}); });
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_EQ(doc.getFailures()->getShown()[0].id, CutFailures::InstanceNotCuttingAnything);
}

TEST_F(WallInsertTest, OppositeDoorsShareATypeUnlessLayersWrapThem) {
    VWall* wall = nullptr;
    change([&] {
        table->setIsHostBased(true);
        wall = addWall({0, 0, 0}, {10, 0, 0});
    });
    FamilyInstance *front = place({3, 0, 0}, wall), *back = place({7, 0, 0}, wall);
    // Both flips together amount to half a turn, so the two doors differ only in the side of the
    // wall they face.
    change([&] {
        back->flipX();
        back->flipY();
    });
    EXPECT_EQ(front->getComputedSymbolId(), back->getComputedSymbolId());
    change([&] {
        auto* layers = doc.getElementAs<HostObjAttr>(wallType);
        CompoundStructure structure = layers->getCompoundStructure();
        // The new outer layer takes its 0.1 from the layer that was first. With an unchanged
        // thickness, only the wrapping on one side can tell the doors apart.
        structure.getLayersForWrite()[0].m_width -= 0.1;  // keeps the total thickness
        structure.getLayersForWrite().insertAt(0, {.m_width = 0.1, .m_isCore = false});
        structure.setOpeningWrapping(LayerWrapping::Exterior);
        EXPECT_EQ(layers->setCompoundStructure(structure), Err_Success);
    });
    EXPECT_NE(front->getComputedSymbolId(), back->getComputedSymbolId());
    VWall* insideOut = nullptr;
    change([&] { insideOut = addWall({0, 20, 0}, {10, 20, 0}); });
    change([&] { insideOut->setFlipped(true); });
    // An unflipped door in a flipped wall meets the wrapped layer from the same side as a flipped
    // door in an ordinary wall, so it must get that door's type.
    EXPECT_EQ(place({3, 20, 0}, insideOut)->getComputedSymbolId(), back->getComputedSymbolId());
    // Four steps are taken back: the last door, the flip of its wall, that wall and the new
    // layers. The flips of the back door are older and stay.
    for (int i = 0; i < 4; ++i)
        ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(front->getComputedSymbolId(), back->getComputedSymbolId());
}

}  // namespace
