// Faulty content of families in older projects is corrected, and valid content is not changed.
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/LeaderStyle.h"
#include "Kernova/Dimensions/SpotElevationStyle.h"
#include "Pictal/GRep.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/DocumentHistory.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Upgrades/UpgradeRows.h"

namespace {

// Puts faulty family content into current documents and checks that it is corrected while its
// valid neighbours stay. Most tests build families and instances, add the fault, and compare the
// document opened from an older form with the pointers kept from the first one. Those pointers
// stay usable because the original document remains in memory and elements are matched by id. The
// formula test differs: it runs its upgrader on the live document and opens no file.
struct OldContent : FamilyProject {
    FamilySymbol* addKind(const char* name, ElementId category) {
        return addFamily(name, category, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 1}); });
    }
    // Returns null when the opened document has no such element, which is how the tests check for
    // deletions.
    template <class T>
    static const T* get(const ADocument& in, const T* element) {
        return in.getElementAs<T>(element->getId());
    }
};

TEST_F(OldContent, DeskNestedInItselfIsRemoved) {
    FamilySymbol* desk = addKind("Desk", OST_Furniture);
    // A valid instance of the same type, outside the family. It must survive, so removing every
    // desk would not pass.
    const FamilyInstance* placed = place(desk, {3, 4, 0});
    FamilyInstance* inside = nullptr;
    {
        // The faulty instance is added in a loading scope and not through change. The braces end
        // the scope before the old document is built.
        const ADocument::LoadingScope unnoticed(&doc);
        XYZ origin;
        inside = FamilyInstance::create(&doc, origin.data(), desk->getId());
        doc.addElement(inside);
        // Closes the loop: the desk's family now contains an instance of the desk's own type.
        addNewElementToFamily(&doc, const_cast<Family*>(desk->getSymbolFamily()), inside->getId());
    }
    OldDocument old(doc, 770);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    EXPECT_FALSE(get(*opened, inside));
    EXPECT_TRUE(old.tells("Deleted: "));
    ASSERT_TRUE(get(*opened, placed));
    // Maps the instance's local origin, so the result is the point where the desk was placed.
    EXPECT_TRUE(vecAlmostEqual(get(*opened, placed)->getTrf().mapPoint({0, 0, 0}), {3, 4, 0}));
    ReportSinks::clear();  // deleted elements are reported
    old.expectDone();
}

TEST_F(OldContent, DamagedFamilyContentIsRepaired) {
    FamilySymbol *desk = addKind("Desk", OST_Furniture), *lamp = addKind("Lamp", OST_LightingFixtures);
    FamilySymbol *note = addKind("Note", OST_GenericAnnotation), *shelf = addKind("Shelf", OST_Furniture);
    const FamilyInstance* placed = place(shelf, {0, 0, 0});
    // Declared out here because the lambdas below fill them in while the rows use them later.
    FamilySymbol *hidden = nullptr, *ofCabinet = nullptr;
    addFamily("Cabinet", OST_Furniture, [&](Family*) {
        addBlock({0, 0, 0}, {1, 1, 1});
        auto* spot = draw(new Family(&doc));
        spot->setName("Spot");
        spot->setFamilyCategoryId(OST_LightingFixtures);
        // A type of lighting fixture that exists only inside the cabinet's family. The row about
        // instance values uses it as a value that doesn't belong in the project.
        ofCabinet = draw(spot->createSymbol());
    });
    SpotElevationStyle* style = nullptr;
    DBViewProject *view = nullptr, *second = nullptr;
    ElementId lampParam;
    change([&] {
        // A second symbol of the lamp's family, created with the lamp's id. Values that refer to
        // it are expected to refer to the lamp itself after the upgrade.
        hidden = draw(new FamilySymbol(const_cast<Family*>(lamp->getSymbolFamily()), lamp->getId(), false, false));
        auto* element = draw(new ParamElemFamily(&doc, ElementId(), false));
        lampParam = element->getId();
        // The parameter holds a family type of the lighting category, so both hidden and ofCabinet
        // have the right category and are wrong only in where they belong.
        auto* definition = new ParamDefFamType(lampParam, OST_LightingFixtures);
        definition->setName_("Lamp");
        element->acquireParamDef(definition);
        // The style is drawn in the project first; its row later adds it to the annotation family,
        // where it is expected to be deleted.
        style = draw(new SpotElevationStyle(&doc, draw(new LeaderStyle(&doc, "Arrow"))->getId()));
        view = draw(new DBViewProject(&doc));
        // This second project view is already the fault for the last row, whose change is
        // therefore empty. The first view has to stay and this one has to go.
        second = draw(new DBViewProject(&doc));
    });
    const Family* family = desk->getSymbolFamily();
    GUIDvalue brokenKey;
    expectUpgrades(
        doc, OldDocument::kLastNumber,
        {
            {"FixCorruptFamVerGUIDsP1",
             [&] {
                 // Goes from the family to its latest history episode and gives the family's
                 // document that episode's GUID. The value is kept because the check needs it: the
                 // new GUID must be valid and also different.
                 const int episodeId = ElementHistoryAccess(&doc, family->getId()).getEpisodeId();
                 brokenKey = DocumentHistoryAccess(&doc)->getEpisode(episodeId)->guid();
                 const_cast<Family*>(family)->setFamDocGUID(brokenKey);
             },
             [&](const ADocument& opened) {
                 EXPECT_TRUE(get(opened, family)->getFamDocGUID().isValid());
                 EXPECT_NE(get(opened, family)->getFamDocGUID(), brokenKey);
             }},
            {"FixInvalidFamTypeParameterValues",
             [&] {
                 // The same wrong value goes into the family's defaults and the desk's own
                 // parameters; the check reads the desk's.
                 const ParamStorage value(hidden->getId());
                 EXPECT_EQ(const_cast<Family*>(family)->getDefaultParamsForWrite()->addParam(&doc, lampParam, value),
                           Err_Success);
                 EXPECT_EQ(desk->getParamsForWrite()->addParam(&doc, lampParam, value), Err_Success);
             },
             [&](const ADocument& opened) {
                 ParamStorage value;
                 EXPECT_EQ(get(opened, desk)->getParams().getParam_(lampParam, &value), Err_Success);
                 EXPECT_EQ(value, ParamStorage(lamp->getId()));
             }},
            {"SharedFamTypeInstParamValsMixup",
             [&] {
                 FamilyParams* params = const_cast<FamilyInstance*>(placed)->getInstanceParamsForWrite();
                 EXPECT_EQ(params->addParam(&doc, lampParam, ParamStorage(ofCabinet->getId())), Err_Success);
             },
             [&](const ADocument& opened) {
                 // Here the value is dropped, not redirected to another type as in the row before.
                 EXPECT_FALSE(get(opened, placed)->getInstanceParams().lookup(lampParam));
             }},
            {"RegenGRepsContainingOutsideRefs",
             [&] { const_cast<GRep*>(placed->getGRep())->setGStyleId(ElementId(99999)); },
             [&](const ADocument& opened) {
                 // Any other style will do; only the stored id 99999 must be gone.
                 EXPECT_NE(get(opened, placed)->getGRep()->getGStyleId(), ElementId(99999));
             }},
            {"DeleteIllegalSpotElevationStyleInAnnotationFamilyUpgrader",
             [&] { addNewElementToFamily(&doc, const_cast<Family*>(note->getSymbolFamily()), style->getId()); },
             [&](const ADocument& opened) { EXPECT_FALSE(get(opened, style)); }},
            {"OneElementPerFamily", [] {},
             [&](const ADocument& opened) { EXPECT_TRUE(get(opened, view) && !get(opened, second)); }},
        });
    ReportSinks::clear();  // deleted elements are reported
}

