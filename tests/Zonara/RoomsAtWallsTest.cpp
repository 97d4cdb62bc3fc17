// Two rooms with a wall between them.
#include "Annora/DBViewSchedule.h"
#include "Annora/ScheduleSchema.h"
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Mullara/CurtainHostAttr.h"
#include "Pictal/GArc.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Zonara/DLLAccess_Zonara.h"
#include "Zonara/RoomElem.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/Phases.h"

#include <algorithm>
#include <functional>

namespace {

// Checks that rooms keep to the faces of their walls while the walls are moved, retyped, reshaped,
// grouped, mirrored, demolished or replaced, and that users are told when a room can't follow. The
// fixture builds a 12 by 9 house of walls 0.5 thick, with a partition at x = 5 and a room on both
// sides of it. Tests edit the model inside change(), whose end is when the rooms are expected to
// be up to date, and then compare areas worked out by hand from wall faces. One change() is one
// undo step, so the undo calls in a test must match the changes it wants to take back. Shown
// failures pile up over several changes, which is why tests clear them before the part they are
// about.
struct RoomsAtWallsTest : FurnishedProject {
    // The outer walls go counterclockwise from the origin: 0 is at y = 0, 1 at x = 12, 2 at y = 9
    // and 3 at x = 0. Many tests pick a wall by this index, so the order must stay.
    VWall *walls[4] = {}, *between = nullptr;
    // Tests assign these again when they delete and redraw a room, so that expectWidths keeps
    // looking at the current ones.
    RoomElem *left = nullptr, *right = nullptr;

    RoomsAtWallsTest() {
        const XYZ corners[] = {{0, 0, 0}, {12, 0, 0}, {12, 9, 0}, {0, 9, 0}};
        change([&] {
            const ElementId layers = addLayers(0.5);
            // The modulo leads the last wall back to the first corner, which closes the house.
            for (int i = 0; i < 4; ++i)
                walls[i] = addWall(corners[i], corners[(i + 1) % 4], layers);
            // It is drawn from y = 0 to y = 9, so end 1 of its line is the one at y = 9. Tests
            // that shorten it rely on that.
            between = addWall({5, 0, 0}, {5, 9, 0}, layers);
            autoJoin(&doc, true, {});
            // Location lines are in the middle of the walls, so each face is 0.25 away from them.
            // The left room goes from 0 + 0.25 to 5 - 0.25, and the right one from 5 + 0.25 to 12
            // - 0.25.
            left = drawRoom(0.25, 4.75);
            right = drawRoom(5.25, 11.75);
        });
    }
    // Makes a room that fills the whole depth of the house between two x positions, from y = 0.25
    // to y = 8.75. It changes the document, so it has to be called within change().
    RoomElem* drawRoom(double from, double to) {
        return RoomElem::create(&doc, makePolygon({{from, 0.25, 0}, {to, 0.25, 0}, {to, 8.75, 0}, {from, 8.75, 0}}), 3);
    }
    // Reads the computed parameter instead of measuring the outline, because the area can be
    // smaller than the outline: rooms and closets inside it are taken off.
    static double areaOf(const RoomElem* room) { return room->getParameterValue(HOST_AREA_COMPUTED)->asDouble(); }
    // Both rooms must be rectangles of the full depth, 9 - 2 * 0.25 = 8.5. Once an outer wall
    // along x is moved or gets thicker, the depth differs and tests compare areaOf directly.
    void expectWidths(double ofLeft, double ofRight) const {
        EXPECT_NEAR(areaOf(left), ofLeft * 8.5, 1e-6);
        EXPECT_NEAR(areaOf(right), ofRight * 8.5, 1e-6);
    }
};

}  // namespace

TEST_F(RoomsAtWallsTest, RoomsFollowTheirMovedWall) {
    expectWidths(4.5, 6.5);
    // A tiny move must be followed too, and not be taken for a rounding difference. It is 1000
    // times the tolerance of the widths' areas.
    change([&] { move(between, {0.001, 0, 0}); });
    expectWidths(4.501, 6.499);
    ASSERT_TRUE(doc.getTransactions().undo());
    change([&] { move(between, {2, 0, 0}); });
    expectWidths(6.5, 4.5);
    // The partition is now at x = 7 and 1 thick, so its faces are at 6.5 and 7.5. The widths are
    // 6.5 - 0.25 = 6.25 and 11.75 - 7.5 = 4.25.
    change([&] { Drawing::changeType(between, addLayers(1)); });
    expectWidths(6.25, 4.25);
    // This edits the type that the outer walls share, so all four get thicker at once. The
    // partition has had a type of its own since the previous change and stays 1 thick.
    change([&] {
        auto* type = doc.getElementAs<BasicWallType>(walls[0]->getTypeId());
        CompoundStructure thicker = type->getCompoundStructure();
        thicker.getLayersForWrite()[0].m_width = 0.7;
        type->setCompoundStructure(thicker);
    });
    // The outer faces are now 0.35 from their lines: 6.5 - 0.35 = 6.15 wide and 9 - 0.7 = 8.3
    // deep.
    EXPECT_NEAR(areaOf(left), 6.15 * 8.3, 1e-6);
    ASSERT_TRUE(doc.getTransactions().undo());
    // The slanting line still passes through x = 7 at half its length, but it runs the other way,
    // from y = 9 to y = 0. Rooms must not depend on the direction of a wall's line.
    change([&] {
        between->getCurveDriverForWrite()->setCurve(between, Owner<GCurve>(new GLine({6, 9, 0}, {8, 0, 0})), true,
                                                    true);
    });
    // Along x, a wall that is 1 thick and shifts by 2 over a length of 9 takes hypot(1, 2 / 9).
    // The sum of both rooms is the inside of the house without that strip, wherever the strip is.
    EXPECT_NEAR(areaOf(left) + areaOf(right), 11.5 * 8.5 - 8.5 * std::hypot(1, 2.0 / 9), 1e-6) << "askew";
    // Takes back the slanting line, the thicker type and the move by 2. The thicker outer walls
    // were undone before.
    for (int i = 0; i < 3; ++i)
        ASSERT_TRUE(doc.getTransactions().undo());
    expectWidths(4.5, 6.5);
    change([&] { move(walls[0], {0, -1, 0}); });
    EXPECT_NEAR(areaOf(left), 4.5 * 9.5, 1e-6);
    EXPECT_NEAR(areaOf(right), 6.5 * 9.5, 1e-6);
}

TEST_F(RoomsAtWallsTest, NewlyDrawnRoomsFollowTheirWall) {
    change([&] {
        for (RoomElem* room : {left, right})
            doc.deleteElementAndChildren(room->getId());
        // The left room is drawn before the wall moves and the right one after it, in the same
        // transaction. Only the left one has to be adapted, from 4.75 to 6.75; adapting the right
        // one as well would shift it twice.
        left = drawRoom(0.25, 4.75);
        move(between, {2, 0, 0});
        right = drawRoom(7.25, 11.75);
    });
    expectWidths(6.5, 4.5);
    change([&] {
        // The upper edge at y = 5 is at no wall and has to stay there. Only the edge at the
        // partition follows, from 6.75 to 5.75, which leaves 5.5 by 4.75.
        left->setOutline(makePolygon({{0.25, 0.25, 0}, {6.75, 0.25, 0}, {6.75, 5, 0}, {0.25, 5, 0}}));
        move(between, {-1, 0, 0});
    });
    EXPECT_NEAR(areaOf(left), 5.5 * 4.75, 1e-6);
    EXPECT_NEAR(areaOf(right), 5.5 * 8.5, 1e-6);
    change([&] {
        // Within one transaction, walls move, a room is drawn to fit their new places, and two
        // walls move again. The room must take only the last move into account: its left edge goes
        // from -0.75 to -1.75, so its width grows from 6.5 to 7.5.
        doc.deleteElementAndChildren(left->getId());
        // The other walls get longer before the next call.
        transformElements(&doc, {walls[0]->getId(), walls[3]->getId()}, Trf::translation({-1, -3, 0}));
        left = RoomElem::create(
            &doc, makePolygon({{-0.75, -2.75, 0}, {5.75, -2.75, 0}, {5.75, 8.75, 0}, {-0.75, 8.75, 0}}), 3);
        transformElements(&doc, {walls[1]->getId(), walls[3]->getId()}, Trf::translation({-1, 0, 0}));
    });
    EXPECT_NEAR(areaOf(left), 7.5 * 11.5, 1e-6);
}

