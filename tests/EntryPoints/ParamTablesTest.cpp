/*
 * Looks up built-in parameters in the shared table and checks the kind of definition, whether it
 * is read-only, and its unit, lower limit or choices. The lookups need no document. The
 * definitions with choices are asked twice, once for the list and once for the text of a single
 * value, and the two answers have to agree.
 */
#include "Ostrel/AString.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/LightParams.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTable.h"

#include <gtest/gtest.h>

TEST(ParamTables, ParamTablesDefineTheModuleParameters) {
    const ParamTable& table = ParamTable::get();
    const struct {
        ElementId id;
        bool isReadOnly;
        UnitType::Enum unit;
    } values[] = {
        {ANALYTICAL_MODEL_ROTATION, true, UnitType::Angle},
        {ANALYTICAL_MODEL_AREA, true, UnitType::Area},
        {SLANTED_COLUMN_BASE_EXTENSION, false, UnitType::Length},  // the last row
    };
    for (const auto& row : values) {
        // The cast gives null for a definition of another kind, so the assertion checks the kind
        // before the definition is used.
        const auto* definition = asKindOf<ParamDefValue>(table.getParamDef(row.id));
        ASSERT_TRUE(definition);
        EXPECT_EQ(row.isReadOnly, definition->isReadOnly());
        EXPECT_EQ(row.unit, definition->getUnitType());
    }
    for (const ElementId id : {HOST_ID_PARAM, CURTAIN_WALL_PANEL_HOST_ID}) {
        ASSERT_TRUE(asKindOf<ParamDefElementId>(table.getParamDef(id)));
        EXPECT_TRUE(table.getParamDef(id)->isReadOnly());
    }
    EXPECT_EQ(0, asKindOf<ParamDefInt>(table.getParamDef(HYL_ELEC_MAX_POLE_BREAKERS))->getLowest());
    // INT_MIN means that this parameter has no lower limit, unlike the one above, which stops at
    // 0.
    EXPECT_EQ(INT_MIN, asKindOf<ParamDefInt>(table.getParamDef(HYL_SECTION))->getLowest());
}

TEST(ParamTables, JoinStatusOffersTwoChoices) {
    const auto* status = asKindOf<ParamDefCombo>(ParamTable::get().getParamDef(STRUCT_FRAM_JOIN_STATUS));
    ASSERT_TRUE(status);
    EXPECT_TRUE(status->isReadOnly());
    ComboChoiceList choices;
    status->getChoiceList(nullptr, nullptr, &choices);
    EXPECT_EQ(2, choices.size());
    AString text;
    EXPECT_TRUE(status->getChoiceText(nullptr, 1, &text));
    EXPECT_EQ("Not both ends can join", text);
    // Value 2 lies just behind the two choices, 0 and 1, and has no text.
    EXPECT_FALSE(status->getChoiceText(nullptr, 2, &text));
}

TEST(ParamTables, LampsOfferTheirColours) {
    const struct {
        ElementId id;
        int value;
        const char* text;  // null if there is no such choice
    } rows[] = {{QRZ_LIGHT_DIMMING_LIGHT_COLOR, 0, "None"},
                {QRZ_LIGHT_DIMMING_LIGHT_COLOR, 1, "By Lamp"},
                {QRZ_LIGHT_DIMMING_LIGHT_COLOR, 2, nullptr},
                {QRZ_LIGHT_INITIAL_COLOR_NAME, 0, LightInitialColors::getPresetColors()[0].first.c_str()}};
    for (const auto& row : rows) {
        const auto* definition = asKindOf<ParamDefCombo>(ParamTable::get().getParamDef(row.id));
        ASSERT_TRUE(definition);
        ComboChoiceList choices;
        definition->getChoiceList(nullptr, nullptr, &choices);
        // A row without a text stands for a value that must be missing from the list, be refused
        // by getChoiceText and leave the text empty.
        EXPECT_EQ(choices.contains(ParamStorage(row.value)), row.text != nullptr);
        AString text;
        EXPECT_EQ(definition->getChoiceText(nullptr, row.value, &text), row.text != nullptr);
        EXPECT_EQ(text, row.text ? row.text : "");
    }
}
