// Beams, braces and columns of older projects stay in place.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FamInstStructuralAttachment.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/FamRef.h"
#include "Family/FamilyMgr.h"
#include "Instances/CreateFamInstUserData.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/ADDTable.h"
#include "Positioning/GeomPosUtil.h"
#include "Positioning/GeomPositioningCell.h"
#include "Structure/AnalyticalStep.h"
#include "Structure/ColumnAttachment.h"
#include "Structure/ColumnJoinGStep.h"
#include "TovelDB/Families/ContentDocAccessor.h"
#include "TovelDB/Families/FamilyDocument.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/MaterialElem.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "tests/FramingEnds/FramedHall.h"
#include "tests/Upgrades/UpgradeRows.h"

#include <numbers>

namespace {

// Draws members in today's form, turns them back into an older state, opens the project under an
// older number and checks that shape, joints and settings are as before. makeOld leaves the
// offsets to the curve driver, and unnoticed keeps such edits from being regenerated before the
// project is saved. Tests of many upgrades pass expectUpgrades rows with a name, a step that
// damages the project and a check; others reopen a copy themselves. Members are looked up by id in
// the opened document, and lengths are mostly judged by volume.
struct OldFramingTest : FramedHall {
    // In old documents, only the curve driver has the member's offsets.
    void makeOld(FamilyInstance* member, BeamVJustification::Enum vertical = BeamVJustification::Top,
                 BeamHJustification::Enum horizontal = BeamHJustification::Origin, double elevation = 0) {
        // Removes the cell before the driver is written. If it stayed, the file would already have
        // positions in the current form and there would be nothing to convert.
        member->removeCell(member->getCells().getUniqueCell<GeomPositioningCell>());
        FamInstCurveDriver* driver = member->getFamInstCurveDriverForWrite();
        driver->setBeamVJustification(member, vertical);
        driver->setBeamHJustification(member, horizontal);
        member->setElevation(elevation);
        // Comes last because the insertion depends on the justification and elevation set above.
        driver->computeInsertion(member);
    }
    template <class Work>
    void unnoticed(Work work) {
        // Lives until the end of the function and so covers work. Without it, the project could
        // recompute what the test has just made old.
        const ADocument::LoadingScope nothingRegenerates(&project);
        work();
    }
};

TEST_F(OldFramingTest, OldFloorBeamsStayJoined) {
    for (const auto material : {StructuralMaterialType::Wood, StructuralMaterialType::Material1}) {
        // Half an inch in feet, the space that steel beams keep at a joint; timber has none. The
        // steel beams are drawn 100 further along y, so they do not meet the timber ones.
        const double gap = material == StructuralMaterialType::Material1 ? 1.0 / 24 : 0, y = gap > 0 ? 100 : 0;
        type = BeamFamily{.originAboveBottom = 0.5, .material = material, .name = gap > 0 ? "steel" : "timber"}.load(
            &project);
        // The first is the girder. The second starts at its end and the third at its middle, and
        // both run away from it along y.
        FamilyInstance* beams[] = {drawLine({0, y, 8}, {10, y, 8}), drawLine({10, y, 8}, {10, y + 8, 8}),
                                   drawLine({5, y, 8}, {5, y + 6, 8})};
        join();
        unnoticed([&] {
            for (FamilyInstance* beam : beams)
                makeOld(beam);
        });
        OldDocument old(project, OldDocument::kLastNumber);
        ADocument* opened = old.open();
        ASSERT_TRUE(opened);
        const auto expectLengths = [&](const double(&lengths)[3], const char* when) {
            // The section is 0.5 by 1, so the volume is half the length and twice the volume gives
            // the length back.
            for (int i = 0; i < 3; ++i)
                EXPECT_NEAR(2 * volumeOf(opened->getElementAs<FamilyInstance>(beams[i]->getId())), lengths[i], 1e-6)
                    << when << ' ' << i;
        };
        // The girder is 10 long and reaches 0.25 further, half a beam's width, to the outside of
        // the corner. The others lose that 0.25 and the gap at the girder: 8 becomes 7.75 and 6
        // becomes 5.75, less 1/24 for steel.
        expectLengths({10.25, 7.75 - gap, 5.75 - gap}, "opened");
        EXPECT_EQ(World::changeIn(opened,
                                  [&] {
                                      // Moves the girder away from the two beams by 1. If the
                                      // joints survived, both beams grow by 1 to follow it, and
                                      // the girder keeps its 10.25.
                                      transformElements(opened, {beams[0]->getId()}, Trf::translation({0, -1, 0}));
                                  }),
                  Err_Success);
        expectLengths({10.25, 8.75 - gap, 6.75 - gap}, "the girder has moved");
        EXPECT_TRUE(opened->getTransactions().undo());
        expectLengths({10.25, 7.75 - gap, 5.75 - gap}, "undone");
        old.expectDone();
    }
}

TEST_F(OldFramingTest, OldBeamsKeepTheirJustification) {
    // The beam lies along x at height 10, with a section 0.5 wide and 1 high. Centred and raised
    // by 0.3, it spans 10 - 0.5 + 0.3 = 9.8 to 10.8. Justified to the bottom and left, it stands
    // on the line from 10 to 11, with its left side on y = 0 and its body at y from -0.5 to 0.
    const struct {
        int documentNumber;
        BeamVJustification::Enum vertical;
        BeamHJustification::Enum horizontal;
        double elevation;
        XYZ low, high;
    } rows[] = {
        {1739, BeamVJustification::Center, BeamHJustification::Origin, 0.3, {0, -0.25, 9.8}, {6, 0.25, 10.8}},
        {OldDocument::kLastNumber, BeamVJustification::Bottom, BeamHJustification::Left, 0, {0, -0.5, 10}, {6, 0, 11}}};
    for (const auto& row : rows) {
        FamilyInstance* beam = drawLine({0, 0, 10}, {6, 0, 10});
        unnoticed([&] { makeOld(beam, row.vertical, row.horizontal, row.elevation); });
        OldDocument old(project, row.documentNumber);
        const ADocument* opened = old.open();
        ASSERT_TRUE(opened);
        expectBox(opened->getElement(beam->getId()), row.low, row.high, "opened");
        old.expectDone();
        // The next row draws its beam in the same place, so this one has to go first.
        change([&] { project.deleteElementAndChildren(beam->getId()); });
    }
}

// Old steel families extended their beams with formulas. Now each beam stores its extensions.
TEST_F(OldFramingTest, OldBeamsKeepTheirLength) {
    // Adds two parameters for each end: the extension, and a calculated length that depends on it.
    // 120.5 inches are 10 + 1/24 feet, so an extension of -1/24 gives exactly the 10 the second
    // parameter starts with. That makes -1/24 the neutral value, not 0.
    const auto addExtensions = [](Family* family) {
        Drawing drawing(family->getDocument());
        for (const char* value : {"Start Extension", "End Extension"}) {
            const ElementId ids[] = {drawing.addParameter(value, -1.0 / 24),
                                     drawing.addParameter(AString(value) + " Calculation", 10)};
            // Both must be instance parameters, so that one beam can be extended without changing
            // the others of its type.
            for (const ElementId id : ids)
                family->getDefaultParamsForWrite()->setInstanceParam(id, true);
            EXPECT_EQ(family->setFormula(ids[1], AString("120.5 in + ") + value), Err_Success);
        }
    };
    type = BeamFamily{.originAboveBottom = 0.5,
                      .material = StructuralMaterialType::Material1,
                      .drawMore = addExtensions,
                      .name = "old"}
               .load(&project);
    FamilyInstance* beam = drawLine({0, 0, 8}, {10, 0, 8});
    Arr<std::pair<ElementId, double>> params;
    // Gives the id of each extension parameter with its neutral value. The list serves twice: to
    // lengthen one end now, and to compare with the neutral values after the upgrade.
    ASSERT_TRUE(GeomPosUtil::findExtensionParamFormulasInFamily(beam->getFamInstFamily(), &params));
    const DoubleParameterValue longer(0.25);
    change([&] { EXPECT_EQ(beam->setParameterValue(params[0].first, &longer), Err_Success); });
    unnoticed([&] { makeOld(beam); });
    OldDocument old(project, OldDocument::kLastNumber);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    const auto* same = opened->getElementAs<FamilyInstance>(beam->getId());
    const auto* lying = same->getCells().getUniqueCell<GeomPositioningCell>();
    ASSERT_TRUE(lying);
    // The stored extension counts from the neutral value: 0.25 - (-1/24) = 0.25 + 1/24. The other
    // end was left neutral and gets 0.
    EXPECT_NEAR(lying->getExtension(0), 0.25 + 1.0 / 24, 1e-9);
    EXPECT_NEAR(lying->getExtension(1), 0, 1e-9);
    // Once the beam stores its extensions, the parameters must be back at neutral, or the same
    // extension would count twice.
    for (const auto& [param, neutral] : params)
        EXPECT_NEAR(same->getParameterValue(param)->asDouble(), neutral, 1e-9);
    old.expectDone();
}

TEST_F(OldFramingTest, OldFamiliesSupportLengthRounding) {
    const ElementId family = type->getSymbolFamilyId();
    const FamilyInstance* beam = drawLine({0, 0, 8}, {8.3, 0, 8});
    unnoticed([&] { project.getElement(family)->removeParamDouble(FRAMING_LENGTH_ROUNDOFF); });
    // Makes sure that the parameter is really gone, since otherwise the test would pass without an
    // upgrade.
    ASSERT_FALSE(project.getElement(family)->getParameterValue(FRAMING_LENGTH_ROUNDOFF)->isDouble());
    OldDocument old(project, DocumentFile::kDocumentNumber);
    ADocument* opened = old.open();
    const DoubleParameterValue step(1);
    EXPECT_EQ(World::changeIn(opened,
                              [&] {
                                  EXPECT_EQ(
                                      opened->getElement(family)->setParameterValue(FRAMING_LENGTH_ROUNDOFF, &step),
                                      Err_Success);
                              }),
              Err_Success);
    // With a step of 1, the length of 8.3 is rounded to 8, and half of that is the volume, 4.
    EXPECT_NEAR(volumeOf(opened->getElementAs<FamilyInstance>(beam->getId())), 4, 1e-6);
    old.expectDone();
}

TEST_F(OldFramingTest, OldMembersKeepTheirRotationAndConstraints) {
    using std::numbers::pi;
    // The members stand at different y, well apart, so that no joints form except those a step
    // makes on purpose.
    FamilyInstance *brace = drawLine({0, 20, 0}, {6, 20, 8}, StructuralType::Brace),
                   *upright = drawLine({0, 30, 0}, {0, 30, 8}, StructuralType::Brace),
                   *beam = drawLine({0, 40, 20}, {6, 40, 20}), *leaning = nullptr;
    const FamilySymbol* post = ColumnFamily().load(&project);
    FamilyInstance* far = drawColumn(post, {50, 50, 0});
    ElementId plane;
    change([&] {
        // Lies at y = 30, where the upright brace stands, so it could pass for that brace's own
        // sketch plane.
        plane = building.addSketchPlane(building.addPlane(1, 30))->getId();
        leaning = building.draw(
            FamilyInstance::create(&project, new GLine({0, 60, 0}, {4, 60, 8}), post->getId(), StructuralType::Column));
        // Reference 0 is the base and 1 the top, which gives the slanted column both of its
        // levels.
        leaning->setRefId(0, ground->getId());
        leaning->setRefId(1, roof->getId());
    });
    const auto driverIn = [](const ADocument& doc, const Element* member) {
        return doc.getElementAs<FamilyInstance>(member->getId())->getFamInstCurveDriver();
    };
    // Copies the step from the analytical model into the member's own list, as a step kept on the
    // member itself. ownStepIn searches the member, not the model, and so finds this copy.
    const auto giveOwnStep = [](FamilyInstance* member) {
        member->getGeomStepsForWrite().addGStep(copyObject(member->getAnalyticalModel()->getMainGeomStep()));
    };
    const auto ownStepIn = [](const ADocument& doc, const Element* member) {
        return AnalyticalIsolatedFoundationGStep::find(doc.getElement(member->getId()));
    };
    // Several rows share a member, so their steps must touch different data. The beam gets a
    // reference to the far column, which it does not touch, and a surplus rotation; the brace
    // loses its level and gets a rotation of pi/2, which is expected back as -pi/2.
    expectUpgrades(
        project, 1167,
        {
            {"UpgradeStructAnalyticalGStep", [&] { giveOwnStep(far); },
             [&](const ADocument& doc) { EXPECT_GE(ownStepIn(doc, far)->getAnalyticalShapeTag(), 0); }},
            {"upgradeUnjoinBadColumnBeamJoins",
             [&] { beam->getFamInstCurveDriverForWrite()->setStructRef(beam, far->getId(), 0); },
             [&](const ADocument& doc) { EXPECT_FALSE(driverIn(doc, beam)->getStructRef(0).isValid()); }},
            {"StructAnalyticalModelRigidLinkUpgrade", [] {},
             [&](const ADocument& doc) {
                 // Tests that the parameter exists, whatever its value.
                 EXPECT_TRUE(doc.getElement(beam->getId())->getParameterValue(STRUCTURAL_ANALYTICAL_BEAM_RIGID_LINK));
             }},
            {"UpgradeStructFixCategory", [&] { createFamInstUserData(far, OST_StructuralFraming); },
             [&](const ADocument& doc) {
                 EXPECT_TRUE(DLLAccess_Trussel::getInstance().isColumnUserData(
                     doc.getElementAs<FamilyInstance>(far->getId())->getFamInstUserData()));
             }},
            {"upgradeGetRidOfBraceSketchPlanes", [&] { upright->storeAssocSketchPlaneId(plane); },
             [&](const ADocument& doc) {
                 EXPECT_FALSE(doc.getElementAs<FamilyInstance>(upright->getId())->getAssocSketchPlaneId().isValid());
             }},
            {"upgradeSetBraceRefLevels",
             [&] { brace->getFamInstCurveDriverForWrite()->setRefLevelId(brace, ElementId(), false); },
             [&](const ADocument& doc) { EXPECT_TRUE(driverIn(doc, brace)->getRefLevelId().isValid()); }},
            {"upgradeBraceRotations",
             [&] { brace->getFamInstCurveDriverForWrite()->setRotation(brace, pi / 2, false); },
             [&](const ADocument& doc) { EXPECT_NEAR(driverIn(doc, brace)->getRotation(), -pi / 2, 1e-9); }},
            {"FormatCrossSectionRotation",
             [&] { beam->getFamInstCurveDriverForWrite()->setUserRotationValue(beam, 6 * pi + 0.5, false); },
             [&](const ADocument& doc) {
                 // 6 pi are three full turns. They are dropped, and the remaining 0.5 is the same
                 // rotation.
                 EXPECT_NEAR(driverIn(doc, beam)->getUserRotationValue(doc.getElementAs<FamilyInstance>(beam->getId())),
                             0.5, 1e-9);
             }},
            {"UpgradeSlantedColumnRefLevelOffsets",
             [&] { leaning->addParamDouble(SLANTED_COLUMN_LEVEL_OFFSET_BASE, 0.5); },
             [&](const ADocument& doc) {
                 const auto* column = doc.getElementAs<FamilyInstance>(leaning->getId());
                 // The offset was stored as a loose parameter of the instance. It must now be in
                 // the driver, and the next line makes sure that no second copy is left behind.
                 EXPECT_NEAR(column->getStructColumnCurveDriver()->getStoredRefLevelOffset(0), 0.5, 1e-9);
                 EXPECT_FALSE(column->getDoubleParams().getParam(SLANTED_COLUMN_LEVEL_OFFSET_BASE));
             }},
        });
    // This report is expected, and the test fails if it does not come.
    EXPECT_TRUE(claimReport("Analytical Isolated Foundation regenerating while it does not exist"));
}

TEST_F(OldFramingTest, OldMembersKeepTheirUsageAndJoints) {
    const FamilySymbol* post = ColumnFamily().load(&project);
    // The pair stands 0.5 apart at the start of one beam, so both columns are close enough to
    // claim it. The single column stands alone under the start of another beam.
    const FamilyInstance *pair[] = {drawColumn(post, {0, 0, 0}), drawColumn(post, {0, 0.5, 0})},
                         *single = drawColumn(post, {0, 10, 0});
    FamilyInstance *held = drawLine({0, 0, 6}, {6, 0, 6}), *loose = drawLine({0, 10, 6}, {6, 10, 6}),
                   *alone = drawLine({0, 20, 0}, {6, 20, 8}, StructuralType::Brace),
                   *crossed[] = {drawLine({0, 30, 0}, {6, 30, 8}, StructuralType::Brace),
                                 drawLine({6, 30, 0}, {0, 30, 8}, StructuralType::Brace)};
    FamilyInstance* arch = draw(new GArc({0, 50, 6}, {1, 0, 0}, {0, 1, 0}, 5, 0, 1));
    set(arch, START_EXTENSION, 1.5);
    // Measured in today's form, with the extension of 1.5, as the target for the positioning
    // upgrade.
    const double volume = volumeOf(arch);
    ElementId ownPlane, sharedPlane, phase;
    change([&] {
        // A valid element that is not a level. It serves below as a wrong reference level, which a
        // test for a missing id would not notice.
        phase = building.draw(new ProjectPhase(&project, "Existing"))->getId();
        ownPlane = building.addSketchPlane(building.addPlane(1, 20))->getId();
        sharedPlane = building.addSketchPlane(building.addPlane(1, 30))->getId();
    });
    const auto get = [](const ADocument& doc, const Element* member) {
        return doc.getElementAs<FamilyInstance>(member->getId());
    };
    expectUpgrades(
        project, 591,
        {
            {"UpgradeOneColumnPerBeam",
             [&] {
                 // Puts the two columns into slots 0 and 2 of the same beam. One column per beam
                 // is allowed, so the first keeps its slot and the other is cleared.
                 for (int i : {0, 1})
                     held->getFamInstCurveDriverForWrite()->setStructRef(held, pair[i]->getId(), 2 * i);
             },
             [&](const ADocument& doc) {
                 EXPECT_EQ(get(doc, held)->getStructRef(0), pair[0]->getId());
                 EXPECT_FALSE(get(doc, held)->getStructRef(2).isValid());
             }},
            {"FixColumnToBeamJoin", [] {},
             [&](const ADocument& doc) { EXPECT_EQ(get(doc, loose)->getStructRef(0), single->getId()); }},
            {"UpgradeBraceBeamStructUsageParam",
             [&] {
                 // The usages contradict the members: a beam is marked as a brace, and a brace as
                 // something else. The upgrade corrects both by the kind of member.
                 loose->setStructUsage(StructuralInstanceUsage::Brace);
                 alone->setStructUsage(StructuralInstanceUsage::Dominant);
             },
             [&](const ADocument& doc) {
                 EXPECT_EQ(get(doc, loose)->getStructUsage(), StructuralInstanceUsage::Other);
                 EXPECT_EQ(get(doc, alone)->getStructUsage(), StructuralInstanceUsage::Brace);
             }},
            {"UpgradeBraceSketchPlane",
             [&] {
                 // One plane serves a single brace and the other serves two. The first must be
                 // deleted with the upgrade, the second must stay.
                 alone->storeAssocSketchPlaneId(ownPlane);
                 for (FamilyInstance* brace : crossed)
                     brace->storeAssocSketchPlaneId(sharedPlane);
             },
             [&](const ADocument& doc) {
                 EXPECT_FALSE(doc.getElement(ownPlane));
                 EXPECT_TRUE(doc.getElement(sharedPlane));
             }},
            {"FixInvalidRefLevelIdForFramings",
             [&] { loose->getFamInstCurveDriverForWrite()->setRefLevelId(loose, phase, false); },
             [&](const ADocument& doc) {
                 // The phase that was set as the level must have been replaced with a real one,
                 // here the roof.
                 EXPECT_EQ(get(doc, loose)->getParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM)->asElementId(),
                           roof->getId());
             }},
            {"UpgradeRigidLinks", [] {},
             [&](const ADocument& doc) {
                 EXPECT_TRUE(get(doc, single)->getIntParams().getParam(STRUCTURAL_ANALYTICAL_COLUMN_RIGID_LINK));
             }},
            {"GeometryPositioningUpgrader", [] {},
             [&](const ADocument& doc) { EXPECT_NEAR(volumeOf(get(doc, arch)), volume, 1e-6); }},
        });
    // The number of these reports is not fixed, so the loop takes as many as there are.
    while (claimReport("Bending wrong ref plane")) {  // arcs have no plane
    }
}

