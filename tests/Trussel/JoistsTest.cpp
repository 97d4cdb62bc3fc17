// A floor of joists between girders is created, changed and exploded as a whole.
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Pictal/GLine.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Trussel/BeamSystem.h"
#include "tests/Positioning/FramingWorld.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/FailureRecorder.h"
#include "tests/support/Phases.h"
#include "tests/support/TrussFamily.h"

#include <algorithm>

namespace {

// Girders from (0, 0, 10) and (0, 6, 10) with a length of 12; joists at x = 2, 5 and 8.
struct JoistsTest : FramingWorld {
    Drawing building{&project};
    Level* level = nullptr;
    BeamSystem* floor = nullptr;
    const FamilyInstance* girders[2] = {};

    // The level comes first because the floor is created on it. The corners span x = 2 to 8, so a
    // spacing of 3 gives three joists, and they run along y from one girder to the other.
    JoistsTest() {
        change([&] { level = building.addLevel(10); });
        for (int i : {0, 1})
            girders[i] = draw(new GLine({0, 6.0 * i, 10}, {12, 6.0 * i, 10}));
        change([&] {
            floor = BeamSystem::create(&project, type->getId(), level->getId(), {2, 0, 0}, {8, 6, 0}, {0, 1, 0}, 3);
        });
    }
    // Writes "x:volume" for each member in the order of the numbers, and "-" for a position
    // without a joist. The volume shows what supports a joist: 6 long and free it is 3.00, and
    // each girder takes 0.25 of the length, which leaves 5.5 * 0.5 = 2.75. Neither y nor z is
    // shown, so tests that depend on them check the ends as well.
    static std::string describe(ADocument* doc, const BeamSystem* floor) {
        std::string text;
        for (const auto& [number, id] : floor->getMembers())
            if (const auto* joist = doc->getElementAs<FamilyInstance>(id)) {
                char line[60];
                std::snprintf(line, sizeof line, "%.2f:%.2f ", joist->getCurveDriver()->getStart().x, volumeOf(joist));
                text += line;
            } else {
                text += "- ";
            }
        return text;
    }
    // Also checks undo, redo, and a saved and reopened document.
    template <class Work>
    void edit(const std::string& expected, Work work) {
        const std::string before = describe(&project, floor);
        change(work);
        EXPECT_EQ(describe(&project, floor), expected);
        const ElementId id = floor->getId();
        ASSERT_TRUE(project.getTransactions().undo());
        // The floor is looked up by its id after undo and again after redo, so that the member
        // points to the element that the project holds now.
        floor = project.getElementAs<BeamSystem>(id);
        EXPECT_EQ(describe(&project, floor), before);
        ASSERT_TRUE(project.getTransactions().redo());
        floor = project.getElementAs<BeamSystem>(id);
        EXPECT_EQ(describe(&project, floor), expected);
        const Owner<ADocument> opened = reopen();
        EXPECT_EQ(describe(opened.get(), opened->getElementAs<BeamSystem>(id)), expected);
    }
    // Opens no transaction, so it is called within change() or edit().
    void shift(ElementId id, const XYZ& way) {
        EXPECT_EQ(transformElements(&project, {id}, Trf::translation(way)), Err_Success);
    }
    // The number is the key of a position and not the rank by x, as a joist that was unlocked and
    // moved keeps its number. For a position without a joist the id is invalid.
    ElementId joist(int number) const { return floor->getMembers().at(number); }
    // The copy is made in place and moved within one change. The map leads from the original floor
    // to its copy, which is looked up again once the change is done.
    BeamSystem* copyFloor(const XYZ& way) {
        kvo::Map<ElementId, ElementId> copies;
        change([&] {
            EXPECT_EQ(copyElementsInPlace(&project, nullptr, {floor->getId()}, &copies), Err_Success);
            shift(copies.at(floor->getId()), way);
        });
        return project.getElementAs<BeamSystem>(copies.at(floor->getId()));
    }
};

TEST_F(JoistsTest, JoistsFollowTheirFloorAndGirders) {
    ASSERT_TRUE(floor);
    EXPECT_EQ(describe(&project, floor), "2.00:2.75 5.00:2.75 8.00:2.75 ");
    // The second girder goes from y = 6 to 7, so the joists are 7 long: 6.5 * 0.5 = 3.25.
    edit("2.00:3.25 5.00:3.25 8.00:3.25 ", [&] { shift(girders[1]->getId(), {0, 1, 0}); });
    const ElementId middle = joist(1);
    EXPECT_EQ(
        World::changeIn(
            &project,
            [&] {
                // Moving a locked joist by itself is refused, but the transaction around it can
                // still be committed.
                EXPECT_EQ(transformElements(&project, {middle}, Trf::translation({0.5, 0, 0})), Err_NotApplicable);
            }),
        Err_Success);
    change([&] {
        // Writing the line directly isn't refused, unlike the move above. The floor puts the joist
        // back at x = 5 when the change is finished.
        CurveDriver* line = project.getElement(middle)->getCurveDriverForWrite();
        line->setLineEnds(project.getElement(middle), {6, 1, 10}, {6, 8, 10});
    });
    EXPECT_EQ(describe(&project, floor), "2.00:3.25 5.00:3.25 8.00:3.25 ") << "it is held";
    edit("2.00:3.25 5.50:3.25 8.00:3.25 ", [&] {
        lockElement(&project, middle, false);
        shift(middle, {0.5, 0, 0});
    });
    // The locked joists go along from 2 to 3 and from 8 to 9, while the unlocked one stays at
    // 5.50.
    edit("3.00:3.25 5.50:3.25 9.00:3.25 ", [&] { shift(floor->getId(), {1, 0, 0}); });
    // Locking returns the joist to its position in the floor, which is now 3 + 3 = 6.
    edit("3.00:3.25 6.00:3.25 9.00:3.25 ", [&] { lockElement(&project, middle, true); });
}

TEST_F(JoistsTest, FloorInADesignOptionForgetsDeletedJoists) {
    change([&] {
        const DesignOption* option = building.draw(new DesignOptionSet(&project, "Set"))->addOption("Option");
        EXPECT_EQ(DesignOptionMgr::getOrCreate(&project)->setActiveOption(option->getId()), Err_Success);
    });
    change([&] {
        floor = BeamSystem::create(&project, type->getId(), level->getId(), {2, 20, 0}, {8, 26, 0}, {0, 1, 0}, 3);
    });
    // Each deletion is a change of its own. The numbers must stay valid keys after it, since
    // joist(number) is read again to find the empty id.
    for (const int number : {0, 1, 2}) {
        change([&] { project.deleteElementAndChildren(joist(number)); });
        EXPECT_FALSE(joist(number).isValid()) << number;
    }
}

TEST_F(JoistsTest, ResizingALockedJoistReportsAReason) {
    const DoubleParameterValue length(4.25);
    std::vector<FailureDefinitionId> told;
    Transaction transaction({"JoistsTest", 0}, &project, "Lengthen");
    recordFailures(&transaction, &told);
    // The refusal has to reach the user: the write fails, the commit fails too, and exactly one
    // failure is recorded. The floor is then as before.
    EXPECT_EQ(project.getElement(joist(1))->setParameterValue(INSTANCE_LENGTH_PARAM, &length), Err_Failure);
    EXPECT_NE(transaction.commit(), Err_Success);
    EXPECT_EQ(told.size(), 1u);
    EXPECT_EQ(describe(&project, floor), "2.00:2.75 5.00:2.75 8.00:2.75 ");
    // Once unlocked, the joist may be 4.25 long. It reaches only one girder now, so 4 * 0.5 = 2.00
    // is left.
    edit("2.00:2.75 5.00:2.00 8.00:2.75 ", [&] {
        lockElement(&project, joist(1), false);
        EXPECT_EQ(project.getElement(joist(1))->setParameterValue(INSTANCE_LENGTH_PARAM, &length), Err_Success);
    });
}

TEST_F(JoistsTest, JoistsSlopeToAHigherGirder) {
    // The second girder moves outwards and up by 1 each, so the middle joist runs from (5, 0, 10)
    // to (5, 7, 11).
    change([&] { shift(girders[1]->getId(), {0, 1, 1}); });
    const auto expectSlope = [&](double x) {
        XYZ start, end;
        project.getElement(joist(1))->getCurveDriver()->getEnds(&start, &end);
        EXPECT_TRUE(vecAlmostEqual(start, {x, 0, 10}) && vecAlmostEqual(end, {x, 7, 11})) << end.y << ' ' << end.z;
    };
    expectSlope(5);
    // Makes everything be computed anew without a real change, which must not flatten the joists
    // to the height of the level.
    change([&] { markAllAtomsTouched(&project); });
    expectSlope(5);
    change([&] { shift(floor->getId(), {0.5, 0, 0}); });
    expectSlope(5.5);
}

// The next girder is at a distance of 6, the one after that at 4. Girders that the floor leaves must stay in place.
TEST_F(JoistsTest, JoistsAttachToNewGirdersWhenTheFloorMoves) {
    for (const double y : {12.0, 16.0})
        draw(new GLine({0, y, 10}, {12, y, 10}));
    // The start is checked too, since joists from 0 to 6 and from 6 to 12 have the same
    // description.
    const auto expectFrom = [&](double y) {
        EXPECT_NEAR(project.getElement(joist(0))->getCurveDriver()->getStart().y, y, 1e-9);
    };
    edit("3.00:2.75 6.00:2.75 9.00:2.75 ", [&] { shift(floor->getId(), {1, 6, 0}); });
    expectFrom(6);
    // Between the girders at 12 and 16 the joists are 4 long: 3.5 * 0.5 = 1.75.
    edit("2.00:1.75 5.00:1.75 8.00:1.75 ", [&] { floor->setCorners({2, 12, 0}, {8, 16, 0}); });
    expectFrom(12);
    // The joists now pass the girder at y = 6 and end at the one at 12. It neither stops nor cuts
    // them: 11.5 * 0.5 = 5.75.
    edit("2.00:5.75 5.00:5.75 8.00:5.75 ", [&] { floor->setCorners({2, 0, 0}, {8, 12, 0}); });
    expectFrom(0);
}

TEST_F(JoistsTest, AddedJoistsReachGirdersThatHaveMoved) {
    change([&] {
        // Raises both girders to z = 11 while the level stays at 10, so added joists can't take
        // their height from the level.
        transformElements(&project, {girders[0]->getId(), girders[1]->getId()}, Trf::translation({0, 0, 1}));
    });
    change([&] { shift(girders[1]->getId(), {0, 1, 0}); });
    change([&] {  // the last one is no longer held
        lockElement(&project, joist(2), false);
        shift(joist(2), {2, 0, 0});
    });
    // A spacing of 1.5 gives the positions 2, 3.5, 5, 6.5 and 8. Number 2 would be at 5, but it is
    // the unlocked joist, which stays at 10 and still fills its position. Numbers 3 and 4 are new.
    edit("2.00:3.25 3.50:3.25 10.00:3.25 6.50:3.25 8.00:3.25 ", [&] { floor->setSpacing(1.5); });
    EXPECT_NEAR(project.getElement(joist(4))->getCurveDriver()->getStart().z, 11, 1e-9);
}

// One girder has moved outwards since the floor was drawn.
TEST_F(JoistsTest, JoistsBeyondTheirGirdersReachThemAgain) {
    change([&] { shift(girders[1]->getId(), {0, 1, 0}); });
    const std::string before = describe(&project, floor);
    // The girders reach from x = 0 to 12. Moved by 6 the last joist is at 14, and moved by -6 the
    // first two are at -4 and -1, so some lose their supports on the way. Back in place they must
    // end at y = 7 again and not at the corner of the floor at 6.
    for (const double way : {6.0, -6.0}) {
        change([&] { shift(floor->getId(), {way, 0, 0}); });
        change([&] { shift(floor->getId(), {-way, 0, 0}); });
        EXPECT_EQ(describe(&project, floor), before) << way;
    }
}

// The second girder is only 6 long, so the last joist ends freely.
TEST_F(JoistsTest, JoistsThatEndFreelyKeepTheirLengthWhenTheFloorIsMoved) {
    const FamilyInstance* girder = nullptr;
    draw(new GLine({0, 20, 10}, {12, 20, 10}));
    girder = draw(new GLine({0, 26, 10}, {6, 26, 10}));
    change([&] { floor = building.addJoists(type, level, {2, 20, 0}, {8, 26, 0}, {0, 1, 0}, 3); });
    // The first two joists now end at y = 27, but the last one, at x = 8, isn't reached by this
    // girder.
    change([&] { shift(girder->getId(), {0, 1, 0}); });
    const std::string before = describe(&project, floor);
    // At 2.5 and 5.5 the first two joists are still on the short girder, which ends at x = 6. The
    // move there and back must leave the free end of the last one as it was.
    change([&] { shift(floor->getId(), {0.5, 0, 0}); });
    change([&] { shift(floor->getId(), {-0.5, 0, 0}); });
    EXPECT_EQ(describe(&project, floor), before);
}

TEST_F(JoistsTest, AddedJoistsReachAGirderThatWasRotated) {
    const double slope = 0.2;
    change([&] {
        // The girder turns about the vertical line through (2, 6), so its y is 6 + 0.2 * (x - 2),
        // which is 7.2 at x = 8.
        EXPECT_EQ(rotateElements(&project, {girders[1]->getId()}, GLine({2, 6, 0}, {2, 6, 1}), std::atan(slope)),
                  Err_Success);
    });
    // Seven positions from 2 to 8 instead of three. The added joists have to find the slanted
    // girder themselves, as the corners of the floor still say y = 6.
    change([&] { floor->setSpacing(1); });
    for (const auto& [number, id] : floor->getMembers()) {
        const XYZ end = project.getElement(id)->getCurveDriver()->getCurve()->getEnd(1);
        EXPECT_NEAR(end.y, 6 + slope * (end.x - 2), 1e-6) << end.x;
    }
    EXPECT_EQ(floor->getMembers().size(), 7);
}

TEST_F(JoistsTest, AddedJoistsReachAGirderWithOneEndRaised) {
    change([&] {
        Element* girder = project.getElement(girders[1]->getId());
        // Only the end at x = 12 goes up, by 2, so the girder rises by 1/6 per unit of x. At x = 8
        // a joist has to end at about 11.33.
        EXPECT_EQ(girder->getCurveDriverForWrite()->setLineEnd(girder, 1, {12, 6, 12}), Err_Success);
    });
    change([&] { floor->setSpacing(1); });
    for (const auto& [number, id] : floor->getMembers()) {
        const XYZ end = project.getElement(id)->getCurveDriver()->getCurve()->getEnd(1);
        EXPECT_NEAR(end.z, 10 + end.x / 6, 1e-6) << end.x;
    }
    EXPECT_EQ(floor->getMembers().size(), 7);
}

// Both end 0.15 before the corner.
TEST_F(JoistsTest, TheLastJoistMeetsItsGirderAtTheCorner) {
    const FamilyInstance* girder = draw(new GLine({11, 20, 10}, {11, 25.85, 10}));
    // These joists run along x at y = 21 to 26, so number 5 is the last. It stops at x = 10.85,
    // short of the girder's line at 11, and the girder stops at y = 25.85, short of the joist's
    // line. Both must be extended to their common corner.
    change([&] { floor = building.addJoists(type, level, {0, 21, 0}, {10.85, 26, 0}, {1, 0, 0}, 1); });
    for (const ElementId id : {girder->getId(), joist(5)})
        EXPECT_TRUE(
            vecAlmostEqual(project.getElement(id)->getCurveDriver()->getCurve()->getEnd(1), {11, 26, 10}, 1e-6));
}

TEST_F(JoistsTest, JoistsStayJoinedToATrussThatRisesWithThem) {
    const TrussFamily family;
    family.draw(3);
    const FamilySymbol* shape = loadFamily(&project, family.path);
    change([&] { building.addTruss(shape, type, {0, 20, 10}, {12, 20, 10}); });
    // Takes the floor from its girders to y = 20, where the joists start at the truss.
    change([&] { shift(floor->getId(), {0, 20, 0}); });
    const std::string before = describe(&project, floor);
    const auto isJoined = [&] { return project.getElement(joist(0))->getCurveDriver()->isJoinedAtEnd(0); };
    EXPECT_TRUE(isJoined());
    // The truss and the joists rise together. If one went ahead of the other, the joint could be
    // lost for good, which the description alone needn't show.
    change([&] { level->setElevation_(11); });
    EXPECT_TRUE(isJoined());
    EXPECT_EQ(describe(&project, floor), before);
}

// The floor was first moved slightly along its joists, which still end at their girders.
TEST_F(JoistsTest, JoistsMovedAlongThemselvesStillFindNewGirders) {
    draw(new GLine({0, 12, 10}, {12, 12, 10}));
    change([&] { shift(floor->getId(), {0, 0.5, 0}); });
    const std::string expected = "2.00:2.75 5.00:2.75 8.00:2.75 ";
    // Mirroring at y = 3 swaps the two girders, so the joists are as long as before, but their
    // starts are now at y = 6 instead of 0.
    edit(expected, [&] { mirrorElements(&project, {floor->getId()}, Plane({0, 1, 0}, {0, 3, 0})); });
    edit(expected, [&] { shift(floor->getId(), {0, 6, 0}); });
    // The start was mirrored to 6 and then moved by 6.
    EXPECT_NEAR(project.getElement(joist(0))->getCurveDriver()->getStart().y, 12, 1e-9);
}

// One joist is between posts, the others have no supports.
TEST_F(JoistsTest, JoistsBetweenPostsMoveWithTheOthers) {
    // A width of 0.5 takes 0.25 from each end, as a girder does, so a joist between two posts has
    // 2.75 and one without supports 3.00.
    const FamilySymbol* post = ColumnFamily{0.5}.load(&project);
    Level* ground = nullptr;
    change([&] { ground = building.addLevel(0); });
    for (const double y : {20.0, 26.0, 32.0})
        change([&] { ColumnFamily::place(&building, post, {2, y, 0}, ground, level); });
    change([&] { floor = building.addJoists(type, level, {2, 20, 0}, {8, 26, 0}, {0, 1, 0}, 3); });
    EXPECT_EQ(describe(&project, floor), "2.00:2.75 5.00:3.00 8.00:3.00 ");
    // The first joist leaves the posts at 20 and 26 and has to find those at 26 and 32.
    edit("2.00:2.75 5.00:3.00 8.00:3.00 ", [&] { shift(floor->getId(), {0, 6, 0}); });
    // Moved sideways, the first joist is off the posts and gets its full volume back.
    edit("3.00:3.00 6.00:3.00 9.00:3.00 ", [&] { shift(floor->getId(), {1, 0, 0}); });
    for (const int i : {0, 1, 2})
        EXPECT_NEAR(project.getElement(joist(i))->getCurveDriver()->getStart().y, 26, 1e-9) << i;
}

// The middle joist ends at a post below the girder.
TEST_F(JoistsTest, JoistReachesItsGirderWithoutItsPost) {
    FamilyInstance* post = nullptr;
    const FamilySymbol* type = ColumnFamily{.width = 0.8}.load(&project);
    change([&] { post = ColumnFamily::place(&building, type, {5, 0, 0}, building.addLevel(0), level); });
    // Joins the middle joist to the post. Half the post's width, 0.4, is then cut off instead of
    // the girder's 0.25: 5.35 * 0.5 = 2.675, which is printed as 2.67.
    change([&] { autoJoin(&project, true, {}); });
    EXPECT_EQ(describe(&project, floor), "2.00:2.75 5.00:2.67 8.00:2.75 ");
    edit("2.00:2.75 5.00:2.75 8.00:2.75 ", [&] { shift(post->getId(), {1.5, 0, 0}); });
    // Brings the post back to x = 5, so that deleting it starts from the same state as moving it
    // did.
    ASSERT_TRUE(project.getTransactions().undo());
    edit("2.00:2.75 5.00:2.75 8.00:2.75 ", [&] { project.deleteElementAndChildren(post->getId()); });
}

TEST_F(JoistsTest, JoistsOfACopiedFloorEndAtGirders) {
    draw(new GLine({0, 12, 10}, {12, 12, 10}));
    // The copies lie on the original, beside it on the same girders, and between the next pair of
    // girders.
    for (const XYZ& way : {XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 6, 0)}) {
        BeamSystem* copy = copyFloor(way);
        const char* expected[] = {"2.00:2.75 5.00:2.75 8.00:2.75 ", "3.00:2.75 6.00:2.75 9.00:2.75 "};
        EXPECT_EQ(describe(&project, copy), expected[way.x > 0]) << way.x << ' ' << way.y;
        EXPECT_EQ(describe(&project, floor), expected[0]) << way.x << ' ' << way.y;
        // A spacing of 6 leaves only the first and last positions. Rebuilding the copy must not
        // disturb the original, even where both lie in the same place.
        change([&] { EXPECT_EQ(copy->setSpacing(6), Err_Success); });
        EXPECT_EQ(describe(&project, copy), way.x > 0 ? "3.00:2.75 9.00:2.75 " : "2.00:2.75 8.00:2.75 ");
        change([&] { project.deleteElementAndChildren(copy->getId()); });
        EXPECT_EQ(describe(&project, floor), expected[0]) << "the copy is gone";
    }
}

