// The bounding box of framing, and the length of its solid.
#include "CurveDrivers/CDFamEndControlBase.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/SweptProfile.h"
#include "Ductory/ConnectorElem.h"
#include "Formex/Geometry.h"
#include "Instances/CreateFamInstUserData.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/MultilineData.h"
#include "Kernova/Curves/SplineData.h"
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Kernova/Views/Controls.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "tests/Positioning/FramingWorld.h"

#include <numbers>

namespace {

// The expected sizes come from the member's own curve driver, so a test can move or lengthen a
// member without working out new corners. The helpers only read; changes are made by the tests
// themselves.
struct FramingShapeTest : FramingWorld {
    // The bounding box of the member, as far as its solid extends.
    static Outline findBox(const FamilyInstance* member) {
        OwnerArr<GCurve> edges;
        EXPECT_EQ(member->getFamInstCurveDriver()->getBoundingCurves(member, &edges, true), Err_Success);
        Outline box;
        // The ends of an edge are enough for a straight member. The middle point is there for bent
        // ones, whose edges bulge beyond the line between their ends.
        for (const GCurve* edge : edges)
            for (const double part : {0.0, 0.5, 1.0})
                box.addPoint(edge->getPoint(part));
        return box;
    }
    static void expectBoxOfSolid(const FamilyInstance* member, const char* what) {
        const Outline box = findBox(member);
        expectBox(member, box.getMin(), box.getMax(), what);
    }
    static double cutLengthOf(const FamilyInstance* member) {
        // No length is negative, so if the call fails without writing a result, the caller's
        // comparison fails too.
        double length = -1.0;
        EXPECT_EQ(member->getFamInstCurveDriver()->getCutLength(member, &length), Err_Success);
        return length;
    }
};

TEST_F(FramingShapeTest, TheBoundingBoxEnclosesTheSolidOfAMember) {
    const FamilyInstance* beam = draw(new GLine({0, 0, 0}, {10, 0, 0}));
    expectBoxOfSolid(beam, "as drawn");
    EXPECT_NEAR(cutLengthOf(beam), 10, 1e-6);
    set(beam, START_EXTENSION, 2.0);
    expectBoxOfSolid(beam, "longer");
    // The extension at the start is added to the length of the line: 10 + 2 = 12.
    EXPECT_NEAR(cutLengthOf(beam), 12, 1e-6);
    set(beam, Y_JUSTIFICATION, YJustification::Left);
    expectBoxOfSolid(beam, "beside its line");

    Geometry box;
    Arr<const Face*> faces;
    EXPECT_EQ(beam->getFamInstCurveDriver()->getBoundingFaces(beam, &box, &faces), Err_Success);
    EXPECT_EQ(faces.size(), 6);
    // The extension of 2 is still set here, yet the expected faces span only the 10 of the line
    // and not the cut length of 12. With a section 0.5 wide and 1 high the area is 2 * (5 + 10 +
    // 0.5) = 31.
    EXPECT_NEAR(box.computeArea(), 2 * (10 * 0.5 + 10 * 1.0 + 0.5 * 1.0), 1e-6);
}

TEST_F(FramingShapeTest, MembersOfDifferentLengthsAreStretched) {
    draw(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, 1));  // impossible, which must not affect the others
    // Each call claims one report and the loop ends when there is none left, so the test doesn't
    // depend on how many reports a bend produces.
    while (claimReport("Bending wrong ref plane"))              // planes along the member can't be bent
        continue;
    // The beams are 5, 6, 7 and 8 long and lie 2 apart, so they don't touch each other.
    for (int i = 0; i < 4; ++i) {
        const FamilyInstance* beam = draw(new GLine({0, 2.0 * i, 0}, {5.0 + i, 2.0 * i, 0}));
        // The section has an area of 0.5 * 1, so twice the volume is the length.
        EXPECT_NEAR(volumeOf(beam) * 2, 5 + i, 1e-6);
        // The beams of length 5 and 6 have symbols that were not stretched. From the third one on,
        // of length 7, the symbol counts one stretch.
        EXPECT_EQ(beam->getComputedSymbol()->getStretchCount(), i < 2 ? 0u : 1u) << "two tell whether it can be done";
    }
}

