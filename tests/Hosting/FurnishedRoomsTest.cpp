// Furniture, doors and windows in the rooms of a building.
#include "Annora/DBViewSchedule.h"
#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Gathra/ElementGroup.h"
#include "Hosting/HostAmongWalls.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/FamilyContent/SpatialElementCalculationPoint.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Replico/BaseArray.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "Wallix/InsertCutters.h"
#include "Wallix/WallCutoutGStep.h"
#include "Zonara/RoomElem.h"
#include "app/house/InsertFamily.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/DrawnFamily.h"
#include "tests/support/Phases.h"

namespace {

using FurnishedRoomsTest = FurnishedProject;

// For instance a ballet barre in a dance studio.
TEST_F(FurnishedRoomsTest, LineBasedComponentsKeepTheirDistanceFromTheWall) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.2), 3); });
    for (const bool isForFaces : {false, true}) {
        const FamilySymbol* bars =
            addFamily(isForFaces ? "Bar for faces" : "Bar", OST_GenericModel, [&](Family* family) {
                family->setCurveBased(true);
                family->setWorkPlaneBased(isForFaces);
                // On a wall, the z axis of the family points away from the face and its y axis
                // points up. The face is at y = -0.1, half the thickness from the wall's line, so
                // a block that starts at z = 0.3 has its nearer side at y = -0.1 - 0.3 = -0.4.
                addBlock({0, 0, 0.3}, {1, 0.1, 0.4});
            });
        Instance* bar = nullptr;
        change([&] { bar = placeAlong(bars, {2, -0.1, 1}, {5, -0.1, 1}, wall); });
        // The wall is behind the bar in the direction of y, so the maximum of y is the side that
        // faces the wall and shows the gap. The minimum of z is the height of the line along which
        // the bar was placed.
        const auto expectAt = [&](double front, double height) {
            Outline box;
            ASSERT_TRUE(bar && bar->getBBox(&box));
            EXPECT_NEAR(box.getMax().y, front, 1e-9) << isForFaces;
            EXPECT_NEAR(box.getMin().z, height, 1e-9) << isForFaces;
        };
        expectAt(-0.4, 1);
        // A move along the face changes the height and must leave the gap as it is.
        change([&] { move(bar, {0, 0, 0.2}); });
        expectAt(-0.4, 1.2);
        // The bar isn't moved itself; it has to follow its wall, from y = -0.4 to 0.6, and keep
        // the height it was given before.
        change([&] { move(wall, {0, 1, 0}); });
        expectAt(0.6, 1.2);
        // The next kind of family is placed along the same line, so the face must be at y = -0.1
        // again.
        change([&] { move(wall, {0, -1, 0}); });
    }
}

// The rooms meet at x = 5, on the line of the wall that contains the door. The desk changes its
// room by being moved, the door by exchanging its two sides, and both happen in one change.
TEST_F(FurnishedRoomsTest, FurnitureAndDoorsReportTheirRooms) {
    const RoomElem* rooms[2];
    VWall* wall = nullptr;
    change([&] {
        for (int i : {0, 1}) {
            const double x = 5 * i;
            RoomElem* room =
                RoomElem::create(&doc, makePolygon({{x, 0, 0}, {x + 5, 0, 0}, {x + 5, 4, 0}, {x, 4, 0}}), 3);
            const StringParameterValue number(i ? "102" : "101");
            EXPECT_EQ(room->setParameterValue(ROOM_NUMBER, &number), Err_Success);
            rooms[i] = room;
        }
        wall = addWall({5, 0, 0}, {5, 4, 0}, addLayers(0.2));
    });
    FamilyInstance* desk = place(addFamily("Desk", OST_Furniture,
                                           [&](Family*) {
                                               addBlock({0, 0, 0}, {1.6, 0.7, 0.7});
                                           }),
                                 {2, 2, 0});
    FamilyInstance* door = placeIn(addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1}), {5, 2, 0}, wall);
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    changeAndBack(
        [&] {
            // From x = 2 in room 101 to x = 7 in room 102.
            move(desk, {5, 0, 0});
            EXPECT_EQ(module->flipFromToRoomIfPossible(door), Err_Success);
        },
        [&](const ADocument& document, bool isChanged) {
            // The check is given a document and a flag for its state. Elements are looked up in
            // that document with in(), because the pointers above belong to doc.
            EXPECT_EQ(in(document, desk)->getParameterValue(INSTANCE_ROOM_NUMBER)->asString(),
                      isChanged ? "102" : "101");
            for (int side : {0, 1}) {
                ElementId room;
                EXPECT_EQ(module->getRoomIdForElement(in(document, door), RoomRelationType::Side1 + side, ElementId(),
                                                      ElementId(), ElementId(), ElementId(), &room, nullptr),
                          Err_Success);
                // Before the change, Side1 is rooms[0] and Side2 is rooms[1]. Afterwards side !=
                // isChanged gives index 1 for Side1 and index 0 for Side2, so the rooms are
                // exchanged.
                EXPECT_EQ(room, rooms[side != isChanged]->getId()) << side;
            }
        });
}

// Two rooms with the same outline follow each other in time. The desk at (2, 2) lies inside both
// outlines, so its position alone can't decide; it has to report the room that was demolished in
// the same phase as itself.
TEST_F(FurnishedRoomsTest, DemolishedFurnitureReportsItsFormerRoom) {
    const FamilySymbol* type = addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {1.6, 0.7, 0.7}); });
    const FamilyInstance* desk = place(type, {2, 2, 0});
    const auto drawRoom = [&](const char* number) {
        RoomElem* room = RoomElem::create(&doc, makePolygon({{0, 0, 0}, {5, 0, 0}, {5, 4, 0}, {0, 4, 0}}), 3);
        const StringParameterValue text(number);
        EXPECT_EQ(room->setParameterValue(ROOM_NUMBER, &text), Err_Success);
        return room;
    };
    change([&] {
        addPhase(&doc);
        RoomElem* room = drawRoom("101");
        const ElementId later = addPhase(&doc);
        room->setPhaseDemolished_(later);
        // The desk was kept as a pointer to const, so it is fetched from the document again to be
        // changed.
        doc.getElement(desk->getId())->setPhaseDemolished_(later);
        // This room is drawn after the later phase was added and takes the place of the demolished
        // one. The desk must not report it.
        drawRoom("201");
    });
    EXPECT_EQ(desk->getParameterValue(INSTANCE_ROOM_NUMBER)->asString(), "101");
}

