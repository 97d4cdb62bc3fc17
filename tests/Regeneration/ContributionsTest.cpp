// The contributions of family members to their types.
#include "Annora/FilledRegion.h"
#include "Annora/TextNoteData.h"
#include "Formex/CurveLoop.h"
#include "Formex/GeometryBender.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/FamilyContent/DrawOrderMgr.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Kernova/FamilyContent/SpatialElementCalculationPoint.h"
#include "Kernova/FamilyContent/SpatialElementCalculationPointRegenData.h"
#include "Kernova/Forms/Opening.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Family/BoardFamily.h"

#include <cmath>

namespace {

// Checks what the members of a family hand to their type when it is regenerated: solids, voids,
// symbolic lines, references, cuts, profile loops, handles, lights and notes. gather() passes one
// FamSymRegenArgs to the members' helpers in the order of the content, and the helpers add their
// parts to it; some tests call a single helper directly instead. Several results are compared
// again after an edit, undo or reopening, since the tags of faces and curves have to stay the same
// between regenerations.
struct ContributionsTest : BoardFamily {
    ContributionsTest() {
        change([&] {
            left->setReferenceName(FamilyPredefRef::Left);
            right->setReferenceName(FamilyPredefRef::WeakReference);
            // The last argument makes this a void. It lies within the board, yet it is gathered
            // apart in m_voids, and the board's solid keeps its volume of 6.
            ExtrusionElem::create(&doc, addSketch(addSketchPlane(floor), {{1, 1, 0}, {2, 1, 0}, {2, 2, 0}, {1, 2, 0}}),
                                  0, 1, true);
            RefPlane* front = addPlane(1, 0);
            CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {3, 0, 1})), addSketchPlane(front)->getId(),
                              CurveElem::Type::Symbolic)
                ->setReferenceType(ReferenceLineStrength::Strong);
            auto* type = new BasicWallType(&doc, 0.5, WallFunction::Exterior);
            doc.addElement(type);
            wall =
                makeNewWall(WallClass::Basic, &doc, GLine({-10, 0, 0}, {10, 0, 0}), type->getId(), floor->getId(), 10);
            table->updateDummyRefIds({wall->getId()});
            Opening::create(&doc, wall->getId(),
                            addSketch(addSketchPlane(front), {{0, 0, 0}, {3, 0, 0}, {3, 0, 7}, {0, 0, 7}}));
        });
    }
    // Collects them as a type's regeneration does, in the order of the content.
    std::unique_ptr<FamSymRegenArgs> gather(const ADocument* document) {
        auto args = std::make_unique<FamSymRegenArgs>();
        for (const auto& [id, index] : document->getElementAs<Family>(table->getId())->getContents()) {
            Element* element = document->getElement(id);
            FamilyHelper* helper = element->getFamilyHelper();
            // The index has to be in place before the helper runs, because what it adds is
            // recorded under its member, as m_geomIdx shows later.
            args->m_memberIdx = index;
            Arr<ElementId> params;
            element->listParams(&params);
            // The flag is true from the start for members with a visibility parameter and false
            // for the others, whose helper then has to set it: the check after the call expects
            // true in both cases.
            args->m_visProcessed = params.contains(IS_VISIBLE_PARAM);  // in that case, the caller handles the parameter
            if (!helper)
                continue;
            const Err result = helper->generateModelGNodes4FamSym(args.get());
            EXPECT_TRUE(result == Err_Success || result == Err_NotApplicable) << element->getRuntimeClass()->getName();
            // Success goes together with being created by the user; a helper of another member
            // answers Err_NotApplicable.
            EXPECT_EQ(helper->isUserCreated(), result == Err_Success) << element->getRuntimeClass()->getName();
            EXPECT_TRUE(args->m_visProcessed) << element->getRuntimeClass()->getName();
        }
        return args;
    }
    // Collects the tags in a set, so two results match even if the faces come in another order. It
    // needs at least one solid in args.
    static std::set<int> facesOf(const FamSymRegenArgs& args) {
        std::set<int> tags;
        for (int i = 0; i < args.m_geoms[0]->getNumFaces(); ++i)
            tags.insert(args.m_geoms[0]->getFace(i)->getTag());
        return tags;
    }
    VWall* wall = nullptr;
};