TEST_F(FramingShapeTest, AnArchIsAsLargeAsItsSolid) {
    // A half circle of radius 10 that stands on the ground plane: its feet are at x = 10 and x =
    // -10, its crown is at z = 10.
    const FamilyInstance* arch = draw(new GArc({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 10, 0, std::numbers::pi));
    while (claimReport("Bending wrong ref plane"))
        continue;
    Outline box;
    ASSERT_TRUE(arch->getBBox(&box));
    EXPECT_NEAR(box.getMin().x, -box.getMax().x, 1e-6);
    EXPECT_NEAR(box.getMin().z, 0, 1e-6);
    // The outer side has the same distance from the centre at the crown as at the feet. The height
    // therefore equals half the width, whatever the depth of the section is.
    EXPECT_NEAR(box.getMax().z, box.getMax().x, 1e-6);
}

TEST_F(FramingShapeTest, ABraceCanBeBentInAnyPlane) {
    // Here y is the second axis of a half circle around (0, 0, 5). In both cases the width of 0.5
    // lies in the plane of the arc, which gives 10 + 0.25 = 10.25 outside. The height of 1 lies
    // across that plane and is off centre: from -0.4 to 0.6 around z = 5 if the arc is level, from
    // -0.6 to 0.4 around y = 0 if it is upright.
    const struct {
        XYZ y, low, high;
    } cases[] = {{{0, 1, 0}, {-10.25, 0, 4.6}, {10.25, 10.25, 5.6}},
                 {{0, 0, 1}, {-10.25, -0.6, 5}, {10.25, 0.4, 15.25}}};
    for (const auto& [y, low, high] : cases) {
        FamilyInstance* brace = draw(new GLine({0, 0, 0}, {10, 0, 5}), StructuralType::Brace);
        change([&] {
            Owner<GCurve> arc(new GArc({0, 0, 5}, {1, 0, 0}, y, 10, 0, std::numbers::pi));
            // The brace was drawn as a straight line, so this replaces the kind of its curve and
            // not just its size.
            EXPECT_EQ(brace->getCurveDriverForWrite()->setCurve(brace, std::move(arc), true, true), Err_Success);
        });
        while (claimReport("Bending wrong ref plane"))
            continue;
        expectBox(brace, low, high, y.z > 0 ? "upright" : "level");
        // The first undo takes back the bend, the second one the drawing of the brace. The next
        // case thus starts without a brace.
        ASSERT_TRUE(project.getTransactions().undo() && project.getTransactions().undo());
    }
}

TEST_F(FramingShapeTest, ABentBraceStaysUprightWhenAnEndMoves) {
    FamilyInstance* brace = draw(new GLine({0, 0, 0}, {10, 0, 5}), StructuralType::Brace);
    change([&] {
        Owner<GCurve> arc(new GArc({0, 0, 5}, {1, 0, 0}, {0, 0, 1}, 10, 0, std::numbers::pi));
        EXPECT_EQ(brace->getCurveDriverForWrite()->setCurve(brace, std::move(arc), true, true), Err_Success);
    });
    // The second end starts at (-10, 0, 5). The first move only raises it; the second takes it to
    // the other side, so that the plane of the arc has to turn from xz to yz. The moves build on
    // each other, as nothing is undone between them.
    for (const XYZ& end : {XYZ(-10, 0, 9), XYZ(10, 20, 7)}) {
        change(
            [&] { EXPECT_EQ(brace->getFamInstCurveDriverForWrite()->setCurveEnd(brace, 1, end, false), Err_Success); });
        XYZ normal;
        ASSERT_EQ(brace->getCurveDriver()->getCurve()->getPlaneNormal(&normal), Err_Success);
        // A horizontal normal means that the plane of the arc is vertical.
        EXPECT_NEAR(normal.z, 0, 1e-9);
        // The ends are never higher than 9 here, so a middle above 12 can only come from an arc
        // that bulges upwards.
        EXPECT_GT(brace->getCurveDriver()->getCurve()->getPoint(0.5).z, 12) << "and bent upwards";
    }
    while (claimReport("Bending wrong ref plane"))
        continue;
}

TEST_F(FramingShapeTest, ABentMemberReportsItsBendCurve) {
    // One radian at radius 10 gives a length of 10, which the checks below rely on.
    const FamilyInstance* beam = draw(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, 1));
    const FamInstCurveDriver* driver = beam->getFamInstCurveDriver();
    EXPECT_NEAR(cutLengthOf(beam), 10, 1e-6);
    Owner<GCurve> bend;
    ASSERT_EQ(driver->getBendCurve(beam, bend), Err_Success);
    // The arc itself starts at (10, 0, 0) and runs along y there. The bend curve is expected in
    // the coordinates of the member instead, where the start is the origin and x is the direction
    // of the member.
    EXPECT_TRUE(vecAlmostEqual(bend->getEnd(0), {0, 0, 0}, 1e-6)) << "it begins at the member's origin";
    EXPECT_TRUE(vecAlmostEqual(bend->getTangent(0.0), {1, 0, 0}, 1e-6)) << "and runs along the member";
    EXPECT_NEAR(bend->exactLengthSlowlyComputed(), 10, 1e-6);
    OwnerArr<GCurve> edges;
    ASSERT_EQ(driver->getBoundingCurves(beam, &edges, true), Err_Success);
    // The sides are 0.25 from the axis, so at one radian the edges are 10.25 and 9.75 long. The
    // check holds for each edge returned, hence edges across the section must not be among them.
    for (const GCurve* edge : edges)
        EXPECT_NEAR(std::abs(edge->exactLengthSlowlyComputed() - 10), 0.25, 1e-6) << "inside and outside";
    Geometry box;
    Arr<const Face*> faces;
    EXPECT_EQ(driver->getBoundingFaces(beam, &box, &faces), Err_Success);
    EXPECT_EQ(faces.size(), 6);
    while (claimReport("Bending wrong ref plane"))  // planes along the member can't be bent
        continue;
}

