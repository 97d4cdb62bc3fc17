// Lamps on round walls, whose faces aren't planar.
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/PointCarriers.h"
#include "Kernova/Forms/SweepElem.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Pictal/GArc.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/OldDocument.h"

namespace {

// A quarter circle of radius 10 about the origin, and a lamp on its inner side.
struct RoundFaceTest : FurnishedProject {
    VWall* wall = nullptr;
    FamilyInstance* lamp = nullptr;

    // The wall is made in a change of its own, before the family is added, so the lamp is placed
    // on a wall that an earlier change has finished.
    RoundFaceTest() {
        change([&] {
            const GArc line({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, M_PI / 2);
            wall = makeNewWall(WallClass::Basic, &doc, line, addLayers(0.5), floor->getId(), 3);
        });
        const ElementType* type = addSocketFamily();
        // The point (1, 9.7) is about 9.751 from the origin, at an angle of about 1.47 on an arc
        // that ends at 1.57. The lamp thus hangs near the far end of the wall, and the angles in
        // the shortening test depend on this.
        change([&] { lamp = asKindOf<FamilyInstance>(Drawing::place(type, {1, 9.7, 1}, wall)); });
    }
};

TEST_F(RoundFaceTest, ALampStaysPutWhenItsWallIsDeleted) {
    ASSERT_TRUE(lamp && lamp->getPointOnFaceDriver());
    const XYZ at = lamp->getTrf().getOrigin();
    // Failures left from the setup would otherwise be counted with the one expected from the
    // deletion.
    doc.getFailures()->clearShown();
    EXPECT_EQ(change([&] { doc.deleteElementAndChildren(wall->getId()); }), Err_Success);
    expectAt(lamp, at);
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].elements.contains(lamp->getId()));
    // Without a host, the lamp must follow the whole vector instead of being held to a face.
    EXPECT_EQ(change([&] { move(lamp, {1, 0, 0}); }), Err_Success);
    expectAt(lamp, at + XYZ(1, 0, 0));
}

// Also after changing the height, and for copies.
TEST_F(RoundFaceTest, LampsStandUprightOnBothSidesOfRoundWalls) {
    FamilySymbol* type = lamp->getMasterFamilySymbol();
    change([&] { type->getSymbolFamily()->addDummyRefTypeId(FamHost::WorkPlane); });
    // The radii lie 0.3 to either side of the wall's line at 10, so each picks a different face.
    for (const double radius : {9.7, 10.3}) {
        FamilyInstance *hung = nullptr, *copy = nullptr;
        // Since 0.36 + 0.64 = 1, the point is exactly at the given radius: 9.7 gives (5.82, 7.76).
        change([&] { hung = asKindOf<FamilyInstance>(Drawing::place(type, {radius * 0.6, radius * 0.8, 1}, wall)); });
        ASSERT_TRUE(hung) << reason;
        EXPECT_NEAR(hung->getTrf().getY().z, 1, 1e-9) << radius;
        const DoubleParameterValue two(2);
        EXPECT_EQ(change([&] { hung->setParameterValue(INSTANCE_ELEVATION_PARAM, &two); }), Err_Success);
        EXPECT_NEAR(hung->getTrf().getOrigin().z, 2, 1e-9) << radius;
        EXPECT_NEAR(hung->getTrf().getY().z, 1, 1e-9) << radius;
        change([&] {
            kvo::Map<ElementId, ElementId> copies;
            EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {hung->getId()}, &copies), Err_Success);
            copy = doc.getElementAs<FamilyInstance>(copies[hung->getId()]);
        });
        ASSERT_TRUE(copy);
        EXPECT_NEAR(copy->getTrf().getY().z, 1, 1e-9) << radius;
    }
}

// Only its group may flip the lamp.
TEST_F(RoundFaceTest, PointsAndGroupedLampsAreMirroredWithTheWall) {
    Pick side;
    PointOnFaceRef point;
    ASSERT_TRUE(wall->convertGeomRefToPick(GeomRef(wall->getId(), wall->getSideFaceId(0, true)), &side));
    ASSERT_EQ(point.setDataXYZ(&doc, side, {1, 9.7, 1}), Err_Success);
    Trf before, after, mirror;
    // Mirroring at x = 20 turns x into 40 - x, so (1, 9.7, 1) becomes (39, 9.7, 1). The point
    // comes first here and the normal second; the Plane below takes them the other way round.
    mirror.setMirrorTrf({20, 0, 0}, {1, 0, 0});
    point.evaluate(&doc, &before);
    const XYZ at = lamp->getTrf().getOrigin();
    change([&] { ElementGroup::create(&doc, {lamp->getId()}, "Lamps"); });
    // Just the wall is passed, so the lamp and the point can reach their new places only by
    // following it.
    EXPECT_EQ(change([&] { mirrorElements(&doc, {wall->getId()}, Plane({1, 0, 0}, {20, 0, 0})); }), Err_Success);
    expectAt(lamp, mirror.mapPoint(at));
    ASSERT_EQ(point.evaluate(&doc, &after), Err_Success);
    EXPECT_LT(vecDist(after.getOrigin(), mirror.mapPoint(before.getOrigin())), 1e-9);
}

