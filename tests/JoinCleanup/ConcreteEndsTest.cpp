// Concrete beams end in a clean face where they meet other elements: there are no gaps, and no volume counts twice.
#include "Formex/Solids.h"
#include "Gathra/ElementGroup.h"
#include "JoinCleanup/AdjustEndGStep.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/StructuralJoins.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Mullara/CurtainHostAttr.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/HostSolids.h"
#include "Wallix/VWall.h"
#include "tests/Positioning/FramingWorld.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/DrawnFamily.h"

namespace {

// Beams are 1 wide and 2 high, with their tops at 0.
struct ConcreteEndsTest : FramingWorld {
    Drawing building{&project};
    // Ids in the order of drawing. Expected volumes are matched to them by index, so the order of
    // the draw calls decides which number belongs to which beam. Elements that are drawn without
    // being added here still take part in joins, but their volumes are not compared.
    Arr<ElementId> beams;

    // With the origin as far above the bottom as the section is high, a beam hangs from its line
    // and fills z from -2 to 0. Its section is 1 x 2, so an uncut beam has twice its length as
    // volume: 20 long gives 40. Most expected numbers below are 2 times the length measured at
    // mid-width and mid-depth.
    ConcreteEndsTest()
        : FramingWorld(
              {.width = 1.0, .height = 2.0, .originAboveBottom = 2.0, .material = StructuralMaterialType::Concrete}) {}

