// Groups and arrays of building components are placed on other storeys and moved as a whole, and keep their members.
#include "Formex/CurveTools.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Forms/Opening.h"
#include "Ostrel/Outline.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/DeletePicks.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/WallOpening.h"
#include "Zonara/RoomElem.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/ColumnFamily.h"

#include <cmath>
#include <set>

namespace {

// Builds rows and groups of walls, signs, furniture and rooms in a test document, edits them, and
// compares the members with positions worked out by hand. The edits run inside change(), so a test
// can put a repetition and a later edit into one transaction or split them, and that difference is
// often what it is about. Copies are reached through the row or group that owns them, by member
// index, since a test doesn't choose their ids. The helpers here compare bounding boxes or pass on
// the result of a move. Several tests undo a transaction to start a second variant from the same
// state.
struct RepeatedComponentsTest : FurnishedProject {
    // The block has its low corner at the family's origin, so for an unrotated cupboard the low
    // corner of the box is also its insertion point.
    FamilySymbol* addCupboard() {
        return addFamily("Cupboard", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 2}); });
    }
    // A null element is reported as a failed expectation instead of being dereferenced, and the
    // corner of a default Outline is returned then.
    static XYZ lowOf(const Element* element) {
        Outline box;
        EXPECT_TRUE(element && element->getBBox(&box));
        return box.getMin();
    }
    // Holds member i against member 0 shifted by i steps. With a step of 4 along x, member 2 must
    // have both box corners exactly 8 further than the first. The elements are paired by their
    // position k in the member lists, so these must have the same order in each member.
    void expectAlike(const BaseArray& row) {
        for (int i = 1; i < row.getCount(); ++i)
            for (int k = 0; k < row.getMember(0).size(); ++k) {
                Outline first, copy;
                EXPECT_TRUE(doc.getElement(row.getMember(0)[k])->getBBox(&first));
                EXPECT_TRUE(doc.getElement(row.getMember(i)[k])->getBBox(&copy));
                // Just the origin of the step is used, so this check suits rows with a plain
                // translation. A step that rotates would need the whole transformation applied i
                // times.
                const XYZ way = i * row.getStep().getOrigin();
                EXPECT_TRUE(vecAlmostEqual(copy.getMin(), first.getMin() + way)) << i << " " << k;
                EXPECT_TRUE(vecAlmostEqual(copy.getMax(), first.getMax() + way)) << i << " " << k;
            }
    }
    // Hands out the result of the move itself rather than that of the transaction around it. The
    // ids go into a single call, because moving the members one after another is a different case
    // from moving the row as a whole.
    Err moveTogether(const kvo::Set<ElementId>& ids, const Trf& trf) {
        Err err = Err_Success;
        change([&] { err = transformElements(&doc, ids, trf); });
        return err;
    }
};

// The copy is placed exactly one storey up, and then that storey is raised. The first half shows
// that the members arrive at the right height, the second that they hang on the upper level and
// not on the one of their originals.
TEST_F(RepeatedComponentsTest, GroupsBelongToTheStoreyTheyArePlacedOn) {
    VWall* wall = nullptr;
    const Level* upper = nullptr;
    RoomElem* room = nullptr;
    const ElementId columnType = ColumnFamily().load(&doc)->getId();
    const FamilyInstance* column = nullptr;
    change([&] {
        upper = addLevel(10);
        wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.3));
        room = RoomElem::create(&doc, makePolygon({{0, 0, 0}, {5, 0, 0}, {5, 5, 0}, {0, 5, 0}}), 8);
        column = ColumnFamily::place(this, doc.getElementAs<FamilySymbol>(columnType), {8, 5, 0}, floor, upper);
    });
    FamilyInstance* window =
        placeIn(addInsertFamily("Window", OST_Windows, {-0.5, 0, 0}, {0.5, 0, 1}), {3, 0, 1}, wall);
    FamilyInstance* cupboard = place(addCupboard(), {5, 5, 0});
    const ElementGroup* above = nullptr;
    ElementGroup* group = nullptr;
    change([&] {
        group = ElementGroup::create(
            &doc, {wall->getId(), window->getId(), cupboard->getId(), column->getId(), room->getId()}, "Flat");
        // The shift equals the elevation of the upper level, so members that stood on the floor at
        // 0 now stand at a distance of 0 from that level.
        above = group->place(Trf::translation({0, 0, 10}));
    });
    ASSERT_TRUE(above);
    // Takes the document as a parameter because the same check runs on the open one and on the
    // reopened one. The member ids come from the groups in the open document and are looked up in
    // the given one.
    const auto expectAbove = [&](const ADocument& in) {
        for (const auto& [index, id] : group->getMembers()) {
            // A member has the same index in each placement of a group, which is how an original
            // finds its twin.
            const Element *original = in.getElement(id), *twin = in.getElement(above->getMembers().at(index));
            // Rooms are tested by points instead of boxes: a point at height 10 is inside the copy
            // and one at 9 is not, so the room has moved up and wasn't merely extended.
            if (const auto* twinRoom = asKindOf<RoomElem>(twin))
                EXPECT_TRUE(twinRoom->contains({1, 1, 10}) && !twinRoom->contains({1, 1, 9}));
            else if (Outline box;
                     (asKindOf<VWall>(original) || asKindOf<FamilyInstance>(original)) && original->getBBox(&box)) {
                // The lower side must have moved by the full storey, so a cupboard standing at 0
                // has its twin at 10.
                EXPECT_NEAR(lowOf(twin).z, box.getMin().z + 10, 1e-9) << twin->getRuntimeClass()->getName();
            }
        }
    };
    expectAbove(doc);
    expectAbove(*reopen());
    change([&] { const_cast<Level*>(upper)->setElevation_(12); });
    // The wall and the cupboard are checked here because they stand directly on the level. The
    // helper gives the member index of the original cupboard, and this index gives the id of its
    // copy.
    for (const auto& [index, id] : above->getMembers())
        if (doc.getElementAs<VWall>(id) ||
            id == above->getMembers().at(group->getGroupHelper()->getMemberIndex(cupboard->getId()))) {
            // They stood at 10 and the level went from 10 to 12. A copy still tied to the lower
            // level would have stayed at 10.
            EXPECT_NEAR(lowOf(doc.getElement(id)).z, 12, 1e-9);
        }
}