TEST_F(RoundFaceTest, ShorteningAWallPastItsLampNeedsConfirmation) {
    ASSERT_TRUE(lamp);
    const auto shorten = [&](double angle) {
        // The angle is captured by value because the returned function runs after this call has
        // ended.
        return [this, angle] {
            Owner<GCurve> line(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, angle));
            EXPECT_EQ(wall->getCurveDriverForWrite()->setCurve(wall, std::move(line), true, true), Err_Success);
        };
    };
    // The id is kept because the lamp itself can't be asked for it once it is deleted.
    const ElementId id = lamp->getId();
    EXPECT_EQ(change(shorten(1.54)), Err_Success);
    // The lamp at about 1.47 fits on a wall ending at 1.54 but not on one ending at 1. Setting the
    // curve still succeeds inside the change; it is the change as a whole that is refused.
    EXPECT_NE(change(shorten(1)), Err_Success);
    EXPECT_EQ(World::changeIn(&doc, shorten(1), true), Err_Success);
    EXPECT_FALSE(doc.getElement(id));
}

// At the pole, the face has no direction of its own.
TEST_F(RoundFaceTest, ALampOnTopOfADomeRotatesWithIt) {
    const FamilySymbol* type = addFamily("Dome", OST_Furniture, [&](Family*) {
        const SketchPlane *foot = addSketchPlane(addLevel(0)), *front = addSketchPlane(addPlane(1, 0));
        auto *path = draw(new VarSketch(&doc, foot->getId())), *profile = draw(new VarSketch(&doc, front->getId()));
        path->addCurve(Owner<GCurve>(new GArc(GArc::circle({}, {0, 0, 1}, 1))));
        // The arc and the two lines close a quarter disc from (2, 0, 0) over (0, 0, 2) to the
        // origin. Swept about the z axis, it becomes a half ball with its pole at (0, 0, 2).
        profile->addCurve(Owner<GCurve>(new GArc({}, {1, 0, 0}, {0, 0, 1}, 2, 0, M_PI / 2)));
        profile->addCurve(Owner<GCurve>(new GLine({0, 0, 2}, {})));
        profile->addCurve(Owner<GCurve>(new GLine({}, {2, 0, 0})));
        EXPECT_TRUE(SweepElem::create(&doc, path, profile));
    });
    const FamilyInstance *dome = nullptr, *top = nullptr;
    const auto rotate = [&](ADocument* in) {
        EXPECT_EQ(World::changeIn(in,
                                  [&] {
                                      rotateElements(in, {dome->getId()}, GLine({}, {0, 0, 1}), M_PI / 2);
                                  }),
                  Err_Success);
    };
    change([&] { dome = asKindOf<FamilyInstance>(Drawing::place(type, {})); });
    // The dome is turned before it gets its lamp, so that an angle measured from the model's axes
    // differs from one measured from the dome's.
    rotate(&doc);
    change([&] { top = asKindOf<FamilyInstance>(Drawing::place(lamp->getMasterFamilySymbol(), {0, 0, 2}, dome)); });
    ASSERT_TRUE(top) << reason;
    const XYZ before = top->getTrf().getX();

    // Older versions measured its angle from the model's axes.
    OldDocument old(doc, OldDocument::kLastNumber);
    FileDamage::rewrite(old.file.path, top->getId(), [](std::string text) {
        // The key with its quotes and colon has 9 characters, so this is where the value starts.
        const size_t at = text.find("\"m_turn\":") + 9;
        return text.replace(at, FileDamage::findEnd(text, at) - at, "0");
    });
    for (ADocument* in : {&doc, old.open()}) {
        const auto* there = in->getElementAs<FamilyInstance>(top->getId());
        EXPECT_LT(vecDist(there->getTrf().getX(), before), 1e-9);
        rotate(in);
        // The cross product with z is a quarter turn: (1, 0, 0) becomes (0, 1, 0).
        EXPECT_LT(vecDist(there->getTrf().getX(), vecCross({0, 0, 1}, before)), 1e-9);
    }
}

}  // namespace
