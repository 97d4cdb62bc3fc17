/*
 * Checks unions, cuts and intersections of boxes and extruded outlines by volume, face count and
 * validity. The first operand is changed in place and often serves again in the next step, so
 * later steps also test what earlier ones left behind; the second operand is either absorbed or
 * copied. The first tests deal with face ids, hidden edges, surface types and failures. The later
 * ones deal with solids that touch themselves along an edge, or with cutters whose corner lies
 * exactly in a face. Expected volumes are worked out from areas and heights.
 */
#include "Samples.h"

#include "Ostrel/ADDTable.h"

TEST(Boolean, OpeningsKeepTheFaceIdsOfAWall) {
    struct Step {
        XYZ min, max;
        // Volume of the whole wall after the step, starting at 100. The third opening would take
        // 7.5, but 1 of that already belongs to the first opening, so 83.5 becomes 77.
        double volume;
        int faces, undersideLoops;
    } steps[] = {{{4, -1, 3}, {7, 2, 7}, 94, 10, 1},
                 {{10, -1, -1}, {13, 2, 7}, 83.5, 13, 2},
                 {{6, -1, -1}, {9, 2, 5}, 77, 16, 3}};
    LocalGeomGenerator generator;
    Owner<Geometry> wall = box({0, 0, 0}, {20, 0.5, 10}, &generator);
    // This pointer is used after every cut, so the operations have to keep the face object, not
    // just its tag.
    const Face* underside = wall->getFaceWithTag(0);
    LocalGeomGenerator openings;
    int index = 0;
    for (const Step& step : steps) {
        SCOPED_TRACE(index);
        BooleanOptions options;
        options.index = index++;
        options.forceKernel = true;
        ASSERT_EQ(booleanSolidsAbsorbSecondOperand(wall.get(), box(step.min, step.max, &openings),
                                                   BooleanOperation::Difference, options),
                  0);
        EXPECT_NEAR(wall->computeVolume(), step.volume, 1e-7);
        EXPECT_EQ(wall->getNumFaces(), step.faces);
        AString reason;
        EXPECT_TRUE(wall->validate({}, &reason)) << reason.c_str();
        Arr<const EdgeLoop*> outer;
        // The second and third openings go through the bottom of the wall. In the end the
        // underside has three parts, from 0 to 6, 9 to 10 and 13 to 20.
        underside->getOuterLoops(&outer);
        EXPECT_EQ(outer.size(), step.undersideLoops);
        EXPECT_EQ(underside->getTag(), 0);
    }
}

TEST(Boolean, AUnionKeepsFacesOfDifferentOriginSeparate) {
    LocalGeomGenerator generator;
    LocalGeomGenerator others;
    Owner<Geometry> first = box({0, 0, 0}, {10, 1, 5}, &generator);
    ASSERT_EQ(
        booleanSolidsAbsorbSecondOperand(first.get(), box({6, -1, 0}, {14, 1, 5}, &others), BooleanOperation::Union),
        0);
    // The boxes have volumes of 50 and 80 and share 4 x 1 x 5 = 20.
    EXPECT_NEAR(first->computeVolume(), 110, 1e-7);
    EXPECT_EQ(first->getNumFaces(), 11);
    // Where both tops overlap, the area stays with the first solid: it keeps all of its 10, and
    // the other top has 16 - 4 = 12 left.
    EXPECT_NEAR(first->getFaceWithTag(1)->getArea(), 10, 1e-7);
    // Both boxes have a face 1 of their own. The one from the second solid is therefore found
    // through its history as a copied face, which the generator of the first solid turns into an
    // id.
    const Face* otherTop = first->getFaceWithTag(generator.getFaceId(FaceHist(FaceHistoryKind::CopiedFace, 1)));
    ASSERT_TRUE(otherTop);
    EXPECT_NEAR(otherTop->getArea(), 12, 1e-7);

    auto countHidden = [&] {
        int count = 0;
        for (int i = 0; i < first->getNumEdges(); ++i)
            count += first->getEdge(i)->isHidden();
        return count;
    };
    // An empty set allows no edge to be hidden, whereas leaving out the argument puts no such
    // limit on the call.
    const kvo::Set<int> none;
    hideEdgesBetweenTangentFaces(first.get(), 1e-3, &none);
    EXPECT_EQ(countHidden(), 0);
    hideEdgesBetweenTangentFaces(first.get(), 1e-3);
    EXPECT_EQ(countHidden(), 5);  // two above, two below, one at the back
}

