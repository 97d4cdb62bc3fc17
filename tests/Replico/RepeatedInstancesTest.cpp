// Components repeated by arrays and groups: each copy is at the right position, cuts its wall, and has exactly one set
// of parts.
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Instances/FurnishedProject.h"

#include <functional>

namespace {

// Repeats furniture, doors, partitions and whole walls, and judges the copies by where they are,
// how much of a wall is left and how many components are in the document. Wall volumes serve as
// the measure for cuts and joins, since a missing hole or an end that isn't trimmed changes them.
// Most edits are made to the first member, after which the copies must agree with it without
// gaining or losing parts. The edits run inside change(), and its result or the failures of the
// document tell whether an edit was refused.
struct RepeatedInstancesTest : FurnishedProject {
    // Makes a row of three with a step of 3 along x and compares the copies with the first one's
    // origin. The assertion leaves this helper alone, so a calling test goes on after it.
    void expectSteps(const FamilyInstance* first) {
        BaseArray* array = nullptr;
        change([&] { array = BaseArray::create(&doc, {first->getId()}, Trf::translation({3, 0, 0}), 3); });
        ASSERT_TRUE(array);
        const XYZ start = first->getTrf().getOrigin();
        for (int i : {1, 2})
            expectAt(doc.getElementAs<FamilyInstance>(array->getMember(i)[0]), start + XYZ(3.0 * i, 0, 0));
    }
    // Counts tables and chairs alike.
    size_t countPlaced() const {
        // Instances inside family definitions are skipped, as they aren't placed in the project.
        // The comparison adds 1 or 0.
        size_t count = 0;
        for (ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
            count += !doc.getElement(id)->isInAFamily();
        return count;
    }
};

TEST_F(RepeatedInstancesTest, RepeatedDesksAreEvenlySpaced) {
    expectSteps(place(addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 1}); }), {1, 8, 0}));
}

TEST_F(RepeatedInstancesTest, EachRepeatedDoorCutsTheWall) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {12, 0, 0}, addLayers(0.3)); });
    const double whole = volumeOf(wall);
    expectSteps(placeIn(addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1}), {2, 0, 0}, wall));
    // Each door removes 0.9 * 2.1 * 0.3 = 0.567. The copies are at x = 5 and 8, well inside the
    // wall of 12, so three full holes are missing.
    EXPECT_NEAR(whole - volumeOf(wall), 3 * 0.9 * 2.1 * 0.3, 1e-6);
}

// Whether the partitions existed when the first one was joined, or were added later.
TEST_F(RepeatedInstancesTest, RepeatedPartitionsEndAtTheirWall) {
    BaseArray* array = nullptr;
    change([&] {
        addWall({0, 0, 0}, {0, 20, 0}, addLayers(0.3));
        VWall* partition = addWall({0, 2, 0}, {4, 2, 0}, addLayers(0.1));
        // Joins the first partition before it is repeated, so the copies made next have a joined
        // original.
        autoJoin(&doc, true, {});
        array = BaseArray::create(&doc, {partition->getId()}, Trf::translation({0, 3, 0}), 3);
    });
    // Adds partitions at y = 11 and 14, which still meet the wall of 20.
    change([&] { EXPECT_EQ(array->setCount(5), Err_Success); });
    // The partitions begin on the middle line of the wall. One that isn't joined would keep the
    // 0.15 up to the wall's face and have a larger volume than the first.
    const double first = volumeOf(doc.getElement(array->getMember(0)[0]));
    for (int i = 1; i < 5; ++i)
        EXPECT_NEAR(volumeOf(doc.getElement(array->getMember(i)[0])), first, 1e-9) << i;
}

