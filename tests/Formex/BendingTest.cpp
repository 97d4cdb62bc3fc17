/*
 * Checks that solids, points, surfaces and graphic nodes follow when a straight line is turned
 * into another line or an arc. The tests build a GeometryBender from the line, the target curve
 * and a transform of the section, then map points, bend a solid in place or send graphics through
 * GBendVisitor. Results are compared with volumes and positions from plain geometry: a section
 * centred on the line keeps its area times the length of the curve. Where bending is refused, the
 * solid must give the same text before and after.
 */
#include "Formex/Cylinder.h"
#include "Formex/GeomHistComputer.h"
#include "Formex/GeometryBender.h"
#include "Formex/SolidQueries.h"
#include "Pictal/GBendVisitor.h"
#include "Pictal/GFilter.h"
#include "Pictal/GPolyCurve.h"
#include "Pictal/GPolyLine.h"
#include "Pictal/GPolyMesh.h"
#include "Samples.h"

namespace {
// As long as kBow, so bending one to the other keeps the length along the centre and with it the
// volume of a centred section.
const GLine kUpright({0, 0, 0}, {0, 0, 10});
const GArc kBow({10, 0, 0}, {-1, 0, 0}, {0, 0, 1}, 10, 0, 1);  // length 10, starts upwards at the origin

// 1 x 2 x 10 about the vertical axis, with a bore along it.
Owner<Geometry> boredPrism(GeomGenerator* generator) {
    Owner<Geometry> solid(new Geometry);
    solid->setGenerator(generator);
    // Both loops go into one extrusion, the circle as a hole, so the volume is 10 * (2 - pi / 16),
    // about 18.0365.
    EXPECT_EQ(extrudeLoops(solid.get(), loops(rectangle(-0.5, -1, 0.5, 1), circle({}, 0.25, 20)), {0, 0, 1}, 0, 10), 0);
    return solid;
}
// The straight prism gives 7: four sides, two ends and the bore. Bent to an arc, two sides become
// cylinders and still count, but the bore drops out, which leaves 6.
int countPlanesAndCylinders(const Geometry& solid) {
    int count = 0;
    for (int i = 0; i < solid.getNumFaces(); ++i)
        count += solid.getFace(i)->isPlanar() || asKindOf<Cylinder>(solid.getFace(i)->getSurface());
    return count;
}
}  // namespace

TEST(Bending, APrismFollowsALineOrAnArc) {
    struct Case {
        const char* name;
        Owner<GCurve> curve;
        // Section area times length of the curve, as in 14 * 1.80365 = 25.2511. In an arc the
        // outer half gains what the inner half loses, so 18.0365 stays.
        double volume;
        int planesAndCylinders;
        XYZ top;  // expected position of the upper end's centre
    } cases[] = {
        {"stretched", GLine({0, 0, 0}, {0, 0, 14}).copy(), 25.2511, 7, {0, 0, 14}},
        {"laid down", GLine({1, 1, 1}, {5, 1, 1}).copy(), 4 * (2 - pi / 16), 7, {5, 1, 1}},
        {"bent", kBow.copy(), 18.0365, 6, {10 - 10 * std::cos(1), 0, 10 * std::sin(1)}},
        {"bent the other way",
         GArc({-10, 0, 0}, {1, 0, 0}, {0, 0, 1}, 10, 0, 1).copy(),
         18.0365,
         6,
         {10 * std::cos(1) - 10, 0, 10 * std::sin(1)}},
        {"bent over its broad side",
         GArc({0, 10, 0}, {0, -1, 0}, {0, 0, 1}, 10, 0, 1).copy(),
         18.0365,
         6,
         {0, 10 - 10 * std::cos(1), 10 * std::sin(1)}},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        LocalGeomGenerator generator;
        Owner<Geometry> solid = boredPrism(&generator);
        // Taken before the bend, because the solid is changed in place and its face ids have to
        // survive that.
        const std::vector<int> ids = idsOf(*solid);
        // Starts as a failure, so the check below passes only if the constructor reports its
        // success.
        Err err = Err_Failure;
        const GeometryBender bender(kUpright, *test.curve, Trf(), solid->getEpsCntrl(), &err);
        ASSERT_EQ(err, 0);
        ASSERT_EQ(bender.bendGeometry(solid.get()), 0);
        EXPECT_NEAR(solid->computeVolume(), test.volume, 1e-4);
        EXPECT_TRUE(solid->validate());
        EXPECT_EQ(countPlanesAndCylinders(*solid), test.planesAndCylinders);  // a bent bore is neither of them
        EXPECT_EQ(idsOf(*solid), ids);
        XYZ top;
        ASSERT_EQ(bender.mapPoint({0, 0, 10}, &top), 0);
        EXPECT_TRUE(vecAlmostEqual(top, test.top));
    }
}

