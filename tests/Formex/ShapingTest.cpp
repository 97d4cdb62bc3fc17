/*
 * Builds solids by sweeping, extruding, thickening and extending, and compares them with volumes
 * known from geometry. For a sweep that is the area of the section times the length of its
 * centroid's path. The helpers path and section supply the input: createSweptSolid takes the index
 * of a path curve and a parameter on it, and the section has to be drawn at exactly that place. A
 * generator is attached before a solid is built wherever ids are checked. The later tests split
 * and merge faces, shoot rays and measure distances, and several make sure that a call that fails
 * leaves its solid unchanged.
 */
#include "Formex/CurveTools.h"
#include "Formex/Cylinder.h"
#include "Formex/FaceTools.h"
#include "Formex/SolidQueries.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GEllipse.h"
#include "Pictal/GNurbSpline.h"
#include "Samples.h"

#include <set>

namespace {
// The curves are copied and must be given end to end. They are tagged 100, 101 and so on, and
// these tags identify the curve in the history of a swept face.
template <class... Curves>
CurveLoop path(const Curves&... curves) {
    CurveLoop loop;
    int tag = 100;
    (loop.append(curves.copy()), ...);
    for (GCurve* curve : loop)
        curve->setTag(tag++);
    return loop;
}
// A 1 x 2 section perpendicular to the x axis.
OwnerArr<CurveLoop> section(double x) {
    // Centred on the x axis, with an area of 2, so the volume of a sweep is twice the length of
    // its path.
    return loops(makePolygon({{x, -0.5, -1}, {x, 0.5, -1}, {x, 0.5, 1}, {x, -0.5, 1}}, 1));
}
// Finds an end by its centre, which for these solids lies at x only on the end itself: the sides
// of a beam from 0 to 10 have theirs at 5. The result is null if no face is there.
Face* endAt(const Geometry& solid, double x) {
    for (int i = 0; i < solid.getNumFaces(); ++i)
        if (XYZ p; !solid.getFace(i)->evaluateAtCenterOfEnvelope(&p) && std::fabs(p.x - x) < 1e-9)
            return solid.getFace(i);
    return nullptr;
}
}  // namespace

TEST(Shaping, SweepsFollowBendsAndCorners) {
    // The first path is 5 + 2.5 * pi + 5 = 17.854 long, which gives 35.708. Each curve adds four
    // sides and the solid has two ends: 3 * 4 + 2 = 14 faces. In the last case the second line has
    // the length of (0, 3, 4), which is 5.
    struct Case {
        const char* name;
        CurveLoop path;
        double volume;
        int faces;
    } cases[] = {
        {"line, arc, line",
         path(GLine({0, 0, 0}, {5, 0, 0}), GArc({5, 5, 0}, {0, -1, 0}, {1, 0, 0}, 5, 0, pi / 2),
              GLine({10, 5, 0}, {10, 10, 0})),
         35.7080, 14},
        {"corner", path(GLine({0, 0, 0}, {5, 0, 0}), GLine({5, 0, 0}, {5, 5, 0})), 20, 10},
        {"corner in space", path(GLine({0, 0, 0}, {5, 0, 0}), GLine({5, 0, 0}, {5, 3, 4})), 20, 10},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        LocalGeomGenerator generator;
        Geometry solid;
        solid.setGenerator(&generator);
        // A line's parameter is its length, so 2 on curve 0 is x = 2, where the section is drawn.
        // It is swept from there to both ends of the path.
        ASSERT_EQ(createSweptSolid(&solid, test.path, 0, 2, section(2)), 0);
        EXPECT_NEAR(solid.computeVolume(), test.volume, 1e-4);
        EXPECT_EQ(solid.getNumFaces(), test.faces);
        EXPECT_EQ(generator.getFaceId(FaceHist(FaceHistoryKind::SweepCap, 1)), 1);
        // Side 3 of the section along the second curve of the path. Ids 0 and 1 belong to the
        // ends, so the sides start at 2.
        EXPECT_GE(generator.getFaceId(FaceHist(FaceHistoryKind::SweepSide, 3, 101)), 2);
    }
    Geometry solid;
    OwnerArr<CurveLoop> round = loops(circle({0, 0, 0}, 0.5, 1));
    Trf upright;
    // The circle is drawn about z and has to face along x, the direction of the path.
    upright.setToRotation({0, 1, 0}, pi / 2);
    round[0]->transform(upright);
    ASSERT_EQ(createSweptSolid(&solid, cases[1].path, 0, 0, round), 0);
    EXPECT_NEAR(solid.computeVolume(), 10 * pi / 4, 1e-6);
    Geometry pipe;
    ASSERT_EQ(createSweptSolid(&pipe, cases[0].path, 0, 0, round), 0);
    EXPECT_NEAR(pipe.computeVolume(), (10 + 2.5 * pi) * pi / 4, 1e-6);
    OwnerArr<Geometry> bodies;
    // The straight parts and the bend must be joined into one body, not just touch.
    pipe.getComponents(&bodies);
    EXPECT_EQ(bodies.size(), 1);
    // The plane x + y = 10 also contains the centre of the bend (5, 5), so it cuts the pipe
    // squarely and leaves exactly half of its length.
    ASSERT_EQ(trimByPlane(&pipe, Plane({1, 1, 0}, {10, 0, 0})), 0);  // through the middle of the bend
    EXPECT_NEAR(pipe.computeVolume(), (5 + 1.25 * pi) * pi / 4, 1e-6);
    Geometry tight;
    // The bend's radius of 0.2 is smaller than the 0.5 that the section reaches inwards, so the
    // solid would fold into itself. The call must fail and leave no faces behind.
    EXPECT_NE(createSweptSolid(&tight, path(GArc({0, 0.2, 0}, {0, -1, 0}, {1, 0, 0}, 0.2, 0, 1)), 0, 0, section(0)), 0);
    EXPECT_EQ(tight.getNumFaces(), 0);
}

