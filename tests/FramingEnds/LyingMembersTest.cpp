// Members follow the walls that they rest on, and so do members on top of them.
#include "Gathra/ElementGroup.h"
#include "Instances/InstanceEnumerations.h"
#include "Pictal/GArc.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Trussel/BeamSystem.h"
#include "Trussel/Truss.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/FramingEnds/FramedHall.h"
#include "tests/support/FailureRecorder.h"
#include "tests/support/Phases.h"
#include "tests/support/TrussFamily.h"

namespace {

// Four walls around a hall of 20 x 12, 8 high. Beams are 0.5 x 1.
struct LyingMembersTest : FramedHall {
    // The wall type, 0.5 thick, that drawWall() and the round wall use. It has to exist before the
    // first wall is drawn.
    ElementId layers;
    VWall *left = nullptr, *right = nullptr, *front = nullptr, *back = nullptr;

    // The walls stand on the ground level and have a height of their own, 8, which just reaches
    // the roof level. They aren't tied to that level: when it rises alone, their tops stay at 8.
    LyingMembersTest() {
        change([&] {
            layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior))->getId();
            left = drawWall({0, 0, 0}, {0, 12, 0});
            right = drawWall({20, 0, 0}, {20, 12, 0});
            front = drawWall({0, 0, 0}, {20, 0, 0});
            back = drawWall({0, 12, 0}, {20, 12, 0});
            autoJoin(&project, true, {});
        });
    }
    VWall* drawWall(const XYZ& from, const XYZ& to, double height = 8) {
        return makeNewWall(WallClass::Basic, &project, GLine(from, to), layers, ground->getId(), height);
    }
    // With the bottom as reference, the line that is drawn is the underside of the member. A line
    // at z = 8 therefore lies right on a wall that is 8 high, and a member that rests on a beam is
    // drawn 1 higher.
    FamilyInstance* lay(const XYZ& start, const XYZ& end) {
        FamilyInstance* member = drawLine(start, end);
        set(member, Z_JUSTIFICATION, ZJustification::Bottom);
        return member;
    }
    // The walls given together change in one step, so the members on them see their new heights at
    // once. Call it once per wall to test the states in between, or to undo them one by one.
    void setHeights(std::initializer_list<VWall*> walls, double height) {
        change([&] {
            for (VWall* wall : walls)
                EXPECT_EQ(wall->setHeight(height), Err_Success);
        });
    }
    // Takes an Element, so that trusses can be checked like beams. The order of the ends counts: a
    // member with its ends swapped fails.
    static void expectLine(const Element* member, const XYZ& start, const XYZ& end, const char* what) {
        XYZ ends[2];
        ASSERT_EQ(member->getCurveDriver()->getEnds(&ends[0], &ends[1]), Err_Success);
        EXPECT_TRUE(vecAlmostEqual(ends[0], start, 1e-6) && vecAlmostEqual(ends[1], end, 1e-6))
            << what << ": " << ends[0].x << ' ' << ends[0].y << ' ' << ends[0].z << " to " << ends[1].x << ' '
            << ends[1].y << ' ' << ends[1].z;
    }
};

TEST_F(LyingMembersTest, ABeamRaisedOffItsWallsStillFollowsThem) {
    FamilyInstance* beam = lay({0, 3, 8}, {20, 3, 8});
    change([&] {
        for (VWall* wall : {left, right})
            EXPECT_EQ(wall->setHeight(9), Err_Success);
        // The offset lifts the beam in the same change in which the walls grow. It isn't part of
        // the driving line, so the line is expected at 9, the top of the walls, and not at 9.3.
        const DoubleParameterValue gap(0.3);
        beam->setParameterValue(Z_OFFSET_VALUE, &gap);
    });
    expectLine(beam, {0, 3, 9}, {20, 3, 9}, "on a layer of 0.3");
}