// A beam rotated about its axis is bent over another side: the transform moves that side to the axis of the arc.
TEST(Bending, TheTransformRotatesTheSection) {
    const GLine line({-5, 0, 0}, {5, 0, 0});
    const GArc level({0, 10, 0}, {0, -1, 0}, {1, 0, 0}, 10, 0, 1);  // begins along x, in the xy plane
    Trf turn;
    turn.setToRotation({1, 0, 0}, pi / 2);  // y becomes z
    const GeometryBender bender(line, level, turn);
    XYZ mapped;
    // The start of the line goes to the start of the arc, which is the origin. The offset of 1
    // along y is turned to z.
    ASSERT_EQ(bender.mapPoint({-5, 1, 0}, &mapped), 0);
    EXPECT_TRUE(vecAlmostEqual(mapped, {0, 0, 1}));
    // The turn takes z to -y, away from the centre of the arc, so the point ends at radius 11: the
    // end of the arc plus a tenth of the radius vector.
    ASSERT_EQ(bender.mapPoint({5, 0, 1}, &mapped), 0);  // now on the outer side
    EXPECT_TRUE(vecAlmostEqual(mapped, level.getEnd(1) + (level.getEnd(1) - level.getCenter()) / 10));
    Trf section;
    // The point is off the line by 3 in y and z. Its place along the line, here the end, decides
    // which tangent is expected.
    ASSERT_EQ(bender.getSectionTrfAtPnt({5, 3, 3}, &section), 0);
    EXPECT_TRUE(vecAlmostEqual(section.mapVector({1, 0, 0}), level.getTangent(1)));
    Owner<Surface> bent;
    ASSERT_EQ(bender.bendSurface(Plane({0, 1, 0}, XYZ(0, 2, 0)), &bent), 0);
    ASSERT_TRUE(asKindOf<Plane>(bent.get()));  // perpendicular to the axis, it stays planar
    EXPECT_NEAR(asKindOf<Plane>(bent.get())->getOrigin().z, 2, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(asKindOf<Plane>(bent.get())->getNorm(), {0, 0, 1}));  // with the same orientation
}

TEST(Bending, ANotchKeepsItsPlaceAlongTheCurve) {
    for (bool isBent : {false, true}) {
        Owner<Geometry> solid = boredPrism(nullptr);
        // Takes x from 0.3 to 0.5 over the full width of 2 and a height of 1, which is 0.4. The
        // bore has a radius of 0.25 and isn't touched.
        ASSERT_EQ(
            booleanSolidsAbsorbSecondOperand(solid.get(), box({0.3, -2, 5}, {2, 2, 6}), BooleanOperation::Difference),
            0);
        // Stretched to twice the length between 0 and 6; the rest keeps its length.
        const GArc bow({12, 0, 0}, {-1, 0, 0}, {0, 0, 1}, 12, 0, 1);
        const GLine line({0, 0, 0}, {0, 0, 12});
        // The cast gives both branches the common type GCurve, so that the curve is passed by
        // reference.
        const GeometryBender bender(GLine({0, 0, 0}, {0, 0, 6}), isBent ? static_cast<const GCurve&>(bow) : line,
                                    Trf());
        // The lower 6 become 12 and the 4 above them follow the end of the curve, which makes 16.
        // The notch lies between 5 and 6, so its height doubles to 2.
        ASSERT_EQ(bender.bendGeometry(solid.get()), 0);
        // On the arc, the centre of the notch is 0.4 nearer to the axis.
        EXPECT_NEAR(solid->computeVolume(), 16 * (2 - pi / 16) - 2 * 0.4 * (isBent ? 11.6 / 12 : 1), 1e-6);
    }
}

