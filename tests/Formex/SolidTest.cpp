/*
 * Builds solids, mostly by extruding closed curve loops, and checks them against volumes, areas,
 * boxes and face ids worked out by hand. A typical test makes a profile with the sample helpers,
 * turns it into a Geometry, then moves, copies, cuts or saves it and measures the result. Face ids
 * come from a LocalGeomGenerator, which has to be set on the Geometry before the extrusion. Saving
 * is checked by writing to text, reading back and comparing the texts, so even a change in the
 * order of edge ends shows up.
 */
#include "Samples.h"

#include "Formex/FaceTools.h"
#include "Ostrel/Exceptions.h"

TEST(Solid, ARecreatedExtrusionKeepsItsIds) {
    LocalGeomGenerator generator;
    // The solids made here share one generator, so an id can only be recognised again through what
    // the generator remembers, not through an earlier solid.
    auto extrude = [&](Owner<CurveLoop> loop) {
        Owner<Geometry> solid(new Geometry);
        solid->setGenerator(&generator);
        EXPECT_EQ(extrudeLoops(solid.get(), loops(std::move(loop)), {0, 0, 1}, 0, 10), 0);
        return solid;
    };
    Owner<Geometry> wall = extrude(rectangle(0, 0, 20, 0.5));
    EXPECT_NEAR(wall->computeVolume(), 100, 1e-9);
    EXPECT_TRUE(wall->validate());
    ASSERT_EQ(wall->getNumFaces(), 6);
    // The ids 0 and 1 go to the bottom and top caps, and the sides follow from 2. The side of
    // curve 14 therefore gets 5 and that of curve 13 gets 4.
    EXPECT_TRUE(vecAlmostEqual(wall->getFaceWithTag(0)->getNormal({}), {0, 0, -1}));
    EXPECT_TRUE(vecAlmostEqual(wall->getFaceWithTag(1)->getNormal({}), {0, 0, 1}));
    EXPECT_TRUE(vecAlmostEqual(wall->getFaceWithTag(2)->getNormal({}), {0, -1, 0}));
    EXPECT_EQ(generator.getFaceId(FaceHist(FaceHistoryKind::SweepSide, 14)), 5);

    std::string stored = std::string(ObjectWriter().write(generator));
    Owner<LocalGeomGenerator> reloaded = ObjectReader::readSingle<LocalGeomGenerator>(stored);
    Owner<Geometry> longer = extrude(rectangle(0, 0, 25, 0.5));
    // The side history holds the curve's id and no dimensions, so stretching the wall from 20 to
    // 25 must not change any id.
    EXPECT_EQ(idsOf(*longer), idsOf(*wall));
    EXPECT_EQ(reloaded->getFaceId(FaceHist(FaceHistoryKind::SweepSide, 13)), 4);

    // Without the third curve, and then with it again.
    extrude(makePolygon({{0, 0, 0}, {20, 0, 0}, {20, 0.5, 0}}, 11));
    // Ids must outlive a solid that doesn't use them. If the generator dropped unused entries
    // during the triangle's extrusion, the full rectangle could come back with different ids.
    EXPECT_EQ(idsOf(*extrude(rectangle(0, 0, 20, 0.5))), idsOf(*wall));
}