TEST(Boolean, RoundSolidsStayRoundWhenCut) {
    LocalGeomGenerator generator;
    Owner<Geometry> block = box({0, 0, 0}, {4, 4, 4}, &generator);
    auto rod = [](XYZ center, double radius, double start, double end) {
        Owner<Geometry> solid(new Geometry);
        EXPECT_EQ(extrudeLoops(solid.get(), loops(circle(center, radius, 5)), {0, 0, 1}, start, end), 0);
        return solid;
    };
    // The rod sticks out by 1 at both ends, so the cut goes right through and adds a single round
    // face to the six of the block.
    ASSERT_EQ(booleanSolidsAbsorbSecondOperand(block.get(), rod({2, 2, 0}, 1, -1, 5), BooleanOperation::Difference), 0);
    EXPECT_NEAR(block->computeVolume(), 64 - 4 * pi, 1e-6);
    EXPECT_EQ(block->getNumFaces(), 7);
    // This rod is thinner than the bore and stands free inside it, as a separate body. Its length
    // of 4 and radius of 0.5 add exactly pi.
    ASSERT_EQ(booleanSolidsAbsorbSecondOperand(block.get(), rod({2, 2, 0}, 0.5, 1, 5), BooleanOperation::Union), 0);
    EXPECT_NEAR(block->computeVolume(), 64 - 4 * pi + pi, 1e-6);
    // A hole across the bore, then half of the result.
    ASSERT_EQ(
        booleanSolidsAbsorbSecondOperand(block.get(), box({-1, 1.5, 2}, {5, 2.5, 3}), BooleanOperation::Difference), 0);
    // The sides of the hole, at y = 1.5 and 2.5, just touch the inner rod, which has a radius of
    // 0.5 around y = 2.
    EXPECT_TRUE(block->validate());
    ASSERT_EQ(
        booleanSolidsAbsorbSecondOperand(block.get(), box({-1, -1, -1}, {2, 5, 5}), BooleanOperation::Intersection), 0);
    // The last box ends at x = 2, in the common axis of bore and rod, so the round faces are cut
    // in half lengthwise. They still have to be of a known surface type.
    EXPECT_TRUE(block->validate());
    for (int i = 0; i < block->getNumFaces(); ++i)
        EXPECT_NE(block->getFace(i)->surfaceType(), SurfaceType::Other);
}

