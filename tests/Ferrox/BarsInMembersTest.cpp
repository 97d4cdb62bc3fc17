// Bars follow the member that they reinforce, and keep their cover.
#include "Ferrox/Rebar.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "tests/FramingEnds/FramedHall.h"
#include "tests/support/BarFamily.h"
#include "tests/support/Phases.h"

namespace {

// A beam from (0, 0, 8) to (10, 0, 8), 0.5 wide and 1 deep below its line, with bars of length 7 at the bottom and top.
struct BarsInMembersTest : FramedHall {
    BarFamily family;
    // Drawn while the members are initialized, so it is there before the constructor's body adds
    // bars to it.
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    Rebar *lower = nullptr, *upper = nullptr;
    // Null until drawWalls() has run.
    VWall* walls[2] = {};

    BarsInMembersTest() {
        // The family has to be drawn before it can be loaded from its path, and loaded before
        // addBar() can ask for "Hook".
        family.draw(7, false);
        change([&] { loadFamily(&project, family.path); });
        // The beam fills z = 7 to 8 and y = -0.25 to 0.25. This bar lies 0.1 above the underside
        // and the next one 0.1 below the top, on opposite sides of the middle, so the tests can
        // tell which face a bar keeps its distance from.
        lower = addBar(Trf::translation({1, 0.1, 7.1}));
        upper = addBar(Trf::translation({1, -0.1, 7.9}));
    }
    // Adds the bar in a change of its own, so it is complete when the caller moves its host.
    Rebar* addBar(const Trf& place) {
        Rebar* bar = nullptr;
        change([&] { bar = building.addBar("Hook", 0.05, place); });
        return bar;
    }
    // The beam rests on them.
    void drawWalls() {
        // The walls stand across the two ends of the beam, at x = 0 and x = 10. They are 7 high,
        // which is just where the beam's underside is.
        change([&] {
            const ElementId layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
            for (const int i : {0, 1})
                walls[i] = makeNewWall(WallClass::Basic, &project, GLine({10.0 * i, -3, 0}, {10.0 * i, 5, 0}), layers,
                                       ground->getId(), 7);
        });
    }
    // Compares only the start of the bar; tests that care about its direction check getX() as
    // well.
    static void expectStart(const Rebar* bar, const XYZ& at, const char* what) {
        const XYZ found = bar->getTrf().getOrigin();
        EXPECT_TRUE(vecAlmostEqual(found, at, 1e-6)) << what << ": " << found.x << ' ' << found.y << ' ' << found.z;
    }
};

TEST_F(BarsInMembersTest, BarsFollowTheirBeam) {
    // Starts above the beam's top at z = 8, so it has to stay behind when the beam moves.
    Rebar* outside = addBar(Trf::translation({1, 0, 8.2}));
    move(beam, {0, 3, 0});
    expectStart(lower, {1, 3.1, 7.1}, "moved");
    expectStart(upper, {1, 2.9, 7.9}, "moved");
    expectStart(outside, {1, 0, 8.2}, "not in the beam");
    const FamilySymbol* deep = BeamFamily{.height = 2.0, .name = "Deep"}.load(&project);
    change([&] { EXPECT_EQ(Drawing::changeType(beam, deep->getId()), Err_Success); });
    // The underside drops from 7 to 6 and the bar keeps its 0.1 above it. The upper bar is
    // measured from the top, which stays at 8.
    expectStart(lower, {1, 3.1, 6.1}, "as near to the underside as before");
    expectStart(upper, {1, 2.9, 7.9}, "as near to the top as before");
    change([&] {
        EXPECT_EQ(rotateElements(&project, {beam->getId()}, GLine({0, 3, 0}, {0, 3, 1}), M_PI / 2), Err_Success);
    });
    // Seen from the axis at (0, 3), the bar started at (1, 0.1). A quarter turn makes that (-0.1,
    // 1), hence (-0.1, 4).
    expectStart(lower, {-0.1, 4, 6.1}, "turned");
    EXPECT_TRUE(vecAlmostEqual(lower->getTrf().getX(), {0, 1, 0}));
    change([&] {
        EXPECT_EQ(
            transformElements(&project, {beam->getId(), lower->getId(), upper->getId()}, Trf::translation({1, 0, 0})),
            Err_Success);
    });
    // The bars were in the list together with their beam and must move once: -0.1 + 1 = 0.9, not
    // 1.9.
    expectStart(lower, {0.9, 4, 6.1}, "moved together");
}

TEST_F(BarsInMembersTest, ARowOfBarsRotatesWithItsBeam) {
    const BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&project, {lower->getId()}, Trf::translation({0.5, 0, 0}), 3); });
    change([&] {
        EXPECT_EQ(rotateElements(&project, {beam->getId()}, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2), Err_Success);
    });
    // The third bar starts at x = 1 + 2 * 0.5 = 2 and y = 0.1, which the quarter turn about the
    // origin takes to (-0.1, 2). Only the beam was in the list of elements to rotate.
    expectStart(project.getElementAs<Rebar>(row->getMember(2)[0]), {-0.1, 2, 7.1}, "the last one");
}