TEST_F(OldFramingTest, OldMembersKeepTheirEndsAndPosition) {
    // Crosses the start of the joist, so that joining cuts the joist back at end 0 and leaves end
    // 1 free.
    drawLine({0, -5, 8}, {0, 5, 8});
    FamilyInstance *joist = drawLine({0, 0, 8}, {6, 0, 8}), *post = nullptr;
    join();
    // Needed for the last row, which clears this mark and expects the upgrade to find it again.
    ASSERT_TRUE(joist->getFamInstCurveDriver()->getAddCutback(0));
    const double volume = volumeOf(joist);
    FamilyInstance* beside = drawLine({0, 20, 8}, {6, 20, 8});
    // Writes the same offsets at both ends, measured from the left and from the top. A second call
    // overwrites the first, which lets a step below store the same beam with the signs reversed.
    const auto shift = [&](double y, double z) {
        const double none[2] = {}, ys[] = {y, y}, zs[] = {z, z};
        const YJustification::Enum left[] = {YJustification::Left, YJustification::Left};
        const ZJustification::Enum top[] = {ZJustification::Top, ZJustification::Top};
        GeomPosUtil::getOrAddGeomPositioningCell(beside)->initParameters(none, none, YZJustificationOption::Uniform,
                                                                         left, ys, top, zs);
    };
    change([&] {
        shift(0.5, 0.25);
        // The offsets are written straight into the cell, so the change has to be told that the
        // beam's transform depends on them. Otherwise the outline taken below could show the old
        // place.
        beside->markAtomTouched(AtomType::InstanceTransform);
    });
    Outline place;
    ASSERT_TRUE(beside->getBBox(&place));
    FamilySymbol* free = nullptr;
    change([&] {
        auto* family = building.draw(new Family(&project));
        family->setName("Post");
        family->setFamilyCategoryId(OST_StructuralColumns);
        getOrCreateFamilyMgr(&project)->addLoadedFamily(family->getId());
        // While this exists, new elements become content of the family. It must therefore come
        // after the family is added and before its plane and extrusion are drawn.
        const FamIdSetter content(&project, family->getId());
        const SketchPlane* plane = building.addSketchPlane(building.addLevel(0));
        ExtrusionElem::create(&project, building.addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 3);
        free = family->createSymbol();
    });
    change([&] {
        // The type must be in the document before it is activated and before an instance can refer
        // to its id.
        building.draw(free)->setActive(true, &project);
        XYZ at(20, 0, 0);
        post = building.draw(FamilyInstance::create(&project, at.data(), free->getId()));
    });
    const auto get = [](const ADocument& doc, const Element* member) {
        return doc.getElementAs<FamilyInstance>(member->getId());
    };
    expectUpgrades(
        project, 2456,
        {
            {"removeInvalidAttachments",
             [&] { post->addCell(new ColumnAttachment(post, ColumnJoinGStep(post, joist->getId(), {}))); },
             [&](const ADocument& doc) {
                 EXPECT_FALSE(ColumnAttachment::getColumnAttachment(get(doc, post), FamInstBaseOrTop::Top));
             }},
            {"RemoveLevelRefsForColumnNonHostedByLevelUpgrader",
             [&] {
                 // Gives the post levels at base and top, both as references and as family
                 // references, although it was placed by a point and does not hang on a level.
                 post->setRefIds({ground->getId(), roof->getId()});
                 for (const int end : {0, 1})
                     post->setFamilyRef(end, new FamilyLevelRef((end ? roof : ground)->getId(), 0, ElementId()));
             },
             [&](const ADocument& doc) {
                 EXPECT_EQ(get(doc, post)->getNumRefs(), 0);
                 // Dropping the levels must not move or stretch the post: it was placed at x = 20
                 // and its block is 1 by 1 by 3.
                 expectBox(get(doc, post), {20, 0, 0}, {21, 1, 3}, "opened");
             }},
            {"offsets from the left and from the top, which counted the other way round", [&] { shift(-0.5, -0.25); },
             [&](const ADocument& doc) {
                 // The step stored -0.5, and the upgrade must turn the sign round. The outline
                 // shows that the beam is still where it was with 0.5.
                 EXPECT_EQ(get(doc, beside)->getCells().getUniqueCell<GeomPositioningCell>()->getYOffset(0), 0.5);
                 expectBox(get(doc, beside), place.getMin(), place.getMax(), "opened");
             }},
            {"InitializeAddCutbackForFamInstCurveDriverUpgrader",
             [&] { joist->getFamInstCurveDriverForWrite()->initAddCutback(0, false); },
             [&](const ADocument& doc) {
                 EXPECT_TRUE(get(doc, joist)->getFamInstCurveDriver()->getAddCutback(0));
                 // The free end must not be marked, or it would be cut back without a girder.
                 EXPECT_FALSE(get(doc, joist)->getFamInstCurveDriver()->getAddCutback(1));
                 EXPECT_NEAR(volumeOf(get(doc, joist)), volume, 1e-6);
             }},
        });
}