// At an inclined plane, one side of the end loses as much as the other gains, except for the bend.
TEST(Shaping, SweepsCanEndAtPlanes) {
    // An angle of 1 on a radius of 10 is a length of 10, so the arc has the same volume of 20 as
    // the straight line.
    const GArc bend({0, 10, 0}, {0, -1, 0}, {1, 0, 0}, 10, 0, 1);
    const XYZ end = bend.getEnd(1);
    // The plane cuts the centre line at point, and the length up to there gives the volume. The
    // tolerance is wide for arcs with an inclined end, where gain and loss don't quite balance.
    struct Case {
        const char* name;
        CurveLoop path;
        XYZ normal, point;
        double volume, eps;
    } cases[] = {
        {"line, upright", path(GLine({0, 0, 0}, {10, 0, 0})), {1, 0.5, 0}, {10, 0, 0}, 20, 1e-9},
        {"line, shorter", path(GLine({0, 0, 0}, {10, 0, 0})), {1, 0.5, 0}, {9, 0, 0}, 18, 1e-9},
        {"arc, square", path(bend), bend.getTangent(1), end, 20, 1e-6},
        {"arc, aslant", path(bend), {1, 0, 0}, end, 20, 0.2},
        {"line and arc", path(GLine({-5, 0, 0}, {0, 0, 0}), bend), {1, 0, 0}, end, 30, 0.2},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        LocalGeomGenerator generator;
        Geometry solid;
        solid.setGenerator(&generator);
        const Plane plane(test.normal, test.point);
        // The section has to stand at the start of the path, which is x = -5 in the last case.
        const double start = test.path.getCurve(0)->getEnd(0).x;
        ASSERT_EQ(createSweptSolid(&solid, test.path, 0, test.path.getCurve(0)->getEndParam(0), section(start), nullptr,
                                   &plane),
                  0);
        EXPECT_NEAR(solid.computeVolume(), test.volume, test.eps);
        EXPECT_TRUE(solid.validate());
        ASSERT_TRUE(solid.getFaceWithTag(1));
        EXPECT_TRUE(vecsAreParallel(solid.getFaceWithTag(1)->getNormal(end), test.normal) == 1);
        EXPECT_EQ(solid.getNumFaces(), 2 + 4 * test.path.getNumCurves());
    }
}

// The end extends to the near side of the surface.
TEST(Shaping, SweepsCanEndAtCurvedSurfaces) {
    // The near side of this cylinder is at x = 10.5 on the axis and recedes to both sides of it.
    // Over the section's width of 1 the mean is 10.5168, which times 2 gives 21.0335.
    const Cylinder column({13, 0, 0}, {0, 0, 1}, 2.5);
    const GArc bend({0, 10, 0}, {0, -1, 0}, {1, 0, 0}, 10, 0, 1);
    // With the cosine of 45 degrees as the middle weight, the spline is an exact quarter circle.
    // Its radius of 5 gives a length of 2.5 * pi and a volume of 5 * pi.
    const double w = std::sqrt(0.5);
    const GNurbSpline quarter(2, {{0, 0, 0}, {5, 0, 0}, {5, 5, 0}}, {1, w, 1}, {0, 0, 0, 1, 1, 1});
    // For the arc, the cylinder's centre lies one radius of 2 beyond the end in the direction of
    // the path. The surface just touches that end, so the volume stays close to 20.
    struct Case {
        const char* name;
        CurveLoop path;
        Owner<Surface> end;
        double volume, eps;
    } cases[] = {
        {"line to column", path(GLine({0, 0, 0}, {10, 0, 0})), column.copy(), 21.0335, 1e-4},
        {"arc to column", path(bend), Cylinder(bend.getEnd(1) + 2 * bend.getTangent(1), {0, 0, 1}, 2).copy(), 20, 0.2},
        {"spline to plane", path(quarter), Plane({0, 1, 0}, {5, 5, 0}).copy(), 5 * pi, 1e-2}};
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        LocalGeomGenerator generator;
        Geometry solid;
        solid.setGenerator(&generator);
        ASSERT_EQ(createSweptSolid(&solid, test.path, 0, test.path.getCurve(0)->getEndParam(0), section(0), nullptr,
                                   test.end.get()),
                  0);
        EXPECT_NEAR(solid.computeVolume(), test.volume, test.eps);
        EXPECT_TRUE(solid.validate());
        ASSERT_TRUE(solid.getFaceWithTag(1));
        // The new end must lie on the curved surface itself, not on a plane that approximates it.
        EXPECT_EQ(solid.getFaceWithTag(1)->getSurface()->surfaceType(), test.end->surfaceType());
    }
}

