// Doors open their walls and go with them.
#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Family/FamilyWorld.h"

#include <gtest/gtest.h>

namespace {

// Checks that a door cuts its opening out of the wall that hosts it, moves with that wall and
// closes the opening when it leaves. The fixture builds a door type and a level, then gives the
// type a rectangular opening. Walls are added first and doors placed on them by the wall's id. The
// tests compare wall volumes before and after, so the opening is measured by the material it
// removes.
struct WallInsertTest : testing::Test, FamilyWorld {
    FamilySymbol* type = nullptr;
    const Level* level = nullptr;

    WallInsertTest() {
        change([&] {
            family->setFamilyCategoryId(OST_Doors);
            family->addDummyRefId(ElementId(5), ElementId());
            family->addDummyRefTypeId(FamHost::Wall);
            type = add(family->createSymbol());
            type->setName("900 x 2100");
            type->setActive(true, &doc);
            level = Level::create(&doc, ElementId(), ElementId(), XYZ(0, 1, 0), XYZ(0, 0, 0), XYZ(1, 0, 0), "Level", 1.0, false);
        });
        change([&] {  // the family is empty: its type gets its opening from here, after it was made
            Owner<CurveLoop> opening(new CurveLoop);
            // The opening is 0.9 wide, centred on the door's origin, and 2.1 high from the floor.
            // The index wraps round in the loop below, so the fourth line ends at the first corner
            // and the loop is closed.
            const XYZ corners[] = {{-0.45, 0, 0}, {0.45, 0, 0}, {0.45, 0, 2.1}, {-0.45, 0, 2.1}};
            for (int i = 0; i < 4; ++i)
                opening->append(Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 4])));
            type->addCut(std::move(opening), XYZ(0, 1, 0), 0);
        });
    }
    VWall* addWall(XYZ from, XYZ to) {
        VWall* wall = nullptr;
        change([&] {
            const ElementId wallType = add(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId();
            // The reference is added for the first wall alone. Later walls get types of their own
            // that the door was not made for.
            if (type->getNumRefs() == 0)
                type->getRefsForWrite()->append(new FamilyElemRef(wallType));  // made for walls of this type
            wall = makeNewWall(WallClass::Basic, &doc, GLine(from, to), wallType, level->getId(), 3.0);
        });
        return wall;
    }
    FamilyInstance* place(XYZ at, const VWall* wall) {
        FamilyInstance* instance = nullptr;
        change([&] {
            instance = FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, wall->getId());
            doc.addElement(instance);
        });
        return instance;
    }
};

TEST_F(WallInsertTest, ADoorOpensItsWallAndGoesWithIt) {
    VWall* wall = addWall({0, 0, 0}, {10, 0, 0});
    const double whole = wall->getGeometry()->computeVolume();
    const FamilyInstance* door = place({4, 0, 0}, wall);
    // The missing volume is width times height times wall thickness: 0.9 x 2.1 x 0.3 = 0.567.
    EXPECT_NEAR(whole - wall->getGeometry()->computeVolume(), 0.567, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(door->getTrf().getOrigin(), XYZ(4, 0, 0)));
    const XYZ step(0, 2, 0);
    change([&] { wall->move(step.data(), nullptr); });
    EXPECT_TRUE(vecAlmostEqual(door->getTrf().getOrigin(), XYZ(4, 2, 0)));
    EXPECT_NEAR(whole - wall->getGeometry()->computeVolume(), 0.567, 1e-9);
    // Two steps are undone, the move of the wall and then the placing of the door, which gives
    // back the full volume.
    ASSERT_TRUE(undo());
    ASSERT_TRUE(undo());
    EXPECT_NEAR(wall->getGeometry()->computeVolume(), whole, 1e-9);
}

TEST_F(WallInsertTest, ADoorThatChangesItsWallClosesTheOldOne) {
    VWall* first = addWall({0, 0, 0}, {10, 0, 0});
    VWall* second = addWall({0, 5, 0}, {10, 5, 0});
    // addWall gave the second wall its own type. It is switched to the first wall's type, which
    // the door refers to, before the door changes over.
    change([&] { second->changeTypeIdInternal(first->getTypeId(), nullptr, true); });
    FamilyInstance* door = place({4, 0, 0}, first);
    // Both walls have the same length, height and type, so the untouched second wall also gives
    // the volume expected of the first once its opening is closed.
    const double whole = second->getGeometry()->computeVolume();
    // The number is the place along the new wall. That wall starts at (0, 5, 0) and runs along x,
    // so 7 puts the door at (7, 5, 0).
    change([&] { door->changeHost(second->getId(), 7.0); });
    EXPECT_NEAR(first->getGeometry()->computeVolume(), whole, 1e-9);
    EXPECT_NEAR(whole - second->getGeometry()->computeVolume(), 0.567, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(door->getTrf().getOrigin(), XYZ(7, 5, 0)));
}

}  // namespace