// The room measures 5 by 4, an area of 20, and each step changes how much of the column's
// footprint lies inside it. The area is read from a schedule, so the listed text has to be brought
// up to date as well as the room.
TEST_F(FurnishedRoomsTest, RoomBoundingColumnsReduceTheRoomArea) {
    FamilySymbol* type = addFamily("Pillar", OST_Columns, [&](Family* family) {
        family->addUserParam(FURNITURE_WIDTH, 2.0);
        // The solid is tied to the width parameter. Changing the parameter of the type therefore
        // changes the footprint of a column that is already placed.
        drawStretched(this, FURNITURE_WIDTH, {2, 1, 3});
    });
    RoomElem* room = nullptr;
    const DBViewSchedule* schedule = nullptr;
    change([&] {
        room = RoomElem::create(&doc, makePolygon({{0, 0, 0}, {5, 0, 0}, {5, 4, 0}, {0, 4, 0}}), 3);
        ScheduleSchema schema("Rooms");
        schema.setCategoryId(OST_Rooms);
        schema.addField(&doc, HOST_AREA_COMPUTED);
        schedule = addSchedule(schema);
    });
    const auto expectArea = [&](double area) {
        // The room is the one row and its area the one field of this schedule. The cell holds
        // text, so the expected area is formatted with the units of the document before it is
        // compared.
        EXPECT_EQ(schedule->getScheduleData().getRow(0)[0], doc.getAUnits_()->format(UnitType::Area, area));
    };
    const auto set = [](Element* element, ElementId id, const ParameterValue& value) {
        EXPECT_EQ(element->setParameterValue(id, &value), Err_Success);
    };
    expectArea(20);
    // The column covers 2 by 1 in the middle of the room, which leaves 20 - 2 = 18. With a width
    // of 1 it will be 20 - 1 = 19.
    FamilyInstance* column = place(type, {1, 1, 0});
    expectArea(18);
    change([&] { set(type, FURNITURE_WIDTH, DoubleParameterValue(1)); });
    expectArea(19);
    // The column now reaches from y = -0.5 to 0.5 across the edge of the room. The half inside
    // counts, 1 * 0.5, which leaves 19.5.
    change([&] { move(column, {0, -1.5, 0}); });
    expectArea(19.5);
    // A column that doesn't bound rooms takes nothing from the area, although it still stands
    // across the edge. Switching the parameter on again must restore the 19.5.
    change([&] { set(column, WALL_ATTR_ROOM_BOUNDING, IntegerParameterValue(0)); });
    expectArea(20);
    change([&] { set(column, WALL_ATTR_ROOM_BOUNDING, IntegerParameterValue(1)); });
    expectArea(19.5);
    // Moving the column out of the room and back has to update a room that wasn't touched itself.
    change([&] { move(column, {10, 0, 0}); });
    expectArea(20);
    change([&] { move(column, {-10, 0, 0}); });
    expectArea(19.5);
    // The column travels with its room and is deleted in the same transaction. The room must not
    // keep the reduction from a column that no longer exists at the end.
    change([&] {
        EXPECT_EQ(transformElements(&doc, {room->getId(), column->getId()}, Trf::translation({20, 0, 0})), Err_Success);
        doc.deleteElementAndChildren(column->getId());
    });
    expectArea(20);
    change([&] {
        // The room was moved by 20, so x = 22 is inside it. The column is created and deleted
        // within one transaction, and between the two the room itself is changed; the area must
        // still come out as 20.
        const ElementId id = Drawing(&doc).place(type, {22, 1, 0})->getId();
        room->setParameterStorage(ROOM_NAME, ParamStorage("Bath"));  // lists the room again
        doc.deleteElementAndChildren(id);
    });
    expectArea(20);
}

// Furniture hosted by a wall between two rooms has to report the room into which it projects,
// before and after it is flipped to the other side. The line between the rooms is the middle of
// the wall, at x = 5.
TEST_F(FurnishedRoomsTest, AFlippedCupboardReportsTheRoomItIsIn) {
    VWall* wall = nullptr;
    change([&] {
        for (int i : {0, 1}) {
            const double x = 5 * i;
            const StringParameterValue number(i ? "102" : "101");
            RoomElem::create(&doc, makePolygon({{x, 0, 0}, {x + 5, 0, 0}, {x + 5, 4, 0}, {x, 4, 0}}), 3)
                ->setParameterValue(ROOM_NUMBER, &number);
        }
        wall = addWall({5, 0, 0}, {5, 4, 0}, addLayers(0.2));
    });
    // The ranges are distances from the middle of the wall, whose faces are at -0.1 and 0.1. The
    // cupboards stand in front of a face, whereas the niches lie entirely within the thickness of
    // the wall, so they test that the room is chosen by the side of the middle line and not by the
    // face.
    const struct {
        const char* name;
        double from, to;
    } kinds[] = {{"Cupboard", 0.1, 0.6}, {"Cupboard behind", -0.6, -0.1}, {"Niche", 0, 0.1}, {"Niche behind", -0.1, 0}};
    for (const auto& kind : kinds) {
        SCOPED_TRACE(kind.name);
        const FamilySymbol* type = addFamily(kind.name, OST_Furniture, [&](Family* family) {
            // The wall drawn in the family stands for the later host, and its type is registered
            // as Wall so that the component can be placed in one.
            family->updateDummyRefIds({addWall({-2, 0, 0}, {2, 0, 0}, addLayers(0.2))->getId()});
            family->addDummyRefTypeId(FamHost::Wall);
            // The planes at x = 0 and y = 0 define the origin, so that the ranges of the block are
            // measured from the middle of the wall.
            family->setUseFamilyOrigin(true);
            for (int axis : {0, 1})
                addPlane(axis, 0)->setDefinesOrigin(true);
            addBlock({-0.5, kind.from, 0}, {0.5, kind.to, 2});
        });
        FamilyInstance* cupboard = placeIn(type, {5, 2, 0}, wall);
        kvo::Set<AString> rooms;
        for (const bool isFlipped : {false, true}) {
            if (isFlipped)
                change([&] { cupboard->flipY(); });
            Outline box;
            ASSERT_TRUE(cupboard->getBBox(&box));
            const AString room = cupboard->getParameterValue(INSTANCE_ROOM_NUMBER)->asString();
            // Which way the component faces after placing isn't assumed. The centre of its box
            // tells the side, and the reported room has to agree with it.
            EXPECT_EQ(room, box.getCenter().x > 5 ? "102" : "101");
            rooms.insert(room);
        }
        // Two different numbers prove that the flip really changed sides. Without this, a flip
        // that did nothing would pass the comparison above twice.
        EXPECT_EQ(rooms.size(), 2u);
    }
}

// The lamp hangs at z = 3.5, above a room that is 3 high. When the room grows to 4 the lamp is
// inside, without having been changed itself.
TEST_F(FurnishedRoomsTest, RaisingARoomsHeightIncludesTheLampAbove) {
    const FamilySymbol* lamps = addFamily("Lamp", OST_LightingFixtures, [&](Family*) {
        addBlock({0, 0, 0}, {1, 1, 0.1});
    });
    const FamilyInstance* lamp = place(lamps, {1, 1, 3.5});
    RoomElem* room = nullptr;
    change([&] {
        room = RoomElem::create(&doc, makePolygon({{0, 0, 0}, {5, 0, 0}, {5, 4, 0}, {0, 4, 0}}), 3);
        const StringParameterValue number("101");
        EXPECT_EQ(room->setParameterValue(ROOM_NUMBER, &number), Err_Success);
    });
    changeAndBack(
        [&] {
            // A negative height is refused, and the refusal must not prevent the valid height from
            // being set in the same change.
            EXPECT_NE(room->setHeight(-1), Err_Success);
            EXPECT_EQ(room->setHeight(4), Err_Success);
        },
        [&](const ADocument& document, bool isHigher) {
            EXPECT_EQ(in(document, lamp)->getParameterValue(INSTANCE_ROOM_NUMBER)->asString(), isHigher ? "101" : "");
        });
}