    // A bearing wall from 5 below the tops of the beams to 3 above them.
    ElementId drawWall(const GCurve& curve, double width) {
        ElementId id;
        change([&] {
            const ElementId wallType =
                building.draw(new BasicWallType(&project, width, WallFunction::Exterior))->getId();
            VWall* wall = makeNewWall(WallClass::Basic, &project, curve, wallType, building.addLevel(-5)->getId(), 8);
            // Beams end at the wall because it counts as structural. When a later test turns this
            // off, the beam gets back the volume of its whole line.
            wall->setStructurallySignificant_(true);
            id = wall->getId();
        });
        return id;
    }
    FamilySymbol* load(const char* name, const std::vector<XYZ>& section) {
        // In a section, x runs across the beam and y is the height relative to its line, so points
        // at y = 0 lie at the level of the line. The z of the points is 0.
        return BeamFamily{.material = StructuralMaterialType::Concrete, .section = section, .name = name}.load(
            &project);
    }
    template <class Work>
    FamilySymbol* loadConcrete(const char* name, ElementId category, Work work) {
        return loadDrawnFamily(&project, name, category, [&](ADocument* drawn) {
            // The material is set before the geometry is drawn, so that the family is already
            // concrete when it reaches the project. The beams in these tests end at such posts and
            // footings.
            asKindOf<Family>(drawn->getOwnerFamilyBase())->setStructMaterialType(StructuralMaterialType::Concrete);
            work(drawn);
        });
    }
    // The beam gets the family in the current type, so a test that mixes sections has to set type
    // before this call. The start point becomes end 0 of the beam and the end point becomes end 1.
    void drawBeam(const XYZ& start, const XYZ& end) { beams.push_back(draw(new GLine(start, end))->getId()); }
    // The angle is in degrees and counts from the x axis towards y. Arcs take their angles in
    // radians instead.
    static XYZ polar(double radius, double degrees) {
        return {radius * std::cos(degrees * M_PI / 180), radius * std::sin(degrees * M_PI / 180), 0};
    }
    // The list of volumes needs at least as many entries as there are ids. The document is a
    // parameter because the same ids are also looked up in the copy that was opened from the file.
    static void expectVolumes(const ADocument* doc, const Arr<ElementId>& ids, const std::vector<double>& volumes,
                              const char* when) {
        for (int i = 0; i < ids.size(); ++i)
            EXPECT_NEAR(volumeOf(doc->getElementAs<FamilyInstance>(ids[i])), volumes[i], 1e-4)
                << when << ", beam " << i;
    }
    void expectOneBodyEach() {
        for (const ElementId id : beams) {
            OwnerArr<Geometry> bodies;
            // Splits each solid into its separate pieces. A sliver left on the far side of a
            // neighbour makes the count 2, and a beam that was cut away completely gives 0, so
            // both fail.
            for (const Geometry* solid : findSolids(*project.getElement(id)->getGRep()))
                solid->getComponents(&bodies);
            EXPECT_EQ(bodies.size(), 1) << id.getInt();
        }
    }
    void expectNoRoomShared(const Arr<ElementId>& ids) {
        // Looks at the first solid of an element, which therefore has to have one.
        const auto getSolid = [&](int i) -> const Geometry& {
            return *findSolids(*project.getElement(ids[i])->getGRep())[0];
        };
        // With k below i, every pair is tested once and no element is compared with itself.
        for (int i = 0; i < ids.size(); ++i)
            for (int k = 0; k < i; ++k) {
                // The intersection is written into its first operand, so it works on a copy and
                // the element in the project keeps its shape.
                Geometry common(getSolid(i));
                common.setGenerator(nullptr);
                EXPECT_EQ(booleanSolidsCopySecondOperand(&common, getSolid(k), BooleanOperation::Intersection),
                          Err_Success);
                // Elements that merely touch may leave a tiny remainder, so the limit is slightly
                // above zero.
                EXPECT_LT(common.computeVolume(), 0.01) << i << " and " << k;
            }
    }
    // Checks the volumes after joining, after undo and redo, and after reopening the file and moving the beams.
    void expectJoined(const std::vector<double>& volumes) {
        // The join is a change of its own, so the undo below takes back the join and leaves the
        // beams drawn. Redo then has to restore the same volumes without another call of autoJoin.
        change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
        expectVolumes(&project, beams, volumes, "joined");
        ASSERT_TRUE(project.getTransactions().undo());
        ASSERT_TRUE(project.getTransactions().redo());
        expectVolumes(&project, beams, volumes, "undone and redone");
        // The move below happens in this second document. The project itself stays where it was
        // drawn, so a test can go on with its original coordinates and call expectJoined again.
        const Owner<ADocument> opened = reopen();
        expectVolumes(opened.get(), beams, volumes, "opened");
        EXPECT_EQ(World::changeIn(opened.get(),
                                  [&] {
                                      // Supports have to move together with the beams, or the
                                      // beams would leave the faces at which they end. The test
                                      // for a curve driver finds what is drawn along a line, walls
                                      // included; the other one adds structural members without
                                      // such a line. A shift of the whole structure must not alter
                                      // any volume.
                                      kvo::Set<ElementId> all;
                                      for (const ElementId id : opened->getAllElementIds())
                                          if (const Element* element = opened->getElement(id);
                                              element->getCurveDriver() || isStructuralMember(*element))
                                              all.insert(id);
                                      EXPECT_EQ(transformElements(opened.get(), {all.begin(), all.end()},
                                                                  Trf::translation({3, 4, 0})),
                                                Err_Success);
                                  }),
                  Err_Success);
        expectVolumes(opened.get(), beams, volumes, "moved");
    }
};

TEST_F(ConcreteEndsTest, AJoistFillsTheLedgeOfItsGirder) {
    // The foot is 2 wide from -2 to -1, and the stem above it is 1 wide. The joist is 1 deep, so
    // it meets the stem and lies on top of the foot.
    FamilySymbol* ledge = load(
        "Ledge",
        {{-1, -2, 0}, {1, -2, 0}, {1, -1, 0}, {0.5, -1, 0}, {0.5, 0, 0}, {-0.5, 0, 0}, {-0.5, -1, 0}, {-1, -1, 0}});
    const FamilySymbol* block = load("Block", {{-1, -2, 0}, {1, -2, 0}, {1, 0, 0}, {-1, 0, 0}});
    FamilySymbol* joist = load("Joist", {{-0.5, -1, 0}, {0.5, -1, 0}, {0.5, 0, 0}, {-0.5, 0, 0}});
    type = ledge;
    Element* girder = draw(new GLine({20, -15, 0}, {20, 15, 0}));
    type = joist;
    drawBeam(XYZ(20, 0, 0) - polar(12, 30), {20, 0, 0});
    // The side of the stem is 0.5 from the girder's line. At 30 degrees that shortens the joist by
    // 0.5 / cos 30 = 0.5774, so 12 becomes 11.4226, with a section of 1 x 1.
    expectJoined({11.4226});
    change([&] { EXPECT_EQ(Drawing::changeType(girder, block->getId()), Err_Success); });
    // The side is now 1 from the line, which takes 1 / cos 30 = 1.1547 off the 12. The joist
    // follows the new type of its girder without another autoJoin.
    expectVolumes(&project, beams, {10.8453}, "girder as wide as its foot");
    ASSERT_TRUE(project.getTransactions().undo());
    expectVolumes(&project, beams, {11.4226}, "undone");
}

// Girders with an upstand or a downstand on either side. A joist of 1 x 1 fills the trough on its own side, but not the
// one behind the girder.
TEST_F(ConcreteEndsTest, JoistDoesNotFillTheTroughBehindItsGirder) {
    FamilySymbol* girders[] = {load("Standing", {{-1, -2, 0},
                                                 {1, -2, 0},
                                                 {1, -0.6, 0},
                                                 {0.8, -0.6, 0},
                                                 {0.8, -1, 0},
                                                 {0.5, -1, 0},
                                                 {0.5, 0, 0},
                                                 {-0.5, 0, 0},
                                                 {-0.5, -1, 0},
                                                 {-0.8, -1, 0},
                                                 {-0.8, -0.6, 0},
                                                 {-1, -0.6, 0}}),
                               load("Hanging", {{-0.5, -2, 0},
                                                {0.5, -2, 0},
                                                {0.5, -0.3, 0},
                                                {0.8, -0.3, 0},
                                                {0.8, -0.7, 0},
                                                {1, -0.7, 0},
                                                {1, 0, 0},
                                                {-1, 0, 0},
                                                {-1, -0.7, 0},
                                                {-0.8, -0.7, 0},
                                                {-0.8, -0.3, 0},
                                                {-0.5, -0.3, 0}})};
    FamilySymbol* joist = load("Joist", {{-0.5, -1, 0}, {0.5, -1, 0}, {0.5, 0, 0}, {-0.5, 0, 0}});
    for (int i = 0; i < 4; ++i) {
        // The girders are 40 apart along y, so that the four cases cannot touch each other.
        const XYZ end(0, 40.0 * i, 0);
        type = girders[i % 2];
        draw(new GLine(end - XYZ(0, 10, 0), end + XYZ(0, 10, 0)));
        type = joist;
        drawBeam(end + polar(12, i < 2 ? 0 : 150), end);
    }
    // At a right angle, 0.5 is lost to the stem. The upstand takes another 0.2 x 0.4 = 0.08 and
    // leaves 11.42. The hanging girder takes 0.5 x 0.3 at its flange and 0.08 at its lip, which
    // leaves 11.27. At 150 degrees these losses are divided by cos 30: 12 - 0.58 / 0.8660 =
    // 11.3303 and 12 - 0.73 / 0.8660 = 11.1571.
    expectJoined({11.42, 11.27, 11.3303, 11.1571});
}

TEST_F(ConcreteEndsTest, ThreeBeamsJoinAtOnePoint) {
    for (int i = 0; i < 3; ++i)
        drawBeam({0, 0, 0}, polar(10, 120 * i));
    // The first beam runs on to the far side of the second, 0.5 / sin 60 = 0.5774 past the point,
    // and the second stops as far before it. The third ends in a V between them: it starts 0.5774
    // from the point on its axis and 0.2887 at its sides, 0.4330 on average, so its volume is 2 x
    // 9.5670.
    expectJoined({21.1547, 18.8453, 19.1340});
}

// The remaining beams meet as if there had never been a third one.
TEST_F(ConcreteEndsTest, BeamsRejoinWhenAThirdOneLeavesTheCorner) {
    // The beam in the middle of each row is the one that leaves. It stands alone afterwards, so
    // its second number is 20, twice its length of 10. The last row mirrors the third one about
    // the x axis and has the same volumes.
    const struct {
        double degrees[3];
        std::vector<double> joined, apart;
    } rows[] = {{{0, 90, 180}, {21, 19, 19}, {20, 20, 20}},
                {{0, 120, 240}, {21.1547, 18.8453, 19.1340}, {21.1547, 20, 18.8453}},
                {{0, 120, 60}, {20.8660, 19.1340, 18.5566}, {20.5774, 20, 18.8453}},
                {{0, 240, 300}, {20.8660, 19.1340, 18.5566}, {20.5774, 20, 18.8453}}};
    for (const auto& row : rows) {
        beams.clear();
        for (const double degrees : row.degrees)
            drawBeam({0, 0, 0}, polar(10, degrees));
        change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
        expectVolumes(&project, beams, row.joined, "joined");
        // There is no autoJoin after the move. The two beams that stay have to find their new ends
        // as part of this change.
        change([&] { EXPECT_EQ(transformElements(&project, {beams[1]}, Trf::translation({0, 0, 40})), Err_Success); });
        expectVolumes(&project, beams, row.apart, "moved away");
        // Clearing the list at the top of the loop only forgets the ids. The beams have to be
        // deleted as well, since the next row starts at the same point and would join them.
        change([&] {
            for (const ElementId id : beams)
                project.deleteElementAndChildren(id);
        });
    }
}

// Both beams are offset to the outside of the corner formed by their lines.
TEST_F(ConcreteEndsTest, OffsetBeamsStillCloseTheirCorner) {
    for (const double offset : {0.5, 0.55, 1.5}) {
        beams.clear();
        // The lines leave the corner along x and y. The inside of the corner is to the left of the
        // first and to the right of the second, so the offsets need opposite signs to move both
        // beams outwards.
        drawBeam({0, 0, 0}, {10, 0, 0});
        drawBeam({0, 0, 0}, {0, 10, 0});
        set(project.getElementAs<FamilyInstance>(beams[0]), Y_OFFSET_VALUE, -offset);
        set(project.getElementAs<FamilyInstance>(beams[1]), Y_OFFSET_VALUE, offset);
        change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
        double volume = 0;
        for (const ElementId id : beams)
            volume += volumeOf(project.getElementAs<FamilyInstance>(id));
        // The shifted lines cross at (-offset, -offset), which makes both beams longer by the
        // offset. One also runs 0.5 past the crossing and the other stops 0.5 before it, so this
        // cancels out in the sum. An offset of 1.5 gives 2 x 23 = 46. The check for shared room
        // below keeps an overlap from making up for a gap.
        EXPECT_NEAR(volume, 2 * (20 + 2 * offset), 1e-3) << offset;
        expectNoRoomShared(beams);
        change([&] { project.deleteElementsAndChildren(beams); });
    }
}

// Beams drawn along their tops, then rotated onto their sides.
TEST_F(ConcreteEndsTest, BeamsRotatedOntoTheirSidesFormCorners) {
    type = load("Trapezoid", {{-0.3, -1, 0}, {0.3, -1, 0}, {0.5, 0, 0}, {-0.5, 0, 0}});
    for (const double degrees : {90, -90, 60}) {
        beams.clear();
        drawBeam({0, 0, 0}, {10, 0, 0});
        drawBeam({0, 0, 0}, polar(10, degrees));
        // The angle is set before joining, so the corner has to be formed from the turned
        // sections, where the sloping sides of the trapezoid face up and down.
        for (const ElementId id : beams)
            set(project.getElementAs<FamilyInstance>(id), STRUCTURAL_BEND_DIR_ANGLE, M_PI / 2);
        change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success) << degrees; });
        expectOneBodyEach();
        expectNoRoomShared(beams);
        change([&] { project.deleteElementsAndChildren(beams); });
    }
}