TEST_F(ContributionsTest, MembersContributeGeometryUnderStableIds) {
    // The wall has 20 x 10 x 0.5 = 100, less 3 x 7 x 0.5 = 10.5 for the opening, which leaves
    // 89.5.
    EXPECT_NEAR(wall->getGeometry()->computeVolume(), 20 * 10 * 0.5 - 3 * 7 * 0.5, 1e-9);
    // Gathered before any edit as the measure for later results, which may differ in volume but
    // not in member index or face tags.
    const auto args = gather(&doc);
    const auto expectAll = [&](const ADocument* document, double volume) {
        const auto now = gather(document);
        ASSERT_EQ(now->m_geoms.size(), 1);
        EXPECT_NEAR(now->m_geoms[0]->computeVolume(), volume, 1e-9);
        EXPECT_EQ(now->m_voids.size(), 1);
        ASSERT_EQ(now->m_planarNodes.size(), 1);
        EXPECT_EQ(now->m_planarAxis[0], 1);
        ASSERT_EQ(now->m_dirFlags.size(), 1);
        EXPECT_EQ(now->m_dirFlags[0].m_dirFlags, DirFlags(true, false, true));
        ASSERT_EQ(now->m_cutLoops.size(), 1);
        EXPECT_EQ(now->m_cutIdx[0], 0);
        EXPECT_EQ(now->m_refFaceIdx[0], 0);
        EXPECT_EQ(now->m_refFaceIdx[1], 14);
        EXPECT_EQ(now->m_geomIdx[0].getMemberIdx(), args->m_geomIdx[0].getMemberIdx());
        EXPECT_EQ(facesOf(*now), facesOf(*args));
    };
    expectAll(&doc, 6);
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    // At a width of 5 the board is 5 x 2 x 1 = 10, but its faces have to keep the tags they had at
    // a width of 3.
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    expectAll(&doc, 10);
    // The reopened document lives until the end of this statement, which covers the whole check.
    expectAll(reopen().get(), 10);
    ASSERT_TRUE(doc.getTransactions().undo());
    expectAll(&doc, 6);
}

TEST_F(ContributionsTest, ProfileLinesFormLoopsWithTheOuterOneFirst) {
    change([&] {
        table->setIsProfile(true);
        const ElementId plane = addSketchPlane(floor)->getId();
        // The hole is drawn before the outline and the lines of each loop out of turn, so the
        // expected order can't simply come from the order of drawing.
        const std::vector<XYZ> hole{{1, 1, 0}, {2, 1, 0}, {2, 2, 0}, {1, 2, 0}},
            outline{{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}};
        for (const auto& points : {hole, outline})
            for (int i : {0, 2, 3, 1})  // the last one drawn closes the loop
                CurveElem::create(&doc, Owner<GCurve>(new GLine(points[i], points[(i + 1) % 4])), plane,
                                  CurveElem::Type::Symbolic);
        // This diagonal joins two corners of the outline; as a detail line it has to be left out
        // of the loops.
        CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {4, 3, 0})), plane, CurveElem::Type::Detail);
    });
    // Keeps loops and curves in their order, so a comparison also fails when the same tags come in
    // another sequence.
    const auto getTags = [](const FamSymRegenArgs& args) {
        std::vector<std::vector<int>> tags;
        for (const CurveLoop* loop : args.m_profileLoops) {
            tags.emplace_back();
            for (const GCurve* curve : *loop)
                tags.back().push_back(curve->getTag());
        }
        return tags;
    };
    const auto args = gather(&doc);
    ASSERT_EQ(args->m_profileLoops.size(), 2);
    EXPECT_NEAR(args->m_profileLoops[0]->getSignedArea({0, 0, 1}), 12, 1e-9);
    // The outline of 4 x 3 runs counterclockwise about z and gives 12. The hole is drawn in the
    // same sense but has to come out reversed, hence -1.
    EXPECT_NEAR(args->m_profileLoops[1]->getSignedArea({0, 0, 1}), -1, 1e-9);
    EXPECT_EQ(getTags(*gather(&doc)), getTags(*args));
    EXPECT_EQ(getTags(*gather(reopen().get())), getTags(*args));
}