// Each end of a slanted column had a flag for a vertical cut.
TEST_F(OldFramingTest, OldLeaningColumnsKeepTheirEndCuts) {
    using Alignment = SCEndGeometryAlignment;
    const FamilySymbol* shaft = ColumnFamily().load(&project);
    FamilyInstance* leaning = nullptr;
    change([&] {
        leaning = building.draw(FamilyInstance::create(&project, new GLine({0, 60, 0}, {4, 60, 8}), shaft->getId(),
                                                       StructuralType::Column));
        leaning->setRefId(0, ground->getId());
        leaning->setRefId(1, roof->getId());
    });
    OldDocument old(project, OldDocument::kLastNumber);
    // The exact text at the start of the stored driver. It has to be adapted here when the
    // driver's version or the order of its fields changes, since the old flags are inserted right
    // behind it.
    const std::string today = "\"@class\":\"StructColumnCurveDriver\",\"@v\":6,";
    old.rewrite(leaning->getId(), today, today + "\"m_geomOffsetVertically\":[true,false],");
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    const auto* ends = static_cast<const ColumnStructuralAttachment*>(
        opened->getElementAs<FamilyInstance>(leaning->getId())->getStructColumnCurveDriver()->attachmentDataPtr());
    // The flags were true for the base and false for the top. So the base keeps its vertical cut,
    // which is an alignment other than the location line, and the top follows the location line.
    EXPECT_NE(ends->getEndGeometryAlignment(FamInstBaseOrTop::Base), Alignment::LocationLine);
    EXPECT_EQ(ends->getEndGeometryAlignment(FamInstBaseOrTop::Top), Alignment::LocationLine);
    old.expectDone();
}

