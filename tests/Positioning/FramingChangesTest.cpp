// Beams that are split, mirrored or dragged keep their position relative to their line.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Dimensions/TempDimData.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Pictal/GRep.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "tests/Positioning/FramingWorld.h"
#include "tests/support/FailureRecorder.h"

#include <algorithm>
#include <numbers>
#include <vector>

namespace {

// Draws beams, braces, posts and arches, changes them, and compares the resulting solids with the
// expected ones by their box, volume or corners. The changes range from splitting, mirroring,
// rotating and dragging to loading another version of the family. Unless a test loads another one,
// the section is 0.5 wide and 1 deep, with the line along the middle of its top. Tests that need
// another family assign type before they draw. Tests with arches claim the report "Bending wrong
// ref plane" in a loop, so it doesn't matter how often it was made.
struct FramingChangesTest : FramingWorld {
    // The face of the beam's type that points in this direction along the beam.
    Pick pickEnd(const FamilyInstance* beam, double sense) {
        // The solid is that of the type, so its x axis runs along the beam wherever the beam is in
        // the project. A sense of 1 finds the end and -1 the start. The pick is empty if there is
        // no solid, no such face, or the face can't be converted.
        const Geometry* solid = beam->getComputedSymbol()->getGeometry();
        for (int i = 0; solid && i < solid->getNumFaces(); ++i) {
            const Face* face = solid->getFace(i);
            XYZ normal;
            face->evaluateAtCenterOfEnvelope(nullptr, &normal);
            Pick pick;
            if (vecAlmostEqual(normal, {sense, 0, 0}) &&
                beam->convertGeomRefToPick(GeomRef(beam->getId(), face->getTag(), true), &pick))
                return pick;
        }
        return Pick();
    }
    static std::vector<XYZ> findCorners(const FamilyInstance* member) {
        // A corner is added once for each edge that ends there, so corners repeat, and their order
        // is that of the edges. The geometry has its own coordinates, so each point is mapped with
        // the transform of its solid.
        std::vector<XYZ> corners;
        OwnerArr<ElemGeometry> solids;
        ElemGeometry::makeElemGeometries(member, &solids);
        for (const ElemGeometry* solid : solids)
            for (int i = 0; i < solid->getGeometry()->getNumEdges(); ++i)
                for (const int end : {0, 1})
                    corners.push_back(solid->getTrf().mapPoint(solid->getGeometry()->getEdge(i)->getVertex(end)));
        return corners;
    }
};

TEST_F(FramingChangesTest, BothPartsOfASplitBeamStayInPlace) {
    // The ends get different offsets and justifications, so the solid runs at a slant to its line.
    // If a part simply took over these values for its shorter line, it would point in another
    // direction.
    const FamilyInstance* beam = draw(new GLine(XYZ(0, 0, 10), XYZ(8, 0, 10)));
    set(beam, YZ_JUSTIFICATION, YZJustificationOption::Independent);
    set(beam, END_Z_OFFSET_VALUE, 6);
    set(beam, START_Y_OFFSET_VALUE, 0.2);
    set(beam, START_Y_JUSTIFICATION, YJustification::Left);
    set(beam, END_Y_JUSTIFICATION, YJustification::Right);
    const Trf before = beam->getTrf();
    const double volume = volumeOf(beam);
    const XYZ quarter = GeomPosUtil::getInsertionCurve(beam->getCurveDriver())->getPoint(0.25);
    ElementId newId;
    change([&] {
        const Owner<SplitHelper> helper = SplitHelper::createHelper(project.getElement(beam->getId()));
        // The point is only 0.2 from the start, less than the 0.5 that is passed as the shortest
        // length, so the beam has to stay whole.
        EXPECT_NE(helper->splitElem(&project, {0.2, 0, 10}, {0, 0, -1}, 0.5, nullptr, &newId), Err_Success)
            << "the first part would be too short";
        EXPECT_EQ(helper->splitElem(&project, quarter, {0, 0, -1}, 0.5, nullptr, &newId), Err_Success);
    });
    const auto* rest = project.getElementAs<FamilyInstance>(newId);
    ASSERT_TRUE(rest);
    for (const FamilyInstance* part : {beam, rest})
        EXPECT_TRUE(vecAlmostEqual(part->getTrf().getX(), before.getX(), 1e-6));
    // An equal sum rules out a gap or an overlap between the parts. The cut at a quarter makes the
    // second part three times as large as the first.
    EXPECT_NEAR(volumeOf(beam) + volumeOf(rest), volume, 1e-6);
    EXPECT_NEAR(volumeOf(rest), 3 * volumeOf(beam), 1e-6);
}

TEST_F(FramingChangesTest, BothPartsOfASplitSteelArchTouch) {
    BeamFamily steel;
    steel.material = StructuralMaterialType::Material1;
    steel.name = "steel";
    type = steel.load(&project);
    const FamilyInstance* arch = draw(new GArc({0, 50, 10}, {1, 0, 0}, {0, 1, 0}, 10, 0, 1));
    const double volume = volumeOf(arch);
    // The arc has a radius of 10 and an angle of 1, so it is 10 long and is divided into parts of
    // 4 and 6.
    const XYZ place = arch->getCurveDriver()->getCurve()->getPoint(0.4);
    ElementId newId;
    change([&] {
        const Owner<SplitHelper> helper = SplitHelper::createHelper(project.getElement(arch->getId()));
        EXPECT_EQ(helper->splitElem(&project, place, {0, 0, -1}, 0.1, nullptr, &newId), Err_Success);
    });
    while (claimReport("Bending wrong ref plane"))
        continue;
    const auto* rest = project.getElementAs<FamilyInstance>(newId);
    ASSERT_TRUE(rest);
    EXPECT_NEAR(volumeOf(arch) + volumeOf(rest), volume, 1e-6);
}

TEST_F(FramingChangesTest, DeeperFamilyVersionKeepsBeamsBelowTheirLine) {
    const FamilyInstance* beam = draw(new GLine({0, 0, 10}, {20, 0, 10}));
    expectBox(beam, {0, -0.25, 9}, {20, 0.25, 10}, "as it was drawn");
    // It keeps the default name, so loading it changes the family that the beam already uses.
    BeamFamily higher;
    higher.height = 2;
    higher.load(&project);
    expectBox(beam, {0, -0.25, 8}, {20, 0.25, 10}, "higher");
}

TEST_F(FramingChangesTest, MirroredBeamSwitchesToTheOtherSide) {
    FamilyInstance* beam = draw(new GLine(XYZ(0, 0, 10), XYZ(8, 0, 10)));
    set(beam, Y_JUSTIFICATION, YJustification::Left);
    set(beam, Y_OFFSET_VALUE, 0.1);
    expectBox(beam, {0, -0.4, 9}, {8, 0.1, 10}, "before");
    change([&] {
        // The plane contains the beam's line, so the line stays and only the section changes
        // sides: y from -0.4 to 0.1 becomes -0.1 to 0.4.
        const Plane alongIt(XYZ(0, 1, 0), XYZ(0, 0, 0));
        EXPECT_EQ(beam->getMoveHelper()->mirror(&alongIt, {beam->getId()}, nullptr), Err_Success);
    });
    expectBox(beam, {0, -0.1, 9}, {8, 0.4, 10}, "mirrored");
    change([&] {  // as when a mirrored group or copy is pasted
        Trf back;
        back.setMirrorTrf({0, 0, 0}, {0, 1, 0});
        EXPECT_EQ(beam->getMoveHelper()->transformWithIds(back, {beam->getId()}, nullptr), Err_Success);
    });
    expectBox(beam, {0, -0.4, 9}, {8, 0.1, 10}, "mirrored again");
}

TEST_F(FramingChangesTest, UprightMembersAreMirroredCorrectly) {
    for (const auto use : {StructuralType::Beam, StructuralType::Brace})
        for (const double turn : {0.0, 0.5}) {
            const FamilyInstance* post = draw(new GLine(XYZ(0, 0, 0), XYZ(0, 0, 8)), use);
            set(post, STRUCTURAL_BEND_DIR_ANGLE, turn);
            // Measured instead of written down, because the box depends on the angle of the
            // section.
            Outline before;
            ASSERT_TRUE(post->getBBox(&before));
            // A mirror at x = 30 turns x into 60 - x, so the low and high sides of the box are
            // exchanged: 1 would become 59.
            change([&] { mirrorElements(&project, {post->getId()}, Plane({1, 0, 0}, {30, 0, 0})); });
            const XYZ low = before.getMin(), high = before.getMax();
            const char* what = use == StructuralType::Beam ? "beam" : "brace";
            expectBox(post, {60 - high.x, low.y, 0}, {60 - low.x, high.y, 8}, what);
            change([&] {  // as when a mirrored group or copy is pasted
                Trf across;
                across.setMirrorTrf({0, 0, 0}, XYZ(1, 1, 0).unit());
                EXPECT_EQ(transformElements(&project, {post->getId()}, across), Err_Success);
            });
            // This mirror turns (x, y) into (-y, -x). After the first one x was 60 - x, so the new
            // y is x - 60 in terms of the original box, and the new x is -y with low and high
            // exchanged.
            expectBox(post, {-high.y, low.x - 60, 0}, {-low.y, high.x - 60, 8}, what);
        }
}

// The section is an angle, which looks different from every side.
TEST_F(FramingChangesTest, MembersRotateWithTheirFrame) {
    // The legs differ in length and in thickness, 0.3 for the upright one and 0.2 for the other,
    // so a section that is mirrored or turned wrongly has its corners elsewhere.
    type = BeamFamily{.section = {{-0.3, -0.2, 0}, {0.7, -0.2, 0}, {0.7, 0, 0}, {0, 0, 0}, {0, 1, 0}, {-0.3, 1, 0}},
                      .name = "Angle"}
               .load(&project);
    const std::pair<StructuralType::Enum, GLine> members[] = {
        {StructuralType::Beam, GLine({0, 0, 10}, {8, 0, 10})}, {StructuralType::Beam, GLine({0, 0, 10}, {0, 8, 10})},
        {StructuralType::Beam, GLine({0, 0, 10}, {8, 2, 14})}, {StructuralType::Beam, GLine({0, 0, 2}, {0, 0, 10})},
        {StructuralType::Brace, GLine({0, 0, 2}, {4, 0, 10})},
    };
    const std::pair<XYZ, double> turns[] = {
        {{1, 0, 0}, 90}, {{1, 0, 0}, 180}, {{0, 1, 0}, 90}, {{0, 1, 0}, -30}, {{0, 0, 1}, 37}, {{0.6, 0, 0.8}, 50},
    };
    // Five members, six turns and two ways to apply them make 60 cases. Each has a member of its
    // own, which is deleted at the end.
    for (const auto& [use, line] : members)
        for (const auto& [axis, degrees] : turns)
            for (const bool isTold : {true, false}) {
                const FamilyInstance* member = draw(new GLine(line), use);
                const double angle = degrees * std::numbers::pi / 180;
                Trf turn;
                turn.setToRotationAtPoint({0, 0, 10}, axis, angle);
                const std::vector<XYZ> before = findCorners(member);
                change([&] {
                    // rotateElements() is told the axis and the angle, while transformElements()
                    // gets only the finished transform. Both have to lead to the same position, so
                    // one transform serves to check both.
                    EXPECT_EQ(isTold ? rotateElements(&project, {member->getId()},
                                                      GLine({0, 0, 10}, XYZ(0, 0, 10) + axis), angle)
                                     : transformElements(&project, {member->getId()}, turn),
                              Err_Success);
                });
                const std::vector<XYZ> after = findCorners(member);
                // Each old corner, once turned, has to coincide with some new one. The order isn't
                // compared, as the edges may be listed differently afterwards.
                const bool isAsTurned = std::ranges::all_of(before, [&](const XYZ& corner) {
                    return std::ranges::any_of(
                        after, [&](const XYZ& other) { return vecAlmostEqual(turn.mapPoint(corner), other, 1e-6); });
                });
                EXPECT_TRUE(isAsTurned) << use << " along " << line.getDirection().x << ' ' << line.getDirection().y
                                        << ' ' << line.getDirection().z << " turned by " << degrees << " about "
                                        << axis.x << ' ' << axis.y << ' ' << axis.z << (isTold ? "" : ", in a group");
                change([&] { project.deleteElementAndChildren(member->getId()); });
            }
}

TEST_F(FramingChangesTest, BeamWithDifferentEndOffsetsCanBeRaised) {
    const FamilyInstance* beam = draw(new GLine(XYZ(0, 0, 10), XYZ(10, 0, 10)));
    set(beam, YZ_JUSTIFICATION, YZJustificationOption::Independent);
    set(beam, END_Z_OFFSET_VALUE, 2);
    // No position is compared here. The beam slopes because only its end is 2 higher, and raising
    // it must not leave a report behind.
    change([&] { transformElements(&project, {beam->getId()}, Trf::translation({0, 0, 1})); });
    EXPECT_TRUE(ReportSinks::getUnclaimed().empty());
}

// A rotated beam is on the right of its line, so an arch is outside its arc.
TEST_F(FramingChangesTest, ArchSectionRotatesAboutItsLine) {
    const FamilyInstance* arch = draw(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, std::numbers::pi / 2));
    set(arch, STRUCTURAL_BEND_DIR_ANGLE, std::numbers::pi / 2);
    // The section lies on its side and reaches from radius 10 to 11, with its middle at 10.5. Its
    // area of 0.5 along a quarter of a circle gives about 8.25. Inside the arc it would be about
    // 7.46.
    EXPECT_NEAR(volumeOf(arch), 0.5 * 10.5 * std::numbers::pi / 2, 0.01);
    while (claimReport("Bending wrong ref plane"))
        continue;
}