TEST_F(BarsInMembersTest, BarsAreMirroredWithTheirBeam) {
    change([&] { EXPECT_EQ(mirrorElements(&project, {beam->getId()}, Plane({1, 0, 0}, {20, 0, 0})), Err_Success); });
    // Mirroring at x = 20 takes x = 1 to 39 and reverses the bar's direction, while y and z stay.
    expectStart(lower, {39, 0.1, 7.1}, "mirrored");
    EXPECT_TRUE(vecAlmostEqual(lower->getTrf().getX(), {-1, 0, 0}));
}

TEST_F(BarsInMembersTest, BarsFollowTheirBeamsPhasesAndDesignOption) {
    ElementId today, later, option;
    change([&] {
        today = addPhase(&project), later = addPhase(&project);
        auto* set = building.draw(new DesignOptionSet(&project, "Beam"));
        set->addOption("Without");
        option = set->addOption("With")->getId();
    });
    change([&] {
        beam->setPhaseCreated_(later);
        upper->setDesignOptionId(option);  // a different option from the beam's
    });
    // The bar takes over the phase within the change that set it on the beam; nothing was set on
    // the bar itself.
    EXPECT_EQ(lower->getCreatedPhaseId(), later);
    change([&] {
        beam->setPhaseCreated_(today);
        beam->setPhaseDemolished_(later);
    });
    EXPECT_EQ(lower->getCreatedPhaseId(), today);
    EXPECT_EQ(lower->getDemolishedPhaseId(), later);
    change([&] { beam->setDesignOptionId(option); });
    EXPECT_EQ(lower->getDesignOptionId(), option);
    change([&] { beam->setDesignOptionId(ElementId()); });
    // Taking the beam out of its option has to clear the bar's option too, not leave the last one
    // in place.
    EXPECT_FALSE(lower->getDesignOptionId().isValid());
}

TEST_F(BarsInMembersTest, DeletingABeamWarnsAboutItsBars) {
    // Deleting the beam alone gives one warning that names both bars. If the bars are in the list
    // too, nothing is left to warn about.
    for (const bool isWithBars : {false, true}) {
        // Messages of the previous round would otherwise be counted again.
        project.getFailures()->clearShown();
        change([&] {
            Arr<ElementId> ids{beam->getId()};
            if (isWithBars)
                ids.append({lower->getId(), upper->getId()});
            project.deleteElementsAndChildren(ids);
        });
        const auto& shown = project.getFailures()->getShown();
        ASSERT_EQ(shown.size(), isWithBars ? 0u : 1u);
        // The first operand keeps shown[0] from being read when the list is empty.
        EXPECT_TRUE(isWithBars || shown[0].elements == kvo::Set<ElementId>({lower->getId(), upper->getId()}));
        // Brings the beam and its bars back, which the next round needs.
        ASSERT_TRUE(project.getTransactions().undo());
    }
}