TEST_F(JoistsTest, CopiedFloorKeepsJoistsShiftedAlongThemselves) {
    change([&] { shift(floor->getId(), {0, 0.5, 0}); });
    ASSERT_EQ(describe(&project, floor), "2.00:2.75 5.00:2.75 8.00:2.75 ");
    draw(new GLine({0, 12, 10}, {12, 12, 10}));
    for (const XYZ& way : {XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 6, 0)}) {
        const BeamSystem* copy = copyFloor(way);
        // Joists are matched by their numbers, and each start must differ from the original's by
        // exactly the way of the copy.
        for (const auto& [number, id] : copy->getMembers())
            EXPECT_TRUE(vecAlmostEqual(project.getElement(id)->getCurveDriver()->getStart(),
                                       project.getElement(joist(number))->getCurveDriver()->getStart() + way));
        EXPECT_EQ(describe(&project, copy),
                  way.x > 0 ? "3.00:2.75 6.00:2.75 9.00:2.75 " : "2.00:2.75 5.00:2.75 8.00:2.75 ");
    }
}

// It must be moved exactly once, with everything that follows it.
TEST_F(JoistsTest, UnlockedJoistMovesWithoutItsFloor) {
    const ElementId id = joist(1);
    change([&] { lockElement(&project, id, false); });
    const auto expectAt = [&](const XYZ& expected, const auto& work) {
        change([&] { EXPECT_EQ(work(), Err_Success); });
        const XYZ start = project.getElement(id)->getCurveDriver()->getStart();
        EXPECT_TRUE(vecAlmostEqual(start, expected)) << start.x << ' ' << start.y << ' ' << start.z;
    };
    expectAt({5.5, 0, 10}, [&] { return transformElements(&project, {id}, Trf::translation({0.5, 0, 0})); });
    // The joist is listed itself and also follows its level. Moved once it arrives at x = 6 and z
    // = 11, moved twice it would be too far in one of them.
    expectAt({6, 0, 11}, [&] {
        return transformElements(&project, {id, level->getId()}, Trf::translation({0.5, 0, 1}));
    });
    // Mirrored at x = 5, the joist goes from 6 to 4, while its locked neighbours stay at 2 and 8.
    expectAt({4, 0, 11}, [&] { return mirrorElements(&project, {id}, Plane({1, 0, 0}, {5, 0, 0})); });
    EXPECT_EQ(describe(&project, floor), "2.00:2.75 4.00:2.75 8.00:2.75 ");
}

