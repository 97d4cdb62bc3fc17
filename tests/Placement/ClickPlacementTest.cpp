// Components clicked into a view get a host, a height and a facing.
#include "Pictal/GArc.h"
#include "Placement/InsertableInstCreator.h"
#include "Wallix/HostInfill.h"
#include "app/house/PlacementTool.h"
#include "tests/Instances/DoorWorld.h"
#include "tests/support/Phases.h"

namespace {

// A window 2 wide and 1.2 high, with its sill at 0.9. The walls are on a level at 3; the second wall continues the
// first.
struct ClickedWindowTest : InsertWorld {
    // Pointers into doc. Whatever is checked in a reopened document has to be looked up there by
    // id.
    VWall *first = nullptr, *second = nullptr;
    DBViewSection* elevation = nullptr;

    ClickedWindowTest() : InsertWorld(OST_Windows, "2000 x 1200", {-1, 0, 0.9}, {1, 0, 2.1}, 3.0) {
        change([&] {
            first = addWall({0, 0, 3}, {6, 0, 3});
            second = addWall({6, 0, 3}, {12, 0, 3});
            elevation =
                draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Elevation));
        });
    }
    // Fetches the wall again by its id, so the volume comes from the element the document holds
    // now, also after an undo or a redo.
    double getVolume(const VWall* wall) const { return doc.getElement(wall->getId())->getGeometry()->computeVolume(); }
    // Makes a new tool for each click, so a change of the elevation's direction or phase between
    // two clicks is picked up and nothing carries over from the click before.
    FamilyInstance* click(const XYZ& at, VWall* wall) { return PlacementTool(&doc, elevation, type).click(at, wall); }
};

TEST_F(ClickedWindowTest, AWindowAcrossAWallJointCutsBothWalls) {
    // Measured before anything is cut. One figure serves both walls because they are equally long,
    // 6 each, and made alike.
    const double whole = getVolume(first);
    const auto expectOpened = [&](double inFirst, double inSecond) {
        EXPECT_NEAR(whole - getVolume(first), inFirst, 1e-9);
        EXPECT_NEAR(whole - getVolume(second), inSecond, 1e-9);
    };
    // The window reaches from x 4.5 to 6.5 and the joint is at 6. The first wall loses 1.5 x 1.2 x
    // 0.3 = 0.54 and the second 0.5 x 1.2 x 0.3 = 0.18. Just the first wall is handed to the tool,
    // so the second has to be found by it.
    const FamilyInstance* window = click({5.5, -8, 4.5}, first);
    ASSERT_TRUE(window);
    // Copied now, because the undo below takes the window out of the document and the pointer must
    // not be used after that.
    const ElementId id = window->getId();
    expectOpened(0.54, 0.18);
    EXPECT_EQ(window->getExtraHostIds(), Arr<ElementId>{second->getId()});
    EXPECT_FALSE(window->isTransient());

    // A single undo has to remove the window and close both openings, so the click and its cuts
    // form one step.
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_FALSE(doc.getElement(id));
    expectOpened(0, 0);
    ASSERT_TRUE(doc.getTransactions().redo());
    expectOpened(0.54, 0.18);
    const Owner<ADocument> opened = reopen();
    // The elements of the reopened document are different objects; the ids are what they share
    // with the old ones.
    EXPECT_NEAR(whole - opened->getElement(first->getId())->getGeometry()->computeVolume(), 0.54, 1e-9);
    EXPECT_NEAR(whole - opened->getElement(second->getId())->getGeometry()->computeVolume(), 0.18, 1e-9);
}

TEST_F(ClickedWindowTest, AClickedWindowFacesTheViewerAtSillHeight) {
    // With z up, an x axis of (-1, 0, 0) gives a right-handed frame whose y axis is (0, -1, 0),
    // towards the viewer at y -8. From the north all of this is turned round.
    const struct {
        DBViewSection::CompassDirs::Enum from;
        XYZ point, x;
    } cases[] = {{DBViewSection::CompassDirs::South, {2, -8, 4.5}, {-1, 0, 0}},
                 {DBViewSection::CompassDirs::North, {8, 8, 3.2}, {1, 0, 0}}};
    for (const auto& [from, point, x] : cases) {
        change([&] { elevation->setCompassDir(from); });
        // The walls meet at x 6. The windows reach from 1 to 3 and from 7 to 9, so neither touches
        // the joint or the other window.
        const FamilyInstance* window = click(point, point.x < 6 ? first : second);
        ASSERT_TRUE(window);
        EXPECT_TRUE(vecAlmostEqual(window->getTrf().getX(), x)) << from;
        // The height is the level plus the sill, 3 + 0.9 = 3.9, for a click at 4.5 as well as at
        // 3.2. The origin is on the wall's line at y 0, although the clicks are 8 away from it.
        EXPECT_TRUE(vecAlmostEqual(window->getComputedInstOrigin(), {point.x, 0, 3.9})) << from;
        EXPECT_EQ(window->getAssocLevelId(), level->getId());
    }
}