// A beam on a wall only moves up once the wall has been updated.
TEST_F(BarsInMembersTest, BarsFollowABeamOnItsWall) {
    drawWalls();
    change([&] {
        for (VWall* wall : walls)
            EXPECT_EQ(wall->setHeight(9), Err_Success);
    });
    // The walls grow from 7 to 9, so the beam's underside rises by 2 and the bar goes from 7.1 to
    // 9.1.
    expectStart(lower, {1, 0.1, 9.1}, "higher");
}

// The roof of the other project is 1 higher. A beam stays on its walls, as it does when the level is raised. The
// originals may have changed since they were copied.
TEST_F(BarsInMembersTest, BarsArePastedInTheirBeamIntoAProjectWithAHigherRoof) {
    // Pastes into a new document with levels at 0 and 9 and checks how far the copies have risen.
    // It relies on the order of ids: the bar comes first and the beam second. Further elements,
    // such as walls, are pasted but not checked.
    const auto expectPasted = [&](const Arr<ElementId>& ids, double rise) {
        ADocument other;
        World::changeIn(&other, [&] {
            initStyleSettings(&other, UnitSystem::Metric);
            for (const double height : {0, 9})
                Drawing(&other).addLevel(height);
        });
        World::changeIn(&other, [&] { EXPECT_EQ(pasteFromClipboard(&other, nullptr), Err_Success); });
        for (const auto& [copy, original] : getClipboardCutting(ClipboardType::Elements)->getPastedToOriginalMap())
            if (original == ids[0])
                expectStart(other.getElementAs<Rebar>(copy), {1, 0.1, 7.1 + rise}, "bar");
            else if (original == ids[1])
                expectEnd(other.getElementAs<FamilyInstance>(copy), 0, {0, 0, 8 + rise}, "beam");
    };
    Arr<ElementId> ids{lower->getId(), beam->getId()};
    EXPECT_EQ(copyToClipboard(&project, nullptr, ids), Err_Success);
    // Without walls the beam goes by its level, which is at 9 instead of 8.
    expectPasted(ids, 1);
    drawWalls();
    ids.append({walls[0]->getId(), walls[1]->getId()});
    EXPECT_EQ(copyToClipboard(&project, nullptr, ids), Err_Success);
    // The walls are copied as well and are still 7 high, so the beam stays where it was although
    // the roof is higher.
    expectPasted(ids, 0);
    change([&] {
        for (VWall* wall : walls)
            EXPECT_EQ(wall->setHeight(9), Err_Success);
    });
    // The copies date from before the walls grew, so the result must be the same, and again after
    // the originals are deleted.
    expectPasted(ids, 0);
    change([&] { project.deleteElementsAndChildren(ids); });
    expectPasted(ids, 0);
    // The clipboard belongs to neither document and would keep its content after this test.
    clearClipboards();
}

// The floor's underside is initially at 7.5.
TEST_F(BarsInMembersTest, BarsFollowTheirFloor) {
    const Floor* floor = nullptr;
    change([&] {
        const ElementId layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
        VarSketch* outline =
            building.addSketch(building.addSketchPlane(roof), {{20, 0, 8}, {40, 0, 8}, {40, 12, 8}, {20, 12, 8}});
        floor = Floor::create(&project, layers, outline);
    });
    const Rebar* bar = addBar(Trf::translation({24, 3, 7.6}));
    move(floor, {1, 2, 0});
    // The bar starts 0.1 above the underside, so it lies in the floor and takes part in the move.
    expectStart(bar, {25, 5, 7.6}, "moved");
    change([&] { EXPECT_EQ(roof->setElevation_(9), Err_Success); });
    expectStart(bar, {25, 5, 8.6}, "with its level");
    change([&] {
        EXPECT_EQ(rotateElements(&project, {floor->getId()}, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2), Err_Success);
    });
    // A quarter turn about the origin takes (25, 5) to (-5, 25).
    expectStart(bar, {-5, 25, 8.6}, "turned");
}