// The rooms are as high as their storey, so furniture on the floor between them touches the room below. The hand of a
// door defines the side of its hinges, its facing the room into which it opens.
TEST_F(FurnishedRoomsTest, FurnitureAndDoorsBelongToRoomsOfTheirStorey) {
    Level* upper = nullptr;
    VWall* wall = nullptr;
    change([&] {
        // The storeys meet at z = 3. The rooms 101 and 102 end there, and 201 and 202 begin at the
        // same height directly above them, so a component on the upper floor touches two rooms.
        upper = addLevel(3);
        for (const auto& [x, z, text] :
             {std::tuple(0.0, 0.0, "101"), {5.0, 0.0, "102"}, {0.0, 3.0, "201"}, {5.0, 3.0, "202"}}) {
            RoomElem* room =
                RoomElem::create(&doc, makePolygon({{x, 0, z}, {x + 5, 0, z}, {x + 5, 4, z}, {x, 4, z}}), 3);
            const StringParameterValue number(text);
            EXPECT_EQ(room->setParameterValue(ROOM_NUMBER, &number), Err_Success);
        }
        // The wall stands on the upper level, between 201 and 202. A door in it must not report
        // the rooms 101 and 102 below.
        wall =
            makeNewWall(WallClass::Basic, &doc, GLine(XYZ(5, 0, 3), XYZ(5, 4, 3)), addLayers(0.2), upper->getId(), 3);
    });
    const auto placeUpstairs = [&](const FamilySymbol* type, XYZ at, ElementId host) {
        FamilyInstance* instance = nullptr;
        change([&] {
            instance = draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, host, upper->getId()));
        });
        return instance;
    };
    const FamilySymbol* mats = addFamily("Mat", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 0.1}); });
    // Without a host the height counts from the level, so z = 0 is the floor of the upper storey
    // at 3. The mat lies on the ceiling of 101 and must report 201.
    const FamilyInstance* mat = placeUpstairs(mats, {2, 1, 0}, ElementId());
    EXPECT_EQ(mat->getParameterValue(INSTANCE_ROOM_NUMBER)->asString(), "201");

    FamilyInstance* door =
        placeUpstairs(addInsertFamily("Door", OST_Doors, {-0.45, 0, 0}, {0.45, 0, 2.1}), {5, 2, 3}, wall->getId());
    // Joins the numbers of the rooms on Side1 and Side2 in this order, so one comparison shows
    // both rooms and their order. A side without a room appears as a word that can't be mistaken
    // for a number.
    const auto roomsOf = [&] {
        std::string text;
        for (const auto side : {RoomRelationType::Side1, RoomRelationType::Side2}) {
            const Element* room = doc.getElement(
                door->getRoomId(side, ElementId(), ElementId(), ElementId(), ElementId(), nullptr, nullptr));
            text += room ? room->getParameterValue(ROOM_NUMBER)->asString().c_str() : "outside";
        }
        return text;
    };
    // Either order is accepted after placing, since it depends on the way the door faces in the
    // wall. What matters is how the flips below change it: other is the same pair in reverse.
    const std::string placed = roomsOf(), other = placed == "201202" ? "202201" : "201202";
    ASSERT_TRUE(placed == "201202" || placed == "202201") << placed;
    // This mirrors the door along the wall, which moves the hinges to the other end but leaves
    // both sides of the wall where they are.
    change([&] { door->flipX(); });
    EXPECT_EQ(roomsOf(), placed) << "hand";
    // This comes on top of the first flip. The door now faces the opposite way, so the rooms
    // change places.
    change([&] { door->flipY(); });
    EXPECT_EQ(roomsOf(), other) << "hand and facing";
}

// For instance, a chair counts in the room of its desk, and a door in the room beyond its niche.
TEST_F(FurnishedRoomsTest, AFamilyCanDefineWhichRoomItsComponentsReport) {
    const RoomElem* rooms[3];
    VWall* wall = nullptr;
    change([&] {
        // Three rooms in a row, from x = 0 to 5, 5 to 10 and 10 to 15. The wall stands between the
        // first two.
        for (int i : {0, 1, 2})
            rooms[i] = RoomElem::create(
                &doc, makePolygon({{5.0 * i, 0, 0}, {5.0 * i + 5, 0, 0}, {5.0 * i + 5, 4, 0}, {5.0 * i, 4, 0}}), 3);
        wall = addWall({5, 0, 0}, {5, 4, 0}, addLayers(0.2));
    });
    const FamilySymbol* chairs = loadDrawnFamily(&doc, "Chair", OST_Furniture, [](ADocument* family) {
        Drawing(family).draw(new SpatialElementCalculationPoint(family, {5, -2, 1}));
    });
    // The chair stands in the first room, but its calculation point is at (2 + 5, 3 - 2, 1) = (7,
    // 1, 1), in the second.
    const FamilyInstance* chair = place(chairs, {2, 3, 0});
    EXPECT_TRUE(chair->isInRoom(rooms[1]->getId(), false));
    // Mirroring at x = 4 moves the chair from x = 2 to 6 and its point from 7 to 1. The two change
    // rooms in opposite directions, so the result shows that the point is mirrored with the chair
    // and still decides.
    change([&] { mirrorElements(&doc, {chair->getId()}, Plane({1, 0, 0}, {4, 0, 0})); });
    EXPECT_TRUE(chair->isInRoom(rooms[0]->getId(), false));

    const FamilySymbol* doors = loadDrawnFamily(&doc, "Door", OST_Doors, [](ADocument* family) {
        Drawing drawing(family);
        Opening::create(family, asKindOf<Family>(family->getOwnerFamilyBase())->getDummyRefId(0),
                        drawing.addSketch(drawing.addSketchPlane(drawing.addPlane(1, 0)),
                                          {{-0.4, 0, 0}, {0.4, 0, 0}, {0.4, 0, 2}, {-0.4, 0, 2}}));
        // A door has two points, one for each side. In the wall at x = 5 the y axis of the family
        // points towards -x, so y = 1 becomes x = 4 in the first room and y = -6 becomes x = 11 in
        // the third, beyond the adjacent room.
        drawing.draw(new SpatialElementCalculationPoint(family, {0, 1, 1}, {0, -6, 1}));
    });
    FamilyInstance* door = placeIn(doors, {5, 2, 0}, wall);
    // The room is null if a point lies outside of all rooms, for which an invalid id is expected.
    const auto expectRooms = [&](const RoomElem* from, const RoomElem* to) {
        for (const auto& [side, room] : {std::pair(RoomRelationType::Side1, from), {RoomRelationType::Side2, to}})
            EXPECT_EQ(door->getRoomId(side, ElementId(), ElementId(), ElementId(), ElementId(), nullptr, nullptr),
                      room ? room->getId() : ElementId());
    };
    expectRooms(rooms[0], rooms[2]);
    // Both points have x = 0 in the family, so a flip along the wall leaves them in place.
    change([&] { door->flipX(); });
    expectRooms(rooms[0], rooms[2]);
    // Now y = 1 becomes x = 6 in the second room, and y = -6 becomes x = -1, where there is no
    // room.
    change([&] { door->flipY(); });
    expectRooms(rooms[1], nullptr);
}

// Also works in the transaction that creates the desk, whose solid is in its type.
TEST_F(FurnishedRoomsTest, ALampPlacedOnADeskMovesWithIt) {
    const FamilySymbol* desks = addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 1}); });
    const FamilySymbol* lamps = addSocketFamily();
    FamilyInstance *desk = nullptr, *lamp = nullptr;
    change([&] {
        desk = asKindOf<FamilyInstance>(Drawing::place(desks, {5, 3, 0}));
        // The given point is 0.2 above the desk. The lamp is put on the top of the desk, at z = 1.
        lamp = asKindOf<FamilyInstance>(Drawing::place(lamps, {6, 3.5, 1.2}, desk));
    });
    ASSERT_TRUE(lamp) << reason;
    expectAt(lamp, {6, 3.5, 1});
    // Only the desk is rotated. The lamp's offset of (1, 0.5) from the axis becomes (-0.5, 1),
    // which gives (4.5, 4).
    change([&] { rotateElements(&doc, {desk->getId()}, GLine({5, 3, 0}, {5, 3, 1}), M_PI / 2); });
    expectAt(lamp, {4.5, 4, 1});
    // The desk now covers x from 4 to 5 and y from 3 to 5. The point is on its side at x = 4,
    // formerly the back at y = 1 in the family, so the lamp points towards -x.
    change([&] { lamp = asKindOf<FamilyInstance>(Drawing::place(lamps, {4, 4, 0.4}, desk)); });
    ASSERT_TRUE(lamp) << reason;
    EXPECT_LT(vecDist(lamp->getTrf().getZ(), {-1, 0, 0}), 1e-9) << "on its back";
}

