/*
 * Checks curves, surfaces and loops against results that can be worked out by hand, as the shapes
 * are mostly lines and arcs in simple positions. Positions along a curve come in two kinds,
 * normalized from 0 to 1 and raw, and a bool beside them tells which is meant. Many expected
 * values also fix a sign convention, such as the side of an offset or the direction of a normal.
 * The tests share no state and can run in any order.
 */
#include "Formex/CurveTools.h"
#include "Formex/Cylinder.h"
#include "Formex/LoopTools.h"
#include "Pictal/GEllipse.h"
#include "Pictal/GNurbSpline.h"
#include "Samples.h"

namespace {
// The angles are radians from the x axis towards the y axis. In spite of the name, callers also
// ask for other ranges, such as 1 to 4 or a half circle.
GArc quarter(XYZ center, double radius, double start = 0, double end = pi / 2) {
    return GArc(center, {1, 0, 0}, {0, 1, 0}, radius, start, end);
}
Owner<GCurve> spline() {  // a quarter of the unit circle about the origin
    // The middle weight, cos(45°), makes this quadratic an exact arc. At 0.5 both coordinates are
    // (0.25 + 0.5 * 0.7071) / (0.5 + 0.5 * 0.7071) = 0.7071. Equal weights would give a parabola,
    // which fails the checks of length and midpoint.
    return Owner<GCurve>(
        new GNurbSpline(2, {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {1, std::sqrt(0.5), 1}, {0, 0, 0, 1, 1, 1}));
}
}  // namespace

// Right is the tangent crossed with the normal. The line along x moves to -y. The arc starts at
// (2, 0, 0) towards +y, so its radius grows to 2.5, or shrinks to 1.5 if the normal is reversed.
TEST(Curve, PositiveOffsetsGoToTheRight) {
    struct Case {
        Owner<GCurve> curve;
        XYZ normal, start;
    } cases[] = {{GLine({0, 0, 0}, {1, 0, 0}).copy(), {0, 0, 1}, {0, -0.5, 0}},
                 {quarter({0, 0, 0}, 2).copy(), {0, 0, 1}, {2.5, 0, 0}},
                 {quarter({0, 0, 0}, 2).copy(), {0, 0, -1}, {1.5, 0, 0}}};
    for (Case& test : cases) {
        Owner<GCurve> moved = test.curve->offset(0.5, test.normal);
        ASSERT_TRUE(moved);
        EXPECT_TRUE(vecAlmostEqual(moved->getEnd(0), test.start));
    }
    // The radius would become 2 - 3 = -1, so no curve is returned.
    EXPECT_FALSE(quarter({0, 0, 0}, 2).offset(-3, {0, 0, 1}));
}

TEST(Curve, AllCurveTypesSupportTheSameOperations) {
    Owner<GCurve> curves[] = {GLine({1, 0, 0}, {3, 4, 0}).copy(), quarter({1, 2, 0}, 2, 1, 4).copy(),
                              Owner<GCurve>(new GEllipse({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 3, 1, 0.2, 2)), spline()};
    for (const Owner<GCurve>& curve : curves) {
        SCOPED_TRACE(curve->curveType());
        XYZ p, d, ahead, behind;
        const double at = 0.3, step = 1e-5;
        // The position is normalized, but the derivative refers to the raw parameter. The
        // difference quotient below therefore has to step in raw units.
        curve->evaluate(at, true, &p, &d);
        double raw = curve->rawParam(at);
        ahead = curve->getPoint(raw + step, false);
        behind = curve->getPoint(raw - step, false);
        EXPECT_TRUE(vecAlmostEqual((ahead - behind) / (2 * step), d, 1e-6));
        double found = 0, distance = 0;
        // The curves lie in the plane z = 0, so this point is 0.1 away at a right angle, on the
        // outer side of the curved ones. From there p remains the nearest point.
        XYZ off = p + 0.1 * vecCross(d, {0, 0, 1}).unit();
        ASSERT_EQ(curve->projectPoint(off, nullptr, &found, true, nullptr, &distance), 0);
        EXPECT_NEAR(found, at, 1e-7);
        EXPECT_NEAR(distance, 0.1, 1e-9);
        Owner<GCurve> turned = curve->copy();
        turned->flip();
        EXPECT_TRUE(vecAlmostEqual(turned->getPoint(1 - at), p));
        EXPECT_NEAR(turned->exactLengthSlowlyComputed(), curve->exactLengthSlowlyComputed(), 1e-9);
    }
    EXPECT_NEAR(spline()->exactLengthSlowlyComputed(), pi / 2, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(spline()->getPoint(0.5), {std::sqrt(0.5), std::sqrt(0.5), 0}));
}

TEST(Curve, IntersectionsAreFoundWithinOrBeyondTheEnds) {
    struct Case {
        const char* name;
        Owner<GCurve> a, b;
        // The first number respects the ends, the second continues the curves. The line beside the
        // quarter stops at x = 0; continued, it meets the full circle at x = -1.73 and 1.73. The
        // spline isn't continued, or the diagonal would meet its circle twice. -1 stands for
        // curves that coincide once continued, which gives no points.
        int within, beyond;  // number of intersections
    } cases[] = {
        {"lines", GLine({0, 0, 0}, {1, 0, 0}).copy(), GLine({2, -1, 0}, {2, 1, 0}).copy(), 0, 1},
        {"line through a circle", GLine({-3, 1, 0}, {3, 1, 0}).copy(), GArc::circle({0, 0, 0}, {0, 0, 1}, 2).copy(), 2,
         2},
        {"line beside a quarter", GLine({-3, 1, 0}, {0, 1, 0}).copy(), quarter({0, 0, 0}, 2).copy(), 0, 2},
        {"line through the plane of an arc", GLine({2, 0, -1}, {2, 0, 1}).copy(), quarter({0, 0, 0}, 2).copy(), 1, 1},
        {"circles", GArc::circle({0, 0, 0}, {0, 0, 1}, 2).copy(), GArc::circle({3, 0, 0}, {0, 0, 1}, 2).copy(), 2, 2},
        {"touching circles", GArc::circle({0, 0, 0}, {0, 0, 1}, 2).copy(), GArc::circle({4, 0, 0}, {0, 0, 1}, 2).copy(),
         1, 1},
        {"spline and line", spline(), GLine({0, 0, 0}, {2, 2, 0}).copy(), 1, 1},
        {"end to end", GLine({0, 0, 0}, {1, 0, 0}).copy(), GLine({1, 0, 0}, {2, 0, 0}).copy(), 1, -1},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        Arr<double> onA, onB;
        Arr<XYZ> points;
        EXPECT_EQ(intersectCurves(*test.a, *test.b, true, &onA, &onB, &points),
                  test.within ? IntersectionResult::Points : IntersectionResult::None);
        ASSERT_EQ(points.size(), test.within);
        for (int i = 0; i < points.size(); ++i) {
            EXPECT_TRUE(vecAlmostEqual(test.a->getPoint(onA[i], false), points[i], 1e-6));
            EXPECT_TRUE(vecAlmostEqual(test.b->getPoint(onB[i], false), points[i], 1e-6));
        }
        points.clear();
        EXPECT_EQ(intersectCurves(*test.a, *test.b, false, nullptr, nullptr, &points),
                  test.beyond < 0 ? IntersectionResult::CurveInSurface : IntersectionResult::Points);
        EXPECT_EQ(points.size(), std::max(test.beyond, 0));
    }
    XYZ crossing;
    // The line meets the circle at x = -1.73 and 1.73, and the point at x = 5 selects the second.
    ASSERT_TRUE(intersectCurvesNearPnt(GLine({-3, 1, 0}, {3, 1, 0}), GArc::circle({0, 0, 0}, {0, 0, 1}, 2), {5, 0, 0},
                                       true, false, &crossing));
    EXPECT_NEAR(crossing.x, std::sqrt(3), 1e-12);
}

TEST(Curve, SurfacesIntersectCurvesAndEachOther) {
    Plane slope({1, 0, 1}, {1, 0, 0});
    Arr<double> params;
    // The slope is x + z = 1. At z = 0 this is the line x = 1, which only touches the unit circle
    // at angle 0, and a touch counts as an intersection.
    EXPECT_EQ(intersectSurfWithCurve(slope, quarter({0, 0, 0}, 1, -1, 1), true, true, &params),
              IntersectionResult::Points);
    EXPECT_EQ(intersectSurfWithCurve(Plane(), quarter({0, 0, 0}, 1)), IntersectionResult::CurveInSurface);
    double param = 0;
    UV uv;
    // The line is 2 long and ends at z = 3, but is taken as endless here. It reaches z = 0 at 5
    // units from its start, which is the parameter.
    EXPECT_EQ(intersectPlaneWithLine(Plane(), GLine({1, 2, 5}, {1, 2, 3}), false, false, &uv, &param),
              IntersectionResult::Points);
    EXPECT_EQ(uv, UV(1, 2));
    EXPECT_NEAR(param, 5, 1e-12);

    OwnerArr<GCurve> curves;
    Cylinder pipe({0, 0, 0}, {0, 0, 1}, 2);
    ASSERT_EQ(intersectSurfaces(slope, pipe, &curves), 0);
    ASSERT_EQ(curves.size(), 1);
    for (double t : {0.1, 0.6}) {
        XYZ p = curves[0]->getPoint(t);
        EXPECT_NEAR(p.x * p.x + p.y * p.y, 4, 1e-9);
        EXPECT_NEAR(slope.signedDistance(p), 0, 1e-9);
    }
    // An arc continues as a circle.
    const GArc beside = quarter({2, 0, 0}, 2);
    Arr<XYZ> points;
    // The quarter covers x from 2 to 4, while the two circles cross at x = 1.
    EXPECT_EQ(intersectSurfWithCurve(pipe, beside, true), IntersectionResult::None);
    EXPECT_EQ(intersectSurfWithCurve(pipe, beside, false, true, nullptr, &points), IntersectionResult::Points);
    ASSERT_EQ(points.size(), 2);
    for (const XYZ& point : points)
        EXPECT_TRUE(vecAlmostEqual({point.x, std::fabs(point.y), point.z}, {1, std::sqrt(3), 0}));
    UV uvs[3];
    XYZ corner;
    // At y = 1 the pipe allows x = 1.73 and -1.73, and the slope gives z = 1 - x. Of these two
    // corners the one with positive x is expected.
    ASSERT_EQ(intersectThreeSurfsLoc(pipe, Plane({0, 1, 0}, {0, 1, 0}), slope, &uvs[0], &uvs[1], &uvs[2], &corner), 0);
    EXPECT_TRUE(vecAlmostEqual(corner, {std::sqrt(3), 1, 1 - std::sqrt(3)}));
    // The line starts along z and the arc along y. Their cross product is -x, so the wall faces
    // the axis of the arc.
    Owner<Surface> wall = createSurfaceFromCurves(GLine({2, 0, 0}, {2, 0, 1}), quarter({0, 0, 0}, 2));
    EXPECT_TRUE(vecAlmostEqual(wall->getNormalAt({0, 0}), {-1, 0, 0}));  // first x second
}

// The half circle stays an arc on a parallel plane, becomes part of an ellipse on a tilted one and
// flattens to a line from x = 2 to -2 on the plane y = 0. A line along the plane's normal would
// shrink to a point, so null is returned. The parametrization must survive too: equal t gives the
// foot of the same point.
TEST(Curve, ProjectedCurvesKeepTheirTypeIfPossible) {
    GArc arc = quarter({0, 0, 5}, 2, 0, pi);
    EXPECT_EQ(projectCurveOnToPlane(arc, Plane())->curveType(), CurveType::Arc);
    EXPECT_EQ(projectCurveOnToPlane(arc, Plane({1, 0, 1}, {0, 0, 0}))->curveType(), CurveType::ClosedCurve);
    Owner<GCurve> line = projectCurveOnToPlane(arc, Plane({0, 1, 0}, {0, 0, 0}));
    ASSERT_EQ(line->curveType(), CurveType::Line);
    EXPECT_NEAR(line->approxLength(), 4, 1e-9);
    EXPECT_FALSE(projectCurveOnToPlane(GLine({0, 0, 0}, {0, 0, 3}), Plane()));
    for (double t : {0.0, 0.3, 1.0}) {
        Plane tilted({1, 2, 3}, {1, 1, 1});
        XYZ foot;
        tilted.projectPntToSurf(arc.getPoint(t), nullptr, nullptr, &foot);
        EXPECT_TRUE(vecAlmostEqual(projectCurveOnToPlane(arc, tilted)->getPoint(t), foot));
    }
}

TEST(Curve, CurvesAreChainedIntoOrientedLoops) {
    GLine a({0, 0, 0}, {2, 0, 0}), b({2, 2, 0}, {2, 0, 0}), c({2, 2, 0}, {0, 2, 0}), d({0, 0, 0}, {0, 2, 0});
    OwnerArr<CurveLoop> found;
    // The curves are out of order, and b and d run against the direction of a and c, so chaining
    // has to sort and to flip.
    ASSERT_EQ(getCurveLoopsFromCurvesOLD({&a, &c, &b, &d}, &found), 0);
    ASSERT_EQ(found.size(), 1);
    EXPECT_FALSE(found[0]->isOpen());
    found.append(circle({1, 1, 0}, 0.5, 3));
    ASSERT_EQ(checkAndFlipCurveLoops(&found, {0, 0, -1}), 0);
    EXPECT_NEAR(found[0]->getSignedArea({0, 0, -1}), 4, 1e-12);
    EXPECT_NEAR(found[1]->getSignedArea({0, 0, -1}), -pi / 4, 1e-12);
    EXPECT_NE(getCurveLoopsFromCurvesOLD({&a, &c}, &found), 0);
    Plane plane;
    ASSERT_EQ(computeBestFitPlane({{0, 0, 1}, {4, 0, 1}, {4, 3, 1.001}, {0, 3, 0.999}}, &plane), 0);
    EXPECT_NEAR(std::fabs(plane.getNorm().z), 1, 1e-6);
}

TEST(Curve, LoopsAreMeasuredAndComparedInTheirPlane) {
    const auto loop = circle({3, 1, 0}, 2, 3);
    UV lower, upper;
    // From the origin (1, 0, 0), with u along y and v along -x, the centre is at (1, -2). The
    // radius 2 gives u from -1 to 3 and v from -4 to 0.
    ASSERT_EQ(computeCurveLoopExtents(*loop, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, &lower, &upper), 0);
    EXPECT_NEAR(lower.u, -1, 1e-9);
    EXPECT_NEAR(upper.v, 0, 1e-9);
    EXPECT_NEAR(lower.v, -4, 1e-9);
    EXPECT_NE(computeCurveLoopExtents(CurveLoop(), {}, {1, 0, 0}, {0, 1, 0}, &lower, &upper), 0);
    for (const auto& [x, expected] : {std::pair(6.0, true), std::pair(3.5, false), std::pair(20.0, false)}) {
        // Starts with the wrong answer, so that a call that doesn't set it fails. At x = 6 the
        // distance 3 equals the sum of the radii, and touching counts. At 3.5 the small circle
        // lies inside the other without meeting it.
        bool meet = !expected;
        ASSERT_EQ(curveLoopsIntersect(*loop, *circle({x, 1, 0}, 1, 3), &meet), 0);
        EXPECT_EQ(meet, expected) << x;
    }
    Trf trf;
    bool coincide = true;
    // The move goes along the normal only, by 3 - 1 = 2. The shift by 5 in x and y and the
    // opposite normal have no influence.
    ASSERT_EQ(getTrfBetweenParallelPlanes(Plane({0, 0, 1}, {0, 0, 1}), Plane({0, 0, -1}, {5, 5, 3}), &trf, &coincide),
              0);
    EXPECT_TRUE(!coincide && trf.isEqual(Trf::translation({0, 0, 2})));
    EXPECT_NE(getTrfBetweenParallelPlanes(Plane({0, 0, 1}, {0, 0, 1}), Plane({0, 1, 1}, {}), &trf), 0);
}

// Points at the same parameter of both curves are joined by straight lines. Equal arcs shifted
// along their axis give a cylinder; skew lines, or arcs that differ in both radius and height,
// give Other. Curves on one line, of different kinds, off a common axis or with different angles
// give an error and no surface.
TEST(Curve, TwoCurvesCanBeJoinedByARuledSurface) {
    const GLine line({0, 0, 0}, {4, 0, 0});
    const GArc arc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 2, 0, 1);
    struct Case {
        const char* name;
        const GCurve& first;
        Owner<GCurve> second;
        int type;  // 0: no surface
    } cases[] = {
        {"parallel lines", line, GLine({0, 0, 3}, {4, 0, 3}).copy(), SurfaceType::Plane},
        {"lines in a plane", line, GLine({0, 0, 0}, {4, 0, 3}).copy(), SurfaceType::Plane},
        {"skew lines", line, GLine({0, 0, 3}, {4, 2, 3}).copy(), SurfaceType::Other},
        {"arcs above each other", arc, GArc({0, 0, 3}, {1, 0, 0}, {0, 1, 0}, 2, 0, 1).copy(), SurfaceType::Cylinder},
        {"arcs below each other", arc, GArc({0, 0, -3}, {1, 0, 0}, {0, 1, 0}, 2, 0, 1).copy(), SurfaceType::Cylinder},
        {"arcs in a plane", arc, GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 3, 0, 1).copy(), SurfaceType::Plane},
        {"arcs on a cone", arc, GArc({0, 0, 3}, {1, 0, 0}, {0, 1, 0}, 3, 0, 1).copy(), SurfaceType::Other},
        {"one line", line, GLine({1, 0, 0}, {5, 0, 0}).copy(), 0},
        {"line and arc", line, arc.copy(), 0},
        {"arcs side by side", arc, GArc({0, 9, 3}, {1, 0, 0}, {0, 1, 0}, 2, 0, 1).copy(), 0},
        {"arcs that part", arc, GArc({0, 0, 3}, {1, 0, 0}, {0, 1, 0}, 2, 0, 2).copy(), 0},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.name);
        Err err = Err_Success;
        Owner<Surface> surface = createRuledSurf_DEPRECATED(test.first, *test.second, &err);
        EXPECT_EQ(err == 0, test.type != 0);
        ASSERT_EQ(bool(surface), test.type != 0);
        if (!surface)
            continue;
        EXPECT_EQ(surface->surfaceType(), test.type);
        // The middle of a joining line must lie on the surface. The normal has to follow the first
        // tangent crossed with the direction to the second curve, so the cylinder faces outwards
        // for the arc above and inwards for the arc below.
        const XYZ middle = 0.5 * (test.first.getPoint(0.3) + test.second->getPoint(0.3));
        const XYZ across = test.second->getPoint(0.3) - test.first.getPoint(0.3);
        UV uv;
        double distance = 1;
        ASSERT_EQ(surface->projectPntToSurf(middle, &uv, &distance), 0);
        EXPECT_NEAR(distance, 0, 1e-9);
        EXPECT_GT(vecDot(surface->getNormalAt(uv), vecCross(test.first.getTangent(0.3), across).unit()), 0.5);

        // A face between the two curves must have the orientation of the surface.
        if (vecLength(across) < 1e-9 || vecDist(test.first.getEnd(0), test.second->getEnd(0)) < 1e-9)
            continue;
        // Goes along the first curve, across at the ends, back along the second and across at the
        // starts, which is counterclockwise about the expected normal. The lines with a common
        // start were skipped above, as their last side would have no length.
        CurveLoop loop;
        loop.append(test.first.copy());
        loop.append(Owner<GCurve>(new GLine(test.first.getEnd(1), test.second->getEnd(1))));
        loop.append(test.second->copy());
        loop.getCurve(2)->flip();
        loop.append(Owner<GCurve>(new GLine(test.second->getEnd(0), test.first.getEnd(0))));
        Geometry shell;
        const Face* face = shell.addFace(*surface, loop);
        ASSERT_TRUE(face);
        EXPECT_FALSE(face->isReversed());
        EXPECT_TRUE(face->isPntWithinFace(middle, 1e-6));
        EXPECT_GT(face->getArea(), 1);
    }
}