TEST_F(FramingShapeTest, BeamsAndArchesHaveTheRightGrips) {
    FamilyInstance* beam = draw(new GLine({0, 0, 0}, {10, 0, 0}));
    FamilyInstance* arch = draw(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, 1));
    change([&] {
        for (FamilyInstance* member : {beam, arch})
            createFamInstUserData(member, member->getCategoryId());
    });
    // Returns the end numbers of the grips in the order of their creation: 0 and 1 for the ends, 2
    // for the middle. The grips are deleted within the same change, so that a call leaves none
    // behind for the next one.
    const auto getPlaces = [&](const FamilyInstance* member, unsigned restriction) {
        Arr<ElementId> ids;
        std::vector<int> places;
        change([&] {
            member->getCurveDriver()->createControls(member, &project, &ids, ElementId(), nullptr, {restriction});
            for (const ElementId id : ids) {
                const auto* grip = project.getElementAs<EndControl>(id);
                places.push_back(grip->getEnd());
                // The numbers 0 and 1 serve directly as parameters on the curve, and only the
                // middle grip needs to be translated, to 0.5.
                EXPECT_TRUE(vecAlmostEqual(grip->getOrigin(), member->getCurveDriver()->getCurve()->getPoint(
                                                                  grip->getEnd() == 2 ? 0.5 : grip->getEnd())));
            }
            project.deleteElementsAndChildren(ids);
        });
        return places;
    };
    // Without a restriction a straight beam has a grip at each end, and an arch has one in its
    // middle as well, which comes first. A restriction of 4 removes the grip at end 1, and 8
    // removes the one in the middle.
    EXPECT_EQ(getPlaces(beam, 0), (std::vector{0, 1}));
    EXPECT_EQ(getPlaces(beam, 4), (std::vector{0}));
    EXPECT_EQ(getPlaces(arch, 0), (std::vector{2, 0, 1}));
    EXPECT_EQ(getPlaces(arch, 8), (std::vector{0, 1}));
    while (claimReport("Bending wrong ref plane"))
        continue;
}

// Both ends lead at the corner, so they share the line between the corners of the joint.
TEST_F(FramingShapeTest, TwoLeadingBeamsShareAMitre) {
    // An object of this type is never passed to anything. Its existence alone changes the answer
    // of checkMiterAtJoin, so it has to be created between the two checks below.
    struct AllLead : DLLAccess_Trussel {
        bool isMiterCandidate(const Element*, int, bool) const override { return true; }
    };
    const FamilyInstance* beam = draw(new GLine({0, 0, 0}, {10, 0, 0}));
    draw(new GLine({0, 0, 0}, {0, 10, 0}));
    // The beams only share a corner until they are joined, and the mitre is looked up at that
    // join.
    change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    const auto hasMitre = [&](XYZ points[2]) {
        bool isMitre = false, isInvolved = false;
        EXPECT_EQ(FamInstCurveDriver::checkMiterAtJoin(beam, 0, &isMitre, points, &isInvolved), Err_Success);
        return isMitre && isInvolved;
    };
    XYZ points[2];
    EXPECT_FALSE(hasMitre(points)) << "one leads";
    const AllLead interface;
    ASSERT_TRUE(hasMitre(points));
    // Two beams of width 0.5 overlap in a square of 0.5 x 0.5 at a right angle. The mitre is its
    // diagonal, about 0.707 long.
    EXPECT_NEAR(vecDist(points[0], points[1]), 0.5 * std::sqrt(2.0), 1e-6);
    // The two points lie opposite each other around the corner at the origin, so they add up to
    // zero in plan. Their height is left out of the comparison.
    EXPECT_TRUE(vecAlmostEqual2d(points[0] + points[1], XYZ()));
}