TEST(Boolean, FailedOperationsChangeNothing) {
    LocalGeomGenerator generator;
    Owner<Geometry> wall = box({0, 0, 0}, {4, 4, 4}, &generator);
    const std::string text = textOf(*wall);
    Owner<Geometry> open = box({1, 1, 1}, {5, 5, 5});
    // Without this face the box no longer encloses a volume. The operation has to report that and
    // leave the wall as it was.
    open->removeFace(open->getFace(2));
    EXPECT_EQ(booleanSolidsCopySecondOperand(wall.get(), *open, BooleanOperation::Difference), 29);
    EXPECT_EQ(textOf(*wall), text);

    // The kernel can't convert this surface and throws in the middle of the operation.
    Owner<Geometry> broken = box({0, 0, 0}, {4, 4, 4}, &generator);
    broken->getFace(1)->replaceSurface(SharedConst<Surface>(new Plane({}, {}, {}, {0, 0, 4})));
    const std::string brokenText = textOf(*broken);
    EXPECT_EQ(booleanSolidsCopySecondOperand(broken.get(), *box({1, 1, 1}, {2, 2, 2}), BooleanOperation::Difference),
              28);
    EXPECT_EQ(textOf(*broken), brokenText);
    // The same surface must give the same error as part of the second operand, again without a
    // trace in the first.
    EXPECT_EQ(booleanSolidsCopySecondOperand(wall.get(), *broken, BooleanOperation::Difference), 28);
    EXPECT_EQ(textOf(*wall), text);

    // Removing everything counts as a success. The six faces leave the solid but are kept as
    // consumed faces, which a copy must take along with their surfaces.
    EXPECT_EQ(booleanSolidsCopySecondOperand(wall.get(), *box({-1, -1, -1}, {5, 5, 5}), BooleanOperation::Difference),
              0);
    EXPECT_EQ(wall->getNumFaces(), 0);
    EXPECT_EQ(wall->getNumConsumedFaces(), 6);
    const Owner<Geometry> copy = copyObject(*wall);  // as used by the element's next step
    ASSERT_EQ(copy->getNumConsumedFaces(), 6);
    EXPECT_FALSE(copy->getConsumedFace(0)->isActive());
    EXPECT_TRUE(copy->getConsumedFace(0)->getSurface());
}

// Two openings that touch at a corner leave material connected by a single edge.
TEST(Boolean, SolidsThatTouchThemselvesCanBeCombined) {
    struct Step {
        BooleanOperation::Enum operation;
        XYZ min, max;
        // Volume after the step, not the amount removed. In the wall, two openings of 9 leave 182;
        // the third cut is 0.5 deep and finds only 2 of its 4 square units still solid, so it
        // takes 1.
        double volume;
    };
    constexpr auto cut = BooleanOperation::Difference, add = BooleanOperation::Union,
                   keep = BooleanOperation::Intersection;
    struct Case {
        const char* name;
        XYZ size;
        // The steps build on one another. The first ones create the edge at which the solid
        // touches itself, and those after them cut or fill across that edge.
        std::vector<Step> steps;
    } cases[] = {
        {"openings in a wall",
         {20, 1, 10},
         {{cut, {2, -1, 2}, {5, 2, 5}, 191},
          {cut, {5, -1, 5}, {8, 2, 8}, 182},
          {cut, {4, 0.5, 4}, {6, 3, 6}, 181},
          {cut, {4.5, -1, 1}, {5.5, 2, 9}, 176.5}}},
        {"corners of a block",
         {10, 10, 10},
         {{cut, {5, 5, 5}, {11, 11, 11}, 875},
          {cut, {-1, -1, 5}, {5, 5, 11}, 750},
          {add, {4, 4, 9}, {6, 6, 12}, 760},
          {cut, {3, 3, 2}, {7, 7, 8}, 688}}},
        {"corners of different depth",
         {10, 10, 10},
         {{cut, {5, 5, 5}, {11, 11, 11}, 875}, {cut, {-1, -1, 7}, {5, 5, 11}, 800}, {cut, {4, 4, 4}, {6, 6, 8}, 788}}},
        {"blocks side by side",
         {2, 2, 2},
         {{add, {2, 2, 0}, {4, 4, 2}, 16},
          {add, {0, 0, 2}, {4, 4, 3}, 32},
          {cut, {1, 1, 1}, {3, 3, 2.5}, 28},
          {keep, {0.5, 0.5, 0.5}, {3.5, 3.5, 2.8}, 9.95}}},
    };
    // Each case runs with and without forceKernel, and both ways must give the same volumes.
    for (const Case& test : cases)
        for (const bool forceKernel : {false, true}) {
            SCOPED_TRACE(testing::Message() << test.name << (forceKernel ? " by the kernel" : ""));
            LocalGeomGenerator generator;
            // A new solid for every run, since the steps change it in place.
            const Owner<Geometry> solid = box({0, 0, 0}, test.size, &generator);
            BooleanOptions options;
            options.forceKernel = forceKernel;
            for (const Step& step : test.steps) {
                ++options.index;
                ASSERT_EQ(
                    booleanSolidsCopySecondOperand(solid.get(), *box(step.min, step.max), step.operation, options), 0)
                    << options.index;
                EXPECT_NEAR(solid->computeVolume(), step.volume, 1e-9) << options.index;
                AString reason;
                EXPECT_TRUE(solid->validate({}, &reason)) << options.index << reason.c_str();
            }
        }
}

