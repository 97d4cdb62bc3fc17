// Groups of one type stay the same: changes to the members of one group are made in all others, at their positions.
#include "Gathra/DLLAccess_Gathra.h"
#include "Gathra/ElementGroup.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Kernova/World.h"
#include "tests/support/TempFile.h"

#include <cmath>
#include <numbers>
#include <set>

namespace {

// Checks that groups of one type keep matching contents through placing, editing, nesting,
// deletion, undo and saving. The fixture builds the first group from a line and a box, then places
// a second one of the same type, turned by a quarter about z, so an edit carried over without the
// turn would end up at the wrong coordinates. Tests change the document inside change, put member
// edits between a begin and a finish call on one group, and afterwards compare the other group,
// mostly through twinOf.
struct ElementGroupTest : World {
    SketchPlane* ground = nullptr;
    CurveElem* line = nullptr;
    ExtrusionElem* box = nullptr;
    ElementGroup* first = nullptr;
    ElementGroup* second = nullptr;  // rotated by 90 degrees

    ElementGroupTest() {
        change([&] {
            ground = addSketchPlane(addLevel(0));
            // The line starts at (1, 0, 0), off the rotation centre, so the turn changes its start
            // point. The box next to it is 3 x 1 with a height of 2, hence the volume of 6
            // expected further down.
            line = CurveElem::create(&doc, Owner<GCurve>(new GLine({1, 0, 0}, {2, 0, 0})), ground->getId(),
                                     CurveElem::Type::Model);
            box = ExtrusionElem::create(&doc, addSketch(ground, {{0, 0, 0}, {3, 0, 0}, {3, 1, 0}, {0, 1, 0}}), 0, 2);
            first = ElementGroup::create(&doc, {line->getId(), box->getId()}, "Table");
            // The first three vectors are the images of the x, y and z axes, the last is the
            // origin. A point (x, y, z) of the first group therefore appears at (-y, x, z) in the
            // second: the line start (1, 0, 0) goes to (0, 1, 0).
            second = first->place(Trf({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, 0}));
        });
    }
    // The member of the second group that corresponds to one of the first.
    template <class T>
    T* twinOf(const T* member) const {
        // The lookup is given just the member's id and the target group, so callers needn't know
        // where either group has been moved. Ids have to be fetched beforehand if a test deletes
        // the member, since there is nothing left to ask for afterwards.
        ElementId twin;
        DLLAccess_Gathra::getInstance().findCounterpart(&doc, member->getId(), second->getId(), &twin);
        return doc.getElementAs<T>(twin);
    }
    // Runs work as an edit of the first group within a single change, so one undo takes back the
    // edit together with its effect on the second group. The work must not begin a modification of
    // the first group itself.
    template <class Work>
    Err modify(Work work) {
        return change([&] {
            DLLAccess_Gathra& groups = DLLAccess_Gathra::getInstance();
            bool started = false;
            EXPECT_EQ(groups.beginModification(&doc, first, &started), Err_Success);
            EXPECT_TRUE(started);
            // A modification doesn't nest: a second begin on an open group has to be refused, and
            // must leave the first one open so that the finish call below still succeeds.
            EXPECT_NE(groups.beginModification(&doc, first, &started), Err_Success);
            work();
            EXPECT_EQ(groups.finishModification(&doc, false, false), Err_Success);
        });
    }
    static XYZ startOf(const CurveElem* curve) { return curve->getCurve()->getEnd(0); }
};

TEST_F(ElementGroupTest, PlacingAGroupCopiesItsMembers) {
    ASSERT_TRUE(second);
    EXPECT_EQ(first->getMembers().size(), second->getMembers().size());
    EXPECT_LT(vecDist(startOf(twinOf(line)), XYZ(0, 1, 0)), 1e-9);
    EXPECT_NEAR(volumeOf(twinOf(box)), 6.0, 1e-9);
    Outline bounds;
    twinOf(box)->getBBox(&bounds);
    // The footprint of 0..3 by 0..1 becomes -1..0 by 0..3 after the quarter turn, while the height
    // stays 0..2.
    EXPECT_LT(vecDist(bounds.getMin(), XYZ(-1, 0, 0)), 1e-9);
    EXPECT_LT(vecDist(bounds.getMax(), XYZ(0, 3, 2)), 1e-9);
    // Moving the group itself needs no begin and finish, as it changes the placement and not the
    // contents. The line follows from z = 0 to z = 1.
    change([&] { move(second, {0, 0, 1}); });
    EXPECT_LT(vecDist(startOf(twinOf(line)), XYZ(0, 1, 1)), 1e-9);
}

TEST_F(ElementGroupTest, GroupMembersCannotBeGroupedSeparately) {
    ElementGroup* house = nullptr;
    EXPECT_EQ(change([&] {
                  house = ElementGroup::create(&doc, {first->getId(), second->getId()}, "House");
              }),
              Err_Success);
    EXPECT_EQ(first->getGroupId(), house->getId());
    // The line already belongs to the first group, and an element has one group id at most. The
    // create call returns null, and the change around it fails too.
    EXPECT_NE(change([&] { EXPECT_FALSE(ElementGroup::create(&doc, {line->getId()}, "Line")); }), Err_Success)
        << "a message says why";
}

TEST_F(ElementGroupTest, AGroupInsideAnotherOneCannotBeDissolved) {
    ElementGroup *house = nullptr, *other = nullptr;
    change([&] {
        house = ElementGroup::create(&doc, {first->getId()}, "House");
        other = house->place(Trf::translation({0, 50, 0}));
    });
    const ElementId inner = other->getMembers().begin()->second;
    // The refusal must not depend on whether the outer group is open for modification, so both
    // cases are tried. The failed change leaves the inner group in place, which lets the second
    // pass try the same id again.
    for (const bool isOpen : {false, true}) {
        EXPECT_NE(change([&] {
                      if (isOpen)
                          other->beginModification();
                      doc.deleteElementAndChildren(inner);
                      if (isOpen)
                          other->finishModification();
                  }),
                  Err_Success);
        EXPECT_TRUE(doc.getFailures()->getRefusal().contains("part of another one"));
    }
    // The outer group can go, and with it the reason for the refusal: deleting the same inner id
    // is accepted right after.
    EXPECT_EQ(change([&] { doc.deleteElementAndChildren(other->getId()); }), Err_Success);
    EXPECT_EQ(change([&] { doc.deleteElementAndChildren(inner); }), Err_Success);
}

TEST_F(ElementGroupTest, GroupCannotSwitchToAnotherGroupType) {
    change([&] {
        auto* curve = CurveElem::create(&doc, Owner<GCurve>(new GLine({5, 0, 0}, {6, 0, 0})), ground->getId(),
                                        CurveElem::Type::Model);
        // A group of its own contents gets its own type, so this id is a valid group type but not
        // that of the second group. Switching to the type the group already has is still accepted.
        const ElementId other = ElementGroup::create(&doc, {curve->getId()}, "Bench")->getTypeId();
        EXPECT_EQ(Drawing::changeType(second, other), Err_InvalidInput);
        EXPECT_EQ(Drawing::changeType(second, first->getTypeId()), Err_Success);
    });
    EXPECT_EQ(second->getTypeId(), first->getTypeId());
}

TEST_F(ElementGroupTest, MovingAGroupMovesDependentMembersOnce) {
    Level* upper = nullptr;
    ExtrusionElem* shelf = nullptr;
    ElementGroup* group = nullptr;
    change([&] {
        upper = addLevel(3);
        shelf = ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(upper), {{0, 0, 3}, {3, 0, 3}, {3, 1, 3}, {0, 1, 3}}), 0, 1);
        // The shelf's sketch lies on a plane of the level, and both are members. The move reaches
        // the shelf directly as well as through its level, and must be applied just once.
        group = ElementGroup::create(&doc, {upper->getId(), shelf->getId()}, "Storey");
    });
    change([&] { EXPECT_EQ(transformElements(&doc, {group->getId()}, Trf::translation({1, 0, 2})), Err_Success); });
    Outline bounds;
    shelf->getBBox(&bounds);
    // The shelf starts at z = 3 and moves by 2, so its bottom is at 5. Applying the move twice
    // would give 7.
    EXPECT_LT(vecDist(bounds.getMin(), XYZ(1, 0, 5)), 1e-9);
    EXPECT_NEAR(upper->getElevation(), 5, 1e-9);
}