TEST_F(ContributionsTest, InstanceParameterLabelsCreateHandles) {
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    EXPECT_EQ(gather(&doc)->m_handleMgr.getNumHandles(), 0);  // the width is the same for all instances of a type
    EXPECT_EQ(gather(&doc)->m_labelTags, (Arr<ElementId>{FURNITURE_WIDTH}));
    change([&] {
        // The change is made in a copy of the family's parameters and takes effect when
        // applyParams() hands that copy to the family.
        FamilyParams params(*table->getDefaultParams());
        params.setInstanceParam(FURNITURE_WIDTH, true);
        Family::applyParams(&doc, table->getId(), params, nullptr, nullptr);
        right->setWallClosure(true);
    });
    const auto expectHandles = [&](const ADocument* document) {
        const auto args = gather(document);
        ASSERT_EQ(args->m_handleMgr.getNumHandles(), 2);
        ASSERT_EQ(args->m_handleMgr.getNumHandleDims(), 1);
        ElementId param;
        int ends[2];
        XYZ dir;
        // The two ends come back as indices of handles, which getHandle() turns into a reference
        // and a plane. End 0 is the left plane at x = 0 and end 1 the right one at x = 3.
        args->m_handleMgr.getHandleDim(0, &param, &ends[0], &ends[1], dir.data());
        EXPECT_EQ(param, FURNITURE_WIDTH);
        EXPECT_TRUE(vecAlmostEqual(dir, {1, 0, 0}));
        for (int end = 0; end < 2; ++end) {
            Plane plane;
            const GeomRef& ref = args->m_handleMgr.getHandle(ends[end], &plane);
            EXPECT_NEAR(plane.getOrigin().x, 3 * end, 1e-9);
            EXPECT_TRUE(args->m_refGrefs.contains(ref));  // used by the type to find the plane's face
        }
        ASSERT_EQ(args->m_closurePlanes.size(), 1);
        // The right plane alone was marked as a wall closure, so the plane found here is at x = 3.
        EXPECT_NEAR(args->m_closurePlanes[0]->getOrigin().x, 3, 1e-9);
    };
    expectHandles(&doc);
    expectHandles(reopen().get());
}

TEST_F(ContributionsTest, LightsAndRoomPointsAreStoredInTheType) {
    ImposterLight* light = nullptr;
    SpatialElementCalculationPoint *inside = nullptr, *door = nullptr;
    change([&] {
        light = draw(new ImposterLight(&doc, 3, Trf::translation({1, 2, 3})));
        inside = draw(new SpatialElementCalculationPoint(&doc, {1, 0, 0}));
        // A second position gives the point a side to come from and one to go to, so its data
        // below is of the from-to kind, while the point with one position gives the plain kind.
        door = draw(new SpatialElementCalculationPoint(&doc, {0, -1, 0}, {0, 1, 0}));
        move(inside, {1, 0, 0});
    });
    const auto args = gather(&doc);
    ASSERT_EQ(args->m_lightTrfs.size(), 1);
    EXPECT_TRUE(args->m_lightTrfs[0].isEqual(light->getFrame()));
    const auto one = inside->getFamilyHelper()->createFamSymRegenData(args.get());
    EXPECT_EQ(asKindOf<SpatialElementCalculationPointRegenData>(one.get())->getPosition(), XYZ(2, 0, 0));
    const auto two = door->getFamilyHelper()->createFamSymRegenData(args.get());
    EXPECT_EQ(asKindOf<SpatialElementFromToCalculationPointsRegenData>(two.get())->getToPosition(), XYZ(0, 1, 0));
}

TEST_F(ContributionsTest, PlansGetGeometryBelowTheirCutPlane) {
    FamSymRegenArgs args;
    args.m_cuttable = true;
    // The board reaches from z = 0 to 1, so the first height passes through it and the second lies
    // above it.
    args.m_cutPlaneHeights[0] = 0.75;
    args.m_cutPlaneHeights[1] = 5;
    EXPECT_EQ(board->getFamilyHelper()->generateModelGNodes4FamSym(&args), Err_Success);
    // The part of the board below 0.75 has 3 x 2 x 0.75 = 4.5.
    EXPECT_NEAR(args.m_posCuts[0]->computeVolume(), 4.5, 1e-9);
    EXPECT_FALSE(args.m_negCuts[0]);
}

// Also accepts notes, like the family module's arguments.
struct ArgsWithNotes : FamSymRegenArgs {
    // Helpers add notes through these pointers. The arrays belong to this object, so the notes are
    // read from m_texts and m_labels afterwards and live as long as it does.
    OwnerArr<TextNoteData>* getTextNoteData() override { return &m_texts; }
    OwnerArr<TagNoteData>* getTagNoteData() override { return &m_labels; }
    OwnerArr<TextNoteData> m_texts;
    OwnerArr<TagNoteData> m_labels;
};