TEST_F(ConcreteEndsTest, ASharpCornerIsFilled) {
    drawBeam({0, 0, 0}, {12, 0, 0});
    drawBeam({0, 0, 0}, polar(12, 45));
    // The second beam stops at the near side of the first and loses 0.5 / sin 45 = 0.7071 of its
    // 12. The first gets a square end 0.5 x tan 22.5 = 0.2071 past the corner, where its near side
    // meets the far side of the second. So the second beam's end is covered completely: 2 x
    // 12.2071 and 2 x 11.2929.
    expectJoined({24.4142, 22.5858});
}

// The wide beam is twice as wide as the other, cuts off its side and keeps its length.
TEST_F(ConcreteEndsTest, AWideBeamReachesTheTipOfASharpCorner) {
    FamilySymbol *usual = type, *wide = load("Wide", {{-1, -2, 0}, {1, -2, 0}, {1, 0, 0}, {-1, 0, 0}});
    for (const double degrees : {45, 30}) {
        // The angle also serves as the y of the corner, which keeps the two pairs apart.
        const XYZ corner(0, degrees, 0);
        type = usual;
        drawBeam(corner, corner + XYZ(20, 0, 0));
        type = wide;
        drawBeam(corner, corner + polar(20, degrees));
    }
    // The side of the wide beam is 1 from its line, so the other loses 1 / sin 45 = 1.4142 or 1 /
    // sin 30 = 2 of its 20: 2 x 18.5858 = 37.1716 and 2 x 18 = 36. The wide ones stay at 4 x 20.
    expectJoined({37.1716, 80, 36, 80});
}

TEST_F(ConcreteEndsTest, BeamsEndOnARoundWall) {
    // The arc goes from -1 to 1 radian, which includes the second beam at 30 degrees. Its z of -5
    // is that of the level on which the wall stands.
    drawWall(GArc({0, 0, -5}, {1, 0, 0}, {0, 1, 0}, 10, -1, 1), 0.5);
    drawBeam({0, 0, 0}, {10, 0, 0});
    drawBeam(polar(20, 30), polar(10, 30));
    // The first beam comes from inside and ends at radius 9.75, the second from outside at 10.25.
    // Flat ends would give 19.5 for both. Across the width of 1 the face curves away by 0.004 on
    // average, which shortens the first to 9.7457 and lengthens the second to 9.7541.
    expectJoined({19.4915, 19.5081});
}

TEST_F(ConcreteEndsTest, BeamContinuesFromTheEndOfAnArch) {
    beams.push_back(draw(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, M_PI / 2))->getId());
    drawBeam({0, 10, 0}, {0, 20, 0});
    // The arch is 15.708 long and runs on straight for 0.5, to the far side of the second beam: 2
    // x 16.208. The second starts at the outside of the arch, at radius 10.5. Half of its width
    // meets the curved part and follows it, which adds 0.002 to a length of 9.5.
    expectJoined({32.4159, 19.0040});
    while (claimReport("Bending wrong ref plane"))  // expected: planes along an arch are no longer flat
        continue;
}

// The line where the beam ends is offset from the arch, to either side.
TEST_F(ConcreteEndsTest, BeamJoinsAnArchOffsetFromItsLine) {
    for (const double aside : {0.75, -0.75}) {
        // The factor of 40 puts the two arches at y = 30 and y = -30, away from each other.
        const XYZ center(0, 40 * aside, 0);
        set(draw(new GArc(center, {1, 0, 0}, {0, 1, 0}, 10, 0, M_PI / 2)), Y_OFFSET_VALUE, aside);
        drawBeam(center + polar(10, 45) + polar(10, 75), center + polar(10, 45));
    }
    // The beam comes from outside, 30 degrees off the radius. The first arch is shifted inwards,
    // so its outer face has a radius of 9.75 and the beam grows beyond its 10 to reach it, to
    // 10.2967. The second is shifted outwards, with its face at 11.25, and the beam shrinks to
    // 8.5876.
    expectJoined({20.5934, 17.1752});
    while (claimReport("Bending wrong ref plane"))
        continue;
}

