// Formulas in a parameter set. The parameters are built-in ones defined by the test, so no document is needed.
#include "Ostrel/Millimetres.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamTable.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// The ids are negative and distinct. Each one needs a definition in defineParams and a starting
// value in the Formulas constructor, because set() asks the definition for its units and the
// parser looks at the parameter set.
constexpr ElementId A{-9200001}, B{-9200002}, C{-9200003}, D{-9200004};
constexpr ElementId Width{-9200005}, Depth{-9200006}, Count{-9200007}, IsOpen{-9200008}, Mark{-9200009}, Tilt{-9200010};
constexpr ElementId kOddName{-9200011}, Size{-9200012}, Heat{-9200013}, Flow{-9200014};

// Registers one definition for each id above. The names are what the formula texts refer to, so a
// renamed parameter needs its formulas in the tests changed too.
Err defineParams(ParamTable* table) {
    auto add = [table](ParamDef* definition, const char* name) {
        definition->setName_(name);
        table->addParam(definition);
    };
    add(new ParamDefValue(A, UnitType::Number), "A");
    add(new ParamDefValue(B, UnitType::Number), "B");
    add(new ParamDefValue(C, UnitType::Number), "C");
    add(new ParamDefValue(D, UnitType::Number), "D");
    add(new ParamDefValue(Width, UnitType::Length), "Width");
    add(new ParamDefValue(Depth, UnitType::Length), "Depth");
    add(new ParamDefInt(Count), "Count");
    add(new ParamDefYesNo(IsOpen), "Is Open");
    add(new ParamDefString(Mark), "Mark");
    add(new ParamDefValue(Tilt, UnitType::Angle), "Tilt");
    // The name contains an operator and brackets, so a formula has to put it in brackets and
    // double each closing bracket inside. In "[Width - [clear]]]" the first two closing brackets
    // stand for one, and the third ends the name.
    add(new ParamDefValue(kOddName, UnitType::Length), "Width - [clear]");
    add(new ParamDefValue(Size, UnitType::Area), "Size");
    add(new ParamDefValue(Heat, UnitType::Temperature), "Heat");
    add(new ParamDefValue(Flow, UnitType::PipeFlow), "Flow");
    return Err_Success;
}
// Shared by all tests in the program rather than set up for each, so a test that renames a
// definition has to restore the name.
const ParamTableInit kDefinitions(defineParams);

class Formulas : public testing::Test {
protected:
    // The kind of storage must suit the definition: doubles for values with units, integers for
    // Count and Is Open, a string for Mark.
    Formulas() {
        for (ElementId id : {A, B, C, D, Width, Depth, Tilt, kOddName, Size, Heat, Flow})
            m_params.addParam(nullptr, id, ParamStorage(0.0));
        m_params.addParam(nullptr, Count, ParamStorage(0));
        m_params.addParam(nullptr, IsOpen, ParamStorage(0));
        m_params.addParam(nullptr, Mark, ParamStorage("x"));
    }

    // Parses the text and then stores the tree as the formula of the parameter. Syntax and unit
    // errors end in the first step, while a circular reference can only be found against the other
    // formulas. Both steps report through the same message.
    Err set(ElementId id, const char* text, StdMessage* message = nullptr) {
        FormulaUnits units;
        Owner<Expression> expression;
        // The units of the target decide how the text is read: for Depth, the 100 in "Width + 100"
        // means millimetres.
        getParamDef(nullptr, id)->getFormulaUnits(&units);
        if (!parseExpression(FamilyFormulaParseHelper(nullptr, m_params), &m_units, text, units, &expression, message))
            return Err_Failure;
        return m_params.setExpression(id, expression.get(), nullptr, message);
    }
    // Writes the stored tree as text, using the current parameter names. The parameter must have a
    // formula, since the expression is dereferenced.
    AString getText(ElementId id) {
        AString text;
        FamilyFormulaToStringHelper(nullptr, m_params).toString(*m_params.getExpression(id), m_units, &text);
        return text;
    }
    // Stores a value and recalculates what depends on it. Storing is expected to succeed even for
    // a value that breaks a formula, so the returned error comes from the recalculation alone.
    Err write(ElementId id, const ParamStorage& value) {
        EXPECT_EQ(Err_Success, m_params.setParam(id, value));
        return m_params.updateParamsForFormulas(nullptr, id, ElementId(), nullptr);
    }
    ParamStorage get(ElementId id) {
        ParamStorage value;
        m_params.getParam(nullptr, id, &value);
        return value;
    }

    AUnits m_units;
    FamilyParams m_params;
};