TEST_F(LyingMembersTest, BeamsAndRaftersFollowTheirWalls) {
    // The same steps run with walls that aren't structural and with walls that are, and must give
    // the same results. Each round therefore has to put the walls and levels back and delete its
    // beams before the next one begins.
    for (const bool isBearing : {false, true}) {
        change([&] {
            for (VWall* wall : {left, right})
                wall->setStructurallySignificant_(isBearing);
        });
        // Four cases: a beam with its underside on the walls, one whose line is as high as their
        // tops without that setting, a rafter that slopes across the left wall, and a beam 2 above
        // the walls. The rafter rises 6 over a length of 12, so it is at z = 8 where it crosses
        // the wall at x = 0.
        const FamilyInstance *onTop = lay({0, 3, 8}, {20, 3, 8}), *asHigh = drawLine({0, 6, 8}, {20, 6, 8}),
                             *rafter = lay({-2, 9, 7}, {10, 9, 13}), *free = lay({0, 4, 10}, {20, 4, 10});
        join();
        // Here start is the x of the left ends, low their height and high the height of the right
        // ends at x = 20. The two differ when just one wall was raised.
        const auto expectBeams = [&](const char* what, double start, double low, double high) {
            for (const FamilyInstance* beam : {onTop, asHigh}) {
                const double y = beam == onTop ? 3 : 6;
                expectLine(beam, {start, y, low}, {20, y, high}, what);
            }
            // The beam in the air keeps its distance of 2 to the roof level, whatever the walls
            // do. It is at 10 while that level is at 8, and at 12 when it goes to 10.
            const double above = roof->getElevation() + 2;
            expectLine(free, {0, 4, above}, {20, 4, above}, "it lies on nothing");
        };
        move(left, {-2, 0, 0});
        expectBeams("a wall moved", -2, 8, 8);
        // The upper end stays, and the wall is now at x = -2, where the rafter still has to be at
        // z = 8. That makes a slope of 5 in 12 up to {10, 9, 13}. The eaves still reach 2 beyond
        // the wall, so the lower end drops by 2 * 5 / 12 below 8.
        expectLine(rafter, {-4, 9, 8 - 2 * 5.0 / 12}, {10, 9, 13}, "its eaves are as wide as before");
        setHeights({left}, 9);
        expectBeams("one higher", -2, 9, 8);
        setHeights({right}, 9);
        expectBeams("both higher", -2, 9, 9);
        // Takes back the last change alone, the height of the right wall. The left one is still 9
        // high and is lowered in the next step.
        ASSERT_TRUE(project.getTransactions().undo());
        expectBeams("undone", -2, 9, 8);
        setHeights({left}, 8);
        move(left, {2, 0, 0});
        expectBeams("back again", 0, 8, 8);
        expectLine(rafter, {-2, 9, 7}, {10, 9, 13}, "back again");
        // The bases of the walls rise with the ground level, and their tops reach 9. The roof
        // level hasn't moved, so the beams can have got there just by following the walls.
        change([&] { EXPECT_EQ(ground->setElevation_(1), Err_Success); });
        expectBeams("with the level of the walls", 0, 9, 9);
        change([&] { EXPECT_EQ(ground->setElevation_(0), Err_Success); });
        change([&] { EXPECT_EQ(roof->setElevation_(10), Err_Success); });
        expectBeams("not with a level to which the walls do not reach", 0, 8, 8);
        change([&] { EXPECT_EQ(roof->setElevation_(8), Err_Success); });
        // Without this, the next round would draw its beams on top of these.
        change([&] {
            for (const FamilyInstance* beam : {onTop, asHigh, rafter, free})
                project.deleteElementAndChildren(beam->getId());
        });
    }
}