// Older versions computed wrong data for the analysis, which must not be kept.
TEST_F(OldFramingTest, InvalidAnalyticalDataIsDiscarded) {
    using Step = AnalyticalIsolatedFoundationGStep;
    const AnalyticalModel* model = drawLine({0, 90, 6}, {6, 90, 6})->getAnalyticalModel();
    // Plants a link and a segment that the beam would not have by itself. Regeneration might
    // replace them, so it is held off.
    unnoticed([&] {
        auto* step = const_cast<Step*>(Step::find(model));
        Owner<GCurve> link(new GLine({0, 90, 6}, {0, 90, 7}));
        step->setRigidLinkEnd(RigidLinksOptions::Head, &link);
        step->setSegmentedCurves(new GLine({0, 90, 6}, {2, 90, 6}), nullptr, nullptr);
    });
    // What the step's version decides: 23 keeps both, 22 keeps the link and loses the segment, and
    // 5 loses both.
    const struct {
        int version;
        bool hasLink, hasSegment;
    } rows[] = {{23, true, true}, {22, true, false}, {5, false, false}};
    for (const auto& row : rows) {
        // Each row saves the project to a new file, because the rewriting below is permanent.
        const TempFile file;
        ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
        FileDamage::rewrite(file.path, model->getId(), [&](std::string text) {
            const std::string name = "\"StructuralFramingAnalyticalModelGStep\",\"@v\":";
            // Finds the place of the two digits behind the name. The search relies on the step
            // being stored with version 25 and has to follow when that number changes.
            const size_t at = text.find(name + "25") + name.size();
            // Replaces both digits, also when the new version has one: "25" becomes "5", not "55".
            return text.replace(at, 2, std::to_string(row.version));
        });
        const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
        ASSERT_TRUE(opened.document) << opened.message;
        const Step* step = Step::find(opened.document->getElement(model->getId()));
        EXPECT_EQ(step->getRigidLinkEnd(RigidLinksOptions::Head) != nullptr, row.hasLink) << row.version;
        EXPECT_EQ(step->getSegmentedCurveStart() != nullptr, row.hasSegment) << row.version;
        // Discarding the wrong parts must leave the main curve in place, whatever the version.
        EXPECT_TRUE(step->getAnalyticalCurve());
    }
}