// The desk is at the origin of the project, so its solid has the same coordinates in its type.
TEST_F(FurnishedRoomsTest, GroupedLampsOnADeskMoveWithIt) {
    const FamilySymbol* desks = addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 1}); });
    const FamilySymbol* lamps = addSocketFamily();
    const Element* desk = nullptr;
    const ElementGroup* second = nullptr;
    change([&] {
        desk = Drawing::place(desks, {0, 0, 0});
        const Element* lamp = Drawing::place(lamps, {0.5, 0.5, 1}, desk);
        // The second group puts a copy of the lamp at x = 1.5, still on the desk, which is 2 wide.
        // This copy was never placed on the desk directly, but has to be attached to it like the
        // first.
        second = ElementGroup::create(&doc, {lamp->getId()}, "Lamp")->place(Trf::translation({1, 0, 0}));
    });
    const auto* lamp = doc.getElementAs<FamilyInstance>(second->getMembers().begin()->second);
    expectAt(lamp, {1.5, 0.5, 1});
    // Only the desk is passed here. The lamp can reach y = 3.5 only by following its host,
    // although it is a member of a group.
    change([&] { transformElements(&doc, {desk->getId()}, Trf::translation({0, 3, 0})); });
    expectAt(lamp, {1.5, 3.5, 1});
}

// The faces of the other family have different ids. The desk may be moved in the same transaction.
TEST_F(FurnishedRoomsTest, SignsStayInFrontWhenTheirDeskChangesFamily) {
    const FamilySymbol* desks = addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 1}); });
    const FamilySymbol* chests = addFamily("Chest", OST_Furniture, [&](Family*) {
        // The front of the chest is at y = -0.25, before the origin, while that of the desk is at
        // y = 0. The sign must therefore come forward by 0.25 to stay on the surface. The profile
        // is drawn from the side and extruded along x to the same width as the desk.
        VarSketch* side =
            addSketch(addSketchPlane(addPlane(0, 0)), {{0, -0.25, 0}, {0, 1, 0}, {0, 1, 1.5}, {0, -0.25, 1.5}});
        ExtrusionElem::create(&doc, side, 0, 2);
    });
    const FamilySymbol* signs = addSocketFamily();
    FamilyInstance *desk = nullptr, *sign = nullptr;
    change([&] { desk = asKindOf<FamilyInstance>(Drawing::place(desks, {5, 3, 0})); });
    // The point is 0.1 in front of the desk, whose front is at y = 3. The sign is attached to this
    // face and looks towards -y.
    change([&] { sign = asKindOf<FamilyInstance>(Drawing::place(signs, {6, 2.9, 0.5}, desk)); });
    ASSERT_TRUE(sign) << reason;
    const ElementId deskId = desk->getId(), signId = sign->getId();
    // The first round changes the type alone, the second moves the desk by 3 as well. In both, the
    // sign ends at y = 3 - 0.25 = 2.75 and keeps its place along the desk.
    for (const double way : {0.0, 3.0}) {
        changeAndBack(
            [&] {
                EXPECT_EQ(transformElements(&doc, {deskId}, Trf::translation({way, 0, 0})), Err_Success);
                EXPECT_EQ(Drawing::changeType(doc.getElement(deskId), chests->getId()), Err_Success);
            },
            [&](const ADocument& document, bool isChanged) {
                const auto* there = document.getElementAs<FamilyInstance>(signId);
                expectAt(there, isChanged ? XYZ(6 + way, 2.75, 0.5) : XYZ(6, 3, 0.5));
                EXPECT_LT(vecDist(there->getTrf().getZ(), {0, -1, 0}), 1e-9);
            });
        // The change is still in effect after changeAndBack. It is undone so that the next round
        // starts with a desk at x = 5 and not with a chest.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// The flat is copied from a storey that is higher than the one above, so its rooms extend into the attic.
TEST_F(FurnishedRoomsTest, RoomsCopiedUpstairsContainTheirFurniture) {
    const FamilySymbol* chairs = addFamily("Chair", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); });
    Level *upper = nullptr, *attic = nullptr;
    RoomElem* kitchen = nullptr;
    VWall* wall = nullptr;
    const auto addRoom = [&](double z, double height) {
        return RoomElem::create(&doc, makePolygon({{0, 0, z}, {5, 0, z}, {5, 4, z}, {0, 4, z}}), height);
    };
    change([&] {
        // The ground floor is 4 high and the storey above it 3. The kitchen reaches from 0 to 4,
        // so its copy reaches from 4 to 8, which is 1 above the level of the attic.
        upper = addLevel(4);
        attic = addLevel(7);
        kitchen = addRoom(0, 4);
        wall = addWall({0, 0, 0}, {5, 0, 0}, addLayers(0.2));
    });
    const FamilyInstance* chair = place(chairs, {1, 1, 0});
    const RoomElem* copies[2] = {};  // without and with the surrounding elements
    for (const bool isWithOthers : {false, true}) {
        Arr<ElementId> ids{kitchen->getId()}, pasted;
        // In the first round the room is pasted alone, in the second together with its wall and
        // chair. It must get the upper level and the base of 4 either way.
        if (isWithOthers)
            ids.append({wall->getId(), chair->getId()});
        PasteOptions options;
        options.levelId = upper->getId();
        EXPECT_EQ(copyToClipboard(&doc, nullptr, ids), Err_Success);
        change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); });
        // Nothing of this round should be left on the clipboard when the elements of the next one
        // are copied.
        clearClipboards();
        const FamilyInstance* copiedChair = nullptr;
        for (const ElementId id : pasted) {
            if (const auto* room = doc.getElementAs<RoomElem>(id))
                copies[isWithOthers] = room;
            if (const auto* instance = doc.getElementAs<FamilyInstance>(id))
                copiedChair = instance;
        }
        ASSERT_TRUE(copies[isWithOthers]);
        EXPECT_EQ(copies[isWithOthers]->getAssocLevelId(), upper->getId()) << isWithOthers;
        EXPECT_NEAR(copies[isWithOthers]->getBase(), 4, 1e-9) << isWithOthers;
        if (isWithOthers) {
            // Both rounds paste the room to the same place, so the second copy coincides with the
            // first and the chair is inside two rooms. The test relies on the first copy being
            // chosen.
            EXPECT_TRUE(copiedChair && copiedChair->isInRoom(copies[0]->getId(), false)) << "the lower id of two";
        }
    }
    RoomElem* underRoof = nullptr;
    FamilyInstance* chairUnderRoof = nullptr;
    change([&] {
        underRoof = addRoom(7, 3);
        // The height counts from the attic level, so the chair stands at z = 7. There it is within
        // the new room, from 7 to 10, and also within the copy from below, from 4 to 8; the room
        // of its own storey has to win.
        XYZ at(1, 1, 0);
        chairUnderRoof =
            draw(FamilyInstance::create(&doc, at.data(), chairs->getId(), nullptr, ElementId(), attic->getId()));
    });
    EXPECT_TRUE(chairUnderRoof->isInRoom(underRoof->getId(), false));
    EXPECT_FALSE(chairUnderRoof->isInRoom(copies[0]->getId(), false)) << "which reaches higher than its storey";
}