// A horizontal beam followed by a sloping one. They share the face between them, in whichever direction they were
// drawn.
TEST_F(ConcreteEndsTest, LevelAndSlopingBeamsJoinWithoutAGap) {
    const XYZ level(-12, 0, 0), high(12, 0, 2);
    // The two low bits of the number choose the direction of the level beam and of the sloping
    // one, so the four passes cover all combinations.
    for (int drawn = 0; drawn < 4; ++drawn) {
        const XYZ shift(0, 10.0 * drawn, 0);
        drawBeam(drawn & 1 ? level + shift : shift, drawn & 1 ? shift : level + shift);
        drawBeam(drawn & 2 ? high + shift : shift, drawn & 2 ? shift : high + shift);
    }
    // The shared face halves the bend of 9.46 degrees. The beams hang below their lines, on the
    // outside of the bend, so at mid-depth, 1 below, both are longer by tan 4.73 = 0.0828. That
    // gives 2 x 12.0828 = 24.1655 and 2 x (12.1655 + 0.0828) = 24.4966.
    expectJoined({24.1655, 24.4966, 24.1655, 24.4966, 24.1655, 24.4966, 24.1655, 24.4966});
}

// The braces barely overlap in height. Each is 8 long, and they share the face between them.
TEST_F(ConcreteEndsTest, SteepBracesJoinWithoutAGap) {
    // The line runs through the middle of this section. A slanted face through the bend therefore
    // adds as much on one side as it takes on the other, and the volume stays at 8 x 1 x 1.
    type =
        BeamFamily{
            .width = 1.0, .originAboveBottom = 0.5, .material = StructuralMaterialType::Concrete, .name = "Brace"}
            .load(&project);
    const double slopes[][2] = {{75, 60}, {60, 100}, {89, 80}, {90, 45}};
    for (int i = 0; i < 4; ++i)
        for (const double way : {-8, 8}) {
            // The first brace of a pair goes down from the bend and takes the first slope, the
            // second goes up and takes the other. The y of the polar point is used as height, so
            // the slopes are measured from the horizontal.
            const XYZ flat = way * polar(1, slopes[i][way > 0]), bend(0, 10.0 * i, 0);
            beams.push_back(draw(new GLine(bend, bend + XYZ(flat.x, 0, flat.y)), StructuralType::Brace)->getId());
        }
    expectJoined(std::vector<double>(8, 8.0));
}

// A section without corners.
TEST_F(ConcreteEndsTest, RoundBeamsMeetInAnEllipse) {
    type =
        BeamFamily{.width = 1.0, .material = StructuralMaterialType::Concrete, .isRound = true, .name = "Round"}.load(
            &project);
    drawBeam({0, 0, 0}, {12, 0, 0});
    drawBeam({0, 0, 0}, {0, 12, 0});
    // Both beams are cut by the plane that halves the corner. It passes through the ends of their
    // lines, so the volumes stay at 12 x pi / 4 = 9.4248.
    expectJoined({9.4248, 9.4248});
}

// A thin beam and three thick ones, all in the same plane.
TEST_F(ConcreteEndsTest, RoundBeamsOfDifferentSizesDoNotOverlap) {
    const auto load = [&](double width, const char* name) {
        return BeamFamily{.width = width, .material = StructuralMaterialType::Concrete, .isRound = true, .name = name}
            .load(&project);
    };
    FamilySymbol *thin = load(0.5, "Thin"), *thick = load(1.0, "Thick");
    for (const double degrees : {270, 240, 75, 210}) {
        type = degrees == 270 ? thin : thick;
        drawBeam(polar(12, degrees), {0, 0, 0});
    }
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    expectNoRoomShared(beams);
}

TEST_F(ConcreteEndsTest, ConsecutiveRoundArchesJoinWithoutAGap) {
    type =
        BeamFamily{.width = 1.0, .material = StructuralMaterialType::Concrete, .isRound = true, .name = "Round"}.load(
            &project);
    for (int i = 0; i < 2; ++i)
        beams.push_back(draw(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, i, i + 1))->getId());
    // The arcs are 1 radian long each, so 10 along the line, and share the end at 1 radian. They
    // have the same direction there, so a square face fits both and the volumes are 10 x pi / 4.
    expectJoined({7.8540, 7.8540});
    while (claimReport("Bending wrong ref plane"))
        continue;
}

// The joist ends inside its girder, which is cut from it. The control moves that end.
TEST_F(ConcreteEndsTest, RoundJoistIsCutByItsGirder) {
    type =
        BeamFamily{.width = 1.0, .material = StructuralMaterialType::Concrete, .isRound = true, .name = "Round"}.load(
            &project);
    const Element* girder = draw(new GLine({20, -15, 0}, {20, 15, 0}));
    drawBeam({8, 0, 0}, {20, 0, 0});
    // An uncut joist would have 12 x pi / 4 = 9.4248. It loses half of the room that two crossing
    // cylinders of radius 0.5 have in common: 16 / 3 x 0.125 / 2 = 0.3333.
    expectJoined({9.0915});
    const auto drag = [&](double way) {
        const AdjustEndGStep* step = AdjustEndGStep::getAdjustEndGStep(project.getElement(beams[0]), 1);
        ASSERT_TRUE(step);
        ASSERT_EQ(step->getShapeHandles().size(), 1);
        const ShapeHandleForEndAdjust& handle = step->getShapeHandles()[0];
        EXPECT_EQ(handle.m_refId, girder->getId());
        EXPECT_TRUE(vecAlmostEqual(handle.m_dirVec, {1, 0, 0}));
        Pick pick(beams[0]);
        // The tag selects the handle within the beam, so the drag moves this end and not the whole
        // joist.
        pick.pushTag(handle.m_tag);
        // The drag also goes 1 sideways, across the direction of the handle. The expected volumes
        // contain nothing of that part.
        change([&] { EXPECT_EQ(dragPick(&project, pick, {way, 1, 0}), Err_Success); });
    };
    drag(-5);
    // This is 11.5 x pi / 4: the end is square and stands at x = 19.5, the side of the girder,
    // although the drag asked for 5. From there, 0.5 brings it back to the girder's line.
    expectVolumes(&project, beams, {9.0321}, "before the girder");
    drag(0.5);
    expectVolumes(&project, beams, {9.0915}, "in its middle again");
}

TEST_F(ConcreteEndsTest, ThreeRoundBeamsJoinAtOnePoint) {
    type =
        BeamFamily{.width = 1.0, .material = StructuralMaterialType::Concrete, .isRound = true, .name = "Round"}.load(
            &project);
    for (int i = 0; i < 3; ++i)
        drawBeam({0, 0, 0}, polar(12, 120 * i));
    // The first two share a plane and keep 12 x pi / 4. The third yields to the round sides of
    // both and loses 0.2887.
    expectJoined({9.4248, 9.4248, 9.1361});
}

