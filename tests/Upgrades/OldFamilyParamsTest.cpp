// Parameters of older families are converted to current ones, and types keep their values.
#include "Parameters/FamilyParamSetUtil.h"
#include "Parameters/ParamReplacement.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/MaterialElem.h"
#include "tests/Upgrades/UpgradeRows.h"

namespace {

// Draws families with parameters of their own, opens the project as document 60 and checks that
// built-in parameters have taken over without losing values. Each row for expectUpgrades has a
// name, a step that brings the project into an older state and a check on the opened document;
// where the step is empty, the families as drawn are old enough. Checks find a type by the id it
// has in the project, as ids survive saving. The last test calls one upgrader directly on the open
// project, with no file involved.
struct OldFamilyParamsTest : FamilyProject {
    // Looks up the counterpart of type by its id and returns the parameters of its family. Nothing
    // is tested for null, so the type must exist in that document.
    static const FamilyParams& paramsIn(const ADocument& in, const FamilySymbol* type) {
        return *in.getElementAs<FamilySymbol>(type->getId())->getSymbolFamilyBase()->getDefaultParams();
    }
    // The first two parts are fixed, so two keys made here differ just in use and material. The
    // step and the check of the splitting row both build their keys here and so mean the same
    // sets.
    static ParamSetKey keyOf(StructuralType::Enum use, StructuralMaterialType::Enum material) {
        return ParamSetKey(5, OST_StructuralFraming, getParamSetKeyOther(use, material));
    }
    // Takes ownership of definition: callers pass a new object and keep no pointer to it. The name
    // is set first because the next statement gives the object away.
    static void addParam(Family* family, ParamDef* definition, const char* name, const ParamStorage& value) {
        definition->setName_(name);
        family->createParam(Owner<ParamDef>(definition), value);
    }
    static void addMaterial(Family* family, const char* name, ElementId value) {
        addParam(family, new ParamDefMaterialBrowse, name, ParamStorage(value));
    }
};

TEST_F(OldFamilyParamsTest, OldFamilyTypesKeepTheirValues) {
    ElementId stone, plaster;
    // The materials come first because the families below store their ids as parameter values.
    change([&] {
        stone = draw(new MaterialElem(&doc, "Stone"))->getId();
        plaster = draw(new MaterialElem(&doc, "Plaster"))->getId();
    });
    const FamilySymbol* desk = addFamily("Desk", OST_Furniture, [&](Family* family) {
        family->addUserParam(FURNITURE_WIDTH, ParamStorage(3.0), false);
        const RefPlane *left = addPlane(0, 0), *right = addPlane(0, 3);
        // Ties the distance between the two planes to the width. They are 3 apart, the same as the
        // parameter's value, so the family is consistent from the start.
        addDimension(left, right, {1, 0, 0})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
        addBlock({0, 0, 0}, {3, 1, 1});
    });
    const FamilySymbol* footing = addFamily("Footing", OST_StructuralFoundation, [&](Family* family) {
        addMaterial(family, "Footing Material", stone);
        // A second material that must survive. Since stone and plaster differ, the check notices
        // if the upgrade takes the wrong one.
        addMaterial(family, "Finish", plaster);
        addBlock({0, 0, 0}, {3, 3, 1});
    });
    const FamilySymbol* pier = addFamily("Pier", OST_StructuralColumns, [&](Family* family) {
        addMaterial(family, "Pfeilermaterial", stone);
        addBlock({0, 0, 0}, {1, 1, 3});
    });
    const FamilySymbol* shelf = addFamily("Shelf", OST_Furniture, [&](Family* family) {
        family->setWorkPlaneBased(true);
        addBlock({0, 0, 0}, {0.1, 0.1, 0.1});
    });
    const FamilySymbol* kerb = addFamily("Kerb", OST_GenericModel, [&](Family* family) {
        family->setCrvDriven(true);
        // The family's own length, 2 like the block, which the upgrade should turn into the
        // built-in instance length.
        addParam(family, new ParamDefValue, "Length", 2.0);
        addBlock({0, 0, 0}, {2, 0.2, 0.2});
    });
    const double width = 3;
    // Filled in by the step that adds the footing's parameter to the shelf and read again by its
    // check, so it has to live outside the rows.
    ElementId ofFooting;
    expectUpgrades(
        doc, 60,
        {
            {"upgradeFurnitureAndWindowParams", [] {},
             [&](const ADocument& opened) {
                 ElementId own;
                 const FamilyParams& params = paramsIn(opened, desk);
                 EXPECT_TRUE(params.lookup(&opened, getParamDef(&opened, FURNITURE_WIDTH)->getName(), &own));
                 // The name alone could also belong to the built-in parameter. An id that is not
                 // negative shows that the family now has a width parameter of its own.
                 EXPECT_GE(own.getInt(), 0);
                 EXPECT_NEAR(opened.getElement(desk->getId())->getParameterValue(own)->asDouble(), width, 1e-9);
             }},
            {"ReplaceFootingMaterialFamilyParamWithStructuralMaterial", [] {},
             [&](const ADocument& opened) {
                 const Element* type = opened.getElement(footing->getId());
                 ElementId finish;
                 EXPECT_EQ(type->getParameterValue(STRUCTURAL_MATERIAL_PARAM)->asElementId(), stone);
                 // Has to be found before the next line can read the value through its id.
                 ASSERT_TRUE(paramsIn(opened, footing).lookup(&opened, "Finish", &finish));
                 EXPECT_EQ(type->getParameterValue(finish)->asElementId(), plaster);
                 EXPECT_FALSE(paramsIn(opened, footing).lookup(&opened, "Footing Material"));
             }},
            {"ReplaceColumnMaterialFamilyParamWithStructuralMaterial", [] {},  // keeps the existing one, whatever it is
             [&](const ADocument& opened) {
                 EXPECT_EQ(
                     opened.getElement(pier->getId())->getParameterValue(STRUCTURAL_MATERIAL_PARAM)->asElementId(),
                     stone);
                 EXPECT_FALSE(paramsIn(opened, pier).lookup(&opened, "Pfeilermaterial"));
             }},
            {"Move_ANALYTIC_CONSTRUCTION_GBXML_TYPEID_IntoBaseClass",
             [&] {
                 auto* type = doc.getElementAs<FamilySymbol>(desk->getId());
                 // Written straight into the type's own set, where the check must no longer find
                 // it. That 7 can still be read through the type shows that the value was moved
                 // and not dropped.
                 type->getParamsForWrite()->addParam(&doc, ANALYTIC_CONSTRUCTION_GBXML_TYPEID, ParamStorage(7));
             },
             [&](const ADocument& opened) {
                 const auto* type = opened.getElementAs<FamilySymbol>(desk->getId());
                 EXPECT_FALSE(type->getParams().lookup(ANALYTIC_CONSTRUCTION_GBXML_TYPEID));
                 EXPECT_EQ(type->getParameterValue(ANALYTIC_CONSTRUCTION_GBXML_TYPEID)->asInteger(), 7);
             }},
            {"SplitFamInstParamSetKeyForAllMaterials",
             [&] {
                 // Stores the material just for braces of undefined material. The check then asks
                 // for wood, and for beams too, so the sets must have been divided by material.
                 getSymbolIdMgrForWrite(&doc)
                     ->getParamSetForWrite(keyOf(StructuralType::Brace, StructuralMaterialType::Undefined))
                     ->setParameterValue(STRUCTURAL_MATERIAL_PARAM, ElementIdParameterValue(stone));
             },
             [&](const ADocument& opened) {
                 for (const auto use : {StructuralType::Beam, StructuralType::Brace}) {
                     const ParamSet* ofWood =
                         getSymbolIdMgr(&opened)->getParamSet(keyOf(use, StructuralMaterialType::Wood));
                     ASSERT_TRUE(ofWood);
                     // Tests that a material is present, not that it is stone, because beams were
                     // never given one here.
                     EXPECT_TRUE(ofWood->getParameterValue(STRUCTURAL_MATERIAL_PARAM));
                 }
             }},
            {"NukeDuplicateLengthParamForBeams", [] {},
             [&](const ADocument& opened) {
                 ParamStorage value;
                 EXPECT_FALSE(paramsIn(opened, kerb).lookup(&opened, "Length"));
                 // The 2 of the removed Length must now be in the type's own set under the
                 // built-in parameter.
                 EXPECT_EQ(opened.getElementAs<FamilySymbol>(kerb->getId())
                               ->getParams()
                               .getParam(&opened, INSTANCE_LENGTH_PARAM, &value),
                           Err_Success);
                 EXPECT_NEAR(value.getDbl(), 2, 1e-9);
             }},
            {"FixFoundationLengthAndWidth",
             [&] {
                 auto* type = doc.getElementAs<FamilySymbol>(footing->getId());
                 EXPECT_EQ(type->getParamsForWrite()->addParam(&doc, FOUNDATION_LENGTH, ParamStorage(3.0)),
                           Err_Success);
             },
             [&](const ADocument& opened) {
                 EXPECT_FALSE(
                     opened.getElementAs<FamilySymbol>(footing->getId())->getParams().lookup(FOUNDATION_LENGTH));
             }},
            {"RemoveExtraParamsFromFamilyAndFamSyms",
             [&] {
                 // Reads the id from the project before the upgrade, and gives the shelf's type a
                 // parameter that belongs to the footing's family. The check uses the id, since
                 // the shelf's family has no such name.
                 ASSERT_TRUE(paramsIn(doc, footing).lookup(&doc, "Finish", &ofFooting));
                 auto* type = doc.getElementAs<FamilySymbol>(shelf->getId());
                 EXPECT_EQ(type->getParamsForWrite()->addParam(&doc, ofFooting, ParamStorage(stone)), Err_Success);
             },
             [&](const ADocument& opened) {
                 EXPECT_FALSE(opened.getElementAs<FamilySymbol>(shelf->getId())->getParams().lookup(ofFooting));
             }},
            {"FamParamFix4WPBFams", [] {},
             [&](const ADocument& opened) {
                 EXPECT_TRUE(paramsIn(opened, shelf).lookup(FAMILY_WPB_DEFAULT_ELEVATION));
             }},
        });
}

// Families in other languages are recognised by a list of known names.
TEST_F(OldFamilyParamsTest, OldMaterialsBecomeStructuralOnesInAnyLanguage) {
    ElementId wood, varnish;
    change([&] {
        wood = draw(new MaterialElem(&doc, "Wood"))->getId();
        varnish = draw(new MaterialElem(&doc, "Varnish"))->getId();
    });
    const FamilySymbol* beam = addFamily("Beam", OST_StructuralFraming, [&](Family* family) {
        addMaterial(family, "Balkenmaterial", wood);
        addMaterial(family, "Anstrich", varnish);
    });
    // Runs inside one change, so that the single undo below takes back the whole conversion.
    // Balkenmaterial is on the list and is converted; Anstrich is not and stays.
    change([&] { runDeprecatedMaterialParamUpgrader(&doc, {"Balkenmaterial"}); });
    EXPECT_EQ(beam->getParameterValue(STRUCTURAL_MATERIAL_PARAM)->asElementId(), wood);
    EXPECT_TRUE(paramsIn(doc, beam).lookup(&doc, "Anstrich"));
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_TRUE(paramsIn(doc, beam).lookup(&doc, "Balkenmaterial"));
}

}  // namespace