// Everything here is beyond the end of the line: a hole across it, a slanted top, and a region with a pattern.
TEST(Bending, AnyShapeIsAllowedBeyondTheBend) {
    Owner<Geometry> solid = box({-0.5, -1, 0}, {0.5, 1, 10}), bore(new Geometry);
    ASSERT_EQ(extrudeLoops(bore.get(), loops(circle({}, 0.3, 40)), {0, 0, 1}, -2, 2), 0);
    // The bore was extruded along z. This lays it along x at height 8, above the end of the line
    // at 6.
    bore->transform(Trf({0, 1, 0}, {0, 0, 1}, {1, 0, 0}, {0, 0, 8}));
    ASSERT_EQ(booleanSolidsCopySecondOperand(solid.get(), *bore, BooleanOperation::Difference), 0);
    // The top now slopes from 9.75 at y = -1 to 9.25 at y = 1.
    ASSERT_EQ(trimByPlane(solid.get(), Plane(XYZ(0, 1, 4).unit(), {0, 0, 9.5})), 0);
    Face* side = nullptr;
    for (int i = 0; i < solid->getNumFaces(); ++i)
        if (Face* face = solid->getFace(i); face->isPlanar() && face->getNormal({}).y > 0.9)
            side = face;
    ASSERT_TRUE(side);
    Owner<CurveLoop> outline = circle({}, 0.2, 1);
    // Lays the circle in the side face, around height 7. The x axis is reversed so that the frame
    // stays right-handed with its z axis along the face normal.
    outline->transform(Trf({-1, 0, 0}, {0, 0, 1}, {0, 1, 0}, {0, 1, 7}));
    Geometry paint;
    side->acquireOneFaceRegion(paint.addFace(Plane({0, 1, 0}, XYZ(0, 1, 7)), *outline)->copy());
    const XYZ origin(0, 1, 7);
    side->getFillingForWrite()->placeFaceHatching(&origin, nullptr, 1, false, nullptr, ElementId(5), 0, false);

    const double before = solid->computeVolume();
    ASSERT_EQ(GeometryBender(GLine({0, 0, 0}, {0, 0, 6}), GLine({0, 0, 0}, {0, 0, 9}), Trf()).bendGeometry(solid.get()),
              0);
    // The lower part grows by 3 over a section of 1 x 2. What lies above is only moved up by 3.
    EXPECT_NEAR(solid->computeVolume(), before + 3 * 2, 1e-6);
    // The centre of the hole went from 8 to 11, so there is material at its old place.
    EXPECT_EQ(classifyPointInSolid(*solid, {0, 0, 11}), 0);
    EXPECT_EQ(classifyPointInSolid(*solid, {0, 0, 8}), 1);
    // The pointer was fetched before the bend, so the solid has to keep its face objects and
    // change them.
    EXPECT_TRUE(asKindOf<Face>(side->getRegion(0))->isPntWithinFace({0, 1, 10}, 1e-9));
    EXPECT_NEAR(side->getFilling()->getOrigin()->z, 10, 1e-9);

    // If the line extends into the hole, that would no longer be circular.
    const std::string text = textOf(*solid);
    // The hole reaches from 10.7 to 11.3 by now. A line ending at 11 would stretch its lower half
    // by 12 / 11 and only move the upper half.
    EXPECT_NE(
        GeometryBender(GLine({0, 0, 0}, {0, 0, 11}), GLine({0, 0, 0}, {0, 0, 12}), Trf()).bendGeometry(solid.get()), 0);
    EXPECT_EQ(textOf(*solid), text);
}

TEST(Bending, SolidsThatCannotBeBentAreUnchanged) {
    const GeometryBender bender(kUpright, kBow, Trf());
    // The wide box reaches x = 11, past the axis of the arc at x = 10, where material would be
    // turned inside out.
    Owner<Geometry> slanted = boredPrism(nullptr), wide = box({-1, -1, 0}, {11, 1, 10});
    // This cut runs from height 7.5 to 8.5, within the bent length, so the slanted face can't
    // simply move along.
    ASSERT_EQ(trimByPlane(slanted.get(), Plane({1, 0, 1}, {0, 0, 8})), 0);
    for (Geometry* solid : {slanted.get(), wide.get()}) {
        const std::string before = textOf(*solid);
        EXPECT_NE(bender.bendGeometry(solid), 0);
        EXPECT_EQ(textOf(*solid), before);
    }
    Err err = Err_Success;
    // The arc leaves the origin along y, across the upright line. The constructor reports this
    // through err, and a later bend with the same object has to fail as well.
    const GeometryBender askew(kUpright, GArc({10, 0, 0}, {-1, 0, 0}, {0, 1, 0}, 10, 0, 1), Trf(), TessEpsCntrl(),
                               &err);
    EXPECT_NE(err, 0);
    EXPECT_NE(askew.bendGeometry(slanted.get()), 0);
}

