// Placed components list their values, accept new ones, and follow their family's formulas.
#include "Kernova/Forms/ExtrusionElem.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/Graphics/FamilyProject.h"

namespace {

// Curtain rails: Brackets = Length / Spacing + 1, where the spacing is a type parameter. Each bracket is a cube of 0.1.
struct InstanceParametersTest : FamilyProject {
    // Assigned while the family is being built. The tests use the same ids for the rail type and
    // its instances.
    ElementId spacing, length, brackets;
    FamilySymbol* rail = nullptr;
    Level* level = nullptr;

    // Builds the family with a spacing of 0.5 and a length of 2, which gives 2 / 0.5 + 1 = 5
    // brackets. The array and the Brackets parameter both start with this number, so they agree
    // with the formula from the beginning.
    InstanceParametersTest() {
        change([&] { level = addLevel(3); });
        rail = addFamily("Rail", OST_Furniture, [&](Family* family) {
            const auto addParam = [&](ParamDef* definition, const char* name, const ParamStorage& value,
                                      bool isInstance) {
                // The name is set first, as the definition is handed over to createParam in the
                // next step.
                definition->setName_(name);
                const ElementId id = family->createParam(Owner<ParamDef>(definition), value);
                family->getDefaultParamsForWrite()->setInstanceParam(id, isInstance);
                return id;
            };
            spacing = addParam(new ParamDefValue, "Spacing", 0.5, false);
            length = addParam(new ParamDefValue, "Length", 2.0, true);
            brackets = addParam(new ParamDefInt, "Brackets", 5, true);
            EXPECT_EQ(family->setFormula(brackets, "Length / Spacing + 1"), Err_Success);
            const ExtrusionElem* bracket = addBlock({0, 0, 0}, {0.1, 0.1, 0.1});
            // The cubes are 0.1 wide and 0.2 apart. They never overlap, so the total volume tells
            // how many there are.
            BaseArray::create(&doc, {bracket->getId()}, Trf::translation({0.2, 0, 0}), 5)->setCountParam(brackets);
        });
    }
    // Places the rail in a transaction of its own, so one undo removes exactly one instance.
    FamilyInstance* place(double x) {
        FamilyInstance* instance = nullptr;
        change([&] {
            XYZ at(x, 0, 0);
            instance =
                draw(FamilyInstance::create(&doc, at.data(), rail->getId(), nullptr, ElementId(), level->getId()));
        });
        return instance;
    }
    // Opens no transaction, so calls belong inside change. Several values can then be set in one
    // step.
    static Err set(Element* element, ElementId id, const ParamStorage& value) {
        return element->setParameterValue(id, ParameterValue::create(value).get());
    }
    // Returns an error as its negative code. Values are read as doubles, so this doesn't suit
    // Brackets, which is an integer.
    static double read(const Element* element, ElementId id) {
        const Owner<ParameterValue> value = element->getParameterValue(id);
        return getErrFromParameterValue(value) ? -1.0 * int(getErrFromParameterValue(value)) : value->asDouble();
    }
    // Checks the formula's result and the shape separately, since either could be out of date.
    // Each bracket has a volume of 0.1³ = 0.001, so 5 of them give 0.005. The instance is found by
    // its id, which also works in a reopened document.
    void expectBrackets(const ADocument& in, const FamilyInstance* of, int count) const {
        const auto* instance = in.getElementAs<FamilyInstance>(of->getId());
        EXPECT_EQ(instance->getParameterValue(brackets)->asInteger(), count);
        EXPECT_NEAR(volumeOfAll(instance->getComputedSymbol()), 0.001 * count, 1e-9);
    }
};

TEST_F(InstanceParametersTest, FormulasUseInstanceAndTypeValues) {
    FamilyInstance* first = place(0);
    FamilyInstance* second = place(5);
    const auto expectBoth = [&](const ADocument& in, int ofFirst, int ofSecond) {
        expectBrackets(in, first, ofFirst);
        expectBrackets(in, second, ofSecond);
    };
    // Only the second rail gets longer: 3 / 0.5 + 1 = 7, while the first keeps its 5.
    change([&] { EXPECT_EQ(set(second, length, ParamStorage(3.0)), Err_Success); });
    expectBoth(doc, 5, 7);
    // Changes an instance value and a type value together. The first rail gets 2.5 / 0.25 + 1 = 11
    // brackets. The second gets 3 / 0.25 + 1 = 13 without being touched itself.
    change([&] {
        set(first, length, ParamStorage(2.5));
        set(rail, spacing, ParamStorage(0.25));
    });
    expectBoth(doc, 11, 13);

    const Owner<ADocument> opened = reopen();
    expectBoth(*opened, 11, 13);
    // Works in the reopened copy, where 2.5 / 0.5 + 1 = 6 shows that the length of the first rail
    // was saved and not just its count.
    World::changeIn(opened.get(), [&] { set(opened->getElement(rail->getId()), spacing, ParamStorage(0.5)); });
    expectBoth(*opened, 6, 7);
    // A single undo takes back both the length and the spacing, and leaves the earlier change of
    // the second rail alone.
    ASSERT_TRUE(doc.getTransactions().undo());
    expectBoth(doc, 5, 7);
}

TEST_F(InstanceParametersTest, InstancesKeepTheirShapeWhenTypeDefaultsChange) {
    FamilyInstance* placed = place(0);
    // Length belongs to the instance, so the type's value only serves as the default for new ones.
    // The placed rail keeps its length of 2, and the next one starts with 3 and gets 7 brackets.
    change([&] { EXPECT_EQ(set(rail, length, ParamStorage(3.0)), Err_Success); });
    expectBrackets(doc, placed, 5);
    FamilyInstance* next = place(5);
    expectBrackets(doc, next, 7);
    expectBrackets(*reopen(), placed, 5);
    // Two steps back: the second placement, then the changed default.
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    expectBrackets(doc, placed, 5);
    // With the type's own values again, the instance uses the type itself and needs no symbol of
    // its own.
    EXPECT_EQ(placed->getComputedSymbol(), rail);
}

TEST_F(InstanceParametersTest, OnlyValidInstanceParametersCanBeSet) {
    FamilyInstance* instance = place(0);
    EXPECT_EQ(read(instance, spacing), -Err_NotInstanceParameter);
    change([&] { EXPECT_NE(set(instance, length, ParamStorage(1e7)), Err_Success); });  // exceeds the maximum length
    // The refused length must leave the previous value in place.
    EXPECT_DOUBLE_EQ(read(instance, length), 2);
    // Brackets is an instance parameter too, but its value comes from a formula.
    EXPECT_FALSE(instance->isParameterModifiable(brackets));
    EXPECT_TRUE(instance->isParameterModifiable(length));
}

TEST_F(InstanceParametersTest, LastValueInATransactionWins) {
    FamilyInstance* instance = place(0);
    // The second value equals the one from before the transaction, so it could be mistaken for no
    // change. The result must be the 5 brackets for 2, not the 7 for 3.
    change([&] {
        for (const double asked : {3.0, 2.0})
            EXPECT_EQ(set(instance, length, ParamStorage(asked)), Err_Success);
    });
    expectBrackets(doc, instance, 5);
}

TEST_F(InstanceParametersTest, InstanceHeightIsListedAndEditable) {
    FamilyInstance* instance = place(0);
    Arr<ElementId> ids;
    ASSERT_EQ(instance->publicListParams(&ids), Err_Success);
    EXPECT_TRUE(ids.contains(length));
    // Spacing belongs to the type, so the instance doesn't list it.
    EXPECT_FALSE(ids.contains(spacing));
    ASSERT_TRUE(ids.contains(INSTANCE_FREE_HOST_OFFSET_PARAM));
    change([&] { EXPECT_EQ(set(instance, INSTANCE_FREE_HOST_OFFSET_PARAM, ParamStorage(0.5)), Err_Success); });
    // The offset counts from the rail's level: 3 + 0.5 = 3.5.
    EXPECT_DOUBLE_EQ(instance->getTrf().getOrigin().z, 3.5);
    EXPECT_DOUBLE_EQ(read(instance, INSTANCE_FREE_HOST_OFFSET_PARAM), 0.5);
    EXPECT_EQ(instance->getParameterValue(FAMILY_LEVEL_PARAM)->asElementId(), level->getId());
}

}  // namespace