// Moving a row as a whole must also carry its step along, or members made later would land in the
// old direction. Both cases are covered: a rotating step under a translation, and a translating
// step under a rotation.
TEST_F(RepeatedComponentsTest, AnArrayIsMovedAndRotatedAsAWhole) {
    const FamilySymbol* type = addCupboard();
    // Maps x to y and y to -x, which is a quarter turn counterclockwise about the vertical axis
    // through the origin.
    const Trf quarter({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, 0});
    struct Row {
        Trf step, motion;
        XYZ places[3];
    };
    // The first row has its cupboards at (5, 0), (0, 5) and (-5, 0), and 20 is added to x. The
    // second has them at x = 5, 7 and 9 and is turned onto the y axis, giving y = 5, 7 and 9.
    for (const Row& row : {Row{quarter, Trf::translation({20, 0, 0}), {{25, 0, 0}, {20, 5, 0}, {15, 0, 0}}},
                           Row{Trf::translation({2, 0, 0}), quarter, {{0, 5, 0}, {0, 7, 0}, {0, 9, 0}}}}) {
        FamilyInstance* first = place(type, {5, 0, 0});
        const BaseArray* array = nullptr;
        change([&] { array = BaseArray::create(&doc, {first->getId()}, row.step, 3); });
        kvo::Set<ElementId> members;
        for (int i = 0; i < 3; ++i)
            members.insert(array->getMember(i)[0]);
        EXPECT_EQ(moveTogether(members, row.motion), Err_Success);
        // Asks the row for its members at each call, as the middle one is deleted and the row
        // filled up again between the two calls.
        const auto expectPlaces = [&] {
            for (int i = 0; i < 3; ++i)
                expectAt(doc.getElementAs<FamilyInstance>(array->getMember(i)[0]), row.places[i]);
        };
        expectPlaces();
        const ElementId gone = array->getMember(1)[0];
        change([&] { doc.deleteElementAndChildren(gone); });
        // The row is brought back to three members after the deletion, and the places are the same
        // as before. For the first row this needs a step that turns about (20, 0) and no longer
        // about the origin.
        change([&] { EXPECT_EQ(const_cast<BaseArray*>(array)->setCount(3), Err_Success); });
        expectPlaces();
    }
}

