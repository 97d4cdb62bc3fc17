// Elements of a family are turned into a nested family.
#include "Authoring/ElementsToFamily.h"
#include "Family/Family.h"
#include "Inkwell/ViewPicture.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/Millimetres.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "tests/Authoring/Building.h"

namespace {

// A cubic metre is 1e9 cubic millimetres. Dividing a volume in document units by this gives cubic
// metres.
constexpr double kCubicMetre = 1e9 * kMm * kMm * kMm;

// Draws a table, one top on four legs, in a furniture family document of its own. The project
// inherited from Building stays separate and serves as the place to load the finished family into.
struct ElementsToFamily : Building {
    ADocument tableDoc;
    kvo::Set<ElementId> legs;
    ElementId top;

    ElementsToFamily() {
        initStyleSettings(&tableDoc, UnitSystem::Metric);
        EXPECT_TRUE(module()->initNewFamilyDocument(&tableDoc, AString(), OST_Furniture));
        changeIn(&tableDoc, [&] {
            Drawing drawing(&tableDoc);
            const SketchPlane* ground = drawing.addSketchPlane(drawing.addLevel(0));
            // Takes all sizes in millimetres. The outline is drawn at height 0, and from and to
            // give the heights of the bottom and the top.
            const auto addBox = [&](double x, double y, double width, double depth, double from, double to) {
                VarSketch* outline = drawing.addSketch(ground, {{x * kMm, y * kMm, 0},
                                                                {(x + width) * kMm, y * kMm, 0},
                                                                {(x + width) * kMm, (y + depth) * kMm, 0},
                                                                {x * kMm, (y + depth) * kMm, 0}});
                return ExtrusionElem::create(&tableDoc, outline, from * kMm, to * kMm)->getId();
            };
            // 1.2 x 0.8 x 0.03 m makes 0.0288 cubic metres. The underside at 700 mm is where the
            // legs end.
            top = addBox(0, 0, 1200, 800, 700, 730);
            // The legs start at 0 and 1150 mm along X and at 0 and 750 mm along Y. Being 50 mm
            // thick, they end flush with the 1200 x 800 top. Each has 0.05 x 0.05 x 0.7 = 0.00175
            // cubic metres, so the four make 0.007.
            for (const double x : {0.0, 1150.0})
                for (const double y : {0.0, 750.0})
                    legs.insert(addBox(x, y, 50, 50, 0, 700));
        });
    }
    // In cubic metres.
    static double volumeIn(const ADocument& doc, ElementId top, ElementId instance) {
        // After the conversion the legs count only through the instance, so the sum equals that of
        // the whole table if nothing was lost or doubled.
        return (volumeOfAll(doc.getElement(top)) + volumeOfAll(doc.getElement(instance))) / kCubicMetre;
    }
};

TEST_F(ElementsToFamily, ConvertedTableLegsStayInPlaceAsOneComponent) {
    ElementId instance;
    changeIn(&tableDoc, [&] {
        // An empty set must be refused, as must elements of a document that is not a family.
        EXPECT_NE(convertElementsToComponent(&tableDoc, {}, &instance), Err_Success);
        EXPECT_NE(convertElementsToComponent(&doc, {wallType}, &instance), Err_Success) << "a project has no family";
    });
    ASSERT_EQ(
        changeIn(&tableDoc, [&] { EXPECT_EQ(convertElementsToComponent(&tableDoc, legs, &instance), Err_Success); }),
        Err_Success);
    // claimReport takes one matching report per call, so the empty loop runs until none is left,
    // however many the conversion made.
    while (claimReport("Uugh - could not find a preview-worthy view")) {
    }
    const auto* component = tableDoc.getElementAs<FamilyInstance>(instance);
    ASSERT_TRUE(component);
    for (ElementId leg : legs)
        EXPECT_FALSE(tableDoc.getElement(leg));
    // 0.0288 for the top and 0.007 for the legs.
    EXPECT_NEAR(volumeIn(tableDoc, top, instance), 0.0358, 1e-9);
    // The component reaches from the outer side of the first legs to that of the last, 0 to 1200
    // mm, so the legs have not moved.
    EXPECT_NEAR(boxOf(component).getMin().x, 0, 1e-9);
    EXPECT_NEAR(boxOf(component).getMax().x, 1200 * kMm, 1e-9);

    // Saving the table and loading it into the project shows that the nested family travels along:
    // the type there must have the full volume, legs included.
    TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&tableDoc, file.path), Err_Success);
    ElementId familyId;
    ASSERT_EQ(
        ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&doc, file.path.c_str(), &familyId, nullptr),
        Err_Success);
    const kvo::Set<ElementId> types = doc.getElementAs<Family>(familyId)->getFamilySymbolIds_();
    ASSERT_EQ(types.size(), 1u);
    // The type is activated before its geometry is measured.
    change([&] { doc.getElementAs<FamilySymbol>(*types.begin())->activateForAPI(); });
    EXPECT_NEAR(volumeOfAll(doc.getElement(*types.begin())) / kCubicMetre, 0.0358, 1e-9);

    // A single undo takes back the whole conversion: the instance disappears and the legs return
    // under their old ids.
    ASSERT_TRUE(tableDoc.getTransactions().undo());
    EXPECT_FALSE(tableDoc.getElement(instance));
    for (ElementId leg : legs)
        EXPECT_TRUE(tableDoc.getElement(leg));
}

