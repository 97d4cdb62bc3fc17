// Where things stand: in rooms, and on the ground of a site.
#include "Formex/CurveTools.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/ADDTable.h"
#include "Terrane/DLLAccess_Terrane.h"
#include "Terrane/SiteSurface.h"
#include "TovelDB/Files/DocumentFile.h"
#include "Zonara/DLLAccess_Zonara.h"
#include "Zonara/RoomElem.h"
#include "tests/Kernova/World.h"
#include "tests/support/Beam.h"
#include "tests/support/TempFile.h"

TEST_F(World, APointLiesInTheRoomAroundIt) {
    const DLLAccess_Zonara* rooms = DLLAccess_Zonara::getInstance();
    ElementId corner, beside;
    Beam* door = nullptr;
    change([&] {
        corner =
            RoomElem::create(&doc, makePolygon({{0, 0, 0}, {10, 0, 0}, {10, 4, 0}, {4, 4, 0}, {4, 10, 0}, {0, 10, 0}}), 8)
                ->getId();
        beside = RoomElem::create(&doc, makePolygon({{4, 4, 0}, {10, 4, 0}, {10, 10, 0}, {4, 10, 0}}), 8)->getId();
        EXPECT_FALSE(RoomElem::create(&doc, makePolygon({{0, 0, 0}, {1, 0, 0}}), 8));
        EXPECT_FALSE(RoomElem::create(&doc, makePolygon({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}), 0));
        door = draw(new Beam(&doc, {7, 4, 0}, {8, 4, 0}));
        door->setTrf(Trf::translation({7, 4, 1}));
    });
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const Owner<ADocument> read = DocumentFile::open(file.path).document;
    for (const ADocument* document : std::initializer_list<const ADocument*>{&doc, read.get()}) {
        EXPECT_EQ(rooms->findRoomAt(document, {2, 8, 3}, ElementId()), corner);
        EXPECT_EQ(rooms->findRoomAt(document, {7, 7, 3}, ElementId()), beside);
        EXPECT_EQ(rooms->findRoomAt(document, {7, 7, 9}, ElementId()), ElementId()) << "above the room";
        EXPECT_EQ(rooms->findRoomAt(document, {11, 7, 3}, ElementId()), ElementId());
        EXPECT_EQ(rooms->findRoomAt(document, {7, 7, 3}, corner), ElementId()) << "of another phase";
        ElementId sides[2];
        rooms->findRoomsBeside(document->getElement(door->getId()), ElementId(), sides);
        EXPECT_EQ(sides[0], corner);
        EXPECT_EQ(sides[1], beside);
    }
}

TEST_F(World, ARayMeetsTheGroundInsideItsOutline) {
    const DLLAccess_Terrane* site = DLLAccess_Terrane::getInstance();
    SiteSurface* ground = nullptr;
    change([&] {
        ground = SiteSurface::create(&doc, makePolygon({{0, 0, 0}, {10, 0, 1}, {10, 10, 1}, {0, 10, 0}}));
        EXPECT_FALSE(SiteSurface::create(&doc, makePolygon({{0, 0, 0}, {1, 0, 0}, {1, 0, 1}}))) << "upright";
    });
    XYZ point, normal;
    ASSERT_TRUE(site->intersectSurface(ground, GLine({5, 5, 9}, {5, 5, 8}), &point, &normal, nullptr));
    EXPECT_TRUE(vecAlmostEqual(point, {5, 5, 0.5}));
    EXPECT_GT(normal.z, 0.99);
    EXPECT_FALSE(site->intersectSurface(ground, GLine({11, 5, 9}, {11, 5, 8}), nullptr, nullptr, nullptr));
    kvo::Set<ElementId> below;
    site->findSurfacesAt(&doc, {1, 1, 99}, ElementId(), &below);
    EXPECT_EQ(below, kvo::Set<ElementId>{ground->getId()});
}