TEST_F(ContributionsTest, TypeContainsNotesAndOrderedDetails) {
    TextNote* text = nullptr;
    TagNote* label = nullptr;
    FilledRegion* region = nullptr;
    DBView* view = nullptr;
    change([&] {
        doc.getOwnerFamilyBase()->setIsModel(false);
        text = draw(new TextNote(&doc, ElementId(), "Seat", {1, 2, 0}));
        label = draw(new TagNote(&doc, ElementId(), {0, 1, 0}));
        ParamFormatting width;
        width.m_paramId = FURNITURE_WIDTH;
        label->setParamFormattingArr({width});
        auto* type = draw(new FilledRegionAttributes(&doc, "Grey", ElementId()));
        region = FilledRegion::create(&doc, type->getId(),
                                      addSketch(addSketchPlane(floor), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}));
        // A quarter turn about z takes (x, y) to (-y, x). The text goes from (1, 2) to (-2, 1)
        // with its base along y, and the region's corner (1, 1) goes to (-1, 1), which gives the
        // outline its lowest x.
        EXPECT_EQ(rotateElements(&doc, {text->getId(), region->getId()}, GLine({0, 0, 0}, {0, 0, 1}), std::acos(0.0)),
                  Err_Success);
        view = doc.getElementAs<DBView>(doc.addElement(new DBViewDrafting(ElementId(), &doc, false, false)));
    });
    ArgsWithNotes args;
    for (Element* element : std::initializer_list<Element*>{text, label, region})
        EXPECT_EQ(element->getFamilyHelper()->generateModelGNodes4FamSym(&args), Err_Success);
    ASSERT_EQ(args.m_texts.size(), 1);
    EXPECT_EQ(args.m_texts[0]->m_text, "Seat");
    EXPECT_TRUE(vecAlmostEqual(args.m_texts[0]->m_origin, {-2, 1, 0}));
    EXPECT_TRUE(vecAlmostEqual(args.m_texts[0]->m_baseVec, {0, 1, 0}));
    ASSERT_EQ(args.m_labels.size(), 1);
    EXPECT_EQ(args.m_labels[0]->getParamFormattingArr()[0].m_paramId, FURNITURE_WIDTH);
    ASSERT_EQ(args.m_filledRegions.size(), 1);
    EXPECT_NEAR(args.m_outline.getMin().x, -1, 1e-9);

    Arr<ElementId> detail{region->getId(), text->getId()};
    int firstInFront = -1;
    // Sorts the ids in place, here from region first to text first, and sets the index, which
    // starts as -1 to show that it was written.
    view->getDetailDrawOrderMgrForWrite()->sortDetailElements(&detail, &firstInFront);
    EXPECT_EQ(detail, (Arr<ElementId>{text->getId(), region->getId()}));
    EXPECT_EQ(firstInFront, 0);
    EXPECT_TRUE(DrawOrderMgr::isElemOrderable(region));
    EXPECT_FALSE(DrawOrderMgr::isElemOrderable(board));
}

// Members at an oblique angle to the line can't follow the curve, so the whole type fails.
TEST_F(ContributionsTest, MembersBendWithTheirType) {
    const GLine line({0, 0, 0}, {3, 0, 0});
    // The arc starts at the origin in the direction of x, and its length of 10 x 0.3 = 3 equals
    // that of the line.
    const GArc curve({0, 10, 0}, {0, -1, 0}, {1, 0, 0}, 10, 0, 0.3);
    FamSymRegenArgs args;
    args.m_bender.reset(new GeometryBender(line, curve, Trf()));
    const FamilyHelper* helper = board->getFamilyHelper();
    EXPECT_EQ(helper->shouldBendInFamSym(args.m_bender.get(), nullptr), FamilyHelper::BendBehavior::Bendable);
    ASSERT_EQ(board->getFamilyHelper()->generateModelGNodes4FamSym(&args), Err_Success);
    EXPECT_NEAR(args.m_geoms[0]->computeVolume(), 6 * 9 / 10.0, 1e-6);  // its centre is 1 closer to the axis
    ExtrusionElem* wedge = nullptr;
    change([&] {
        wedge = ExtrusionElem::create(&doc, addSketch(addSketchPlane(floor), {{0, 0, 0}, {2, 0, 0}, {0, 1, 0}}), 0, 1);
    });
    EXPECT_EQ(wedge->getFamilyHelper()->generateModelGNodes4FamSym(&args), Err_Failure);
    EXPECT_TRUE(claimReport("cannot be bent"));
    // The wedge was given the same args as the board, so a count of 1 shows that the failed member
    // has added no solid.
    EXPECT_EQ(args.m_geoms.size(), 1);
}

}  // namespace