// The copies are as new as the rotation: nothing has been committed between creating the row and
// turning the wall. They must already count as being on the wall at that point to be taken along.
TEST_F(RepeatedComponentsTest, ANewRowRotatesWithItsWallInTheSameTransaction) {
    const FamilySymbol* signs = addSocketFamily();
    VWall* wall = nullptr;
    const Element* sign = nullptr;
    const BaseArray* row = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {20, 0, 0}, addLayers(0.5));
        sign = Drawing::place(signs, {3, -0.25, 2}, wall);
    });
    change([&] {
        row = BaseArray::create(&doc, {sign->getId()}, Trf::translation({2, 0, 0}), 3);
        // The wall alone is passed. The signs have to follow because they are attached to it.
        rotateElements(&doc, {wall->getId()}, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2);
    });
    // A quarter turn takes (x, y) to (-y, x), so the sign at (3, -0.25) comes to (0.25, 3), and
    // the copies at x = 5 and 7 come to y = 5 and 7.
    for (int i = 0; i < 3; ++i)
        expectAt(doc.getElementAs<FamilyInstance>(row->getMember(i)[0]), {0.25, 3.0 + 2 * i, 2});
}

// The copy lands on a different wall than its original and must take that wall as its own before
// the transaction goes on.
TEST_F(RepeatedComponentsTest, ASignRepeatedOnAnotherWallFollowsItInTheSameTransaction) {
    const FamilySymbol* signs = addSocketFamily();
    const VWall* other = nullptr;
    const Element* sign = nullptr;
    const BaseArray* row = nullptr;
    change([&] {
        sign = Drawing::place(signs, {3, -0.25, 2}, addWall({0, 0, 0}, {20, 0, 0}, addLayers(0.5)));
        other = addWall({0, 10, 0}, {20, 10, 0}, addLayers(0.5));
    });
    change([&] {
        // The walls are 10 apart and equally thick, so the copy at y = 9.75 lies exactly on the
        // face of the other wall, just as the first sign lies on its own at -0.25.
        row = BaseArray::create(&doc, {sign->getId()}, Trf::translation({0, 10, 0}), 2);
        EXPECT_EQ(transformElements(&doc, {other->getId()}, Trf::translation({0, 5, 0})), Err_Success);
    });
    // From -0.25, the step adds 10 and the move of the wall adds 5. A position derived from the
    // first sign and the step alone would give 9.75.
    expectAt(doc.getElementAs<FamilyInstance>(row->getMember(1)[0]), {3, 14.75, 2});
}

// The signs are at the ends of the desks.
TEST_F(RepeatedComponentsTest, ARowOfSignsFollowsTheRowOfDesksThatCarriesThem) {
    const FamilySymbol *desks = addStretchedFamily("Desk", OST_Furniture), *signs = addSocketFamily();
    Element *desk = nullptr, *sign = nullptr;
    const BaseArray* row = nullptr;
    change([&] { desk = Drawing::place(desks, {0, 0, 0}); });
    change([&] { sign = Drawing::place(signs, {2, 0.5, 0.5}, desk); });
    change([&] {
        // The desks are repeated before the sign, so that its copies at y = 5.5 and 10.5 have a
        // desk of their own to sit on.
        BaseArray::create(&doc, {desk->getId()}, Trf::translation({0, 5, 0}), 3);
        row = BaseArray::create(&doc, {sign->getId()}, Trf::translation({0, 5, 0}), 3);
    });
    // The width grows and then shrinks, as the signs have to follow the end of the desk in both
    // directions.
    for (const double width : {4.0, 3.0}) {
        const DoubleParameterValue value(width);
        change([&] { EXPECT_EQ(desk->setParameterValue(FURNITURE_WIDTH, &value), Err_Success); });
        // The width is set on the first desk, its copies take it over, and each sign follows its
        // desk. With a width of 4 the last sign is at (4, 10.5, 0.5).
        for (int i = 0; i < 3; ++i)
            expectAt(doc.getElementAs<FamilyInstance>(row->getMember(i)[0]), {width, 0.5 + 5 * i, 0.5});
    }
}

// The last lamps are in the air, so they also belong to the level.
TEST_F(RepeatedComponentsTest, LampsBeyondTheEdgeOfTheirCeilingRiseWithTheRow) {
    const FamilySymbol* lamps = addSocketFamily();
    const Element* lamp = nullptr;
    const BaseArray* row = nullptr;
    change([&] {
        // The sketch is a triangle whose slanted edge runs from (0, 0) to (9, 9), so at y = 1 the
        // ceiling reaches from x = 1 to x = 9.
        Ceiling* ceiling =
            Ceiling::create(&doc, addLayers(0.3), addSketch(addSketchPlane(floor), {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}}));
        ceiling->setHeightAboveLevel(8);
        lamp = Drawing::place(lamps, {4, 1, 8}, ceiling);
    });
    // The lamps come to x = 4, 8, 12 and 16, so the first two are below the ceiling and the last
    // two are past its edge.
    change([&] { row = BaseArray::create(&doc, {lamp->getId()}, Trf::translation({4, 0, 0}), 4); });
    // Raises the level that carries the ceiling. The boxes are compared with that of the first
    // lamp, so a lamp left at its old height while the first one rises would show up.
    change([&] { floor->setElevation_(1); });
    expectAlike(*row);
}

