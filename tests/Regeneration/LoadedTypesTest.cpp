// The path from content drawn by the author of a family to the types in a project that has loaded it.
#include "Annora/TagNote.h"
#include "Annora/TextNote.h"
#include "Annora/TextNoteData.h"
#include "Authoring/NewFamily.h"
#include "Formex/CurveTools.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Kernova/Forms/Opening.h"
#include "LoadedFamily.h"
#include "Ostrel/Millimetres.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/support/StretchedBlock.h"

namespace {

// Checks a loaded type against numbers worked out from what the author drew. drawFamily creates
// the family and runs the drawing as one change in familyDoc, and loadOnlyType takes it through
// the file into project and expects a single type. From then on the tests look only at the
// project: at solids, cuts, notes, lights or faces of the type, and at how these follow when
// setLength changes a parameter. The nested case builds two more documents in between, each loaded
// into the next.
struct LoadedTypesTest : LoadedFamily {
    template <class Draw>
    void drawFamily(ElementId category, Draw draw) {
        family = createFamilyOfCategory(&familyDoc, category, false);
        // A failed ASSERT ends only this method, not the test that called it.
        ASSERT_TRUE(family);
        ASSERT_EQ(change(&familyDoc, draw), Err_Success);
    }
    FamilySymbol* loadOnlyType() {
        const auto types = load();
        EXPECT_EQ(types.size(), 1u);
        return types.begin()->second;
    }
    // Levels 1 and 2 leave out elements that are visible only in fine detail, and level 3 counts
    // them too.
    static int countSolids(const FamilySymbol* type, int detailLevel) {
        const XYZ viewer(1, 1, 1);
        Arr<const Geometry*> solids;
        parseForGeometry(type->getGRep(), GFilterTestData(ViewType::ThreeD, &viewer, nullptr, false, detailLevel),
                         &solids);
        return solids.size();
    }
};

// A pane of 1200 x 1500 mm, drawn in the sample wall for windows.
TEST_F(LoadedTypesTest, LoadedWindowHasItsPaneAndOneOpening) {
    drawFamily(OST_Windows, [&] {
        // Half of 1200 mm, and a height of 2400 - 900 = 1500 mm.
        const double half = 600 * kMm, sill = 900 * kMm, head = 2400 * kMm;
        const RefPlane *front = author.addPlane(1, 0), *sides[] = {author.addPlane(0, -half), author.addPlane(0, half)};
        // The planes are 2 * half apart, which is also the default of the parameter, so labelling
        // the dimension moves nothing.
        author.addDimension(sides[0], sides[1], {1, 0, 0})
            ->setSegParamId(author.evaluator, 0, author.addParameter("Opening", 2 * half));
        // Called once for the pane and once for the opening. Each gets a sketch of its own,
        // dimensioned to the same two planes, so both follow the parameter together.
        const auto drawOutline = [&] {
            VarSketch* outline = author.addSketch(
                author.addSketchPlane(front), {{-half, 0, sill}, {half, 0, sill}, {half, 0, head}, {-half, 0, head}});
            // Curve 3 closes the outline at -half and curve 1 is the edge at half. Only these two
            // are tied to planes, so the height stays as drawn.
            author.addDimension(sides[0], outline->getCurveElem(3), {1, 0, 0}, outline, true);
            author.addDimension(sides[1], outline->getCurveElem(1), {1, 0, 0}, outline, true);
            return outline;
        };
        ExtrusionElem::create(&familyDoc, drawOutline(), 0, 20 * kMm);
        EXPECT_TRUE(Opening::create(&familyDoc, family->getDummyRefId(0), drawOutline()));
    });
    FamilySymbol* type = loadOnlyType();
    // The first width is the drawn one. The second makes the pane and the opening shrink in the
    // project.
    for (const double width : {1200 * kMm, 900 * kMm}) {
        ASSERT_EQ(setLength(type, "Opening", width), Err_Success);
        EXPECT_EQ(countSolids(type, 3), 1);
        // The width is already converted, so only the height and the thickness need a factor of
        // kMm.
        EXPECT_NEAR(Drawing::volumeOf(type), width * 1500 * 20 * kMm * kMm, 1e-9);
        ASSERT_EQ(type->getNumCuts(), 1);
        const CurveLoop* loop = nullptr;
        XYZ direction;
        type->getCut(0, &loop, direction.data(), nullptr);
        Outline box;
        estimateCurveLoopBBox(*loop, &box);
        // The loop of the cut must have the size of the pane, or the opening would not have
        // followed the parameter.
        EXPECT_NEAR(box.getSize().x, width, 1e-9);
        EXPECT_NEAR(box.getSize().z, 1500 * kMm, 1e-9);
        EXPECT_TRUE(vecsAreParallel(direction, {0, 1, 0}));
    }
}

TEST_F(LoadedTypesTest, LoadedLampHasALightAndFineDetails) {
    drawFamily(OST_LightingFixtures, [&] {
        const SketchPlane* plane = author.addSketchPlane(author.addLevel(0));
        // Draws a cube with its lower corner at x on the first axis.
        const auto drawBox = [&](double x, double size) {
            return ExtrusionElem::create(
                &familyDoc, author.addSketch(plane, {{x, 0, 0}, {x + size, 0, 0}, {x + size, size, 0}, {x, size, 0}}),
                0, size);
        };
        drawBox(0, 1);
        // Starts out visible, then loses coarse and medium, which leaves fine.
        FamElemVisibility fine(true);
        fine.setCoarse(false);
        fine.setMedium(false);
        // Screws stand at 2, 3, 4 and 5, clear of the lamp body between 0 and 1, so each counts as
        // a solid of its own.
        for (int screw = 0; screw < 4; ++screw)
            drawBox(2 + screw, 0.1)->setVisibility(fine);
        // In the middle of the top of the body, which is 1 high.
        author.draw(new ImposterLight(&familyDoc, 3, Trf::translation({0.5, 0.5, 1})));
    });
    const FamilySymbol* type = loadOnlyType();
    EXPECT_EQ(countSolids(type, 1), 1);
    EXPECT_EQ(countSolids(type, 2), 1);
    // The body and four screws.
    EXPECT_EQ(countSolids(type, 3), 5);
    ASSERT_EQ(type->getImposterLightTrfs().size(), 1);
    EXPECT_EQ(type->getImposterLightTrfs()[0].getOrigin(), XYZ(0.5, 0.5, 1));
}

TEST_F(LoadedTypesTest, LoadedSymbolHasItsTextsAndLabels) {
    ElementId height;
    drawFamily(OST_GenericAnnotation, [&] {
        height = author.addParameter("Height", 3);
        author.draw(new TextNote(&familyDoc, ElementId(), "Up", {1, 2, 0}));
        auto* label = author.draw(new TagNote(&familyDoc, ElementId(), {0, 1, 0}));
        // The label refers to the parameter by its id in the family's document.
        ParamFormatting shown;
        shown.m_paramId = height;
        label->setParamFormattingArr({shown});
    });
    const FamilySymbol* type = loadOnlyType();
    ASSERT_EQ(type->getTextNotes().size(), 1);
    EXPECT_EQ(type->getTextNotes()[0]->m_text, "Up");
    ASSERT_EQ(type->getTagNotes().size(), 1);
    // The id must have been translated on loading: it is compared with the parameter that has this
    // name in the project, not with height.
    EXPECT_EQ(type->getTagNotes()[0]->getParamFormattingArr()[0].m_paramId,
              type->getParams().lookup_(&project, "Height"));
    // Only a text and a label were drawn, and they must be enough to give the type an extent.
    EXPECT_FALSE(type->getOutline().isEmpty());
}

// A desk top of 1600 x 700 mm with a return of 400 x 800 mm behind it, 25 mm thick.
TEST_F(LoadedTypesTest, MirroredCornerDeskHasTheSameFaces) {
    drawFamily(OST_Furniture, [&] {
        std::vector<XYZ> corners = {{0, 0, 0},     {1600, 0, 0},   {1600, 700, 0},
                                    {400, 700, 0}, {400, 1500, 0}, {0, 1500, 0}};
        for (XYZ& corner : corners)
            corner *= kMm;
        ExtrusionElem::create(&familyDoc, author.addSketch(author.addSketchPlane(author.addLevel(0)), corners), 0,
                              25 * kMm);
    });
    FamilySymbol *type = loadOnlyType(), *mirrored = nullptr;
    OwnerArr<FamilyRef> noRefs;
    // The mirrored type may have to be created, so it is asked for inside a change.
    EXPECT_EQ(change(&project,
                     [&] {
                         mirrored = project.getElementAs<FamilySymbol>(
                             type->getAppropriateSymbolId(noRefs, FamilyParams(), true, false, &project, nullptr));
                     }),
              Err_Success);
    ASSERT_TRUE(mirrored && mirrored != type && mirrored->getGeometry());
    // The index is the result of a comparison: 0 for the type as loaded, 1 for the mirrored one.
    std::map<int, double> faces[2];
    for (const FamilySymbol* hand : {type, mirrored}) {
        // The area is 1.6 x 0.7 + 0.4 x 0.8 = 1.44 square metres, times 0.025 gives 0.036 cubic
        // metres. The divisor is the size of a cubic foot in cubic metres, as lengths are in feet.
        EXPECT_NEAR(Drawing::volumeOf(hand), 0.036 / 0.028316846592, 1e-9);
        // Mirroring turns the range 0 to 1500 mm in y into -1500 to 0.
        EXPECT_NEAR(hand->getOutline().getMin().y, hand == type ? 0 : -1500 * kMm, 1e-9);
        EXPECT_NEAR(hand->getOutline().getMax().y, hand == type ? 1500 * kMm : 0, 1e-9);
        for (int i = 0; i < hand->getGeometry()->getNumFaces(); ++i) {
            const Face* face = hand->getGeometry()->getFace(i);
            // Rounded to a millionth so that the maps can be compared exactly. Since the tag is
            // the key, a mirrored face must keep both its tag and its area.
            faces[hand == mirrored][face->getTag()] = std::round(face->getArea() * 1e6);
        }
    }
    EXPECT_EQ(faces[0], faces[1]);
}

// The length of the handle is bound to a parameter of the door, and this to one of the cupboard.
TEST_F(LoadedTypesTest, NestedHandleFollowsTheCupboardType) {
    const double thick = 10 * kMm;
    drawFamily(OST_Furniture, [&] {
        const ElementId length = author.addParameter("Length", 96 * kMm);
        // An instance parameter, so that the part placed in the door can take its length from
        // there.
        family->getDefaultParamsForWrite()->setInstanceParam(length, true);
        drawStretched(&author, length, {96 * kMm, thick, thick});
    });
    // Saves the inner document under the given name, loads it into the outer one and returns the
    // activated type. The type is found by the name of its family, which therefore has to match
    // the name of the file.
    const auto loadInto = [&](ADocument* outer, ADocument* inner, const char* name) {
        const AString path = (file.folder + "/" + name + ".zpk").c_str();
        EXPECT_EQ(DocumentFile::saveAs(inner, path), Err_Success);
        loadFamily(outer, path);
        FamilySymbol* type = nullptr;
        for (ElementId id : outer->getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            if (auto* known = outer->getElementAs<FamilySymbol>(id); known->getSymbolFamily()->getName() == name)
                type = known;
        EXPECT_TRUE(type);
        EXPECT_EQ(change(outer, [&] { type->activateForAPI(); }), Err_Success);
        return type;
    };
    ADocument door, cupboard;
    const auto nest = [&](ADocument* outer, ADocument* inner, const char* name) {
        initStyleSettings(outer, UnitSystem::Metric);
        Family* outerFamily = createFamilyOfCategory(outer, OST_Furniture, false);
        // Loaded before the change below begins, as loadInto makes changes of its own.
        const FamilySymbol* type = loadInto(outer, inner, name);
        Drawing outerAuthor(outer);
        EXPECT_EQ(change(outer,
                         [&] {
                             const ElementId length = outerAuthor.addParameter("Length", 96 * kMm);
                             // In the door the length belongs to the instance, because the
                             // cupboard binds it in turn. In the cupboard it belongs to the type,
                             // on which the test sets it.
                             outerFamily->getDefaultParamsForWrite()->setInstanceParam(length, outer == &door);
                             XYZ at(0, 0, 0);
                             auto* part = outerAuthor.draw(FamilyInstance::create(outer, at.data(), type->getId()));
                             // Ties the part's own Length to the parameter of the same name in the
                             // family around it.
                             PEP::bindProp(part, type->getParams().lookup_(outer, "Length"), length);
                         }),
                  Err_Success);
    };
    // From the inside out: the door is saved for the cupboard only once it contains the handle.
    nest(&door, &familyDoc, "Handle");
    nest(&cupboard, &door, "Door");
    FamilySymbol* type = loadInto(&project, &cupboard, "Cupboard");
    // Neither length is the default of 96 mm, so a level that failed to pass the value on would
    // show in the volume.
    for (const double length : {128 * kMm, 192 * kMm}) {
        ASSERT_EQ(setLength(type, "Length", length), Err_Success);
        EXPECT_NEAR(Drawing::volumeOf(type), length * thick * thick, 1e-9);
        EXPECT_NEAR(type->getOutline().getSize().x, length, 1e-9);
    }
}

// Thickness = Width / 20 - 30 mm, which is zero or less for widths up to 600 mm.
TEST_F(LoadedTypesTest, FailingTypeIsNamedInTheMessage) {
    drawFamily(OST_Furniture, [&] {
        // The default width gives 1200 / 20 - 30 = 30 mm, the thickness that is drawn.
        const ElementId width = author.addParameter("Width", 1200 * kMm),
                        thickness = author.addParameter("Thickness", 30 * kMm);
        EXPECT_EQ(family->setFormula(thickness, "Width / 20 - 30 mm"), Err_Success);
        drawStretched(&author, thickness, {30 * kMm, 1, 1});
        EXPECT_TRUE(width.isValid());
    });
    FamilySymbol* type = loadOnlyType();
    EXPECT_NEAR(Drawing::volumeOf(type), 30 * kMm, 1e-9);
    // Drops earlier messages, so that the search at the end finds only those of the change that
    // follows.
    project.getFailures()->clearShown();
    // 600 / 20 - 30 = 0, so the block would have no thickness. Setting the width itself works, and
    // it is the change that fails.
    EXPECT_EQ(setLength(type, "Width", 600 * kMm), Err_Failure);
    // The failed change is rolled back, so the type keeps its old solid of 30 mm x 1 x 1.
    EXPECT_NEAR(Drawing::volumeOf(type), 30 * kMm, 1e-9);
    bool isNamed = false;
    // One message that contains the full name of the type is enough.
    for (const auto& failure : project.getFailures()->getShown())
        isNamed = isNamed || failure.text.contains(type->getFullName());
    EXPECT_TRUE(isNamed);
}

}  // namespace