// The leaves touch at y = 0.1: the thick one fills -0.1 to 0.1, the thin one 0.1 to 0.2. The
// window is hosted by the thick leaf and must cut the other one for as long as it stands directly
// behind.
TEST_F(FurnishedRoomsTest, AWindowCutsBothLeavesOfACavityWall) {
    VWall *thick = nullptr, *thin = nullptr;
    change([&] {
        thick = addWall({0, 0, 0}, {6, 0, 0}, addLayers(0.2));
        thin = addWall({0, 0.15, 0}, {6, 0.15, 0}, addLayers(0.1));
    });
    const FamilySymbol* type = addInsertFamily("Window", OST_Windows, {-0.6, 0, 0}, {0.6, 0, 1.5});
    const auto expectLeft = [&](const ADocument& document, double ofThick, double ofThin) {
        EXPECT_NEAR(volumeOf(in(document, thick)), ofThick, 1e-9);
        EXPECT_NEAR(volumeOf(in(document, thin)), ofThin, 1e-9);
    };
    changeAndBack(
        [&] {
            XYZ at(3, 0, 0.8);
            draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, thick->getId(), floor->getId()));
        },
        [&](const ADocument& document, bool isChanged) {
            // The walls are 6 long and 3 high, and the window takes 1.2 * 1.5 = 1.8 of their
            // surface. The thick leaf loses 1.8 * 0.2 = 0.36 of 3.6, and the thin one 1.8 * 0.1 =
            // 0.18 of 1.8.
            expectLeft(document, isChanged ? 3.24 : 3.6, isChanged ? 1.62 : 1.8);
        });
    // The thin leaf is moved away, which closes its hole, and then back, which cuts it again. The
    // second round needs the result of the first. The host keeps its own hole throughout.
    for (const double way : {1, -1})
        changeAndBack(
            [&] {
                move(thin, {0, way, 0});
            },
            [&](const ADocument& document, bool isChanged) {
                // The thin leaf is whole after the first move and before the second, which is when
                // isChanged equals way > 0.
                expectLeft(document, 3.24, isChanged == (way > 0) ? 1.8 : 1.62);
            });
    const VWall* lining = nullptr;  // drawn after the window
    // The lining touches the other face of the thick leaf. It has the type of the thin one, so it
    // must be left with the same 1.62.
    change([&] { lining = addWall({0, -0.15, 0}, {6, -0.15, 0}, thin->getTypeId()); });
    EXPECT_NEAR(volumeOf(lining), 1.62, 1e-9);
}

// Also works if the type hasn't been used before.
TEST_F(FurnishedRoomsTest, AWindowIsPlacedAtItsDrawnSillHeight) {
    const FamilySymbol* drawn = addInsertFamily("Window", OST_Windows, {-0.5, 0, 0.9}, {0.5, 0, 2});
    const VWall* wall = nullptr;
    const Floor* slab = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.3);
        wall = addWall({0, 0, 0}, {6, 0, 0}, layers);
        slab = addSlab({0, 0, 0}, {6, 4, 0}, layers, floor);
        // This type has not been placed yet when the window is created from it. The family is
        // reached through its symbol as const, hence the cast.
        draw(const_cast<Family*>(drawn->getSymbolFamily())->createSymbol())->setName("New");
    });
    const ElementType* type = findType("Window", "New");
    ASSERT_TRUE(type);
    const Element* window = nullptr;
    change([&] {
        // A window needs a wall. Neither a missing host nor a slab is accepted, and after both
        // refusals the same transaction must still be able to place the window properly.
        for (const Element* wrong : {static_cast<const Element*>(nullptr), static_cast<const Element*>(slab)})
            EXPECT_FALSE(Drawing::place(type, {3, 0, 0}, wrong));
        // The point is at the foot of the wall. The family has its opening from 0.9 to 2, so the
        // sill appears at 0.9 without being added to the point.
        window = Drawing::place(type, {3, 0, 0}, wall);
    });
    Outline box;
    ASSERT_TRUE(window && window->getBBox(&box));
    EXPECT_NEAR(box.getMin().z, 0.9, 1e-9);
    // The wall has a surface of 6 * 3 = 18, and the window removes 1 * 1.1 from it.
    EXPECT_NEAR(volumeOf(wall), 0.3 * (18 - 1.1), 1e-9);

    const Element* above = nullptr;  // in the next storey
    change([&] {
        const VWall* upper = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 3}, {6, 0, 3}), wall->getTypeId(),
                                         addLevel(3)->getId(), 3);
        // The sill counts from the foot of the upper wall at 3, which gives 3.9. It must not be
        // added to the height twice or be measured from the ground floor.
        above = Drawing::place(type, {3, 0, 3}, upper);
    });
    ASSERT_TRUE(above && above->getBBox(&box));
    EXPECT_NEAR(box.getMin().z, 3.9, 1e-9);
    const FamilySymbol* lamp = addFamily("Lamp", OST_LightingFixtures, [&](Family*) {
        addBlock({0, 0, 0}, {1, 1, 1});
    });
    // A lamp without a host hangs free between the levels. Its given height has to be kept
    // exactly, although the nearest level below it is at 3.
    change([&] { above = Drawing::place(lamp, {3, 1, 3.5}); });
    ASSERT_TRUE(above && above->getBBox(&box));
    EXPECT_NEAR(box.getMin().z, 3.5, 1e-9);
}

// The two walls meet end to end at x = 6. The window belongs to the first one and is slid across
// the joint and back, and the volumes show how its opening is shared between them.
TEST_F(FurnishedRoomsTest, WindowsCutTheNextWallWhileReachingIntoIt) {
    VWall *first = nullptr, *second = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.2);
        first = addWall({0, 0, 0}, {6, 0, 0}, layers);
        second = addWall({6, 0, 0}, {12, 0, 0}, layers);
    });
    FamilyInstance* window =
        placeIn(addInsertFamily("Window", OST_Windows, {-0.6, 0, 0}, {0.6, 0, 1.5}), {3, 0, 0.8}, first);
    const auto slide = [&](double x, double before, double after) {
        changeAndBack(
            [&] {
                move(window, {x, 0, 0});
            },
            [&](const ADocument& document, bool isChanged) {
                const double ofSecond = isChanged ? after : before;
                // The whole opening is 1.2 * 1.5 * 0.2 = 0.36. What the second wall loses stays in
                // the first, so the sum of both losses is the same in every position.
                EXPECT_NEAR(volumeOf(in(document, first)), 3.6 - (0.36 - ofSecond), 1e-9);
                EXPECT_NEAR(volumeOf(in(document, second)), 3.6 - ofSecond, 1e-9);
                // The second wall must carry the step that cuts it just as long as the window
                // reaches into it. A step that stays behind after the window has left would go
                // unnoticed by the volume.
                EXPECT_EQ(WallCutoutGStep::hasWallCutoutGStep(in(document, second)), ofSecond > 0);
            });
    };
    // The window's middle comes to x = 5.8, so it spans 5.2 to 6.4. The part beyond x = 6 is 0.4
    // wide and removes 0.4 * 1.5 * 0.2 = 0.12 from the second wall.
    slide(2.8, 0, 0.12);
    // This starts from the position reached above and returns to x = 3, so the expected values
    // before and after are exchanged.
    slide(-2.8, 0.12, 0);
}

// A partition that ends between two outer walls is moved past a window.
TEST_F(FurnishedRoomsTest, WindowsMoveToTheNextWallWithoutAWarning) {
    VWall *walls[2] = {}, *partition = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.2);
        walls[0] = addWall({0, 0, 0}, {6, 0, 0}, layers);
        walls[1] = addWall({6, 0, 0}, {12, 0, 0}, layers);
        partition = addWall({6, 0, 0}, {6, 5, 0}, layers);
        // The three walls are joined where they meet at x = 6, so that the ends of the outer walls
        // follow the partition when it moves.
        autoJoin(&doc, true, {});
    });
    const FamilyInstance* window =
        placeIn(addInsertFamily("Window", OST_Windows, {-0.6, 0, 0}, {0.6, 0, 1.5}), {4, 0, 0.8}, walls[0]);
    // Failures from drawing the walls and the window are dropped, so that the ones examined below
    // come from the move.
    doc.getFailures()->clearShown();
    // The joint goes from x = 6 to 2. The window, between 3.4 and 4.6, was in the first wall and
    // is now in the second, which must become its host instead of the window being left without a
    // wall to cut.
    change([&] { transformElements(&doc, {partition->getId()}, Trf::translation({-4, 0, 0})); });
    EXPECT_EQ(window->getHostId(), walls[1]->getId());
    for (const ShownFailure& shown : doc.getFailures()->getShown())
        EXPECT_NE(shown.id, CutFailures::InstanceNotCuttingAnything);
}