// Here the copies are on walls of their own. Rotating the wall of the first sign must neither move
// them off their walls nor turn them.
TEST_F(RepeatedComponentsTest, SignsRepeatedOnOtherWallsStayThereWhenTheFirstWallIsRotated) {
    const FamilySymbol* signs = addSocketFamily();
    const VWall* wall = nullptr;
    const BaseArray* row = nullptr;
    change([&] {
        const ElementId layers = addLayers(0.5);
        wall = addWall({0, 0, 0}, {20, 0, 0}, layers);
        for (const double y : {10, 20})
            addWall({0, y, 0}, {20, y, 0}, layers);
        row = BaseArray::create(&doc, {Drawing::place(signs, {3, -0.25, 2}, wall)->getId()},
                                Trf::translation({0, 10, 0}), 3);
    });
    // One angle leaves the first wall slanted to the others, the other turns it round so that its
    // sign faces the opposite way.
    for (const double angle : {M_PI / 6, M_PI}) {
        // Messages from the previous round are dropped, so the check below concerns this rotation
        // alone.
        doc.getFailures()->clearShown();
        change([&] { rotateElements(&doc, {wall->getId()}, GLine({3, 0, 0}, {3, 0, 1}), angle); });
        // The first sign is left out because it turns with its wall.
        for (const int i : {1, 2}) {
            const auto* sign = doc.getElementAs<FamilyInstance>(row->getMember(i)[0]);
            // The distance across the wall is what counts, so y is checked and x is not: the
            // copies must remain on the faces at 9.75 and 19.75.
            EXPECT_NEAR(sign->getTrf().getOrigin().y, 10 * i - 0.25, 1e-6);
            EXPECT_TRUE(vecAlmostEqual(sign->getTrf().getZ(), {0, -1, 0})) << angle;
        }
        EXPECT_TRUE(doc.getFailures()->getShown().empty());
        // Takes the rotation back, so that the second angle is applied to the straight wall and
        // not added to the first one.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// The first sign moves by 1 along the wall, before or after the wall is rotated.
TEST_F(RepeatedComponentsTest, ARowRotatesWithItsWallWhileItsFirstMemberMoves) {
    // Both orders of the two edits must end in the same state, although the row has to be brought
    // up to date between them within a single transaction.
    const FamilySymbol* signs = addSocketFamily();
    VWall* wall = nullptr;
    const BaseArray* row = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {20, 0, 0}, addLayers(0.5));
        row = BaseArray::create(&doc, {Drawing::place(signs, {3, -0.25, 2}, wall)->getId()},
                                Trf::translation({2, 0, 0}), 3);
    });
    for (const bool isRotatedFirst : {false, true}) {
        change([&] {
            const auto rotate = [&] {
                EXPECT_EQ(rotateElements(&doc, {wall->getId()}, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2), Err_Success);
            };
            // Moves the first member alone. The other signs aren't passed, so they must follow
            // through the row.
            const auto move = [&](const XYZ& way) {
                EXPECT_EQ(transformElements(&doc, {row->getMember(0)[0]}, Trf::translation(way)), Err_Success);
            };
            if (isRotatedFirst)
                rotate();
            // Along the wall means x before the rotation and y after it, so the direction of the
            // move depends on the order.
            move(isRotatedFirst ? XYZ(0, 1, 0) : XYZ(1, 0, 0));
            if (!isRotatedFirst)
                rotate();
        });
        // The first sign goes from 3 to 4 along the wall, which after the quarter turn lies along
        // y, so the three are at y = 4, 6 and 8. The distance of 0.25 from the middle of the wall
        // is now measured in x.
        for (int i = 0; i < 3; ++i)
            expectAt(doc.getElementAs<FamilyInstance>(row->getMember(i)[0]), {0.25, 4.0 + 2 * i, 2});
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// The second one is 0.5 further away from its wall or level than the others.
TEST_F(RepeatedComponentsTest, ARepeatedComponentKeepsItsOwnDistanceWhenTheRowChanges) {
    const FamilySymbol* type = addSocketFamily();
    Level* upper = nullptr;
    const BaseArray *onWall = nullptr, *aboveLevel = nullptr;
    // Without a wall the component belongs to a level, which is how the second row is made.
    const auto repeat = [&](const XYZ& at, const VWall* wall) {
        return BaseArray::create(&doc, {Drawing::place(type, at, wall)->getId()}, Trf::translation({2, 0, 0}), 3);
    };
    change([&] {
        upper = addLevel(10);
        onWall = repeat({3, -0.25, 2}, addWall({0, 0, 0}, {20, 0, 0}, addLayers(0.5)));
        aboveLevel = repeat({3, 5, 11}, nullptr);
    });
    const auto getMember = [&](const BaseArray* row, int index) {
        return doc.getElementAs<FamilyInstance>(row->getMember(index)[0]);
    };
    change([&] {
        // The others in these rows have distances of 0 from the wall face and 1 from the level at
        // 10, so both values are 0.5 more. They are set on the second member, not on the first,
        // and must not be replaced by the first one's value later.
        for (const auto& [row, distance] : {std::pair(onWall, 0.5), {aboveLevel, 1.5}}) {
            const DoubleParameterValue own(distance);
            EXPECT_EQ(getMember(row, 1)->setParameterValue(INSTANCE_FREE_HOST_OFFSET_PARAM, &own), Err_Success);
        }
    });
    change([&] { upper->setElevation_(12); });
    // The first members start at x = 3 and move by 1 twice. The second round shows that the own
    // distance survives an update that follows another one.
    for (const double x : {4.0, 5.0}) {
        for (const BaseArray* row : {onWall, aboveLevel})
            change([&] { move(getMember(row, 0), {1, 0, 0}); });
        for (int i = 0; i < 3; ++i) {
            expectAt(getMember(onWall, i), {x + 2 * i, i == 1 ? -0.75 : -0.25, 2});
            // The level is at 12 by now, so the distance of 1 gives 13 and the second member's 1.5
            // gives 13.5.
            expectAt(getMember(aboveLevel, i), {x + 2 * i, 5, i == 1 ? 13.5 : 13});
        }
    }
}

// Each change also applies to the copies before the next one does, even for callers that hold one of them or its line.
TEST_F(RepeatedComponentsTest, RowsFollowEveryChangeOfATransaction) {
    // The block lies on one side of the wall, from y = -0.4 to -0.15, and starts at the insertion
    // point in x. Mirroring, flipping or changing the width therefore alters the box, and a copy
    // that missed a change is noticed by expectAlike.
    const auto addWindows = [&](const char* name, double width) {
        return addInsertFamily(name, OST_Windows, {0, 0, 0}, {width, 0, 1}, [=, this] {
            addBlock({0, -0.4, -0.1}, {width, -0.15, 0});
        });
    };
    const FamilySymbol *narrow = addWindows("Narrow", 1), *wide = addWindows("Wide", 1.5);
    for (const bool isRowOfWalls : {false, true}) {
        SCOPED_TRACE(isRowOfWalls ? "walls with windows" : "windows");
        // The second round works at y = 10 and beyond, clear of the wall left over from the first
        // round.
        const double at = isRowOfWalls ? 10 : 0;
        VWall* wall = nullptr;
        change([&] { wall = addWall({0, at, 0}, {20, at, 0}, addLayers(0.3)); });
        FamilyInstance* first = placeIn(narrow, {6, at, 1}, wall);
        const BaseArray* row = nullptr;
        change([&] {
            row = isRowOfWalls ? BaseArray::create(&doc, {wall->getId()}, Trf::translation({0, 5, 0}), 3)
                               : BaseArray::create(&doc, {first->getId()}, Trf::translation({3, 0, 0}), 3);
        });
        // For the row of windows this adds their wall to the three members. For the row of walls
        // the wall is already a member, and the set keeps it once.
        kvo::Set<ElementId> all{wall->getId()};
        all.merge(row->listMembers());
        // These two pointers are held across all the changes and compared at the end, so the
        // copies have to be updated in place and not replaced by new objects.
        const Element* second = doc.getElement(row->getMember(1)[0]);
        const CurveDriver* line = second->getCurveDriver();
        const std::function<void()> changes[] = {
            [&] {
                // The row itself is mirrored with its members, so that its step is too: windows at
                // x = 6, 9 and 12 go to 14, 11 and 8, which needs a step of -3.
                kvo::Set<ElementId> withRow = all;
                withRow.insert(row->getId());
                EXPECT_EQ(mirrorElements(&doc, withRow, Plane({1, 0, 0}, {10, 0, 0})), Err_Success);
                // Flips the first window after the mirroring in the same transaction, so the
                // copies have to take over both changes.
                first->flipY();
            },
            [&] {
                Drawing::changeType(first, wide->getId());
                kvo::Map<ElementId, ElementId> copies;
                // The copies are made right after the type was changed, so they have to show the
                // wide window already.
                EXPECT_EQ(copyElementsInPlace(&doc, nullptr, Arr<ElementId>(all.begin(), all.end()), &copies),
                          Err_Success);
                kvo::Set<ElementId> moved;
                for (const auto& [original, copy] : copies)
                    moved.insert(copy);
                // Moves just the new elements, far enough that they don't overlap the walls of 20
                // they were copied from.
                EXPECT_EQ(transformElements(&doc, moved, Trf::translation({40, 0, 0})), Err_Success);
            },
        };
        for (const auto& work : changes) {
            change(work);
            // Goes through each row in the document, which includes the one from the previous
            // round.
            for (const ElementId id : doc.getElementTable().getIds(BaseArray::s_GetARunTimeClass()))
                expectAlike(*doc.getElementAs<BaseArray>(id));
        }
        EXPECT_EQ(doc.getElement(row->getMember(1)[0]), second);
        EXPECT_EQ(second->getCurveDriver(), line);
    }
}

// The second sign is rotated by a quarter on the wall, about the point at x = 5 and a height of 2.
// Copies of the last row, made in the same transaction, must not bring anything back.
TEST_F(RepeatedComponentsTest, RowsFollowEachDeletionOfATransaction) {
    // Each round deletes one thing from the first member, and its counterparts must vanish from
    // the other two before the next call in the same transaction. The round is then undone and the
    // deletion repeated in another way.
    const FamilySymbol *doors = addInsertFamily("Door", OST_Doors, {0, 0, 0}, {1, 0, 2}), *cupboards = addCupboard(),
                       *lamps = addSocketFamily();
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}, addLayers(0.5)); });
    const ElementId door = placeIn(doors, {2, 0, 0}, wall)->getId();
    // Ids are kept instead of pointers, because the elements are deleted and brought back by undo
    // during the test.
    ElementId opening, table, lamp, row;
    change([&] {
        opening = createWallOpening(wall, {5, 0, 0}, {6, 0, 2})->getId();
        const Instance* below = Drawing::place(cupboards, {2, 2, 0});
        table = below->getId();
        lamp = Drawing::place(lamps, {2.5, 2.5, 2}, below)->getId();
    });
    change([&] {
        // The door and the opening aren't listed, as they come along with their wall. Each member
        // thus begins with three components, namely door, table and lamp, and one opening.
        row = BaseArray::create(&doc, {wall->getId(), table, lamp}, Trf::translation({0, 5, 0}), 3)->getId();
    });
    // Elements inside family definitions are left out, so that the result is the number placed in
    // the project.
    const auto count = [&](const ARuntimeClass* kind) {
        return std::ranges::count_if(doc.getElementTable().getIds(kind),
                                     [&](ElementId id) { return !doc.getElement(id)->isInAFamily(); });
    };
    const struct {
        ElementId deleted;
        int numComponents, numOpenings;  // in each row
    } steps[] = {{door, 2, 1}, {opening, 2, 0}, {table, 0, 0}};
    // The deletions add up. Without the door, two components and one opening remain in each
    // member; then the opening goes, and finally the table takes its lamp with it.
    for (const auto& [deleted, numComponents, numOpenings] : steps) {
        change([&] {
            EXPECT_EQ(deletePicks(&doc, {doc.getElement(deleted)->getWholeElementPick()}), Err_Success);
            // Counted inside the transaction, right after the deletion, so the copies must already
            // have lost their parts here and not just at its end.
            EXPECT_EQ(count(FamilyInstance::s_GetARunTimeClass()), 3 * numComponents);
            EXPECT_EQ(count(Opening::s_GetARunTimeClass()), 3 * numOpenings);
            kvo::Map<ElementId, ElementId> copies;
            // The list is read after the deletion, so it no longer holds the counterpart of what
            // was deleted.
            const Arr<ElementId> last = doc.getElementAs<BaseArray>(row)->getMember(2);
            EXPECT_EQ(copyElementsInPlace(&doc, nullptr, last, &copies), Err_Success);
            kvo::Set<ElementId> moved;
            for (const ElementId id : last)
                moved.insert(copies[id]);
            EXPECT_EQ(transformElements(&doc, moved, Trf::translation({20, 0, 0})), Err_Success);
        });
        // The three members and the copied set make four. After the door is deleted that is 4 * 2
        // = 8 components and 4 openings.
        EXPECT_EQ(count(FamilyInstance::s_GetARunTimeClass()), 4 * numComponents);
        EXPECT_EQ(count(Opening::s_GetARunTimeClass()), 4 * numOpenings);
        ASSERT_TRUE(doc.getTransactions().undo());
        // This deletion stays, and the counts of the next round build on it, so they also cover
        // this way of deleting.
        change([&] { doc.deleteElementAndChildren(deleted); });
    }
}