// A house is mirrored, and the copy is mirrored again. Each roof must have its own plane.
TEST_F(ElementGroupTest, CopyOfAMirroredGroupHasItsOwnPlanes) {
    std::vector<ElementGroup*> houses;
    change([&] {
        const auto* roof = ExtrusionElem::create(
            &doc, addSketch(addSketchPlane(addPlane(0, 0)), {{0, 0, 3}, {0, 4, 3}, {0, 2, 5}}), 0, 5);
        houses.push_back(ElementGroup::create(&doc, {roof->getId()}, "House"));
    });
    // Each house is placed from the one before it. The roof spans x = 0..5, the mirror at 5 takes
    // it to 5..10, and the mirror at 10 takes that one to 10..15.
    for (const double between : {5.0, 10.0})
        change([&] {
            Trf mirror;
            mirror.setMirrorTrf({between, 0, 0}, {1, 0, 0});
            houses.push_back(houses.back()->place(mirror));
        });
    // Compares the roofs with their computed boxes. Houses listed in which are expected at the
    // transformed position, the others at their old one, so a roof dragged along by a neighbour's
    // plane is noticed.
    const auto expectRoofs = [&](const Trf& way, std::set<int> which, const char* what) {
        for (int i = 0; i < 3; ++i)
            for (const auto& [index, id] : houses[i]->getMembers())
                if (const auto* roof = doc.getElementAs<ExtrusionElem>(id)) {
                    // House i covers x from 5 * i to 5 * (i + 1). A quarter turn keeps the box
                    // parallel to the axes, so transforming it stays exact: house 1 goes from
                    // 5..10 by 0..4 to -4..0 by 5..10.
                    Outline due({5.0 * i, 0, 3}, {5.0 * (i + 1), 4, 5}), box;
                    if (which.count(i))
                        due.transform(way);
                    ASSERT_TRUE(roof->getBBox(&box));
                    EXPECT_LT(vecDist(box.getMin(), due.getMin()), 1e-6) << what << ", " << i;
                    EXPECT_LT(vecDist(box.getMax(), due.getMax()), 1e-6) << what << ", " << i;
                }
    };
    expectRoofs(Trf(), {}, "placed");
    Trf turn;
    turn.setToRotationAtPoint({}, {0, 0, 1}, std::numbers::pi / 2);
    // Turning a single copy shows whether it shares a plane with a house that stays. Turning all
    // three shows whether a shared plane would be turned more than once.
    for (const std::set<int>& which : {std::set<int>{1}, {2}, {0, 1, 2}}) {
        kvo::Set<ElementId> ids;
        for (const int i : which)
            ids.insert(houses[i]->getId());
        change([&] { EXPECT_EQ(transformElements(&doc, ids, turn), Err_Success); });
        expectRoofs(turn, which, "turned");
        // The next set is checked against the placed positions again, so the turn has to be taken
        // back first.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

TEST_F(ElementGroupTest, EditingAGroupUpdatesItsOtherCopies) {
    // The ids are kept because the edit must update the existing twins rather than replace them
    // with new elements.
    const ElementId twinId = twinOf(line)->getId(), boxTwinId = twinOf(box)->getId();
    // The groups are moved apart first, so that edits must be carried over relative to each
    // group's current placement and not in document coordinates.
    change([&] {
        move(first, {4, 0, 0});
        move(second, {0, 7, 0});
    });
    CurveElem* added = nullptr;
    modify([&] {
        move(line, {1, 0, 0});
        box->setEndParam(1, 4.0);
        added = CurveElem::create(&doc, Owner<GCurve>(new GLine({9, 0, 0}, {10, 0, 0})), ground->getId(),
                                  CurveElem::Type::Model);
        EXPECT_TRUE(first->addMember(added->getId()));
    });
    EXPECT_EQ(twinOf(line)->getId(), twinId);
    EXPECT_EQ(twinOf(box)->getId(), boxTwinId);
    // The line starts at x = 5 after the group move and at 6 after the edit, which is 2 relative
    // to its group. Turned, that is (0, 2, 0), and the second group's own move adds 7.
    EXPECT_LT(vecDist(startOf(twinOf(line)), XYZ(0, 9, 0)), 1e-9);
    EXPECT_NEAR(volumeOf(twinOf(box)), 12.0, 1e-9);
    ASSERT_TRUE(twinOf(added));
    // The added line starts at x = 9, or 5 relative to the moved group, so its twin starts at y =
    // 5 + 7 = 12.
    EXPECT_LT(vecDist(startOf(twinOf(added)), XYZ(0, 12, 0)), 1e-9);

    modify([&] { doc.deleteElementAndChildren(line->getId()); });
    EXPECT_FALSE(doc.getElement(twinId));
    EXPECT_EQ(first->getMembers().size(), second->getMembers().size());

    // The first undo brings back the deleted line, the second takes back the edit. The group moves
    // came in an earlier change and remain, so the twin is at y = 1 + 7 = 8.
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_LT(vecDist(startOf(doc.getElementAs<CurveElem>(twinId)), XYZ(0, 8, 0)), 1e-9);
    EXPECT_NEAR(volumeOf(doc.getElement(boxTwinId)), 6.0, 1e-9);
}

TEST_F(ElementGroupTest, DeletingAMemberInACopyDeletesTheOriginal) {
    change([&] {
        // The id is read before the deletion, because twinOf needs both the original and its twin
        // to be there.
        const ElementId twinId = twinOf(line)->getId();
        EXPECT_EQ(second->beginModification(), Err_Success);
        doc.deleteElementAndChildren(twinId);
        EXPECT_EQ(second->finishModification(), Err_Success);
    });
    EXPECT_FALSE(doc.getElement(line->getId()));
    EXPECT_EQ(first->getMembers().size(), second->getMembers().size());
    // Equal counts alone would also hold if both groups kept the id of a deleted element, so each
    // remaining member is looked up.
    for (const auto& [index, id] : second->getMembers())
        EXPECT_TRUE(doc.getElement(id));
}

TEST_F(ElementGroupTest, RollbackEndsAGroupModification) {
    {
        Transaction transaction({}, &doc, AString("Change"));
        EXPECT_EQ(first->beginModification(), Err_Success);
        move(line, {1, 0, 0});
        transaction.rollBack();
    }
    // The begin call inside modify succeeds only if the rollback has closed the group again. The
    // result also shows that the first move is gone: the start is at 1 + 2 = 3, not 4.
    EXPECT_EQ(modify([&] { move(line, {2, 0, 0}); }), Err_Success);
    EXPECT_LT(vecDist(startOf(twinOf(line)), XYZ(0, 3, 0)), 1e-9);
}

TEST_F(ElementGroupTest, AModificationGoesOnAfterARefusedChange) {
    change([&] { EXPECT_EQ(first->beginModification(), Err_Success); });
    // Only the removal is rolled back. The begin call was committed in a change of its own, so the
    // group must still be open and finishModification has to succeed below.
    const int depth = doc.getTransactions().begin("Refused");
    EXPECT_TRUE(first->removeMember(box->getId()));
    doc.getTransactions().rollBack(depth, nullptr);
    change([&] {
        move(line, {2, 0, 0});
        EXPECT_EQ(first->finishModification(), Err_Success);
    });
    EXPECT_LT(vecDist(startOf(twinOf(line)), XYZ(0, 3, 0)), 1e-9);
}

TEST_F(ElementGroupTest, DissolvingAGroupKeepsItsMembers) {
    DLLAccess_Gathra& groups = DLLAccess_Gathra::getInstance();
    EXPECT_TRUE(groups.isGroupType(doc.getElement(first->getTypeId())));
    const ElementId firstId = first->getId();
    change([&] { EXPECT_EQ(groups.dissolve(&doc, firstId), Err_Success); });
    EXPECT_FALSE(doc.getElement(firstId));
    ASSERT_TRUE(doc.getElement(line->getId()));
    EXPECT_EQ(line->getGroupId(), ElementId());
    EXPECT_TRUE(doc.getElement(second->getId()));
}

TEST_F(ElementGroupTest, ReopenedGroupsStillFollowEachOther) {
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const Owner<ADocument> read = DocumentFile::open(file.path).document;
    auto* group = read->getElementAs<ElementGroup>(first->getId());
    // Element ids survive saving, so ids taken from the original document are used to find the
    // elements in the reopened one.
    const ElementId twin = twinOf(line)->getId();
    Transaction transaction({}, read.get(), AString("Move"));
    EXPECT_EQ(group->beginModification(), Err_Success);
    move(read->getElement(line->getId()), {1, 0, 0});
    EXPECT_EQ(group->finishModification(), Err_Success);
    EXPECT_EQ(transaction.commit(), Err_Success);
    EXPECT_LT(vecDist(startOf(read->getElementAs<CurveElem>(twin)), XYZ(0, 2, 0)), 1e-9);
    ASSERT_TRUE(read->getTransactions().undo());
    EXPECT_LT(vecDist(startOf(read->getElementAs<CurveElem>(twin)), XYZ(0, 1, 0)), 1e-9);
}

// Otherwise a project that loads the family couldn't regenerate it.
TEST_F(ElementGroupTest, GroupsAreClosedWhenAFamilyIsReopened) {
    change([&] { EXPECT_EQ(first->beginModification(), Err_Success); });
    EXPECT_FALSE(reopen()->getElementAs<ElementGroup>(first->getId())->isBeingModified());
}

TEST_F(ElementGroupTest, DeletingANestedGroupDeletesItsMembersEverywhere) {
    const auto countBoxes = [&] { return doc.getElementTable().getIds(ExtrusionElem::s_GetARunTimeClass()).size(); };
    ElementGroup* room = nullptr;
    change([&] {
        room = ElementGroup::create(&doc, {first->getId(), second->getId()}, "Room");
        room->place(Trf::translation({0, 0, 10}));
    });
    ASSERT_EQ(countBoxes(), 4u);
    // The modification stays open over three separate changes: begin, delete and finish.
    change([&] { room->beginModification(); });
    change([&] {
        // The set holds the nested group and its members, so the group doesn't lose them one by
        // one or leave them behind. Room and its copy each go from two boxes to one, four to two
        // in all.
        kvo::Set<ElementId> all{second->getId()};
        second->getGroupHelper()->insertMemberIds(&all);
        doc.deleteElementsAndChildren(all);
    });
    change([&] { EXPECT_EQ(room->finishModification(), Err_Success); });
    EXPECT_EQ(countBoxes(), 2u);
}

TEST_F(ElementGroupTest, GroupsCanBeNestedButNotInThemselves) {
    ElementGroup* outer = nullptr;
    ElementGroup* copy = nullptr;
    change([&] {
        outer = ElementGroup::create(&doc, {first->getId()}, "Room");
        // The first group is already inside outer, so adding outer to it would close a circle. The
        // call must refuse this without making the change fail.
        EXPECT_FALSE(first->addMember(outer->getId()));
        copy = outer->place(Trf::translation(XYZ(0, 0, 10).data()));
    });
    ASSERT_TRUE(copy);
    const double nan = std::nan("");
    EXPECT_FALSE(first->place(Trf::translation({nan, 0, 0})));

    // In a damaged file, the inner group also contains the outer one.
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    // Makes outer claim the first group as its owner, while the first group still names outer.
    // Writing to the saved file gets around the check in addMember.
    const std::string damage = "UPDATE elements SET fields = json_set(unpack(fields), '$.\"@base\".m_groupId', " +
                               std::to_string(first->getId().getInt()) +
                               ") WHERE id = " + std::to_string(outer->getId().getInt());
    SqlDatabase(file.path, SqlDatabase::OpenExisting).exec(damage.c_str());
    const Owner<ADocument> read = DocumentFile::open(file.path).document;
    ASSERT_TRUE(read);
    EXPECT_TRUE(claimReport("groups that contain each other"));
    // Opening has to break the circle on one side only: outer loses its false owner, and the
    // proper nesting of the first group stays.
    EXPECT_EQ(read->getElement(outer->getId())->getGroupId(), ElementId());
    EXPECT_EQ(read->getElement(first->getId())->getGroupId(), outer->getId());

    const auto* inner = doc.getElementAs<ElementGroup>(copy->getMembers().begin()->second);
    ASSERT_TRUE(inner);
    EXPECT_NE(inner->getId(), first->getId());
    // Corresponding members have the same index in groups of one type, which leads from the line
    // to its copy two levels down, 10 higher than the original.
    const auto* innerLine = doc.getElementAs<CurveElem>(
        inner->getGroupHelper()->getMemberIdFromIndex(first->getGroupHelper()->getMemberIndex(line->getId())));
    EXPECT_LT(vecDist(startOf(innerLine), XYZ(1, 0, 10)), 1e-9);
}

}  // namespace
