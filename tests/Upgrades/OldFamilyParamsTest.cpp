// Parameters of older families become those of today, and their types keep what they had.
#include "Parameters/ParamReplacement.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/MaterialElem.h"
#include "tests/Upgrades/UpgradeRows.h"

namespace {

struct OldFamilyParamsTest : FamilyProject {
    static const FamilyParams& paramsIn(const ADocument& in, const FamilySymbol* type) {
        return *in.getElementAs<FamilySymbol>(type->getId())->getSymbolFamilyBase()->getDefaultParams();
    }
    static void addMaterial(Family* family, const char* name, ElementId value) {
        Owner<ParamDef> definition(new ParamDefMaterialBrowse);
        definition->setName_(name);
        family->createParam(std::move(definition), ParamStorage(value));
    }
};

TEST_F(OldFamilyParamsTest, TypesKeepTheirValues) {
    ElementId stone, plaster;
    change([&] {
        stone = draw(new MaterialElem(&doc, "Stone"))->getId();
        plaster = draw(new MaterialElem(&doc, "Plaster"))->getId();
    });
    const FamilySymbol* desk = addFamily("Desk", OST_Furniture, [&](Family* family) {
        family->addUserParam(FURNITURE_WIDTH, ParamStorage(3.0), false);
        const RefPlane *left = addPlane(0, 0), *right = addPlane(0, 3);
        addDimension(left, right, {1, 0, 0})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
        addBlock({0, 0, 0}, {3, 1, 1});
    });
    const FamilySymbol* footing = addFamily("Footing", OST_StructuralFoundation, [&](Family* family) {
        addMaterial(family, "Footing Material", stone);
        addMaterial(family, "Finish", plaster);
        addBlock({0, 0, 0}, {3, 3, 1});
    });
    const FamilySymbol* shelf = addFamily("Shelf", OST_Furniture, [&](Family* family) {
        family->setWorkPlaneBased(true);
        addBlock({0, 0, 0}, {0.1, 0.1, 0.1});
    });
    const double width = 3;
    expectUpgrades(doc, 60, {
        {"upgradeFurnitureAndWindowParams", [] {},
         [&](const ADocument& opened) {
             ElementId own;
             const FamilyParams& params = paramsIn(opened, desk);
             EXPECT_TRUE(params.lookup(&opened, getParamDef(&opened, FURNITURE_WIDTH)->getName(), &own));
             EXPECT_GE(own.getInt(), 0);
             EXPECT_NEAR(opened.getElement(desk->getId())->getParameterValue(own)->asDouble(), width, 1e-9);
         }},
        {"ReplaceFootingMaterialFamilyParamWithStructuralMaterial", [] {},
         [&](const ADocument& opened) {
             const Element* type = opened.getElement(footing->getId());
             ElementId finish;
             EXPECT_EQ(type->getParameterValue(STRUCTURAL_MATERIAL_PARAM)->asElementId(), stone);
             ASSERT_TRUE(paramsIn(opened, footing).lookup(&opened, "Finish", &finish));
             EXPECT_EQ(type->getParameterValue(finish)->asElementId(), plaster);
             EXPECT_FALSE(paramsIn(opened, footing).lookup(&opened, "Footing Material"));
         }},
        {"FamParamFix4WPBFams", [] {},
         [&](const ADocument& opened) { EXPECT_TRUE(paramsIn(opened, shelf).lookup(FAMILY_WPB_DEFAULT_ELEVATION)); }},
    });
}

// Families in other languages are told by the names that somebody knows.
TEST_F(OldFamilyParamsTest, MaterialsOfAnyNameBecomeThoseOfStructure) {
    ElementId wood, varnish;
    change([&] {
        wood = draw(new MaterialElem(&doc, "Wood"))->getId();
        varnish = draw(new MaterialElem(&doc, "Varnish"))->getId();
    });
    const FamilySymbol* beam = addFamily("Beam", OST_StructuralFraming, [&](Family* family) {
        addMaterial(family, "Balkenmaterial", wood);
        addMaterial(family, "Anstrich", varnish);
    });
    change([&] { runDeprecatedMaterialParamUpgrader(&doc, {"Balkenmaterial"}); });
    EXPECT_EQ(beam->getParameterValue(STRUCTURAL_MATERIAL_PARAM)->asElementId(), wood);
    EXPECT_TRUE(paramsIn(doc, beam).lookup(&doc, "Anstrich"));
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_TRUE(paramsIn(doc, beam).lookup(&doc, "Balkenmaterial"));
}

}  // namespace