// The control data is a member of the driver, so the test can look at the spline after setCurve
// has adapted it.
struct SplineBeamDriver : FamInstCurveDriver {
    SplineData spline;
    explicit SplineBeamDriver(const GCurve& curve) : spline(curve.copy()) {}
    const AObject* getControlData() const override { return &spline; }
};

TEST_F(FramingShapeTest, ASplineStartsAndEndsWithItsBeam) {
    EXPECT_FALSE(draw(new GLine({0, 0, 0}, {10, 0, 0}))->getCurvedBeamGStep());
    const GArc arc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, 1);
    // The spline covers the angles from 0 to 1, and the new arc goes from start to 2. With 0.5 the
    // two overlap by half of the old spline.
    for (const double start : {0.5, 1.0}) {  // the second beam starts at the old end of the spline
        FamilyInstance* beam = draw(new GArc(arc));
        EXPECT_TRUE(beam->getCurvedBeamGStep());
        auto* driver = new SplineBeamDriver(arc);
        change([&] {
            // The beam takes over the driver, so the test keeps the plain pointer for access only
            // and must not delete it.
            beam->acquireCurveDriver(driver);
            driver->setCurve(beam, Owner<GCurve>(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, start, 2)), true, true);
        });
        for (int end = 0; end < 2; ++end)
            EXPECT_TRUE(
                vecAlmostEqual(driver->spline.getGeomCurve()->getEnd(end), driver->getCurve()->getEnd(end), 1e-6))
                << start << ", end " << end;
    }
    while (claimReport("Bending wrong ref plane"))
        continue;
}

// The three points form a zigzag beside the beam, so none of them can be mistaken for a point of
// its line.
struct SteeredBeamDriver : FamInstCurveDriver {
    MultilineData data{{{2, 1, 0}, {5, 3, 0}, {8, 1, 0}}};
    const AObject* getControlData() const override { return &data; }
};

TEST_F(FramingShapeTest, ControlPointsOfABeamAreDrawnWithGrips) {
    FamilyInstance* beam = draw(new GLine({0, 0, 0}, {10, 0, 0}));
    auto* driver = new SteeredBeamDriver;
    Arr<ElementId> ids;
    GenericCDFamilyEndControl* follower = nullptr;
    change([&] {
        createFamInstUserData(beam, beam->getCategoryId());
        beam->acquireCurveDriver(driver);
        driver->setCurve(beam, Owner<GCurve>(new GLine({0, 0, 0}, {11, 0, 0})), true, true);
    });
    // This is a separate change, so the controls are created for a beam whose new driver and curve
    // have already been committed.
    change([&] {
        driver->createControls(beam, &project, &ids, ElementId(), nullptr, {});
        follower = new GenericCDFamilyEndControl(&project, beam->getId(), MultilineData::idxToTag(2));
        finishCreatingControl(follower, &project, &ids, ElementId());
    });
    // Three grips for the control points come first, then the two for the ends of the beam, and
    // last the follower that is added by hand.
    ASSERT_EQ(ids.size(), 6);
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(vecAlmostEqual(project.getElementAs<EndControl>(ids[i])->getOrigin(), driver->data.getPoints()[i]))
            << i;
    // The tag made from index 2 leads the control to the third point of the data.
    EXPECT_TRUE(vecAlmostEqual(follower->getOrigin(), {8, 1, 0}));

    const ElementId style =
        project.getStyleSettings()->getCategoryTable()->getGStyleId(OST_IOSGhost, GStyleType::Projection);
    int lines = 0;
    // The ghost lines are looked for in the second node of groups that have exactly two. The count
    // is checked first, so that getSubNode(1) is only called where that node exists.
    for (int i = 0; i < beam->getGRep()->numSubNodes(); ++i)
        if (const GNode* group = beam->getGRep()->getSubNode(i); group->numSubNodes() == 2)
            if (const GNode* ghost = group->getSubNode(1); ghost->getGStyleId() == style)
                lines += ghost->numSubNodes();
    // Three points are connected by two lines.
    EXPECT_EQ(lines, 2);
}