TEST(Solid, HolesAndArcsAreMeasuredExactly) {
    struct Case {
        const char* name;
        // Loops may be nested: the second level cuts a hole and the third is solid again. For the
        // island that gives 81 - 49 + 1 = 33 as the cap area.
        OwnerArr<CurveLoop> profile;
        // The area is two caps plus the total length of all loops times the height of 5. For the
        // plate the loops measure 12 outside and pi around the bore.
        double volume, area;
        // Two caps plus one side per curve, where a full circle counts as one curve: 2 + 4 + 1 = 7
        // for the plate.
        int faces;
    } cases[] = {
        {"tube", loops(circle({3, 4, 0}, 2, 1), circle({3, 4, 0}, 1, 2)), 3 * pi * 5, 2 * 3 * pi + 6 * pi * 5, 4},
        {"plate with a bore", loops(rectangle(0, 0, 4, 2), circle({2, 1, 0}, 0.5, 2)), (8 - pi / 4) * 5,
         2 * (8 - pi / 4) + 12 * 5 + pi * 5, 7},
        {"island in a hole", loops(rectangle(0, 0, 9, 9), rectangle(1, 1, 8, 8, 21), rectangle(2, 2, 3, 3, 31)),
         (81 - 49 + 1) * 5, 2 * 33 + (36 + 28 + 4) * 5, 14},
    };
    for (Case& test : cases) {
        SCOPED_TRACE(test.name);
        Geometry solid;
        // The offsets are given in descending order, 7 before 2. The solid must still span z from
        // 2 to 7 and have a positive volume.
        ASSERT_EQ(extrudeLoops(&solid, test.profile, {0, 0, 1}, 7, 2), 0);
        EXPECT_NEAR(solid.computeVolume(), test.volume, 1e-9);
        EXPECT_NEAR(solid.computeArea(), test.area, 1e-9);
        EXPECT_EQ(solid.getNumFaces(), test.faces);
        EXPECT_TRUE(solid.validate());
        Outline box;
        solid.addToBBox(&box);
        EXPECT_NEAR(box.getMin().z, 2, 1e-12);
        EXPECT_NEAR(box.getMax().z, 7, 1e-12);
    }
}

// A slice of a disc of radius 10, in all directions.
TEST(Solid, PointsNextToAnArcAreOnTheRightSide) {
    // The slices are one radian wide and start 0.37 apart, so they overlap and between them cover
    // the full turn, including slices that run past 2 pi.
    for (double start = 0; start < 2 * pi; start += 0.37) {
        const GArc arc({}, {1, 0, 0}, {0, 1, 0}, 10, start, start + 1);
        CurveLoop outline;
        outline.append(arc.copy());
        outline.append(Owner<GCurve>(new GLine(arc.getEnd(1), {})));
        outline.append(Owner<GCurve>(new GLine({}, arc.getEnd(0))));
        Geometry shell;
        const Face* slice = shell.addFace(Plane({0, 0, 1}, {}), outline);
        ASSERT_TRUE(slice);
        for (const double part : {0.05, 0.2, 0.4, 0.6, 0.8, 0.95}) {
            // The points lie 0.01 inside or outside the arc, far more than the tolerance of 1e-7
            // but less than the gap between arc and chord. At part 0.05 that gap is about 0.23, so
            // a test against the chord would put the inner point outside.
            EXPECT_TRUE(slice->isPntWithinFace(0.999 * arc.getPoint(part), 1e-7)) << start << ' ' << part;
            EXPECT_FALSE(slice->isPntWithinFace(1.001 * arc.getPoint(part), 1e-7)) << start << ' ' << part;
        }
    }
}