TEST_F(BarsInMembersTest, BarsFollowTheirBeamInEveryCopiedGroup) {
    ElementGroup *first = nullptr, *second = nullptr;
    change([&] { first = ElementGroup::create(&project, {beam->getId(), lower->getId()}, "Beam"); });
    change([&] { second = first->place(Trf::translation({0, 20, 0})); });
    change([&] {
        // The beam is moved between beginModification() and finishModification(), so that the
        // change to one group is passed on to the other.
        EXPECT_EQ(first->beginModification(), Err_Success);
        EXPECT_EQ(transformElements(&project, {beam->getId()}, Trf::translation({0, 3, 0})), Err_Success);
        EXPECT_EQ(first->finishModification(), Err_Success);
    });
    expectStart(lower, {1, 3.1, 7.1}, "first");
    // The same index gives the corresponding bar of the second group.
    const ElementId other = second->getMembers().at(first->getGroupHelper()->getMemberIndex(lower->getId()));
    // The group's offset of 20 and the beam's move of 3 add up: 0.1 + 3 + 20 = 23.1.
    expectStart(project.getElementAs<Rebar>(other), {1, 23.1, 7.1}, "second");
    change([&] { EXPECT_EQ(roof->setElevation_(9), Err_Success); });
    expectStart(lower, {1, 3.1, 8.1}, "first, with its level");
    expectStart(project.getElementAs<Rebar>(other), {1, 23.1, 8.1}, "second, with its level");
}

TEST_F(BarsInMembersTest, BarsThatNoLongerFitTheirColumnAreReported) {
    FamilyInstance* column = drawColumn(ColumnFamily{1.0}.load(&project), {20, 0, 0});
    Trf upright;
    // Turns the bar's x axis to point up, so its start is its lower end.
    upright.setToRotation({0, 1, 0}, -M_PI / 2);
    // The column is 1 thick around (20, 0), so the bar is 0.1 from two of its faces. It reaches
    // from z = 0.5 to 7.5 and leaves 0.5 free at both ends of the column.
    const Rebar* bar = addBar(Trf::translation({20.4, 0.4, 0.5}) * upright);
    move(column, {1, 0, 0});
    expectStart(bar, {21.4, 0.4, 0.5}, "moved");
    const FamilySymbol* thick = ColumnFamily{2.0}.load(&project);
    change([&] { EXPECT_EQ(Drawing::changeType(column, thick->getId()), Err_Success); });
    // The faces are now 1 from the column's axis at (21, 0), and 0.1 inside them is (21.9, 0.9).
    expectStart(bar, {21.9, 0.9, 0.5}, "thicker");
    project.getFailures()->clearShown();
    change([&] { EXPECT_EQ(roof->setElevation_(9), Err_Success); });
    // The column is 9 long and the bar still 7, so (9 - 7) / 2 = 1 is left at each end.
    expectStart(bar, {21.9, 0.9, 1}, "in the middle of its height");
    EXPECT_EQ(project.getFailures()->getShown().size(), 1u) << "a longer column needs a longer bar";
    const Rebar* low = addBar(Trf::translation({21.5, 0.5, 0.2}) * upright);
    change([&] { EXPECT_EQ(ground->setElevation_(3), Err_Success); });
    // This bar is nearer to the bottom and keeps its 0.2 from there. The column is only 6 long
    // now, so the bar, 7 long, ends at 10.2, above the roof at 9.
    expectStart(low, {21.5, 0.5, 3.2}, "it sticks out above");
    change([&] { EXPECT_EQ(ground->setElevation_(0), Err_Success); });
    expectStart(low, {21.5, 0.5, 0.2}, "as long again");
}

}  // namespace
