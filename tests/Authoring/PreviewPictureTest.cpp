// Type and file choosers show a preview of each type, without placing anything in the document.
#include "Inkwell/PreviewPicture.h"

#include "Annora/ScheduleSchema.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "tests/Instances/Kinds.h"
#include "tests/Loading/Shop.h"

namespace {

struct PreviewPictureTest : Shop {
    using Side = PreviewPicture::Side;

    // Measures the box around face outlines only, so labels and other shapes don't add to it. The
    // corners start inverted, and a picture without faces therefore gives -2e9 in both directions,
    // which no size check accepts.
    static UV sizeOfSolids(const ViewPicture& picture) {
        UV min(1e9, 1e9), max(-1e9, -1e9);
        for (const ViewPicture::Shape& shape : picture.getShapes())
            if (shape.kind == ViewPicture::Kind::Face)
                for (const std::vector<UV>& outline : shape.outlines)
                    for (const UV& point : outline) {
                        min = {std::min(min.u, point.u), std::min(min.v, point.v)};
                        max = {std::max(max.u, point.u), std::max(max.v, point.v)};
                    }
        return {max.u - min.u, max.v - min.v};
    }
    // A multiset makes the comparison independent of the order in which labels are drawn, while a
    // label that is drawn twice still shows up as a difference.
    static std::multiset<std::string> textsOf(const ViewPicture& picture) {
        std::multiset<std::string> texts;
        for (const ViewPicture::Shape& shape : picture.getShapes())
            if (shape.kind == ViewPicture::Kind::Text)
                texts.insert(shape.text.c_str());
        return texts;
    }
};

}  // namespace

TEST_F(PreviewPictureTest, ATypePreviewIsLabelledWithItsLengths) {
    Desk desk;
    desk.addSize("Wide", 5);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    // The text and the number of undo steps are taken before any preview and compared at the end,
    // to prove that drawing leaves neither a change nor an undo step behind.
    const std::string before = RandomEdits::textOf(project);
    const int numSteps = project.getTransactions().getNumUndoSteps();
    const ElementId type = findType("Desk:Wide")->getId();
    // The type is 5 wide, so both sides measure 5 across. The second figure is the height of 3
    // from the front and the depth of 1 from the top. Labels are expected from the top only.
    const struct {
        Side side;
        UV size;
        std::multiset<std::string> texts;
    } rows[] = {{Side::Front, {5, 3}, {}}, {Side::Top, {5, 1}, {"Depth", "Width"}}};
    for (const auto& row : rows) {
        const Owner<ViewPicture> picture = PreviewPicture::drawType(&project, type, row.side);
        ASSERT_TRUE(picture);
        const UV size = sizeOfSolids(*picture);
        EXPECT_NEAR(size.u, row.size.u, 1e-6);
        EXPECT_NEAR(size.v, row.size.v, 1e-6);
        EXPECT_EQ(textsOf(*picture), row.texts);
    }
    const Owner<ViewPicture> fromCorner = PreviewPicture::drawType(&project, type);
    ASSERT_TRUE(fromCorner);
    EXPECT_EQ(fromCorner->getShapes().size(), 3u) << "the faces that one sees, and nothing else";
    // A type id that is not valid gives a null picture. The check for messages at the end also
    // covers this call, so it has to fail silently.
    EXPECT_FALSE(PreviewPicture::drawType(&project, ElementId(), Side::Top));
    EXPECT_EQ(RandomEdits::textOf(project), before);
    EXPECT_EQ(project.getTransactions().getNumUndoSteps(), numSteps);
    EXPECT_EQ(takeMessages(), "");
}

// Views show the element of another option.
TEST_F(PreviewPictureTest, TypesCanBePreviewedWhileAnOptionIsActive) {
    Desk desk;
    desk.addSize("Wide", 5);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    change([&] {
        auto* kitchen = Drawing(&project).draw(new DesignOptionSet(&project, "Kitchen"));
        kitchen->addOption("Row");
        // The second option becomes the active one, so the preview below is drawn while the
        // project is being edited inside an option.
        DesignOptionMgr::getOrCreate(&project)->setActiveOption(kitchen->addOption("Island")->getId());
    });
    EXPECT_TRUE(PreviewPicture::drawType(&project, findType("Desk:Wide")->getId()));
}