TEST_F(JoistsTest, UnlockedJoistsAreCopiedWithTheirFloorAndGirders) {
    change([&] {
        lockElement(&project, joist(1), false);
        shift(joist(1), {0.5, 0, 0});
    });
    // The floor comes first, and the cases below rely on that when they use ids[0].
    const Arr<ElementId> ids{floor->getId(), girders[0]->getId(), girders[1]->getId()};
    const Trf way = Trf::translation({20, 0, 0});
    const auto group = [&] { return ElementGroup::create(&project, ids, "Bay"); };
    // copy() returns the id of the floor to look at. The free joist must keep its offset: 5.5 + 20
    // = 25.5, not the 25 of its position. Undoing each case lets the next one start from the same
    // project.
    const auto expectCopied = [&](const char* how, const auto& copy) {
        ElementId id;
        change([&] { id = copy(); });
        const auto* copied = project.getElementAs<BeamSystem>(id);
        ASSERT_TRUE(copied) << how;
        EXPECT_EQ(describe(&project, copied), "22.00:2.75 25.50:2.75 28.00:2.75 ") << how;
        ASSERT_TRUE(project.getTransactions().undo());
    };
    expectCopied("in a row", [&] { return BaseArray::create(&project, ids, way, 2)->getMember(1)[0]; });
    expectCopied("in another group", [&] {
        ElementGroup* bay = group();
        return bay->place(way)->getMemberIdFromIndex(bay->getMemberIndex(ids[0]));
    });
    // Nothing is copied here: the original moves with its group, so its own id is returned.
    expectCopied("moved with its group", [&] {
        transformElements(&project, {group()->getId()}, way);
        return ids[0];
    });
    expectCopied("pasted", [&] {
        Arr<ElementId> pasted;
        copyToClipboard(&project, nullptr, ids);
        pasteFromClipboard(&project, nullptr, {way, {}, false, {}}, &pasted);
        // The floor is found by its type, as the pasted ids needn't be in the order of the copied
        // ones.
        return *std::ranges::find_if(pasted, [&](ElementId id) { return project.getElementAs<BeamSystem>(id); });
    });
}

