#include "Samples.h"

namespace {
// A plate with a notch, a hole, a step and a pocket, so that planes meet it in many ways.
Owner<Geometry> bracket(GeomGenerator* generator) {
    Owner<Geometry> solid(new Geometry);
    solid->setGenerator(generator);
    EXPECT_EQ(extrudeLoops(solid.get(),
                           loops(polygon({{0, 0, 0}, {8, 0, 0}, {8, 3, 0}, {5, 3, 0}, {5, 6, 0}, {8, 6, 0}, {8, 8, 0}, {0, 8, 0}}, 1),
                                 rectangle(1, 2, 3, 5, 21)),
                           {0, 0, 1}, 0, 4),
              0);
    EXPECT_EQ(booleanSolidsAbsorbSecondOperand(solid.get(), box({0.5, 6, 2}, {4, 7, 5}), BooleanOperation::Difference), 0);
    return solid;
}
}  // namespace

TEST(PlaneCut, GivesTheSameAsTheKernelWhereverThePlaneLies) {
    struct Case {
        XYZ normal, point;
    };
    std::vector<Case> cases;
    for (double at : {0.0, 2.0, 5.0, 7.5}) {  // often along a face
        cases.push_back({{1, 0, 0}, {at, 0, 0}});
        cases.push_back({{0, -1, 0}, {0, at, 0}});
        cases.push_back({{0, 0, 1}, {0, 0, at / 2}});
        cases.push_back({{1, 2, 0}, {at, 0, 0}});
        cases.push_back({{1, -1, 0.7}, {at, 1, 1}});
        cases.push_back({{0.3, 0.2, -1}, {1, 1, at / 2}});
    }
    for (const Case& test : cases) {
        SCOPED_TRACE(testing::Message() << test.normal.x << " " << test.normal.y << " " << test.normal.z << " at " << test.point.x << " "
                                        << test.point.y << " " << test.point.z);
        LocalGeomGenerator generators[2];
        Owner<Geometry> results[2];
        for (int kernel = 0; kernel < 2; ++kernel) {
            results[kernel] = bracket(&generators[kernel]);
            FaceHist history(FaceHistoryKind::SplitFace, 99);
            BooleanOptions options;
            options.forceKernel = kernel;
            ASSERT_EQ(trimByPlane(results[kernel].get(), Plane(test.normal, test.point), &history, nullptr, options), 0);
            AString reason;
            EXPECT_TRUE(results[kernel]->validate({}, &reason)) << reason.c_str();
        }
        EXPECT_NEAR(results[0]->computeVolume(), results[1]->computeVolume(), 1e-6);
        EXPECT_NEAR(results[0]->computeArea(), results[1]->computeArea(), 1e-6);
        EXPECT_EQ(namesOf(*results[0], generators[0]), namesOf(*results[1], generators[1]));
    }
}

TEST(PlaneCut, ASectionIsOneFaceForEachSolid) {
    Owner<Geometry> solid = bracket(nullptr);
    solid->acquireGeometry(box({20, 0, 0}, {21, 1, 4}));
    OwnerArr<Face> sections;
    ASSERT_EQ(solid->cutWithPlane(Plane({0, 0, 1}, {0, 0, 3}), &sections), 0);
    ASSERT_EQ(sections.size(), 2);
    EXPECT_NEAR(sections[0]->getArea() + sections[1]->getArea(), 64 - 9 - 6 - 3.5 + 1, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(sections[0]->getNormal({}), {0, 0, 1}));
}