// The members belong to the level on top of the walls, the walls to the level below.
TEST_F(LyingMembersTest, MembersRepeatedUpstairsStayOnTheWallsThere) {
    TrussFamily family;
    family.draw(3);
    const FamilySymbol* shape = loadFamily(&project, family.path);
    // The last of them lies across the other two, which are 1 high: its underside is at 9, and it
    // ends on their axes at y = 3 and 6.
    const FamilyInstance *beam = lay({0, 3, 8}, {20, 3, 8}), *second = lay({0, 6, 8}, {20, 6, 8}),
                         *upon = lay({4, 3, 9}, {4, 6, 9});
    const Truss* truss = nullptr;
    const BeamSystem* floor = nullptr;
    const BaseArray* row = nullptr;
    change([&] {
        // Gives the storey that is repeated a level at its top, as the roof is for the first one.
        building.addLevel(16);
        truss = building.addTruss(shape, type, {0, 8, 8}, {20, 8, 8});
        floor = building.addJoists(type, roof, {0, 9, 0}, {20, 11, 0}, {1, 0, 0}, 1);
    });
    change([&] {
        Arr<ElementId> ids;
        // The order matters, because expectAll() finds the members by their position in this list:
        // 2 is the beam, 4 the one upon it, 5 the truss and 6 the floor.
        for (const Element* each : std::initializer_list<const Element*>{left, right, beam, second, upon, truss, floor})
            ids.push_back(each->getId());
        row = BaseArray::create(&project, ids, Trf::translation({0, 0, 8}), 2);
    });
    // Here x is the left end of the members in both storeys, and above the height of the repeated
    // ones. The first storey is expected at 8 each time.
    const auto expectAll = [&](const char* what, double x, double above) {
        SCOPED_TRACE(what);
        const auto get = [&](int member, int index) { return project.getElement(row->getMember(member)[index]); };
        for (const int member : {0, 1}) {
            const double z = member == 0 ? 8 : above;
            expectLine(get(member, 2), {x, 3, z}, {20, 3, z}, "beam");
            expectLine(get(member, 4), {4, 3, z + 1}, {4, 6, z + 1}, "on beams");
            expectLine(get(member, 5), {x, 8, z}, {20, 8, z}, "truss");
            EXPECT_NEAR(asKindOf<BeamSystem>(get(member, 6))->getBase(), z, 1e-6) << "floor";
        }
    };
    expectAll("repeated", 0, 16);
    change([&] { roof->setElevation_(9); });
    // The repeated walls stand on the roof level, which is now at 9, and are 8 high, so their tops
    // are at 17. The first members belong to that level too, but stay at 8 with the walls below
    // them.
    expectAll("the upper storey raised", 0, 17);
    // Moves the wall of the first storey. The array passes this on to the repeated wall, so the
    // members start at -1 in both.
    move(left, {-1, 0, 0});
    expectAll("a wall moved", -1, 17);
}

