/*
 * Cuts solids and open shells with planes and checks what remains. Trimming keeps the side that
 * the plane's normal points away from. One test compares the fast way with the forced kernel on
 * the same part, the next compares areas and volumes with values worked out by hand, and the last
 * takes sections without changing the solid. The bracket's dimensions enter the expected areas, so
 * a change to it must be carried over there.
 */
#include "Samples.h"

namespace {
// A plate with a notch, a hole, a step and a pocket, which planes intersect in many ways.
Owner<Geometry> bracket(GeomGenerator* generator) {
    Owner<Geometry> solid(new Geometry);
    solid->setGenerator(generator);
    EXPECT_EQ(
        extrudeLoops(
            solid.get(),
            loops(makePolygon({{0, 0, 0}, {8, 0, 0}, {8, 3, 0}, {5, 3, 0}, {5, 6, 0}, {8, 6, 0}, {8, 8, 0}, {0, 8, 0}},
                              1),
                  rectangle(1, 2, 3, 5, 21)),
            {0, 0, 1}, 0, 4),
        0);
    // The box sticks out at the top, z = 4, so the pocket is open there and has its floor at z =
    // 2.
    EXPECT_EQ(booleanSolidsAbsorbSecondOperand(solid.get(), box({0.5, 6, 2}, {4, 7, 5}), BooleanOperation::Difference),
              0);
    return solid;
}
}  // namespace

TEST(PlaneCut, PlaneCutsMatchTheSolidKernel) {
    struct Case {
        XYZ normal, point;
    };
    std::vector<Case> cases;
    // For example, x = 5 is the inner wall of the notch, and y = 2 and y = 5 are sides of the
    // hole. At 0 some planes remove everything and {0, -1, 0} removes nothing; both must succeed
    // as well.
    for (double at : {0.0, 2.0, 5.0, 7.5}) {  // often exactly on a face
        cases.push_back({{1, 0, 0}, {at, 0, 0}});
        cases.push_back({{0, -1, 0}, {0, at, 0}});
        cases.push_back({{0, 0, 1}, {0, 0, at / 2}});
        cases.push_back({{1, 2, 0}, {at, 0, 0}});
        cases.push_back({{1, -1, 0.7}, {at, 1, 1}});
        cases.push_back({{0.3, 0.2, -1}, {1, 1, at / 2}});
    }
    for (const Case& test : cases) {
        SCOPED_TRACE(testing::Message() << test.normal.x << " " << test.normal.y << " " << test.normal.z << " at "
                                        << test.point.x << " " << test.point.y << " " << test.point.z);
        LocalGeomGenerator generators[2];
        Owner<Geometry> results[2];
        for (int kernel = 0; kernel < 2; ++kernel) {
            results[kernel] = bracket(&generators[kernel]);
            FaceHist history(FaceHistoryKind::SplitFace, 99);
            BooleanOptions options;
            options.forceKernel = kernel;
            ASSERT_EQ(trimByPlane(results[kernel].get(), Plane(test.normal, test.point), &history, nullptr, options),
                      0);
            AString reason;
            EXPECT_TRUE(results[kernel]->validate({}, &reason)) << reason.c_str();
        }
        EXPECT_NEAR(results[0]->computeVolume(), results[1]->computeVolume(), 1e-6);
        EXPECT_NEAR(results[0]->computeArea(), results[1]->computeArea(), 1e-6);
        // The lists are compared element by element, so the order in which faces and edges are
        // listed has to agree too.
        EXPECT_EQ(namesOf(*results[0], generators[0]), namesOf(*results[1], generators[1]));
    }
}

// Three sides of a room, the last one curved, next to a block and a separate sheet.
TEST(PlaneCut, OpenShellsStayOpenWhenCut) {
    CurveLoop walls;
    walls.append(GLine({0, 0, 0}, {6, 0, 0}).copy());
    walls.append(GLine({6, 0, 0}, {6, 4, 0}).copy());
    walls.append(GArc({3, 4, 0}, {1, 0, 0}, {0, 1, 0}, 3, 0, pi).copy());
    const struct {
        const char* name;
        XYZ normal, point;
        // At "level" the block keeps 2 * 2 * 1 = 4 of its volume and 2 * 4 + 8 = 16 of its area.
        // The walls keep a height of 1, which gives 10 + 3 * pi, and the flat sheet adds 4.
        double volume, area;  // volume of the block, total area
    } cases[] = {
        {"past everything", {0, 0, 1}, {0, 0, 9}, 8, 24 + 10 * 3 + 9 * pi + 4},
        {"level", {0, 0, 1}, {0, 0, 1}, 4, 16 + 10 + 3 * pi + 4},
        {"through the straight sides", {0, 1, 0}, {0, 2, 0}, 8, 24 + 8 * 3 + 4},
        {"through the round side", {1, 0, 0}, {3, 0, 0}, 0, 3 * 3 + 4.5 * pi},
        {"before everything", {1, 0, 0}, {-1, 0, 0}, 0, 0},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        for (const bool hasBlock : {true, false}) {
            LocalGeomGenerator generator;
            Geometry all;
            all.setGenerator(&generator);
            ASSERT_EQ(extrudeShellFromCurveLoop(&all, walls, {0, 0, 1}, 3), 0);
            if (hasBlock)
                all.acquireGeometry(box({10, 0, 0}, {12, 2, 2}));
            ASSERT_TRUE(all.addFace(Plane({0, 0, 1}, {20, 0, 0}), *rectangle(20, 0, 22, 2)));
            const Face* face = all.getFace(0);
            ASSERT_EQ(trimByPlane(&all, Plane(test.normal, test.point)), 0);
            // Without the block its share is taken off: two caps of 4 and sides of 8 times the
            // height, which is volume / 4. That makes 24 for a volume of 8 and 16 for 4.
            EXPECT_NEAR(all.computeArea(), test.area - (hasBlock ? 0 : test.volume ? 8 + 2 * test.volume : 0), 1e-6);
            // The first wall must remain the same object at the same index, even where the plane
            // shortens it.
            EXPECT_TRUE(!all.hasFaces() || all.getFace(0) == face);
            OwnerArr<Geometry> bodies;
            all.getComponents(&bodies);
            double volume = 0;
            // The walls and the sheet enclose nothing and must add no volume.
            for (const Geometry* body : bodies)
                volume += body->computeVolume();
            EXPECT_NEAR(volume, hasBlock ? test.volume : 0, 1e-9);
        }
    }
}

TEST(PlaneCut, ASectionHasOneFacePerSolid) {
    Owner<Geometry> solid = bracket(nullptr);
    solid->acquireGeometry(box({20, 0, 0}, {21, 1, 4}));
    ASSERT_TRUE(solid->addFace(Plane({1, 0, 0}, {30, 0, 0}),
                               *makePolygon({{30, 0, 0}, {30, 4, 0}, {30, 4, 4}, {30, 0, 4}}, 1)));  // has no section
    OwnerArr<Face> sections;
    ASSERT_EQ(solid->cutWithPlane(Plane({0, 0, 1}, {0, 0, 3}), &sections), 0);
    ASSERT_EQ(sections.size(), 2);
    // The plate has 64 less the notch of 9, the hole of 6 and the pocket of 3.5, which z = 3
    // passes above its floor. The second solid adds 1. The order of the sections is left open.
    EXPECT_NEAR(sections[0]->getArea() + sections[1]->getArea(), 64 - 9 - 6 - 3.5 + 1, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(sections[0]->getNormal({}), {0, 0, 1}));
}
