// Parameters and graphics specific to lamps and plants.
#include "Kernova/FamilyContent/ImposterLight.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/ReportSinks.h"
#include "Parameters/FamilyParamSetUtil.h"
#include "Parameters/FamilyPlantUtil.h"
#include "Pictal/GInstance.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTable.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/Graphics/FamilyProject.h"

namespace {

// The two points are only output slots that the library calls overwrite, so every expectation
// about them has to follow its own call. The module comes from getInstance() and isn't deleted
// here.
struct LampTest : FamilyProject {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    XYZ centre, direction;
};

// The lamp and the chair have the same block, 1 by 1 by 2, so that only the category can explain
// the different results. For the lamp at x = 10, the centre is that of the block, (10.5, 0.5, 1).
// For the chair at x = 5, it is the origin of its placement, (5, 0, 0), and not (5.5, 0.5, 1).
TEST_F(LampTest, LampsShineFromTheirCentreOthersFromTheirOrigin) {
    const auto drawLamp = [&](Family*) {
        addBlock({0, 0, 0}, {1, 1, 2});
        // The light is at a height of 1.5, above the middle of the block at 1. This tells the
        // position of the light apart from the centre of the light source.
        draw(new ImposterLight(&doc, 3, Trf::translation({0.5, 0.5, 1.5})));
    };
    const FamilyInstance* lamp = place(addFamily("Lamp", OST_LightingFixtures, drawLamp), {10, 0, 0});
    const FamilyInstance* chair = place(addFamily("Chair", OST_Furniture,
                                                  [&](Family*) {
                                                      addBlock({0, 0, 0}, {1, 1, 2});
                                                  }),
                                        {5, 0, 0});
    EXPECT_EQ(module->getLightSourceCenter(lamp, &centre, &direction, nullptr), Err_Success);
    EXPECT_EQ(centre, XYZ(10.5, 0.5, 1));
    EXPECT_EQ(direction, XYZ(0, 0, 1));
    Trf trf;
    EXPECT_EQ(module->getLightSourceCenter(chair, &centre, &direction, &trf), Err_Success);
    EXPECT_EQ(centre, XYZ(5, 0, 0));
    EXPECT_EQ(trf.getOrigin(), XYZ(5, 0, 0));
    EXPECT_EQ(module->getLightSourceCenter(floor, &centre, &direction, nullptr), Err_Failure);

    Arr<XYZ> lights{{}};
    EXPECT_EQ(module->getImposterLightPositions(lamp, &lights), Err_Success);
    EXPECT_EQ(lights, (Arr<XYZ>{{10.5, 0.5, 1.5}}));
    // The array still holds the lamp's position here, so it is only empty afterwards if the call
    // clears it even when it finds no light.
    EXPECT_EQ(module->getImposterLightPositions(chair, &lights), Err_NotFound);
    EXPECT_TRUE(lights.empty());
    EXPECT_EQ(module->getImposterLightPositions(nullptr, &lights), Err_Failure);
    // Both start with a value that isn't 0. Otherwise, nobody could see that the failing call
    // resets the first one.
    int has = 7, count = 7;
    EXPECT_EQ(module->getLightSourceLines(lamp->getComputedSymbol(), 5, &has, &count, &centre), Err_Failure);
    EXPECT_EQ(has, 0);
    EXPECT_TRUE(claimReport("THIS CODE IS NOT IN USE."));
}

TEST_F(LampTest, ParametersAreDefinedForTheValuesThatTheyHold) {
    const ParamTable& table = ParamTable::get();
    ParamStorage value;
    // The table of built-in parameters ends with an entry without a name.
    for (const BuiltInParam* param = builtInParams(); param->name; ++param)
        if (isLumarinLightParam(param->id, &value, nullptr)) {
            // The storage is filled by the condition above, and its type is then compared with
            // that of the definition. The name in the message tells which parameter of the loop
            // disagrees.
            EXPECT_EQ(table.getParamDef(param->id)->getStorageType(), value.getStorageType()) << param->name;
        }
    for (const ElementId id : {QRZ_LIGHT_AT_A_DISTANCE, QRZ_LIGHT_EMIT_CIRCLE_DIAMETER, QRZ_LIGHT_EMIT_RECTANGLE_WIDTH})
        EXPECT_EQ(asKindOf<ParamDefValue>(table.getParamDef(id))->getUnitType(), UnitType::Length) << id.getInt();
}

// The scale is the wanted height divided by the known one. That is the height of the outline, here
// 5, or the type's own height parameter once the outline is empty.
TEST_F(LampTest, PlantIsScaledToItsHeightParameter) {
    FamilySymbol* oak = addFamily("Oak", OST_Planting, [&](Family*) { addBlock({0, 0, 0}, {1, 1, 5}); });
    const auto getScale = [&](double wanted) {
        FamilyParams params;
        params.addParam(&doc, RENDER_PLANT_HEIGHT, wanted);
        // A new node for each call keeps the scales from multiplying. It is moved to x = 7 because
        // a scale that also applied to the position would change that.
        GInstance node(InstanceInfo(&doc, oak->getId(), Trf::translation({7, 0, 0})));
        applyPlantHeightScale(&doc, params, oak, &node);
        EXPECT_EQ(node.getTrf().getOrigin(), XYZ(7, 0, 0)) << "it stays where it stands";
        return node.getTrf().getZ().z;
    };
    EXPECT_DOUBLE_EQ(getScale(10), 2);
    EXPECT_DOUBLE_EQ(getScale(0), 1) << "nobody has said how high it is";
    // 5.2 / 5 is 1.04, and such a small difference leaves the plant as it is.
    EXPECT_DOUBLE_EQ(getScale(5.2), 1) << "nearly right";
    change([&] { oak->getOutlineForWrite() = Outline(); });
    EXPECT_DOUBLE_EQ(getScale(10), 1) << "nothing to measure";
    // With a height of 7.5 on the type, there is something to compare with again: 15 / 7.5 = 2.
    change([&] { oak->getParamsForWrite()->addParam(&doc, RENDER_PLANT_HEIGHT, 7.5); });
    EXPECT_DOUBLE_EQ(getScale(15), 2);
    // The temporary object lives until the end of the whole expression, so the mode is still on
    // when the right side of the comma is evaluated. The same call gives 2 without it.
    EXPECT_DOUBLE_EQ((DebugModes::ScopedDebugMode("DontKeepPlantSize"), getScale(15)), 1);
    change([&] { oak->getSymbolFamily()->setRenderModelType(RenderModelType::RenderFile); });
    EXPECT_DOUBLE_EQ(getScale(15), 1);

    const ParamDef* file = ParamTable::get().getParamDef(RENDER_RPC_FILENAME);
    EXPECT_EQ(file->getStorageType(), StorageTypeEnum::STU_STRING);
    AString text = "kept";
    EXPECT_TRUE(file->formatString(&doc, ParamStorage(AString("oak.rpc")), &text));
    // The text that was passed in is still there although the call returns true. A caller can't
    // take the result as proof that the text was written.
    EXPECT_EQ(text, "kept");
}

TEST_F(LampTest, NewMaterialsInheritInstanceDefaults) {
    change([&] {
        SymbolIdMgr* defaults = getSymbolIdMgrForWrite(&doc);
        // The keys differ only in their material, so each material has its own set of defaults for
        // beams.
        const auto keyOf = [](StructuralMaterialType::Enum material) {
            return ParamSetKey(5, OST_StructuralFraming, getParamSetKeyOther(StructuralType::Beam, material));
        };
        // The result is -1 if there is no set for the material or no offset in it, which can't be
        // confused with the values 2 and 3 below.
        const auto offsetOf = [&](StructuralMaterialType::Enum material) {
            const ParamSet* set = defaults->getParamSet(keyOf(material));
            const Owner<ParameterValue> value = set ? set->getParameterValue(INSTANCE_ELEVATION_PARAM) : nullptr;
            return value ? value->asDouble() : -1;
        };
        const auto copy = [&] {
            copyParamSetsForNewMaterials(&doc, defaults, OST_StructuralFraming, StructuralType::Beam,
                                         {StructuralMaterialType::Concrete, StructuralMaterialType::Wood});
        };
        // There are no values to copy yet, so this must not invent an offset for wood.
        copy();
        EXPECT_EQ(offsetOf(StructuralMaterialType::Wood), -1);
        defaults->getParamSetForWrite(keyOf(StructuralMaterialType::Undefined))
            ->setParameterValue(INSTANCE_ELEVATION_PARAM, DoubleParameterValue(2));
        defaults->getParamSetForWrite(keyOf(StructuralMaterialType::Concrete))
            ->setParameterValue(INSTANCE_ELEVATION_PARAM, DoubleParameterValue(3));
        // Wood has no value of its own and gets the 2 of the undefined material. Concrete already
        // has 3 and keeps it.
        copy();
        EXPECT_EQ(offsetOf(StructuralMaterialType::Wood), 2);
        EXPECT_EQ(offsetOf(StructuralMaterialType::Concrete), 3) << "its own values stay";
    });
    EXPECT_TRUE(claimReport("shouldn't override existing params"));
}

}  // namespace