// The window is only as deep as its own wall.
TEST_F(FurnishedRoomsTest, AWindowAtACornerCutsBothWalls) {
    const FamilySymbol* type = addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1});
    double y = 0;
    // The second wall leaves the corner at a right angle, then slanting away from the front wall,
    // then slanting back over it. The joint has a different shape in each case.
    for (const XYZ& away : {XYZ(0, 4, 0), XYZ(3, 4, 0), XYZ(-3, 4, 0)}) {
        VWall *front = nullptr, *side = nullptr;
        change([&] {
            const ElementId layers = addLayers(0.3);
            front = addWall({0, y, 0}, {5, y, 0}, layers);
            side = addWall({5, y, 0}, XYZ(5, y, 0) + away, layers);
            autoJoin(&doc, true, {});
        });
        // Measured after joining, so that the shape of the corner isn't taken for an effect of the
        // window.
        const double ofSide = volumeOf(side);
        FamilyInstance* window = placeIn(type, {3, y, 1}, front);
        changeAndBack(
            [&] {
                // The window spans 4.1 to 5.1 afterwards. The side wall, 0.3 thick around x = 5,
                // begins at 4.85 where it stands at a right angle, so the window reaches into both
                // walls.
                move(window, {1.6, 0, 0});
            },
            [&](const ADocument& document, bool isAtCorner) {
                CurveLoop opening;
                const XYZ corners[] = {{4.1, y, 1}, {5.1, y, 1}, {5.1, y, 2}, {4.1, y, 2}};
                for (int i = 0; i < 4; ++i)
                    opening.append(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])));
                // This solid fills the opening at the corner with a depth of 0.28, slightly less
                // than the 0.3 of the front wall, so that it doesn't merely touch the faces. It
                // meets material of both walls until the window arrives, and of neither
                // afterwards.
                const Owner<Geometry> hole =
                    makeCutterThrough(Outline({0, y, 0}, {9, y, 3}), opening, {0, 1, 0}, {-0.14, 0.14});
                for (const VWall* wall : {in(document, front), in(document, side)})
                    EXPECT_EQ(cutsAnyOf(*hole, {wall->getGeometry()}), !isAtCorner) << away.x;
                // Guards against an opening that runs on along the side wall. At a right angle the
                // window shares at most 0.25 * 0.3 * 1 = 0.075 with it, from x = 4.85 to 5.1,
                // which stays below the limit of 0.1.
                EXPECT_GT(volumeOf(in(document, side)), ofSide - 0.1) << away.x;
                // The front wall is the host, so the side wall counts as one extra host while the
                // window is at the corner.
                EXPECT_EQ(in(document, window)->getNumExtraHosts(), isAtCorner) << away.x;
            });
        // The next corner is built far enough away that its walls don't meet those of this one.
        y += 20;
    }
}

// The two leaves of the wall run in opposite directions.
TEST_F(FurnishedRoomsTest, ChangingWallLeavesKeepsTheRoomsOfADoor) {
    const RoomElem* south = nullptr;
    VWall *inner = nullptr, *outer = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.3);
        inner = addWall({0, 0, 0}, {10, 0, 0}, layers);
        // The leaves touch at y = 0.15. Since this one is drawn from right to left, its direction
        // gives the opposite left and right from that of the inner leaf.
        outer = addWall({10, 0.3, 0}, {0, 0.3, 0}, layers);
        south = RoomElem::create(&doc, makePolygon({{0, -5, 0}, {10, -5, 0}, {10, 0, 0}, {0, 0, 0}}), 3);
    });
    FamilyInstance* door = placeIn(addInsertFamily("Door", OST_Doors, {-0.5, 0, 0}, {0.5, 0, 2}), {4, 0, 0}, inner);
    const auto findSouth = [&] {
        return door->getRoomId(RoomRelationType::Side2, ElementId(), ElementId(), ElementId(), ElementId(), nullptr,
                               nullptr);
    };
    ASSERT_EQ(findSouth(), south->getId());
    // The door gets the outer leaf as its host. If its sides were simply taken from the direction
    // of the new host, the southern room would change from Side2 to Side1.
    change([&] { updateMultiHostData(&doc, door, outer->getId()); });
    EXPECT_EQ(door->getHostId(), outer->getId());
    EXPECT_EQ(findSouth(), south->getId());
}

// The window's depth is adapted to the wall before the wall is cut.
TEST_F(FurnishedRoomsTest, TheFirstWindowOfATypeCutsBothWalls) {
    const TempFile file;
    ADocument family;
    // The family is made in a document of its own, saved and loaded from the file, so the type
    // arrives in the project without having been used there.
    World::changeIn(&family, [&] { InsertFamily(&family, OST_Windows, 1, 1, 0, 0.1); });
    ASSERT_EQ(DocumentFile::saveAs(&family, file.path), Err_Success);
    const FamilySymbol* type = loadFamily(&doc, file.path);
    VWall *front = nullptr, *side = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.3);
        front = addWall({0, 0, 0}, {5, 0, 0}, layers);
        side = addWall({5, 0, 0}, {5, 4, 0}, layers);
        autoJoin(&doc, true, {});
    });
    // The volume is taken after the joining and before the window, so any later loss comes from
    // the opening.
    const double whole = volumeOf(side);
    const FamilyInstance* window = placeIn(type, {4.6, 0, 1}, front);
    // This window is the first of its type, so adapting its depth and finding the walls it cuts
    // fall into one change. The side wall must be recorded as well as really cut, which the volume
    // shows.
    EXPECT_EQ(window->getNumExtraHosts(), 1);
    EXPECT_LT(volumeOf(side), whole - 1e-3);
}

// The desk consists of a top and a return behind its left end.
TEST_F(FurnishedRoomsTest, MirroredDesksShareATypeAndMirrorBack) {
    const FamilySymbol* type = addFamily("Desk", OST_Furniture, [&](Family*) {
        addBlock({0, 0, 0}, {1.6, 0.7, 0.1});
        addBlock({0, 0.7, 0}, {0.4, 1.5, 0.1});
    });
    const FamilyInstance* desks[] = {place(type, {2, 1, 0}), place(type, {2, 5, 0})};
    // Counts all family types in the document, including those made for mirrored components.
    const auto countTypes = [](const ADocument& document) {
        return document.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()).size();
    };
    const auto expectDesks = [&](const ADocument& document, bool isMirrored) {
        for (const FamilyInstance* original : desks) {
            const FamilyInstance* desk = in(document, original);
            const double y = original == desks[0] ? 1 : 5;
            Arr<const Geometry*> solids;
            // The solids come from the type that the instance really uses, and are brought to
            // their place with its transform. Type and transform thus have to fit together;
            // checking one of them alone could hide an error in the other.
            parseForGeometry(desk->getComputedSymbol()->getGRep(),
                             GFilterTestData(ViewType::ThreeD, nullptr, nullptr, false, ViewDetailLevel::Detailed),
                             &solids);
            ASSERT_EQ(solids.size(), 2);
            for (const Geometry* solid : solids) {
                Outline box, placed;
                solid->addToBBox(&box);
                // The transform may exchange the smaller and the larger coordinate. Adding both
                // corners to a new outline sorts them again.
                placed.addPoint(desk->getTrf().mapPoint(box.getMin()));
                placed.addPoint(desk->getTrf().mapPoint(box.getMax()));
                const bool isTop = box.getSize().x > 1;
                // Mirroring at x = 6 takes the left edge from x = 2 to 10, so a part now ends at
                // 10 and starts its own width before: the top at 8.4, the return at 9.6. The
                // return begins 0.7 behind the origin in both cases.
                const double width = isTop ? 1.6 : 0.4, from = isMirrored ? 10 - width : 2, back = isTop ? y : y + 0.7;
                EXPECT_LT(vecDist(placed.getMin(), {from, back, 0}), 1e-9)
                    << placed.getMin().x << ' ' << placed.getMin().y;
                EXPECT_NEAR(placed.getMax().x, from + width, 1e-9);
            }
            EXPECT_EQ(desk->isMirrored(), isMirrored);
            // Both desks must use the same type, whether mirrored or not. With the original this
            // makes two types in all, and not one for each mirrored desk.
            EXPECT_EQ(desk->getComputedSymbolId(), in(document, desks[0])->getComputedSymbolId());
        }
        if (isMirrored) {
            EXPECT_EQ(countTypes(document), 2u);
        }
    };
    const auto mirror = [&] {
        EXPECT_EQ(mirrorElements(&doc, {desks[0]->getId(), desks[1]->getId()}, Plane({1, 0, 0}, {6, 0, 0})),
                  Err_Success);
    };
    EXPECT_EQ(countTypes(doc), 1u);
    changeAndBack(mirror, expectDesks);
    // The second mirroring starts with mirrored desks, so the flag is reversed. The mirrored type
    // may remain afterwards, but a third one must not appear.
    changeAndBack(mirror, [&](const ADocument& document, bool isChanged) { expectDesks(document, !isChanged); });
    EXPECT_LE(countTypes(doc), 2u);
}

