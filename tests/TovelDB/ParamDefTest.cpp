// Formatting and parsing values for each kind of parameter, and the type specifications of these kinds.
#include "Ostrel/Millimetres.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTypeSpec.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/StyleSettings.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// Each case formats a value, parses the resulting text and expects the value it began with. The
// refused text and value check the opposite: neither may be accepted, and a failed parse may not
// disturb the value parsed before.
TEST(ParamDefs, ParameterValuesRoundTripThroughTheirDisplayText) {
    ADocument doc;
    initStyleSettings(&doc, UnitSystem::Metric);
    Transaction transaction({"Test", __LINE__}, &doc, AString("Make"));
    // Two materials share a name, so the name alone can't identify both. The first is shown as
    // "Oak" and the second with its id in brackets, which lets each text lead back to its own
    // element.
    const ElementId oak = doc.addElement(new MaterialElem(&doc, "Oak"));
    const ElementId otherOak = doc.addElement(new MaterialElem(&doc, "Oak"));

    const ParamDefValue length(ElementId(), UnitType::Length), temperature(ElementId(), UnitType::Temperature);
    const ParamDefInt few(ElementId(), 1, 9);
    const ParamDefYesNo yesNo;
    const ParamDefString text;
    const ParamDefMaterialBrowse material;
    const ParamDefElementId element;
    ParamDefComboStatic choice;
    // The stored value is the number given here, not the position in the list: 5 is shown as
    // "Five", while 4 is refused though it lies between the two.
    choice.add(3, AString("Three"));
    choice.add(5, AString("Five"));
    struct Case {
        const ParamDef& m_definition;
        ParamStorage m_value;
        AString m_text;
        AString m_refusedText;
        ParamStorage m_refusedValue;
    };
    // Values are in internal units: 1.0 as a length is one foot and gives 304.8 mm, and 293.15 as
    // a temperature is in kelvin and gives 20 C. The refused values include NaN, infinity, a
    // number just outside 1 to 9 and a value of the wrong storage type.
    const Case cases[] = {
        {length, ParamStorage(1200 * kMm), "1200 mm", "5 deg", ParamStorage(1)},
        {length, ParamStorage(1.0), "304.8 mm", "", ParamStorage(std::nan(""))},
        {temperature, ParamStorage(293.15), "20 C", "20 m", ParamStorage(1.0 / 0.0)},
        {few, ParamStorage(5), "5", "10", ParamStorage(0)},
        {yesNo, ParamStorage(1), "Yes", "Perhaps", ParamStorage(2)},
        {text, ParamStorage("a \"b\""), "a \"b\"", "", ParamStorage(1.0)},
        {choice, ParamStorage(5), "Five", "Four", ParamStorage(4)},
        {material, ParamStorage(oak), "Oak", "Elm", ParamStorage(ElementId(99999))},
        {material, ParamStorage(otherOak), AString::format("Oak [%d]", otherOak.getInt()), "Oak [1]",
         ParamStorage("Oak")},
        {material, ParamStorage(ElementId()), "", "[]", ParamStorage(ElementId(1))},
        {element, ParamStorage(oak), AString::format("Oak [%d]", oak.getInt()), "Oak", ParamStorage(1)},
        {element, ParamStorage(ElementId(99999)), "99999", "nobody", ParamStorage(1)},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.m_text.c_str());
        AString shown;
        ParamStorage value;
        EXPECT_TRUE(test.m_definition.isValidValue(&doc, test.m_value));
        EXPECT_TRUE(test.m_definition.formatString(&doc, test.m_value, &shown));
        EXPECT_EQ(test.m_text, shown);
        EXPECT_TRUE(test.m_definition.scanString(&doc, shown, &value));
        EXPECT_EQ(test.m_value, value);
        EXPECT_FALSE(test.m_definition.isValidValue(&doc, test.m_refusedValue));
        // String parameters skip the rest: the table gives them a refused value, but no text that
        // parsing must reject.
        if (test.m_definition.getStorageType() == StorageTypeEnum::STU_STRING)
            continue;
        AString error;
        EXPECT_FALSE(test.m_definition.scanString(&doc, test.m_refusedText, &value, &error));
        // This is still the value from the successful parse above, so a failure must leave the
        // output alone and explain itself in the error.
        EXPECT_EQ(test.m_value, value);
        EXPECT_FALSE(error.isEmpty());
    }
}