// So that its door opens to the other side.
TEST_F(RepeatedInstancesTest, RepeatedPartitionsStayJoinedWhenTheFirstOneIsRotatedByHalfATurn) {
    VWall* partition = nullptr;
    BaseArray* array = nullptr;
    change([&] {
        for (const double y : {0, 7})
            addWall({0, y, 0}, {20, y, 0}, addLayers(0.3));
        partition = addWall({2, 0, 0}, {2, 7, 0}, addLayers(0.1));
        autoJoin(&doc, true, {});
        array = BaseArray::create(&doc, {partition->getId()}, Trf::translation({5, 0, 0}), 3);
    });
    // The axis goes through the middle of the partition, so it covers the same place afterwards
    // but its two ends have changed walls. The joins have to change along with them.
    change([&] { rotateElements(&doc, {partition->getId()}, GLine({2, 3.5, 0}, {2, 3.5, 1}), M_PI); });
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    // The distance between the middle lines is 7, and half a thickness of 0.15 goes off at each
    // end, which leaves 6.7.
    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR(volumeOf(doc.getElement(array->getMember(i)[0])), 6.7 * 3 * 0.1, 1e-6) << i;
}

// Other rows end on the same side of each row, below and above its middle.
TEST_F(RepeatedInstancesTest, OverlappingRowsOfWallsStayJoined) {
    change([&] {
        // Three walls form a U that is 9 long on its closed side. With a step of 4 these sides
        // overlap on the same line, and the ends of the next rows meet the first one at y = 4 and
        // 8.
        const XYZ corners[] = {{5, 0, 0}, {0, 0, 0}, {0, 9, 0}, {5, 9, 0}};
        Arr<ElementId> walls;
        for (const int i : {0, 1, 2})
            walls.push_back(addWall(corners[i], corners[i + 1], addLayers(0.3))->getId());
        autoJoin(&doc, true, {});
        BaseArray::create(&doc, walls, Trf::translation({0, 4, 0}), 3);
    });
    // The document is read back after the joins were made, and no report about their lists may
    // turn up.
    reopen();
    EXPECT_FALSE(claimReport("lists of joins"));
}

TEST_F(RepeatedInstancesTest, ADoorThroughTwoWallsCanSwitchItsHost) {
    VWall* walls[2] = {};
    change([&] {
        // The walls are as thick as the distance between them, so they touch and one door can go
        // through both.
        for (const int i : {0, 1})
            walls[i] = addWall({0, 0.3 * i, 0}, {12, 0.3 * i, 0}, addLayers(0.3));
    });
    FamilyInstance* door =
        placeIn(addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1}), {3, 0, 0}, walls[0]);
    change([&] { door->addExtraHostId(walls[1]->getId()); });
    change([&] { door->changeHost(walls[1]->getId(), 3); });
    EXPECT_EQ(door->getHostId(), walls[1]->getId());
    // The new host must leave the list of extra hosts, or the same wall would be entered twice.
    EXPECT_FALSE(door->getExtraHostIds().contains(walls[1]->getId()));
}

TEST_F(RepeatedInstancesTest, WallsAreRepeatedWithTheirDoors) {
    const FamilySymbol* doors = addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1});
    const Trf step = Trf::translation({0, 5, 0});
    // Two ways to get three walls: a row of three, or a group with two further placements. The
    // second placement starts from the first, so the walls are at y = 5 and 10 in both cases.
    const std::function<void(ElementId)> kinds[] = {
        [&](ElementId wall) { BaseArray::create(&doc, {wall}, step, 3); },
        [&](ElementId wall) { ElementGroup::create(&doc, {wall}, "Wall")->place(step)->place(step); },
    };
    // The second round is 20 further along x, clear of the walls of the first, which stay in the
    // document.
    for (const int i : {0, 1}) {
        VWall* wall = nullptr;
        change([&] { wall = addWall({20.0 * i, 0, 0}, {20.0 * i + 9, 0, 0}, addLayers(0.3)); });
        placeIn(doors, {20.0 * i + 3, 0, 0}, wall);
        const size_t before = countPlaced();
        change([&] { kinds[i](wall->getId()); });
        // Two walls are added and each brings exactly one door.
        EXPECT_EQ(countPlaced(), before + 2);
        for (const ElementId id : doc.getElementTable().getIds(SWall::s_GetARunTimeClass()))
            if (!doc.getElement(id)->isInAFamily()) {
                // A wall of 9 by 3 by 0.3 has a volume of 8.1, and one hole takes off 0.567. Two
                // doors in the same place wouldn't show here, which is why they are also counted.
                EXPECT_NEAR(volumeOf(doc.getElement(id)), 9 * 3 * 0.3 - 0.9 * 2.1 * 0.3, 1e-6);
            }
    }
}