TEST(OldDetails, OldDetailsMoveToTheirFamilysMiddlePlane) {
    ADocument shelf;
    initStyleSettings(&shelf, UnitSystem::Metric);
    // The document itself is a family here, so its owner family exists before the detail is drawn
    // and can be passed to FamIdSetter.
    ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&shelf, AString(), OST_Furniture));
    FamilyInstance* detail = nullptr;
    EXPECT_EQ(World::changeIn(&shelf,
                              [&] {
                                  Drawing drawing(&shelf);
                                  const FamIdSetter ofShelf(&shelf, shelf.getOwnerFamilyId());
                                  auto* kind = drawing.draw(new Family(&shelf));
                                  kind->setName("Section");
                                  kind->setFamilyCategoryId(OST_DetailComponents);
                                  // The detail's family is two-dimensional but still counts as a
                                  // model family.
                                  kind->setIs2d(true);
                                  kind->setIsModel(true);
                                  const FamilySymbol* type = drawing.draw(kind->createSymbol());
                                  XYZ at(1, 2, 0);
                                  detail = drawing.draw(FamilyInstance::create(&shelf, at.data(), type->getId()));
                              }),
              Err_Success);
    {
        const ADocument::LoadingScope unnoticed(&shelf);
        // Takes the finished instance back to the old state. This has to follow its creation, and
        // opening is expected to set the flag again.
        detail->setWorkPlaneBasedInst(false);
    }
    OldDocument old(shelf, 1753);
    const ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    const auto* now = opened->getElementAs<FamilyInstance>(detail->getId());
    ASSERT_TRUE(now);
    EXPECT_TRUE(now->isWorkPlaneBasedInst());
    // The upgraded detail is hosted by a sketch plane, yet its origin must remain at (1, 2, 0).
    EXPECT_TRUE(opened->getElementAs<SketchPlane>(now->getFreeFamilyHostId()));
    EXPECT_TRUE(vecAlmostEqual(now->getTrf().mapPoint({0, 0, 0}), {1, 2, 0}));
    ReportSinks::clear();
}

// Counts the formulas passed to it.
struct CountingUpgrader : ExpressionUpgrader {
    // Returns a copy, so the formulas keep their meaning and a test sees nothing but the number of
    // calls.
    Owner<Expression> upgrade(const ADocument*, const ParamDef*, const Expression& expression) const override {
        ++numFormulas;
        return expression.clone();
    }
    // Mutable because upgrade is const but has to count.
    mutable int numFormulas = 0;
};

TEST_F(OldContent, FormulasInTypesAreUpgradedToo) {
    FamilySymbol* desk = addKind("Desk", OST_Furniture);
    const FormulaUpgradeHackExpression formula("2 * 3");
    change([&] {
        // The type gets a plain value of 1 first, so the formula is set on a parameter it already
        // has.
        desk->getParamsForWrite()->addParam(&doc, FURNITURE_WIDTH, ParamStorage(1.0));
        EXPECT_EQ(desk->getParamsForWrite()->setExpression(FURNITURE_WIDTH, &formula), Err_Success);
        const CountingUpgrader upgrader;
        upgradeAllExpressions(&doc, upgrader);
        // The desk's type holds the one formula. A count of 0 would mean that types are skipped,
        // and 2 that a formula is visited twice.
        EXPECT_EQ(upgrader.numFormulas, 1);
    });
}

}  // namespace