TEST(ParamTypeSpecs, ParamTypesConvertToDefinitionsAndBack) {
    for (const ParamTypeSpec& type :
         {ParamTypeSpec{1, -1, 0, 0}, ParamTypeSpec{4, UnitType::Area, AllowedValues::Computed, 1},
          ParamTypeSpec{5, -1, 0, 0}, ParamTypeSpec{ParamType::FamilyType, OST_Doors.getInt(), 0, 0}}) {
        Owner<ParamDef> definition;
        ASSERT_EQ(Err_Success, paramTypeToParamDef(type, &definition));
        EXPECT_EQ(type, paramDefToParamType(definition.get())) << type.m_type;
    }
    Owner<ParamDef> definition;
    // Type 1 is refused with 7 as its second number, although it converts with -1 above, so the
    // numbers are checked together and not one by one.
    for (const ParamTypeSpec& type : {invalidParamTypeSpec, ParamTypeSpec{99, -1, 0, 0}, ParamTypeSpec{1, 7, 0, 0}})
        EXPECT_NE(Err_Success, paramTypeToParamDef(type, &definition));
    const ParamDefLevel level;
    const ParamDefInt few(ElementId(), 1, 9);
    const ParamDefComboStatic choice;
    // The list type is spelled out because the three pointers have different classes, from which
    // no common type would be deduced.
    for (const ParamDef* unexpressible : std::initializer_list<const ParamDef*>{&level, &few, &choice})
        EXPECT_EQ(invalidParamTypeSpec, paramDefToParamType(unexpressible));
    const ParamDefValue length(ElementId(), UnitType::Length), area(ElementId(), UnitType::Area);
    EXPECT_TRUE(paramTypeSpecsAreStrictlyCompatible(&length, &length));
    EXPECT_FALSE(paramTypeSpecsAreStrictlyCompatible(&length, &area));
}

// A header that can't be read must still deliver what was understood: "Width [length kg]" fails at
// the unit but gives the name, type 4 and the length unit type.
TEST(ParamTypeSpecs, ColumnHeadersSpecifyNameTypeAndUnit) {
    struct Case {
        const char* m_header;
        bool m_isRead;
        const char* m_name;
        int m_type;
        int m_unitType;
        const char* m_unit;
    };
    // Only the last bracket is taken as the type, so "Supply [1] [temperature F]" keeps "[1]" in
    // its name. Without a bracket the column is a plain number of type 0.
    for (const Case& test : {Case{"Width", true, "Width", 0, UnitType::Number, ""},
                             Case{" Width [length mm] ", true, "Width", 4, UnitType::Length, "mm"},
                             Case{"Supply [1] [temperature F]", true, "Supply [1]", 4, UnitType::Temperature, "F"},
                             Case{"Leaf [type]", true, "Leaf", ParamType::FamilyType, UnitType::Number, ""},
                             Case{"Width [length kg]", false, "Width", 4, UnitType::Length, ""},
                             Case{"Width [girth]", false, "Width", 0, UnitType::Number, ""}}) {
        SCOPED_TRACE(test.m_header);
        AString name, unit;
        // No case expects -1, so the comparisons below show that the parser sets both numbers even
        // when it fails.
        int type = -1, unitType = -1;
        EXPECT_EQ(test.m_isRead,
                  parseColumnHeader(test.m_header, &name, &type, &unitType, &unit, false) == Err_Success);
        EXPECT_EQ(AString(test.m_name), name);
        EXPECT_EQ(test.m_type, type);
        EXPECT_EQ(test.m_unitType, unitType);
        EXPECT_EQ(AString(test.m_unit), unit);
    }
}

}  // namespace