// The door isn't a copy itself, and stays when the first wall changes.
TEST_F(RepeatedInstancesTest, ADoorAddedToARepeatedWallIsKept) {
    VWall* wall = nullptr;
    BaseArray* array = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {12, 0, 0}, addLayers(0.3));
        array = BaseArray::create(&doc, {wall->getId()}, Trf::translation({0, 5, 0}), 2);
    });
    const Element* copy = doc.getElement(array->getMember(1)[0]);
    // The door goes into the copy, so the first wall has no counterpart for it.
    placeIn(addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1}), {2, 5, 0}, copy);
    const double hole = 0.9 * 2.1 * 0.3;
    EXPECT_NEAR(volumeOf(wall) - volumeOf(copy), hole, 1e-6);
    // The height is changed on the first wall and must reach the copy without costing it its own
    // door.
    change([&] { EXPECT_EQ(wall->setHeight(4), Err_Success); });
    copy = doc.getElement(array->getMember(1)[0]);
    // The full wall would now be 12 * 4 * 0.3 = 14.4, and the hole is still missing from it.
    EXPECT_NEAR(volumeOf(copy), 12 * 4 * 0.3 - hole, 1e-6);
}

TEST_F(RepeatedInstancesTest, RowMembersCannotBeMovedIndividually) {
    const FamilyInstance* desk = place(addFamily("Desk", OST_Furniture,
                                                 [&](Family*) {
                                                     addBlock({0, 0, 0}, {2, 1, 1});
                                                 }),
                                       {1, 8, 0});
    BaseArray* array = nullptr;
    change([&] { array = BaseArray::create(&doc, {desk->getId()}, Trf::translation({3, 0, 0}), 3); });
    const ElementId copy = array->getMember(1)[0];
    const Trf way = Trf::translation({0, 2, 0});
    // Moving a copy alone makes the whole transaction fail, so the result of change() is what is
    // tested here. The copy then has to be at its old place.
    EXPECT_NE(change([&] { transformElements(&doc, {copy}, way); }), Err_Success);
    EXPECT_TRUE(doc.getFailures()->getRefusal().contains("follow the first one"));
    expectAt(doc.getElementAs<FamilyInstance>(copy), {4, 8, 0});
    // The same copy may be moved when the first member and the rest of the row go with it.
    change([&] { transformElements(&doc, {desk->getId(), copy, array->getMember(2)[0]}, way); });
    expectAt(doc.getElementAs<FamilyInstance>(copy), {4, 10, 0});
}

// Two tables with four chairs each are ten components, whatever is done to the first table.
TEST_F(RepeatedInstancesTest, RepeatedTablesHaveOneSetOfChairsEach) {
    const FamilySymbol* type = addTableWithChairs();
    for (const bool isGrouped : {false, true}) {
        FamilyInstance* table = place(type, {0, 20.0 * isGrouped, 0});
        // A table and its four chairs are five components. Taking them off leaves what was there
        // before this round, so the counts below concern this table and its copy.
        const size_t others = countPlaced() - 5;
        ElementGroup* group = nullptr;
        change([&] {
            const Trf step = Trf::translation({0, 6, 0});
            if (isGrouped)
                (group = ElementGroup::create(&doc, {table->getId()}, "Seats"))->place(step);
            else
                BaseArray::create(&doc, {table->getId()}, step, 2);
        });
        EXPECT_EQ(countPlaced() - others, 10u);
        for (int i = 0; i < 2; ++i) {
            // A grouped table has to be moved within an edit of its group, while the first table
            // of a row can be moved directly. Two moves are made because chairs left over from an
            // update could also pile up at the second one.
            change([&] {
                if (group)
                    group->beginModification();
                move(table, {1, 0, 0});
                if (group)
                    group->finishModification();
            });
            EXPECT_EQ(countPlaced() - others, 10u) << "moved " << i + 1;
        }
        // Marks everything as changed, so the chairs are computed again without any edit. The new
        // ones must take the place of the old ones and not be added to them.
        change([&] { markAllAtomsTouched(&doc); });
        EXPECT_EQ(countPlaced() - others, 10u) << "computed anew";
    }
}

}  // namespace
