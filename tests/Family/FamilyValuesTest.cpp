// A value of a family, the formulas that use it and the shape that follows are one thing: they change together or not at
// all, whoever writes the value.
#include "BoardFamily.h"
#include "Ostrel/StdMessage.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/FormulaHelper.h"

namespace {

// The board is as wide as the parameter says, and its height follows by a formula.
struct FamilyValuesTest : BoardFamily {
    FamilyValuesTest() {
        // The label ties the distance between the left and right planes, measured along x, to the
        // width parameter. The formula comes after it, so both are in place before a test starts.
        label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
        change([&] { EXPECT_EQ(setFormula(FURNITURE_HEIGHT, "Width / 3"), Err_Success); });
    }
    // Parses text with the parameter names of the family, so that Width in a formula means its own
    // parameter. The result must be a length. The local Owner keeps the expression, and the table
    // is given a plain pointer.
    Err setFormula(ElementId id, const char* text) {
        Owner<Expression> formula;
        const FamilyFormulaParseHelper names(&doc, *table->getDefaultParams());
        EXPECT_TRUE(parseExpression(names, getAUnits(&doc), text, FormulaUnits::length(), &formula)) << text;
        return table->setExpression(id, formula.get());
    }
    // A missing element or one without a box has width 0, so a lost board fails the comparison
    // instead of crashing the test.
    static double widthOf(const Element* element) {
        Outline box;
        return element && element->getBBox(&box) ? box.getMax().x - box.getMin().x : 0;
    }
    static double valueIn(const FamilyParams& params, ElementId id) {
        ParamStorage value;
        params.getParam_(id, &value);
        return value.getDbl();
    }
    // Checks shape, value and formula together. For a width of 6 the height must be 2.
    void expectWidth(double width) {
        EXPECT_NEAR(widthOf(board), width, 1e-9);
        EXPECT_NEAR(valueIn(*table->getDefaultParams(), FURNITURE_WIDTH), width, 1e-9);
        EXPECT_NEAR(valueIn(*table->getDefaultParams(), FURNITURE_HEIGHT), width / 3, 1e-9);
    }
};

TEST_F(FamilyValuesTest, OneCallChangesAValueAndTheShape) {
    ASSERT_EQ(change([&] { EXPECT_EQ(table->setValue(FURNITURE_WIDTH, 5.0), Err_Success); }), Err_Success);
    expectWidth(5);
    // The width must also survive saving, so the board is looked up by id in the reopened
    // document.
    const Owner<ADocument> opened = reopen();
    EXPECT_NEAR(widthOf(opened->getElement(board->getId())), 5, 1e-9);
    // The initial width is 3, and one undo takes back value, formula result and shape.
    ASSERT_TRUE(doc.getTransactions().undo());
    expectWidth(3);
    ASSERT_TRUE(doc.getTransactions().redo());
    expectWidth(5);
}

TEST_F(FamilyValuesTest, ACommitAppliesValuesThatTheContentDoesNotFollowYet) {
    // Writes the bare parameter and bypasses setValue, so the shape lags behind until the commit.
    const auto write = [&](double width) { table->getDefaultParamsForWrite()->setParam(FURNITURE_WIDTH, width); };
    ASSERT_EQ(change([&] { write(5); }), Err_Success);
    expectWidth(5);
    // What an inner transaction applied is behind again when that is taken back.
    ASSERT_EQ(change([&] {
                  // Value and shape are both at 7 inside the inner transaction. Its rollback
                  // returns the shape to 5 but leaves the 7 written before it began, so the outer
                  // commit has to apply the value once more.
                  write(7);
                  Transaction inner({}, &doc, AString("Inner"));
                  EXPECT_EQ(table->setValue(FURNITURE_WIDTH, 7.0), Err_Success);
                  inner.rollBack();
              }),
              Err_Success);
    expectWidth(7);
    // A width that cannot be applied makes the commit fail, and the document keeps the last good
    // state of 7.
    EXPECT_NE(change([&] { write(-1); }), Err_Success);
    expectWidth(7);
}

TEST_F(FamilyValuesTest, ARefusedValueChangesNothingAndSaysWhy) {
    // In turn: a height of 2 where the formula gives 5 / 3, an integer where a double is needed, a
    // parameter the family lacks, and a negative width.
    const struct {
        ElementId id;
        ParamStorage value;
        const char* reason;
    } cases[] = {
        {FURNITURE_HEIGHT, 2.0, "\"Height\" has a formula that gives another value."},
        {FURNITURE_WIDTH, 5, "\"Width\" can't have the value 5."},
        {FURNITURE_THICKNESS, 1.0, "The family has no parameter"},
        {FURNITURE_WIDTH, -1.0, "This parameter value is not allowed: Width"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.reason);
        EXPECT_EQ(change([&] {
                      StdMessage reason;
                      // The width of 5 is valid by itself. In the height and thickness cases it
                      // comes along with the refused value and must be dropped with it; in the
                      // width cases it is replaced.
                      kvo::Map<ElementId, ParamStorage> values{{FURNITURE_WIDTH, 5.0}};
                      values[test.id] = test.value;
                      // This earlier call in the same transaction must survive the refusal, so the
                      // width ends at 4 and the commit succeeds.
                      EXPECT_EQ(table->setValue(FURNITURE_WIDTH, 4.0), Err_Success);
                      EXPECT_NE(table->setValues(values, &reason), Err_Success);
                      EXPECT_NE(reason.getText().str().find(test.reason), std::string::npos) << reason.getText();
                  }),
                  Err_Success);
        expectWidth(4);
    }
}

TEST_F(FamilyValuesTest, ATypeBringsItsShape) {
    change([&] {
        for (const auto& [name, width] : {std::pair("Small", 3.0), std::pair("Large", 6.0)}) {
            // A new type starts with a copy of the current values and becomes current, so the
            // setValue that follows writes to this type. After the loop, Large is current.
            table->getFamilyTypeTableForWrite()->appendOne({name, *table->getDefaultParams()}, FamilyTypeTable::MakeCurrent);
            EXPECT_EQ(table->setValue(FURNITURE_WIDTH, width), Err_Success);
        }
    });
    expectWidth(6);
    // Switching the type is enough to bring the board from 6 back to 3, without another setValue.
    change([&] { EXPECT_EQ(table->setCurrentType(0), Err_Success); });
    expectWidth(3);
}

}  // namespace
