// A row of walls, and one of groups with a window in each of them.
#include "Gathra/ElementGroup.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/Opening.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/OldDocument.h"

#include <functional>

namespace {

// The walls and the groups are repeated by two separate arrays with the same step, so the window
// of each group is in the wall at the same position. The tests change one array or both and check
// that windows and walls stay together.
struct RowsWithGroupsTest : FurnishedProject {
    const FamilySymbol *windows = nullptr, *benches = nullptr;
    VWall* wall = nullptr;
    ElementGroup* group = nullptr;
    // Some tests put an array of their own into row, and the checks then apply to that one.
    BaseArray *walls = nullptr, *row = nullptr;

    RowsWithGroupsTest() {
        windows = addInsertFamily("Window", OST_Windows, {-0.5, 0, 1}, {0.5, 0, 2});
        benches = addStretchedFamily("Bench", OST_Furniture);
        const Trf step = Trf::translation({0, 10, 0});
        change([&] {
            wall = addWall({0, 0, 0}, {8, 0, 0}, addLayers(0.3));
            // Walls at y = 0, 10 and 20 exist before the groups are repeated, so each copied
            // window finds one at its place.
            walls = BaseArray::create(&doc, {wall->getId()}, step, 3);
        });
        change([&] {
            // The window depends on a wall outside the group, and the bench stands free. The two
            // can thus react differently when the wall or the group moves.
            group = ElementGroup::create(
                &doc, {Drawing::place(windows, {3, 0, 0}, wall)->getId(), Drawing::place(benches, {2, 3, 0})->getId()},
                "Window and bench");
            row = BaseArray::create(&doc, {group->getId()}, step, 3);
        });
    }
    // The places are those in the first group, and the others follow at multiples of the distance
    // along y. Members are sorted by index, so the window is the first entry and the bench the
    // last.
    void expectPlaces(const XYZ& window, const XYZ& bench, double distance) const {
        for (int i = 0; i < 3; ++i) {
            const auto* own = doc.getElementAs<ElementGroup>(row->getMember(i)[0]);
            // With fewer than two members, the first and the last entry would be the same element
            // or none.
            ASSERT_EQ(own->getMembers().size(), 2u);
            const XYZ way(0, i * distance, 0);
            expectAt(doc.getElementAs<FamilyInstance>(own->getMembers().begin()->second), window + way);
            expectAt(doc.getElementAs<FamilyInstance>(own->getMembers().rbegin()->second), bench + way);
        }
    }
};

TEST_F(RowsWithGroupsTest, WindowsStayInTheirWalls) {
    const auto move = [&](const kvo::Set<ElementId>& ids, const XYZ& way) {
        EXPECT_EQ(transformElements(&doc, ids, Trf::translation(way)), Err_Success);
    };
    const struct {
        const char* name;
        XYZ window, bench;
        double distance;
        std::function<void()> work;
    } changes[] = {
        {"wall moved",
         {3, 1, 0},
         {2, 3, 0},
         10,
         [&] {
             // The window goes along with its wall and the bench stays, in the copies as well. The
             // row must not put the copied windows back to y = 0.
             move({wall->getId()}, {0, 1, 0});
         }},
        {"group moved",
         {4, 0, 0},
         {3, 3, 0},
         10,
         [&] {
             // The wall stays, so the window slides along it from x = 3 to 4 and keeps y = 0.
             move({group->getId()}, {1, 0, 0});
         }},
        {"both moved",
         {4, 1, 0},
         {3, 4, 0},
         10,
         [&] {
             // The window could be moved twice, by the wall and by its group. It has to move once,
             // from (3, 0) to (4, 1).
             move({wall->getId(), group->getId()}, {1, 1, 0});
         }},
        {"further apart",
         {3, 0, 0},
         {2, 3, 0},
         12,
         [&] {
             // Both arrays are changed in one transaction, so walls and windows arrive together at
             // y = 12 and 24.
             const DoubleParameterValue distance(12);
             EXPECT_EQ(walls->setParameterValue(ARRAY_DISTANCE, &distance), Err_Success);
             EXPECT_EQ(row->setParameterValue(ARRAY_DISTANCE, &distance), Err_Success);
         }},
    };
    for (const auto& [name, window, bench, distance, work] : changes) {
        SCOPED_TRACE(name);
        EXPECT_EQ(change(work), Err_Success);
        expectPlaces(window, bench, distance);
        EXPECT_TRUE(doc.getTransactions().undo());
        expectPlaces({3, 0, 0}, {2, 3, 0}, 10);
    }
}

TEST_F(RowsWithGroupsTest, GroupsAreNotRepeatedTogetherWithOtherElements) {
    const Arr<ElementId> both{wall->getId(), group->getId()};
    // Nothing is created, and the transaction must report the failure too instead of ending as a
    // success.
    EXPECT_NE(change([&] {
                  EXPECT_FALSE(BaseArray::create(&doc, both, Trf::translation({10, 0, 0}), 2));
              }),
              Err_Success);
}

TEST_F(RowsWithGroupsTest, GroupsAlsoMoveWhatOnlyTheFirstOneHasLost) {
    // A copy of the list, because the loop below deletes these members from the group while it
    // walks over them.
    const kvo::Map<int, ElementId> members = group->getMembers();
    // Each entry has the elements to move and the place of the bench afterwards. The bench moves
    // when the group does, and stays at (2, 3) when it's just the wall. The window goes to (4, 1)
    // either way.
    const std::pair<kvo::Set<ElementId>, XYZ> moves[] = {{{wall->getId(), group->getId()}, {3, 4, 0}},
                                                         {{wall->getId()}, {2, 3, 0}}};
    for (const auto& [index, id] : members)
        for (const auto& [moved, bench] : moves) {
            SCOPED_TRACE(std::to_string(index) + (moved.size() > 1 ? ", both moved" : ", wall moved"));
            // The copies keep this member, and it has no counterpart in the first group any more.
            // They still have to move it like the rest.
            EXPECT_EQ(change([&] { doc.deleteElementAndChildren(id); }), Err_Success);
            EXPECT_EQ(change([&] { transformElements(&doc, moved, Trf::translation({1, 1, 0})); }), Err_Success);
            // Starts at 1, since the first group now lacks a member.
            for (const int i : {1, 2}) {
                const auto& own = doc.getElementAs<ElementGroup>(row->getMember(i)[0])->getMembers();
                expectAt(doc.getElementAs<FamilyInstance>(own.begin()->second), XYZ(4, 1 + 10 * i, 0));
                expectAt(doc.getElementAs<FamilyInstance>(own.rbegin()->second), bench + XYZ(0, 10 * i, 0));
            }
            // The deletion and the move are two transactions. Both are undone, so that the next
            // round starts with a complete group again.
            EXPECT_TRUE(doc.getTransactions().undo());
            EXPECT_TRUE(doc.getTransactions().undo());
        }
}

TEST_F(RowsWithGroupsTest, NewMembersCanBeMovedInACopyAtOnce) {
    int index = 0;
    EXPECT_EQ(change([&] {
                  group->beginModification();
                  const ElementId added = Drawing::place(benches, {5, 3, 0})->getId();
                  group->addMember(added);
                  index = group->getGroupHelper()->getMemberIndex(added);
                  // The copies get the new bench here, within the transaction. Otherwise the
                  // second group would have no member with this index a few lines below.
                  group->finishModification();
                  auto* second = doc.getElementAs<ElementGroup>(row->getMember(1)[0]);
                  second->beginModification();
                  // The bench is moved in a copy. Finishing that copy passes the change on to all
                  // groups, also to the first one, so x is 5 + 1 = 6 in each.
                  transformElements(&doc, {second->getMembers().at(index)}, Trf::translation({1, 0, 0}));
                  EXPECT_EQ(second->finishModification(), Err_Success);
              }),
              Err_Success);
    for (const int i : {0, 1, 2})
        expectAt(doc.getElementAs<FamilyInstance>(
                     doc.getElementAs<ElementGroup>(row->getMember(i)[0])->getMembers().at(index)),
                 XYZ(6, 3 + 10 * i, 0));
}

// The window is alone in a group within the other one.
TEST_F(RowsWithGroupsTest, InnerGroupsStayWhereTheirWallHasTakenThem) {
    FamilyInstance* table = nullptr;
    BaseArray* others = nullptr;
    change([&] {
        table = asKindOf<FamilyInstance>(Drawing::place(benches, {5, 3, 0}));
        const auto* window = Drawing::place(windows, {6, 0, 0}, wall);
        const auto* inner = ElementGroup::create(&doc, {window->getId()}, "Window");
        const auto* outer = ElementGroup::create(&doc, {inner->getId(), table->getId()}, "Window and table");
        // With the step of the walls, the copied windows are again in the walls at y = 10 and 20.
        others = BaseArray::create(&doc, {outer->getId()}, walls->getStep(), 3);
    });
    // Moves the windows to x = 7 and y = 1 through their walls, without a change to any group.
    EXPECT_EQ(change([&] { transformElements(&doc, {wall->getId()}, Trf::translation({1, 1, 0})); }), Err_Success);
    EXPECT_EQ(change([&] {
                  auto* outer = doc.getElementAs<ElementGroup>(others->getMember(0)[0]);
                  outer->beginModification();
                  // Deleting the table changes the outer group and makes its copies update. The
                  // inner groups are members too, but must not be reset to x = 6 and y = 0, where
                  // the windows were before.
                  doc.deleteElementAndChildren(table->getId());
                  outer->finishModification();
              }),
              Err_Success);
    for (const int i : {0, 1, 2}) {
        const auto* outer = doc.getElementAs<ElementGroup>(others->getMember(i)[0]);
        // The inner group was listed first and is now the single member of the outer one.
        const auto* inner = doc.getElementAs<ElementGroup>(outer->getMembers().begin()->second);
        expectAt(doc.getElementAs<FamilyInstance>(inner->getMembers().begin()->second), XYZ(7, 1 + 10 * i, 0));
    }
}

TEST_F(RowsWithGroupsTest, GroupsOfCopiesStayWhenTheFirstOneIsDissolved) {
    ElementGroup* lamps = nullptr;
    change([&] {
        const FamilySymbol* type = addStretchedFamily("Lamp", OST_LightingFixtures);
        lamps = ElementGroup::create(&doc, {Drawing::place(type, {20, 3, 0})->getId()}, "Lamp");
        group = ElementGroup::create(&doc, {Drawing::place(type, {22, 3, 0})->getId()}, "Other lamp");
        // Each place has two groups that are repeated together, so one of them can be dissolved
        // while the array goes on with the other.
        row = BaseArray::create(&doc, {lamps->getId(), group->getId()}, Trf::translation({0, 10, 0}), 3);
    });
    // These are the copy of the other lamp's group at the second place, and the lamp in it at y =
    // 13. They are noted now because the array will no longer list this group.
    const ElementId second = row->getMember(1)[1], lamp = doc.getElementAs<ElementGroup>(second)->getMembers().at(1);
    EXPECT_EQ(change([&] { doc.deleteElementAndChildren(group->getId()); }), Err_Success);
    // Makes the array update its copies after the first of the two groups is gone. The noted lamp
    // must neither vanish nor move to y = 14.
    EXPECT_EQ(change([&] { transformElements(&doc, {lamps->getId()}, Trf::translation({0, 1, 0})); }), Err_Success);
    ASSERT_TRUE(doc.getElement(second));
    expectAt(doc.getElementAs<FamilyInstance>(lamp), {22, 13, 0});
    // What is left in the array at this place is the copy of the group that still exists.
    EXPECT_EQ(row->getMember(1).size(), 1);
    // Now the array has nothing to repeat. The group it left alone earlier must not be deleted
    // with it.
    EXPECT_EQ(change([&] { doc.deleteElementAndChildren(lamps->getId()); }), Err_Success);
    EXPECT_TRUE(doc.getElement(second));
}

// Before and after the first group is deleted with its bench.
TEST_F(RowsWithGroupsTest, NewGroupsAreNotPlacedOnTopOfADissolvedOne) {
    change([&] {
        const auto* bench = ElementGroup::create(&doc, {Drawing::place(benches, {20, 3, 0})->getId()}, "Bench");
        // The benches are at y = 3, 13, 23 and 33.
        row = BaseArray::create(&doc, {bench->getId()}, Trf::translation({0, 10, 0}), 4);
    });
    // The row chooses the place of the new group itself; y is what is expected.
    const auto addGroup = [&](double y) {
        EXPECT_EQ(change([&] { EXPECT_EQ(row->setCount(row->getCount() + 1), Err_Success); }), Err_Success);
        const auto* group = doc.getElementAs<ElementGroup>(row->getMember(row->getCount() - 1)[0]);
        expectAt(doc.getElementAs<FamilyInstance>(group->getMembers().begin()->second), {20, y, 0});
    };
    // A gap in the middle must not shift the new group. It goes one step beyond the last one, 33 +
    // 10 = 43, and not to 33, where a bench already stands.
    EXPECT_EQ(change([&] { doc.deleteElementAndChildren(row->getMember(2)[0]); }), Err_Success);
    addGroup(43);
    EXPECT_EQ(change([&] {
                  const auto* first = doc.getElementAs<ElementGroup>(row->getMember(0)[0]);
                  // The group and its bench are deleted together, so nothing is left at y = 3. The
                  // next group still goes beyond the last one, to 43 + 10 = 53.
                  doc.deleteElementsAndChildren(Arr<ElementId>{first->getId(), first->getMembers().begin()->second});
              }),
              Err_Success);
    addGroup(53);
}

// They are in a group of their own.
TEST_F(RowsWithGroupsTest, GroupedHolesAreNotRepeatedWithTheirSlab) {
    ElementGroup* holes = nullptr;
    const auto count = [&] { return doc.getElementTable().getIds(Opening::s_GetARunTimeClass()).size(); };
    // Openings that the project may already have are left out by comparing with this count.
    const size_t before = count();
    change([&] {
        const Floor* slab = addSlab({20, 0, 0}, {28, 5, 0}, addLayers(0.5), floor);
        const auto* hole = Opening::create(&doc, slab->getId(),
                                           addSketch(addSketchPlane(floor), {{21, 1, 0}, {22, 1, 0}, {22, 2, 0}}));
        holes = ElementGroup::create(&doc, {hole->getId()}, "Hole");
        // The slabs are at y = 0, 10 and 20. The hole belongs to a group, so the two new slabs
        // come without one.
        BaseArray::create(&doc, {slab->getId()}, Trf::translation({0, 10, 0}), 3);
    });
    EXPECT_EQ(count(), before + 1);
    // Repeating the group itself does copy the hole, two more times. The step is that of the
    // slabs, so each copy has one at its place.
    change([&] { BaseArray::create(&doc, {holes->getId()}, Trf::translation({0, 10, 0}), 3); });
    EXPECT_EQ(count(), before + 3);
}

// Older versions also repeated groups together with other elements, and stored the elements of all members.
TEST_F(RowsWithGroupsTest, GroupsLeaveMixedArraysOfOlderFiles) {
    // Writes ids as a list the way the file has them, for instance "[7,9]", so that the text can
    // be found and replaced.
    const auto name = [](std::initializer_list<ElementId> ids) {
        std::string text;
        for (const ElementId id : ids)
            text += (text.empty() ? "[" : ",") + std::to_string(id.getInt());
        return text + "]";
    };
    ElementId copies[3][2];
    std::string members;
    for (const int i : {0, 1, 2}) {
        // Each line is one place of the array: its wall and its group.
        copies[i][0] = walls->getMember(i)[0], copies[i][1] = row->getMember(i)[0];
        members += (i ? "," : "") + name({copies[i][0], copies[i][1]});
    }
    // The groups stay but are no longer repeated by an array of their own. From now on, just the
    // rewritten array of walls refers to them.
    change([&] { doc.deleteElementAndChildren(row->getId()); });
    OldDocument old(doc, OldDocument::kLastNumber);
    // Turns the list of the first member's elements into one list per place, each with a wall and
    // a group.
    old.rewrite(walls->getId(), "\"m_first\":" + name({copies[0][0]}), "\"m_members\":[" + members + "]");
    // After each pair of the first wall and a copy, the matching pair of groups is inserted, as if
    // they had been repeated together.
    for (const int i : {1, 2})
        old.rewrite(walls->getId(), name({copies[0][0], copies[i][0]}),
                    name({copies[0][0], copies[i][0]}) + "," + name({copies[0][1], copies[i][1]}));
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    const auto moveTogether = [&](ElementId id, const XYZ& way) {
        World::changeIn(opened, [&] { transformElements(opened, {id}, Trf::translation(way)); });
    };
    // The array must leave the groups alone, so this moves the first one to x = 4 for the window
    // and 3 for the bench, while the copies stay at 3 and 2.
    moveTogether(copies[0][1], {1, 0, 0});
    // The walls are still repeated. All three move to y = 1, 11 and 21 and take their windows
    // along, and the benches keep y = 3, 13 and 23.
    moveTogether(copies[0][0], {0, 1, 0});
    for (const int i : {0, 1, 2}) {
        const auto& members = opened->getElementAs<ElementGroup>(copies[i][1])->getMembers();
        expectAt(opened->getElementAs<FamilyInstance>(members.begin()->second), {i == 0 ? 4.0 : 3.0, 1 + 10.0 * i, 0});
        expectAt(opened->getElementAs<FamilyInstance>(members.rbegin()->second), {i == 0 ? 3.0 : 2.0, 3 + 10.0 * i, 0});
    }
}

}  // namespace