// A pilaster at the corner of two walls. The corner is in its front face, so what remains after the first cut touches
// itself there.
TEST(Boolean, ACornerWithinAFaceIsCutExactly) {
    Owner<Geometry> pilaster = box({-0.5, 0, 0}, {0.5, 1, 10});
    // Both outlines start at (-0.4, 0), in the front face of the pilaster, which reaches from x =
    // -0.5 to 0.5. They share the side from there to (0.8, 1).
    const Arr<XYZ> walls[] = {{{-0.4, 0, 0}, {0.8, 1, 0}, {4.6, 20, 0}, {3.6, 20, 0}},
                              {{-0.4, 0, 0}, {20, 0, 0}, {20, 1, 0}, {0.8, 1, 0}}};
    // The walls are 9 high, so the top layer of volume 1 stays whole. Below it the first cut
    // leaves a strip of 0.2 on the left and a triangle of 0.9 x 0.75 / 2 = 0.3375 on the right;
    // the second wall removes the triangle.
    const double volumes[] = {1 + 9 * (0.2 + 0.3375), 1 + 9 * 0.2};
    for (const int i : {0, 1}) {
        Owner<Geometry> wall(new Geometry);
        ASSERT_EQ(extrudeLoops(wall.get(), loops(makePolygon(walls[i], 11)), {0, 0, 1}, 0, 9), 0);
        ASSERT_EQ(booleanSolidsAbsorbSecondOperand(pilaster.get(), std::move(wall), BooleanOperation::Difference), 0);
        EXPECT_NEAR(pilaster->computeVolume(), volumes[i], 1e-6);
        EXPECT_TRUE(pilaster->validate());
    }
}

// The same with a round column. The wall gets wider from a corner in the column's surface.
TEST(Boolean, ACornerWithinARoundFaceIsCutExactly) {
    const double radius = 0.5;
    // Turning the corner around the column shows whether the result depends on where the round
    // face begins.
    for (const double corner : {0.0, 0.4, 3.5})
        for (const auto& [from, to] : {std::pair(1.0, 2.0), {2.5, 4.0}, {5.0, 5.5}}) {
            SCOPED_TRACE(testing::Message() << corner << " " << from);
            const auto at = [&](double angle) {
                return XYZ(radius * std::cos(corner + angle), radius * std::sin(corner + angle), 0);
            };
            Owner<Geometry> column(new Geometry), wall(new Geometry);
            ASSERT_EQ(extrudeLoops(column.get(), loops(circle({0, 0, 0}, radius, 11)), {0, 0, 1}, 0, 10), 0);
            const XYZ start = at(0);
            // The wall is a triangle with its tip in the column's surface. Its sides run through
            // the points at both angles and are made 8 times as long as these chords, so that the
            // other two corners lie well outside the column.
            ASSERT_EQ(extrudeLoops(
                          wall.get(),
                          loops(makePolygon({start, start + 8 * (at(from) - start), start + 8 * (at(to) - start)}, 21)),
                          {0, 0, 1}, 0, 9),
                      0);
            ASSERT_EQ(booleanSolidsAbsorbSecondOperand(column.get(), std::move(wall), BooleanOperation::Difference), 0);
            // A chord over an angle t cuts off r * r / 2 * (t - sin t). The wall takes what lies
            // between its two chords, which is the difference of two such segments.
            const double area = radius * radius / 2 * (to - std::sin(to) - from + std::sin(from));
            EXPECT_NEAR(column->computeVolume(), 10 * pi * radius * radius - 9 * area, 1e-6);
            EXPECT_TRUE(column->validate());
            // One loop follows the cut and, where both parts touch, the line between them. The other one is at the top.
            for (int i = 0; i < column->getNumFaces(); ++i)
                if (column->getFace(i)->surfaceType() == SurfaceType::Cylinder) {
                    EXPECT_EQ(column->getFace(i)->getNumLoops(), 2);
                }
        }
}