TEST_F(Formulas, FormulasUpdateDependantsAndKeepValuesOnFailure) {
    m_params.setParam(A, ParamStorage(2.0));
    ASSERT_EQ(Err_Success, set(B, "A * 2"));
    ASSERT_EQ(Err_Success, set(C, "B + A"));
    // This is finite for A = 2, where it gives 1 / -1 = -1, but divides by zero once A is 3.
    ASSERT_EQ(Err_Success, set(D, "1 / (A - 3)"));
    EXPECT_EQ(Err_Success, m_params.updateParamsForFormulas(nullptr, ElementId(), ElementId(), nullptr));
    EXPECT_EQ(ParamStorage(-1.0), get(D));

    // D fails for A = 3, but the others are still updated: B = 3 * 2 = 6 and C = 6 + 3 = 9. D
    // keeps its last good value.
    EXPECT_NE(Err_Success, write(A, ParamStorage(3.0)));
    EXPECT_EQ(ParamStorage(6.0), get(B));
    EXPECT_EQ(ParamStorage(9.0), get(C));
    EXPECT_EQ(ParamStorage(-1.0), get(D));

    // A value that contradicts the parameter's own formula is kept, and dependent values are updated.
    EXPECT_NE(Err_Success, write(B, ParamStorage(7.0)));
    EXPECT_EQ(ParamStorage(7.0), get(B));
    // C is calculated from the contradicting value: 7 + 3 = 10.
    EXPECT_EQ(ParamStorage(10.0), get(C));

    StdMessage message;
    // C uses A directly and through B, so this would close a circle. It has to be refused before
    // anything is stored, which leaves A without a formula.
    EXPECT_NE(Err_Success, set(A, "C", &message));
    EXPECT_FALSE(message.isEmpty());
    EXPECT_EQ(nullptr, m_params.getExpression(A));

    // Formulas refer to parameters by id, so a new name shows up in the text of B without parsing
    // it again and without changing its value.
    auto* definition = const_cast<ParamDef*>(getParamDef(nullptr, A));
    definition->setName_("First");
    EXPECT_EQ(AString("First * 2"), getText(B));
    EXPECT_EQ(ParamStorage(7.0), get(B));
    // The definition outlives this test, and other tests parse formulas that use the name A.
    definition->setName_("A");
}

// Each row is parsed, calculated and compared with the stored value, then written as text and
// parsed again.
TEST_F(Formulas, FormulaResultsUseStoredUnits) {
    struct Case {
        ElementId m_id;
        const char* m_text;
        // The storage type counts as well as the number: Count and Is Open expect integers, Mark a
        // string and the others doubles.
        ParamStorage m_value;
    };
    // Lengths are stored in feet and angles in radians, while bare numbers are read as millimetres
    // and degrees. So "(100 + 200) * 2 + Width + 5" is 600 + 600 + 5 = 1205 mm, and "2' 6\"" is
    // 2.5. Powers group from the right, 2 ^ (3 ^ 2) = 512, and bind tighter than the sign. Only
    // the chosen branch of an if may fail the formula, so 1 / 0 does no harm there. Width / 250 mm
    // is 2.4, which Count stores as 2.
    const Case cases[] = {
        {A, "2 + 3 * 4", 14.0},
        {A, "2 ^ 3 ^ 2", 512.0},
        {A, "-2 ^ 2", -4.0},
        {A, "(1 - 3) * -2", 4.0},
        {A, "sqrt(16) + abs(-1) + ln(exp(1)) + log(100)", 8.0},
        {A, "round(2.5) + roundup(2.1) + rounddown(2.9)", 8.0},
        {A, "sin(30) + cos(60 deg) + tan(45)", 2.0},
        {A, "pi / pi()", 1.0},
        {A, "if(Width > 500, 1, 2)", 1.0},
        {A, "if(and(Width > 500, not(Is Open)), 3, 4)", 3.0},
        {A, "if(Mark = \"x\", 5, 1 / 0)", 5.0},
        {Depth, "Width / 3", 200.0 * kMm},
        {Depth, "Width + 100", 700.0 * kMm},
        {Depth, "100 mm + 1 m", 1100.0 * kMm},
        {Depth, "(100 + 200) * 2 + Width + 5", 1205.0 * kMm},
        {Depth, "if(Is Open, 10, 20 + 1)", 21.0 * kMm},
        {Heat, "4 K + 1 K", 5.0},
        {Flow, "12.7 GPM", 12.7 * 231.0 / 1728.0 / 60.0},
        {Flow, "2 L/s + 3 l/s", 0.005 * std::pow(1000 * kMm, 3)},
        {Depth, "2' 6\"", 2.5},
        {Depth, "3'-2'-6\"", 0.5},
        {Depth, "2' - 6\"", 1.5},
        {Depth, "Size / Width", 10.0},
        {Depth, "sqrt(Width * Width)", 600.0 * kMm},
        {Depth, "[Width - [clear]]] * 2", 50.0 * kMm},
        {Size, "Width ^ 2", 600.0 * kMm * 600.0 * kMm},
        {Tilt, "atan(1)", std::atan(1.0)},
        {Tilt, "30", std::acos(-1.0) / 6.0},
        {Count, "Width / 250 mm", 2},
        {IsOpen, "Width <= 600", 1},
        {Mark, "if(Width > 1 km, \"long\", \"say \"\"short\"\"\")", "say \"short\""},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.m_text);
        // Formulas of earlier rows would otherwise still be calculated: "Width <= 600" would set
        // Is Open to 1 again. A parameter used as a target in a new row must be in this list.
        for (ElementId id : {A, Depth, Size, Tilt, Count, IsOpen, Mark, Heat, Flow})
            m_params.setExpression(id, nullptr);
        // Size, Is Open and Mark are inputs in some rows and targets in others, so inputs are set
        // again for each row. With these values, Size / Width is 6000 / 600 = 10.
        m_params.setParam(Width, ParamStorage(600.0 * kMm));
        m_params.setParam(kOddName, ParamStorage(25.0 * kMm));
        m_params.setParam(Size, ParamStorage(6000.0 * kMm));
        m_params.setParam(IsOpen, ParamStorage(0));
        m_params.setParam(Mark, ParamStorage("x"));
        ASSERT_EQ(Err_Success, set(test.m_id, test.m_text));
        EXPECT_EQ(Err_Success, m_params.updateParamsForFormulas(nullptr, ElementId(), ElementId(), nullptr));
        EXPECT_EQ(test.m_value, get(test.m_id)) << get(test.m_id).asString().c_str();

        // The displayed text must parse back to the same tree.
        const AString text = getText(test.m_id);
        // A copy is needed for the comparison, because the next call replaces the formula of this
        // parameter.
        Owner<Expression> first = m_params.getExpression(test.m_id)->clone();
        ASSERT_EQ(Err_Success, set(test.m_id, text.c_str())) << text.c_str();
        EXPECT_EQ(0, first->compare(*m_params.getExpression(test.m_id))) << text.c_str();
    }
}

