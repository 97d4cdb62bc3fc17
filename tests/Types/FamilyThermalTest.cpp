// Thermal properties of windows for energy analysis.
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "Types/FamilyThermal.h"
#include "tests/Family/BoardFamily.h"

namespace {

// Checks the thermal values that one update writes into a family's types, and that they outlast a
// width change, reopening and undo. The tests share the glazing data, so what is written and what
// is expected stay the same.
struct FamilyThermalTest : BoardFamily {
    const FamilyUtil::UpdateThermalPropertiesData glazing{0.7, 0.50, 0.71, "Triple glazing, low emissivity"};

    static double read(const FamilyParams& params, ElementId id) {
        ParamStorage value;
        EXPECT_EQ(params.getParam_(id, &value), Err_Success);
        return value.getDbl();
    }
    // Expects exactly three types. The size check leaves this helper early, so a wrong count isn't
    // followed by misleading value errors. The heat transfer coefficient is compared after unit
    // conversion, the two ratios as given.
    void expectAll(const ADocument& document) {
        const FamilyTypeTable& types = *getOwnerFamily(&document)->getFamilyTypeTable();
        ASSERT_EQ(types.size(), 3);
        for (int i = 0; i < types.size(); ++i) {
            EXPECT_DOUBLE_EQ(read(types[i].m_params, ANALYTICAL_HEAT_TRANSFER_COEFFICIENT),
                             AUnits::getUniversalUnits(DisplayUnitType::HeatTransferCoefficient, 0.7));
            EXPECT_DOUBLE_EQ(read(types[i].m_params, ANALYTICAL_SOLAR_HEAT_GAIN_COEFFICIENT), 0.50);
            EXPECT_DOUBLE_EQ(read(types[i].m_params, ANALYTICAL_VISUAL_LIGHT_TRANSMITTANCE), 0.71);
        }
    }
};

TEST_F(FamilyThermalTest, ThermalValuesAreKeptWhenAWindowIsWidened) {
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    EXPECT_FALSE(FamilyUtil::updateFamilyThermalProperties(&doc, glazing)) << "it is furniture";
    change([&] {
        table->setFamilyCategoryId(OST_Windows);
        for (const char* name : {"S", "M", "L"})
            EXPECT_EQ(table->addType(name), Err_Success);
    });
    // Taken before the rejected update, because a refusal must not leave an undo step behind.
    const int numSteps = doc.getTransactions().getNumUndoSteps();
    EXPECT_FALSE(FamilyUtil::updateFamilyThermalProperties(&doc, {0.7, 0.5, 0.7, "Straw"}));
    EXPECT_EQ(doc.getTransactions().getNumUndoSteps(), numSteps);

    ASSERT_TRUE(FamilyUtil::updateFamilyThermalProperties(&doc, glazing));
    // Widening comes after the thermal update, so that the values have to survive it. The volume
    // of 10 shows that the new width reached the shape.
    EXPECT_EQ(set(FURNITURE_WIDTH, 5.0), Err_Success);
    EXPECT_NEAR(volumeOf(board), 10, 1e-9);
    expectAll(doc);
    expectAll(*reopen());
    // The first undo takes back the width, the second the thermal values. That is why a single
    // redo is enough to bring the thermal values back.
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_FALSE(table->getDefaultParams()->lookup(ANALYTICAL_SOLAR_HEAT_GAIN_COEFFICIENT));
    ASSERT_TRUE(doc.getTransactions().redo());
    expectAll(doc);
}

}  // namespace
