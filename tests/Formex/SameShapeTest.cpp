/*
 * Checks which motions carry one group of solids onto another. Each solid is turned into a
 * GeometryData, and compareAndShrinkTrfRange narrows a TrfRange from all motions to those that fit
 * every pair. The tests then ask whether the range contains the motion that was really applied and
 * excludes others. As a comparison shrinks the range it is given, each one starts with a fresh
 * range. The last two tests check how ranges combine with the placement of instances, and what a
 * solid keeps when its owner lets go of it.
 */
#include "Formex/GeometryData.h"
#include "Formex/GeometryOwner.h"
#include "Formex/TrfRange.h"
#include "Samples.h"

namespace {
// The turn is about an axis through the origin and comes before the shift.
Trf turned(const XYZ& axis, double angle, const XYZ& shift) {
    Trf turn;
    turn.setToRotation(axis, angle);
    return Trf::translation(shift) * turn;
}
OwnerArr<GeometryData> dataOf(std::initializer_list<const Geometry*> solids) {
    OwnerArr<GeometryData> datas;
    for (const Geometry* solid : solids)
        datas.append(Owner<GeometryData>(new GeometryData(*solid)));
    return datas;
}
// An L with unequal legs and a chamfered end. It has no symmetry and differs from its mirror image.
Owner<Geometry> handedSolid() {
    Owner<Geometry> solid(new Geometry);
    EXPECT_EQ(extrudeLoops(solid.get(),
                           loops(makePolygon({{0, 0, 0}, {4, 0, 0}, {4, 1, 0}, {1, 1, 0}, {1, 2, 0}, {0, 2, 0}}, 1)),
                           {0, 0, 1}, 0, 1),
              0);
    // Cuts off the side the normal points to, where x + z > 4.5: a wedge at the end of the long
    // leg, from (4, 0.5) to (3.5, 1) in x and z.
    EXPECT_EQ(trimByPlane(solid.get(), Plane({1, 0, 1}, {3.5, 0, 1})), 0);
    return solid;
}
Owner<Geometry> column(const XYZ& center) {
    Owner<Geometry> solid(new Geometry);
    EXPECT_EQ(extrudeLoops(solid.get(), loops(circle(center, 0.5, 1)), {0, 0, 1}, center.z, center.z + 3), 0);
    return solid;
}
}  // namespace

TEST(SameShape, OnlyRigidMotionsMatchEqualSolids) {
    Trf mirror;
    mirror.setMirrorTrf({}, {1, 0, 0});
    const Trf move = turned({1, 2, 3}, 0.8, {30, -4, 5});
    // Only other is moved by trf; solid stays where it was made. A box is its own mirror image, so
    // it must match even after a mirroring, though by a different motion than trf. The box of 1 x
    // 1 x 6 has the same volume of 6 as the one of 1 x 2 x 3.
    struct Case {
        const char* name;
        Owner<Geometry> solid, other;
        Trf trf;
        bool isSame;
    } cases[] = {
        {"moved and turned", handedSolid(), handedSolid(), move, true},
        {"mirrored", handedSolid(), handedSolid(), move * mirror, false},
        {"mirrored box", box({0, 0, 0}, {1, 2, 3}), box({0, 0, 0}, {1, 2, 3}), move * mirror, true},
        {"a little longer", box({0, 0, 0}, {1, 2, 3}), box({0, 0, 0}, {1, 2, 3.001}), move, false},
        {"other sides, same volume", box({0, 0, 0}, {1, 2, 3}), box({0, 0, 0}, {1, 1, 6}), move, false},
        {"round", column({2, 3, 0}), column({2, 3, 0}), move, true},
    };
    for (Case& test : cases) {
        SCOPED_TRACE(test.name);
        ASSERT_EQ(test.other->transform(test.trf), 0);
        TrfRange range;
        EXPECT_EQ(GeometryData::compareAndShrinkTrfRange(dataOf({test.solid.get()}), dataOf({test.other.get()}), range,
                                                         true, true),
                  test.isSame);
        // A failed comparison may leave the range empty or as it was, but not with some motions in
        // it.
        EXPECT_EQ(range.isEmpty() || range.holdsAll(), !test.isSame);
        // Leaves out the mirrored box, whose trf is no rigid motion. For the round column this
        // also shows that a free turn about its axis does not allow a shift sideways.
        if (test.isSame && test.trf == move) {
            EXPECT_TRUE(range.contains(move));
            EXPECT_FALSE(range.contains(move * Trf::translation({0.01, 0, 0})));
        }
    }
    EXPECT_FALSE(GeometryData(Geometry()).isValid());
}