TEST_F(JoistsTest, AnUnlockedJoistStaysWhenItsFloorAndGirdersAreMovedAway) {
    // The unlocked joist isn't among the moved elements. It stays at x = 5 and, with both girders
    // gone, has its full 3.00, while the locked ones arrive at 22 and 28.
    edit("22.00:2.75 5.00:3.00 28.00:2.75 ", [&] {
        lockElement(&project, joist(1), false);
        EXPECT_EQ(transformElements(&project, {floor->getId(), girders[0]->getId(), girders[1]->getId()},
                                    Trf::translation({20, 5, 0})),
                  Err_Success);
    });
}

// As in a hall that gets another bay before its last girder.
TEST_F(JoistsTest, JoistsStayWhereAnotherGirderRemainsInThePlaceOfTheirs) {
    // Lies exactly on the second girder. When that one leaves for y = 12, the joists must keep
    // their length of 6 at this one instead of following to 12.
    draw(new GLine({0, 6, 10}, {12, 6, 10}));
    edit("2.00:2.75 5.00:2.75 8.00:2.75 ", [&] { shift(girders[1]->getId(), {0, 6, 0}); });
}

// The first and last joists meet the ends of a girder.
TEST_F(JoistsTest, GirderStaysWhenJoistsLeaveItsEnds) {
    // Restores the direction, corners and spacing before each case, as the case before has changed
    // the spacing or the direction. The joists are then at 0, 3, 6, 9 and 12.
    const auto lay = [&] {
        change([&] {
            EXPECT_EQ(floor->setDirection({0, 1, 0}), Err_Success);
            EXPECT_EQ(floor->setCorners({0, 0, 0}, {12, 6, 0}), Err_Success);
            EXPECT_EQ(floor->setSpacing(3), Err_Success);
        });
        change([&] { autoJoin(&project, true, {}); });
        // Without this joint at the girder's end the checks below would prove nothing.
        EXPECT_TRUE(girders[0]->getCurveDriver()->isJoinedAtEnd(1));
    };
    const auto expectStays = [&](const char* what, const auto& work) {
        lay();
        change([&] { EXPECT_EQ(work(), Err_Success); });
        XYZ start, end;
        girders[0]->getCurveDriver()->getEnds(&start, &end);
        EXPECT_TRUE(vecAlmostEqual(start, {0, 0, 10}) && vecAlmostEqual(end, {12, 0, 10})) << what << ' ' << end.x;
    };
    // The last joist goes from 12 to 10, and with a spacing of 4.5 to 9. The girder was joined to
    // it but must still end at 12 instead of being shortened to follow it.
    expectStays("closer", [&] { return floor->setSpacing(2.5); });
    expectStays("further apart", [&] { return floor->setSpacing(4.5); });
    expectStays("the other way", [&] { return floor->setDirection({1, 0, 0}); });
}