// Measured from a plane at x = 25 to the end of a beam at the side of a wall.
TEST_F(ConcreteEndsTest, DimensionFollowsTheBeamEnd) {
    ElementId dimension;
    drawBeam({0, 0, 0}, {20, 0, 0});
    // Works on any document that has the dimension, so the same check serves for the reopened
    // file.
    const auto expectDistance = [&](const ADocument* doc, double distance, const char* when) {
        const auto* measured = doc->getElementAs<LinearConstraint>(dimension);
        ASSERT_TRUE(measured) << when;
        ElementEvaluator evaluator(measured);
        EXPECT_NEAR(measured->getSegValue(evaluator, 0), distance, 1e-6) << when;
    };
    change([&] {
        // The end face is looked up in the geometry of the type, where the beam runs along x. Its
        // tag, combined with the id of the beam, gives the reference for the dimension. It is
        // taken before there is a wall, so it has to survive the cutting of the end later on.
        int end = -1;
        for (const Geometry* solid : findSolids(*type->getGRep()))
            for (int i = 0; i < solid->getNumFaces(); ++i)
                if (vecAlmostEqual(solid->getFace(i)->getNormal({}), {1, 0, 0}))
                    end = solid->getFace(i)->getTag();
        dimension =
            LinearConstraint::create(&project, {Drawing::refTo(building.addPlane(0, 25)), GeomRef(beams[0], end, true)},
                                     {1, 0, 0}, {0, 0, 1})
                ->getId();
    });
    expectDistance(&project, 5, "alone");
    const ElementId wall = drawWall(GLine({20, -5, -5}, {20, 5, -5}), 0.5);
    expectJoined({39.5});
    // The side of the wall is at 20 - 0.25 = 19.75, and 25 - 19.75 = 5.25. A wall of 1.0 puts the
    // end at 19.5, hence the 5.5 further down.
    expectDistance(&project, 5.25, "at the wall");
    expectDistance(reopen().get(), 5.25, "opened");
    change([&] {
        const ElementId thick = building.draw(new BasicWallType(&project, 1.0, WallFunction::Exterior))->getId();
        EXPECT_EQ(Drawing::changeType(project.getElement(wall), thick), Err_Success);
    });
    expectDistance(&project, 5.5, "at a thicker wall");
    change([&] { project.deleteElementAndChildren(wall); });
    expectDistance(&project, 5, "alone again");
    // Undo brings back the wall that was just deleted, which is the thick one.
    ASSERT_TRUE(project.getTransactions().undo());
    expectDistance(&project, 5.5, "undone");
}

// They bend by 2 degrees, or fall by 2 percent. Each keeps its length.
TEST_F(ConcreteEndsTest, NearlyStraightBeamsOfTwoSizesKeepTheirLength) {
    FamilySymbol *usual = type, *wide = load("Wide", {{-1, -2, 0}, {1, -2, 0}, {1, 0, 0}, {-1, 0, 0}}),
                 *deep = load("Deep", {{-0.5, -3, 0}, {0.5, -3, 0}, {0.5, 0, 0}, {-0.5, 0, 0}});
    for (FamilySymbol* other : {wide, deep}) {
        const XYZ bend(0, other == wide ? 0 : 40, 0);
        type = usual;
        drawBeam(bend, bend + XYZ(15, 0, 0));
        type = other;
        drawBeam(bend, bend + (other == wide ? polar(15, 178) : XYZ(-15, 0, 0.3)));
    }
    // The shared face halves the bend. In plan it passes through the middle of both beams, so 2 x
    // 15 and 4 x 15 are unchanged. In the second pair the beams hang on the outside of the bend
    // and gain 0.01 per unit of depth: 2 x 15.01 = 30.02, and 3 x (15.003 + 0.015) = 45.054 for
    // the deep one, whose middle is 1.5 below its line.
    expectJoined({30, 60, 30.02, 45.054});
}

// Two collinear beams that are moved out of line after joining form the same flat corner as if they had been drawn that
// way.
TEST_F(ConcreteEndsTest, BeamsFormACornerWhenTheirSharedEndMoves) {
    drawBeam({-15, 0, 0}, {0, 0, 0});
    drawBeam({0, 0, 0}, {20, 0, 0});
    expectJoined({30, 40});
    // These are positions, not steps: the shared end is set to y = aside. The beams are not joined
    // again in between.
    for (const double aside : {0.03, 0.4, 1.0}) {
        change([&] {
            for (const int i : {0, 1}) {
                auto* beam = project.getElementAs<FamilyInstance>(beams[i]);
                // The shared point is end 1 of the first beam and end 0 of the second. Both are
                // moved in one change, so the beams still meet when it is finished.
                EXPECT_EQ(beam->getCurveDriverForWrite()->setLineEnd(beam, 1 - i, {0, aside, 0}), Err_Success);
            }
        });
        expectVolumes(&project, beams, {2 * std::hypot(15, aside), 2 * std::hypot(20, aside)}, "moved aside");
    }
}

// Both end at the post, but far apart.
TEST_F(ConcreteEndsTest, AKneeBraceIsJoinedToThePostOfItsBeam) {
    const FamilySymbol* post =
        loadConcrete("Post", OST_StructuralColumns, [](ADocument* drawn) { drawPost(drawn, 1); });
    change([&] {
        const Level *low = building.addLevel(-10), *high = building.addLevel(0);
        ColumnFamily::place(&building, post, {0, 0, -10}, low, high);
    });
    drawBeam({0, 0, 0}, {20, 0, 0});
    const FamilyInstance* brace = draw(new GLine({0, 0, -6}, {6, 0, 0}), StructuralType::Brace);
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    // The side of the post is 0.5 from the start of the beam: 2 x 19.5.
    EXPECT_NEAR(volumeOf(project.getElementAs<FamilyInstance>(beams[0])), 39, 1e-4) << "from the side of the post";
    // The brace starts 6 below the beam, and its end 0 has to be carried although the beam is not
    // near it.
    EXPECT_TRUE(brace->hasCarrier(0));
}

