/*
 * Cuts openings through box walls with forceKernel off and on, and expects the same solid either
 * way. The first test uses hand-computed volumes and face counts and also compares names. The
 * second has no known answers and lets the two walls check each other after each of four
 * accumulating cuts. The others cover faces that keep their former outlines and a sheet standing
 * in front of a wall. Cuts change the wall in place, so later expectations depend on the earlier
 * openings.
 */
#include "Formex/FaceTools.h"
#include "Formex/SolidQueries.h"
#include "Samples.h"

namespace {
Owner<CurveLoop> opening(double x0, double z0, double x1, double z1) {
    return makePolygon({{x0, 0, z0}, {x1, 0, z0}, {x1, 0, z1}, {x0, 0, z1}}, 50);
}
}  // namespace

TEST(ThroughCut, OpeningsAreTheSameWithAndWithoutTheKernel) {
    // The uncut wall holds 20 * 0.5 * 10 = 100. The first opening removes 3 * 4 * 0.5 = 6 and adds
    // four faces. The second starts at the bottom edge, so it removes 10.5, adds three faces and
    // splits the underside. The third overlaps the first by 1 * 2, so it removes only (15 - 2) *
    // 0.5 = 6.5, which leaves 77.
    struct Step {
        double x0, z0, x1, z1, volume;
        int faces, undersideLoops;
    } steps[] = {{4, 3, 7, 7, 94, 10, 1}, {10, 0, 13, 7, 83.5, 13, 2}, {6, 0, 9, 5, 77, 16, 3}};
    // One generator per wall, so that both start in the same state and the names can be compared
    // at the end.
    LocalGeomGenerator generators[2];
    Owner<Geometry> walls[2];
    for (int kernel = 0; kernel < 2; ++kernel) {
        walls[kernel] = box({0, 0, 0}, {20, 0.5, 10}, &generators[kernel]);
        BooleanOptions options;
        options.forceKernel = kernel;
        for (const Step& step : steps) {
            // The trace also advances the index, so each opening is cut under its own number.
            // Without this line they would share one.
            SCOPED_TRACE(testing::Message() << "kernel " << kernel << ", opening " << ++options.index);
            ASSERT_EQ(cutThrough(walls[kernel].get(), *opening(step.x0, step.z0, step.x1, step.z1), {0, 1, 0}, options),
                      0);
            AString reason;
            EXPECT_TRUE(walls[kernel]->validate({}, &reason)) << reason.c_str();
            EXPECT_NEAR(walls[kernel]->computeVolume(), step.volume, 1e-7);
            EXPECT_EQ(walls[kernel]->getNumFaces(), step.faces);
            Arr<const EdgeLoop*> outer;
            walls[kernel]->getFaceWithTag(0)->getOuterLoops(&outer);
            // The underside stays a single face. After the last step its pieces run from 0 to 6, 9
            // to 10 and 13 to 20.
            EXPECT_EQ(outer.size(), step.undersideLoops);
        }
    }
    EXPECT_EQ(namesOf(*walls[0], generators[0]), namesOf(*walls[1], generators[1]));
    std::vector<int> ids = idsOf(*walls[0]);
    // Once sorted, equal ids are neighbours, so reaching the end means that no id occurs twice.
    std::sort(ids.begin(), ids.end());
    EXPECT_EQ(std::adjacent_find(ids.begin(), ids.end()), ids.end());
}