TEST_F(JoistsTest, JoistsMoveToTheNextOfSeveralGirders) {
    // Continues both girders from x = 12 to 24, so that one joist can stand where two girders
    // meet.
    for (const double y : {0.0, 6.0})
        draw(new GLine({12, y, 10}, {24, y, 10}));
    change([&] {
        floor->setSpacing(5);
        floor->setCorners({2, 0, 0}, {22, 6, 0});
    });
    change([&] { autoJoin(&project, true, {}); });
    EXPECT_EQ(describe(&project, floor), "2.00:2.75 7.00:2.75 12.00:2.75 17.00:2.75 22.00:2.75 ");
    // Number 2 goes from 12 to 10 and number 3 from 17 to 14, so joists slide away from the
    // meeting point and number 5 is added.
    edit("2.00:2.75 6.00:2.75 10.00:2.75 14.00:2.75 18.00:2.75 22.00:2.75 ", [&] { floor->setSpacing(4); });
    // The full volume, 12 * 0.5 = 6, shows that no cut remains at the girder's end.
    EXPECT_NEAR(volumeOf(girders[0]), 6, 1e-6) << "the joist that has left its end";
}

TEST_F(JoistsTest, JoistsAreAddedAndDeletedWithTheirPositions) {
    const ElementId first = joist(0), last = joist(2);
    // Positions at 2, 4, 6 and 8. Existing joists are moved and not replaced: number 0 is the same
    // element, and number 2 comes from 8 to 6.
    edit("2.00:2.75 4.00:2.75 6.00:2.75 8.00:2.75 ", [&] { EXPECT_EQ(floor->setSpacing(2), Err_Success); });
    EXPECT_EQ(joist(0), first);
    edit("2.00:2.75 4.00:2.75 - 8.00:2.75 ", [&] { project.deleteElementAndChildren(last); });
    // Position 4 is added at x = 10, but the gap at number 2 is kept: a joist that was deleted
    // must not come back when the floor grows.
    edit("2.00:2.75 4.00:2.75 - 8.00:2.75 10.00:2.75 ", [&] { floor->setCorners({2, 0, 0}, {10, 6, 0}); });
    // One joist was moved by the user, so it must not be deleted with its place.
    const ElementId free = joist(4), held = joist(3);
    change([&] { lockElement(&project, free, false); });
    // Up to x = 5 there is room only for 2 and 4, so numbers 2 to 4 are dropped, with the gap.
    edit("2.00:2.75 4.00:2.75 ", [&] { floor->setCorners({2, 0, 0}, {5, 6, 0}); });
    EXPECT_TRUE(project.getElement(free));
    EXPECT_FALSE(project.getElement(held));
    // The level already has this height. Setting it again must not bring back the dropped
    // positions.
    edit("2.00:2.75 4.00:2.75 ", [&] { level->setElevation_(10); });
    // 1e-9 is positive but would ask for about three billion joists over the width of 3. NaN needs
    // a check of its own kind, as comparisons with it are false.
    for (const double spacing : {0.0, -1.0, 1e-9, std::nan("")})
        change([&] { EXPECT_EQ(floor->setSpacing(spacing), Err_InvalidInput); });
    change([&] { project.deleteElementAndChildren(floor->getId()); });
    EXPECT_TRUE(project.getElement(free));
    EXPECT_FALSE(project.getElement(first));
}