TEST_F(ClickedWindowTest, AWindowInARoundWallFacesTheViewer) {
    // Both arcs have their middle at (20, 0, 3), but the sign of turn reverses the direction in
    // which the wall runs. The expected facing stays the same, so it must come from the view and
    // not from the wall.
    for (const double turn : {1.0, -1.0}) {
        VWall* round = nullptr;
        change([&] {
            round = makeNewWall(WallClass::Basic, &doc, GArc({20, 10, 3}, {0, -1, 0}, {turn, 0, 0}, 10, -0.7, 0.7),
                                wallType, level->getId(), 3.0);
        });
        const double whole = getVolume(round);
        const FamilyInstance* window = click({20, -8, 4.5}, round);
        ASSERT_TRUE(window) << turn;
        EXPECT_TRUE(vecAlmostEqual(window->getTrf().getX(), {-1, 0, 0})) << turn;
        EXPECT_FALSE(window->flippedFromToRoom()) << turn;  // the rooms depend on the facing
        const XYZ origin = window->getComputedInstOrigin();
        EXPECT_NEAR(origin.x, 20, 1e-9) << turn;
        EXPECT_NEAR(origin.z, 3.9, 1e-9) << turn;
        // The straight opening would take 2 x 1.2 x 0.3 = 0.72 out of a straight wall. In a curved
        // one the amount differs a little, hence the wide tolerance.
        EXPECT_NEAR(whole - getVolume(round), 0.72, 0.01) << turn;
        // Clears the place for the second arc, which covers the same ground.
        change([&] { doc.deleteElementAndChildren(round->getId()); });
    }
}

TEST_F(ClickedWindowTest, WindowsClickedIntoAnInfillBelongToItsWall) {
    FamilyInstance* former = click({2, -8, 4.5}, first);
    change([&] {
        addPhase(&doc);  // the phase of everything built so far
        const ElementId now = addPhase(&doc);
        // The first window is demolished in the phase the elevation shows, so its opening is
        // filled there and the click meets the infill instead of the bare wall.
        former->setPhaseDemolished_(now);
        elevation->setViewPhaseId(now);
    });
    const FamilyInstance* window = PlacementTool(&doc, elevation, type)
                                       .click({2, -8, 4.5}, HostInfill::find(&doc, first->getId(), former->getId()));
    ASSERT_TRUE(window);
    // The infill was clicked, yet the host has to be the wall that contains it.
    EXPECT_EQ(window->getHostId(), first->getId());
}

TEST_F(ClickedWindowTest, NothingIsPlacedWhereThereIsNoWall) {
    // Comparing all ids, not just those of windows, also catches helper elements left over from
    // the refused click.
    const auto ids = doc.getAllElementIds();
    // The second wall ends at x 12, so a window from 13 to 15 misses it completely.
    EXPECT_FALSE(click({14, -8, 4.5}, second));
    EXPECT_EQ(doc.getAllElementIds(), ids);
}

// Placement without user input, as after pasting: the wall at the point runs the opposite way.
struct MovedDoorTest : DoorWorld {};
TEST_F(MovedDoorTest, ADoorMovedToAnotherWallKeepsItsSide) {
    VWall *old = nullptr, *found = nullptr;
    change([&] {
        old = addWall({0, 0, 0}, {10, 0, 0});
        found = addWall({12, 5, 0}, {0, 5, 0});
    });
    FamilyInstance* door = place({3, 0, 0}, old);
    const auto moveTo = [&](XYZ point) {
        Err err = Err_Success;
        change([&] {
            // The old host is passed along as the wall to leave. It doesn't count as a find, which
            // is why the first move below fails although that wall runs through the point.
            err = InsertableInstCreator::placeAnInstance(point.data(), &doc, ElementId(), door, old->getId(), false,
                                                         nullptr, nullptr);
        });
        return err;
    };
    EXPECT_EQ(moveTo({3, 0, 0}), Err_Failure) << "there is no other wall";
    EXPECT_EQ(door->getHostId(), old->getId());
    ASSERT_EQ(moveTo({3, 5, 0}), Err_Success);
    EXPECT_EQ(door->getHostId(), found->getId());
    // The new wall starts at x 12 and runs towards 0, so x 3 is 12 - 3 = 9 along it.
    EXPECT_NEAR(door->getHostParam(), 9, 1e-9);
    // A plain translation: the door hasn't turned round, although its new wall runs the other way.
    EXPECT_TRUE(door->getTrf().isEqual(Trf::translation({3, 5, 0})));
    // The old wall has its full volume again once the door has left it.
    EXPECT_NEAR(old->getGeometry()->computeVolume(), 9, 1e-9);
}

}  // namespace