TEST_F(PreviewPictureTest, ParametersAreHighlightedInThePreview) {
    Desk desk;
    desk.addSize("Wide", 5);
    ASSERT_EQ(load(desk, "Desk"), Err_Success);
    // The preview instance is created in the project, so everything that uses it happens within
    // one change. The picks and the graphics are examined before that change ends.
    change([&] {
        ElementId typeId, elementId, hostId;
        ASSERT_EQ(DLLAccess_Tarnhold::getInstance()->createPreviewInstance(
                      &project, findType("Desk:Wide")->getId(), ElementId(), ElementId(), &typeId, &elementId, &hostId),
                  Err_Success);
        const Element* instance = project.getElement(elementId);
        // The graphics come from the type that createPreviewInstance returns in typeId, not from
        // the type that was asked for, because the tags of the picks are looked up in them.
        const GRep* graphics = project.getElementAs<FamilySymbol>(typeId)->getGRep();
        for (const char* name : {"Width", "Depth", "Height"}) {
            OwnerArr<Pick> picks;
            DLLAccess_Tarnhold::getInstance()->getPreviewPicksForParam(instance, paramOf(instance, name), &picks);
            // Width and Depth each give one pick and Height gives none, told apart by the first
            // letter. These are the same two names that label the top side in the first test.
            EXPECT_EQ(picks.size(), name[0] == 'H' ? 0 : 1) << name;
            for (const Pick* pick : picks) {
                Arr<const GNode*> nodes;
                // A pick and the graphics are linked only by their tag. Exactly one node may carry
                // it: with none there is nothing to highlight, and with two the wrong one might
                // be.
                parseForGNodes(
                    graphics,
                    [&](const GNode* node) {
                        return node->getTag() == pick->getTag() ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
                    },
                    &nodes);
                EXPECT_EQ(nodes.size(), 1) << name;
            }
        }
    });
}

// Whatever the family is hosted on, even if the project has no such host. Schedules are not affected.
TEST(PreviewPicture, EveryKindOfTypeHasAPreview) {
    const std::pair<ElementId, Template> kinds[] = {
        {OST_Furniture, Template::Plain},        {OST_Doors, Template::Plain},
        {OST_GenericModel, Template::Wall},      {OST_GenericModel, Template::Roof},
        {OST_LightingFixtures, Template::Face},  {OST_GenericModel, Template::Line},
        {OST_StructuralFraming, Template::Line}, {OST_Columns, Template::Plain},
        {OST_DetailComponents, Template::Plain}, {OST_GenericAnnotation, Template::Plain}};
    for (const auto& [category, kind] : kinds) {
        SCOPED_TRACE(testing::Message() << category.getInt() << ", " << int(kind));
        KindFamily family;
        ASSERT_EQ(family.make(category, kind), "");
        KindProject project;
        ASSERT_EQ(project.load(family.doc), "");
        // The schedule has the category of the previewed type and exists before the picture is
        // drawn, so a preview that disturbed schedules would meet one here.
        change(project.doc, [&] {
            ScheduleSchema schema("All");
            schema.setCategoryId(category);
            project.d.addSchedule(schema);
        });
        const Owner<ViewPicture> picture = PreviewPicture::drawType(&project.doc, project.type("Small")->getId());
        ASSERT_TRUE(picture);
        // A loose bound, since the kinds differ in their number of shapes. It rules out a picture
        // that is empty or almost so.
        EXPECT_GE(picture->getShapes().size(), 3u);
    }
}

// The family's sample ceiling is on a plane that projects don't have.
UV sizeOfFront(KindProject& project, const char* type) {
    // A null picture is replaced by a default UV instead of being dereferenced, so a failed
    // preview ends in a failed size check and not in a crash.
    const Owner<ViewPicture> picture =
        PreviewPicture::drawType(&project.doc, project.type(type)->getId(), PreviewPicture::Side::Front);
    return picture ? PreviewPictureTest::sizeOfSolids(*picture) : UV();
}