TEST_F(OldFramingTest, OldBeamsAtColumnsKeepTheirHeight) {
    using Type = FamInstStructuralAttachment::AttachmentType;
    drawColumn(ColumnFamily().load(&project), {0, 80, 0});
    FamilyInstance* beam = drawLine({0, 80, 6}, {6, 80, 6});
    join();
    // Makes sure that the start really hangs on the column. Without the joint, the upgrade would
    // have nothing to recognise.
    ASSERT_TRUE(beam->getFamInstCurveDriver()->isAttachedToColumn(beam, 0, nullptr));
    expectUpgrades(project, 2479,
                   {
                       {"BeamAttachmentDataUpgrader",
                        [&] {
                            // Clears both ends, although just the start is attached, so the
                            // upgrade must tell them apart by itself.
                            for (int end = 0; end < 2; ++end)
                                beam->getFamInstCurveDriverForWrite()->attachmentDataPtrFW()->setMeasuredType(
                                    beam, end, Type::None);
                        },
                        [&](const ADocument& doc) {
                            const auto* driver =
                                doc.getElementAs<FamilyInstance>(beam->getId())->getFamInstCurveDriver();
                            // The start gets its type back from the column. The other end has no
                            // column and must stay without one.
                            EXPECT_EQ(driver->attachmentDataPtr()->getAttachmentType(0), Type::EndElevation);
                            EXPECT_EQ(driver->attachmentDataPtr()->getAttachmentType(1), Type::None);
                            // Compares with the beam in the project, which still has its original
                            // curve, so a change in height would show.
                            EXPECT_TRUE(vecAlmostEqual(driver->getCurve()->getEnd(0),
                                                       beam->getCurveDriver()->getCurve()->getEnd(0), 1e-6));
                        }},
                   });
}