// A corner of two beams, each 20 long.
TEST_F(ConcreteEndsTest, UserChosenBeamRunsThroughTheCorner) {
    drawBeam({-20, 0, 0}, {0, 0, 0});
    drawBeam({0, 0, 0}, {0, 20, 0});
    // The first beam runs 0.5 past the corner, to the far side of the second, which stops 0.5
    // short: 2 x 20.5 and 2 x 19.5.
    expectJoined({41, 39});
    // End 0 of the second beam lies at the corner. The call swaps the roles there, and the next
    // two calls of autoJoin must not swap them back, not even when a third beam arrives.
    change([&] { DLLAccess_Trussel::getInstance().makePrimaryAtEnd(project.getElement(beams[1]), 0); });
    expectVolumes(&project, beams, {39, 41}, "chosen");
    expectJoined({39, 41});
    drawBeam({0, 0, 0}, {20, 0, 0});
    expectJoined({39, 41, 39});
}

// One beam continues into a corner; the other one supports joists on both parts.
TEST_F(ConcreteEndsTest, BothPartsOfASplitBeamJoinItsNeighbours) {
    const auto split = [&](ElementId id, const XYZ& at) {
        ElementId rest;
        change([&] {
            EXPECT_EQ(SplitHelper::createHelper(project.getElement(id))
                          ->splitElem(&project, at, {0, 0, -1}, 0.2, nullptr, &rest),
                      Err_Success);
        });
        // The piece that was split off goes to the end of the list, so the entries before it keep
        // their index. After both splits, index 5 belongs to the corner beam and 6 to the girder.
        beams.push_back(rest);
    };
    drawBeam({-20, 0, 0}, {0, 0, 0});
    drawBeam({0, 0, 0}, {0, 20, 0});
    drawBeam({40, -15, 0}, {40, 15, 0});
    for (const double y : {-8, 8})
        drawBeam({40, y, 0}, {60, y, 0});
    expectJoined({41, 39, 60, 39, 39});
    split(beams[0], {-10, 0, 0});
    split(beams[2], {40, 0, 0});
    // At the corner the roles change: beams[1] now runs through with 2 x 20.5, and the piece that
    // was split off stops at 2 x 9.5. The three volumes add up to 80, as 41 and 39 did. The girder
    // becomes two halves of 2 x 15, and the joists keep their length.
    expectVolumes(&project, beams, {20, 41, 30, 39, 39, 19, 30}, "split");
    expectJoined({20, 41, 30, 39, 39, 19, 30});
}

// The joists are 0.6 above or below the lines of their girders, and stay at that height when the girder moves.
TEST_F(ConcreteEndsTest, JoistsAreCutByHigherAndLowerGirders) {
    for (const double z : {-0.6, 0.6}) {
        draw(new GLine({0, 50 * z - 10, 0}, {0, 50 * z + 10, 0}));
        drawBeam({0, 50 * z, z}, {20, 50 * z, z});
    }
    // A joist shares 1.4 of its depth of 2 with the girder and is cut back by 0.5 over that
    // height: 40 - 0.5 x 1.4 = 39.3. The remaining 0.6 still reaches the girder's line.
    expectJoined({39.3, 39.3});
}

// A joist between two girders.
TEST_F(ConcreteEndsTest, JoinedJoistCanBeMovedDown) {
    for (const double x : {0, 20})
        draw(new GLine({x, -10, 0}, {x, 10, 0}));
    drawBeam({0, 0, 0}, {20, 0, 0});
    // The joist loses 0.5 at both ends over its full depth: 2 x 19. Once it has moved down by 0.5,
    // only 1.5 of the depth is next to the girders, which gives 40 - 2 x 0.5 x 1.5 = 38.5.
    expectJoined({38});
    change([&] { EXPECT_EQ(transformElements(&project, {beams[0]}, Trf::translation({0, 0, -0.5})), Err_Success); });
    // Joining shapes the solid only. The line keeps its full 20, and the move has to shift it
    // without shortening it to the cut ends.
    const GCurve* line = project.getElement(beams[0])->getCurveDriver()->getCurve();
    EXPECT_TRUE(vecAlmostEqual(line->getEnd(0), {0, 0, -0.5}) && vecAlmostEqual(line->getEnd(1), {20, 0, -0.5}));
    expectJoined({38.5});
}

// Both beams end at the top of the column.
TEST_F(ConcreteEndsTest, BeamsDoNotOverlapALeaningColumn) {
    FamilySymbol *beamType = type,
                 *post = loadConcrete("Post", OST_StructuralColumns, [](ADocument*drawn) { drawPost(drawn, 1); });
    type = post;
    // The column is not in the list of beams, so it gets a list of its own, to which the beams are
    // added before the pairs are compared.
    Arr<ElementId> all{draw(new GLine({0, 0, -10}, {3, 0, 0}), StructuralType::Column)->getId()};
    type = beamType;
    drawBeam({3, 0, 0}, {23, 0, 0});
    drawBeam({3, 0, 0}, {3, 20, 0});
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    all.append(beams);
    expectNoRoomShared(all);
}

TEST_F(ConcreteEndsTest, LeaningColumnAttachesToAnExistingBeam) {
    drawBeam({0, 0, 0}, {9, 0, 0});
    type = ColumnFamily().load(&project);
    const FamilyInstance* column = draw(new GLine({4, 0, -10}, {0, 0, 0}), StructuralType::Column);
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    // End 1 is the top of the column, which lies at the start of the beam.
    EXPECT_TRUE(column->getCurveDriver()->isAttachedAtEndTo(1, beams[0]));
}

// The wall ended at half the depth of the beam before the beam was drawn.
TEST_F(ConcreteEndsTest, BeamOverALowWallIsNotCut) {
    const ElementId wall = drawWall(GLine({0, -15, -5}, {0, 15, -5}), 1);
    // The wall stands at -5, so a height of 4 puts its top at -1.
    change([&] { EXPECT_EQ(project.getElementAs<VWall>(wall)->setHeight(4), Err_Success); });
    drawBeam({0, 0, 0}, {20, 0, 0});
    expectJoined({40});
}

// No piece is left behind the other beams, and there are no gaps: together they fill the same volume as a single body.
TEST_F(ConcreteEndsTest, JoinedBeamsLeaveNoFragmentsOrGaps) {
    for (const double degrees : {100, 0, 45, 135, 275})
        drawBeam({0, 0, 0}, polar(15, degrees));
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    expectOneBodyEach();
    expectNoRoomShared(beams);
    double all = 0;
    for (const ElementId id : beams)
        all += volumeOf(project.getElementAs<FamilyInstance>(id));
    // Once no room is shared, the sum equals the volume of the joined shape. A gap would make it
    // smaller.
    EXPECT_NEAR(all, 145.519, 1e-3);
}