TEST_F(FramingChangesTest, ArchesKeepTheirAngleWhenTheirFamilyGetsDeeper) {
    const FamilyInstance* arch = draw(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, std::numbers::pi / 2));
    set(arch, STRUCTURAL_BEND_DIR_ANGLE, std::numbers::pi / 2);
    BeamFamily deeper;
    deeper.height = 2;
    deeper.load(&project);
    // With a depth of 2 the section reaches from radius 10 to 12, so its middle is at 11 and the
    // volume is about 17.28. If the angle were lost, the section would hang below the arc, with
    // its middle at radius 10 and a volume of about 15.71.
    EXPECT_NEAR(volumeOf(arch), 0.5 * 2 * 11 * std::numbers::pi / 2, 0.01);
    while (claimReport("Bending wrong ref plane"))
        continue;
}

// A semicircle with a radius of 10, with the section below the line.
TEST_F(FramingChangesTest, VerticalArchCanBeMirroredAndRotated) {
    FamilyInstance* arch = nullptr;
    change([&] {
        arch = FamilyInstance::create(&project, new GArc({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 10, 0, std::numbers::pi),
                                      type->getId(), StructuralType::Beam);
        project.addElement(arch);
        const DoubleParameterValue upright(0);
        EXPECT_EQ(arch->setParameterValue(STRUCTURAL_BEND_DIR_ANGLE, &upright), Err_Success);
    });
    // The section reaches inwards from radius 10 to 9, so its middle is at 9.5 and the volume is
    // about 14.92. On the outside it would be about 16.49, which is how the checks below notice a
    // section that has changed sides.
    EXPECT_NEAR(volumeOf(arch), 0.5 * 9.5 * std::numbers::pi, 0.01);
    change([&] { mirrorElements(&project, {arch->getId()}, Plane({1, 0, 0}, {30, 0, 0})); });
    EXPECT_NEAR(volumeOf(arch), 0.5 * 9.5 * std::numbers::pi, 0.01) << "mirrored";
    // The angle is in radians, and the axis is vertical, so the arch stays upright.
    change([&] { rotateElements(&project, {arch->getId()}, GLine({0, 0, 0}, {0, 0, 1}), 2); });
    EXPECT_NEAR(volumeOf(arch), 0.5 * 9.5 * std::numbers::pi, 0.01) << "turned";
    change([&] {  // as in a group
        Trf turn;
        turn.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, 2);
        transformElements(&project, {arch->getId()}, turn);
    });
    EXPECT_NEAR(volumeOf(arch), 0.5 * 9.5 * std::numbers::pi, 0.01) << "turned again";
    while (claimReport("Bending wrong ref plane"))
        continue;
}