TEST_F(RoomsAtWallsTest, NewRoomsFollowEachCallOfATransaction) {
    ElementId later;
    VWall *north = nullptr, *south = nullptr;  // of a room with an open side, not joined to its other wall
    change([&] {
        addPhase(&doc);
        later = addPhase(&doc, "Later");
        // Without the right room, the left one is free to extend over the whole house when the
        // partition is demolished.
        doc.deleteElementAndChildren(right->getId());
        const ElementId layers = between->getTypeId();
        addWall({30, 0, 0}, {30, 9, 0}, layers);
        north = addWall({30, 9, 0}, {42, 9, 0}, layers);
        south = addWall({42, 0, 0}, {30, 0, 0}, layers);
    });
    // Every row is run twice, with a transaction for each call and with a single one for all
    // calls, and has to give the same area both times. The first call of a row draws the room that
    // is measured.
    const struct {
        const char* name;
        double area;
        std::vector<std::function<void()>> calls;
    } rows[] = {
        {"a demolished partition",
         11.5 * 8.5,
         {[&] { left = drawRoom(0.25, 4.75); }, [&] { between->setPhaseDemolished_(later); }}},
        {"a wall that is moved out of reach",
         4.5 * 9.5,
         {[&] { left = drawRoom(30.25, 34.75); },
          [&] {
              // The room keeps its edge at y = 8.75 when this wall goes to y = 11. The expected
              // depth of 9.5 comes only from the southern wall, whose face goes from 0.25 to
              // -0.75.
              move(north, {0, 2, 0});
          },
          [&] {
              move(south, {0, -1, 0});
          }}},
    };
    // The rows draw their own room, and the fixture's left one would overlap the first of them.
    change([&] { doc.deleteElementAndChildren(left->getId()); });
    for (const auto& [name, area, calls] : rows) {
        for (const auto& call : calls)
            change(call);
        EXPECT_NEAR(areaOf(left), area, 1e-6) << name;
        // One undo for each call, because each was a transaction of its own. After the second run
        // a single undo is enough.
        for (size_t i = 0; i < calls.size(); ++i)
            ASSERT_TRUE(doc.getTransactions().undo());
        change([&] {
            for (const auto& call : calls)
                call();
        });
        EXPECT_NEAR(areaOf(left), area, 1e-6) << name << ", in one transaction";
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

TEST_F(RoomsAtWallsTest, RoomsFollowAGlassPartition) {
    const ElementId solid = between->getTypeId();
    ElementId glass;
    const auto exchange = [&](ElementId type) {
        change([&] { EXPECT_EQ(Drawing::changeType(between, type), Err_Success); });
    };
    // The type is made in a change of its own, so that each later exchange only concerns the wall.
    change([&] { glass = draw(new CurtainHostAttr(&doc, OST_Walls))->getId(); });
    exchange(glass);
    // At a curtain wall the rooms extend to the location line and not to a face 0.25 away from it.
    // Both get 0.25 wider: 5 - 0.25 and 11.75 - 5.
    expectWidths(4.75, 6.75);
    change([&] { move(between, {2, 0, 0}); });
    expectWidths(6.75, 4.75);
    exchange(solid);
    expectWidths(6.5, 4.5);
    exchange(glass);
    // The edge at 6.9 is 0.1 away from the location line at 7. The next move has to keep that
    // distance, while the right room stays at the line itself.
    change([&] {  // up to its panels
        left->setOutline(makePolygon({{0.25, 0.25, 0}, {6.9, 0.25, 0}, {6.9, 8.75, 0}, {0.25, 8.75, 0}}));
    });
    change([&] { move(between, {-1, 0, 0}); });
    // The wall is at x = 6 now, so the left room ends at 5.9 and the right one starts at 6: 5.9 -
    // 0.25 and 11.75 - 6.
    expectWidths(5.65, 5.75);
    exchange(solid);
    // A solid wall has faces again, and the left room goes to 5.75 whatever distance it had from
    // the glass.
    expectWidths(5.5, 5.5);
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

// Other elements may be changed at the same time, or move the wall indirectly.
TEST_F(RoomsAtWallsTest, RoomsFollowWallsMovedByOtherChanges) {
    // The rename touches a room in the same transaction as the move, which must not keep that room
    // from following.
    change([&] {
        move(between, {1, 0, 0});
        left->setParameterStorage(ROOM_NAME, ParamStorage("Bath"));
    });
    expectWidths(5.5, 5.5);
    BaseArray* row = nullptr;
    RoomElem* room = nullptr;
    change([&] {
        const VWall* first = addWall({20, 0, 0}, {20, 9, 0}, walls[0]->getTypeId());
        // The array has walls at x = 20, 25 and 30, and the room is between the second and the
        // third. Neither of these is moved by name later, only through the array.
        row = BaseArray::create(&doc, {first->getId()}, Trf::translation({5, 0, 0}), 3);
        room = drawRoom(25.25, 29.75);
    });
    // With a distance of 6 the walls are at 20, 26 and 32. The two sides of the room move by
    // different amounts, 1 and 2, so it goes from 26.25 to 31.75 and gets 1 wider.
    change([&] {
        const DoubleParameterValue distance(6);
        EXPECT_EQ(row->setParameterValue(ARRAY_DISTANCE, &distance), Err_Success);
    });
    EXPECT_NEAR(areaOf(room), 5.5 * 8.5, 1e-6);
    // This point was beyond the room before, which ended at x = 29.75.
    EXPECT_TRUE(room->contains({31, 1, 1}));
}

TEST_F(RoomsAtWallsTest, RoomsOfAFlatFollowItsWallsOnAllStoreys) {
    ElementGroup *flat = nullptr, *other = nullptr;
    change([&] {
        flat = ElementGroup::create(&doc, {between->getId(), left->getId(), right->getId()}, "Flat");
        other = flat->place(Trf::translation({0, 20, 0}));
    });
    // The edit is made in one instance of the group. Finishing the modification carries it over to
    // the other instance, whose room must get the same width.
    change([&] {
        flat->beginModification();
        move(between, {2, 0, 0});
        EXPECT_EQ(flat->finishModification(), Err_Success);
    });
    expectWidths(6.5, 4.5);
    // Members that correspond to each other have the same index in both instances, which is how
    // the copy of the left room is found.
    const int index = flat->getGroupHelper()->getMemberIndex(left->getId());
    EXPECT_NEAR(areaOf(doc.getElementAs<RoomElem>(other->getGroupHelper()->getMemberIdFromIndex(index))), 6.5 * 8.5,
                1e-6);
}

// One of the flat's walls isn't in the group, but has the same type.
TEST_F(RoomsAtWallsTest, GroupedRoomsShrinkWhenTheirWallsThicken) {
    ElementGroup* other = nullptr;
    change([&] {
        auto* flat = ElementGroup::create(
            &doc, {between->getId(), walls[0]->getId(), walls[2]->getId(), left->getId(), right->getId()}, "Flat");
        other = flat->place(Trf::translation({0, 20, 0}));
        // The eastern wall gets another type of the same thickness. It therefore doesn't get
        // thicker below, and the right room keeps its edge at 11.75.
        Drawing::changeType(walls[1], addLayers(0.5));
    });
    doc.getFailures()->clearShown();
    change([&] {
        auto* type = doc.getElementAs<BasicWallType>(between->getTypeId());
        CompoundStructure thicker = type->getCompoundStructure();
        thicker.getLayersForWrite()[0].m_width = 0.7;
        type->setCompoundStructure(thicker);
    });
    // Inside the group the faces move by 0.1, so the depth is 8.3 and the edge at the partition is
    // at 4.65. The edge at the western wall stays at 0.25, although that wall gets thicker too:
    // 4.65 - 0.25 = 4.4.
    EXPECT_NEAR(areaOf(left), 4.4 * 8.3, 1e-6);
    EXPECT_NEAR(areaOf(right), 6.4 * 8.3, 1e-6);
    for (const auto& [index, id] : other->getMembers())
        if (const auto* room = doc.getElementAs<RoomElem>(id)) {
            // The point is in the copy of the left room, so it tells the two copies apart: 4.4
            // wide for the left and 5.35 to 11.75, which is 6.4, for the right.
            EXPECT_NEAR(areaOf(room), (room->contains({1, 21, 1}) ? 4.4 : 6.4) * 8.3, 1e-6);
        }
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u) << "the room at the wall that is not its own";
    EXPECT_EQ(doc.getFailures()->getShown()[0].elements, kvo::Set<ElementId>{left->getId()});
}

TEST_F(RoomsAtWallsTest, RoomsDrawnAndGroupedFollowThickerThenLongerWalls) {
    change([&] {
        // The outlines are set to what they already are, so the rooms count as drawn in the same
        // transaction in which they are grouped and their walls change twice.
        for (RoomElem* room : {left, right})
            room->setOutline(room->getOutline().copy());
        auto* flat = ElementGroup::create(&doc,
                                          {between->getId(), walls[0]->getId(), walls[1]->getId(), walls[2]->getId(),
                                           walls[3]->getId(), left->getId(), right->getId()},
                                          "Flat");
        auto* type = doc.getElementAs<BasicWallType>(between->getTypeId());
        CompoundStructure thicker = type->getCompoundStructure();
        thicker.getLayersForWrite()[0].m_width = 1;
        type->setCompoundStructure(thicker);
        flat->beginModification();
        move(walls[1], {2, 0, 0});
        EXPECT_EQ(flat->finishModification(), Err_Success);
    });
    // Walls that are 1 thick leave 0.5 to 4.5 on the left, and a depth of 8. On the right, 5.5 to
    // 11.5 becomes 5.5 to 13.5 with the moved wall.
    EXPECT_NEAR(areaOf(left), 4 * 8, 1e-6);
    EXPECT_NEAR(areaOf(right), 8 * 8, 1e-6);
}

// The solid of the thick wall starts half a foot before its location line, where another wall meets it.
TEST_F(RoomsAtWallsTest, ShortRoomEdgeAtACornerFollowsItsWall) {
    VWall* side = nullptr;
    change([&] {
        const ElementId thick = addLayers(1);
        side = addWall({8, 6, 0}, {8, 9, 0}, thick);
        addWall({8, 6, 0}, {12, 6, 0}, thick);
        // This thin wall ends at the side of the thick one. Its lower face is at 6.55 - 0.25 =
        // 6.3, where the outline has its upper edge.
        addWall({5, 6.55, 0}, {8, 6.55, 0}, between->getTypeId());
        autoJoin(&doc, true, {});
    });
    change([&] {
        // The edge at x = 7.5 is only 0.8 long, from 5.5 to 6.3. Most of it is beside the part of
        // the thick wall before its location line starts at y = 6.
        right->setOutline(makePolygon(
            {{5.25, 0.25, 0}, {11.75, 0.25, 0}, {11.75, 5.5, 0}, {7.5, 5.5, 0}, {7.5, 6.3, 0}, {5.25, 6.3, 0}}));
    });
    change([&] { transformElements(&doc, {side->getId()}, Trf::translation({-1, 0, 0})); });
    // The short edge goes to 6.5 with its wall. Below y = 5.5 the room is still 6.5 wide, and
    // above it 6.5 - 5.25 = 1.25 remains.
    EXPECT_NEAR(areaOf(right), 6.5 * 5.25 + 1.25 * 0.8, 1e-6);
}

TEST_F(RoomsAtWallsTest, RoomFollowsAWallMadeOfSeveralParts) {
    kvo::Set<ElementId> parts;
    doc.getFailures()->clearShown();
    change([&] {
        // Three walls end to end take the place of the partition. They are added before it is
        // deleted and in the same transaction, so the rooms are bounded without a break and nobody
        // is warned.
        for (const double y : {0.0, 3.0, 6.0})
            parts.insert(addWall({5, y, 0}, {5, y + 3, 0}, between->getTypeId())->getId());
        doc.deleteElementAndChildren(between->getId());
    });
    change([&] { EXPECT_EQ(transformElements(&doc, parts, Trf::translation({1, 0, 0})), Err_Success); });
    expectWidths(5.5, 5.5);
    // Less than the thickness of 0.5, so the parts still overlap at the step and the rooms stay
    // closed. The left room gains 0.4 along the 2.75 between y = 6 and the face at 8.75.
    change([&] { move(doc.getElementAs<VWall>(*parts.rbegin()), {0.4, 0, 0}); });
    EXPECT_NEAR(areaOf(left), 5.5 * 8.5 + 0.4 * 2.75, 1e-6) << "a step, where they still touch";
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    change([&] { doc.deleteElementsAndChildren(parts); });
    // With the wall gone, both rooms are open to each other and each is reported.
    EXPECT_EQ(doc.getFailures()->getShown().size(), 2u);
}

// The chimney is against the wall between the rooms. The right room was drawn round it, or across it.
TEST_F(RoomsAtWallsTest, RoomsFollowTheirWallsBesideAChimney) {
    // The chimney is 1 thick, so it reaches from x = 5.25, the face of the partition, to 6.25.
    change([&] { addWall({5.75, 4, 0}, {5.75, 6, 0}, addLayers(1)); });
    doc.getFailures()->clearShown();
    // With a depth of 0 the four extra corners are on one straight line and the outline crosses
    // the chimney. With 1 the outline goes round it. Either way the edges there have to stay when
    // the opposite wall moves.
    for (const double depth : {0.0, 1.0}) {
        change([&] {
            right->setOutline(makePolygon({{5.25, 0.25, 0},
                                           {11.75, 0.25, 0},
                                           {11.75, 8.75, 0},
                                           {5.25, 8.75, 0},
                                           {5.25, 6, 0},
                                           {5.25 + depth, 6, 0},
                                           {5.25 + depth, 4, 0},
                                           {5.25, 4, 0}}));
        });
        change([&] { move(walls[1], {2, 0, 0}); });
        // The room is 13.75 - 5.25 = 8.5 wide now. The chimney's 2 by 1 is only missing where the
        // outline goes round it, so following a wall mustn't cut it out of the other one.
        EXPECT_NEAR(areaOf(right), 8.5 * 8.5 - 2 * depth, 1e-6);
        ASSERT_TRUE(doc.getTransactions().undo());
    }
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

// A free-standing cabin with its own walls is in the right room. Its eastern wall is moved, and then the cabin is
// deleted.
TEST_F(RoomsAtWallsTest, RoomExcludesARoomInsideIt) {
    VWall* cabin[4] = {};
    RoomElem* inner = nullptr;
    DBViewSchedule* list = nullptr;
    doc.getFailures()->clearShown();
    change([&] {
        const XYZ corners[] = {{7, 3, 0}, {9, 3, 0}, {9, 6, 0}, {7, 6, 0}};
        for (int i = 0; i < 4; ++i)
            cabin[i] = addWall(corners[i], corners[(i + 1) % 4], between->getTypeId());
        autoJoin(&doc, true, {});
        inner = RoomElem::create(&doc,
                                 makePolygon({{7.25, 3.25, 0}, {8.75, 3.25, 0}, {8.75, 5.75, 0}, {7.25, 5.75, 0}}), 3);
        ScheduleSchema rooms("Rooms");
        rooms.setCategoryId(OST_Rooms);
        rooms.addField(&doc, HOST_AREA_COMPUTED, "Area");
        list = addSchedule(rooms);
    });
    EXPECT_TRUE(doc.getFailures()->getShown().empty()) << "its walls divide no room";
    // Compares the area that is taken off the right room, both in the room and in the schedule.
    // The schedule has to be refreshed as well when only the cabin changes.
    const auto expectArea = [&](double taken) {
        EXPECT_NEAR(areaOf(right), 6.5 * 8.5 - taken, 1e-6);
        EXPECT_EQ(list->getScheduleData().getRow(1)[0], doc.getAUnits_()->format(UnitType::Area, 6.5 * 8.5 - taken));
    };
    const DLLAccess_Zonara& rooms = DLLAccess_Zonara::getInstance();
    // The cabin takes its outer size, walls included: 2 + 0.5 by 3 + 0.5, although the inner room
    // itself is only 1.5 by 2.5.
    expectArea(2.5 * 3.5);
    EXPECT_EQ(rooms.findRoomAt(&doc, {8, 4, 1}, ElementId()), inner->getId());
    EXPECT_EQ(rooms.findRoomAt(&doc, {6, 4, 1}, ElementId()), right->getId());
    // The eastern wall goes to x = 10. The inner room is then 2.5 wide and the cabin 3.5 on the
    // outside, so two rooms change although only one outline does.
    change([&] { move(cabin[1], {1, 0, 0}); });
    EXPECT_NEAR(areaOf(inner), 2.5 * 2.5, 1e-6);
    expectArea(3.5 * 3.5);
    ElementId later;
    change([&] {
        later = addPhase(&doc);
        // A room that is demolished in the last phase no longer takes area there, and a search in
        // that phase finds the surrounding room at the same point.
        inner->setPhaseDemolished_(later);
    });
    expectArea(0);
    EXPECT_EQ(rooms.findRoomAt(&doc, {8, 4, 1}, later), right->getId());
    ASSERT_TRUE(doc.getTransactions().undo());
    expectArea(3.5 * 3.5);
    change([&] { doc.deleteElementAndChildren(inner->getId()); });
    expectArea(0);
}

// A later hall replaces the previous rooms. One that still has its walls is kept.
TEST_F(RoomsAtWallsTest, FormerRoomRemainsUntilItsWallIsDemolished) {
    RoomElem* hall = nullptr;
    DBViewSchedule* list = nullptr;
    ElementId later;
    change([&] {
        addPhase(&doc);
        later = addPhase(&doc);
        right->setPhaseDemolished_(later);
        // The hall is drawn over the whole house, but the left room and the partition still exist
        // in its phase. It only gets the remaining 11.5 - 4.5 - 0.5 = 6.5.
        hall = drawRoom(0.25, 11.75);
        hall->setPhaseCreated_(later);
        ScheduleSchema rooms("Rooms");
        rooms.setCategoryId(OST_Rooms);
        rooms.addField(&doc, HOST_AREA_COMPUTED, "Area");
        list = addSchedule(rooms);
        list->setViewPhaseId(later);
    });
    const auto expectWidth = [&](double width) {
        EXPECT_NEAR(areaOf(hall), width * 8.5, 1e-6);
        EXPECT_EQ(list->getScheduleData().getRow(1)[0], doc.getAUnits_()->format(UnitType::Area, width * 8.5));
    };
    expectWidth(6.5);
    // Once the wall is demolished in the later phase, nothing separates the hall from the left
    // room, and it gets its full width of 11.5.
    change([&] { between->setPhaseDemolished_(later); });
    expectWidth(11.5);
}

TEST_F(RoomsAtWallsTest, DrawingAnOverlappingRoomWarns) {
    // Each room is drawn and then undone, so that every case meets only the two rooms of the
    // fixture.
    const auto expectTold = [&](double from, double to, bool isTold) {
        doc.getFailures()->clearShown();
        change([&] { drawRoom(from, to); });
        EXPECT_EQ(doc.getFailures()->getShown().size(), isTold ? 1u : 0u) << from;
        ASSERT_TRUE(doc.getTransactions().undo());
    };
    // It only touches the edge of the right room at x = 11.75, which is no overlap.
    expectTold(11.75, 15, false);
    expectTold(11, 15, true);
    expectTold(6, 11, false);  // it is inside the other room
    // It has the same outline as the right room. That is told, unlike a room inside another.
    expectTold(5.25, 11.75, true);
}

TEST_F(RoomsAtWallsTest, RoomsMovedWithTheirWallsKeepTheirShape) {
    kvo::Set<ElementId> all{between->getId(), left->getId(), right->getId()};
    for (const VWall* wall : walls)
        all.insert(wall->getId());
    // Rooms and walls are moved together. The rooms must not be adapted a second time for the
    // movement of the walls around them.
    change([&] { transformElements(&doc, all, Trf::translation({3, 4, 0})); });
    expectWidths(4.5, 6.5);
    EXPECT_TRUE(left->contains({3.5, 4.5, 1}));
}

// The bathroom's own walls extend to the outer ones, and so does the room. The surrounding room can't follow it to the
// other corner.
TEST_F(RoomsAtWallsTest, CornerBathroomMovesWithItsWalls) {
    RoomElem* bath = nullptr;
    kvo::Set<ElementId> all;
    change([&] {
        all.insert(addWall({9, 9, 0}, {9, 6, 0}, between->getTypeId())->getId());
        all.insert(addWall({9, 6, 0}, {12, 6, 0}, between->getTypeId())->getId());
        autoJoin(&doc, true, {});
        bath = RoomElem::create(&doc,
                                makePolygon({{9.25, 6.25, 0}, {11.75, 6.25, 0}, {11.75, 8.75, 0}, {9.25, 8.75, 0}}), 3);
        all.insert(bath->getId());
        // The right room is shaped round the bathroom, up to the outer faces of its walls at x =
        // 8.75 and y = 5.75.
        right->setOutline(makePolygon(
            {{5.25, 0.25, 0}, {11.75, 0.25, 0}, {11.75, 5.75, 0}, {8.75, 5.75, 0}, {8.75, 8.75, 0}, {5.25, 8.75, 0}}));
    });
    doc.getFailures()->clearShown();
    // The bathroom's eastern edge is at the outer wall and stays at 11.75, although the room
    // itself is among the moved elements. Only the western edge moves, so going left by 1.5 widens
    // it from 2.5 to 4. The three ways add up to 0.
    double width = 2.5;
    for (const double way : {-1.5, -0.5, 2.0}) {
        change([&] { transformElements(&doc, all, Trf::translation({way, 0, 0})); });
        width -= way;
        EXPECT_NEAR(areaOf(bath), width * 2.5, 1e-6) << way;
        // The bathroom and its western wall of 0.5 are taken out of the right room's rectangle
        // over a depth of 3, the 2.5 of the bathroom and 0.5 of its lower wall.
        EXPECT_NEAR(areaOf(right), 6.5 * 8.5 - (width + 0.5) * 3, 1e-6) << way;
    }
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    // Mirroring takes the bathroom from 9.25 to 11.75 over to 5.25 to 7.75, into the corner at the
    // partition. The surrounding outline would need its notch on the other side, so exactly one
    // room is reported.
    change([&] { mirrorElements(&doc, all, Plane({1, 0, 0}, {8.5, 0, 0})); });
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("can't follow"));
}

TEST_F(RoomsAtWallsTest, HallDrawnAcrossACabinFollowsItsWalls) {
    VWall* cabin = nullptr;
    change([&] {
        cabin = addWall({9, 9, 0}, {9, 6, 0}, between->getTypeId());
        addWall({9, 6, 0}, {12, 6, 0}, between->getTypeId());
        autoJoin(&doc, true, {});
        RoomElem::create(&doc, makePolygon({{9.25, 6.25, 0}, {11.75, 6.25, 0}, {11.75, 8.75, 0}, {9.25, 8.75, 0}}), 3);
    });
    doc.getFailures()->clearShown();
    // The right room's outline was not changed and still covers the cabin. The 3 by 3 of the cabin
    // with its walls is taken off the area instead.
    EXPECT_NEAR(areaOf(right), 6.5 * 8.5 - 3 * 3, 1e-6);
    change([&] { move(between, {1, 0, 0}); });
    EXPECT_NEAR(areaOf(right), 5.5 * 8.5 - 3 * 3, 1e-6);
    // The cabin's wall goes from x = 9 to 10, so the cabin takes only 2 by 3, although no edge of
    // the right room's outline is at that wall.
    change([&] { move(cabin, {1, 0, 0}); });
    EXPECT_NEAR(areaOf(right), 5.5 * 8.5 - 2 * 3, 1e-6);
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

TEST_F(RoomsAtWallsTest, RoomMovedWithItsPartitionsOverlapsNoOther) {
    const VWall* second = nullptr;
    const RoomElem* last = nullptr;
    change([&] {
        second = addWall({8, 0, 0}, {8, 9, 0}, between->getTypeId());
        autoJoin(&doc, true, {});
        right->setOutline(makePolygon({{5.25, 0.25, 0}, {7.75, 0.25, 0}, {7.75, 8.75, 0}, {5.25, 8.75, 0}}));
        last = drawRoom(8.25, 11.75);
    });
    doc.getFailures()->clearShown();
    // The moved room ends at 8.65 while its neighbour still starts at 8.25, until that follows
    // too. An overlap must be looked for after all rooms are adapted, or this would warn.
    change([&] {
        transformElements(&doc, {between->getId(), second->getId(), right->getId()}, Trf::translation({0.9, 0, 0}));
    });
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    expectWidths(5.4, 2.5);
    // The neighbour starts at 8.9 + 0.25 = 9.15, which leaves 11.75 - 9.15 = 2.6.
    EXPECT_NEAR(areaOf(last), 2.6 * 8.5, 1e-6);
}

// The outer wall, at which the last copy ends, is thicker than the partitions.
TEST_F(RoomsAtWallsTest, RepeatingARoomIntoAThickerWallWarns) {
    for (const double thickness : {0.5, 0.8}) {
        change([&] {
            Drawing::changeType(walls[1], addLayers(thickness));
            doc.deleteElementAndChildren(right->getId());
            // The room is 3 wide. Its copy, 3.5 further on, goes from 8.75 to 11.75, which is
            // exactly the face of an outer wall that is 0.5 thick. At 0.8 the face is at 11.6, and
            // the copy would reach 0.15 into the wall.
            right = drawRoom(5.25, 8.25);
        });
        doc.getFailures()->clearShown();
        change([&] { BaseArray::create(&doc, {between->getId(), right->getId()}, Trf::translation({3.5, 0, 0}), 2); });
        EXPECT_EQ(doc.getFailures()->getShown().size(), thickness > 0.5 ? 1u : 0u);
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

TEST_F(RoomsAtWallsTest, ACopiedRoomEndsAtTheFaceOfAThickerWall) {
    kvo::Map<ElementId, ElementId> copies;
    change([&] {
        Drawing::changeType(walls[1], addLayers(0.8));
        doc.deleteElementAndChildren(right->getId());
        right = drawRoom(5.25, 8.25);
    });
    doc.getFailures()->clearShown();
    change([&] {
        // The map gives the copy of each original. Copying and moving in one transaction puts the
        // copied room against the thick wall at once, without a state in between.
        EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {between->getId(), right->getId()}, &copies), Err_Success);
        transformElements(&doc, {copies[between->getId()], copies[right->getId()]}, Trf::translation({3.5, 0, 0}));
    });
    // Unlike the copies of an array, this room is shortened to the face at 12 - 0.4 = 11.6 and
    // nobody is warned.
    EXPECT_NEAR(areaOf(doc.getElementAs<RoomElem>(copies[right->getId()])), (11.6 - 8.75) * 8.5, 1e-6);
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

// A thin partition ends at the same point, and the outline of the left room includes both walls.
TEST_F(RoomsAtWallsTest, RoomFollowsACornerOfThickenedWalls) {
    ElementId thick;
    change([&] {
        thick = addLayers(0.8);
        addWall({8, 4, 0}, {12, 4, 0}, thick);
        addWall({8, 4, 0}, {8, 9, 0}, thick);
        addWall({5, 4, 0}, {8, 4, 0}, between->getTypeId());
        autoJoin(&doc, true, {});
        // The outline steps by just 0.15 at x = 7.6, from the lower face of the thick wall at 3.6
        // to that of the thin one at 3.75.
        right->setOutline(makePolygon(
            {{5.25, 0.25, 0}, {11.75, 0.25, 0}, {11.75, 3.6, 0}, {7.6, 3.6, 0}, {7.6, 3.75, 0}, {5.25, 3.75, 0}}));
    });
    change([&] {
        auto* type = doc.getElementAs<BasicWallType>(thick);
        CompoundStructure thicker = type->getCompoundStructure();
        thicker.getLayersForWrite()[0].m_width = 1;
        type->setCompoundStructure(thicker);
    });
    // With a thickness of 1 the faces of the thick walls are at x = 7.5 and y = 3.5, so the step
    // is at 7.5 and 0.25 high. The thin wall keeps its face at 3.75.
    EXPECT_NEAR(areaOf(right), (7.5 - 5.25) * 3.5 + (11.75 - 7.5) * 3.25, 1e-6);
}

// The thin partition continues where the thick wall ends at a corner.
TEST_F(RoomsAtWallsTest, RoomBesideCollinearWallsFollowsOtherWalls) {
    change([&] {
        const ElementId thick = addLayers(1), thin = addLayers(0.4);
        addWall({8, 9, 0}, {8, 5, 0}, thick);
        addWall({8, 5, 0}, {12, 5, 0}, thick);
        addWall({8, 5, 0}, {8, 0, 0}, thin);
        autoJoin(&doc, true, {});
        // The two walls share the line x = 8 but have different faces, 7.8 and 7.5. The step
        // between them is at y = 4.5, the lower face of the thick wall that goes to the right.
        right->setOutline(makePolygon(
            {{5.25, 0.25, 0}, {7.8, 0.25, 0}, {7.8, 4.5, 0}, {7.5, 4.5, 0}, {7.5, 8.75, 0}, {5.25, 8.75, 0}}));
    });
    doc.getFailures()->clearShown();
    change([&] { move(between, {-1, 0, 0}); });
    // The partition's face goes to 4.25. Up to 7.5 the room is 3.25 wide over the full depth, and
    // the 0.3 beside the thin wall remains below y = 4.5.
    EXPECT_NEAR(areaOf(right), 3.25 * 8.5 + 0.3 * 4.25, 1e-6);
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

TEST_F(RoomsAtWallsTest, RoomsFollowAWallThatIsMovedPastTheEndOfAnother) {
    change([&] {
        const ElementId layers = walls[2]->getTypeId();
        doc.deleteElementAndChildren(walls[2]->getId());
        // The northern wall is replaced by two that meet at x = 7, so the partition passes from
        // one to the other when it moves.
        addWall({12, 9, 0}, {7, 9, 0}, layers);
        addWall({7, 9, 0}, {0, 9, 0}, layers);
        autoJoin(&doc, true, {});
    });
    // The moves add up, as nothing is undone: the partition goes from 5 to 9 and then back to 6,
    // crossing the junction at 7 both times.
    for (const double way : {4, -3}) {
        change([&] { move(between, {way, 0, 0}); });
        expectWidths(way > 0 ? 8.5 : 5.5, way > 0 ? 2.5 : 5.5);
    }
}

TEST_F(RoomsAtWallsTest, MovingAWallOutOfARoomWarns) {
    doc.getFailures()->clearShown();
    // This puts the wall at x = 14, outside the house.
    change([&] { move(between, {9, 0, 0}); });
    ASSERT_EQ(doc.getFailures()->getShown().size(), 2u);
    for (const ShownFailure& shown : doc.getFailures()->getShown())
        EXPECT_TRUE(shown.text.contains("can't follow")) << shown.text;
    expectWidths(4.5, 6.5);  // the left one must not extend through the outer wall
}

TEST_F(RoomsAtWallsTest, TurningAWallBackShowsNoWarning) {
    const GLine axis({6, 4.5, 0}, {6, 4.5, 1});
    // The second angle takes the wall back from where the first one left it. The rooms keep their
    // outlines while it lies across them, so in the end they fit again and there is nothing to
    // tell.
    for (const auto& [angle, isTold] : {std::pair(1.57, true), {-1.57, false}}) {
        doc.getFailures()->clearShown();
        change([&] { rotateElements(&doc, {between->getId()}, axis, angle); });
        // Only this message matters here, as turning the wall may show others.
        const bool isRoomTold = std::ranges::any_of(doc.getFailures()->getShown(), [](const ShownFailure& shown) {
            return shown.text.contains("can't follow");
        });
        EXPECT_EQ(isRoomTold, isTold) << angle;
        expectWidths(4.5, 6.5);
    }
}

TEST_F(RoomsAtWallsTest, ShorteningTheWallBetweenRoomsKeepsTheirOutlines) {
    change([&] { move(between, {1, 0, 0}); });
    doc.getFailures()->clearShown();
    // End 1 goes down from y = 9 to 7, which leaves an opening between the rooms. Both are
    // reported and keep the outlines they have after the move.
    change([&] { between->getCurveDriverForWrite()->setLineEnd(between, 1, {6, 7, 0}); });
    EXPECT_EQ(doc.getFailures()->getShown().size(), 2u);
    expectWidths(5.5, 5.5);
}

// Swaps the end walls of the house, one of which is thicker, without the rooms.
TEST_F(RoomsAtWallsTest, RoomsStayWhenTheirWallsSwapPlaces) {
    doc.getFailures()->clearShown();
    const auto mirrorEnds = [&] {
        // The plane is in the middle of the house, so each end wall lands where the other was. The
        // rooms must look at which wall is at their edge now, and not follow their former wall to
        // the other side.
        change([&] { mirrorElements(&doc, {walls[1]->getId(), walls[3]->getId()}, Plane({1, 0, 0}, {6, 0, 0})); });
    };
    mirrorEnds();
    expectWidths(4.5, 6.5);
    // After the first mirroring, this wall is at x = 0, so the left room is the one that shrinks,
    // to 4.75 - 0.5.
    change([&] { Drawing::changeType(walls[1], addLayers(1)); });
    expectWidths(4.25, 6.5);
    mirrorEnds();
    // The thick wall is back at x = 12, so the left room regains its width and the right one ends
    // at 11.5.
    expectWidths(4.5, 6.25);
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

// The outline of the right room is at the centre line of the partition.
TEST_F(RoomsAtWallsTest, RoomsFollowMirroredWalls) {
    change([&] { right->setOutline(makePolygon({{5, 0.25, 0}, {11.75, 0.25, 0}, {11.75, 8.75, 0}, {5, 8.75, 0}})); });
    doc.getFailures()->clearShown();
    kvo::Set<ElementId> all{between->getId()};
    for (const VWall* wall : walls)
        all.insert(wall->getId());
    // Only the walls are mirrored, not the rooms. An x becomes 40 - x, so the left room, from 0.25
    // to 4.75, starts at 35.25, and the right one, from 5 to 11.75, at 28.25. Its edge stays on
    // the centre line.
    change([&] { mirrorElements(&doc, all, Plane({1, 0, 0}, {20, 0, 0})); });
    expectWidths(4.5, 6.75);
    for (const auto& [room, start] : {std::pair(left, 35.25), {right, 28.25}}) {
        Outline place;
        room->getOutline().getBBox(&place);
        EXPECT_NEAR(place.getMin().x, start, 1e-6);
    }
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

TEST_F(RoomsAtWallsTest, AddingOrDeletingAWallWarnsAboutAffectedRooms) {
    // Collects the rooms named by all failures of one change. The work is not undone, so each call
    // starts with the walls of the previous ones.
    const auto expectTold = [&](const kvo::Set<ElementId>& rooms, auto work) {
        doc.getFailures()->clearShown();
        change(work);
        kvo::Set<ElementId> told;
        for (const ShownFailure& shown : doc.getFailures()->getShown())
            told.insert(shown.elements.begin(), shown.elements.end());
        EXPECT_EQ(told, rooms);
    };
    const ElementId layers = between->getTypeId();
    VWall* screen = nullptr;
    expectTold({left->getId()}, [&] { addWall({0, 4, 0}, {5, 4, 0}, layers); });
    expectTold({left->getId()}, [&] { addWall({0.25, 6, 0}, {4.75, 6, 0}, layers); });  // from face to face
    expectTold({}, [&] { screen = addWall({5, 4, 0}, {8, 4, 0}, layers); });            // ends inside the room
    expectTold({}, [&] { doc.deleteElementAndChildren(screen->getId()); });
    expectTold({left->getId(), right->getId()}, [&] { doc.deleteElementAndChildren(between->getId()); });
    // A wall that is replaced by an equal one in the same transaction leaves the rooms closed, so
    // nobody is told.
    expectTold({}, [&] {
        doc.deleteElementAndChildren(walls[0]->getId());
        addWall({0, 0, 0}, {12, 0, 0}, layers);
    });
}

// Each case starts with a wall in three parts between the rooms.
TEST_F(RoomsAtWallsTest, OpeningOrDividingARoomIndirectlyWarns) {
    std::vector<VWall*> parts;
    VWall* outside = nullptr;
    ElementId next;
    // The parts replace the partition, and the rooms are created in the first of two new phases. A
    // part that is absent in either phase opens them.
    change([&] {
        for (const double y : {0.0, 3.0, 6.0})
            parts.push_back(addWall({5, y, 0}, {5, y + 3, 0}, between->getTypeId()));
        doc.deleteElementAndChildren(between->getId());
        outside = addWall({25, 4, 0}, {32, 4, 0}, parts[0]->getTypeId());
        const ElementId first = addPhase(&doc);
        next = addPhase(&doc);
        for (RoomElem* room : {left, right})
            room->setPhaseCreated_(first);
    });
    const struct {
        const char* what;
        size_t numTold;
        std::function<void()> work;
    } rows[] = {
        {"demolished", 2, [&] { parts[1]->setPhaseDemolished_(next); }},
        {"built later", 2, [&] { parts[1]->setPhaseCreated_(next); }},
        {"shortened", 2,
         [&] {
             parts[2]->getCurveDriverForWrite()->setLineEnd(parts[2], 1, {5, 7, 0});
         }},
        {"one part moved", 2,
         [&] {
             move(parts[2], {1, 0, 0});
         }},
        {"one part moved by little more than its thickness", 2,
         [&] {
             // The parts are 0.5 thick, so at 0.55 they no longer touch and there is a gap. A
             // smaller step would be followed instead.
             move(parts[2], {0.55, 0, 0});
         }},
        {"two parts moved", 2,
         [&] {
             transformElements(&doc, {parts[0]->getId(), parts[1]->getId()}, Trf::translation({1, 0, 0}));
         }},
        {"moved into the right one", 1,
         [&] {
             // The wall lands at y = 4 from x = 5 to 12 and divides the right room, so only that
             // one is told.
             move(outside, {-20, 0, 0});
         }},
        {"moved elsewhere", 0,
         [&] {
             move(outside, {0, 1, 0});
         }},
    };
    for (const auto& [what, numTold, work] : rows) {
        doc.getFailures()->clearShown();
        change(work);
        EXPECT_EQ(doc.getFailures()->getShown().size(), numTold) << what;
        // None of these cases may change an outline: a warning replaces the adaptation.
        expectWidths(4.5, 6.5);
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// The outline is at the location line of the curtain wall, and at the face of the adjacent wall.
TEST_F(RoomsAtWallsTest, RoomFollowsAWallExtendedInPlaceOfGlass) {
    VWall* front = nullptr;
    change([&] {
        doc.deleteElementAndChildren(right->getId());
        between->getCurveDriverForWrite()->setLineEnd(between, 1, {5, 4, 0});
        front = addWall({5, 4, 0}, {5, 9, 0}, draw(new CurtainHostAttr(&doc, OST_Walls))->getId());
        left->setOutline(
            makePolygon({{0.25, 0.25, 0}, {4.75, 0.25, 0}, {4.75, 4, 0}, {5, 4, 0}, {5, 8.75, 0}, {0.25, 8.75, 0}}));
    });
    doc.getFailures()->clearShown();
    // The solid wall gets longer by what the glass gets shorter. Both must happen in one
    // transaction, as the walls would overlap or leave a gap in between.
    change([&] {
        between->getCurveDriverForWrite()->setLineEnd(between, 1, {5, 6, 0});
        front->getCurveDriverForWrite()->setLineEnd(front, 0, {5, 6, 0});
    });
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    // The step in the outline goes up from y = 4 to 6 with the end of the solid wall: 4.5 wide
    // over the lower 5.75, and 4.75 beside the glass over the remaining 2.75.
    EXPECT_NEAR(areaOf(left), 4.5 * 5.75 + 4.75 * 2.75, 1e-6);
}

TEST_F(RoomsAtWallsTest, RoomsAdaptToNewlyEnclosedAreas) {
    const auto expectAreas = [&](double ofLeft, double ofRight, const char* what) {
        EXPECT_NEAR(areaOf(left), ofLeft, 1e-6) << what;
        EXPECT_NEAR(areaOf(right), ofRight, 1e-6) << what;
        EXPECT_TRUE(doc.getFailures()->getShown().empty()) << what;
    };
    const ElementId layers = between->getTypeId();
    kvo::Set<ElementId> parts;
    doc.getFailures()->clearShown();
    change([&] {
        // The closet has no room of its own. Its outside, from 6.75 to 9.25 and up to y = 3.25, is
        // taken off the right room all the same: 2.5 by 3.
        addWall({7, 0, 0}, {7, 3, 0}, layers);
        addWall({7, 3, 0}, {9, 3, 0}, layers);
        addWall({9, 3, 0}, {9, 0, 0}, layers);
    });
    expectAreas(4.5 * 8.5, 6.5 * 8.5 - 2.5 * 3, "a closet at one wall");
    change([&] {
        // The middle third is left open, so the rooms are joined by a passage from y = 3 to 6.
        // Setting their outlines again in this transaction accepts that opening.
        for (const double y : {0.0, 6.0})
            parts.insert(addWall({5, y, 0}, {5, y + 3, 0}, layers)->getId());
        doc.deleteElementAndChildren(between->getId());
        left->setOutline(left->getOutline().copy());
        right->setOutline(right->getOutline().copy());
    });
    change([&] { transformElements(&doc, parts, Trf::translation({1, 0, 0})); });
    // Where there is no wall, the edges go along with the parts on both sides of the passage, so
    // the outlines stay straight.
    expectAreas(5.5 * 8.5, 5.5 * 8.5 - 2.5 * 3, "a passage");
    change([&] {
        doc.deleteElementsAndChildren(parts);
        doc.deleteElementAndChildren(left->getId());
        // Lets expectAreas be used with the only room that is left.
        left = right;
    });
    const double all = 11.5 * 8.5 - 2.5 * 3;
    expectAreas(all, all, "the place beside it, which had no room");
}

// The hall is open to the bar where the wall between them ends. Another wall starts there, and the rooms have a step at
// its face.
TEST_F(RoomsAtWallsTest, RoomsWithAnOpenSideFollowTheirWalls) {
    VWall* side = nullptr;
    change([&] {
        side = addWall({7, 5, 0}, {12, 5, 0}, between->getTypeId());
        addWall({7, 5, 0}, {7, 9, 0}, between->getTypeId());
        doc.deleteElementAndChildren(between->getId());
        autoJoin(&doc, true, {});
        // The edge at y = 5 has no wall and is shared by both rooms. The step from 4.75 to 5 at x
        // = 6.75 is at the face where the other walls start.
        left->setOutline(makePolygon(
            {{0.25, 0.25, 0}, {11.75, 0.25, 0}, {11.75, 4.75, 0}, {6.75, 4.75, 0}, {6.75, 5, 0}, {0.25, 5, 0}}));
        right->setOutline(makePolygon({{0.25, 5, 0}, {6.75, 5, 0}, {6.75, 8.75, 0}, {0.25, 8.75, 0}}));
    });
    doc.getFailures()->clearShown();
    const auto expectAreas = [&](double ofLeft, double ofRight, const char* what) {
        EXPECT_NEAR(areaOf(left), ofLeft, 1e-6) << what;
        EXPECT_NEAR(areaOf(right), ofRight, 1e-6) << what;
        EXPECT_TRUE(doc.getFailures()->getShown().empty()) << what;
    };
    change([&] { Drawing::changeType(side, addLayers(1)); });
    // The lower face of the thicker wall is at 4.5, so the left room gets 4.25 deep beside it. The
    // open edge stays at y = 5, as it belongs to no wall.
    expectAreas(6.5 * 4.75 + 5 * 4.25, 6.5 * 3.75, "thicker");
    // Brings back the thickness of 0.5 by a type change instead of an undo, so the rooms also have
    // to follow it back.
    change([&] { Drawing::changeType(side, walls[0]->getTypeId()); });
    change([&] { move(walls[2], {0, 1, 0}); });
    expectAreas(6.5 * 4.75 + 5 * 4.5, 6.5 * 4.75, "the outer one moved");
    change([&] { move(walls[3], {-1, 0, 0}); });
    expectAreas(7.5 * 4.75 + 5 * 4.5, 7.5 * 4.75, "where the open side ends");
}

// Each case is drawn in the empty right room, wall by wall. The last wall either completes the division, or nothing
// does.
TEST_F(RoomsAtWallsTest, DividingARoomWithConnectedWallsWarns) {
    // Two points in a row of ends make a wall. The first wall of a case is thinner than the
    // others, so the walls that meet don't have equal faces.
    const struct {
        const char* what;
        bool divides;
        std::vector<XYZ> ends;
    } rows[] = {
        {"two halves", true, {{5, 4, 0}, {8, 4, 0}, {8, 4, 0}, {12, 4, 0}}},
        {"a corner", true, {{8, 0, 0}, {8, 4, 0}, {8, 4, 0}, {12, 4, 0}}},
        {"against a screen", true, {{8, 0, 0}, {8, 6, 0}, {12, 4, 0}, {8, 4, 0}}},
        {"a shaft", true, {{7, 3, 0}, {9, 3, 0}, {9, 3, 0}, {9, 5, 0}, {9, 5, 0}, {7, 3, 0}}},
        {"with a passage", false, {{5, 4, 0}, {8, 4, 0}, {9, 4, 0}, {12, 4, 0}}},
        {"a corner that juts out", false, {{8, 2, 0}, {8, 6.25, 0}, {8, 6, 0}, {10, 6, 0}}},
        {"a star", false, {{8, 4, 0}, {8, 7, 0}, {8, 4, 0}, {10, 2, 0}, {8, 4, 0}, {7, 2, 0}}},
    };
    ElementId thin;
    change([&] { thin = addLayers(0.2); });
    for (const auto& [what, divides, ends] : rows) {
        SCOPED_TRACE(what);
        for (size_t i = 0; i < ends.size(); i += 2) {
            doc.getFailures()->clearShown();
            change([&] { addWall(ends[i], ends[i + 1], i == 0 ? thin : between->getTypeId()); });
            // Earlier walls of a case must not warn, as they end free inside the room. Only the
            // last one can close the division, and it is told once.
            EXPECT_EQ(doc.getFailures()->getShown().size(), size_t(divides && i + 2 == ends.size())) << i;
        }
        for (size_t i = 0; i < ends.size(); i += 2)
            ASSERT_TRUE(doc.getTransactions().undo());
    }
}

TEST_F(RoomsAtWallsTest, GroupedRoomKeepsItsOutlineWhenOtherWallsMove) {
    change([&] { ElementGroup::create(&doc, {left->getId(), right->getId()}, "Flat"); });
    doc.getFailures()->clearShown();
    // The wall isn't in the group, so following it would change the group's members from outside.
    // Both rooms stay and are reported instead.
    change([&] { move(between, {2, 0, 0}); });
    EXPECT_EQ(doc.getFailures()->getShown().size(), 2u);
    expectWidths(4.5, 6.5);
}

// It closes the house on the right, between the ends of two straight walls, one of which is moved away from it.
TEST_F(RoomsAtWallsTest, RoomBridgesASmallGapAtARoundWall) {
    VWall* round = nullptr;
    change([&] {
        // The arc starts at (12, 0), bulges out to x = 16.5 and ends at (12, 9), where the
        // straight walls end. It takes its type from the eastern wall, so that one is deleted
        // afterwards.
        round = makeNewWall(WallClass::Basic, &doc, GArc({12, 4.5, 0}, {0, -1, 0}, {1, 0, 0}, 4.5, 0, M_PI),
                            walls[1]->getTypeId(), floor->getId(), 3);
        doc.deleteElementAndChildren(walls[1]->getId());
        Owner<CurveLoop> outline(new CurveLoop);
        const XYZ corners[] = {{12, 8.75, 0}, {5.25, 8.75, 0}, {5.25, 0.25, 0}, {12, 0.25, 0}};
        for (const int i : {0, 1, 2})
            outline->append(Owner<GCurve>(new GLine(corners[i], corners[i + 1])));
        // The inner face has a radius of 4.5 - 0.25 = 4.25. It leads from the end of the last line
        // back to the first corner, which closes the loop.
        outline->append(Owner<GCurve>(new GArc({12, 4.5, 0}, {0, -1, 0}, {1, 0, 0}, 4.25, 0, M_PI)));
        ASSERT_TRUE(right->setOutline(std::move(outline)));
    });
    const double before = areaOf(right);
    doc.getFailures()->clearShown();
    change([&] { move(walls[2], {0, 1, 0}); });
    // The straight part from 5.25 to 12 gets 1 deeper, which adds 6.75. The tolerance is wide
    // because the edge that bridges the gap to the arc may add or take a little.
    EXPECT_NEAR(areaOf(right), before + 6.75, 0.5);
    for (const ShownFailure& shown : doc.getFailures()->getShown())
        EXPECT_FALSE(shown.text.contains("can't follow"));
}

// The storey below is made lower before its walls are.
TEST_F(RoomsAtWallsTest, RoomsIgnoreWallsThatStickOutOfTheirFloor) {
    Level* upper = nullptr;
    VWall* partition = nullptr;
    RoomElem* room = nullptr;
    change([&] {
        upper = addLevel(3);
        const auto add = [&](const XYZ& from, const XYZ& to) {
            return makeNewWall(WallClass::Basic, &doc, GLine(from, to), between->getTypeId(), upper->getId(), 3);
        };
        const XYZ corners[] = {{0, 0, 3}, {12, 0, 3}, {12, 9, 3}, {0, 9, 3}};
        for (int i = 0; i < 4; ++i)
            add(corners[i], corners[(i + 1) % 4]);
        partition = add({8, 0, 3}, {8, 9, 3});
        autoJoin(&doc, true, {});
        room = RoomElem::create(&doc, makePolygon({{0.25, 0.25, 3}, {7.75, 0.25, 3}, {7.75, 8.75, 3}, {0.25, 8.75, 3}}),
                                3);
    });
    doc.getFailures()->clearShown();
    change([&] {
        // The walls below are still as high as before and now reach 0.5 into the upper storey. The
        // partition among them, at x = 5, would cut through the upper room if it counted there.
        upper->setElevation_(2.5);
        move(partition, {1, 0, 0});
    });
    // The upper partition's face is at 8.75, and the room still starts at 0.25.
    EXPECT_NEAR(areaOf(room), 8.5 * 8.5, 1e-6);
    // The lower walls now end at the upper floor again, which must not look like walls being taken
    // away from the room.
    change([&] {
        for (VWall* wall : {walls[0], walls[1], walls[2], walls[3], between})
            wall->setHeight(2.5);
    });
    for (const ShownFailure& shown : doc.getFailures()->getShown())
        EXPECT_FALSE(shown.text.contains("can't follow"));
}

// Half a tower, 10 wide inside its curved wall.
TEST_F(RoomsAtWallsTest, RoundRoomsFollowTheirWalls) {
    VWall *round = nullptr, *straight = nullptr;
    RoomElem* room = nullptr;
    const XYZ centre(30, 20, 0);
    const auto makeArc = [](const XYZ& at, double radius) { return GArc(at, {1, 0, 0}, {0, 1, 0}, radius, 0, M_PI); };
    change([&] {
        const ElementId layers = between->getTypeId();
        round = makeNewWall(WallClass::Basic, &doc, makeArc(centre, 5.25), layers, floor->getId(), 3);
        // The wall is 0.25 below the centre, so its upper face passes through it. The room starts
        // as an exact half circle with a radius of 5, and the wall is longer than needed so that
        // it still closes a larger one.
        straight = addWall(centre - XYZ(8, 0.25, 0), centre + XYZ(8, -0.25, 0), layers);
        Owner<CurveLoop> outline(new CurveLoop);
        outline->append(Owner<GCurve>(makeArc(centre, 5).copy().release()));
        outline->append(Owner<GCurve>(new GLine(centre - XYZ(5, 0, 0), centre + XYZ(5, 0, 0))));
        room = RoomElem::create(&doc, std::move(outline), 3);
    });
    ASSERT_TRUE(room);
    const auto expectArea = [&](double area, const char* what) { EXPECT_NEAR(areaOf(room), area, 1e-3) << what; };
    expectArea(12.5 * M_PI, "drawn");
    change([&] {
        round->getCurveDriverForWrite()->setCurve(round, Owner<GCurve>(makeArc(centre, 6.25).copy().release()), true,
                                                  true);
    });
    // The inner radius is 6 now, and half of 36 * pi is 18 * pi. The straight edge has to get
    // longer at both ends to meet the arc.
    expectArea(18 * M_PI, "larger");
    change([&] { move(straight, {0, -1, 0}); });
    const double below = std::asin(1 / 6.0);
    // The straight face is 1 below the centre. The strip between them adds 36 * asin(1 / 6) for
    // the two sectors and 1 * sqrt(36 - 1) for the triangles, so the room's arc has to continue
    // beyond a half circle.
    expectArea(18 * M_PI + 36 * below + std::sqrt(35.0), "reaches below its centre");
    change([&] { transformElements(&doc, {round->getId(), straight->getId()}, Trf::translation({3, 4, 0})); });
    expectArea(18 * M_PI + 36 * below + std::sqrt(35.0), "moved");
    // The centre is at (33, 24), so the top of the room is at y = 30. The point was outside before
    // the move.
    EXPECT_TRUE(room->contains({33, 29.9, 1}));
}

TEST_F(RoomsAtWallsTest, RoundHallFollowsItsFourWalls) {
    std::vector<VWall*> round;
    RoomElem* hall = nullptr;
    // Gives walls and outline the same quarters of one circle, so their ends meet at the same
    // angles.
    const auto makeQuarter = [](double radius, int quarter) {
        return Owner<GCurve>(
            new GArc({40, 20, 0}, {1, 0, 0}, {0, 1, 0}, radius, quarter * M_PI / 2, (quarter + 1) * M_PI / 2));
    };
    change([&] {
        Owner<CurveLoop> outline(new CurveLoop);
        for (int i = 0; i < 4; ++i) {
            round.push_back(
                makeNewWall(WallClass::Basic, &doc, *makeQuarter(10.25, i), between->getTypeId(), floor->getId(), 3));
            outline->append(makeQuarter(10, i));
        }
        hall = RoomElem::create(&doc, std::move(outline), 3);
    });
    // All quarters change in one transaction. If only some did, their ends would be 2 apart and
    // the hall would be open.
    change([&] {
        for (int i = 0; i < 4; ++i)
            round[i]->getCurveDriverForWrite()->setCurve(round[i], makeQuarter(12.25, i), true, true);
    });
    // The inner radius goes from 10 to 12.25 - 0.25 = 12.
    EXPECT_NEAR(areaOf(hall), 144 * M_PI, 1e-3);
}
