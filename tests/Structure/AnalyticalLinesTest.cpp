// The analytical lines of structural members. Posts are 1 x 1, between levels at 0 and 8. Beams are timber, 0.5 x 1,
// with their tops at 8.
#include "Inkwell/ViewPicture.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Loadwise/AnalyticalModel.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Structure/AnalyticalStep.h"
#include "Structure/ColumnAttachment.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/DBView.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/OldDocument.h"

#include <algorithm>

namespace {

// Places posts and beams in a project and checks the analytical lines of their models. Each helper
// makes a change of its own, so that a test can look at the result right after it. TearDown
// repeats the comparison in a saved and reopened file, so a test has to leave the project in a
// state that can be saved.
struct AnalyticalLinesTest : ColumnProject {
    const FamilySymbol* beamType;
    ElementId plane;

    AnalyticalLinesTest() : ColumnProject(ColumnFamily(), 0, 8) {
        beamType = BeamFamily{.originAboveBottom = 0.5}.load(&project);
        change([&] { plane = building.addSketchPlane(top)->getId(); });
    }
    FamilyInstance* addPost(const XYZ& at) {
        FamilyInstance* post = nullptr;
        change([&] { post = ColumnFamily::place(&building, type, at, base, top); });
        return post;
    }
    FamilyInstance* addBeam(GCurve* curve, bool isOnLevel = true) {
        FamilyInstance* beam = nullptr;
        change([&] {
            // Without a level the beam gets no sketch plane and its curve alone says where it is.
            // This is for beams that slope or are halfway up the posts.
            beam = building.draw(FamilyInstance::create(&project, curve, beamType->getId(), StructuralType::Beam,
                                                        isOnLevel ? plane : ElementId()));
        });
        // Joining is a separate step after drawing, and makes the solids stop at the members they
        // meet.
        join();
        return beam;
    }
    void join() {
        change([&] { EXPECT_EQ(autoJoin(&project, true, {}), Err_Success); });
    }
    void shift(const Element* element, const XYZ& way) {
        change([&] { EXPECT_EQ(transformElements(&project, {element->getId()}, Trf::translation(way)), Err_Success); });
    }