// A semicircle with a radius of 10, initially vertical.
TEST_F(FramingChangesTest, VerticalArchCanBeTiltedAndLaidFlat) {
    for (const double angle : {17.0, 45.0, 90.0}) {
        const FamilyInstance* arch = draw(new GArc({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, 10, 0, std::numbers::pi));
        const double volume = volumeOf(arch), turn = angle / 180 * std::numbers::pi;
        Trf tilt;
        // The top of the arc moves from (0, 0, 10) to y = -10 sin(turn) and z = 10 cos(turn). At
        // 45 degrees these are -7.07 and 7.07.
        tilt.setToRotationAtPoint({0, 0, 0}, {1, 0, 0}, turn);
        change([&] { EXPECT_EQ(transformElements(&project, {arch->getId()}, tilt), Err_Success); });
        Outline box;
        ASSERT_TRUE(arch->getBBox(&box));
        EXPECT_NEAR(box.getMin().y, -10 * std::sin(turn), 1.1) << angle;  // its section is 0.5 x 1
        EXPECT_NEAR(box.getMax().z, 10 * std::cos(turn), 1.1) << angle;
        EXPECT_NEAR(volumeOf(arch), volume, 1e-3) << angle;
        change([&] { project.deleteElementAndChildren(arch->getId()); });
    }
    while (claimReport("Bending wrong ref plane"))
        continue;
}

TEST_F(FramingChangesTest, MemberLengthsUseTheFamilysRounding) {
    const FamilyInstance* before = draw(new GLine(XYZ(0, 0, 10), XYZ(8.3, 0, 10)));
    EXPECT_NEAR(volumeOf(before), 4.15, 1e-6);
    // Without rounding, the volume is 8.3 x 0.5 = 4.15. A step of 1 shortens the solid to 8 and
    // the volume to 4. The step is set on the family, so it also affects the beam that was drawn
    // before.
    change([&] {
        const DoubleParameterValue step(1);
        EXPECT_EQ(project.getElement(type->getSymbolFamilyId())->setParameterValue(FRAMING_LENGTH_ROUNDOFF, &step),
                  Err_Success);
    });
    const FamilyInstance* after = draw(new GLine(XYZ(0, 5, 10), XYZ(8.3, 5, 10)));
    EXPECT_NEAR(volumeOf(after), 4, 1e-6);
    EXPECT_NEAR(volumeOf(before), 4, 1e-6);
    int end = -1;
    EXPECT_TRUE(GeomPosUtil::isBeamEndFacePick(after, pickEnd(after, 1), &end)) << "it can still be dragged";
    EXPECT_EQ(end, 1);
}

TEST_F(FramingChangesTest, DraggingBeamEndFacesChangesItsLength) {
    FamilyInstance* beam = draw(new GLine(XYZ(0, 0, 10), XYZ(8, 0, 10)));
    const Pick end = pickEnd(beam, 1), start = pickEnd(beam, -1);
    Arr<Atom> atoms;
    const XYZ way(0.5, 3, 0);
    // With an array to fill, the call only tells which atoms a drag would touch and moves nothing:
    // after the real drag the beam ends at 8.5, not at 9. Of the vector only the 0.5 along the
    // beam counts, the 3 across it is ignored.
    beam->movePick(way.data(), end, &atoms);
    EXPECT_TRUE(atoms.contains(Atom(AtomType::Param, beam->getId(), END_EXTENSION)));
    change([&] { beam->movePick(way.data(), end, nullptr); });
    expectBox(beam, {0, -0.25, 9}, {8.5, 0.25, 10}, "longer");
    // The same vector shortens the beam here, because it moves the start towards the end.
    change([&] { beam->movePick(way.data(), start, nullptr); });
    expectBox(beam, {0.5, -0.25, 9}, {8.5, 0.25, 10}, "shorter");
    // Neither an end nor -1, so the last check shows that the call has overwritten it.
    int which = 7;
    EXPECT_FALSE(GeomPosUtil::isBeamEndFacePick(beam, Pick(beam->getId()), &which));
    EXPECT_EQ(which, -1);
}

// The handles are at the ends of the solid. They are moved along its line or arc.
TEST_F(FramingChangesTest, BeamEndsHaveHandles) {
    FamilyInstance *beam = draw(new GLine(XYZ(0, 0, 10), XYZ(8, 0, 10))),
                   *arch = draw(new GArc({0, 20, 10}, {1, 0, 0}, {0, 1, 0}, 10, 0, 1));
    const auto findHandles = [](const FamilyInstance* member) {
        std::vector<std::pair<Pick, XYZ>> found;
        for (int i = 0; i < member->getGRep()->numSubNodes(); ++i) {
            const GNode* node = member->getGRep()->getSubNode(i);
            Pick pick;
            int end = -1;
            // The order matters: a node is treated as a curve only after its pick was recognised
            // as a handle, which the cast below relies on.
            if (member->convertGeomRefToPick(GeomRef(member->getId(), node->getTag(), false), &pick) &&
                GeomPosUtil::isStructFramShapeHandlePick(member, pick, &end))
                found.push_back({pick, static_cast<const GCurve*>(node)->getEnd(0)});
        }
        return found;
    };
    const auto ofBeam = findHandles(beam), ofArch = findHandles(arch);
    ASSERT_EQ(ofBeam.size(), 2u);
    ASSERT_EQ(ofArch.size(), 2u);
    EXPECT_NEAR(ofBeam[1].second.x, 8, 1e-6);
    const XYZ way(0.5, 3, 0);
    change([&] { beam->movePick(way.data(), ofBeam[1].first, nullptr); });
    expectBox(beam, {0, -0.25, 9}, {8.5, 0.25, 10}, "longer");
    const GLine axis({0, 20, 0}, {0, 20, 1});
    // The axis goes through the centre of the arc, so 0.1 radians at a radius of 10 extend the end
    // by 1.
    change([&] { EXPECT_TRUE(GeomPosUtil::rotatePickIfApplicable(arch, &axis, 0.1, ofArch[1].first, nullptr)); });
    EXPECT_NEAR(arch->getParameterValue(END_EXTENSION)->asDouble(), 1, 1e-6);
    while (claimReport("Bending wrong ref plane"))
        continue;
}

TEST_F(FramingChangesTest, NearlyLevelBeamWarns) {
    const auto drawTo = [&](const XYZ& end) {
        std::vector<FailureDefinitionId> told;
        // Uses a transaction of its own instead of change(), because the recorder has to be
        // attached to it before the beam is added and the transaction is committed.
        Transaction transaction({"FramingChangesTest", 0}, &project, "Draw");
        recordFailures(&transaction, &told);
        project.addElement(
            FamilyInstance::create(&project, new GLine({0, 0, 10}, end), type->getId(), StructuralType::Beam));
        EXPECT_EQ(transaction.commit(), Err_Success);
        return std::count(told.begin(), told.end(), InaccurateFailures::InaccurateBeamOrBrace);
    };
    // A rise of 0.01 over a length of 10 is almost level, but not quite, and warns. A level beam
    // and one that rises by 1 don't. The warning doesn't keep the transaction from being
    // committed.
    EXPECT_EQ(drawTo({10, 0, 10.01}), 1);
    EXPECT_EQ(drawTo({10, 0, 10}), 0);
    EXPECT_EQ(drawTo({10, 0, 11}), 0);
}

TEST_F(FramingChangesTest, ASelectedBeamShowsItsLength) {
    const FamilyInstance* beam = draw(new GLine(XYZ(0, 0, 10), XYZ(8, 0, 10)));
    const Pick whole(beam->getId());
    OwnerArr<Dimension> shown;
    ASSERT_EQ(beam->createSelfDims(&project, &whole, ElementId(), 0, nullptr, &shown, nullptr), Err_Success);
    // Has to stop the test if it fails, because the first dimension is read below.
    ASSERT_EQ(shown.size(), 1);
    double length = 0;
    EXPECT_EQ(static_cast<const LinearConstraint*>(shown[0])->measureSeg(0, &length), Err_Success);
    EXPECT_NEAR(length, 8, 1e-6);
}

TEST_F(FramingChangesTest, SelectedBeamsOfferTheirAngle) {
    const FamilyInstance* beam = draw(new GLine(XYZ(0, 0, 10), XYZ(6, 6, 10)));
    const Pick whole(beam->getId());
    Arr<TempDimData> offered;
    ASSERT_EQ(beam->getRefsToDimensionFrom(true, &whole, &offered), Err_Success);
    ASSERT_EQ(offered.size(), 5);
    EXPECT_EQ(offered[0].m_dimensionType, 2);
    // The beam runs from (0, 0) to (6, 6) in plan, so its direction is about 0.707 in both x and
    // y.
    EXPECT_TRUE(vecAlmostEqual(offered[0].m_direction, XYZ(1, 1, 0).unit()));
}

}  // namespace