TEST_F(FramingShapeTest, AnArchReportsItsEndSetbacks) {
    const FamilyInstance* arch = draw(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, M_PI / 2));
    const Owner<SweptProfile> swept = arch->getSweptProfile();
    ASSERT_TRUE(swept);
    // Nothing is joined to this arch, so neither end has to give way.
    EXPECT_NEAR(swept->getStartSetBack(), 0, 1e-6);
    EXPECT_NEAR(swept->getEndSetBack(), 0, 1e-6);
    while (claimReport("Bending wrong ref plane"))  // planes along the arch can't be bent
        continue;
}

TEST_F(FramingShapeTest, ArchesIncludeTextLightsAndSocketsOfTheirFamily) {
    BeamFamily equipped;
    equipped.name = "Equipped";
    equipped.drawMore = [](Family* family) {
        Drawing drawing(family->getDocument());
        // The section reaches from 0.4 below the axis to 0.6 above it, so the text stands on its
        // top.
        Text3dElem::create(drawing.paper, drawing.addSketchPlane(drawing.addPlane(2, 0.6)), {0, 0, 0.6}, "I", 0.3, 0.2);
        drawing.draw(new ImposterLight(drawing.paper, 3, Trf::translation({0, 0, -0.5})));
        ConnectorElem::create(drawing.paper, {0, 0.25, 0.1}, {0, 1, 0}, ConnectorDomainType::Piping);
    };
    // The members drawn from here on are of this type.
    type = equipped.load(&project);
    const FamilyInstance* beam = draw(new GLine({0, 0, 0}, {10, 0, 0}));
    const FamilyInstance* arch = draw(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, 1));
    // The arch is 10 * 1 = 10 long, like the beam, so bending must keep the total volume,
    // including the text.
    EXPECT_NEAR(Drawing::volumeOfAll(arch), Drawing::volumeOfAll(beam), 1e-6);
    Arr<XYZ> lights;
    DLLAccess_Tarnhold::getInstance()->getImposterLightPositions(arch, &lights);
    ASSERT_EQ(lights.size(), 1);
    // The light is below the axis but not beside it, so it stays at the radius of the arc.
    EXPECT_NEAR(std::hypot(lights[0].x, lights[0].y), 10, 1e-6);
    ASSERT_TRUE(arch->getConnectorManager());
    XYZ socket;
    EXPECT_EQ(arch->getConnectorManager()->getAt(0)->getOrigin(&socket), Err_Success);
    // The socket is at y = 0.25 in the family. That side faces the centre of this arc, which gives
    // 10 - 0.25 = 9.75.
    EXPECT_NEAR(std::hypot(socket.x, socket.y), 9.75, 1e-6);
    while (claimReport("Bending wrong ref plane"))  // planes along the arch can't be bent
        continue;
}

// It has a slanted plate on its back.
TEST_F(FramingShapeTest, ArchesThatCannotBeBentAreRefused) {
    BeamFamily plated;
    plated.name = "Plated";
    plated.drawMore = [](Family* family) {
        Drawing drawing(family->getDocument());
        const SketchPlane* back = drawing.addSketchPlane(drawing.addPlane(2, 1));
        // The long sides of the plate run from y = -0.2 to 0 and from 0.1 to 0.2, so they are
        // neither along the member nor across it.
        ExtrusionElem::create(drawing.paper,
                              drawing.addSketch(back, {{-1, -0.2, 1}, {1, 0, 1}, {1, 0.2, 1}, {-1, 0.1, 1}}), 0, 1);
    };
    const ElementId plates = plated.load(&project)->getId();
    // The refusal is expected at the commit, which also supplies the reason, so the test needs a
    // transaction of its own.
    Transaction transaction({"Arch", 0}, &project, "Arch");
    project.addElement(FamilyInstance::create(&project, new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, 1), plates,
                                              StructuralType::Beam));
    AString reason;
    EXPECT_NE(transaction.commit(&reason), Err_Success);
    EXPECT_TRUE(reason.contains("can't be bent")) << reason;
    EXPECT_TRUE(claimReport("A solid of a family cannot be bent with its type"));
}

}  // namespace
