// Families whose contents are in the project, as in older projects or after an import. They are saved or separated, and
// must look and behave the same afterwards.
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/Sketch.h"
#include "Loading/FamilyLoad.h"
#include "Loading/FamilySeparation.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "tests/Loading/Shop.h"
#include "tests/support/OldDocument.h"

namespace {

// Loads families flat, with their contents in the project itself, and checks that saving them out,
// opening an old project and separating them leave their shape unchanged. describe() turns a desk
// type into text, which is taken before such a step and compared after it. Most tests go through
// loadFlat() and OldDocument, and expect that no family which could be separated remains flat.
struct ContentsInProject : Shop {
    // Loads "Desk:A" with its contents in this document.
    void loadFlat(ADocument& desk) {
        // The guard lasts until the function returns, so only this load is flat. Later steps can
        // separate families again.
        const TempDisableFamilySeparation flat;
        EXPECT_EQ(load(&project, desk, "Desk"), Err_Success);
        ASSERT_FALSE(isFamilySeparated(findType("Desk:A")->getSymbolFamilyBase()));
    }
    // With the current width, and with another one.
    static std::string describe(ADocument& doc) {
        FamilySymbol* type = findType(doc, "Desk:A");
        std::string text;
        // The second width shows whether parameters still drive the shape, and not only whether
        // the stored shape survived.
        for (const double width : {2.0, 2.5}) {
            EXPECT_EQ(set(type, "Width", width), Err_Success);
            // The type is activated and touched in a transaction of its own, so that the new width
            // has taken effect before volume and outline are read.
            World::changeIn(&doc, [&] {
                type->setActive(true, &doc);
                type->markTouchedAfterParamChange();
            });
            const Outline box = type->getOutline();
            // Only x and y of the outline are written, so a changed height shows through the
            // volume. Three decimals hide rounding noise.
            text += AString::format("%.3f from %.3f %.3f to %.3f %.3f; ", Drawing::volumeOfAll(type), box.getMin().x,
                                    box.getMin().y, box.getMax().x, box.getMax().y)
                        .c_str();
        }
        // Size "A" has width 2, so the type is left as it was found and describe() can be
        // repeated.
        EXPECT_EQ(set(type, "Width", 2.0), Err_Success);
        return text;
    }
    // The same report can occur several times, so it is claimed until none is left.
    void TearDown() override {
        while (claimReport("No UnitsElem in family!")) {
        }
    }
};

// ---- Nested components with slaves ---------------------------------------------------------------------------------

enum class Knob { WithAHeightOfItsOwn, Mirrored, AsHighAsTheDeskIsWide };

// The flag tells whether the knob is loaded flat into the desk as well, or only the desk into the
// project.
struct SpecialKnob : ContentsInProject, testing::WithParamInterface<std::tuple<Knob, bool>> {
    // Builds a new desk on each call, so the reference project and the flat one are loaded from
    // equal but independent documents.
    std::unique_ptr<Desk> drawDesk() {
        auto desk = std::make_unique<Desk>();
        const Knob kind = std::get<0>(GetParam());
        Desk knob(0.5);
        knob.addSize("K", 0.5);
        EXPECT_EQ(load(&desk->doc, knob.doc, "Knob"), Err_Success);
        const FamilySymbol* type = findType(desk->doc, "Knob:K");
        // In the last kind, the knob's height follows the desk's width, so the second width in
        // describe() must change the knob too.
        FamilyInstance* part =
            kind == Knob::AsHighAsTheDeskIsWide ? desk->nest(type, "Height", desk->width) : desk->nest(type);
        if (kind == Knob::WithAHeightOfItsOwn) {
            EXPECT_EQ(set(part, "Height", 0.7), Err_Success);
        }
        if (kind == Knob::Mirrored)
            desk->change([&] { mirrorElements(&desk->doc, {part->getId()}, Plane(XYZ(1, 0, 0), XYZ(-2, 0, 0))); });
        desk->addSize("A", 2);
        return desk;
    }
};

TEST_P(SpecialKnob, NestedKnobKeepsItsShapeThroughSavingAndSeparation) {
    // The ordinary load into a second project gives the reference that the flat contents must
    // match.
    ADocument today;
    furnish(&today);
    ASSERT_EQ(load(&today, drawDesk()->doc, "Desk"), Err_Success);
    const std::string expected = describe(today);

    // The desk is drawn before loadFlat() begins, so the guard in there does not cover loading the
    // knob into the desk. This one does, and must be gone before the steps that separate families.
    Owner<TempDisableFamilySeparation> alsoTheKnob(std::get<1>(GetParam()) ? new TempDisableFamilySeparation : nullptr);
    loadFlat(drawDesk()->doc);
    alsoTheKnob.reset();
    EXPECT_EQ(describe(project), expected) << "in the project";
    {
        ADocument other;
        furnish(&other);
        // Takes the family out of the project into a document of its own, then loads that into an
        // empty project. The flat contents must be complete enough for both.
        const Owner<ADocument> saved = takeOut(findType("Desk:A")->getSymbolFamilyId());
        expectSound(*saved, "saved out");
        ASSERT_EQ(load(&other, *saved, "Desk"), Err_Success);
        EXPECT_EQ(describe(other), expected) << "saved out";
    }
    {
        // Opening the old project must separate its families by itself, without a call from the
        // test.
        OldDocument old(project, 1500);
        ADocument* opened = old.open();
        EXPECT_FALSE(hasSeparableNonSparatedFamilies(opened));
        EXPECT_EQ(describe(*opened), expected) << "of an old project";
    }
    // This changes the project itself, so it comes after the two checks that start from flat
    // contents.
    ASSERT_EQ(separateAllLoadedFamilies(&project, false), Err_Success);
    EXPECT_EQ(takeMessages(), "");
    ASSERT_FALSE(hasSeparableNonSparatedFamilies(&project));
    EXPECT_EQ(describe(project), expected) << "with a document of its own";
    expectSound("separated");
}
// Three kinds with both values of the flag make six runs.
INSTANTIATE_TEST_SUITE_P(Kinds, SpecialKnob,
                         testing::Combine(testing::Values(Knob::WithAHeightOfItsOwn, Knob::Mirrored,
                                                          Knob::AsHighAsTheDeskIsWide),
                                          testing::Bool()));

// ---- Projects that are difficult to open ---------------------------------------------------------------------------

TEST_F(ContentsInProject, ProjectsWithNestedContentDocumentsOpen) {
    // The contents are three levels deep: the knob is in the drawer and the drawer in the desk.
    // Each needs its types before it is loaded into the next.
    Desk knob(0.5), drawer(1), desk;
    knob.addSize("K", 0.5);
    ASSERT_EQ(load(&drawer.doc, knob.doc, "Knob"), Err_Success);
    drawer.nest(findType(drawer.doc, "Knob:K"));
    drawer.addSize("D", 1);
    ASSERT_EQ(load(&desk.doc, drawer.doc, "Drawer"), Err_Success);
    desk.nest(findType(desk.doc, "Drawer:D"));
    desk.addSize("A", 2);
    loadFlat(desk.doc);
    const std::string expected = describe(project);
    OldDocument old(project, 1500);
    ADocument* opened = old.open();
    EXPECT_FALSE(hasSeparableNonSparatedFamilies(opened));
    EXPECT_EQ(describe(*opened), expected);
}

// Two families in the drawer contain each other, which is damage.
TEST_F(ContentsInProject, FamiliesGetDocumentsDespiteCircularNesting) {
    Desk knob(0.5), screw(0.1), drawer(1), desk;
    knob.addSize("K", 0.5);
    screw.addSize("S", 0.1);
    ASSERT_EQ(load(&drawer.doc, knob.doc, "Knob"), Err_Success);
    ASSERT_EQ(load(&drawer.doc, screw.doc, "Screw"), Err_Success);
    drawer.addSize("D", 1);
    desk.addSize("A", 2);
    loadFlat(desk.doc);
    {
        // Loading the drawer flat puts the knob and screw families where the project can reach
        // them for the damage below.
        const TempDisableFamilySeparation flat;
        ASSERT_EQ(load(drawer, "Drawer"), Err_Success);
    }
    change([&] {
        FamilySymbol *knobs = findType("Knob:K"), *screws = findType("Screw:S");
        ASSERT_TRUE(knobs && screws);
        // The knob family gets the screw's type and the screw family the knob's, so neither can be
        // sorted before the other.
        addNewElementToFamily(&project, knobs->getSymbolFamilyBase(), screws->getId());
        addNewElementToFamily(&project, screws->getSymbolFamilyBase(), knobs->getId());
    });
    OldDocument old(project, 1500);
    const ADocument* opened = old.open();
    EXPECT_FALSE(hasSeparableNonSparatedFamilies(opened));
    // The cycle must be reported in all three ways, although the families still got their
    // documents.
    for (const char* text : {"empty loop?", "Could not resolve family dependency cycle", "Can't sort families"})
        EXPECT_TRUE(claimReport(text)) << text;
}

// In old projects, the sketch plane may be outside the family.
TEST_F(ContentsInProject, OldFamiliesRegainTheirSketchPlanes) {
    Desk desk;
    desk.addSize("A", 2);
    loadFlat(desk.doc);
    const std::string expected = describe(project);
    FamilyBase* family = findType("Desk:A")->getSymbolFamilyBase();
    {
        // The edits are made inside a loading scope and not in a transaction, unlike other changes
        // here.
        const ADocument::LoadingScope unnoticed(&project);
        const ElementId sketchId = project.getElementTable().getIds(Sketch::s_GetARunTimeClass())[0];
        auto* plane = const_cast<SketchPlane*>(project.getElementAs<Sketch>(sketchId)->getSketchPlane());
        // The plane still names its sketch, while its link to the family is cut on both sides: it
        // names no family, and the family no longer lists it. The sketch is thus the remaining way
        // to find where it belongs.
        plane->setSketchId_(sketchId);
        plane->setFamilyId(ElementId());
        family->removeElement(plane->getId());
    }
    OldDocument old(project, 600);
    ADocument* opened = old.open();
    EXPECT_FALSE(hasSeparableNonSparatedFamilies(opened));
    EXPECT_EQ(takeMessages(*opened), "");
    EXPECT_EQ(describe(*opened), expected);
}

// ---- Imported families ---------------------------------------------------------------------------------------------

// They lack parameters that family documents of their category have.
TEST_F(ContentsInProject, ImportedDoorsGetAContentDocument) {
    for (const ElementId category : {OST_Doors, OST_Windows, OST_CurtainWallPanels}) {
        FamilyDraft draft(category);
        draft.addType("A");
        // The category number makes the names differ, so the three imports do not meet in one
        // project under the same name.
        const AString name(AString::format("Import %d", category.getInt()));
        ElementId id;
        LoadFamAuxData options(nullptr, false, GUIDvalue::createNew(), true);
        EXPECT_EQ(change([&] {
                      EXPECT_EQ(loadFamilyIntoDocument(&project, &draft.doc, &name, &name, &id, &options, true),
                                Err_Success);
                  }),
                  Err_Success);
        // The import must leave the contents in the project, or the separation that follows would
        // have nothing to do.
        ASSERT_FALSE(isFamilySeparated(project.getElementAs<FamilyBase>(id)));
        // Only the family just imported is passed, so each category is checked by its own call.
        EXPECT_EQ(change([&] { EXPECT_EQ(separateAllLoadedFamiliesForIFCImport(&project, {id}), Err_Success); }),
                  Err_Success);
        EXPECT_TRUE(isFamilySeparated(project.getElementAs<FamilyBase>(id))) << category.getInt();
    }
    EXPECT_EQ(takeMessages(), "");
}

}  // namespace