// Mouldings round a frame, a racetrack and discs. Each has the length of its centre line and no ends.
TEST(Shaping, SweepsCanFormClosedRings) {
    // The two semicircles join the straight sides of the racetrack. The right one goes up from (5,
    // 0) to (5, 10), the left one down from (-5, 10) to (-5, 0).
    const GArc left({-5, 5, 0}, {0, 1, 0}, {-1, 0, 0}, 5, 0, pi), right({5, 5, 0}, {0, -1, 0}, {1, 0, 0}, 5, 0, pi);
    const GEllipse oval({0, 5, 0}, {0, -1, 0}, {1, 0, 0}, 5, 8, 0, 2 * pi);
    struct Case {
        const char* name;
        CurveLoop path;
        double length, eps;
    } cases[] = {
        {"frame",
         path(GLine({-5, 0, 0}, {5, 0, 0}), GLine({5, 0, 0}, {5, 8, 0}), GLine({5, 8, 0}, {-5, 8, 0}),
              GLine({-5, 8, 0}, {-5, 0, 0})),
         36, 1e-6},
        {"racetrack", path(GLine({-5, 0, 0}, {5, 0, 0}), right, GLine({5, 10, 0}, {-5, 10, 0}), left), 20 + 10 * pi,
         1e-5},
        {"disc", path(GArc({0, 5, 0}, {0, -1, 0}, {1, 0, 0}, 5, 0, 2 * pi)), 10 * pi, 1e-5},
        {"oval", path(oval), oval.exactLengthSlowlyComputed(), 1e-2},
    };
    OwnerArr<CurveLoop> round = loops(circle({0, 0, 0}, 0.5, 1));
    Trf upright;
    upright.setToRotation({0, 1, 0}, pi / 2);
    round[0]->transform(upright);
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        const GCurve& first = *test.path.getCurve(0);
        // The lines start at x = -5, so the parameter 5 is the middle of the first side. The arc
        // and the ellipse start at the origin already. The section is drawn at x = 0 in all cases.
        const double start = first.curveType() == CurveType::Line ? 5 : first.getEndParam(0);  // x = 0
        LocalGeomGenerator generator;
        Geometry solid, pipe;
        solid.setGenerator(&generator);
        ASSERT_EQ(createSweptSolid(&solid, test.path, 0, start, section(0)), 0);
        EXPECT_NEAR(solid.computeVolume(), 2 * test.length, test.eps);
        EXPECT_TRUE(solid.validate());
        // A closed path has no end faces, only four sides for each curve.
        EXPECT_EQ(solid.getNumFaces(), 4 * test.path.getNumCurves());
        // Every path is symmetric about x = 0, so this leaves half of the volume: half of 2 *
        // length.
        ASSERT_EQ(trimByPlane(&solid, Plane({1, 0, 0}, {})), 0);
        EXPECT_NEAR(solid.computeVolume(), test.length, test.eps);
        // The round pipe is tried only on paths of lines and arcs, so the oval stops here.
        if (first.curveType() != CurveType::Line && first.curveType() != CurveType::Arc)
            continue;
        ASSERT_EQ(createSweptSolid(&pipe, test.path, 0, start, round), 0);
        EXPECT_NEAR(pipe.computeVolume(), test.length * pi / 4, test.eps);
        ASSERT_EQ(trimByPlane(&pipe, Plane({1, 0, 0}, {})), 0);
        EXPECT_NEAR(pipe.computeVolume(), test.length * pi / 8, test.eps);
    }
}