TEST(PreviewPicture, ALampIsShownBelowItsCeiling) {
    KindFamily lamp;
    initStyleSettings(&lamp.doc, UnitSystem::Metric);
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    ASSERT_TRUE(module->initNewFamilyDocument(&lamp.doc, AString(), OST_LightingFixtures));
    ASSERT_EQ(
        change(
            lamp.doc,
            [&] {
                // The plane is made once, when the lambda is created, so the ceiling and the lamp
                // are sketched on the same plane at height 0. The argument is half a side: 150
                // gives a square 300 wide.
                const auto addSquare = [&, plane = lamp.addSketchPlane(lamp.addPlane(2, 0))](double half) {
                    return lamp.addSketch(plane, {at(-half, -half), at(half, -half), at(half, half), at(-half, half)});
                };
                const ElementId layers = lamp.draw(new CeilingType(&lamp.doc))->getId();
                ASSERT_TRUE(Ceiling::create(&lamp.doc, layers, addSquare(2000)));
                // The lamp reaches from 300 mm below the shared plane up to it, so it hangs under
                // the ceiling.
                ASSERT_TRUE(ExtrusionElem::create(&lamp.doc, addSquare(150), -300 * kMm, 0));
            }),
        0);
    // This second call runs on the family that already holds the ceiling and the lamp. The type is
    // added after it, and only then is the family loaded.
    ASSERT_TRUE(module->initNewFamilyDocument(&lamp.doc, "Template", ElementId()));
    ASSERT_EQ(change(lamp.doc, [&] { lamp.addType("Round"); }), 0);
    KindProject project;
    ASSERT_EQ(project.load(lamp.doc), "");
    // 300 mm is the lamp alone, from -300 to 0. If the ceiling were drawn as well, its thickness
    // would be added.
    EXPECT_NEAR(sizeOfFront(project, "Round").v, 300 * kMm, 1e-6);
}

TEST(PreviewPicture, APreviewIncludesSharedNestedParts) {
    KindFamily chair, table;
    ASSERT_EQ(chair.make(OST_Furniture, Template::Plain), "");
    // The flag must be set before the chair is saved, because the table gets the chair from that
    // file.
    ASSERT_EQ(change(chair.doc, [&] { chair.family->setShared(true); }), 0);
    ASSERT_EQ(table.make(OST_Furniture, Template::Plain), "");
    const TempFile files;
    const AString path = (files.folder + "/Chair.family").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&chair.doc, path), Err_Success);
    ASSERT_EQ(table.load(path), Err_Success);
    ASSERT_EQ(change(table.doc, [&] { ASSERT_TRUE(table.place(table.findType("Chair", "Small"), at(3000, 0))); }), 0);
    KindProject project;
    ASSERT_EQ(project.load(table.doc), "");
    // Both families come from the same make call and are equally wide. Their centres are 3000 mm
    // apart, and half a width on either side adds 1000 mm. Without the nested chair the picture
    // would be only 1000 mm wide.
    EXPECT_NEAR(sizeOfFront(project, "Small").u, 4000 * kMm, 1e-6);
}

TEST_F(PreviewPictureTest, ProfilesHaveAPreviewToo) {
    FamilyDraft draft(OST_ProfileFamilies);
    draft.change([&] {
        const XYZ corners[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
        // The remainder closes the triangle: the third line runs from corner 2 back to corner 0.
        for (int i = 0; i < 3; ++i)
            CurveElem::create(&draft.doc, Owner<GCurve>(new GLine(corners[i], corners[(i + 1) % 3])),
                              draft.floor->getId(), CurveElem::Type::Symbolic);
    });
    draft.addType("Triangle");
    ASSERT_EQ(load(draft, "Profile"), Err_Success) << takeMessages();
    const Owner<ViewPicture> picture = PreviewPicture::drawType(&project, findType("Profile:Triangle")->getId());
    ASSERT_TRUE(picture);
    // One shape for each side of the triangle.
    EXPECT_EQ(picture->getShapes().size(), 3u);
}

TEST_F(PreviewPictureTest, ADocumentPreviewUsesTheBestView) {
    Desk desk;
    const std::string before = RandomEdits::textOf(desk.doc);
    const Owner<ViewPicture> picture = PreviewPicture::drawDocument(&desk.doc);
    ASSERT_TRUE(picture);
    // Only a lower limit, as the test leaves open which view is chosen.
    EXPECT_GT(sizeOfSolids(*picture).u, 1);
    EXPECT_EQ(RandomEdits::textOf(desk.doc), before);
    // A document in which nothing was set up has no view to draw, and the result is null.
    ADocument empty;
    EXPECT_FALSE(PreviewPicture::drawDocument(&empty));
}