// Openings at random positions in a mitred wall: inside, across edges and corners, overlapping and at an angle.
TEST(ThroughCut, RandomOpeningsMatchTheKernelsVolume) {
    unsigned random = 12345;
    auto next = [&](double low, double high) {
        // A fixed seed and wrapping unsigned arithmetic repeat the same openings on each run.
        // Rounding to eighths leaves nine values per range: x, for example, goes from -2 to 14 in
        // steps of 2.
        random = random * 1103515245 + 12345;
        return low + std::round((random >> 16 & 1023) / 1023.0 * 8) / 8 * (high - low);  // often exactly on a line
    };
    for (int round = 0; round < 12; ++round) {
        SCOPED_TRACE(round);
        Owner<Geometry> walls[2];
        for (Owner<Geometry>& wall : walls) {
            wall = box({0, 0, 0}, {16, 1, 8});
            // The cut runs diagonally through the thickness, from x = 15 at y = 0 to x = 14 at y =
            // 1.
            ASSERT_EQ(trimByPlane(wall.get(), Plane({1, 1, 0}, {15, 0, 0})), 0);
        }
        for (int i = 0; i < 4; ++i) {
            // Only the last opening has its lower and left sides turned off the axes.
            const double x = next(-2, 14), z = next(-2, 6), turn = i == 3 ? 0.3 : 0;
            Owner<CurveLoop> loop = makePolygon(
                {{x, 0, z}, {x + next(1, 5), 0, z - turn}, {x + 5, 0, z + next(1, 4)}, {x - turn, 0, z + 4}}, 50);
            for (int kernel = 0; kernel < 2; ++kernel) {
                BooleanOptions options;
                options.forceKernel = kernel;
                ASSERT_EQ(cutThrough(walls[kernel].get(), *loop, {0, 1, 0}, options), 0) << i;
                AString reason;
                EXPECT_TRUE(walls[kernel]->validate({}, &reason)) << reason.c_str();
            }
            // Stops at the first difference, since later openings would be cut into walls that
            // already differ.
            ASSERT_NEAR(walls[0]->computeVolume(), walls[1]->computeVolume(), 1e-5) << i;
            EXPECT_EQ(walls[0]->getNumFaces(), walls[1]->getNumFaces());
        }
    }
}

TEST(ThroughCut, InsertsStillFindTheFaceAtTheirOpening) {
    for (bool forceKernel : {false, true}) {
        SCOPED_TRACE(forceKernel);
        LocalGeomGenerator generator;
        Owner<Geometry> wall = box({0, 0, 0}, {20, 0.5, 10}, &generator);
        BooleanOptions options;
        options.keepFormerLoops = true;
        options.forceKernel = forceKernel;
        ASSERT_EQ(cutThrough(wall.get(), *opening(4, 3, 7, 7), {0, 1, 0}, options), 0);
        ASSERT_EQ(wall->transform(Trf::translation({100, 0, 0})), 0);
        wall = ObjectReader::readSingle<Geometry>(textOf(*wall));  // must also work after reopening the document
        // Fetched only now, because the assignment above replaced the geometry that owned the
        // earlier faces.
        const Face* side = wall->getFaceWithTag(2);
        int state = -1;
        EXPECT_EQ(side->pntxyzWithinFace({105, 0, 5}, TessEpsCntrl(), &state), 0);
        EXPECT_EQ(state, 0);
        EXPECT_TRUE(intersectFaceWithLine(*side, GLine({105, -1, 5}, {105, 1, 5}), nullptr));
        // The opening was here before the wall moved by 100, so the kept outline must have moved
        // along with it.
        EXPECT_FALSE(intersectFaceWithLine(*side, GLine({5, -1, 5}, {5, 1, 5}), nullptr));
        TargetHitStruct hit;  // but the solid has a hole there
        EXPECT_EQ(rayHitsTarget({105, -1, 5}, {0, 1, 0}, *wall, 1e-3, &hit), 0);
        EXPECT_FALSE(hit.isHit);
    }
}

// A sheet in front of the wall: openings must pass through both, whether cut by an outline or a solid.
TEST(ThroughCut, OpeningsCutBothASheetAndTheWallBehind) {
    for (const bool bySolid : {false, true}) {
        Owner<Geometry> wall = box({0, 0, 0}, {20, 0.5, 10});
        // The outline lies at y = 0 and the sheet at y = -0.5, so the cut has to reach backwards
        // along its direction too.
        ASSERT_TRUE(wall->addFace(Plane({0, -1, 0}, XYZ(0, -0.5, 0)),
                                  *makePolygon({{0, -0.5, 0}, {20, -0.5, 0}, {20, -0.5, 10}, {0, -0.5, 10}}, 1)));
        ASSERT_EQ(bySolid ? booleanSolidsCopySecondOperand(wall.get(), *box({4, -1, 3}, {7, 1, 7}),
                                                           BooleanOperation::Difference)
                          : cutThrough(wall.get(), *opening(4, 3, 7, 7), {0, 1, 0}),
                  0);
        OwnerArr<Geometry> bodies;
        wall->getComponents(&bodies);
        ASSERT_EQ(bodies.size(), 2);
        EXPECT_NEAR(bodies[0]->computeVolume() + bodies[1]->computeVolume(), 94, 1e-9);
        // The sheet has 20 * 10 - 3 * 4 = 188. The wall's two large sides alone have twice that,
        // so the minimum picks the sheet whatever the order of the bodies.
        EXPECT_NEAR(std::min(bodies[0]->computeArea(), bodies[1]->computeArea()), 188, 1e-6);
    }
}