TEST(Solid, ProfilesThatEncloseNothingAreRefused) {
    Owner<CurveLoop> open = rectangle(0, 0, 4, 2);
    open->removeCurveFromLoop(open->getCurve(1));
    // In order: a loop with a curve missing, a bow tie whose two halves cancel to an area of 0,
    // three points on one line, four points that aren't in one plane, and no loop at all.
    OwnerArr<CurveLoop> cases[] = {loops(std::move(open)),
                                   loops(makePolygon({{0, 0, 0}, {2, 2, 0}, {2, 0, 0}, {0, 2, 0}}, 1)),
                                   loops(makePolygon({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, 1)),
                                   loops(makePolygon({{0, 0, 0}, {1, 0, 0}, {1, 1, 1}, {0, 1, 0}}, 1)), loops()};
    for (const OwnerArr<CurveLoop>& profile : cases) {
        Geometry solid;
        EXPECT_NE(extrudeLoops(&solid, profile, {0, 0, 1}, 0, 1), 0);
        // A refusal must leave no partial result behind, neither faces nor edges.
        EXPECT_EQ(solid.getNumFaces() + solid.getNumEdges(), 0);
    }
}

// Each is combined with a square of 4 x 4. Profiles that only touch it are accepted.
TEST(Solid, OverlappingProfilesAreRefused) {
    // The corners lie on the axes through the centre, so the area is 2 * reach * reach. With a
    // reach of 2 the diamond takes 8 from the square's 16.
    const auto diamond = [](double x, double y, double reach) {
        return makePolygon({{x - reach, y, 0}, {x, y - reach, 0}, {x + reach, y, 0}, {x, y + reach, 0}}, 21);
    };
    struct {
        const char* what;
        Owner<CurveLoop> loop;
        double volume;  // 0: refused
    } cases[] = {
        {"a circle centred on an edge", circle({4, 2, 0}, 1, 21), 0},
        {"a diamond on an edge", diamond(4, 2, 1), 0},
        {"a diamond on a corner", diamond(4, 4, 1), 0},
        {"the same once more", rectangle(0, 0, 4, 4, 21), 0},
        {"a bar across, from edge to edge", rectangle(0, 1, 4, 2, 21), 12},
        {"a hole that touches the edges with its corners", diamond(2, 2, 2), 8},
        {"a neighbour with half an edge in common", rectangle(4, 2, 6, 4, 21), 20},
        {"a neighbour at a corner", rectangle(4, 4, 5, 5, 21), 17},
        {"a hole", rectangle(1, 1, 2, 2, 21), 15},
    };
    // Not const, because the loop is moved out of its row.
    for (auto& row : cases) {
        Geometry solid;
        const Err result = extrudeLoops(&solid, loops(rectangle(0, 0, 4, 4), std::move(row.loop)), {0, 0, 1}, 0, 1);
        // The height is 1, so volumes equal areas: a loop inside the square is subtracted, as in
        // 16 - 4 = 12 for the bar, and one beside it is added, as in 16 + 4 = 20. A refused
        // profile leaves the solid empty, so its volume of 0 is checked as well.
        EXPECT_EQ(result == Err_Success, row.volume > 0) << row.what;
        EXPECT_NEAR(solid.computeVolume(), row.volume, 1e-9) << row.what;
    }
}

TEST(Solid, MovesMirrorsAndCopiesKeepIdsAndVolume) {
    LocalGeomGenerator generator;
    Geometry solid;
    solid.setGenerator(&generator);
    ASSERT_EQ(extrudeLoops(&solid, loops(rectangle(0, 0, 4, 2), circle({2, 1, 0}, 0.5, 2)), {0, 0, 1}, 0, 5), 0);
    const double volume = solid.computeVolume();
    Trf mirror;
    mirror.setMirrorTrf({1, 0, 0}, {1, 2, 3});
    Geometry copy(solid);
    ASSERT_EQ(copy.transform(mirror), 0);
    EXPECT_TRUE(copy.validate());
    // Mirroring turns faces inside out unless their orientation is corrected. Without that the
    // volume would change its sign.
    EXPECT_NEAR(copy.computeVolume(), volume, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(copy.getFaceWithTag(1)->getNormal({}), mirror.mapVector({0, 0, 1})));
    ASSERT_EQ(copy.transform(mirror), 0);
    EXPECT_TRUE(copy.getFaceWithTag(2)->isPlanar());
    // Stretches x only, which would turn the round bore into an ellipse. The call must fail before
    // it changes anything; a stretched solid would have twice the volume.
    Trf uneven({2, 0, 0}, {0, 1, 0}, {0, 0, 1}, {});
    EXPECT_NE(copy.transform(uneven), 0);
    EXPECT_NEAR(copy.computeVolume(), volume, 1e-9);
    EXPECT_EQ(textOf(Geometry(solid)), textOf(solid));

    // When copied to a type, each face is named after its original.
    LocalGeomGenerator target;
    Owner<Geometry> member = solid.copy(GeomCopyData(&target, 7));
    FaceHist history;
    ASSERT_TRUE(target.getFaceHistForId(member->getFace(1)->getTag(), &history));
    // The history consists of the original face's tag, 1, and the 7 handed to GeomCopyData.
    EXPECT_EQ(history, FaceHist(FaceHistoryKind::CopiedFace, 1, 7));
}

// References identify the corners of edges by their ends.
TEST(Solid, MirroredEdgesKeepTheOrderOfTheirEnds) {
    LocalGeomGenerator generator;
    Geometry solid;
    solid.setGenerator(&generator);
    ASSERT_EQ(extrudeLoops(&solid, loops(rectangle(1, 0, 4, 2), circle({2, 1, 0}, 0.5, 2)), {0, 0, 1}, 0, 5), 0);
    Trf mirror;
    mirror.setMirrorTrf({}, {1, 0, 0});
    Geometry mirrored(solid);
    ASSERT_EQ(mirrored.transform(mirror), 0);
    for (int i = 0; i < solid.getNumEdges(); ++i) {
        const Edge &before = *solid.getEdge(i), &after = *mirrored.getEdgeWithTag(before.getTag());
        for (int end = 0; end < 2; ++end)
            EXPECT_TRUE(vecAlmostEqual(after.getVertex(end), mirror.mapPoint(before.getVertex(end))));
        // A mirror reverses the sense in which loops run around their faces. As the ends of an
        // edge stay in place, its two faces have to change sides instead.
        EXPECT_EQ(after.getFace(0)->getTag(), before.getFace(1)->getTag());
    }
    const std::string text = textOf(mirrored);
    EXPECT_EQ(textOf(*ObjectReader::readSingle<Geometry>(text)), text);
}

TEST(Solid, RegionsAndPatternsMoveWithTheirFace) {
    Trf mirror;
    mirror.setMirrorTrf({}, {1, 0, 0});
    for (const Trf& trf : {Trf::translation({10, 0, 0}), mirror}) {
        Owner<Geometry> solid = box({0, 0, 0}, {2, 2, 2});
        Geometry paint;
        // The region is a copy, so the face on the solid doesn't depend on the temporary geometry
        // it was drawn in.
        solid->getFace(1)->acquireOneFaceRegion(
            paint.addFace(Plane({0, 0, 1}, {0, 0, 2}), *rectangle(0, 0, 1, 1))->copy());
        const XYZ origin(1, 1, 2), direction(1, 0, 0);
        solid->getFace(1)->getFillingForWrite()->placeFaceHatching(&origin, &direction, 1, false, nullptr, ElementId(5),
                                                                   0, false);
        solid = ObjectReader::readSingle<Geometry>(textOf(*solid));  // must also work after reopening the document
        ASSERT_EQ(solid->transform(trf), 0);
        const auto* region = asKindOf<Face>(solid->getFace(1)->getRegion(0));
        const GFilling& pattern = *solid->getFace(1)->getFilling();
        EXPECT_TRUE(region->isPntWithinFace(trf.mapPoint({0.5, 0.5, 2}), 1e-9));
        // The mirror plane is upright, so the top face still looks up. A region that was mirrored
        // without correcting its orientation would point down.
        EXPECT_TRUE(vecAlmostEqual(region->getNormal({}), {0, 0, 1}));
        EXPECT_TRUE(vecAlmostEqual(*pattern.getOrigin(), trf.mapPoint(origin)));
        EXPECT_TRUE(vecAlmostEqual(*pattern.getDirection(), trf.mapVector(direction)));
    }
}

// Boxes must be exact for any rotation, because solids outside a box aren't cut.
TEST(Solid, BoundingBoxesOfRoundSolidsAreExact) {
    Owner<CurveLoop> section = circle({}, 1, 11);
    // Stands the circle upright in the XZ plane, 3 away from the origin, so that it crosses the
    // path at a right angle. The sweep gives a ring with radii 3 and 1.
    section->transform(Trf({1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {3, 0, 0}));
    CurveLoop path;
    path.append(GArc({}, {1, 0, 0}, {0, 1, 0}, 3, 0, 2 * pi).copy());
    Geometry ring;
    ASSERT_EQ(createSweptSolid(&ring, path, 0, 0, loops(std::move(section))), 0);
    for (int i = 0; i < 10; ++i) {
        Trf turn;
        turn.setToRotation(XYZ(1, 0.2 * i, 0.3).unit(), 0.6 * i);
        Geometry turned(ring);
        turned.transform(turn);
        Outline extent;
        turned.addToBBox(&extent);
        for (int axis = 0; axis < 3; ++axis) {
            // Along an axis, the centre circle reaches 3 times the sine of the angle between that
            // axis and the ring's own, and the tube adds 1. Unturned, that is 4, 4 and 1. The max
            // keeps rounding from passing a negative number to sqrt.
            const double reach = 3 * std::sqrt(std::max(0.0, 1 - turn.getZ()[axis] * turn.getZ()[axis])) + 1;
            EXPECT_NEAR(extent.getMax()[axis], reach, 1e-8);
            EXPECT_NEAR(extent.getMin()[axis], -reach, 1e-8);
        }
    }
}

TEST(Solid, SolidsAreReadBackUnlessTheTextIsDamaged) {
    LocalGeomGenerator generator;
    Geometry solid;
    solid.setGenerator(&generator);
    ASSERT_EQ(extrudeLoops(&solid, loops(rectangle(0, 0, 4, 1 / 3.0), circle({2, 0.1, 0}, 0.05, 2)), {0, 0, 1}, 0, 5),
              0);
    solid.getFace(2)->setRenderStyleId(ElementId(77));
    solid.getFace(3)->getFillingForWrite()->setStyleId(ElementId(78));
    std::string text = textOf(solid);
    Owner<Geometry> read = ObjectReader::readSingle<Geometry>(text);
    EXPECT_EQ(textOf(*read), text);
    EXPECT_TRUE(read->validate());
    EXPECT_EQ(read->getFace(2)->getRenderStyleId(), ElementId(77));
    EXPECT_EQ(read->getFace(3)->getFilling()->getStyleId(), ElementId(78));
    // Faces point back to their geometry, and after reading this must be the new object.
    EXPECT_EQ(read->getFace(0)->getGeometry(), read.get());

    const struct {
        const char* name;
        std::string from, to;
    } cases[] = {
        {"open loop", " 0.3333333333333333 ", " 9.3333333333333333 "},
        {"no number", " 0.3333333333333333 ", " nan "},
        {"unknown surface", " P ", " Q "},
        {"no such edge", " 1 4 0 ", " 1 4 9000 "},
        {"cut off", text.substr(text.size() - 60, 40), ""},
    };
    for (const auto& test : cases) {
        std::string damaged = text;
        // If the text format changes and a pattern no longer occurs, the case stops here instead
        // of reading undamaged text.
        ASSERT_NE(damaged.find(test.from), std::string::npos) << test.name;
        damaged.replace(damaged.find(test.from), test.from.size(), test.to);
        EXPECT_THROW(ObjectReader::readSingle<Geometry>(damaged), CorruptDataException) << test.name;
    }
}

TEST(Solid, SolidWithAnUndefinedPointIsSavedAsAnEmptyOne) {
    for (const double y : {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
        const Owner<Geometry> solid = box({0, 0, 0}, {1, 1, 1});
        ASSERT_EQ(solid->transform(Trf::translation({0, y, 0})), Err_Success);
        // The move itself succeeds and the bad coordinates are only dealt with on saving. The
        // reader rejects "nan" as corrupt, so writing the points as they are would make the text
        // unreadable.
        EXPECT_EQ(ObjectReader::readSingle<Geometry>(textOf(*solid))->getNumFaces(), 0) << y;
    }
}

TEST(Solid, FormerFaceLoopsSurviveSaving) {
    Owner<Geometry> wall = box({0, 0, 0}, {20, 0.5, 10});
    BooleanOptions options;
    options.keepFormerLoops = true;
    ASSERT_EQ(
        booleanSolidsCopySecondOperand(wall.get(), *box({4, -1, 3}, {7, 2, 7}), BooleanOperation::Difference, options),
        0);
    const std::string text = textOf(*wall);
    const Owner<Geometry> read = ObjectReader::readSingle<Geometry>(text);
    EXPECT_EQ(textOf(*read), text);
    // Runs through the middle of the opening, which spans x 4 to 7 and z 3 to 7, parallel to its
    // sides. The faces as cut offer nothing to hit, so the two hits come from the former outlines
    // of the wall's faces at y = 0 and y = 0.5.
    const GLine through({5, -1, 5}, {5, 2, 5});
    int hits = 0;
    for (int i = 0; i < read->getNumFaces(); ++i) {
        Arr<UV> points;
        hits += intersectFaceWithLine(*read->getFace(i), through, &points);
    }
    EXPECT_EQ(hits, 2);
}