// The pocket and the hole meet in a line on the surface of the hole, down to the bottom of the pocket.
TEST(Boolean, ACornerOfAPocketMayTouchARoundHole) {
    for (const double angle : {0.0, 0.3, 2.5})
        for (const double bottom : {0.0, 2.0}) {
            SCOPED_TRACE(testing::Message() << angle << " " << bottom);
            const Owner<Geometry> block = box({-5, -5, 0}, {5, 5, 3});
            Owner<Geometry> hole(new Geometry), pocket(new Geometry);
            // Unit vectors away from the axis of the hole and across that direction, so the same
            // pocket can be tried at several angles.
            const XYZ out(std::cos(angle), std::sin(angle), 0), aside(-out.y, out.x, 0);
            ASSERT_EQ(extrudeLoops(hole.get(), loops(circle({0, 0, 0}, 1, 11)), {0, 0, 1}, 0, 3), 0);
            // A square standing on its corner, with diagonals of 2 and thus an area of 2. Its
            // nearest corner is at distance 1 from the axis, exactly the radius of the hole.
            ASSERT_EQ(
                extrudeLoops(pocket.get(), loops(makePolygon({out, 2 * out - aside, 3 * out, 2 * out + aside}, 21)),
                             {0, 0, 1}, bottom, 3),
                0);
            for (const Geometry* cutter : {hole.get(), pocket.get()})
                ASSERT_EQ(booleanSolidsCopySecondOperand(block.get(), *cutter, BooleanOperation::Difference), 0);
            // With a bottom of 0 the pocket goes through the block and takes 6; with 2 it is only
            // 1 deep and takes 2.
            EXPECT_NEAR(block->computeVolume(), 300 - 3 * pi - 2 * (3 - bottom), 1e-6);
            AString reason;
            EXPECT_TRUE(block->validate({}, &reason)) << reason.c_str();
        }
}

// Two beams, 1 wide and at 45 degrees. The first one splits the second into two bodies that touch along an edge; the
// larger of these is then subtracted.
TEST(Boolean, OneOfTwoTouchingBodiesCanBeSubtracted) {
    const auto prism = [](const Arr<XYZ>& corners) {
        Owner<Geometry> solid(new Geometry);
        EXPECT_EQ(extrudeLoops(solid.get(), loops(makePolygon(corners)), {0, 0, 1}, 0, 2), 0);
        return solid;
    };
    // The upper side of the slanted beam follows y = x + h and reaches y = 0.5 at x = 0.5 - h =
    // -flush. Ending the first beam there puts its corner exactly on that side, so the two
    // remaining bodies touch in this one edge.
    const double h = std::sqrt(0.5), flush = h - 0.5;
    const XYZ far(15 * h, 15 * h, 0), aside(-h / 2, h / 2, 0);
    const Owner<Geometry> first = prism({{-flush, -0.5, 0}, {15, -0.5, 0}, {15, 0.5, 0}, {-flush, 0.5, 0}}),
                          second = prism({-aside, far - aside, far + aside, aside}),
                          larger = prism({{0.5 + h, 0.5, 0}, far - aside, far + aside, {0.5 - h, 0.5, 0}});
    ASSERT_EQ(booleanSolidsCopySecondOperand(second.get(), *first, BooleanOperation::Difference), 0);
    // Works on a copy, because the divided beam is needed again for the subtraction. The part it
    // shares with the larger body must be all of that body.
    Geometry common(*second);
    common.setGenerator(nullptr);
    EXPECT_EQ(booleanSolidsCopySecondOperand(&common, *larger, BooleanOperation::Intersection), 0);
    EXPECT_NEAR(common.computeVolume(), larger->computeVolume(), 0.01);
    EXPECT_EQ(booleanSolidsCopySecondOperand(second.get(), *larger, BooleanOperation::Difference), 0);
    // What remains is the small body at the lower end, a right triangle with two sides of flush:
    // 0.2071 * 0.2071 / 2 * 2 = 0.0429.
    EXPECT_NEAR(second->computeVolume(), 0.0429, 0.01);
}