// A desk with its own width is copied sideways from a slab at 3 to where one slab is at 3.5 and
// another at 6. The copy must take the lower one as its host and no longer depend on the slab of
// the original.
TEST_F(FurnishedRoomsTest, CopiedDesksStandOnTheFloorBelowThem) {
    const Level* storey = nullptr;
    Floor* slabs[2];
    change([&] {
        const ElementId layers = addLayers(0.2);
        storey = addLevel(3);
        slabs[0] = addSlab({0, 0, 3}, {8, 6, 3}, layers, storey);
        slabs[1] = addSlab({10, 0, 3}, {18, 6, 3}, layers, storey);
        EXPECT_EQ(slabs[1]->setHeightAboveLevel(0.5), Err_Success);
        Floor* gallery = addSlab({10, 0, 3}, {18, 6, 3}, layers, storey);  // higher up
        EXPECT_EQ(gallery->setHeightAboveLevel(3), Err_Success);
    });
    const FamilySymbol* type = addFamily("Desk", OST_Furniture, [&](Family* family) {
        family->addUserParam(FURNITURE_WIDTH, 1.6);
        // The width belongs to each instance. A desk with another width than its type needs a
        // hidden type for its solid, which is compared below.
        family->getDefaultParamsForWrite()->setInstanceParam(FURNITURE_WIDTH, true);
        addBlock({0, 0, 0}, {1.6, 0.7, 0.7});
    });
    FamilyInstance *desk = nullptr, *copy = nullptr;
    change([&] {
        // The height counts from the storey's level at 3, where the first slab lies.
        XYZ at(2, 2, 0);
        desk =
            draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, slabs[0]->getId(), storey->getId()));
        const DoubleParameterValue width(1.8);
        EXPECT_EQ(desk->setParameterValue(FURNITURE_WIDTH, &width), Err_Success);
    });
    expectAt(desk, {2, 2, 3});
    const ElementId hiddenType = desk->getComputedSymbolId();
    EXPECT_NE(hiddenType, type->getId());

    ASSERT_EQ(copyToClipboard(&doc, nullptr, {desk->getId()}), Err_Success);
    Arr<ElementId> pasted;
    PasteOptions options;
    options.trf = Trf::translation({10, 0, 0});
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); });
    clearClipboards();
    for (const ElementId id : pasted)
        if (auto* instance = doc.getElementAs<FamilyInstance>(id))
            copy = instance;
    ASSERT_TRUE(copy);
    // The original's slab is deleted to prove that the copy isn't tied to it. The position, width,
    // hidden type and host of the copy have to be the same before and after.
    changeAndBack([&] { doc.deleteElementAndChildren(slabs[0]->getId()); },
                  [&](const ADocument& document, bool) {
                      const FamilyInstance* found = in(document, copy);
                      ASSERT_TRUE(found);
                      expectAt(found, {12, 2, 3.5});
                      EXPECT_NEAR(found->getParameterValue(FURNITURE_WIDTH)->asDouble(), 1.8, 1e-9);
                      // The copy has the same width of 1.8, so it shares the hidden type of the
                      // original instead of getting another one.
                      EXPECT_EQ(found->getComputedSymbolId(), hiddenType);
                      EXPECT_EQ(found->getFreeFamilyHostId(), slabs[1]->getId());
                  });
}

// Whether or not the move includes the difference in height.
TEST_F(FurnishedRoomsTest, ADeskMovedSidewaysStandsOnTheFloorThere) {
    Floor* slabs[2];
    change([&] {
        const ElementId layers = addLayers(0.2);
        const Level* storey = addLevel(3);
        for (const int i : {0, 1})
            slabs[i] = addSlab({10.0 * i, 5, 3}, {10.0 * i + 10, 11, 3}, layers, storey);
        // The slabs meet at x = 10, and the second one is a step of 0.5 higher.
        EXPECT_EQ(slabs[1]->setHeightAboveLevel(0.5), Err_Success);
    });
    const FamilySymbol* desks = addFamily("Desk", OST_Furniture, [&](Family*) {
        addBlock({0, 0, 0}, {1.6, 0.7, 0.7});
    });
    FamilyInstance* desk = nullptr;
    change([&] { desk = asKindOf<FamilyInstance>(Drawing::place(desks, {2, 7, 3}, slabs[0])); });
    // A move by (9, 1) brings the desk to (11, 8) on the second slab. With a rise of 0 it has to
    // be lifted to 3.5, and with a rise of 0.5 it is there already and must not be lifted again.
    for (const double rise : {0.0, 0.5}) {
        changeAndBack(
            [&] {
                transformElements(&doc, {desk->getId()}, Trf::translation({9, 1, rise}));
            },
            [&](const ADocument& document, bool isMoved) {
                const FamilyInstance* found = in(document, desk);
                expectAt(found, isMoved ? XYZ(11, 8, 3.5) : XYZ(2, 7, 3));
                EXPECT_EQ(found->getFreeFamilyHostId(), slabs[isMoved]->getId());
            });
        // The move remains after the check, so it is taken back to let the second round start from
        // (2, 7, 3).
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// An element that is held by an array, a group or a pin must refuse to be moved on its own, both
// by a direct move and by dragging.
TEST_F(FurnishedRoomsTest, GroupedRepeatedAndPinnedElementsCannotBeMoved) {
    const FamilySymbol* shelves = addFamily("Shelf", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 2}); });
    Element* held[] = {place(shelves, {0, 0, 0}), place(shelves, {0, 5, 0}), place(shelves, {0, 10, 0})};
    ElementId copyId;
    change([&] {
        // Member 0 is the original shelf and member 1 its copy, 3 to the right. The copy is the
        // one tested, so its id is kept and replaces the original in the list below.
        copyId = BaseArray::create(&doc, {held[0]->getId()}, Trf::translation({3, 0, 0}), 2)->getMember(1)[0];
        ElementGroup::create(&doc, {held[1]->getId()}, "Group");
        lockElement(&doc, held[2]->getId(), true);
    });
    held[0] = doc.getElement(copyId);
    for (Element* each : held) {
        change([&] { EXPECT_NE(Drawing::move(each, {0, 1, 0}), Err_Success) << each->getId().getInt(); });
        // Dragging takes another path, through a pick of the whole element, and gets a transaction
        // of its own so that the refused move before it has no influence.
        change([&] { EXPECT_NE(dragPick(&doc, each->getWholeElementPick(), {0, 1, 0}), Err_Success); });
    }
}