TEST_F(JoistsTest, CopiedAndSplitJoistsBecomeOrdinaryBeams) {
    // A copy, and both halves of a split joist
    kvo::Map<ElementId, ElementId> copies;
    change([&] {
        copyElementsInPlace(&project, nullptr, {joist(1)}, &copies);
        shift(copies.at(joist(1)), {1, 0, 0});
    });
    // The ids are taken now, because after the split position 2 is empty and joist(2) no longer
    // leads to the beam.
    const ElementId copy = copies.at(joist(1)), cut = joist(2);
    ElementId rest;
    change([&] {
        const Owner<SplitHelper> helper = SplitHelper::createHelper(project.getElement(cut));
        EXPECT_EQ(helper->splitElem(&project, {8, 3, 10}, {0, 0, -1}, 0.1, nullptr, &rest), Err_Success);
    });
    EXPECT_EQ(describe(&project, floor), "2.00:2.75 5.00:2.75 - ");
    for (const ElementId id : {copy, cut, rest}) {
        const auto* beam = project.getElementAs<FamilyInstance>(id);
        ASSERT_TRUE(beam);
        // No trace of the floor may be left: neither the mark of a joist, nor a host, nor the
        // lock.
        EXPECT_FALSE(beam->isJoistSystemBeam() || beam->getHostId().isValid() || beam->isLocked());
    }
    change([&] {
        // Both halves can be moved freely to x = 8.5. The floor moves by 1 afterwards and must not
        // take them along to 9.5.
        EXPECT_EQ(transformElements(&project, {cut, rest}, Trf::translation({0.5, 0, 0})), Err_Success);
        shift(floor->getId(), {1, 0, 0});
    });
    EXPECT_NEAR(project.getElement(rest)->getCurveDriver()->getStart().x, 8.5, 1e-9);
    change([&] { project.deleteElementAndChildren(floor->getId()); });
    for (const ElementId id : {copy, cut, rest})
        EXPECT_TRUE(project.getElement(id));
}