TEST_F(RepeatedComponentsTest, RotatedSignsFollowTheirGroupOnARaisedLevel) {
    const FamilySymbol* signs = addSocketFamily();
    const Element* sign = nullptr;
    ElementGroup *group = nullptr, *second = nullptr;
    change([&] { sign = Drawing::place(signs, {6, -0.25, 2}, addWall({0, 0, 0}, {20, 0, 0}, addLayers(0.5), 8)); });
    change([&] {
        group = ElementGroup::create(&doc, {sign->getId()}, "Sign");
        // The transformation takes x to z and z to -x. The sign at (6, -0.25, 2) thus gets x = 7 -
        // 2 = 5 and z = 6 - 3 = 3, and keeps its distance from the wall.
        second = group->place(Trf({0, 0, 1}, {0, 1, 0}, {-1, 0, 0}, {7, 0, -3}));
    });
    // Looks the copy up through its group each time, so the checks don't depend on it keeping its
    // id.
    const auto findRotated = [&] { return doc.getElementAs<FamilyInstance>(second->getMembers().begin()->second); };
    expectAt(findRotated(), {5, -0.25, 3});
    change([&] { const_cast<Level*>(floor)->setElevation_(1); });
    expectAt(findRotated(), {5, -0.25, 4});
    // The move along x in the first group becomes a move upwards in the rotated one, so the height
    // goes from 4 to 5. The raised level must not be lost in this.
    change([&] {
        group->beginModification();
        EXPECT_EQ(transformElements(&doc, {sign->getId()}, Trf::translation({1, 0, 0})), Err_Success);
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    expectAt(findRotated(), {5, -0.25, 5});
}

TEST_F(RepeatedComponentsTest, ARowInAGroupGrowsInBothCopies) {
    FamilyInstance* first = place(addCupboard(), {1, 0, 0});
    BaseArray* row = nullptr;
    ElementGroup *group = nullptr, *second = nullptr;
    change([&] { row = BaseArray::create(&doc, {first->getId()}, Trf::translation({2, 0, 0}), 2); });
    change([&] {
        // The row is a member next to its cupboards, so the second placement gets a row of its own
        // that can grow as well.
        group = ElementGroup::create(&doc, {first->getId(), row->getMember(1)[0], row->getId()}, "Row");
        second = group->place(Trf::translation({0, 10, 0}));
    });
    ASSERT_TRUE(second);
    change([&] {
        group->beginModification();
        // The third cupboard comes into being during the edit and isn't added to the group by
        // hand. It must still reach the second placement.
        EXPECT_EQ(row->setCount(3), Err_Success);
        EXPECT_EQ(transformElements(&doc, {first->getId()}, Trf::translation({0, 1, 0})), Err_Success);
        group->finishModification();
    });
    std::vector<XYZ> places;
    // The members are visited in the order of their index, and the row among them is skipped
    // because it isn't a FamilyInstance.
    for (const auto& [index, id] : second->getMembers())
        if (const auto* cupboard = doc.getElementAs<FamilyInstance>(id))
            places.push_back(cupboard->getTrf().getOrigin());
    // Stops the test on a wrong number, as the loop below reads three places.
    ASSERT_EQ(places.size(), 3u);
    // In y, the move adds 1 and the placement adds 10, which gives 11.
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(vecAlmostEqual(places[i], {1.0 + 2 * i, 11, 0})) << i;
}

// A row of mirrored rooms, with a wall on the left of each pair. The second room has its socket on the next pair's
// wall.
TEST_F(RepeatedComponentsTest, SocketsAreOnTheWallOfEachRoom) {
    const FamilySymbol* sockets = addSocketFamily();
    const FamilyInstance* cupboard = place(addCupboard(), {2, 2, 0});
    VWall* wall = nullptr;
    ElementGroup* room = nullptr;
    const BaseArray* walls = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {0, 8, 0}, addLayers(0.5));
        walls = BaseArray::create(&doc, {wall->getId()}, Trf::translation({10, 0, 0}), 3);
        // The row of walls ends at x = 20, so this one closes the last pair and carries the socket
        // of its second room.
        addWall({30, 0, 0}, {30, 8, 0}, addLayers(0.5));
        room = ElementGroup::create(&doc, {cupboard->getId()}, "Room");
    });
    change([&] {
        Trf mirror;
        // Mirrors about x = 5, the middle between two walls, so what is at 0.25 in the first room
        // is at 9.75 in the second.
        mirror.setMirrorTrf({5, 0, 0}, {1, 0, 0});
        const ElementId other = room->place(mirror)->getId();
        BaseArray::create(&doc, {room->getId(), other}, Trf::translation({10, 0, 0}), 3);
    });
    change([&] {
        room->beginModification();
        // The socket is drawn in one room and the other five placements get theirs when the edit
        // is finished.
        room->addMember(Drawing::place(sockets, {0.25, 4, 1}, wall)->getId());
        EXPECT_EQ(room->finishModification(), Err_Success);
    });
    // Rounding to whole hundredths allows exact comparison, and equal positions fall together in
    // the set. The pointer to a member selects the axis.
    const auto listHundredths = [&](double XYZ::*coordinate) {
        std::set<long> hundredths;
        for (const ElementId id : doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()))
            if (const auto* socket = doc.getElementAs<FamilyInstance>(id); socket->getTypeId() == sockets->getId())
                hundredths.insert(std::lround(100 * (socket->getTrf().getOrigin().*coordinate)));
        return hundredths;
    };
    // Half the wall thickness is 0.25, so there is a socket at that distance on either side of the
    // walls between pairs.
    EXPECT_EQ(listHundredths(&XYZ::x), (std::set<long>{25, 975, 1025, 1975, 2025, 2975}));
    change([&] { transformElements(&doc, {wall->getId()}, Trf::translation({0, 1, 0})); });
    // Moving the first wall takes its copies and their sockets from y = 4 to 5. The socket on the
    // separate last wall stays at 4.
    EXPECT_EQ(listHundredths(&XYZ::y), (std::set<long>{400, 500})) << "the last wall isn't in the row";
    change([&] { Drawing::changeType(doc.getElement(walls->getMember(1)[0]), addLayers(0.3)); });
    // The second wall is now 0.3 thick, so its faces are 0.15 from its middle at x = 10, and the
    // sockets there go to 9.85 and 10.15. The others keep their places.
    EXPECT_EQ(listHundredths(&XYZ::x), (std::set<long>{25, 985, 1015, 1975, 2025, 2975}));
}