// Moved vertically, or by changing its level. An array is moved as a whole, and the lamp on the desk is assigned to the
// same storey.
TEST_F(FurnishedRoomsTest, ADeskMovesToAnotherFloorWithItsLamp) {
    const Level* levels[3];
    Floor* slabs[2];
    change([&] {
        const ElementId layers = addLayers(0.2);
        // The levels are at 4, 8 and 12, and the first two carry a slab.
        for (const int i : {0, 1, 2}) {
            levels[i] = addLevel(4 + 4 * i);
            if (i < 2)
                slabs[i] = addSlab({0, 0, 4.0 + 4 * i}, {9, 9, 4.0 + 4 * i}, layers, levels[i]);
        }
    });
    const FamilySymbol* desks = loadDrawnFamily(&doc, "Desk", OST_Furniture, [](ADocument* family) {
        Drawing drawing(family);
        const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(2, 0));
        ExtrusionElem::create(family, drawing.addSketch(plane, {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}}), 0, 1);
    });
    const FamilySymbol* lamps = addSocketFamily();
    FamilyInstance *desk = nullptr, *lamp = nullptr, *other = nullptr;
    change([&] { desk = asKindOf<FamilyInstance>(Drawing::place(desks, {1, 1, 4}, slabs[0])); });
    change([&] { lamp = asKindOf<FamilyInstance>(Drawing::place(lamps, {2, 1.5, 5}, desk)); });
    change([&] {
        // The second desk stands 2 behind the first, at y = 3. The array is made after the lamp
        // was placed on the first desk, and the lamp has to stay attached to it.
        const BaseArray* row = BaseArray::create(&doc, {desk->getId()}, Trf::translation({0, 2, 0}), 2);
        other = doc.getElementAs<FamilyInstance>(row->getMember(1)[0]);
    });
    const auto expectStorey = [&](int storey) {
        // The inner function outlives the call that makes it, so it copies the storey and the
        // pointers instead of referring to them. It must therefore be made after the desk, the
        // lamp and the array exist.
        return [=, this](const ADocument& document, bool isMoved) {
            const int now = isMoved ? storey : 0;
            const double z = 4 + 4 * now;
            EXPECT_TRUE(ReportSinks::getUnclaimed().empty());
            expectAt(in(document, desk), {1, 1, z});
            expectAt(in(document, other), {1, 3, z});
            // The desk is 1 high, so the lamp is at 5 at first, at 9 on the second level and at 13
            // on the third.
            expectAt(in(document, lamp), {2, 1.5, z + 1});
            for (const FamilyInstance* piece : {desk, other, lamp})
                EXPECT_EQ(in(document, piece)->getParameterValue(SCHEDULE_LEVEL_PARAM)->asElementId(),
                          levels[now]->getId());
        };
    };
    // Only the first desk is passed. The other desk has to follow through the array, and the lamp
    // through its host.
    changeAndBack([&] { transformElements(&doc, {desk->getId()}, Trf::translation({0, 0, 4})); }, expectStorey(1));
    ASSERT_TRUE(doc.getTransactions().undo());
    for (const int storey : {1, 2}) {  // the last level has no floor
        const ElementIdParameterValue level(levels[storey]->getId());
        changeAndBack([&] { EXPECT_EQ(desk->setParameterValue(FAMILY_LEVEL_PARAM, &level), Err_Success); },
                      expectStorey(storey));
        ASSERT_TRUE(doc.getTransactions().undo());
    }
    // Going to the level without a floor takes the host away, and coming back to the first level
    // must find its slab again. These changes aren't undone, but the last one leaves the desk
    // where it started.
    for (const int storey : {2, 0}) {
        const ElementIdParameterValue level(levels[storey]->getId());
        change([&] { EXPECT_EQ(desk->setParameterValue(FAMILY_LEVEL_PARAM, &level), Err_Success); });
        EXPECT_EQ(desk->getFreeFamilyHostId(), storey == 0 ? slabs[0]->getId() : ElementId());
    }
    // The desk is in a group that is moved to a floor higher than its level.
    ElementGroup* group = nullptr;
    // The other desk goes, so that the remaining one can be grouped with its lamp, and the second
    // floor is raised to 8 + 0.5 = 8.5.
    change([&] {
        doc.deleteElementAndChildren(other->getId());
        slabs[1]->setHeightAboveLevel(0.5);
    });
    change([&] { group = ElementGroup::create(&doc, {desk->getId(), lamp->getId()}, "Place"); });
    // From 4, a rise of 4 ends at the level, 0.5 below the floor, and a rise of 4.5 ends exactly
    // on it. The desk must stand at 8.5 in both cases and belong to the level at 8.
    for (const double rise : {4.0, 4.5}) {
        change([&] { transformElements(&doc, {group->getId()}, Trf::translation({0, 0, rise})); });
        expectAt(in(doc, desk), {1, 1, 8.5});
        for (const FamilyInstance* piece : {desk, lamp})
            EXPECT_EQ(in(doc, piece)->getParameterValue(SCHEDULE_LEVEL_PARAM)->asElementId(), levels[1]->getId());
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// The new levels are each 0.5 lower than the old ones, at 1.5 and 4.5 instead of 2 and 5.
// Reassigning the components has to make up for this in their offsets, so that nothing moves.
TEST_F(FurnishedRoomsTest, AssigningOtherLevelsKeepsComponentsInPlace) {
    const FamilySymbol *desks = addFamily("Desk", OST_Furniture,
                                          [&](Family*) {
                                              addBlock({0, 0, 0}, {1, 1, 1});
                                          }),
                       *columns = ColumnFamily().load(&doc);
    FamilyInstance *desk = nullptr, *column = nullptr;
    const Level *old[2], *other[2];
    change([&] {
        for (int i : {0, 1}) {
            old[i] = addLevel(2 + 3 * i);
            other[i] = addLevel(1.5 + 3 * i);
        }
        // Without a host the height counts from the level, so the desk stands at 2 + 0.4 = 2.4.
        XYZ at(1, 1, 0.4);
        desk = draw(FamilyInstance::create(&doc, at.data(), desks->getId(), nullptr, ElementId(), old[0]->getId()));
        // The column goes from the first level to 0.2 above the second, thus from 2 to 5.2.
        column = ColumnFamily::place(this, columns, {4, 4, 0}, old[0], old[1], 0.2);
    });
    // Each old level is mapped to the new one and the height to be added to the offsets, 2 - 1.5 =
    // 0.5. The desk's offset of 0.4 becomes 0.9, and 1.5 + 0.9 is 2.4 as before.
    const HeightHelper::LevelMap levels{{old[0]->getId(), {other[0]->getId(), 0.5}},
                                        {old[1]->getId(), {other[1]->getId(), 0.5}}};
    changeAndBack(
        [&] {
            kvo::Set<ElementId> needed;
            for (FamilyInstance* instance : {desk, column})
                EXPECT_EQ(HeightHelper::createHelper(instance)->remapLevelsForPaste(&doc, levels, &needed),
                          Err_Success);
        },
        [&](const ADocument& document, bool isOver) {
            // The same heights are expected in both states. The ids compared afterwards show that
            // the levels were really exchanged, which the boxes can't tell.
            for (const auto& [instance, low, high] : {std::tuple(desk, 2.4, 3.4), {column, 2.0, 5.2}}) {
                Outline box;
                ASSERT_TRUE(in(document, instance)->getBBox(&box));
                EXPECT_NEAR(box.getMin().z, low, 1e-9);
                EXPECT_NEAR(box.getMax().z, high, 1e-9);
            }
            EXPECT_EQ(in(document, desk)->getAssocLevelId(), (isOver ? other : old)[0]->getId());
            EXPECT_EQ(in(document, column)->getRefId(1), (isOver ? other : old)[1]->getId());
        });
}

}  // namespace