TEST_F(JoistsTest, ReplacementJoistTakesOverItsPosition) {
    // The new beam is only 3 long and touches no girder.
    const ElementId former = joist(1), other = draw(new GLine({5, 1, 10}, {5, 4, 10}))->getId();
    edit("2.00:2.75 5.00:2.75 8.00:2.75 ", [&] {
        // The position is handed over before the former joist is deleted, while its data can still
        // be read. The new beam then gets the full length between the girders, hence 2.75.
        project.getElement(other)->getPasteHelper()->preserveDataOnReplace(project.getElement(former), {});
        project.deleteElementAndChildren(former);
    });
    EXPECT_EQ(joist(1), other);
    // The replacement moves from 5 to 6 with the floor, so it is held like the joist it replaced.
    edit("3.00:2.75 6.00:2.75 9.00:2.75 ", [&] { shift(floor->getId(), {1, 0, 0}); });
}

TEST_F(JoistsTest, PlacedGroupCopiesItsJoistFloor) {
    ElementGroup* group = nullptr;
    change([&] { group = ElementGroup::create(&project, {floor->getId()}, "Floor"); });
    ASSERT_TRUE(group);
    ElementGroup* other = nullptr;
    change([&] { other = group->place(Trf::translation({20, 0, 0})); });
    ASSERT_TRUE(other);
    const BeamSystem* twin = nullptr;
    // The copied floor is found by its type, since the group's members can include its joists too.
    for (const auto& [index, id] : other->getMembers())
        if (const auto* found = project.getElementAs<BeamSystem>(id))
            twin = found;
    ASSERT_TRUE(twin);
    EXPECT_EQ(describe(&project, twin), "22.00:3.00 25.00:3.00 28.00:3.00 ") << "no girders there";
    // Kept as an id, since edit() undoes and redoes the change and looks up only the original
    // floor again.
    const ElementId twinId = twin->getId();
    // Moving the other group must change only the copy. The description given here is that of the
    // original, which stays as it was.
    edit("2.00:2.75 5.00:2.75 8.00:2.75 ", [&] { shift(other->getId(), {1, 0, 0}); });
    EXPECT_EQ(describe(&project, project.getElementAs<BeamSystem>(twinId)), "23.00:3.00 26.00:3.00 29.00:3.00 ");
}