// A profile rotated about one of its own sides leaves no hole: balls, cones and sections of them. The path is a circle
// of radius 1 about z.
TEST(Shaping, ProfilesMayTouchTheAxis) {
    const double w = std::sqrt(0.5);
    // The volumes are those of known bodies or come from the area of the profile and the path of
    // its centroid. For the bowl, the triangle has an area of 1 and its centroid is 1 from the
    // axis, hence 2 * pi * 1 * 1. The side on the axis produces no face, so the column has three.
    struct Case {
        const char* name;
        CurveLoop profile;  // x: distance from the axis, y: height
        double volume;      // of a full rotation
        int faces;
    } cases[] = {
        {"column",
         path(GLine({0, 0, 0}, {2, 0, 0}), GLine({2, 0, 0}, {2, 3, 0}), GLine({2, 3, 0}, {0, 3, 0}),
              GLine({0, 3, 0}, {0, 0, 0})),
         12 * pi, 3},
        {"cone", path(GLine({0, 0, 0}, {2, 0, 0}), GLine({2, 0, 0}, {0, 3, 0}), GLine({0, 3, 0}, {0, 0, 0})), 4 * pi,
         2},
        {"ball", path(GArc({0, 0, 0}, {0, -1, 0}, {1, 0, 0}, 2, 0, pi), GLine({0, 2, 0}, {0, -2, 0})), 32 * pi / 3, 2},
        {"dome",
         path(GLine({0, 0, 0}, {2, 0, 0}), GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 2, 0, pi / 2),
              GLine({0, 2, 0}, {0, 0, 0})),
         16 * pi / 3, 2},
        {"rounded edge",
         path(GLine({0, 0, 0}, {2, 0, 0}), GArc({2, 1, 0}, {1, 0, 0}, {0, 1, 0}, 1, -pi / 2, pi / 2),
              GLine({2, 2, 0}, {0, 2, 0}), GLine({0, 2, 0}, {0, 0, 0})),
         8 * pi + 2 * pi * pi + 4 * pi / 3, 3},
        {"bowl", path(GLine({0, 0, 0}, {2, 2, 0}), GLine({2, 2, 0}, {1, 2, 0}), GLine({1, 2, 0}, {0, 0, 0})),
         2 * pi * 1 * 1, 3},
        {"vase",
         path(GNurbSpline(2, {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}}, {1, w, 1}, {0, 0, 0, 1, 1, 1}),
              GLine({2, 2, 0}, {0, 2, 0}), GLine({0, 2, 0}, {0, 0, 0})),
         16 * pi / 3, 2},
        {"lemon",
         path(GArc({-1, 0, 0}, {0.5, -std::sqrt(0.75), 0}, {std::sqrt(0.75), 0.5, 0}, 2, 0, 2 * pi / 3),
              GLine({0, std::sqrt(3), 0}, {0, -std::sqrt(3), 0})),
         pi * (6 * std::sqrt(3) - 8 * pi / 3), 2},
    };
    for (Case& test : cases)
        for (const double angle : {2 * pi, 0.5 * pi, 1.5 * pi}) {
            SCOPED_TRACE(testing::Message() << test.name << ", " << angle);
            const bool isWhole = angle == 2 * pi;
            LocalGeomGenerator generator;
            Geometry solid;
            solid.setGenerator(&generator);
            // Stands the profile upright: its y becomes z, the axis of the rotation.
            Owner<CurveLoop> profile = test.profile.transformLoop(Trf({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {}));
            ASSERT_EQ(createSweptSolid(&solid, path(GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 1, 0, angle)), 0, 0,
                                       loops(std::move(profile))),
                      0);
            const double volume = test.volume * angle / (2 * pi);
            AString reason;
            EXPECT_TRUE(solid.validate({}, &reason)) << reason.c_str();
            EXPECT_NEAR(solid.computeVolume(), volume, 1e-6 * volume);
            const bool hasOneSide = test.profile.getNumCurves() == 2;  // in two halves if it runs all the way round
            // A part of a rotation has two end faces more. A profile with a single curve beside
            // the axis gives two halves in a full turn but one side otherwise, so the ball has 2
            // faces when whole and 2 + 2 - 1 = 3 when not.
            EXPECT_EQ(solid.getNumFaces(), isWhole ? test.faces : test.faces + 2 - hasOneSide);
            const std::string text = textOf(solid);
            // Reading the text and writing it again must reproduce it, including the faces that
            // end in a point on the axis.
            EXPECT_EQ(textOf(*ObjectReader::readSingle<Geometry>(text)), text);
            // Cut through the axis and at an angle: two halves add up to the whole.
            for (const XYZ& normal : {XYZ(1, 0, 0), XYZ(0.3, 0.2, 1), XYZ(0, 0, 1), XYZ(-1, 0.5, 0.1)}) {
                SCOPED_TRACE(testing::Message() << normal.x << " " << normal.y << " " << normal.z);
                Geometry above(solid), below(solid);
                // The two steep planes pass through the origin, the flatter ones cut at height 1.
                const XYZ point(0, 0, normal.x == 1 || normal.x == -1 ? 0 : 1);
                // The side that the normal points to is removed, so the negative normal keeps the
                // upper part.
                EXPECT_EQ(trimByPlane(&above, Plane(-normal.unit(), point)), 0);
                EXPECT_EQ(trimByPlane(&below, Plane(normal.unit(), point)), 0);
                EXPECT_NEAR(above.computeVolume() + below.computeVolume(), volume, 2e-6 * volume);
            }
        }
}

