// Footings keep their distance from the wall that they were placed beside.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Kernova/World.h"

namespace {

// Draws a small foundation family, places a footing at a distance of 2 from a wall and moves the
// wall twice by 0.5, expecting the footing to move along each time. The wall has to exist before
// the footing, which gets no reference to it when it is created.
TEST_F(World, AFootingFollowsTheWallThatItWasPlacedBeside) {
    Level* level = nullptr;
    ElementId layers, type;
    const auto addWall = [&](double y) {
        VWall* wall = nullptr;
        change([&] {
            wall = makeNewWall(WallClass::Basic, &doc, GLine({0, y, 0}, {10, y, 0}), layers, level->getId(), 3);
        });
        return wall;
    };
    change([&] {
        initStyleSettings(&doc, UnitSystem::Metric);
        doc.setOwnerFamilyId(ElementId());
        level = addLevel(0);
        layers = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
        auto* family = draw(new Family(&doc));
        family->setFamilyCategoryId(OST_StructuralFoundation);
        {
            // The block ends the life of `content` after the two reference planes, before the
            // symbol is created.
            const FamIdSetter content(&doc, family->getId());
            addPlane(1, 0.5)->setReferenceName(FamilyPredefRef::Back);
            addPlane(1, -0.5)->setReferenceName(FamilyPredefRef::Front);
        }
        type = draw(family->createSymbol())->getId();
    });
    VWall* wall = addWall(0);
    FamilyInstance* footing = nullptr;
    change([&] {
        XYZ at(5, -2, 0);
        footing = draw(FamilyInstance::create(&doc, at.data(), type, nullptr, ElementId(), level->getId()));
    });
    const XYZ way(0, 0.5, 0);
    change([&] { wall->move(way.data(), nullptr); });
    EXPECT_NEAR(footing->getTrf().getOrigin().y, -1.5, 1e-9);
    // At y -2.5 this wall is 1 away from the footing at -1.5, while the first wall, now at 0.5, is
    // 2 away. The footing must still follow the first one, so the next move takes it to -1.
    const VWall* nearer = addWall(-2.5);
    EXPECT_TRUE(nearer);
    change([&] { wall->move(way.data(), nullptr); });
    EXPECT_NEAR(footing->getTrf().getOrigin().y, -1, 1e-9);
}

}  // namespace