// The last hip only touches the ridge of the first one in a point.
TEST_F(ConcreteEndsTest, FourHipsMeetAtAPoint) {
    for (const double degrees : {45, 135, 225, 315})
        drawBeam(polar(20, degrees), {0, 0, 8});
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    // The join must not report a failure to the user, even though some of the solids touch in a
    // single point.
    EXPECT_TRUE(project.getFailures()->getShown().empty());
    expectNoRoomShared(beams);
}

// A small piece could be left over at the corner of the second and third beam.
TEST_F(ConcreteEndsTest, SlopingBeamsLeaveNoFragments) {
    for (const XYZ& end : {polar(15, 115) + XYZ(0, 0, 2), polar(15, 25) + XYZ(0, 0, 2), polar(15, 350) + XYZ(0, 0, 2)})
        drawBeam({0, 0, 0}, end);
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    expectOneBodyEach();
    expectNoRoomShared(beams);
}

// The third beam slopes, and stops short of the lines where it cuts its neighbours.
TEST_F(ConcreteEndsTest, SlopingBeamInALargeJointLeavesNoGaps) {
    const auto addType = [&](const char* name, double half, double depth) {
        return load(name, {{-half, -depth, 0}, {half, -depth, 0}, {half, 0, 0}, {-half, 0, 0}});
    };
    FamilySymbol *wide = type, *low = addType("Low", 0.35, 1), *thin = addType("Thin", 0.25, 2);
    const struct {
        FamilySymbol* type;
        double degrees, rise;
    } star[] = {{low, 279, 0}, {thin, 337, 0}, {thin, 29, -3}, {thin, 80, 0}, {wide, 151, 0}, {low, 210, 0}};
    // The first field gets another name here, because the assignment below has to reach the type
    // of the fixture, from which the beam is drawn.
    for (const auto& [ofType, degrees, rise] : star) {
        type = ofType;
        drawBeam({0, 0, 0}, polar(15, degrees) + XYZ(0, 0, rise));
    }
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    double filled = 0;
    for (const ElementId id : beams)
        filled += volumeOf(project.getElementAs<FamilyInstance>(id));
    // Uncut, the six would add up to 10.5 + 15 + 15.297 + 15 + 30 + 10.5 = 96.297. The sum is
    // lower because the room around the point belongs to one beam at a time.
    EXPECT_NEAR(filled, 94.6082, 1e-3);
    expectNoRoomShared(beams);
    expectOneBodyEach();
}

// The part of a beam below the top of the wall ends at its side, the part above rests on it. At its last height, the
// wall is below the beams.
TEST_F(ConcreteEndsTest, BeamsOnBothSidesOfAWallRestOnIt) {
    const ElementId wall = drawWall(GLine({0, -15, -5}, {0, 15, -5}), 1);
    drawBeam({0, 0, 0}, {20, 0, 0});
    drawBeam({0, 10, 0}, {-20, 10, 0});
    expectJoined({39, 39});
    for (const double height : {4, 3, 2}) {
        change([&] { EXPECT_EQ(project.getElementAs<VWall>(wall)->setHeight(height), Err_Success); });
        // The top of the wall is at height - 5. At 4 the lower half stops at the side and the
        // upper half covers the wall: 19.5 + 20.5 = 40. At 3 the wall just touches the underside,
        // so the full depth reaches across it: 2 x 20.5 = 41. At 2 there is nothing to rest on,
        // and the beam is as long as its line.
        const double volume = height == 3 ? 41 : 40;
        expectVolumes(&project, beams, {volume, volume}, "lower");
        expectJoined({volume, volume});
    }
}

// A corner, and a beam on a post.
TEST_F(ConcreteEndsTest, BeamsChangedFromTimberJoinAsConcrete) {
    const ElementId concrete = type->getId();
    type = BeamFamily{.width = 1.0, .height = 2.0, .originAboveBottom = 2.0, .name = "Timber"}.load(&project);
    drawBeam({0, 0, 0}, {20, 0, 0});
    drawBeam({0, 0, 0}, {0, 20, 0});
    // The third beam is concrete from the start, but stands on a post that is still timber.
    type = project.getElementAs<FamilySymbol>(concrete);
    drawBeam({0, 40, 0}, {20, 40, 0});
    const auto draw1x1 = [](ADocument* drawn) { drawPost(drawn, 1); };
    const FamilySymbol* timberPost = loadDrawnFamily(&project, "Timber post", OST_StructuralColumns, draw1x1);
    const ElementId post = loadConcrete("Post", OST_StructuralColumns, draw1x1)->getId();
    Element* column = nullptr;
    change([&] {
        column = ColumnFamily::place(&building, timberPost, {0, 40, -10}, building.addLevel(-10), building.addLevel(0));
    });
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    change([&] {
        for (const int i : {0, 1})
            EXPECT_EQ(Drawing::changeType(project.getElement(beams[i]), concrete), Err_Success);
        EXPECT_EQ(Drawing::changeType(column, post), Err_Success);
    });
    // The change of type alone has to form these ends. The post is 1 wide, so the third beam
    // starts 0.5 from its line, just as the second one does at the corner.
    expectVolumes(&project, beams, {41, 39, 39}, "of concrete");
}

TEST_F(ConcreteEndsTest, BeamIsWholeWhenItsWallBecomesNonstructural) {
    const ElementId wall = drawWall(GLine({0, -15, -5}, {0, 15, -5}), 1);
    drawBeam({0, 0, 0}, {20, 0, 0});
    expectJoined({39});
    // The change to the wall may raise failures. The handler lets processing continue, so the
    // change can be completed.
    project.getFailures()->setHandler([](FailuresAccessor&) { return FailureProcessingResult::Continue; });
    change([&] { project.getElementAs<VWall>(wall)->setStructurallySignificant_(false); });
    expectVolumes(&project, beams, {40}, "let go");
    Element* beam = project.getElement(beams[0]);
    change([&] { EXPECT_EQ(CutPairGStep::addCutPairStep(beam, wall), Err_Success); });
    expectVolumes(&project, beams, {39}, "cut by hand");
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    // Joining again must leave the cut made by hand in place and must not cut a second time.
    expectVolumes(&project, beams, {39}, "joined again");
}

// A corner.
TEST_F(ConcreteEndsTest, ReloadingAFamilyAsConcreteJoinsItsBeams) {
    BeamFamily family{.width = 1.0, .height = 2.0, .originAboveBottom = 2.0, .name = "Joist"};
    type = family.load(&project);
    drawBeam({0, 0, 0}, {20, 0, 0});
    drawBeam({0, 0, 0}, {0, 20, 0});
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    family.material = StructuralMaterialType::Concrete;
    // The same family object is loaded again with its new material, so the beams already drawn get
    // the reloaded type. There is no autoJoin afterwards.
    family.load(&project);
    expectVolumes(&project, beams, {41, 39}, "of concrete");
}