TEST(Bending, BendingUsesTheGivenFaceHistories) {
    // Passes on the histories recorded by another generator, each as its three numbers. It keeps a
    // reference, so that generator must outlive it.
    struct FromOther : GeomHistComputer {
        const GeomGenerator& other;
        explicit FromOther(const GeomGenerator& generator) : other(generator) {}
        Err computeKeys(int type, int id, Arr<int>* keys) const override {
            FaceHist history;
            if (type != Face || !other.getFaceHistForId(id, &history))
                return Err_NotApplicable;
            *keys = {history[0], history[1], history[2]};
            return Err_Success;
        }
    };
    LocalGeomGenerator first, second;
    Owner<Geometry> source = boredPrism(&first);
    Geometry bent(*source);
    bent.setGenerator(&second);
    const FromOther histories(first);
    // The ids in the copy come from the first generator. Afterwards the second one must have the
    // history of face 3 under the same number.
    ASSERT_EQ(GeometryBender(kUpright, kBow, Trf()).bendGeometry(&bent, &histories), 0);
    FaceHist history;
    ASSERT_TRUE(first.getFaceHistForId(3, &history));
    EXPECT_EQ(second.getFaceId(history), 3);
}

TEST(Bending, GraphicsAreBentAsAWhole) {
    GGroup group;
    group.attachSubNode(boredPrism(nullptr));
    group.attachSubNode(Owner<GNode>(new GLine({1, 0, 0}, {1, 0, 10})));
    group.attachSubNode(Owner<GNode>(new GLine({0, 0, 5}, {1, 0, 5})));
    group.getSubNode(1)->setTag(7);
    const GeometryBender bender(kUpright, kBow, Trf());
    Owner<GNode> bent = GBendVisitor(bender).bend(&group);
    ASSERT_TRUE(bent);
    ASSERT_EQ(bent->numSubNodes(), 3);
    EXPECT_NEAR(asKindOf<Geometry>(bent->getSubNode(0))->computeVolume(), 18.0365, 1e-4);
    const auto* arc = asKindOf<GArc>(bent->getSubNode(1));
    ASSERT_TRUE(arc);
    // The line was 1 nearer to the axis than the centre line, so the radius is 10 - 1. The cross
    // line runs along a radius and stays straight.
    EXPECT_NEAR(arc->getRadius(), 9, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(arc->getEnd(0), {1, 0, 0}));
    EXPECT_EQ(arc->getTag(), 7);
    EXPECT_NEAR(asKindOf<GLine>(bent->getSubNode(2))->approxLength(), 1, 1e-9);
    group.attachSubNode(Owner<GNode>(new GLine({0, 0, 5}, {1, 0, 6})));  // would become an unsupported kind of curve
    // One child that can't be bent makes the whole result null, instead of a group without it.
    EXPECT_FALSE(GBendVisitor(bender).bend(&group));
}

TEST(Bending, PolylinesMeshesAndFiltersAreBentToo) {
    GFilter filter;
    filter.addCondition(Owner<GCondition>(new GConditionDir(FilterConditionType::SameSense, {1, 0, 0})));
    filter.attachSubNode(Owner<GNode>(new GPolyLine(Arr<XYZ>{{1, 0, 0}, {1, 0, 10}, {0, 0, 10}})));
    filter.attachSubNode(Owner<GNode>(new GPolyMesh(Arr<XYZ>{{0, 0, 0}, {0, 1, 0}, {0, 0, 10}}, Arr<int>{0, 1, 2})));
    Trf turn;  // the beam is on its other side: its x axis points up, along the axis of the arc
    turn.setToRotation({0, 0, 1}, pi / 2);
    const GeometryBender bender(kUpright, kBow, turn);
    Owner<GNode> bent = GBendVisitor(bender).bend(&filter);
    ASSERT_TRUE(bent);
    EXPECT_TRUE(vecAlmostEqual(asKindOf<GConditionDir>(asKindOf<GFilter>(bent.get())->getCondition(0))->getDirection(),
                               {0, 1, 0}));
    const auto* line = asKindOf<GPolyCurve>(bent->getSubNode(0));
    ASSERT_TRUE(line);
    // The turn puts the offset of 1 along the axis of the arc, so the long part stays at radius 10
    // and the sum is 10 + 1. Without the turn it would be 9 + 1.
    EXPECT_NEAR(line->approxLength(), 11, 1e-3);
    EXPECT_TRUE(vecAlmostEqual(line->getEnd(1), kBow.getEnd(1)));
    const auto* mesh = asKindOf<GPolyMesh>(bent->getSubNode(1));
    ASSERT_TRUE(mesh);
    EXPECT_TRUE(vecAlmostEqual(mesh->getPoints()[2], kBow.getEnd(1)));
}