    // Gives null if there is no step with a line. The curve belongs to the step, so don't keep the
    // pointer across a change.
    static const GCurve* lineOf(const Element* member) {
        const auto* step = AnalyticalIsolatedFoundationGStep::find(member->getAnalyticalModel());
        return step ? step->getAnalyticalCurve() : nullptr;
    }
    static double lengthOf(const Element* member) {
        const Owner<ParameterValue> length =
            member->getAnalyticalModel() ? member->getAnalyticalModel()->getParameterValue(ANALYTICAL_MODEL_LENGTH)
                                         : nullptr;
        // No length is negative, so a missing model or parameter fails the comparison instead of
        // crashing the test.
        return length && length->isDouble() ? length->asDouble() : -1.0;
    }
    // The direction counts, as `start` is compared with end 0 of the curve. A line that is right
    // but has no extent to draw fails as well.
    static void expectLine(const Element* member, const XYZ& start, const XYZ& end, const char* what) {
        const GCurve* line = lineOf(member);
        ASSERT_TRUE(line) << what;
        Outline box;
        EXPECT_TRUE(member->getAnalyticalModel()->getBBox(&box)) << what << ": it is not drawn";
        const XYZ from = line->getEnd(0), to = line->getEnd(1);
        EXPECT_TRUE(vecAlmostEqual(from, start, 1e-6) && vecAlmostEqual(to, end, 1e-6))
            << what << ": (" << from.x << ' ' << from.y << ' ' << from.z << ") to (" << to.x << ' ' << to.y << ' '
            << to.z << ')';
    }
    // Checks that the lines are the same in the saved file, and after regenerating everything there.
    void TearDown() override {
        const TempFile file;
        ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
        const Owner<ADocument> opened = DocumentFile::open(file.path).document;
        ASSERT_TRUE(opened);
        for (const ElementId id : project.getAllElementIds())
            if (const auto* member = project.getElementAs<FamilyInstance>(id); member && lineOf(member)) {
                EXPECT_TRUE(member->getAnalyticalModel()->getGRep()) << "what is there is shown";
            }
        // The ids are the same in both documents, and the project has the expected lines. The
        // first run checks what was stored. The second follows after everything is marked as
        // touched, which also finds lines that can be loaded but not calculated again.
        const auto compare = [&](const char* when) {
            for (const ElementId id : project.getAllElementIds())
                if (const auto* member = project.getElementAs<FamilyInstance>(id); member && lineOf(member))
                    expectLine(opened->getElement(id), lineOf(member)->getEnd(0), lineOf(member)->getEnd(1), when);
        };
        compare("reopened");
        EXPECT_EQ(World::changeIn(opened.get(), [&] { markAllAtomsTouched(opened.get()); }), Err_Success);
        compare("computed anew");
        // Claims these reports until there are none left.
        while (claimReport("Bending wrong ref plane"))  // expected: planes along an arch are no longer flat
            continue;
    }
};

struct PortalTest : AnalyticalLinesTest {
    // Members are initialised in the order of their declaration. The posts must come before the
    // beam, because addBeam joins it to what is already there.
    FamilyInstance *left = addPost({0, 0, 0}), *right = addPost({10, 0, 0});
    // The ends are 0.4 from the axes, and thus inside the posts, whose faces are at 0.5 and 9.5.
    FamilyInstance* beam = addBeam(new GLine({0.4, 0, 8}, {9.6, 0, 8}));
};

TEST_F(PortalTest, AnalyticalLinesMeetWhereSolidsStopShort) {
    // The solid goes from face to face and is 9 long, with a section of 0.5 x 1. The line goes
    // from axis to axis and is 10 long.
    EXPECT_NEAR(Drawing::volumeOfAll(beam), 9 * 0.5, 1e-6);
    EXPECT_NEAR(lengthOf(beam), 10, 1e-6);
    expectLine(beam, {0, 0, 8}, {10, 0, 8}, "from axis to axis");
    expectLine(left, {0, 0, 0}, {0, 0, 8}, "the post");
    // The beam itself isn't touched: its line must follow the post, and do so again after undo and
    // redo.
    shift(right, {2, 0, 0});
    EXPECT_NEAR(lengthOf(beam), 12, 1e-6);
    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_NEAR(lengthOf(beam), 10, 1e-6);
    ASSERT_TRUE(project.getTransactions().redo());
    EXPECT_NEAR(lengthOf(beam), 12, 1e-6);
    // The level carries the tops of the posts and the plane of the beam, so both lines must rise.
    change([&] { top->setElevation_(9); });
    expectLine(left, {0, 0, 0}, {0, 0, 9}, "a higher storey");
    expectLine(beam, {0, 0, 9}, {12, 0, 9}, "its beam");
}

TEST_F(PortalTest, MembersKeepTheirRigidLinkSetting) {
    // Without a stored value, the beam must report 0 like the post.
    change([&] { beam->getAnalyticalModelForWrite()->removeParamInt(STRUCTURAL_ANALYTICAL_BEAM_RIGID_LINK); });
    for (FamilyInstance* member : {beam, left}) {
        EXPECT_EQ(member->getRigidLinks(), 0);
        change([&] { member->setRigidLinks(1, true); });
        EXPECT_EQ(member->getRigidLinks(), 1);
        EXPECT_EQ(member->getAnalyticalModel()->getRigidLinksOption_(), AnalyticalRigidLinksOption::Enabled);
    }
}

TEST_F(PortalTest, AnalyticalLinesReachTheSupportingMembers) {
    const FamilyInstance* joist = addBeam(new GLine({5, 0, 8}, {5, 6, 8}));
    // The beam is 0.5 wide, so the solid of the joist starts at 0.25 and is 5.75 long. Its line
    // continues to the line of the beam at y = 0.
    EXPECT_NEAR(Drawing::volumeOfAll(joist), 5.75 * 0.5, 1e-6);
    expectLine(joist, {5, 0, 8}, {5, 6, 8}, "from line to end");
    // At this height the beam meets the posts between their ends, and its line must still reach
    // their axes.
    const FamilyInstance* lower = addBeam(new GLine({0.4, 0, 5}, {9.6, 0, 5}), false);
    expectLine(lower, {0, 0, 5}, {10, 0, 5}, "between the posts");
}

TEST_F(AnalyticalLinesTest, AnalyticalArchWidensToReachItsPosts) {
    addPost({10.4, 0, 0});
    addPost({0, 10.4, 0});
    // The curve has a radius of 10, but the posts are 10.4 from the centre. The line keeps the
    // centre and takes the larger radius, so its length is 10.4 x pi / 2, about 16.34 instead of
    // 15.71.
    const FamilyInstance* arch = addBeam(new GArc({0, 0, 8}, {1, 0, 0}, {0, 1, 0}, 10, 0, M_PI / 2));
    EXPECT_NEAR(lengthOf(arch), 10.4 * M_PI / 2, 1e-3);
    expectLine(arch, {10.4, 0, 8}, {0, 10.4, 8}, "the arch");
}

TEST_F(AnalyticalLinesTest, AnalyticalLineLiesInTheSelectedPlane) {
    FamilyInstance* beam = addBeam(new GLine({0, 0, 8}, {6, 0, 8}));
    const Level* level = nullptr;
    change([&] { level = building.addLevel(6.5); });
    const double volume = Drawing::volumeOfAll(beam);
    // The beam is 1 high with its top at 8, so 7 is its underside and 7.5 the middle. The level at
    // 6.5 is below the beam. Only the line may move there, which is why the volume is compared.
    const struct {
        ElementId plane;
        double height;
    } rows[] = {{ElementId(AnalyticalPlaneCode::VerticalShift2), 7},
                {ElementId(AnalyticalPlaneCode::NoShift), 7.5},
                {level->getId(), 6.5}};
    for (const auto& row : rows) {
        change([&] { EXPECT_EQ(beam->setTopAnalyticalPlane(row.plane, true), Err_Success); });
        expectLine(beam, {0, 0, row.height}, {6, 0, row.height}, "moved");
        EXPECT_NEAR(Drawing::volumeOfAll(beam), volume, 1e-9);
    }
}

// Both vertically and horizontally.
TEST_F(AnalyticalLinesTest, AnalyticalModelReportsItsProjectionPlanes) {
    using Direction = AnalyticalDirection;
    const FamilyInstance* beam = addBeam(new GLine({0, 0, 8}, {6, 0, 8}));
    const Level* level = nullptr;
    const RefPlane* aside = nullptr;
    change([&] {
        level = building.addLevel(6.5);
        aside = building.addPlane(1, 0.75);
    });
    // Fetches the model by its id each time, and reads the setting back while the change is still
    // open.
    const auto put = [&](Direction::Enum direction, ElementId to) {
        change([&] {
            auto* model = project.getElementAs<AnalyticalModel>(beam->getAnalyticalModelId());
            model->setProjectionDatumPlane(direction, to);
            EXPECT_EQ(model->getProjectionDatumPlane(direction), to);
        });
    };
    put(Direction::Vertical, level->getId());
    expectLine(beam, {0, 0, 6.5}, {6, 0, 6.5}, "lower");
    // The two directions are independent. Moving the line to y = 0.75 keeps the height of 6.5, and
    // so does returning it to the beam's own line.
    put(Direction::Horizontal, aside->getId());
    expectLine(beam, {0, 0.75, 6.5}, {6, 0.75, 6.5}, "beside it");
    put(Direction::Horizontal, ElementId(AnalyticalPlaneCode::LocationCurveHorizontal));
    expectLine(beam, {0, 0, 6.5}, {6, 0, 6.5}, "on its own line");
}

// Only if all selected models belong to members of the same category.
TEST_F(PortalTest, AnalyticalModelsOfferTheirMembersTypes) {
    FamilySymbol* other = nullptr;
    change([&] {
        // A second type like that of the posts, so that there are two to choose from.
        other = project.getElementAs<FamilySymbol>(project.addSymbol(type->createIdenticalSymbol(&project), {}));
        other->setName("Other");
    });
    const auto* types = asKindOf<ParamDefCombo>(getParamDef(&project, ANALYTICAL_MODEL_PHYSICAL_TYPE));
    const auto getChoices = [&](const Arr<ElementId>& models) {
        ComboChoiceList choices;
        types->getChoiceList(&project, &models, &choices);
        return choices;
    };
    const ElementId models[] = {left->getAnalyticalModelId(), right->getAnalyticalModelId()};
    EXPECT_EQ(getChoices({models[0], models[1]}).size(), 2);
    // A post and a beam have no types in common, so the list is empty.
    EXPECT_EQ(getChoices({models[0], beam->getAnalyticalModelId()}).size(), 0);
    EXPECT_EQ(project.getElement(models[0])->getParameterValue(ANALYTICAL_MODEL_PHYSICAL_TYPE)->asElementId(),
              type->getId());
    const ElementIdParameterValue chosen(other->getId());
    change([&] {
        // The parameter is set on the model, but it is the post that must change its type.
        EXPECT_EQ(project.getElement(models[0])->setParameterValue(ANALYTICAL_MODEL_PHYSICAL_TYPE, &chosen),
                  Err_Success);
    });
    EXPECT_EQ(left->getMasterFamilySymbol(), other);
}

TEST_F(AnalyticalLinesTest, AnalyticalLineFollowsABeamToAnotherLevel) {
    FamilyInstance* beam = addBeam(new GLine({0, 0, 8}, {6, 0, 8}));
    // Ties the line to the level at 8. When the beam moves to the level at 12, the line must go
    // with it and not stay behind.
    change([&] { EXPECT_EQ(beam->setTopAnalyticalPlane(top->getId(), true), Err_Success); });
    change([&] {
        SketchPlane* upper = building.addSketchPlane(building.addLevel(12));
        EXPECT_EQ(beam->getSketchHelper()->setWorkPlaneParam(&project, upper, true, nullptr), Err_Success);
    });
    expectLine(beam, {0, 0, 12}, {6, 0, 12}, "one storey higher");

    PasteOptions options;
    Arr<ElementId> pasted;
    EXPECT_EQ(copyToClipboard(&project, nullptr, {beam->getId()}), Err_Success);
    change([&] {
        options.levelId = building.addLevel(20)->getId();
        EXPECT_EQ(pasteFromClipboard(&project, nullptr, options, &pasted), Err_Success);
    });
    clearClipboards();
    // Not everything that was pasted has to be a beam, so the right element is searched for.
    const auto copy = std::ranges::find_if(pasted, [&](ElementId id) { return isBeam(project.getElement(id)); });
    ASSERT_NE(copy, pasted.end());
    expectLine(project.getElement(*copy), {0, 0, 20}, {6, 0, 20}, "pasted on the next");
}

TEST_F(PortalTest, SplitAndCopiedBeamsHaveTheirOwnAnalyticalLines) {
    const Owner<SplitHelper> helper = SplitHelper::createHelper(beam);
    ElementId restId;
    // The beam keeps the first part, and restId names the new element with the second. Their lines
    // must meet at the cut, where x = 5.
    change([&] { helper->splitElem(&project, {5, 0, 8}, {0, 0, -1}, 0.5, nullptr, &restId); });
    const auto* rest = project.getElementAs<FamilyInstance>(restId);
    ASSERT_TRUE(rest);
    expectLine(beam, {0, 0, 8}, {5, 0, 8}, "the first part");
    expectLine(rest, {5, 0, 8}, {10, 0, 8}, "the second part");

    kvo::Map<ElementId, ElementId> copies;
    // The posts are copied along with both parts of the beam, so that the copies have posts of
    // their own to meet at y = 20.
    const Arr<ElementId> portal{left->getId(), right->getId(), beam->getId(), restId};
    change([&] {
        ASSERT_EQ(copyElementsInPlace(&project, nullptr, portal, &copies), Err_Success);
        kvo::Set<ElementId> copied;
        for (const auto& [original, copy] : copies)
            copied.insert(copy);
        EXPECT_EQ(transformElements(&project, copied, Trf::translation({0, 20, 0})), Err_Success);
    });
    const Element* copy = project.getElement(copies.at(restId));
    expectLine(copy, {5, 20, 8}, {10, 20, 8}, "its copy");
    EXPECT_NE(copy->getAnalyticalModelId(), rest->getAnalyticalModelId());
    // Moves the copied post from 10 to 11. The copied part must follow it and the original must
    // not, which shows that the copies are connected with each other.
    shift(project.getElement(copies.at(right->getId())), {1, 0, 0});
    expectLine(copy, {5, 20, 8}, {11, 20, 8}, "it follows the copied post");
    expectLine(rest, {5, 0, 8}, {10, 0, 8}, "the original does not");
}

TEST_F(AnalyticalLinesTest, AnalyticalLinesOfASplitColumnMeet) {
    const FamilyInstance* post = addPost({0, 0, 0});
    ElementId rest;
    change([&] {
        EXPECT_EQ(SplitHelper::createHelper(project.getElement(post->getId()))
                      ->splitElem(&project, {0, 0, 5}, {0, 1, 0}, 0.2, nullptr, &rest),
                  Err_Success);
    });
    // The two lines must share the point at height 5, without a gap or an overlap.
    expectLine(post, {0, 0, 0}, {0, 0, 5}, "the lower part");
    expectLine(project.getElement(rest), {0, 0, 5}, {0, 0, 8}, "the upper part");
}

// The post is attached to a beam with a slope of 45 degrees, and stays when the beam is moved away.
TEST_F(AnalyticalLinesTest, AnalyticalLineOfAnUprightColumnIsVertical) {
    FamilyInstance *post = addPost({0, 0, 0}), *rafter = addBeam(new GLine({-4, 0, 8}, {4, 0, 16}), false);
    // The line of the rafter is at 12 where x = 0. The rafter is 1 deep, which at 45 degrees is
    // sqrt(2) measured vertically, so its underside is at about 10.59. The post ends there, but
    // while it is attached its line continues to the line of the rafter.
    change([&] {
        ColumnAttachment::addColumnAttachment(&project, post, rafter, FamInstBaseOrTop::Top,
                                              ColumnAttachmentCutStyle::CutColumn,
                                              ColumnAttachmentJustification::Midpoint, 0);
    });
    expectLine(post, {0, 0, 0}, {0, 0, 12}, "under the rafter");
    shift(rafter, {0, 30, 0});
    expectLine(post, {0, 0, 0}, {0, 0, 12 - std::sqrt(2)}, "alone");
}

// The base refers to the upper level and the top to the lower one.
TEST_F(AnalyticalLinesTest, ColumnWithCrossedLevelsHasAValidAnalyticalLine) {
    FamilyInstance* post = addPost({0, 0, 0});
    // The order of the calls below keeps the top above the base throughout. If offsets stay when a
    // level changes, the post goes from 0 to 23, 8 to 23, 0 to 23, 0 to 15 and finally 0 to 12.
    // Without the 15 at the start, its height would be 0 after the change of the top level.
    const auto set = [&](ElementId param, const ParameterValue& value) {
        change([&] { EXPECT_EQ(post->setParameterValue(param, &value), Err_Success); });
    };
    set(FAMILY_TOP_LEVEL_OFFSET_PARAM, DoubleParameterValue(15));
    set(FAMILY_BASE_LEVEL_PARAM, ElementIdParameterValue(top->getId()));
    set(FAMILY_BASE_LEVEL_OFFSET_PARAM, DoubleParameterValue(-8));
    set(FAMILY_TOP_LEVEL_PARAM, ElementIdParameterValue(base->getId()));
    set(FAMILY_TOP_LEVEL_OFFSET_PARAM, DoubleParameterValue(12));
    expectHeights(post, 0, 12);
    expectLine(post, {0, 0, 0}, {0, 0, 12}, "crossed");
}

// One member has no model yet, as after drawing it; the other has a model without a line, as after placing it.
TEST_F(AnalyticalLinesTest, AnalyticalLineIsHiddenWithItsBeam) {
    FamilyInstance* beam = addBeam(new GLine({0, 0, 8}, {20, 0, 8}));
    const DBView3d* view = nullptr;
    change([&] { view = building.draw(new DBView3d(&project, ElementId())); });
    // Makes a new picture for every call, as the beam is moved to another design option in
    // between.
    const auto isShown = [&] {
        const ViewPicture picture(view);
        return std::any_of(
            picture.getShapes().begin(), picture.getShapes().end(),
            [&](const ViewPicture::Shape& shape) { return shape.elementId == beam->getAnalyticalModelId(); });
    };
    EXPECT_TRUE(isShown());
    change([&] {
        // Only the beam is put into the second option. Its model is a separate element and must
        // disappear from the view with it.
        auto* halls = building.draw(new DesignOptionSet(&project, "Halls"));
        halls->addOption("Shown");
        beam->setDesignOptionId(halls->addOption("Other")->getId());
    });
    EXPECT_FALSE(isShown());
}

TEST_F(PortalTest, OldMembersGetTheirAnalyticalLines) {
    // The post loses its whole model, while the beam keeps its model and loses only the step that
    // has the line.
    change([&] {
        project.deleteElementAndChildren(left->getAnalyticalModelId());
        AnalyticalModel* model = beam->getAnalyticalModelForWrite();
        model->preTouch();
        model->getGeomStepsForWrite().removeGStep(model->getMainGeomStepId_());
    });
    // Makes sure that both lines are really missing, as the checks below would otherwise prove
    // nothing. The project itself stays like this, and only the opened document must have the
    // lines.
    ASSERT_FALSE(left->getAnalyticalModelId().isValid() || lineOf(beam));
    OldDocument old(project, DocumentFile::kDocumentNumber);
    const ADocument* opened = old.open();
    expectLine(opened->getElement(left->getId()), {0, 0, 0}, {0, 0, 8}, "the post");
    expectLine(opened->getElement(beam->getId()), {0, 0, 8}, {10, 0, 8}, "the beam");
    old.expectDone();
}

}  // namespace