TEST_F(ConcreteEndsTest, ReloadingABeamFamilyAsFurnitureRemovesJoins) {
    BeamFamily family{.width = 1.0, .height = 2.0, .originAboveBottom = 2.0, .name = "Joist"};
    type = family.load(&project);
    drawBeam({0, 0, 0}, {20, 0, 0});
    drawBeam({0, 0, 0}, {0, 20, 0});
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    expectVolumes(&project, beams, {41, 39}, "with a corner");
    // The hook changes the category while the family is drawn for the second load. Its beams are
    // then no longer structural framing.
    family.drawMore = [](Family* drawn) { drawn->setFamilyCategoryId(OST_Furniture); };
    family.load(&project);
    expectVolumes(&project, beams, {40, 40}, "each as long as its line");
}

TEST_F(ConcreteEndsTest, BeamIsCutWhenAGlassWallBecomesSolid) {
    Element* wall = project.getElement(drawWall(GLine({0, -15, -5}, {0, 15, -5}), 1));
    drawBeam({0, 0, 0}, {20, 0, 0});
    expectJoined({39});
    const ElementId solid = wall->getTypeId();
    ElementId glass;
    change([&] { glass = building.draw(new CurtainHostAttr(&project, OST_Walls))->getId(); });
    // Each type is set in a change of its own, so the beam is updated while the wall is glass and
    // has to find its end again afterwards.
    for (const ElementId wallType : {glass, solid})
        change([&] { EXPECT_EQ(Drawing::changeType(wall, wallType), Err_Success); });
    expectVolumes(&project, beams, {39}, "solid again");
}

// A footing of 4 x 4 under a corner of two grade beams.
TEST_F(ConcreteEndsTest, GradeBeamsEndAtTheirFootings) {
    const FamilySymbol* footing = loadConcrete("Footing", OST_StructuralFoundation, [](ADocument* drawn) {
        Drawing author(drawn);
        ExtrusionElem::create(drawn,
                              author.addSketch(author.addSketchPlane(author.addPlane(2, 0)),
                                               {{-2, -2, 0}, {2, -2, 0}, {2, 2, 0}, {-2, 2, 0}}),
                              -3, 0);
    });
    Arr<ElementId> footings;
    for (const XYZ& at : {XYZ(0, 0, 0), XYZ(20, 0, 0)})
        change([&] { footings.push_back(building.place(footing, at)->getId()); });
    drawBeam({0, 0, 0}, {20, 0, 0});
    drawBeam({0, 0, 0}, {0, 20, 0});
    // The footing reaches 2 from its centre. The first beam has one at both ends and keeps 2 x 16,
    // the second has one at its start and keeps 2 x 18. At the corner both stop at the footing and
    // do not reach each other.
    expectJoined({32, 36});
    change([&] { EXPECT_EQ(transformElements(&project, {footings[1]}, Trf::translation({3, 0, 0})), Err_Success); });
    // The footing now begins at x = 21, beyond the end of the line at 20. The beam gets that end
    // back and is not stretched to the footing: 2 x 18.
    expectVolumes(&project, beams, {36, 36}, "a footing further out");
}

// At a right angle, and at 30 degrees. No part of the beams is left behind the second wall.
TEST_F(ConcreteEndsTest, BeamsEndAtTheJointOfTwoCollinearWalls) {
    for (const double y : {0, 40}) {
        drawWall(GLine({0, y - 10, -5}, {0, y, -5}), 0.5);
        drawWall(GLine({0, y, -5}, {0, y + 10, -5}), 0.5);
        drawBeam(XYZ(0, y, 0) - polar(12, y == 0 ? 0 : 30), {0, y, 0});
    }
    // The walls meet at the middle of the beam, so each of them has to cut half of its width. The
    // side is 0.25 from the line: 2 x 11.75 = 23.5, and 2 x (12 - 0.25 / cos 30) = 23.4226.
    expectJoined({23.5, 23.4226});
}

// The corner of two walls, 0.5 thick, with a beam coming from outside.
TEST_F(ConcreteEndsTest, BeamIsCutByBothWallsOfACorner) {
    Arr<ElementId> all;
    for (const XYZ& end : {XYZ(10, 0, -5), XYZ(0, 10, -5)})
        all.push_back(drawWall(GLine({0, 0, -5}, end), 0.5));
    // The walls are joined before the beam exists, so that it meets a closed corner.
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    drawBeam({-8, -8, 0}, {0, 0, 0});
    // The line is 11.3137 long. On the axis the beam stops 0.3536 short, at the outer corner of
    // the walls, but their faces recede by up to 0.5 towards its sides. The average loss is 0.3536
    // - 0.25 = 0.1036, which leaves 2 x 11.2102.
    expectJoined({22.4203});
    change([&] {
        Element* beam = project.getElement(beams[0]);
        EXPECT_EQ(beam->getCurveDriverForWrite()->setLineEnd(beam, 0, {-8, -8, 1}), Err_Success);
        EXPECT_EQ(autoJoin(&project, true, {}), Err_Success);
    });
    all.push_back(beams[0]);
    expectNoRoomShared(all);  // the beam slopes now
}

// The joist of each bay ends at the girder of the next one.
TEST_F(ConcreteEndsTest, JoistsInRepeatedBaysStayCutByTheirGirders) {
    drawBeam({0, -10, 0}, {0, 10, 0});
    drawBeam({0, 0, 0}, {10, 0, 0});
    // The bays stand at x = 0, 10 and 20. The last joist ends at x = 30, where no further bay
    // follows, so this girder is drawn separately.
    draw(new GLine({30, -10, 0}, {30, 10, 0}));
    ElementGroup* bay = nullptr;
    Arr<ElementId> joists{beams[1]};
    change([&] {
        bay = ElementGroup::create(&project, beams, "Bay");
        for (const double x : {10, 20})
            joists.push_back(
                bay->place(Trf::translation({x, 0, 0}))->getMemberIdFromIndex(bay->getMemberIndex(beams[1])));
        autoJoin(&project, true, {});
    });
    // A joist loses 0.5 at the girder of its own bay and 0.5 at the next one: 2 x 9.
    expectVolumes(&project, joists, {18, 18, 18}, "joined");
    change([&] {
        // Moving the joist between these two calls edits the group, so the other bays follow. The
        // girders reach from -10 to 10, so the joists still end at them after moving by 1.
        bay->beginModification();
        transformElements(&project, {beams[1]}, Trf::translation({0, 1, 0}));
        bay->finishModification();
    });
    expectVolumes(&project, joists, {18, 18, 18}, "moved");
}

}  // namespace