// They end at the girder that has moved, like those that were there before.
TEST_F(JoistsTest, JoistsAddedToAGroupReachTheGirdersInAllCopies) {
    change([&] { transformElements(&project, {girders[1]->getId()}, Trf::translation({0, 1, 0})); });
    ElementGroup *group = nullptr, *copy = nullptr;
    change([&] {
        group = ElementGroup::create(&project, {girders[0]->getId(), girders[1]->getId(), floor->getId()}, "Bay");
        copy = group->place(Trf::translation({0, 20, 0}));
    });
    change([&] {
        // The change is made in one group between these two calls, and finishing it brings the
        // other copies into line.
        group->beginModification();
        floor->setSpacing(1.5);
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    // A member has the same index in each copy of a group, so the index of the floor here leads to
    // its twin there.
    const auto* twin = project.getElementAs<BeamSystem>(
        copy->getGroupHelper()->getMemberIdFromIndex(group->getGroupHelper()->getMemberIndex(floor->getId())));
    EXPECT_EQ(twin->getMembers().size(), 5);
    // The copy is offset only along y, which the description leaves out, so the two texts must be
    // equal.
    EXPECT_EQ(describe(&project, twin), describe(&project, floor));
}

TEST_F(JoistsTest, JoistsSlopeInRotatedAndMirroredGroups) {
    Trf turned, mirrored;
    // A quarter turn about the vertical line through (30, 0), which takes (5, 0, 10) to (30, -25,
    // 10). The mirror at y = -10 takes (5, 6, 11) to (5, -26, 11).
    turned.setToRotationAtPoint({30, 0, 0}, {0, 0, 1}, M_PI / 2);
    mirrored.setMirrorTrf({0, -10, 0}, {0, 1, 0});
    ElementGroup* group = nullptr;
    change([&] {
        group = ElementGroup::create(&project, {girders[0]->getId(), girders[1]->getId(), floor->getId()}, "Floor");
    });
    std::pair<Trf, ElementGroup*> others[] = {{turned, nullptr}, {mirrored, nullptr}};
    for (auto& [way, other] : others)
        change([&] { other = group->place(way); });
    change([&] {
        group->beginModification();
        // Raised only after the groups were placed, so the slope has to reach the turned and the
        // mirrored copy through the modification of the group.
        shift(girders[1]->getId(), {0, 0, 1});
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    for (const auto& [way, other] : others) {
        const ElementId twin =
            other->getGroupHelper()->getMemberIdFromIndex(group->getGroupHelper()->getMemberIndex(joist(1)));
        for (const int end : {0, 1}) {
            const XYZ at = project.getElement(twin)->getCurveDriver()->getCurve()->getEnd(end);
            // In the first group the middle joist runs from (5, 0, 10) to (5, 6, 11). The
            // determinant in the message tells the cases apart: 1 for the turned copy and -1 for
            // the mirrored one.
            EXPECT_TRUE(vecAlmostEqual(at, way.mapPoint({5, 6.0 * end, 10.0 + end})))
                << way.det() << ": " << at.x << ' ' << at.y << ' ' << at.z;
        }
    }
}

// One girder is higher than the level of the floor.
TEST_F(JoistsTest, SlopingJoistsCanBeRotatedAndMirrored) {
    change([&] { shift(girders[1]->getId(), {0, 0, 1}); });
    const kvo::Set<ElementId> all{girders[0]->getId(), girders[1]->getId(), floor->getId()};
    const auto expectSlope = [&](const Trf& way, const char* when) {
        for (const int end : {0, 1}) {
            const XYZ at = project.getElement(joist(1))->getCurveDriver()->getCurve()->getEnd(end);
            EXPECT_TRUE(vecAlmostEqual(at, way.mapPoint({5, 6.0 * end, 10.0 + end})))
                << when << ": " << at.x << ' ' << at.y << ' ' << at.z;
        }
    };
    expectSlope({}, "raised");
    // 90 and 180 degrees keep the joists parallel to an axis, 30 doesn't. Each turn is undone, so
    // the expected points can be mapped from the same start.
    for (const double angle : {90.0, 180.0, 30.0}) {
        Trf turn;
        turn.setToRotationAtPoint({30, 0, 0}, {0, 0, 1}, angle * M_PI / 180);
        change([&] { EXPECT_EQ(transformElements(&project, all, turn), Err_Success); });
        expectSlope(turn, "turned");
        ASSERT_TRUE(project.getTransactions().undo());
    }
    // Pairs of normal and origin. The oblique normal has length 1, as 0.36 + 0.64 = 1. Note the
    // order below: setMirrorTrf() takes the origin first, Plane the normal.
    const std::pair<XYZ, XYZ> planes[] = {
        {{1, 0, 0}, {-1, 0, 0}}, {{0, 1, 0}, {0, -1, 0}}, {{0.6, 0.8, 0}, {-9, 0, 0}}};
    for (const auto& [normal, origin] : planes) {
        Trf mirror;
        mirror.setMirrorTrf(origin, normal);
        change([&] { EXPECT_EQ(mirrorElements(&project, all, Plane(normal, origin)), Err_Success); });
        expectSlope(mirror, "mirrored");
        ASSERT_TRUE(project.getTransactions().undo());
    }
}

TEST_F(JoistsTest, RepeatedFloorOmitsTheSameJoists) {
    change([&] { BaseArray::create(&project, {floor->getId()}, Trf::translation({20, 0, 0}), 2); });
    // Read before the changes, because a cut or deleted joist leaves an invalid id in its
    // position.
    const ElementId first = joist(0), middle = joist(1);
    // Counts the empty positions in each floor of the project, so the repeated one must lack as
    // many as the original. The changes aren't undone, so the count grows from 1 to 2.
    const auto expectMissing = [&](const char* what, int count, const auto& work) {
        change(work);
        for (const ElementId id : project.getElementTable().getIds(BeamSystem::s_GetARunTimeClass()))
            EXPECT_EQ(std::ranges::count_if(project.getElementAs<BeamSystem>(id)->getMembers(),
                                            [](const auto& member) { return !member.second.isValid(); }),
                      count)
                << what;
    };
    expectMissing("cut", 1, [&] {
        ElementId rest;
        SplitHelper::createHelper(project.getElement(middle))
            ->splitElem(&project, {5, 3, 10}, {0, 0, -1}, 0.1, nullptr, &rest);
    });
    expectMissing("deleted", 2, [&] { project.deleteElementAndChildren(first); });
}

TEST_F(JoistsTest, LockedJoistsFollowTheirFloorsPhase) {
    ElementId phases[2];
    change([&] {
        for (ElementId& phase : phases)
            phase = addPhase(&project);
        // The floor and its joists are older than both phases, so they are put into the first one
        // explicitly.
        for (const ElementId id : {floor->getId(), joist(0), joist(1), joist(2)})
            project.getElement(id)->setPhaseCreated_(phases[0]);
    });
    change([&] { lockElement(&project, joist(1), false); });
    const ElementIdParameterValue last(phases[1]);
    // The later phase reaches the unlocked joist as well, since a joist can't be older than its
    // floor. Only that joist lets its own phase be edited, as the locked ones take theirs from the
    // floor.
    change([&] { EXPECT_EQ(floor->setParameterValue(PHASE_CREATED, &last), Err_Success); });
    for (int i : {0, 1, 2}) {
        EXPECT_EQ(project.getElement(joist(i))->getCreatedPhaseId(), phases[1]) << "not before the floor";
        EXPECT_EQ(project.getElement(joist(i))->isParameterModifiable(PHASE_CREATED), i == 1) << i;
    }
    change([&] {
        floor->setPhaseCreated_(phases[0]);
        // Adds number 3, at x = 8. It must get the phase of the floor, although phases[1] is the
        // last one in the project.
        floor->setSpacing(2);
    });
    EXPECT_EQ(project.getElement(joist(3))->getCreatedPhaseId(), phases[0]) << "added later, as old as the floor";
}

}  // namespace