// The family's own material parameter is replaced with the common structural one.
TEST_F(OldFramingTest, OldBeamTypesKeepTheirMaterial) {
    const auto addMaterial = [](Family* family) {
        ADocument* doc = family->getDocument();
        Owner<ParamDef> definition(new ParamDefMaterialBrowse);
        // The parameter is found by this name, so findOld has to use the same words.
        definition->setName_("Beam Material");
        // Oak is drawn into the family's own document and becomes the default. The parameter takes
        // over the definition, which cannot be used afterwards.
        family->createParam(std::move(definition),
                            ParamStorage(Drawing(doc).draw(new MaterialElem(doc, "Oak"))->getId()));
    };
    type = BeamFamily{.drawMore = addMaterial, .name = "old"}.load(&project);
    // Takes the document and the family separately, because the parameter is looked for both in
    // the project and in the family's own document.
    const auto findOld = [](const ADocument& doc, const FamilyBase* family) {
        return family->getDefaultParams()->lookup(&doc, "Beam Material");
    };
    ElementId param, pine;
    ASSERT_TRUE(type->getSymbolFamily()->getDefaultParams()->lookup(&project, "Beam Material", &param));
    change([&] {
        pine = building.draw(new MaterialElem(&project, "Pine"))->getId();
        const ElementIdParameterValue value(pine);
        // Pine differs from the family's Oak, so the check can tell the type's own value from a
        // default that was merely copied.
        EXPECT_EQ(type->setParameterValue(param, &value), Err_Success);
    });
    OldDocument old(project, OldDocument::kLastNumber);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    const auto* same = opened->getElementAs<FamilySymbol>(type->getId());
    const Owner<ParameterValue> material = same->getParameterValue(STRUCTURAL_MATERIAL_PARAM);
    ASSERT_TRUE(material);
    EXPECT_EQ(material->asElementId(), pine);
    EXPECT_FALSE(findOld(*opened, same->getSymbolFamily()));
    // The family's own document has parameters apart from those in the project. The old one must
    // be gone there too, so the test opens it by its GUID.
    const ContentDocAccessorMutable content(old.opened.document.get(),
                                            same->getSymbolFamily()->getFamilyDocument()->getGUID());
    ASSERT_TRUE(content.getContentDoc());
    EXPECT_FALSE(findOld(*content.getContentDoc(), content.getContentDoc()->getOwnerFamilyBase()));
    old.expectDone();
}

}  // namespace
