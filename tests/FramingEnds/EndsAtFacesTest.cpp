// Where beams end at posts and walls that aren't boxes, or that they meet at an angle.
#include "Kernova/Forms/ExtrusionElem.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/FramingEnds/FramedHall.h"
#include "tests/support/DrawnFamily.h"

#include <cmath>

namespace {

struct EndsAtFacesTest : FramedHall {
    // The section extends further to one side than to the other.
    FamilySymbol* loadUnevenPost() {
        // Has to last until loadFamily has read the saved file on the way out.
        const TempFile file;
        const AString path = (file.folder + "/uneven").c_str();
        ADocument doc;
        initStyleSettings(&doc, UnitSystem::Metric);
        const Family* family = createFamilyOfCategory(&doc, OST_StructuralColumns, false);
        EXPECT_EQ(World::changeIn(&doc,
                                  [&] {
                                      Drawing author(&doc);
                                      const auto* lower = doc.getElementAs<Level>(family->getDummyRefId(0));
                                      const SketchPlane* plane = author.addSketchPlane(lower);
                                      ExtrusionElem::create(
                                          &doc,
                                          author.addSketch(
                                              plane, {{-0.3, -0.8, 0}, {0.6, -0.8, 0}, {0.6, 0.2, 0}, {-0.3, 0.2, 0}}),
                                          0, 10);
                                  }),
                  Err_Success);
        EXPECT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
        return loadFamily(&project, path);
    }
};

TEST_F(EndsAtFacesTest, ABeamTouchesARoundPostFromEverySide) {
    const FamilySymbol* post = ColumnFamily{1.0, true}.load(&project);
    for (const double angle : {0.0, M_PI / 8, M_PI / 4}) {
        // Nothing is deleted between the rounds, so they stand at x = 0, 157 and 314, well out of
        // each other's reach.
        const XYZ at(400 * angle, 0, 8);
        drawColumn(post, {at.x, 0, 0});
        const FamilyInstance* beam = drawLine(at, at + XYZ(10 * std::cos(angle), 10 * std::sin(angle), 0));
        join();
        // The radius of 0.5 is taken off in any direction: 10 - 0.5 = 9.5. Only one end meets a
        // post.
        EXPECT_NEAR(volumeOf(beam) * 2, 9.5, 1e-6) << angle;
    }
}

// The shaft is 1 wide, in the centre of the plate or at its edge.
TEST_F(EndsAtFacesTest, BasePlatesDoNotShortenBeamsHigherUp) {
    // The value is the shaft's offset, but it also selects the family name and moves the second
    // round to y = 25.
    for (const double aside : {0.0, 0.5}) {
        const FamilySymbol* post =
            loadDrawnFamily(&project, aside ? "Edge" : "Middle", OST_StructuralColumns, [&](ADocument* drawn) {
                Drawing author(drawn);
                const auto* lower = drawn->getElementAs<Level>(getOwnerFamily(drawn)->getDummyRefId(0));
                const SketchPlane* plane = author.addSketchPlane(lower);
                const auto draw = [&](double from, double to, double height) {
                    ExtrusionElem::create(
                        drawn, author.addSketch(plane, {{from, -1, 0}, {to, -1, 0}, {to, 1, 0}, {from, 1, 0}}), 0,
                        height);
                };
                // The plate is only 0.1 high, far below the beam at 8. The shaft runs from -0.5 to
                // 0.5 in the first round and from 0 to 1 in the second.
                draw(-1, 1, 0.1), draw(aside - 0.5, aside + 0.5, 10);
            });
        const XYZ at(0, 50 * aside, 8);
        drawColumn(post, {at.x, at.y, 0});
        drawColumn(post, {at.x + 10, at.y, 0});
        const FamilyInstance* beam = drawLine(at, at + XYZ(10, 0, 0));
        join();
        // The centred shafts take 0.5 off each end. Those at the edge take 1 off the start and
        // nothing off the end. Both leave 9, whereas the plates would leave 8.
        EXPECT_NEAR(volumeOf(beam) * 2, 9, 1e-6) << aside;
    }
}

// The girder is 0.5 wide and 1 high. The plates at its ends extend 1 to either side and 0.4 above it.
TEST_F(EndsAtFacesTest, EndPlatesDoNotBelongToTheSectionOfAGirder) {
    const auto drawPlate = [](ADocument* drawn, double from) {
        Drawing author(drawn);
        ExtrusionElem::create(drawn,
                              author.addSketch(author.addSketchPlane(author.addPlane(2, 0)),
                                               {{from, -1, 0}, {from + 0.1, -1, 0}, {from + 0.1, 1, 0}, {from, 1, 0}}),
                              -0.4, 1);
    };
    for (const bool isPart : {false, true}) {
        // Two names, because both variants are loaded into the same project.
        BeamFamily girder{.name = isPart ? "nested plates" : "drawn plates"};
        girder.drawMore = [&](Family* family) {
            ADocument* drawn = family->getDocument();
            Outline box;
            // The planes across the girder mark its ends, so the extent of their origins tells
            // where the plates go.
            for (const ElementId id : drawn->getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
                if (const auto* plane = drawn->getElementAs<RefPlane>(id); std::abs(plane->getNrmVec().x) > 0.5)
                    box.addPoint(plane->getOrigin());
            const FamilySymbol* plate = nullptr;
            if (isPart)
                plate = loadDrawnFamily(drawn, "Plate", OST_GenericModel, [&](ADocument* part) { drawPlate(part, 0); });
            // A plate is 0.1 thick and drawn from its lower side, so the second starts 0.1 before
            // the end.
            for (const double from : {box.getMin().x, box.getMax().x - 0.1})
                if (isPart)
                    Drawing(drawn).place(plate, {from, 0, 0});
                else
                    drawPlate(drawn, from);
        };
        const FamilySymbol* type = girder.load(&project);
        const double x = isPart ? 100 : 0;
        FamilyInstance* placed = nullptr;
        change([&] { placed = asKindOf<FamilyInstance>(building.placeAlong(type, {x, 0, 8}, {x, 20, 8})); });
        const FamilyInstance* beam = drawLine({x, 10, 8}, {x + 10, 10, 8});
        join();
        // Half of the girder's width is taken off: 10 - 0.25. If the plates counted, 9 would be
        // left.
        EXPECT_NEAR(volumeOf(beam) * 2, 9.75, 1e-6) << isPart;
        set(placed, Z_JUSTIFICATION, int(ZJustification::Top));
        Outline box;
        ASSERT_TRUE(placed->getBBox(&box));
        // The girder's own top is aligned with the line at 8 and the plates stick out by 0.4.
        // Aligning the top of the plates would give 8.
        EXPECT_NEAR(box.getMax().z, 8.4, 1e-6) << isPart;
        set(placed, Y_OFFSET_VALUE, -0.25);
        // The offset moves the girder 0.25 towards the beam, so its face is now 0.5 from the line.
        EXPECT_NEAR(volumeOf(beam) * 2, 9.5, 1e-6) << isPart;
    }
}

TEST_F(EndsAtFacesTest, ABeamEndsAtTheFaceOfAFlippedPost) {
    FamilyInstance* post = drawColumn(loadUnevenPost(), {0, 0, 0});
    change([&] { post->flipX(); });
    Outline box;
    // Measured after the flip, so the expected lengths follow the post as it really stands,
    // without assuming which way the section was mirrored.
    ASSERT_TRUE(post->getBBox(&box));
    const FamilyInstance *right = drawLine({0, 0, 8}, {10, 0, 8}), *back = drawLine({0, 0, 8}, {0, 10, 8});
    join();
    EXPECT_NEAR(volumeOf(right) * 2, 10 - box.getMax().x, 1e-6);
    EXPECT_NEAR(volumeOf(back) * 2, 10 - box.getMax().y, 1e-6);
}

// As at a straight wall, no corner of the beam extends into the wall.
TEST_F(EndsAtFacesTest, SlantingBeamsEndAtTheRoundWallsFace) {
    change([&] {
        const ElementId layers = building.draw(new BasicWallType(&project, 1, WallFunction::Exterior))->getId();
        makeNewWall(WallClass::Basic, &project, GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 20, 0, M_PI / 2), layers,
                    ground->getId(), 12)
            ->setStructurallySignificant_(true);
    });
    // The beam's line ends on the wall's centre line at an angle of 1 radian. The beam runs along
    // y, so it meets the wall at a slant.
    const XYZ end(20 * std::cos(1.0), 20 * std::sin(1.0), 8);
    const FamilyInstance* beam = drawLine({end.x, 2, 8}, end);
    join();
    // Treats the wall as straight along its tangent at that point. The slant stretches both
    // halves: (0.5 + 0.135) / 0.841 is about 0.755, which leaves about 14.07 of the 14.83 between
    // the ends of the line.
    const double before = (0.5 + 0.25 * std::cos(1.0)) / std::sin(1.0);  // half of the wall plus half of the beam
    EXPECT_NEAR(volumeOf(beam) * 2, end.y - 2 - before, 1e-6);
}

}  // namespace