TEST_F(Formulas, MeaninglessFormulasAreRefused) {
    struct Case {
        ElementId m_id;
        const char* m_text;
        const char* m_reason = "";  // part of the message
    };
    // Many rows are well formed but have the wrong units or type. A is a plain number and can't
    // take a length, and Width * Width is an area, not a length. Count refuses Width although it
    // accepts the ratio Width / 250 mm. The formula "A" for A is the shortest circle.
    const Case cases[] = {
        {Depth, "Width /", "ends too early"},
        {Depth, "max(Width, 2)", "no function \"max\""},
        {Depth, "Width)", "at \")\""},
        {A, ""},
        {A, "1 +"},
        {A, "(1"},
        {A, "1 2"},
        {A, "Nobody"},
        {A, "Width"},
        {A, "Width + A"},
        {A, "Width ^ A"},
        {A, "sqrt(1, 2)"},
        {A, "\"text"},
        {A, "if(A, 1, 2)"},
        {A, "Mark"},
        {Depth, "Width * Width"},
        {Count, "Width"},
        {IsOpen, "1"},
        {A, "A"},
        {Mark, "1"},
        {Depth, "sqrt(Width)"},
    };
    for (const Case& test : cases) {
        StdMessage message;
        EXPECT_NE(Err_Success, set(test.m_id, test.m_text, &message)) << test.m_text;
        EXPECT_FALSE(message.isEmpty()) << test.m_text;
        EXPECT_TRUE(message.getText().contains(test.m_reason)) << message.getText();
    }
    // The open brackets nest 100000 levels deep, and the sum has as many additions, each applied
    // to the result of the one before. Both must end in an ordinary error instead of exhausting
    // the stack.
    std::string sum = "1";
    for (int i = 0; i < 100000; ++i)
        sum += "+1";
    for (const std::string& endless : {std::string(100000, '('), sum}) {
        StdMessage message;
        EXPECT_NE(Err_Success, set(A, endless.c_str(), &message));
        // The message must stay short and so can't quote the whole input.
        EXPECT_LT(message.getText().str().size(), 100u);
    }
}

