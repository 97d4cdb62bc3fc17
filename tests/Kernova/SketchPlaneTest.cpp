#include "World.h"

TEST_F(World, SketchPlaneIsReusedOnlyForTheSameReferenceAndFrame) {
    change([&] {
        const Level* level = addLevel(3);
        const ElementId there = addSketchPlane(level)->getId();
        const auto choose = [&](const Trf& turn) {
            const Trf frame = level->getFrame() * turn;
            Owner<SketchPlane> candidate(new SketchPlane(&doc, newOnDatumPlaneRef(level), ElementId(), &frame));
            const SketchPlane* offered = candidate.get();
            const ElementId chosen = chooseSketchPlane(&doc, 1, ElementId(), candidate);
            EXPECT_EQ(bool(candidate), doc.getElement(chosen) != offered);  // what was not taken stays ours
            return chosen;
        };
        EXPECT_EQ(choose(Trf()), there);
        Trf quarter, over;
        quarter.setToRotation({0, 0, 1}, std::acos(0.0));
        over.setToRotation({1, 0, 0}, std::acos(-1.0));
        const ElementId turned = choose(quarter), reversed = choose(over);
        EXPECT_NE(turned, there);
        EXPECT_NE(reversed, there);
        EXPECT_NE(reversed, turned);
        EXPECT_EQ(choose(quarter), turned);
    });
}

TEST_F(World, SketchPlaneStaysWhenItsLevelGoes) {
    Level* level = nullptr;
    SketchPlane* plane = nullptr;
    change([&] {
        level = addLevel(3);
        plane = addSketchPlane(level);
    });
    change([&] { doc.deleteElementAndChildren(level->getId()); });
    ASSERT_EQ(doc.getElement(plane->getId()), plane);
    EXPECT_TRUE(plane->planeRefCanMoveAlongNorm_());
    EXPECT_DOUBLE_EQ(plane->getOrigin().z, 3);
}
