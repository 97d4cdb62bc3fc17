// A placed component lists its values, takes new ones, and follows the formulas of its family.
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/FamilyWorld.h"

#include <gtest/gtest.h>

namespace {

// Curtain rails: Brackets = Length / Spacing + 1, with the spacing in the type.
struct InstanceParametersTest : testing::Test, FamilyWorld {
    ElementId spacing, length, brackets;
    FamilySymbol* rail = nullptr;
    Level* level = nullptr;

    InstanceParametersTest() {
        change([&] {
            family->setFamilyCategoryId(OST_Furniture);
            spacing = addParam(new ParamDefValue(ElementId(), UnitType::Length), "Spacing", 0.5, false);
            length = addParam(new ParamDefValue(ElementId(), UnitType::Length), "Length", 2.0, true);
            brackets = addParam(new ParamDefValue(ElementId(), UnitType::Number), "Brackets", 5.0, true);
            Owner<Expression> formula;
            const FamilyFormulaParseHelper names(&doc, *family->getDefaultParams());
            EXPECT_TRUE(parseExpression(names, getAUnits(&doc), "Length / Spacing + 1", FormulaUnits(), &formula));
            EXPECT_EQ(family->setExpression(brackets, formula.get()), Err_Success);
            level = Level::create(&doc, ElementId(), ElementId(), XYZ(0, 1, 0), XYZ(0, 0, 3), XYZ(1, 0, 3), "Level", 3.0, false);
            rail = add(family->createSymbol());
            rail->setName("Rail");
        });
    }
    ElementId addParam(ParamDef* definition, const char* name, double value, bool isInstance) {
        auto* param = add(new ParamElemFamily(&doc, family->getId(), false));
        definition->setId_(param->getId());
        definition->setName_(name);
        param->acquireParamDef(definition);
        family->addUserParam(param->getId(), value);
        family->getDefaultParamsForWrite()->setInstanceParam(param->getId(), isInstance);
        return param->getId();
    }
    FamilyInstance* place(double x) {
        FamilyInstance* instance = nullptr;
        change([&] {
            XYZ at(x, 0, 0);
            instance = FamilyInstance::create(&doc, at.data(), rail->getId(), nullptr, ElementId(), level->getId());
            doc.addElement(instance);
        });
        return instance;
    }
    static Err set(Element* element, ElementId id, const ParamStorage& value) {
        return element->setParameterValue(id, ParameterValue::create(value).get());
    }
    static double read(const Element* element, ElementId id) {
        const Owner<ParameterValue> value = element->getParameterValue(id);
        return getErrFromParameterValue(value) ? -1.0 * getErrFromParameterValue(value) : value->asDouble();
    }
};

TEST_F(InstanceParametersTest, FormulasFollowTheValuesOfInstanceAndType) {
    FamilyInstance* first = place(0);
    FamilyInstance* second = place(5);
    EXPECT_DOUBLE_EQ(read(first, brackets), 5);
    change([&] { EXPECT_EQ(set(second, length, ParamStorage(3.0)), Err_Success); });
    EXPECT_DOUBLE_EQ(read(second, brackets), 7);
    EXPECT_DOUBLE_EQ(read(first, brackets), 5);

    change([&] {
        set(first, length, ParamStorage(2.5));
        set(rail, spacing, ParamStorage(0.25));
    });
    EXPECT_DOUBLE_EQ(read(first, brackets), 11);
    EXPECT_DOUBLE_EQ(read(second, brackets), 13);  // with a hidden type, which follows its master
    ASSERT_TRUE(undo());
    EXPECT_DOUBLE_EQ(read(first, brackets), 5);
    EXPECT_DOUBLE_EQ(read(second, brackets), 7);
    EXPECT_EQ(read(first, spacing), -Err_NotInstanceParameter);
    change([&] { EXPECT_NE(set(first, length, ParamStorage(1e7)), Err_Success); });  // longer than lengths can be
    EXPECT_DOUBLE_EQ(read(first, length), 2);
    EXPECT_FALSE(first->isParameterModifiable(brackets));
    EXPECT_TRUE(first->isParameterModifiable(length));
}

TEST_F(InstanceParametersTest, AHeightIsShownAndMovesTheInstance) {
    FamilyInstance* instance = place(0);
    Arr<ElementId> ids;
    ASSERT_EQ(instance->publicListParams(&ids), Err_Success);
    EXPECT_TRUE(ids.contains(length));
    EXPECT_FALSE(ids.contains(spacing));
    ASSERT_TRUE(ids.contains(INSTANCE_FREE_HOST_OFFSET_PARAM));
    change([&] { EXPECT_EQ(set(instance, INSTANCE_FREE_HOST_OFFSET_PARAM, ParamStorage(0.5)), Err_Success); });
    EXPECT_DOUBLE_EQ(instance->getTrf().getOrigin().z, 3.5);
    EXPECT_DOUBLE_EQ(read(instance, INSTANCE_FREE_HOST_OFFSET_PARAM), 0.5);
    EXPECT_EQ(instance->getParameterValue(FAMILY_LEVEL_PARAM)->asElementId(), level->getId());
}

}  // namespace