TEST_F(Formulas, OldFormulasAreParsedOrKeptAsText) {
    constexpr ElementId family{7};
    FamilyFormulaUpgrade old;
    // A and B refer to each other, so only one of them can become a tree. B does, and A is kept as
    // text like the incomplete formula of C.
    old.recordFormula(family, B, "A * 2");
    old.recordFormula(family, A, "B + 1");  // circular
    old.recordFormula(family, C, "A + (");
    old.updateFamilyParams(family, nullptr, &m_params);
    m_params.setParam(A, ParamStorage(3.0));
    m_params.setParam(C, ParamStorage(5.0));
    // The formulas kept as text make the update report an error, but B is still calculated as 3 *
    // 2 = 6. A and C keep the values set above.
    EXPECT_NE(Err_Success, m_params.updateParamsForFormulas(nullptr, ElementId(), family, nullptr));
    struct Case {
        ElementId m_id;
        double m_value;
        const char* m_text;
        bool m_isTree;
    };
    for (const Case& test : {Case{B, 6.0, "A * 2", true}, Case{A, 3.0, "B + 1", false}, Case{C, 5.0, "A + (", false}}) {
        EXPECT_EQ(ParamStorage(test.m_value), get(test.m_id));
        EXPECT_STREQ(test.m_text, getText(test.m_id).c_str());
        // A formula that could not be parsed is held in a FormulaUpgradeHackExpression, whose text
        // is the old formula unchanged.
        EXPECT_EQ(test.m_isTree, !asKindOf<const FormulaUpgradeHackExpression>(m_params.getExpression(test.m_id)));
    }
}

TEST(Units, DisplayedValuesCanBeParsedBack) {
    struct Case {
        UnitSystem::Enum m_system;
        UnitType::Enum m_type;
        const char* m_typed;
        double m_value;
        const char* m_shown;
    };
    // Bare numbers use the unit of the system, so "3" is 3 ft in the imperial one. A typed unit
    // overrides this, but the value is shown in the system's unit: 3 ft becomes 3 * 304.8 = 914.4
    // mm. Rounding must not erase small values: 2.46913 m3 is shown with three decimals, while
    // 0.000314 m3 keeps all its digits.
    const Case cases[] = {
        {UnitSystem::Metric, UnitType::Length, "1200", 1200.0 * kMm, "1200 mm"},
        {UnitSystem::Metric, UnitType::Length, "-1.2 m", -1200.0 * kMm, "-1200 mm"},
        {UnitSystem::Metric, UnitType::Length, "3 ft", 3.0, "914.4 mm"},
        {UnitSystem::Imperial, UnitType::Length, "3", 3.0, "3 ft"},
        {UnitSystem::Imperial, UnitType::Length, "3' 6\"", 3.5, "3.5 ft"},
        {UnitSystem::Imperial, UnitType::Length, "304.8 mm", 1.0, "1 ft"},
        {UnitSystem::Metric, UnitType::Angle, "180", std::acos(-1.0), "180 deg"},
        {UnitSystem::Metric, UnitType::Temperature, "20 C", 293.15, "20 C"},
        {UnitSystem::Metric, UnitType::Temperature, "68 F", 293.15, "20 C"},
        {UnitSystem::Metric, UnitType::Number, "0.25", 0.25, "0.25"},
        {UnitSystem::Metric, UnitType::Volume, "2.46913 m3", 2.46913 * std::pow(1000 * kMm, 3), "2.469 m3"},
        {UnitSystem::Metric, UnitType::Volume, "0.000314 m3", 0.000314 * std::pow(1000 * kMm, 3), "0.000314 m3"},
        {UnitSystem::Metric, UnitType::Volume, "225 l", 0.225 * std::pow(1000 * kMm, 3), "0.225 m3"},
        {UnitSystem::Metric, UnitType::Volume, "0", 0.0, "0 m3"},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.m_typed);
        const AUnits units(test.m_system);
        double value = 0.0;
        ASSERT_TRUE(units.scan(test.m_type, test.m_typed, &value));
        EXPECT_NEAR(test.m_value, value, 1e-12);
        EXPECT_STREQ(test.m_shown, units.format(test.m_type, value).c_str());
    }
    // A refused text must leave the old value alone. The texts include units of another type, a
    // number too large for a double, and one that is not a number.
    double value = 5.0;
    for (const char* text : {"", "x", "5 deg", "5 mm2", "1e999", "nan"})
        EXPECT_FALSE(AUnits().scan(UnitType::Length, text, &value)) << text;
    EXPECT_EQ(5.0, value);
}

// Centring a 125 mm partition between two walls leaves such halves on both sides.
TEST(Units, HalvesAreRoundedUp) {
    // Half millimetres are mostly not exact once converted to feet, so they can land slightly
    // below the half. They must still round up: 62.5 mm gives "63" for n = 62.
    for (int n = 0; n < 5000; ++n)
        ASSERT_EQ(AUnits(UnitSystem::Metric).format(UnitType::Length, (n + 0.5) * kMm, FormatOptions(0, false)),
                  AString(std::to_string(n + 1)));
}

}  // namespace
