// Groups with externally hosted members, such as windows in a wall, follow their host, whatever else is moved with it.
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Instances/FamilyInstance.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/Phases.h"

#include <functional>
#include <numbers>

namespace {

// A wall from (0, 0) to (20, 0) with a window in a group, a second group at a distance of 4, and a window without a
// group. All have their sill on the left of the wall. On this side there are also a sign in a group, and one without.
struct CarriedGroupsTest : FurnishedProject {
    // Set once in the constructor; the tests use its type for further walls, so that these are 0.3
    // thick too.
    VWall* wall = nullptr;
    Arr<ElementId> ids;  // the three windows and the two signs
    ElementId group, second, groupOfSign;

    // The wall is finished before the inserts are placed in it, and these before they are grouped,
    // each in a change of its own. Windows start at x = 2, 6 and 10, signs at 13 and 16, so
    // nothing overlaps when groups are moved by small distances.
    CarriedGroupsTest() {
        change([&] { wall = addWall({0, 0, 0}, {20, 0, 0}, addLayers(0.3)); });
        const FamilySymbol* type = addFamily("Window", OST_Windows, [&](Family* family) {
            // Within the family, this wall is the one that the opening cuts. It is as thick as the
            // real one, so the sill block, which begins at y = 0.15, starts at the face of the
            // wall and sticks out by 0.25.
            const VWall* place = addWall({-2, 0, 0}, {2, 0, 0}, addLayers(0.3));
            family->updateDummyRefIds({place->getId()});
            family->addDummyRefTypeId(FamHost::Wall);
            family->setHasAnyCuts(true, false);
            Opening::create(&doc, place->getId(),
                            addSketch(addSketchPlane(addPlane(1, 0)), {{0, 0, 1}, {1, 0, 1}, {1, 0, 2}, {0, 0, 2}}));
            addBlock({0, 0.15, 0.9}, {1, 0.4, 1});
        });
        const FamilySymbol* sign = addSocketFamily();
        const ElementId first = placeIn(type, {2, 0, 0}, wall)->getId(),
                        single = placeIn(type, {10, 0, 0}, wall)->getId();
        const Element* signs[2] = {};
        change([&] {
            // The signs sit on the face of the wall, half of 0.3 from its axis, and not on the
            // axis like the windows.
            for (const int i : {0, 1})
                signs[i] = Drawing::place(sign, {13.0 + 3 * i, 0.15, 1}, wall);
        });
        change([&] {
            // The second window is not placed by hand but comes from placing the group again, so
            // it is a true twin of the first.
            ElementGroup* one = ElementGroup::create(&doc, {first}, "Window");
            ElementGroup* two = one->place(Trf::translation({4, 0, 0}));
            group = one->getId(), second = two->getId();
            groupOfSign = ElementGroup::create(&doc, {signs[0]->getId()}, "Sign")->getId();
            // The tests rely on this order: 0 and 1 are the grouped windows, 2 is the single one,
            // 3 is the grouped sign and 4 the single one.
            ids = {first, two->getMembers().begin()->second, single, signs[0]->getId(), signs[1]->getId()};
        });
    }
    // Moves a member within its group, by default the first window, which also moves those of the other groups.
    void moveWithinGroup(const XYZ& way, ElementId member = ElementId()) {
        // An invalid id, the default, stands for the first window. The group to open is looked up
        // from the member itself, so this also works for signs, for partitions and for members of
        // a group within another group, where the inner one is opened.
        const ElementId moved = member.isValid() ? member : ids[0];
        EXPECT_EQ(change([&] {
                      auto* around = doc.getElementAs<ElementGroup>(doc.getElement(moved)->getGroupId());
                      around->beginModification();
                      EXPECT_EQ(transformElements(&doc, {moved}, Trf::translation(way)), Err_Success);
                      EXPECT_EQ(around->finishModification(), Err_Success);
                  }),
                  Err_Success);
    }
    // To the group of the first window, which also rises.
    ElementId addPartition() {
        // The new wall and the rise of 0.25 belong to one modification, so the other groups of the
        // type must take over a new member and a moved one at once. The id is returned so that a
        // test can move the partition later.
        ElementId partition;
        EXPECT_EQ(change([&] {
                      auto* around = doc.getElementAs<ElementGroup>(group);
                      around->beginModification();
                      partition = addWall({2, 5, 0}, {8, 5, 0}, wall->getTypeId())->getId();
                      EXPECT_TRUE(around->addMember(partition));
                      EXPECT_EQ(transformElements(&doc, {ids[0]}, Trf::translation({0, 0, 0.25})), Err_Success);
                      EXPECT_EQ(around->finishModification(), Err_Success);
                  }),
                  Err_Success);
        return partition;
    }
    // Boxes are compared instead of insertion points, because they also show on which side of the
    // wall the sill is. The tests turn them by right angles or mirror them along an axis, so a
    // transformed box still fits exactly.
    Outline boxOf(ElementId id) const {
        Outline box;
        EXPECT_TRUE(doc.getElement(id)->getBBox(&box));
        return box;
    }
};

TEST_F(CarriedGroupsTest, GroupMirroredAlongAWallStaysOnItsSide) {
    const Outline before = boxOf(ids[0]);
    // The plane stands across the wall at x = 8, so x becomes 16 - x and the window from 2 to 3
    // goes to 13 to 14. Its new minimum therefore comes from its old maximum, while y must stay as
    // it is, or the sill would have changed sides.
    change([&] { EXPECT_EQ(mirrorElements(&doc, {group}, Plane({1, 0, 0}, {8, 0, 0})), Err_Success); });
    EXPECT_NEAR(boxOf(ids[0]).getMin().x, 16 - before.getMax().x, 1e-6);
    EXPECT_NEAR(boxOf(ids[0]).getMin().y, before.getMin().y, 1e-6);
    EXPECT_NEAR(boxOf(ids[0]).getMax().y, before.getMax().y, 1e-6);
}

TEST_F(CarriedGroupsTest, AMirroredSignFollowsItsWallInTheSameTransaction) {
    const XYZ before = boxOf(ids[3]).getMin();
    change([&] {
        // The wall moves before the change is finished, so the mirrored sign must already be
        // linked to it. A lost link would leave y as it was, and a sign carried twice would be 10
        // further instead of 5.
        EXPECT_EQ(mirrorElements(&doc, {groupOfSign}, Plane({1, 0, 0}, {8, 0, 0})), Err_Success);
        EXPECT_EQ(transformElements(&doc, {wall->getId()}, Trf::translation({0, 5, 0})), Err_Success);
    });
    EXPECT_NEAR(boxOf(ids[3]).getMin().y, before.y + 5, 1e-6);
}

TEST_F(CarriedGroupsTest, GroupedInsertsFollowTheirWallLikeUngroupedOnes) {
    Trf turn, mirror;
    turn.setToRotationAtPoint({}, {0, 0, 1}, std::numbers::pi / 2);
    // The transformation takes the point first and then the normal, the plane below the other way
    // round. Both describe the mirror at x = 25, where x becomes 50 - x; they have to agree, since
    // one gives the expected boxes and the other does the work.
    mirror.setMirrorTrf({25, 0, 0}, {1, 0, 0});
    const GLine axis({0, 0, 0}, {0, 0, 1});
    const Plane plane({1, 0, 0}, {25, 0, 0});
    const ElementId wallId = wall->getId();
    const struct {
        const char* how;
        Trf way;
        std::function<Err()> work;
    } cases[] = {
        {"moved with one group", Trf::translation({1.5, 3, 0}),
         [&] {
             // The group is selected and its window also hangs on the moved wall. It must go 3
             // along y, not 6, and the members that aren't selected must arrive as well.
             return transformElements(&doc, {wallId, group}, Trf::translation({1.5, 3, 0}));
         }},
        {"turned", turn, [&] { return rotateElements(&doc, {wallId}, axis, std::numbers::pi / 2); }},
        {"mirrored", mirror, [&] { return mirrorElements(&doc, {wallId}, plane); }},
        {"mirrored with all", mirror,
         [&] {
             // Everything but the single sign is selected, so that members with two reasons to be
             // mirrored are next to one with a single reason. Mirrored twice, an insert would be
             // back at its old place.
             return mirrorElements(&doc, {wallId, group, second, ids[2], groupOfSign}, plane);
         }},
        {"mirrored with one group", mirror,
         [&] {
             return mirrorElements(&doc, {wallId, group}, plane);
         }},
    };
    for (const auto& [how, way, work] : cases) {
        SCOPED_TRACE(how);
        std::vector<std::pair<ElementId, Outline>> due;
        for (const ElementId id : ids) {
            due.emplace_back(id, boxOf(id));
            // The boxes have to be taken before the work is done; afterwards they couldn't be told
            // from a wrong result.
            due.back().second.transform(way);
        }
        const auto expectAll = [&](const char* when) {
            // Both corners are compared, because a window that was turned around in its place
            // might still share one of them.
            for (const auto& [id, box] : due) {
                const Outline now = boxOf(id);
                EXPECT_LT(vecDist(now.getMin(), box.getMin()) + vecDist(now.getMax(), box.getMax()), 1e-6)
                    << when << ", " << id.getInt() << ": " << now.getMin().x << ' ' << now.getMin().y;
            }
        };
        EXPECT_EQ(change([&] { EXPECT_EQ(work(), Err_Success); }), Err_Success)
            << doc.getFailures()->getRefusal().c_str();
        expectAll("moved");
        // A second change shows whether the groups still know how they lie to each other after the
        // wall has carried them. Just the two grouped windows rise; the single one and the signs
        // must keep their boxes.
        moveWithinGroup({0, 0, 0.5});
        for (const int i : {0, 1})
            due[i].second = Outline(due[i].second.getMin() + XYZ(0, 0, 0.5), due[i].second.getMax() + XYZ(0, 0, 0.5));
        expectAll("raised");
        // One undo for the raised window and one for the case itself, so each case starts from the
        // fixture's state.
        ASSERT_TRUE(doc.getTransactions().undo());
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// The first window isn't a member, because its wall was grouped earlier.
TEST_F(CarriedGroupsTest, WindowsAreMirroredWithTheirWallOrItsGroup) {
    const FamilySymbol* type = addInsertFamily("Bay", OST_Windows, {0, 0, 1}, {1, 0, 2}, [&] {
        for (const int axis : {0, 1})
            addPlane(axis, 0)->setDefinesOrigin(true);
        addBlock({0, 0.15, 0.9}, {1, 0.4, 1});
    });
    VWall *front = nullptr, *single = nullptr;
    ElementGroup *original = nullptr, *copy = nullptr;
    change([&] {
        front = addWall({0, 30, 0}, {20, 30, 0}, wall->getTypeId());
        single = addWall({0, 50, 0}, {20, 50, 0}, wall->getTypeId());
        original = ElementGroup::create(&doc, {front->getId()}, "Front");
        copy = original->place(Trf::translation({0, 10, 0}));
    });
    // One window goes into the wall of the copied group, at y = 40, and one into the ungrouped
    // wall at 50. Neither is added to a group, so they can follow only through their hosts.
    const ElementId windows[] = {placeIn(type, {4, 40, 0}, doc.getElement(copy->getMembers().begin()->second))->getId(),
                                 placeIn(type, {4, 50, 0}, single)->getId()};
    // The front at y = 30 stays behind, so that afterwards the two groups are mirror images of
    // each other.
    const kvo::Set<ElementId> moved{copy->getId(), single->getId()};
    const Plane plane({0, 1, 0}, {0, 100, 0});
    Trf mirror;
    // With the plane at y = 100, y becomes 200 - y: the wall at 40 goes to 160 and the one at 50
    // to 150.
    mirror.setMirrorTrf(plane.getOrigin(), plane.getNorm());
    for (const bool isTransform : {false, true}) {
        Outline due[] = {boxOf(windows[0]), boxOf(windows[1])};
        const auto expectMirrored = [&](const char* when) {
            for (const int i : {0, 1})
                EXPECT_LT(vecDist(boxOf(windows[i]).getMin(), due[i].getMin()), 1e-6)
                    << when << ", " << isTransform << ", " << i << ": " << boxOf(windows[i]).getMin().y;
        };
        for (Outline& box : due)
            box.transform(mirror);
        change([&] {
            // A mirroring transformation and the function for mirroring must have the same effect
            // on the windows.
            EXPECT_EQ(isTransform ? transformElements(&doc, moved, mirror) : mirrorElements(&doc, moved, plane),
                      Err_Success);
        });
        expectMirrored("mirrored");
        // Changing the wall in the group that wasn't mirrored updates its mirrored twin. The
        // window in the twin is no member, so the update must keep that wall as its host and leave
        // the window where it is.
        change([&] {
            original->beginModification();
            EXPECT_EQ(front->setHeight(4), Err_Success);
            EXPECT_EQ(original->finishModification(), Err_Success);
        });
        expectMirrored("wall raised in all groups");
        // Takes back the new height and then the mirroring, so the second round begins with the
        // same boxes.
        ASSERT_TRUE(doc.getTransactions().undo());
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

TEST_F(CarriedGroupsTest, GroupedOpeningsMoveWithTheirFloor) {
    Floor* slab = nullptr;
    const Element* hole = nullptr;
    change([&] { slab = addSlab({0, 20, 0}, {10, 30, 0}, addLayers(0.5), floor); });
    change([&] {
        hole = Opening::create(&doc, slab->getId(),
                               addSketch(addSketchPlane(floor), {{1, 21, 0}, {3, 21, 0}, {3, 22, 0}, {1, 22, 0}}));
        // The copy of the hole lies 4 and 2 further in the same slab, where it must cut as well.
        // The slab is 10 x 10 x 0.5 = 50, and each hole of 2 x 1 takes away 1.
        ElementGroup::create(&doc, {hole->getId()}, "Hole")->place(Trf::translation({4, 2, 0}));
    });
    EXPECT_NEAR(volumeOfAll(slab), 50 - 2, 1e-6);
    // In the first round the set holds just the slab, as the same id is entered twice; in the
    // second it also holds the first hole. The rounds aren't undone, so the second starts where
    // the first ended.
    for (const ElementId alsoSelected : {slab->getId(), hole->getId()}) {
        const kvo::Set<ElementId> ids{slab->getId(), alsoSelected};
        change([&] { EXPECT_EQ(transformElements(&doc, ids, Trf::translation({30, 5, 0})), Err_Success); });
        // A hole that stays behind or is moved twice would lie beside the slab, at least in part,
        // and the volume would be more than 48.
        EXPECT_NEAR(volumeOfAll(slab), 50 - 2, 1e-6);
        // The normal (0.6, 0.8) has length 1 and is not parallel to an edge, so the slab and its
        // holes end up at an angle and a hole can't get to the right place by chance.
        change([&] { EXPECT_EQ(mirrorElements(&doc, ids, Plane(XYZ(0.6, 0.8, 0), {})), Err_Success); });
        EXPECT_NEAR(volumeOfAll(slab), 50 - 2, 1e-6);
    }
}

TEST_F(CarriedGroupsTest, GroupPlacedAtAnotherWallIsHostedByIt) {
    Trf turn, mirror;
    // A quarter turn around (-5, 0) takes (x, y) to (-5 - y, x + 5). The wall from (0, 0) to (20,
    // 0) comes to lie from (-5, 5) to (-5, 25), as in the third case, and the window at x = 2
    // stands at y = 7.
    turn.setToRotationAtPoint({-5, 0, 0}, {0, 0, 1}, std::numbers::pi / 2);
    mirror.setMirrorTrf({0, -10, 0}, {0, 1, 0});
    const struct {
        const char* how;
        Trf way;
        XYZ from, to;
    } cases[] = {{"moved", Trf::translation({0, 10, 0}), {0, 10, 0}, {20, 10, 0}},
                 {"in a wall that runs the other way", Trf::translation({0, 20, 0}), {20, 20, 0}, {0, 20, 0}},
                 {"turned", turn, {-5, 5, 0}, {-5, 25, 0}},
                 {"mirrored", mirror, {0, -20, 0}, {20, -20, 0}}};
    Arr<ElementId> placed;
    // The walls have to be there before the groups are placed, as a window looks for its host at
    // the place where it ends up.
    change([&] {
        for (const auto& each : cases)
            addWall(each.from, each.to, addLayers(0.3));
    });
    const auto expectAll = [&](const char* when) {
        for (int i = 0; i < placed.size(); ++i) {
            // The expected box is derived from the first window as it is now, so the same check
            // serves before and after the change within the group.
            Outline due = boxOf(ids[0]);
            due.transform(cases[i].way);
            const Outline now = boxOf(doc.getElementAs<ElementGroup>(placed[i])->getMembers().begin()->second);
            EXPECT_LT(vecDist(now.getMin(), due.getMin()) + vecDist(now.getMax(), due.getMax()), 1e-6)
                << cases[i].how << ", " << when << ": " << now.getMin().x << ' ' << now.getMin().y;
        }
    };
    // Messages are collected until they are cleared, so older ones must go before the check that
    // placing shows none.
    doc.getFailures()->clearShown();
    for (const auto& each : cases)
        EXPECT_EQ(change([&] { placed.append(doc.getElementAs<ElementGroup>(group)->place(each.way)->getId()); }),
                  Err_Success);
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    expectAll("placed");
    // The offset applies to the first window. In the turned copy the step along x has to become
    // one along y, which the transformation of each case takes care of in the expected boxes.
    moveWithinGroup({1, 0, 0.5});
    expectAll("changed");
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    // The result of the change isn't checked here, just that the user is told about the missing
    // wall.
    change([&] { doc.getElementAs<ElementGroup>(group)->place(Trf::translation({0, -40, 0})); });
    EXPECT_FALSE(doc.getFailures()->getShown().empty()) << "where there is no wall";
}

TEST_F(CarriedGroupsTest, GroupMovedToAnotherWallIsHostedByIt) {
    Trf turn;
    turn.setToRotationAtPoint({-5, 0, 0}, {0, 0, 1}, std::numbers::pi / 2);
    change([&] {
        addWall({0, 10, 0}, {20, 10, 0}, wall->getTypeId());
        addWall({-5, 5, 0}, {-5, 25, 0}, wall->getTypeId());
    });
    for (const Trf& way : {Trf::translation({0, 10, 0}), turn}) {
        Outline due = boxOf(ids[0]), dueOfSign = boxOf(ids[3]);
        due.transform(way);
        dueOfSign.transform(way);
        doc.getFailures()->clearShown();
        const bool isTurned = !way.isTranslation();
        // The sign's group goes along in the first round alone; two groups in one selection must
        // both find the new wall. In the second round just the window's group is turned.
        const kvo::Set<ElementId> moved =
            isTurned ? kvo::Set<ElementId>{group} : kvo::Set<ElementId>{group, groupOfSign};
        change([&] { EXPECT_EQ(transformElements(&doc, moved, way), Err_Success); });
        EXPECT_TRUE(doc.getFailures()->getShown().empty());
        EXPECT_LT(vecDist(boxOf(ids[0]).getMin(), due.getMin()), 1e-6) << boxOf(ids[0]).getMin().x;
        // In the second round the sign isn't moved, so its check is skipped.
        EXPECT_TRUE(isTurned || vecDist(boxOf(ids[3]).getMin(), dueOfSign.getMin()) < 1e-6) << boxOf(ids[3]).getMin().x;
        // The group returns to its first wall, so that both rounds start from there and the last
        // move does too.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
    change([&] { EXPECT_EQ(transformElements(&doc, {group}, Trf::translation({0, -40, 0})), Err_Success); });
    EXPECT_FALSE(doc.getFailures()->getShown().empty()) << "where there is no wall";
}

// In between, everything is turned.
TEST_F(CarriedGroupsTest, AGroupWithAWindowNeedsAWallWhereverItIs) {
    // The wall is at y = 0, so there is none at -5 that the window could go into.
    const Trf off = Trf::translation({1, -5, 0});
    // Both calls succeed by themselves inside the change. The missing host is noticed when the
    // change is finished, so the refusal has to be looked for in its result.
    const std::function<void()> ways[] = {[&] { EXPECT_EQ(transformElements(&doc, {group}, off), Err_Success); },
                                          [&] { EXPECT_TRUE(doc.getElementAs<ElementGroup>(group)->place(off)); }};
    const Outline before = boxOf(ids[0]);
    for (const auto& work : ways) {
        EXPECT_NE(change(work), Err_Success);
        EXPECT_TRUE(doc.getFailures()->getRefusal().contains("No host was found"))
            << doc.getFailures()->getRefusal().c_str();
        // A refused change must leave nothing behind, so the window is where it was; the second
        // way also relies on this.
        EXPECT_LT(vecDist(boxOf(ids[0]).getMin(), before.getMin()), 1e-6);
    }
}

// Otherwise a copy whose window was deleted with its wall would prevent the change.
TEST_F(CarriedGroupsTest, WindowsAddedToAGroupAreLeftOutOfCopiesWithoutAWall) {
    const VWall* there = nullptr;
    const ElementGroup* copy = nullptr;
    change([&] {
        there = addWall({0, 10, 0}, {20, 10, 0}, wall->getTypeId());
        auto* first = doc.getElementAs<ElementGroup>(group);
        first->beginModification();
        // The partition gives the group a member that needs no host. Without it, the copy would
        // have no members left once its window is gone.
        EXPECT_TRUE(first->addMember(addWall({0, 5, 0}, {4, 5, 0}, wall->getTypeId())->getId()));
        EXPECT_EQ(first->finishModification(), Err_Success);
    });
    change([&] { copy = doc.getElementAs<ElementGroup>(group)->place(Trf::translation({0, 10, 0})); });
    // Takes the copy's window along with the wall, which leaves the partition as its only member.
    change([&] { doc.deleteElementAndChildren(there->getId()); });
    const auto* type = doc.getElementAs<ElementType>(doc.getElement(ids[0])->getTypeId());
    EXPECT_EQ(change([&] {
                  auto* first = doc.getElementAs<ElementGroup>(group);
                  first->beginModification();
                  // The new window lies 4 to the right of the second group's window in the same
                  // wall, so there it finds a host and the group gets three members. In the copy
                  // there is nothing to put it in, and the change must still succeed.
                  EXPECT_TRUE(first->addMember(Drawing::place(type, {8, 0, 0}, wall)->getId()));
                  EXPECT_EQ(first->finishModification(), Err_Success);
              }),
              Err_Success);
    EXPECT_EQ(doc.getElementAs<ElementGroup>(second)->getMembers().size(), 3);
    EXPECT_EQ(copy->getMembers().size(), 1);
}

TEST_F(CarriedGroupsTest, GroupedWindowCannotBeMovedOutOfItsWall) {
    // The results of the inner calls are ignored on purpose of the check: what counts is that the
    // change as a whole is refused, at whichever step the lost host is noticed.
    EXPECT_NE(change([&] {
                  doc.getElementAs<ElementGroup>(group)->beginModification();
                  transformElements(&doc, {ids[0]}, Trf::translation({0, -3, 0}));
                  doc.getElementAs<ElementGroup>(group)->finishModification();
              }),
              Err_Success);
}

TEST_F(CarriedGroupsTest, EditingAGroupKeepsWindowHeightsInRaisedWalls) {
    VWall* there = nullptr;
    ElementId twin;
    change([&] { there = addWall({0, 10, 0}, {20, 10, 0}, wall->getTypeId()); });
    change([&] {
        twin = doc.getElementAs<ElementGroup>(group)->place(Trf::translation({0, 10, 0}))->getMembers().begin()->second;
    });
    // From here on, the two groups differ in how high their windows are above each other's,
    // because just one of the walls is raised.
    change([&] { there->setHeightAboveLevel(0.5); });
    // The difference is measured instead of being assumed, and each of the edits below has to
    // leave it as it is.
    const double rise = boxOf(twin).getMin().z - boxOf(ids[0]).getMin().z;
    moveWithinGroup({1, 0, 0.25});
    EXPECT_NEAR(boxOf(twin).getMin().z - boxOf(ids[0]).getMin().z, rise, 1e-6);
    // The partition is added first, as the argument is evaluated before the call, and this also
    // raises the first window by 0.25. Then only the partition moves, which must not reset the
    // height of the twin.
    moveWithinGroup({1, 0, 0}, addPartition());
    EXPECT_NEAR(boxOf(twin).getMin().z - boxOf(ids[0]).getMin().z, rise, 1e-6) << "when only another member moves";
    // Here the modification stays open over several changes, so that the walls can be moved while
    // it lasts.
    change([&] { EXPECT_EQ(doc.getElementAs<ElementGroup>(group)->beginModification(), Err_Success); });
    change([&] {
        // Both walls rise by 0.25, from 0 and from 0.5, so the difference between the windows
        // stays the same. What the group remembers from the start of the modification is out of
        // date by then, and must not be taken for a move of the window.
        wall->setHeightAboveLevel(0.25);
        there->setHeightAboveLevel(0.75);
    });
    change([&] { EXPECT_EQ(transformElements(&doc, {ids[0]}, Trf::translation({1, 0, 0})), Err_Success); });
    change([&] { EXPECT_EQ(doc.getElementAs<ElementGroup>(group)->finishModification(), Err_Success); });
    EXPECT_NEAR(boxOf(twin).getMin().z - boxOf(ids[0]).getMin().z, rise, 1e-6) << "when both walls rise meanwhile";
}

// This must work even if the other sign temporarily has no host.
TEST_F(CarriedGroupsTest, GroupedSignsKeepEqualHeightsOnDifferentWalls) {
    const VWall* there = nullptr;
    ElementId twin;
    change([&] { there = addWall({0, 10, 0}, {20, 10, 0}, wall->getTypeId()); });
    change([&] {
        const ElementGroup* placed = doc.getElementAs<ElementGroup>(groupOfSign)->place(Trf::translation({0, 10, 0}));
        twin = placed->getMembers().begin()->second;
        groupOfSign = placed->getId();
    });
    // The sign stays in the document without a host, unlike a window, which is deleted with its
    // wall. The lines below still look it up.
    change([&] { doc.deleteElementAndChildren(there->getId()); });
    // Now the sign without a host is the one that is edited, and the one on the wall has to follow
    // it.
    std::swap(twin, ids[3]);
    moveWithinGroup({0, 0, 0.5}, ids[3]);
    // The groups are 10 apart along y, and after the rise of 0.5 the signs must again differ by
    // just that.
    EXPECT_LT(vecDist(boxOf(twin).getMin() + XYZ(0, 10, 0), boxOf(ids[3]).getMin()), 1e-6) << boxOf(twin).getMin().z;
}

TEST_F(CarriedGroupsTest, SignsThatWerePlacedUpsideDownRiseWithTheirWall) {
    Trf turn;
    // Half a turn around an axis along y takes x to 26 - x and z to 4 - z. The sign at x = 13 and
    // z = 1 comes to z = 3 above itself, upside down and on the same face of the wall.
    turn.setToRotationAtPoint({13, 0.15, 2}, {0, 1, 0}, M_PI);
    ElementId twin;
    change([&] { twin = doc.getElementAs<ElementGroup>(groupOfSign)->place(turn)->getMembers().begin()->second; });
    const XYZ before = boxOf(twin).getMin();
    // The floor raises the wall and both signs by 1. In the turned group this is downwards when
    // seen from the sign, so a rise that is kept in the group's own directions would get the wrong
    // sign.
    change([&] { floor->setElevation_(floor->getElevation() + 1); });
    moveWithinGroup({1, 0, 0}, ids[3]);
    // The step of 1 along x is turned into -1 for the twin, and the rise of 1 must survive the
    // update.
    EXPECT_LT(vecDist(boxOf(twin).getMin(), before + XYZ(-1, 0, 1)), 1e-6) << boxOf(twin).getMin().z;
}

TEST_F(CarriedGroupsTest, SignsStayOnTheirWallWhenAGroupThatHasLostItsWallIsEdited) {
    ElementGroup* placed = nullptr;
    const VWall* other = nullptr;
    change([&] { other = addWall({0, 10, 0}, {20, 10, 0}, addLayers(0.3)); });
    change([&] { placed = doc.getElementAs<ElementGroup>(groupOfSign)->place(Trf::translation({0, 10, 0})); });
    // The placed sign has no host from now on, while the first one is still on its wall.
    change([&] { doc.deleteElementAndChildren(other->getId()); });
    const XYZ was = boxOf(ids[3]).getMin();
    // The group without a wall may be moved freely. It is now 15 away from the first one, which
    // must not be drawn along.
    change([&] { EXPECT_EQ(transformElements(&doc, {placed->getId()}, Trf::translation({0, 5, 0})), Err_Success); });
    change([&] {
        placed->beginModification();
        // Adding a member makes the first group update too. The new wall ends at x = 5 and the
        // sign is at 13, so it is no host for the sign.
        placed->addMember(addWall({0, 15, 0}, {5, 15, 0}, addLayers(0.3))->getId());
        EXPECT_EQ(placed->finishModification(), Err_Success);
    });
    const XYZ before = boxOf(ids[3]).getMin();
    EXPECT_LT(vecDist(before, was), 1e-6) << before.y << " " << was.y;
    // Shows that the first sign is still attached after the update and doesn't just happen to be
    // in the right place.
    change([&] { transformElements(&doc, {wall->getId()}, Trf::translation({0, 1, 0})); });
    EXPECT_LT(vecDist(boxOf(ids[3]).getMin(), before + XYZ(0, 1, 0)), 1e-6);
    const ElementId twin = placed->getMembers().begin()->second;
    change([&] {
        placed->beginModification();
        transformElements(&doc, {twin}, Trf::translation({0, 2, 0}));
        EXPECT_EQ(placed->finishModification(), Err_Success);
    });
    // The result is 2, not 1 + 2 = 3: the sign takes its place in the group from the edited one,
    // and the step that it made with its wall is not added.
    EXPECT_LT(vecDist(boxOf(ids[3]).getMin(), before + XYZ(0, 2, 0)), 1e-6) << "unless the sign is moved away";
}

TEST_F(CarriedGroupsTest, EditingAnOuterGroupKeepsNestedWindowsInPlace) {
    VWall *there = nullptr, *partition = nullptr;
    ElementGroup *around = nullptr, *copy = nullptr;
    change([&] {
        there = addWall({0, 10, 0}, {20, 10, 0}, wall->getTypeId());
        partition = addWall({2, 3, 0}, {8, 3, 0}, wall->getTypeId());
        // The outer group holds the window's group and a partition, but not the wall, so the
        // window depends on a host outside both.
        around = ElementGroup::create(&doc, {group, partition->getId()}, "Flat");
    });
    change([&] { copy = around->place(Trf::translation({0, 10, 0})); });
    moveWithinGroup({1, 0, 0.25});
    // Raised after the window was moved, so the twin's height differs from what the group type
    // says.
    change([&] { there->setHeightAboveLevel(0.5); });
    ElementId twin;
    // The copy also holds the twin of the partition. The cast yields null for it, so just the
    // inner group sets the id.
    for (const auto& [index, id] : copy->getMembers())
        if (const auto* inner = doc.getElementAs<ElementGroup>(id))
            twin = inner->getMembers().begin()->second;
    const XYZ before = boxOf(twin).getMin();
    // Only the partition moves. The inner groups are placed along with the outer ones, and the
    // twin must keep the extra height that it got from its wall.
    change([&] {
        around->beginModification();
        EXPECT_EQ(transformElements(&doc, {partition->getId()}, Trf::translation({0, 1, 0})), Err_Success);
        EXPECT_EQ(around->finishModification(), Err_Success);
    });
    EXPECT_LT(vecDist(boxOf(twin).getMin(), before), 1e-6) << boxOf(twin).getMin().z - before.z;
    addPartition();  // the outer groups are updated after the inner ones
    // Now the window itself rises by 0.25, and the twin must do the same from its own height.
    EXPECT_NEAR(boxOf(twin).getMin().z, before.z + 0.25, 1e-6);
}

// The wall belongs to the flat; its window and sign are in a group within the flat.
TEST_F(CarriedGroupsTest, InsertsOfANestedGroupMoveOnceWithTheirWallInAllGroups) {
    const struct {
        double thickness;
        // The steps add up, as nothing is undone. The wall is at y = 32, 34, 34, 35 and 35, and
        // the sign is half the thickness in front of it: 0.15 or 0.25. Where just the wall moves
        // by (1, 2), the sign goes from (6, 32.15) to (7, 34.15).
        XYZ ofWall, ofRoom, sign;  // how far they are moved, and the position of the sign afterwards
    } cases[] = {{0.3, {1, 2, 0}, {1, 2, 0}, {6, 32.15, 1}},
                 {0.3, {1, 2, 0}, {}, {7, 34.15, 1}},
                 {0.5, {}, {}, {7, 34.25, 1}},
                 {0.3, {0, 1, 0}, {}, {7, 35.15, 1}},
                 {0.5, {}, {1, 0, 0}, {8, 35.25, 1}}};
    const auto getType = [&](int i) { return doc.getElementAs<FamilySymbol>(doc.getElement(ids[i])->getTypeId()); };
    VWall* there = nullptr;
    Arr<ElementId> inserts;
    ElementGroup *room = nullptr, *flat = nullptr, *copy = nullptr;
    change([&] { there = addWall({0, 30, 0}, {20, 30, 0}, wall->getTypeId()); });
    change([&] {
        inserts = {Drawing::place(getType(0), {10, 30, 0}, there)->getId(),
                   Drawing::place(getType(3), {5, 30.15, 1}, there)->getId()};
    });
    // The box doesn't begin at the insertion point. This is the difference, so that the cases can
    // give plain positions.
    const XYZ sign = boxOf(inserts[1]).getMin() - XYZ(5, 30.15, 1);
    change([&] {
        room = ElementGroup::create(&doc, inserts, "Room");
        flat = ElementGroup::create(&doc, {there->getId(), room->getId()}, "Flat");
        copy = flat->place(Trf::translation({0, 20, 0}));
    });
    for (const auto& each : cases) {
        change([&] {
            flat->beginModification();
            // The new thickness shifts the face of the wall, and with it the sign, before anything
            // is moved in the same modification.
            EXPECT_EQ(Drawing::changeType(there, addLayers(each.thickness)), Err_Success);
            kvo::Set<ElementId> moved{there->getId()};
            // With equal steps, the room and the wall are moved together by one call, where the
            // inserts have two reasons to move. Otherwise the room goes first by its own step, and
            // the wall takes the inserts along afterwards.
            if (vecAlmostEqual(each.ofWall, each.ofRoom))
                moved.insert(room->getId());
            else
                EXPECT_EQ(transformElements(&doc, {room->getId()}, Trf::translation(each.ofRoom)), Err_Success);
            EXPECT_EQ(transformElements(&doc, moved, Trf::translation(each.ofWall)), Err_Success);
            EXPECT_EQ(flat->finishModification(), Err_Success);
        });
        EXPECT_LT(vecDist(boxOf(inserts[1]).getMin() - sign, each.sign), 1e-6) << boxOf(inserts[1]).getMin().x;
        // Starting from the pair of flats, this adds the pairs of the groups and members within
        // them, so the twins of the inserts can be looked up.
        kvo::Map<ElementId, ElementId> twins{{flat->getId(), copy->getId()}};
        addTwinsInGroups(doc, &twins);
        // Carried twice in one of the groups, an insert would be off by the step of the wall, and
        // the distance would no longer be 20.
        for (const ElementId id : inserts)
            EXPECT_LT(vecDist(boxOf(twins[id]).getMin(), boxOf(id).getMin() + XYZ(0, 20, 0)), 1e-6)
                << each.sign.x << ", " << each.sign.y;
    }
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

// Each room has a wall on its left, and a sign on the wall of the next room.
TEST_F(CarriedGroupsTest, SignsStayOnTheNextRoomsWallWhenAllWallsGetThicker) {
    VWall* left = nullptr;
    const Instance* sign = nullptr;
    ElementGroup *room = nullptr, *next = nullptr;
    change([&] {
        left = addWall({0, 30, 0}, {0, 38, 0}, wall->getTypeId());
        room = ElementGroup::create(&doc, {left->getId()}, "Room");
        next = room->place(Trf::translation({10, 0, 0}));
        // The third room is needed so that the sign of the second one has a wall to hang on, at x
        // = 20.
        room->place(Trf::translation({20, 0, 0}));
    });
    change([&] {
        room->beginModification();
        // The sign belongs to the first room but hangs on the wall at x = 10, on the face towards
        // the first room: 10 - 0.15. Its host is thus a member of another group of the same type.
        sign = Drawing::place(doc.getElementAs<FamilySymbol>(doc.getElement(ids[3])->getTypeId()), {9.85, 34, 1},
                              doc.getElement(next->getMembers().begin()->second));
        room->addMember(sign->getId());
        room->finishModification();
    });
    change([&] {
        room->beginModification();
        // The walls in the other rooms get thicker only when the modification is finished, so the
        // sign's host changes after the sign's own group was edited.
        EXPECT_EQ(Drawing::changeType(left, addLayers(0.5)), Err_Success);
        EXPECT_EQ(room->finishModification(), Err_Success);
    });
    const int index = room->getGroupHelper()->getMemberIndex(sign->getId());
    // The face has moved from 9.85 to 10 - 0.25 = 9.75, and for the next room to 19.75. The
    // maximum of the box is the side that touches the wall.
    EXPECT_NEAR(boxOf(sign->getId()).getMax().x, 9.75, 1e-6);
    EXPECT_NEAR(boxOf(next->getGroupHelper()->getMemberIdFromIndex(index)).getMax().x, 19.75, 1e-6);
}

// The wall on the upper storey replaces another one, and its level is raised afterwards.
TEST_F(CarriedGroupsTest, GroupUpstairsStaysInTheReplacementWall) {
    Level* upper = nullptr;
    VWall *former = nullptr, *now = nullptr;
    ElementId above;
    change([&] {
        const ElementId phases[] = {addPhase(&doc, "Before"), addPhase(&doc, "Now")};
        upper = addLevel(3);
        const auto addUpstairs = [&] {
            return makeNewWall(WallClass::Basic, &doc, GLine({0, 9, 3}, {20, 9, 3}), wall->getTypeId(), upper->getId(),
                               3);
        };
        former = addUpstairs();
        // Both walls lie in the same place and differ only in their phases. The former is
        // demolished in the phase in which the group is created, so it must not become the host.
        former->setPhaseCreated_(phases[0]);
        former->setPhaseDemolished_(phases[1]);
        now = addUpstairs();
        doc.getElement(group)->setPhaseCreated_(phases[1]);
    });
    change([&] {
        above = doc.getElementAs<ElementGroup>(group)->place(Trf::translation({0, 9, 3}))->getMembers().begin()->second;
    });
    // The window upstairs must rise with this level, by 1, although its group was made on the
    // floor below.
    change([&] { upper->setElevation_(4); });
    // The update by the group must neither choose the host again nor take back the rise of the
    // level.
    moveWithinGroup({1, 0, 0.25});
    EXPECT_EQ(doc.getElementAs<FamilyInstance>(above)->getHostId(), now->getId());
    // The group was placed 3 higher and the level has risen by 1; the 0.25 is the same for both
    // windows and cancels out.
    EXPECT_NEAR(boxOf(above).getMin().z, boxOf(ids[0]).getMin().z + 4, 1e-6);
}

// The wall may or may not belong to the outer group.
TEST_F(CarriedGroupsTest, NestedGroupsAttachToTheWallsAtTheirLocation) {
    for (const bool isWallInside : {false, true}) {
        SCOPED_TRACE(isWallInside);
        ElementId around, copy;
        VWall* there = nullptr;
        change([&] {
            // With the wall inside, the copied inserts must go to its copy. Without it, they have
            // to find the wall that already stands at y = 10.
            Arr<ElementId> members{group, groupOfSign};
            if (isWallInside)
                members.push_back(wall->getId());
            else
                there = addWall({0, 10, 0}, {20, 10, 0}, wall->getTypeId());
            around = ElementGroup::create(&doc, members, "Flat")->getId();
        });
        change([&] { copy = doc.getElementAs<ElementGroup>(around)->place(Trf::translation({0, 10, 0}))->getId(); });
        const auto expectAside = [&](double way) {
            for (const auto& [index, id] : doc.getElementAs<ElementGroup>(copy)->getMembers())
                if (const auto* inner = doc.getElementAs<ElementGroup>(id))
                    for (const auto& [number, member] : inner->getMembers())
                        if (doc.getElementAs<FamilyInstance>(member)) {
                            // The twins are matched by the type of their inner group, as the order
                            // of the members isn't known here.
                            const ElementId original =
                                ids[inner->getTypeId() == doc.getElement(group)->getTypeId() ? 0 : 3];
                            EXPECT_NEAR(boxOf(member).getMin().y, boxOf(original).getMin().y + way, 1e-6);
                            EXPECT_NEAR(boxOf(member).getMin().x, boxOf(original).getMin().x, 1e-6);
                        }
        };
        expectAside(10);
        if (there) {
            // The copies must be attached to this wall and not merely lie in it, so they have to
            // follow it by 1.
            change([&] {
                EXPECT_EQ(transformElements(&doc, {there->getId()}, Trf::translation({0, 1, 0})), Err_Success);
            });
            expectAside(11);
        }
        // The rounds need different numbers of undos, since the wall is moved in just one of them.
        // Once the outer group is gone, its creation has been undone and the next round finds the
        // fixture as it was.
        while (doc.getElement(around))
            ASSERT_TRUE(doc.getTransactions().undo());
    }
}

}  // namespace

TEST_F(CarriedGroupsTest, WindowMovedToACopiedWallFollowsTheOriginalWall) {
    ElementGroup* walls = nullptr;
    ElementId there;
    change([&] {
        const VWall* own = addWall({0, 30, 0}, {20, 30, 0}, wall->getTypeId());
        walls = ElementGroup::create(&doc, {own->getId()}, "Wall");
        // The window will be in this copied wall, while the edit is made on the other one, at y =
        // 30.
        there = walls->place(Trf::translation({0, 10, 0}))->getMembers().begin()->second;
    });
    const double sill = boxOf(ids[2]).getMin().z;
    change([&] {
        // The window gets its new host in the same change in which that wall is raised through its
        // group. It is not a member, so it can rise only by following the host.
        doc.getElementAs<FamilyInstance>(ids[2])->changeHost(there, 10);
        walls->beginModification();
        doc.getElementAs<VWall>(walls->getMembers().begin()->second)->setHeightAboveLevel(2);
        EXPECT_EQ(walls->finishModification(), Err_Success);
    });
    EXPECT_NEAR(boxOf(there).getMin().z, 2, 1e-6);
    // The rise of 2 must reach the window once, measured from its height in the old wall.
    EXPECT_NEAR(boxOf(ids[2]).getMin().z, sill + 2, 1e-6);
}