// Each column can be rotated about its own axis, but together with the box only one motion is possible.
TEST(SameShape, SeveralSolidsMustMatchWithOneMotion) {
    Owner<Geometry> first = column({0, 0, 0}), second = column({5, 0, 0}), cube = box({7, 7, 0}, {8, 8, 1});
    const Trf move = turned({0, 0, 1}, 0.3, {1, 2, 3});
    // Taken before the solids are moved, so it describes their old places.
    const auto here = dataOf({first.get(), second.get(), cube.get()});
    for (Geometry* solid : {first.get(), second.get(), cube.get()})
        solid->transform(move);
    TrfRange alone, pair, all;
    EXPECT_TRUE(
        GeometryData::compareAndShrinkTrfRange(here, dataOf({first.get(), second.get(), cube.get()}), all, true, true));
    EXPECT_TRUE(all.contains(move));
    EXPECT_FALSE(all.contains(Trf()));
    ASSERT_EQ(all.invert_(), 0);
    EXPECT_TRUE(all.contains(move.invert()));
    // Each solid still has the right shape, but the raised cube needs another motion than the
    // columns. No single motion is left, and the flag must tell this from a difference in shape.
    cube->transform(Trf::translation({0, 0, 0.1}));
    bool onlyPlaceDiffers = false;
    EXPECT_FALSE(GeometryData::compareAndShrinkTrfRange(here, dataOf({first.get(), second.get(), cube.get()}), pair,
                                                        true, true, &onlyPlaceDiffers));
    EXPECT_TRUE(onlyPlaceDiffers);
}

// Turned upside down, its circles have the same centres but different sizes.
TEST(SameShape, ASteppedShaftDoesNotMatchUpsideDown) {
    Owner<Geometry> shaft(new Geometry), thin(new Geometry);
    ASSERT_EQ(extrudeLoops(shaft.get(), loops(circle({}, 0.5, 1)), {0, 0, 1}, 0, 2), 0);
    ASSERT_EQ(extrudeLoops(thin.get(), loops(circle({}, 0.4, 1)), {0, 0, 1}, 2, 4), 0);
    ASSERT_EQ(booleanSolidsAbsorbSecondOperand(shaft.get(), std::move(thin), BooleanOperation::Union), 0);
    TrfRange range;
    EXPECT_TRUE(
        GeometryData::compareAndShrinkTrfRange(dataOf({shaft.get()}), dataOf({shaft.get()}), range, true, true));
    EXPECT_TRUE(range.contains(turned({0, 0, 1}, 1, {})));
    // A half turn about x and a shift by 4 map z to 4 - z. This puts the end with radius 0.5 where
    // the one with radius 0.4 was.
    EXPECT_FALSE(range.contains(turned({1, 0, 0}, pi, {0, 0, 4})));
}

// Tiny differences in the shape of each solid must not prevent a match, however far they are from the origin.
TEST(SameShape, DistantSolidsMatchDespiteTinyDifferences) {
    OwnerArr<Geometry> here, there;
    for (int i = 0; i < 3; ++i) {
        // Tilts one side of the first solid by 1e-7 over a length of 1. A rotation taken from that
        // side alone would shift points about 6400 from the origin by 6.4e-4, far more than the
        // difference itself.
        const double x = 5000 + 3 * i, y = 4000, off = 1e-7 * (i + 1);
        here.append(box({x, y, 0}, {x + 1, y + 2, 3}));
        Owner<Geometry> solid(new Geometry);
        ASSERT_EQ(extrudeLoops(
                      solid.get(),
                      loops(makePolygon({{x, y, 0}, {x + 1, y + off, 0}, {x + 1 - off, y + 2, 0}, {x, y + 2, 0}}, 11)),
                      {0, 0, 1}, 0, 3),
                  0);
        there.append(std::move(solid));
    }
    TrfRange range;
    EXPECT_TRUE(GeometryData::compareAndShrinkTrfRange(dataOf({here[0], here[1], here[2]}),
                                                       dataOf({there[0], there[1], there[2]}), range, true, true));
}

TEST(SameShape, TypeSymmetriesApplyBetweenInstances) {
    const Trf here = turned({0, 0, 1}, 1, {5, 0, 0}), there = turned({1, 0, 0}, 2, {0, 7, 0}),
              half = turned({0, 0, 1}, pi, {});
    TrfRange range;
    range.setToTrf_(half);
    // The symmetry is given in the coordinates of the type. To lead from one instance to the
    // other, it goes back through here, applies the symmetry and goes on through there.
    range.concatSymmetryAndInstTrfs_(here, here.invert(), there);
    EXPECT_TRUE(range.contains(there * half * here.invert()));
    range.setEmpty();
    // Here the symmetry is any turn about z, so an arbitrary angle such as 0.77 has to be found in
    // the result.
    range.addWithFreeTurn(Trf(), {0, 0, 0}, {0, 0, 1});
    range.concatSymmetryAndInstTrfs_(here, here.invert(), there);
    EXPECT_TRUE(range.contains(there * turned({0, 0, 1}, 0.77, {}) * here.invert()));
}

TEST(SameShape, AReleasedSolidKeepsItsIds) {
    GeometryOwner owner(Owner<Geometry>(new Geometry), Owner<GeomGenerator>(new LocalGeomGenerator));
    ASSERT_EQ(extrudeLoops(owner.get(), loops(rectangle(0, 0, 1, 1)), {0, 0, 1}, 0, 1), 0);
    Owner<Geometry> solid = owner.release();
    EXPECT_TRUE(solid->getFaceWithTag(1));
    // The generator belonged to the owner, so the released solid must not point to it any more.
    EXPECT_FALSE(solid->getGenerator());
}