TEST_F(ElementsToFamily, ElementsOfCurtainPanelsCannotBeConverted) {
    ADocument panel;
    initStyleSettings(&panel, UnitSystem::Metric);
    ASSERT_TRUE(module()->initNewFamilyDocument(&panel, AString(), OST_CurtainWallPanels));
    ElementId drawn;
    changeIn(&panel, [&] {
        Drawing drawing(&panel);
        const SketchPlane* ground = drawing.addSketchPlane(drawing.addLevel(0));
        drawn =
            ExtrusionElem::create(&panel, drawing.addSketch(ground, {{1, 1, 0}, {2, 1, 0}, {2, 3, 0}}), 0, 1)->getId();
    });
    // Both levels must fail: the conversion returns an error, and the change around it is refused
    // as well. The refusal has to mention reference planes, and the drawn element must survive.
    EXPECT_NE(changeIn(&panel, [&] { EXPECT_NE(convertElementsToComponent(&panel, {drawn}, nullptr), Err_Success); }),
              Err_Success);
    EXPECT_TRUE(panel.getFailures()->getRefusal().contains("reference planes")) << panel.getFailures()->getRefusal();
    EXPECT_TRUE(panel.getElement(drawn));
}

// For families in walls, in curtain grids and on sheets.
TEST_F(ElementsToFamily, AConvertedComponentAppearsInTheSamePlace) {
    for (const ElementId category :
         {OST_Doors, OST_Windows, OST_CurtainWallMullions, OST_GenericAnnotation, OST_TitleBlocks}) {
        // Names the category in failure messages, since the same checks run for five of them.
        SCOPED_TRACE(category.getInt());
        ADocument paper;
        initStyleSettings(&paper, UnitSystem::Metric);
        ASSERT_TRUE(module()->initNewFamilyDocument(&paper, AString(), category));
        // Decides what is drawn and how it is checked: a detail line for flat families, a solid
        // for the others.
        const bool isFlat = getOwnerFamily(&paper)->is2d();
        ElementId drawn, instance;
        changeIn(&paper, [&] {
            Drawing drawing(&paper);
            const SketchPlane* ground = drawing.addSketchPlane(drawing.addLevel(0));
            drawn = isFlat ? CurveElem::create(&paper, Owner<GCurve>(new GLine({1, 1, 0}, {2, 3, 0})), ground->getId(),
                                               CurveElem::Type::Detail)
                                 ->getId()
                           : ExtrusionElem::create(
                                 &paper, drawing.addSketch(ground, {{1, 1, 0}, {2, 1, 0}, {2, 3, 0}, {1, 3, 0}}), 0, 1)
                                 ->getId();
        });
        ASSERT_EQ(
            changeIn(&paper, [&] { EXPECT_EQ(convertElementsToComponent(&paper, {drawn}, &instance), Err_Success); }),
            Err_Success);
        while (claimReport("Uugh - could not find a preview-worthy view")) {
        }
        ASSERT_TRUE(paper.getElement(instance));
        if (isFlat) {
            // A detail line is checked through the picture of the first view. Exactly one shape
            // may appear, so the line must neither vanish nor show twice, once as itself and once
            // in the component.
            ASSERT_FALSE(paper.getAllDBViews().empty());
            EXPECT_EQ(ViewPicture(paper.getAllDBViews()[0]).getShapes().size(), 1u);
        } else {
            // The box was drawn from (1, 1) to (2, 3) and extruded from 0 to 1. The instance must
            // fill the same space, away from the origin, so a component placed at the origin by
            // mistake would be noticed.
            const Outline box = boxOf(paper.getElement(instance));
            EXPECT_TRUE(vecAlmostEqual(box.getMin(), {1, 1, 0}));
            EXPECT_TRUE(vecAlmostEqual(box.getMax(), {2, 3, 1}));
        }
    }
}

}  // namespace