// The second group is one storey higher, and its level was raised.
TEST_F(LyingMembersTest, EditingGroupedBeamsKeepsTheirCopiesOnTheirWalls) {
    FamilyInstance* beam = lay({0, 3, 8}, {20, 3, 8});
    ElementGroup *group = nullptr, *upper = nullptr;
    change([&] {
        building.addLevel(16);
        group = ElementGroup::create(&project, {left->getId(), right->getId(), beam->getId()}, "Storey");
    });
    change([&] { upper = group->place(Trf::translation({0, 0, 8})); });
    change([&] { roof->setElevation_(9); });
    // The two groups list their members in the same order, so the beam's index in the first one
    // finds its copy in the second.
    const Element* twin =
        project.getElement(upper->getMembers().at(group->getGroupHelper()->getMemberIndex(beam->getId())));
    expectLine(twin, {0, 3, 17}, {20, 3, 17}, "raised");
    change([&] {
        // Closing the group passes the change on to its copies. The extension doesn't move the
        // beam's line, so neither line may move. A copy rebuilt at the distance of 8 at which the
        // group was placed would be at 16, below its walls, which end at 17.
        group->beginModification();
        const DoubleParameterValue length(0.5);
        beam->setParameterValue(START_EXTENSION, &length);
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    expectLine(beam, {0, 3, 8}, {20, 3, 8}, "changed");
    expectLine(twin, {0, 3, 17}, {20, 3, 17}, "its twin");
}

TEST_F(LyingMembersTest, BeamsFollowARoundWall) {
    VWall* round = nullptr;
    change([&] {
        // The half of a circle that bulges toward the hall. At y = 3 it is at x = 30 - sqrt(5 * 5
        // - 3 * 3) = 26, where the beam ends. Moved by 1, it meets the beam's line at 27.
        const GArc arc({30, 6, 0}, {1, 0, 0}, {0, 1, 0}, 5, M_PI / 2, 3 * M_PI / 2);
        round = makeNewWall(WallClass::Basic, &project, arc, layers, ground->getId(), 8);
    });
    const FamilyInstance* beam = lay({20, 3, 8}, {26, 3, 8});
    move(round, {1, 0, 0});
    expectLine(beam, {20, 3, 8}, {27, 3, 8}, "wall moved");
    setHeights({round, right}, 9);
    expectLine(beam, {20, 3, 9}, {27, 3, 9}, "both higher");
}

TEST_F(LyingMembersTest, MembersDoNotFollowPartitions) {
    VWall *below = nullptr, *closet = nullptr, *infill = nullptr;
    change([&] {
        // Three walls that must not lead a beam: one that ends 2 below it, one as high as the
        // outer walls but 2 inside of them, and one that fills the space between two posts.
        below = drawWall({10, 0, 0}, {10, 12, 0}, 6);
        closet = drawWall({2, 0, 0}, {2, 12, 0});
        infill = drawWall({0, 20, 0}, {20, 20, 0});
    });
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    for (const double x : {0.0, 20.0})
        drawColumn(post, {x, 20, 0});
    const FamilyInstance *joist = lay({0, 3, 8}, {20, 3, 8}), *onPosts = lay({0, 20, 8}, {20, 20, 8});
    // The walls move and shrink in a single change. Neither beam may take up any of it, in plan or
    // in height.
    change([&] {
        for (VWall* wall : {below, closet})
            EXPECT_EQ(transformElements(&project, {wall->getId()}, Trf::translation({1, 0, 0})), Err_Success);
        EXPECT_EQ(transformElements(&project, {infill->getId()}, Trf::translation({0, 2, 0})), Err_Success);
        closet->setHeight(7);
        infill->setHeight(7);
    });
    expectLine(joist, {0, 3, 8}, {20, 3, 8}, "it lies on the walls outside of them");
    expectLine(onPosts, {0, 20, 8}, {20, 20, 8}, "posts carry it");
}

// The other wall begins where the beam ends on its own wall, and continues from there.
TEST_F(LyingMembersTest, ABeamIgnoresAWallBehindItsOwn) {
    VWall* behind = nullptr;
    change([&] {
        // This wall is in line with the beam and touches its end at {20, 5}, so both it and the
        // right wall are found at that point. When it moves sideways by 1, the beam has to stay
        // with the right wall, which stands still.
        behind = drawWall({20, 5, 0}, {28, 5, 0});
        autoJoin(&project, true, {});
    });
    const FamilyInstance* beam = lay({0, 5, 8}, {20, 5, 8});
    change([&] { transformElements(&project, {behind->getId()}, Trf::translation({0, -1, 0})); });
    expectLine(beam, {0, 5, 8}, {20, 5, 8}, "moved");
}

TEST_F(LyingMembersTest, PlatesStayOnTheirWallsAndCarryTheirJoists) {
    // The plates run around the hall, each starting where the one before it ends. That is why the
    // back and left ones are drawn backwards. The joist rests on the left and right plates, 1
    // above the walls.
    const FamilyInstance *plates[] = {lay({0, 0, 8}, {20, 0, 8}), lay({20, 0, 8}, {20, 12, 8}),
                                      lay({20, 12, 8}, {0, 12, 8}), lay({0, 12, 8}, {0, 0, 8})},
                         *joist = lay({0, 4, 9}, {20, 4, 9});
    join();
    // Here x is the place of the left wall and y that of the back wall. The left wall has a height
    // of its own, and each end of the joist is 1 above the plate below it.
    const auto expectHall = [&](const char* what, double x, double y, double height, double heightLeft) {
        SCOPED_TRACE(what);
        expectLine(plates[0], {x, 0, height}, {20, 0, height}, "front");
        expectLine(plates[1], {20, 0, height}, {20, y, height}, "right");
        expectLine(plates[2], {20, y, height}, {x, y, height}, "back");
        expectLine(plates[3], {x, y, heightLeft}, {x, 0, heightLeft}, "left");
        expectLine(joist, {x, 4, heightLeft + 1}, {20, 4, height + 1}, "joist");
    };
    move(left, {-1, 0, 0});
    expectHall("wider", -1, 12, 8, 8);
    move(back, {0, 3, 0});
    expectHall("longer", -1, 15, 8, 8);
    setHeights({left, right, front, back}, 9);
    expectHall("higher", -1, 15, 9, 9);
    // The front and back plates stay level at 9, although they meet the lowered plate at the
    // corner, because their own walls carry them along their whole length. The joist slopes from 9
    // up to 10.
    setHeights({left}, 8);
    expectHall("one lower", -1, 15, 9, 8);
    setHeights({right, front, back}, 8);
    expectHall("all lower", -1, 15, 8, 8);
}

// The end of the beam is inside the plate for a moment, but isn't joined to it.
TEST_F(LyingMembersTest, ABeamRisesWithThePlatesBelowIt) {
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    // No walls stand here: the posts carry the plates, and the plates carry the beam at their
    // first ends, y = 30.
    for (const double x : {0.0, 20.0})
        for (const double y : {30.0, 40.0})
            drawColumn(post, {x, y, 0});
    const FamilyInstance *plates[] = {lay({0, 30, 8}, {0, 40, 8}), lay({20, 30, 8}, {20, 40, 8})},
                         *beam = lay({0, 30, 9}, {20, 30, 9});
    join();
    change([&] {
        EXPECT_EQ(transformElements(&project, {plates[0]->getId(), plates[1]->getId()}, Trf::translation({0, 0, 1})),
                  Err_Success);
    });
    expectLine(plates[0], {0, 30, 9}, {0, 40, 9}, "plate");
    expectLine(beam, {0, 30, 10}, {20, 30, 10}, "beam");
    // The plates keep their undersides at 9 and grow upward, so the beam goes from 9 + 1 to 9 +
    // 1.5.
    const FamilySymbol* deep = BeamFamily{.height = 1.5, .name = "Deep"}.load(&project);
    change([&] {
        for (const FamilyInstance* plate : plates)
            EXPECT_EQ(Drawing::changeType(project.getElement(plate->getId()), deep->getId()), Err_Success);
    });
    expectLine(beam, {0, 30, 10.5}, {20, 30, 10.5}, "on deeper plates");
}

TEST_F(LyingMembersTest, TrussesFollowTheirWallsAndCarryTheirPurlins) {
    TrussFamily family;
    family.draw(3);
    const FamilySymbol* shape = loadFamily(&project, family.path);
    const Truss* trusses[2] = {};
    change([&] {
        for (const int i : {0, 1})
            trusses[i] = building.addTruss(shape, type, {0, 3.0 + 6 * i, 8}, {20, 3.0 + 6 * i, 8});
    });
    // Lies across both trusses, from y = 3 to 9, and 3.5 above the lines they were placed by. When
    // the walls rise by 2, it has to rise by 2 as well, but its x stays at 5, since the left
    // wall's move just makes the trusses longer.
    const FamilyInstance* purlin = lay({5, 3, 11.5}, {5, 9, 11.5});
    move(left, {-1, 0, 0});
    setHeights({left, right}, 10);
    for (const int i : {0, 1})
        expectLine(trusses[i], {-1, 3.0 + 6 * i, 10}, {20, 3.0 + 6 * i, 10}, "truss");
    expectLine(purlin, {5, 3, 13.5}, {5, 9, 13.5}, "purlin");
}

TEST_F(LyingMembersTest, AFloorOfJoistsFollowsItsWalls) {
    BeamSystem* floor = nullptr;
    change([&] { floor = building.addJoists(type, roof, {0, 0, 0}, {20, 12, 0}, {1, 0, 0}, 3); });
    // The number of a joist gives its place: number 2 is at y = 6. The joists are counted as well,
    // because the loop alone would pass with none. At a spacing of 3, a depth of 12 takes five, at
    // y = 0 to 12, and a depth of 15 takes six.
    const auto expectFloor = [&](const char* what, double from, int count, double height) {
        int found = 0;
        for (const auto& [number, id] : floor->getMembers()) {
            expectLine(project.getElement(id), {from, 3.0 * number, height}, {20, 3.0 * number, height}, what);
            ++found;
        }
        EXPECT_EQ(found, count) << what;
    };
    expectFloor("drawn", 0, 5, 8);
    move(left, {-1, 0, 0});
    expectFloor("longer joists", -1, 5, 8);
    move(back, {0, 3, 0});
    expectFloor("one joist more", -1, 6, 8);
    setHeights({left, right, front, back}, 9);
    expectFloor("higher", -1, 6, 9);
    // After the first step the left wall is at 10 and the right one still at 9. The floor mustn't
    // lose its walls in this state, as it has to be level at 10 after the second.
    for (VWall* wall : {left, right})
        setHeights({wall}, 10);
    expectFloor("one wall after the other", -1, 6, 10);
}

// In the other group, the joists still follow the wall.
TEST_F(LyingMembersTest, AGroupCanBeClosedAfterAWallWasMovedAwayFromItsJoists) {
    BeamSystem* floor = nullptr;
    ElementGroup* group = nullptr;
    change([&] { floor = building.addJoists(type, roof, {0, 0, 0}, {20, 12, 0}, {1, 0, 0}, 3); });
    change([&] {
        // The copy is 30 away in y, so its walls and joists are clear of the first ones.
        group = ElementGroup::create(&project, {left->getId(), right->getId(), floor->getId()}, "Storey");
        group->place(Trf::translation({0, 30, 0}));
    });
    change([&] { group->beginModification(); });
    move(left, {-1, 0, 0});
    // Puts the floor back to x = 0 while the wall stays at -1, so in the group being edited the
    // joists no longer end at their wall. Closing it still has to succeed, although the copy's
    // joists go with their wall.
    change([&] { EXPECT_EQ(floor->setCorners({0, 0, 0}, {20, 12, 0}), Err_Success); });
    change([&] { EXPECT_EQ(group->finishModification(), Err_Success); });
}

TEST_F(LyingMembersTest, RemovingAWallWarnsAboutItsBeams) {
    const FamilyInstance* joist = lay({0, 3, 8}, {20, 3, 8});
    lay({0, 6, 8}, {20, 6, 8});  // another wall supports this one, too
    ElementId later;
    change([&] {
        // Overlaps the right wall from y = 5 to 7. It carries the beam at y = 6 when that wall is
        // gone, but not the joist at y = 3, so one warning is expected and not two.
        drawWall({20, 5, 0}, {20, 7, 0});
        later = addPhase(&project);
    });
    // Demolishing a wall in a later phase leaves it in the project but has to warn like deleting
    // it. Nothing is told when the joist goes along with the wall, or when the front wall goes,
    // which carries neither beam.
    const struct {
        const char* name;
        std::vector<const Element*> deleted, demolished;
        int told;
    } cases[] = {{"deleted", {right}, {}, 1},
                 {"demolished", {}, {right}, 1},
                 {"with its beam", {right, joist}, {}, 0},
                 {"the beam alone", {joist}, {}, 0},
                 {"beside them", {front}, {}, 0}};
    for (const auto& [name, deleted, demolished, count] : cases) {
        // Declared before the transaction, which is given its address, so that it outlives it.
        std::vector<FailureDefinitionId> told;
        // Opened by hand and not through change(), since the recorder has to be attached before
        // anything is removed.
        Transaction transaction({"LyingMembersTest", 0}, &project, "Remove");
        recordFailures(&transaction, &told);
        for (const Element* each : deleted)
            project.deleteElementAndChildren(each->getId());
        for (const Element* each : demolished)
            project.getElement(each->getId())->setPhaseDemolished_(later);
        EXPECT_EQ(transaction.commit(), Err_Success) << name;
        EXPECT_EQ(std::ssize(told), count) << name;
        // Brings back what was removed, so each case starts from the same hall. If this fails, the
        // cases after it would mean nothing, so the test ends.
        ASSERT_TRUE(project.getTransactions().undo());
    }
}

}  // namespace