// A wedge divides a column into two bodies, which still share an edge on one side.
TEST(Boolean, ASolidCanRemoveOneOfTwoBodiesOnBothSidesOfAnEdge) {
    const auto raise = [](const Arr<XYZ>& corners) {
        Owner<Geometry> solid(new Geometry);
        EXPECT_EQ(extrudeLoops(solid.get(), loops(makePolygon(corners)), {0, 0, 1}, 0, 10), 0);
        return solid;
    };
    const Owner<Geometry> column = raise({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}});
    // The wedge has its tip at (0, 1), in the side of the column, and leaves two bodies of 16 that
    // touch there. The second outline follows the lower side of the upper body and covers it
    // completely.
    for (const Arr<XYZ>& corners :
         {Arr<XYZ>{{0, 1, 0}, {4, 0.2, 0}, {4, 1.8, 0}}, Arr<XYZ>{{0, 1, 0}, {2, 1.4, 0}, {2, 5, 0}, {0, 5, 0}}})
        ASSERT_EQ(booleanSolidsAbsorbSecondOperand(column.get(), raise(corners), BooleanOperation::Difference), 0);
    EXPECT_NEAR(column->computeVolume(), 16, 1e-9);
    // Only the lower body is left, a plain prism with four sides and two ends, with nothing
    // remaining of the shared edge.
    EXPECT_EQ(column->getNumFaces(), 6);
}

// The second notch is where the hole touches the edge of the board.
TEST(Boolean, ABoardCanBeCutAgainAfterAHoleAsWideAsTheBoard) {
    Owner<Geometry> board(new Geometry), hole(new Geometry);
    ASSERT_EQ(extrudeLoops(board.get(), loops(rectangle(0, 0, 10, 2)), {0, 0, 1}, 0, 1), 0);
    ASSERT_EQ(extrudeLoops(hole.get(), loops(circle({5, 1, 0}, 1, 11)), {0, 0, 1}, -1, 2), 0);
    // The hole touches both long edges of the board, so it leaves two bodies that meet in the
    // lines at x = 5.
    ASSERT_EQ(booleanSolidsAbsorbSecondOperand(board.get(), std::move(hole), BooleanOperation::Difference), 0);
    double volume = 20 - pi;
    // The elements of an initializer list are const and can't be moved from, so the notches are
    // passed as copied operands. Each is 0.5 deep in the board. The second covers 1 x 0.5 of it,
    // but the hole already took all except about 0.0434 of that area.
    for (const auto& [notch, removed] :
         {std::pair(box({1, 0.5, -1}, {2, 1.5, 0.5}), 0.5),
          {box({4.5, 1.5, -1}, {5.5, 3, 0.5}), 0.5 * (1 - 0.5 * std::sqrt(0.75) - pi / 6)}}) {
        ASSERT_EQ(booleanSolidsCopySecondOperand(board.get(), *notch, BooleanOperation::Difference), 0);
        volume -= removed;
        EXPECT_NEAR(board->computeVolume(), volume, 1e-6);
    }
}