// Swept round a whole circle, the sides of these shapes are bounded by circles only.
TEST(Shaping, TurnedShapesHaveTheRightVolumeAndSize) {
    // The size is twice the largest distance from the axis in x and y. For the rounded edge the
    // arc reaches 2 + 1 = 3, hence 6. The pointed dome is half of the lemon above, and the oval
    // ring has an area of pi / 2 at a distance of 3, which gives 3 * pi * pi.
    const struct {
        const char* name;
        CurveLoop profile;  // x: distance from the axis, y: height
        double volume;
        XYZ size;
    } cases[] = {
        {"dome",
         path(GLine({0, 0, 0}, {2, 0, 0}), GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 2, 0, pi / 2),
              GLine({0, 2, 0}, {0, 0, 0})),
         16 * pi / 3,
         {4, 4, 2}},
        {"rounded edge",
         path(GLine({0, 0, 0}, {2, 0, 0}), GArc({2, 1, 0}, {1, 0, 0}, {0, 1, 0}, 1, -pi / 2, pi / 2),
              GLine({2, 2, 0}, {0, 2, 0}), GLine({0, 2, 0}, {0, 0, 0})),
         8 * pi + 2 * pi * pi + 4 * pi / 3,
         {6, 6, 2}},
        {"pointed dome",
         path(GLine({0, 0, 0}, {1, 0, 0}), GArc({-1, 0, 0}, {1, 0, 0}, {0, 1, 0}, 2, 0, pi / 3),
              GLine({0, std::sqrt(3), 0}, {0, 0, 0})),
         pi * (3 * std::sqrt(3) - 4 * pi / 3),
         {2, 2, std::sqrt(3)}},
        {"oval dome",
         path(GLine({0, 0, 0}, {2, 0, 0}), GEllipse({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 2, 1, 0, pi / 2),
              GLine({0, 1, 0}, {0, 0, 0})),
         8 * pi / 3,
         {4, 4, 1}},
        {"oval ring", path(GEllipse({3, 0, 0}, {1, 0, 0}, {0, 1, 0}, 1, 0.5, 0, 2 * pi)), 3 * pi * pi, {8, 8, 1}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        Geometry solid;
        ASSERT_EQ(createSweptSolid(&solid, path(GArc::circle({}, {0, 0, 1}, 1)), 0, 0,
                                   loops(test.profile.transformLoop(Trf({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {})))),
                  0);
        EXPECT_NEAR(solid.computeVolume(), test.volume, 1e-5 * test.volume);
        // If a side is bounded by circles only, its edges may miss the widest point: the oval ring
        // reaches x = 4 between them or at a single one. The box must include the surface itself.
        Outline box;
        solid.addToBBox(&box);
        EXPECT_LT(vecDist(box.getSize(), test.size), 1e-4);
    }
}

// There, the parameters of the surface don't define a normal.
TEST(Shaping, TheTopsOfDomesAndConesFaceUp) {
    // These curves already lie in the xz plane, so unlike the profiles above they need no
    // transform.
    const GNurbSpline round(2, {{2, 0, 0}, {2, 0, 1}, {0, 0, 1}}, {}, {0, 0, 0, 1, 1, 1});
    const GLine base({0, 0, 0}, {2, 0, 0}), slope({2, 0, 0}, {0, 0, 1}), axis({0, 0, 1}, {0, 0, 0});
    for (const CurveLoop& profile : {path(base, round, axis), path(base, slope, axis)}) {
        Geometry solid;
        ASSERT_EQ(createSweptSolid(&solid, path(GArc::circle({}, {0, 0, 1}, 1)), 0, 0, loops(profile.copy())), 0);
        for (int i = 0; i < solid.getNumFaces(); ++i)
            if (const Face* face = solid.getFace(i); !face->isPlanar()) {
                EXPECT_LT(vecDist(face->getNormal({0, 0, 1}), {0, 0, 1}), 1e-6);
                // The cone's normal beside its tip is slanted and differs from z by about 0.46.
                // The test demands that a point this close to the tip is treated like the tip.
                EXPECT_LT(vecDist(face->getNormal({0.0005, 0, 1}), {0, 0, 1}), 1e-3);  // slightly above the surface
            }
    }
}

// A spline in the shape of an arc has a known volume. One that winds through space only has to produce a closed solid.
TEST(Shaping, SweepsFollowSplines) {
    const double w = std::sqrt(0.5);
    // An exact quarter circle of radius 5, so this path has the length and the number of faces of
    // the one with a real arc in the first test.
    const GNurbSpline quarter(2, {{5, 0, 0}, {10, 0, 0}, {10, 5, 0}}, {1, w, 1}, {0, 0, 0, 1, 1, 1});
    // The first two control points lie along x, so the spline continues the line before it without
    // a corner.
    const GNurbSpline winding(3, {{5, 0, 0}, {8, 0, 0}, {10, 2, 4}, {12, 5, 0}}, {}, {0, 0, 0, 0, 1, 1, 1, 1});
    LocalGeomGenerator generator;
    Geometry solid;
    solid.setGenerator(&generator);
    const CurveLoop bend = path(GLine({0, 0, 0}, {5, 0, 0}), quarter, GLine({10, 5, 0}, {10, 10, 0}));
    ASSERT_EQ(createSweptSolid(&solid, bend, 0, 2, section(2)), 0);
    EXPECT_NEAR(solid.computeVolume(), 35.7080, 1e-3);
    EXPECT_EQ(solid.getNumFaces(), 14);
    EXPECT_EQ(generator.getFaceId(FaceHist(FaceHistoryKind::SweepCap, 1)), 1);
    XYZ end;
    // The end with id 1 is the one at the end of the path, not at its start.
    ASSERT_EQ(solid.getFaceWithTag(1)->evaluateAtCenterOfEnvelope(&end), 0);
    EXPECT_TRUE(vecAlmostEqual(end, {10, 10, 0}, 1e-5));
    EXPECT_GE(generator.getFaceId(FaceHist(FaceHistoryKind::SweepSide, 3, 101)), 2);

    Geometry twisted;
    ASSERT_EQ(createSweptSolid(&twisted, path(GLine({0, 0, 0}, {5, 0, 0}), winding), 0, 2, section(2)), 0);
    EXPECT_NEAR(twisted.computeVolume(), 2 * (5 + winding.exactLengthSlowlyComputed()), 1e-2);

    Geometry tight;
    // The same kind of quarter circle with a radius of 0.2, too tight for a section that reaches
    // 0.5 to the side.
    const GNurbSpline sharp(2, {{5, 0, 0}, {5.2, 0, 0}, {5.2, 0.2, 0}}, {1, w, 1}, {0, 0, 0, 1, 1, 1});
    EXPECT_NE(createSweptSolid(&tight, path(GLine({0, 0, 0}, {5, 0, 0}), sharp), 0, 2, section(2)), 0);
    EXPECT_FALSE(tight.hasFaces());
}

TEST(Shaping, ABeamIsExtendedOrTrimmedToASurface) {
    // A slanted plane adds on one side what it takes away on the other, so only its place on the
    // axis counts: 10.5 * 2 = 21. The column gives the same volume as in the sweep that ends at
    // it.
    struct Case {
        const char* name;
        Owner<Surface> target;
        double volume;
    } cases[] = {{"slanted plane", Owner<Surface>(new Plane({1, 0.4, 0.2}, {10.5, 0, 0})), 21},
                 {"round column", Owner<Surface>(new Cylinder({13, 0, 0}, {0, 0, 1}, 2.5)), 21.0335},
                 {"shortened", Owner<Surface>(new Plane({1, 0, 0}, {4, 0, 0})), 8}};
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        LocalGeomGenerator generator;
        Geometry beam;
        beam.setGenerator(&generator);
        ASSERT_EQ(createSweptSolid(&beam, path(GLine({0, 0, 0}, {10, 0, 0})), 0, 0, section(0)), 0);
        Face* end = beam.getFaceWithTag(1);
        Arr<Face*> newFaces;
        // Replaces the end with one on the target, moving the sides along. The other faces must
        // keep their ids, as is checked below.
        ASSERT_EQ(SewShell(&beam, *test.target, {end}, &newFaces), 0);
        EXPECT_NEAR(beam.computeVolume(), test.volume, 1e-4);
        EXPECT_TRUE(beam.validate());
        ASSERT_EQ(newFaces.size(), 1);
        for (int id : {0, 2, 3, 4, 5})
            EXPECT_TRUE(beam.getFaceWithTag(id));
        // The replaced face is inactive but still exists, and its old centre at x = 10 can be read
        // until removeFace.
        EXPECT_FALSE(end->isActive());
        XYZ old;
        ASSERT_EQ(end->evaluateAtCenterOfEnvelope(&old), 0);
        EXPECT_NEAR(old.x, 10, 1e-9);
        const std::string text = textOf(beam);
        // The inactive face is refused with an error and a report. Claiming the report here shows
        // that it was made.
        EXPECT_EQ(SewShell(&beam, *test.target, {end}, &newFaces), 5);  // it is no longer an end face
        EXPECT_TRUE(claimReport("Bad input to SewShell"));
        beam.removeFace(end);
        // Neither the refused call nor the removal of the inactive face may alter what is written
        // for the solid.
        EXPECT_EQ(textOf(beam), text);
    }
}

TEST(Shaping, EndFacesOfDifferentSolidsHaveDifferentIds) {
    // The beams get their ids from one generator, while the new ends are named by the other. Only
    // the latter has to tell beams and ends apart.
    LocalGeomGenerator generator, step;
    Owner<Geometry> beams[] = {box({0, -1, -1}, {10, 1, 1}, &generator, 11),
                               box({0, 4, -1}, {10, 6, 1}, &generator, 21)};
    std::set<int> ids[2];
    for (std::set<int>& found : ids)  // recreating them must produce the same ids
        for (const Owner<Geometry>& beam : beams)
            for (double at : {0.0, 10.0}) {
                // Works on a copy, so that the second round starts from the same beams as the
                // first.
                Geometry made(*beam);
                made.setGenerator(&step);
                Arr<Face*> newFaces;
                ASSERT_EQ(SewShell(&made, Plane({1, 0.2, 0}, {at, 0, 0}), {endAt(made, at)}, &newFaces), 0);
                ASSERT_EQ(newFaces.size(), 1);
                found.insert(newFaces[0]->getTag());
            }
    // Two beams with two ends each give four different ids, and the second round has to find these
    // same four again.
    EXPECT_EQ(ids[0].size(), 4u);
    EXPECT_EQ(ids[0], ids[1]);
}

TEST(Shaping, ABeamEndsInTheCornerOfTwoWalls) {
    LocalGeomGenerator generator;
    // The walls form a step: for y above 0 the beam meets one at x = 12, below 0 the other at x =
    // 14.
    Owner<Geometry> beam = box({0, -1, -1}, {10, 1, 1}, &generator), corner = box({12, 0, -5}, {20, 9, 5});
    ASSERT_EQ(booleanSolidsAbsorbSecondOperand(corner.get(), box({14, -9, -5}, {20, 1, 5}), BooleanOperation::Union),
              0);
    Arr<const Face*> target;
    for (int i = 0; i < corner->getNumFaces(); ++i) {
        const Face* face = corner->getFace(i);
        XYZ p;
        face->evaluateAtCenterOfEnvelope(&p);
        XYZ normal = face->getNormal(p);
        // Picks the two walls that face the beam and the short face at y = 0 that joins them.
        // Without the last one, the stepped end would have a gap.
        if ((normal.x < -0.9 && p.x < 15) || (normal.y < -0.9 && std::fabs(p.y) < 1e-9))
            target.push_back(face);
    }
    ASSERT_EQ(target.size(), 3);
    Arr<Face*> newFaces;
    ASSERT_EQ(SewShell(beam.get(), target, {endAt(*beam, 10)}, &newFaces), 0);
    // Each half of the beam has a section of 1 x 2, and one is 12 long, the other 14.
    EXPECT_NEAR(beam->computeVolume(), 2 * 12 + 2 * 14, 1e-6);
    EXPECT_TRUE(beam->validate());
    EXPECT_EQ(newFaces.size(), 3);
}

TEST(Shaping, FacesCanBeThickenedOffsetAndClosed) {
    LocalGeomGenerator generator;
    Geometry plate;
    plate.setGenerator(&generator);
    Face* face = plate.addFace(Plane(), loops(rectangle(0, 0, 4, 3), circle({1, 1, 0}, 0.5, 30)));
    ASSERT_TRUE(face);
    const double area = 12 - pi / 4;
    Geometry slab;
    slab.setGenerator(&generator);
    // From 0.5 below the face to 1.5 above it makes a thickness of 2, and the hole goes through
    // all of it.
    ASSERT_EQ(thickenFace(&slab, *face, -0.5, 1.5), 0);
    EXPECT_NEAR(slab.computeVolume(), 2 * area, 1e-9);
    EXPECT_TRUE(slab.validate());
    // Moving the end from x = 4 to 5 adds a piece of 1 x 3 to the area.
    ASSERT_EQ(offsetFaces(&slab, {endAt(slab, 4)}, 1), 0);
    EXPECT_NEAR(slab.computeVolume(), 2 * (area + 3), 1e-9);
    // The slab is 5 long, so moving its end back by 7 would pass the other end. The call must fail
    // and keep the volume.
    EXPECT_NE(offsetFaces(&slab, {endAt(slab, 5)}, -7), 0);
    EXPECT_NEAR(slab.computeVolume(), 2 * (area + 3), 1e-9);

    const EdgeHist edges[] = {{44, 0}, {44, 1}, {44, 2}, {44, 3}};
    Geometry block;
    block.setGenerator(&generator);
    Face* bottom =
        makeFaceForEnvelope(&block, Plane({0, 0, 1}, {0, 0, 2}), Envelope({0, 0}, {2, 3}), FaceHist(85, -1), edges);
    ASSERT_TRUE(bottom);
    const int id = bottom->getTag();
    // The face becomes the bottom of the block. Its normal pointed up along the extrusion and has
    // to be reversed to point out of the solid.
    ASSERT_EQ(extrudeOpenShell(&block, {0, 0, 1}, 4), 0);
    EXPECT_NEAR(block.computeVolume(), 24, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(block.getFaceWithTag(id)->getNormal({}), {0, 0, -1}));
    // A mirroring reverses the sense of rotation in the plane. The face must still have a positive
    // area and an outer loop, and extrude to the same volume.
    Plane mirrored({0, 0, 1}, {0, 0, 2});
    Trf mirror;
    mirror.setMirrorTrf({}, {1, 0, 0});
    mirrored.transform(mirror);
    Geometry shell;
    bottom = makeFaceForEnvelope(&shell, mirrored, Envelope({0, 0}, {2, 3}), FaceHist(85, -1), edges);
    EXPECT_NEAR(bottom->getArea(), 6, 1e-9);
    EXPECT_TRUE(bottom->getFirstLoop()->isOuter());
    ASSERT_EQ(extrudeOpenShell(&shell, {0, 0, 1}, 4), 0);
    EXPECT_NEAR(shell.computeVolume(), 24, 1e-9);

    Geometry walls;
    // The path is open and gets no ends: two walls of 5 x 3 make an area of 30. Their normals
    // point to the right of the path seen from above, so the wall along x faces -y.
    ASSERT_EQ(
        extrudeShellFromCurveLoop(&walls, path(GLine({0, 0, 0}, {5, 0, 0}), GLine({5, 0, 0}, {5, 5, 0})), {0, 0, 1}, 3),
        0);
    EXPECT_NEAR(walls.computeArea(), 30, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(walls.getFace(0)->getNormal({}), {0, -1, 0}));
}

TEST(Shaping, BandsCanBeSplitOffAlongAFacesSides) {
    Owner<Geometry> column = box({0, 0, 0}, {2, 2, 4});
    const Face& top = *column->getFace(1);
    OffsetBoundaryBySideFaceHelper offsetter(top);
    // A copy of its own, so that splitting it leaves the column as it is.
    Owner<Face> core = top.standAloneCopy(), band;
    // Offsets are measured from the sides of the column, not from the last cut. The core shrinks
    // from 2 x 2 to 1.6 x 1.6 and then to 1.4 x 1.4, so the bands have 4 - 2.56 = 1.44 and 2.56 -
    // 1.96 = 0.6.
    const double widths[] = {0.2, 0.3}, areas[] = {1.44, 0.6};
    for (int i = 0; i < 2; ++i) {
        for (int side = 2; side < 6; ++side)
            ASSERT_EQ(offsetter.setFaceOffset(column->getFace(side), widths[i]), 0);
        ASSERT_EQ(splitFaceByOffsettingSideFaces(&core, offsetter, &band), 0);
        EXPECT_NEAR(band->getArea(), areas[i], 1e-9);
    }
    EXPECT_NEAR(core->getArea(), 1.96, 1e-9);
    // An offset of 1 from every side leaves nothing of a face 2 wide. The split must fail and not
    // touch the core.
    for (int side = 2; side < 6; ++side)
        offsetter.setFaceOffset(column->getFace(side), 1);
    EXPECT_NE(splitFaceByOffsettingSideFaces(&core, offsetter, &band), 0);
    EXPECT_NEAR(core->getArea(), 1.96, 1e-9);
    // The copy outlives the temporary box it comes from.
    Owner<Face> left = box({0, 0, 0}, {1, 1, 1})->getFace(1)->standAloneCopy();
    ASSERT_EQ(mergeFaces(left.get(), *box({1, 0, 0}, {3, 1, 1})->getFace(1)), 0);
    EXPECT_NEAR(left->getArea(), 3, 1e-9);
    // The common side of the two faces must disappear, or the result would not have a single
    // outline.
    EXPECT_EQ(left->getNumLoops(), 1);
}

TEST(Shaping, RaysHitFacesOnAnySurface) {
    Geometry bend, slab;
    ASSERT_EQ(createSweptSolid(&bend, path(GArc({0, 5, 0}, {0, -1, 0}, {1, 0, 0}, 5, 0, 1.5)), 0, 0,
                               loops(Owner<CurveLoop>(new CurveLoop(path(GArc::circle({0, 0, 0}, {1, 0, 0}, 1)))))),
              0);
    ASSERT_EQ(extrudeLoops(&slab,
                           loops(Owner<CurveLoop>(new CurveLoop(path(
                               GEllipse({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 3, 1, 0, pi), GLine({-3, 0, 0}, {3, 0, 0}))))),
                           {0, 0, 1}, 0, 4),
              0);
    // For the bend, the ray meets the outer radius of 5 + 1 = 6 around (0, 5) at y = 5 - sqrt(32),
    // which is 8 - sqrt(32) from its start. For the slab, the ellipse at x = 0.5 has y = sqrt(35)
    // / 6 and lies behind the start, so the parameter is negative. The points inside and outside
    // are close to the surface on purpose.
    struct Case {
        const Geometry& solid;
        XYZ start;
        double param;  // along y
        XYZ inside, outside;
    } cases[] = {{bend, {2, -3, 0}, 8 - std::sqrt(32), {2, 1.3, 0}, {2, 1.5, 0.3}},
                 {slab, {0.5, 8, 2}, std::sqrt(35) / 6 - 8, {2, 0.7, 1}, {2, 0.8, 1}}};
    for (const Case& test : cases) {
        TargetHitStruct hit;
        ASSERT_EQ(rayHitsTarget(test.start, {0, 1, 0}, test.solid, 1e-6, &hit), 0);
        ASSERT_TRUE(hit.isHit);
        EXPECT_NEAR(hit.param, test.param, 1e-7);
        EXPECT_EQ(hit.face->surfaceType(), SurfaceType::Other);
        // This line is far from both solids, at y = 20.
        EXPECT_EQ(intersectSurfWithCurve(*hit.face->getSurface(), GLine({0, 20, 0}, {0, 20, 4})),
                  IntersectionResult::None);
        EXPECT_EQ(classifyPointInSolid(test.solid, test.inside), 1);
        EXPECT_EQ(classifyPointInSolid(test.solid, test.outside), 0);
        // The line at x = 0, y = 1 lies in the wall of the slab along its whole length.
        EXPECT_EQ(intersectSurfWithCurve(*hit.face->getSurface(), GLine({0, 1, 0}, {0, 1, 4})),
                  &test.solid == &slab ? IntersectionResult::CurveInSurface
                                       : IntersectionResult::Points);  // touches the bend
    }
    // Cached data of a face is valid for its copies, but not after the face was cut.
    const Geometry whole(bend);
    ASSERT_EQ(trimByPlane(&bend, Plane({-1, 0, 0}, {2.5, 0, 0})), 0);
    // Only the part with x above 2.5 is left of the bend, so a ray at x = 2 misses it but hits the
    // copy made before. Going back to the copy shows that neither solid gets the cached data of
    // the other.
    for (const Geometry* solid : std::initializer_list<const Geometry*>{&whole, &bend, &whole}) {
        TargetHitStruct hit;
        ASSERT_EQ(rayHitsTarget({2, -3, 0}, {0, 1, 0}, *solid, 1e-6, &hit), 0);
        EXPECT_EQ(hit.isHit, solid == &whole);
    }
}

TEST(Shaping, RaysAndDistancesFindTheNearestFace) {
    Owner<Geometry> block = box({0, 0, 0}, {4, 4, 4});
    TargetHitStruct hit;
    // The line is followed both ways and the smaller distance counts: the top is 1 ahead, the
    // bottom 3 behind.
    ASSERT_EQ(rayHitsTarget({2, 2, 3}, {0, 0, 1}, *block, 0.5, &hit), 0);
    ASSERT_TRUE(hit.isHit);
    EXPECT_NEAR(hit.param, 1, 1e-9);
    // Now the bottom is nearer, 1 behind the start. The ray passes 0.1 from the side at x = 4,
    // within the tolerance of 0.5, so an edge is reported too.
    ASSERT_EQ(rayHitsTarget({3.9, 2, 1}, {0, 0, 1}, *block, 0.5, &hit), 0);
    EXPECT_NEAR(hit.param, -1, 1e-9);
    EXPECT_TRUE(hit.edge);
    double distance = 0;
    // The boxes are 3 apart in x and 4 in y and overlap in z, hence 5.
    ASSERT_EQ(getSolidDistance(*block, *box({7, 8, 0}, {9, 9, 1}), &distance), 0);
    EXPECT_NEAR(distance, 5, 1e-9);
    // A solid inside another counts as touching it, although the surfaces are 1 apart.
    ASSERT_EQ(getSolidDistance(*block, *box({1, 1, 1}, {2, 2, 2}), &distance), 0);
    EXPECT_EQ(distance, 0);
    ASSERT_EQ(getSolidDistance(*block, *box({4, 1, 1}, {5, 9, 2}), &distance), 0);  // next to each other
    EXPECT_EQ(distance, 0);
    // Starts as true, so that a call that doesn't set it can't pass for equal solids.
    bool differ = true;
    ASSERT_EQ(compareGeometries(*block, *box({0, 0, 0}, {4, 4, 4}), 1e-6, &differ), 0);
    EXPECT_FALSE(differ);
    compareGeometries(*block, *box({0, 0, 0}, {4, 4, 4.01}), 1e-6, &differ);
    EXPECT_TRUE(differ);
}
