// Finds the room of an element, and the ground of a site below it.
#include "Formex/CurveTools.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/ADDTable.h"
#include "Terrane/DLLAccess_Terrane.h"
#include "Terrane/SiteSurface.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "Zonara/DLLAccess_Zonara.h"
#include "Zonara/RoomElem.h"
#include "tests/Kernova/World.h"
#include "tests/support/Beam.h"
#include "tests/support/Phases.h"
#include "tests/support/TempFile.h"

#include <cmath>

// Checks room lookup, room movement and ground intersection against small shapes whose answers can
// be worked out by hand. Each test builds its elements inside change() and queries them
// afterwards. The room tests put the same questions to the live document and to one read back, so
// an outline, height, phase or level link lost in storage shows up as a failure. Ground queries
// run on the live document only.
TEST_F(World, PointIsFoundInItsSurroundingRoom) {
    const DLLAccess_Zonara& rooms = DLLAccess_Zonara::getInstance();
    ElementId corner, beside, before;
    Beam* door = nullptr;
    change([&] {
        corner = RoomElem::create(
                     &doc, makePolygon({{0, 0, 0}, {10, 0, 0}, {10, 4, 0}, {4, 4, 0}, {4, 10, 0}, {0, 10, 0}}), 8)
                     ->getId();
        // Added ahead of the phase passed to the second room, so a lookup in this phase must not
        // see that room.
        before = addPhase(&doc);
        beside =
            RoomElem::create(&doc, makePolygon({{4, 4, 0}, {10, 4, 0}, {10, 10, 0}, {4, 10, 0}}), 8, addPhase(&doc))
                ->getId();
        // Two distinct points enclose no area, and a room of height 0 has no volume; both are
        // refused with a null result.
        EXPECT_FALSE(RoomElem::create(&doc, makePolygon({{0, 0, 0}, {1, 0, 0}}), 8));
        EXPECT_FALSE(RoomElem::create(&doc, makePolygon({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}), 0));
        // Lies on y = 4, the edge shared by both rooms, so neither side can be told from the
        // position alone.
        door = draw(new Beam(&doc, {7, 4, 0}, {8, 4, 0}));
        door->setTrf(Trf::translation({7, 4, 1}));
    });
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const Owner<ADocument> read = DocumentFile::open(file.path).document;
    for (const ADocument* document : std::initializer_list<const ADocument*>{&doc, read.get()}) {
        EXPECT_EQ(rooms.findRoomAt(document, {2, 8, 3}, ElementId()), corner);
        // This point is within the bounding box of the L-shaped room but in its notch, so a box
        // test alone would give the wrong room.
        EXPECT_EQ(rooms.findRoomAt(document, {7, 7, 3}, ElementId()), beside);
        EXPECT_EQ(rooms.findRoomAt(document, {7, 7, 9}, ElementId()), ElementId()) << "above the room";
        EXPECT_EQ(rooms.findRoomAt(document, {11, 7, 3}, ElementId()), ElementId());
        EXPECT_EQ(rooms.findRoomAt(document, {7, 7, 3}, before), ElementId()) << "of a later phase";
        ElementId sides[2];
        rooms.findRoomsBeside(document->getElement(door->getId()), ElementId(), sides);
        // With an unrotated transform, the first entry is the room towards negative y and the
        // second the one towards positive y.
        EXPECT_EQ(sides[0], corner);
        EXPECT_EQ(sides[1], beside);
    }
}

TEST_F(World, RoomMovesAndFollowsItsLevel) {
    Level* storey = nullptr;
    RoomElem* room = nullptr;
    change([&] {
        addLevel(0);
        storey = addLevel(10);
        room = RoomElem::create(&doc, makePolygon({{0, 0, 11}, {4, 0, 11}, {4, 2, 11}, {0, 2, 11}}), 8);
    });
    // Expects the room's floor to lie between 0.2 below the given point and the point itself,
    // which pins the height as well as the plan position.
    const auto expectAround = [&](const XYZ& inside) {
        const Owner<ADocument> read = reopen();
        for (const auto* in :
             std::initializer_list<const RoomElem*>{room, read->getElementAs<RoomElem>(room->getId())}) {
            EXPECT_TRUE(in->contains(inside));
            EXPECT_FALSE(in->contains(inside - XYZ(0, 0, 0.2)));
            EXPECT_EQ(DLLAccess_Zonara::getInstance().findRoomAt(in->getDocument(), inside, ElementId()), in->getId());
        }
    };
    expectAround({3.9, 1.9, 11.1});
    const GLine axis({0, 0, 0}, {0, 0, 1});
    change([&] { EXPECT_EQ(rotateElements(&doc, {room->getId()}, axis, std::acos(0.0)), Err_Success); });
    // A quarter turn about z takes (x, y) to (-y, x), so (3.9, 1.9) becomes (-1.9, 3.9).
    expectAround({-1.9, 3.9, 11.1});
    change([&] { EXPECT_EQ(transformElements(&doc, {room->getId()}, Trf::translation({20, 0, 1})), Err_Success); });
    expectAround({18.1, 3.9, 12.1});
    // Tilting about the x axis is refused.
    change([&] { EXPECT_NE(rotateElements(&doc, {room->getId()}, GLine({0, 0, 0}, {1, 0, 0}), 1), Err_Success); });
    change([&] { storey->setElevation_(13); });
    // Raising the level from 10 to 13 carries the room up by the same 3, from 12.1 to 15.1.
    expectAround({18.1, 3.9, 15.1});
    change([&] {
        EXPECT_EQ(transformElements(&doc, {room->getId(), storey->getId()}, Trf::translation({0, 0, 1})), Err_Success);
    });
    // Room and level move together, yet the room rises by 1, not 2: its own shift and the one
    // inherited from the level must not add up.
    expectAround({18.1, 3.9, 16.1});
    // Takes back the joint move and then the elevation change, returning the room to its height
    // above the level at 10.
    ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
    expectAround({18.1, 3.9, 12.1});
}

TEST_F(World, RayHitsTheGroundOnlyInsideItsOutline) {
    const DLLAccess_Terrane& site = DLLAccess_Terrane::getInstance();
    SiteSurface* ground = nullptr;
    change([&] {
        ground = SiteSurface::create(&doc, makePolygon({{0, 0, 0}, {10, 0, 1}, {10, 10, 1}, {0, 10, 0}}));
        // All three points have y = 0, so the outline has no area in plan.
        EXPECT_FALSE(SiteSurface::create(&doc, makePolygon({{0, 0, 0}, {1, 0, 0}, {1, 0, 1}}))) << "upright";
    });
    XYZ point, normal;
    ASSERT_TRUE(site.intersectSurface(ground, GLine({5, 5, 9}, {5, 5, 8}), &point, &normal, nullptr));
    // The ground rises 1 over 10 in x, giving 0.5 at x = 5. The hit lies well past the line's
    // second point at z = 8.
    EXPECT_TRUE(vecAlmostEqual(point, {5, 5, 0.5}));
    // For this slope the unit normal has z = 1 / sqrt(1.01), about 0.995; the sign also requires
    // it to point upwards.
    EXPECT_GT(normal.z, 0.99);
    EXPECT_FALSE(site.intersectSurface(ground, GLine({11, 5, 9}, {11, 5, 8}), nullptr, nullptr, nullptr));
    kvo::Set<ElementId> below;
    site.findSurfacesAt(&doc, {1, 1, 99}, ElementId(), &below);
    EXPECT_EQ(below, kvo::Set<ElementId>{ground->getId()});
}