TEST_F(RepeatedComponentsTest, GroupMembersOnlyChangeWhileTheGroupIsEdited) {
    FamilyInstance* cupboard = place(addCupboard(), {0, 0, 0});
    const FamilySymbol* other = addFamily("Shelf", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 2}); });
    ElementGroup *group = nullptr, *second = nullptr;
    change([&] {
        group = ElementGroup::create(&doc, {cupboard->getId()}, "One");
        second = group->place(Trf::translation({0, 5, 0}));
    });
    const kvo::Set<ElementId> alone{cupboard->getId()};
    // Changes the type through the parameter, by the full name of the other family symbol, so that
    // the call can be refused with an error.
    const auto setType = [&] {
        return cupboard->setParameterValue(ELEM_TYPE_LABEL,
                                           ParameterValue::create(ParamStorage(other->getFullName())).get());
    };
    // Outside an edit of the group the same element refuses to be moved, deleted or given another
    // type, and the error code differs between the move and the other two.
    change([&] {
        AString reason;
        EXPECT_EQ(transformElements(&doc, alone, Trf::translation({0, 1, 0})), Err_NotApplicable);
        EXPECT_EQ(deletePicks(&doc, {cupboard->getWholeElementPick()}, &reason), Err_Forbidden);
        EXPECT_FALSE(reason.isEmpty());
        EXPECT_EQ(setType(), Err_Forbidden);
    });
    // Between the begin and the end of the edit the same calls succeed, and finishing it passes
    // the result on to the second placement.
    change([&] {
        group->beginModification();
        EXPECT_EQ(transformElements(&doc, alone, Trf::translation({0, 1, 0})), Err_Success);
        EXPECT_EQ(setType(), Err_Success);
        group->finishModification();
    });
    const Element* twin = doc.getElement(second->getMembers().begin()->second);
    EXPECT_NEAR(lowOf(cupboard).y, 1, 1e-9);
    // The placement is 5 away in y and the edit moved the cupboard by 1.
    EXPECT_NEAR(lowOf(twin).y, 6, 1e-9);
    EXPECT_EQ(twin->getTypeId(), cupboard->getTypeId());
    change([&] { EXPECT_EQ(deletePicks(&doc, {second->getWholeElementPick()}), Err_Success); });
    change([&] { cupboard->setLocked_(true); });
    EXPECT_EQ(moveTogether(alone, Trf::translation({0, 1, 0})), Err_NotApplicable) << "it is pinned";
}

}  // namespace
