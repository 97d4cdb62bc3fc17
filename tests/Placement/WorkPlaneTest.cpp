// Components on levels, work planes and faces, and switching between these.
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Drawing.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "tests/Family/FamilyWorld.h"
#include "tests/Instances/SamePlaces.h"

#include <gtest/gtest.h>

namespace {

// Places instances of one family on levels, wall sides and sketch planes, then moves the datum,
// changes the plane or switches the family's work-plane setting, and checks where the instance
// ends up. The constructor makes the symbol that place() uses. addLevel(), addWall() and place()
// each run their own change, while addPlane() doesn't, so its callers open one around it. Tests
// that place something on a plane make the family work-plane-based first. After each test its
// document is handed to expectSamePlacesInFile().
struct WorkPlaneTest : testing::Test, FamilyWorld {
    FamilySymbol* type = nullptr;

    WorkPlaneTest() {
        change([&] {
            family->setFamilyCategoryId(OST_ElectricalFixtures);
            type = add(family->createSymbol());
            type->setName("Socket");
        });
    }
    Level* addLevel(double z) {
        Level* level = nullptr;
        change([&] {
            level = Level::create(&doc, ElementId(), ElementId(), XYZ(0, 1, 0), XYZ(0, 0, z), XYZ(1, 0, z), "Level",
                                  1.0, false);
        });
        return level;
    }
    // The wall runs along the x axis from 0 to 10 and is 0.5 thick, so its sides are at y = -0.25
    // and y = 0.25.
    VWall* addWall(const Level* level) {
        VWall* wall = nullptr;
        change([&] {
            const ElementId wallType = add(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
            wall =
                makeNewWall(WallClass::Basic, &doc, GLine(XYZ(0, 0, 0), XYZ(10, 0, 0)), wallType, level->getId(), 3.0);
        });
        return wall;
    }
    ElementId addPlane(Owner<PlaneRef> ref) { return add(new SketchPlane(&doc, std::move(ref), ElementId()))->getId(); }
    // The tests pass either a level with an invalid host id, or a plane as the host without a
    // level. An argument such as addLevel(8.0)->getId() is evaluated before the change in here
    // starts, so the two changes don't nest.
    FamilyInstance* place(XYZ at, ElementId hostId, ElementId levelId = ElementId()) {
        FamilyInstance* instance = nullptr;
        change(
            [&] { instance = add(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, hostId, levelId)); });
        return instance;
    }
    // Compares only the origin and the z axis, so a turn about that axis goes unnoticed.
    void expectAt(const FamilyInstance* instance, const XYZ& origin, const XYZ& z) {
        const Trf& trf = instance->getTrf();
        EXPECT_TRUE(vecAlmostEqual(trf.getOrigin(), origin))
            << trf.getOrigin().x << " " << trf.getOrigin().y << " " << trf.getOrigin().z;
        EXPECT_TRUE(vecAlmostEqual(trf.getZ(), z)) << trf.getZ().x << " " << trf.getZ().y << " " << trf.getZ().z;
    }
    void TearDown() override { expectSamePlacesInFile(doc); }
};

TEST_F(WorkPlaneTest, AComponentFollowsItsLevel) {
    Level* level = addLevel(3.0);
    // The z of 0.5 is an offset from the level: 3 + 0.5 = 3.5 for the lamp and 8 + 0.5 = 8.5 for
    // the other one.
    const FamilyInstance* lamp = place({1, 2, 0.5}, ElementId(), level->getId());
    const FamilyInstance* other = place({1, 2, 0.5}, ElementId(), addLevel(8.0)->getId());
    expectAt(lamp, {1, 2, 3.5}, {0, 0, 1});
    const RegenLog log(&doc);
    change([&] { level->setElevation_(4.0); });
    expectAt(lamp, {1, 2, 4.5}, {0, 0, 1});
    expectAt(other, {1, 2, 8.5}, {0, 0, 1});
    for (const Atom& atom : log.getExecuted())
        EXPECT_NE(atom.getElementId(), other->getId()) << "it stands on another level";
    ASSERT_TRUE(undo());
    expectAt(lamp, {1, 2, 3.5}, {0, 0, 1});
}

TEST_F(WorkPlaneTest, SocketsFaceAwayFromTheirWallAndFollowIt) {
    change([&] { family->setWorkPlaneBased(true); });
    VWall* wall = addWall(addLevel(0));
    ElementId side;
    // The plane refers to a face of the wall instead of fixed coordinates, which is why the socket
    // moves along with the wall.
    change([&] { side = addPlane(newGeomOnPlaneRef(wall->getGeomRefForGeomTag(wall->getSideFaceId(0, false)))); });
    FamilyInstance* socket = place({3, 0.25, 1}, side);
    expectAt(socket, {3, 0.25, 1}, {0, 1, 0});
    // This is the id of the wall that has the face, not that of the sketch plane in side.
    EXPECT_EQ(socket->getWorkPlaneRefId(), wall->getId());
    change([&] { socket->flipWorkPlaneBasedInstance(); });
    expectAt(socket, {3, 0.25, 1}, {0, -1, 0});
    const XYZ way(0, 1, 0);
    change([&] { wall->move(way.data(), nullptr); });
    expectAt(socket, {3, 1.25, 1}, {0, -1, 0});
    ASSERT_TRUE(undo());
    expectAt(socket, {3, 0.25, 1}, {0, -1, 0});
    change([&] { socket->detachFromWorkPlane(true); });  // it is attached again at the same position
    change([&] { wall->move(way.data(), nullptr); });
    expectAt(socket, {3, 1.25, 1}, {0, -1, 0});
}

TEST_F(WorkPlaneTest, ChangingTheWorkPlaneKeepsTheInstancesFacing) {
    change([&] { family->setWorkPlaneBased(true); });
    ElementId up, down;
    change([&] {
        up = addPlane(Owner<PlaneRef>(new DummyPlaneRef(Trf())));
        // Turned by half a revolution about x and raised by 2, so its y and z axes are opposite to
        // those of the other plane.
        down = addPlane(Owner<PlaneRef>(new DummyPlaneRef(Trf({1, 0, 0}, {0, -1, 0}, {0, 0, -1}, {0, 0, 2}))));
    });
    FamilyInstance* socket = place({3, 1, 0}, up);
    // The position within the plane is kept: (3, 1, 0) becomes 3 along x, 1 along the reversed y
    // and 2 up, which is (3, -1, 2). The z axis would now point down, so the socket is flipped to
    // keep pointing up.
    change([&] { socket->setWorkPlaneId(&doc, down); });
    EXPECT_TRUE(socket->isWorkPlaneFlipped());
    expectAt(socket, {3, -1, 2}, {0, 0, 1});
}

// The family is reloaded after it was changed to or from a work-plane-based one.
TEST_F(WorkPlaneTest, ReloadingAFamilyMovesItsInstancesToWorkPlanes) {
    Level* level = addLevel(3);
    const FamilyInstance* socket = place({1, 2, 0.5}, ElementId(), level->getId());
    expectAt(socket, {1, 2, 3.5}, {0, 0, 1});
    auto reload = [&](bool workPlaneBased) {
        change([&] {
            family->setWorkPlaneBased(workPlaneBased);
            family->markAtomTouched(AtomType::FamilyParamsChanged);
        });
    };
    reload(true);
    EXPECT_TRUE(socket->isWorkPlaneBasedInst());
    // The level changes its role. It is no longer the associated level, but it is kept for
    // schedules and the work plane refers to it.
    EXPECT_FALSE(socket->getAssocLevelId().isValid());
    EXPECT_EQ(socket->getScheduleOnlyLevelId(), level->getId());
    EXPECT_EQ(socket->getWorkPlaneRefId(), level->getId());
    expectAt(socket, {1, 2, 3.5}, {0, 0, 1});
    change([&] { level->setElevation_(4); });
    expectAt(socket, {1, 2, 4.5}, {0, 0, 1});
    reload(false);
    EXPECT_FALSE(socket->isWorkPlaneBasedInst());
    EXPECT_EQ(socket->getAssocLevelId(), level->getId());
    expectAt(socket, {1, 2, 4.5}, {0, 0, 1});
    change([&] { level->setElevation_(3); });
    expectAt(socket, {1, 2, 3.5}, {0, 0, 1});
}

TEST_F(WorkPlaneTest, InstancesWithoutALevelCannotLeaveTheirWorkPlane) {
    change([&] { family->setWorkPlaneBased(true); });
    ElementId plane;
    change([&] { plane = addPlane(Owner<PlaneRef>(new DummyPlaneRef(Trf()))); });
    FamilyInstance* socket = place({3, 1, 0}, plane);
    change([&] { family->setWorkPlaneBased(false); });
    Err err = Err_Success;
    // The plane isn't tied to a level and the socket was placed without one, so there is nothing
    // it could stand on instead. The call has to return an error and leave the instance
    // work-plane-based.
    change([&] { err = socket->makeConsistent(&doc); });
    EXPECT_NE(err, Err_Success);
    EXPECT_TRUE(socket->isWorkPlaneBasedInst());
}

TEST_F(WorkPlaneTest, LampsBelowASlabStayWithoutAWorkPlane) {
    change([&] { family->setWorkPlaneBased(true); });
    const Level* level = addLevel(3);
    const Floor* slab = nullptr;
    ElementId underside;
    change([&] {
        Drawing drawing(&doc);
        const ElementId layers = add(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
        // The outline is at z = 3 and the slab is 0.5 thick below it, which puts its underside at
        // 2.5.
        slab = Floor::create(
            &doc, layers,
            drawing.addSketch(drawing.addSketchPlane(level), {{0, 0, 3}, {9, 0, 3}, {9, 9, 3}, {0, 9, 3}}));
    });
    change([&] { underside = addPlane(newGeomOnPlaneRef(slab->getGeomRefForGeomTag(slab->getFaceIdForInsert(1)))); });
    const FamilyInstance* lamp = place({1, 2, 2.5}, underside);
    expectAt(lamp, {1, 2, 2.5}, {0, 0, -1});
    // No level was given here either, but the plane belongs to a slab and the switch succeeds. The
    // lamp gives up its plane, keeps its height and still points down.
    change([&] {
        family->setWorkPlaneBased(false);
        family->markAtomTouched(AtomType::FamilyParamsChanged);
    });
    EXPECT_FALSE(lamp->isWorkPlaneBasedInst());
    expectAt(lamp, {1, 2, 2.5}, {0, 0, -1});
}

}  // namespace
