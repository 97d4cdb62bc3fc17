// A parameter value, the formulas that use it and the resulting geometry change together or not at all, whichever
// function sets the value.
#include "Ostrel/ReportSinks.h"
#include "Ostrel/StdMessage.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Family/BoardFamily.h"

#include <functional>

namespace {

// The width of the board is a parameter, and its height follows from a formula.
struct FamilyValuesTest : BoardFamily {
    // Labels the distance between the left and right planes with Width and derives Height from it.
    // The tests start from a width of 3, so the height starts at 3 / 3 = 1.
    FamilyValuesTest() {
        label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
        change([&] { EXPECT_EQ(table->setFormula(FURNITURE_HEIGHT, "Width / 3"), Err_Success); });
    }
    // A null element or a failed bounding box gives 0, so a lost board shows up as a failed
    // comparison and not as a crash.
    static double widthOf(const Element* element) {
        Outline box;
        return element && element->getBBox(&box) ? box.getMax().x - box.getMin().x : 0;
    }
    static double valueIn(const FamilyParams& params, ElementId id) {
        ParamStorage value;
        params.getParam_(id, &value);
        return value.getDbl();
    }
    // Compares three results that have to agree: the board's box, the stored Width, and the Height
    // that the formula gave. For a width of 5, the height must be 5 / 3. A value that was stored
    // but not applied to the geometry fails the first check.
    void expectWidth(double width) {
        EXPECT_NEAR(widthOf(board), width, 1e-9);
        EXPECT_NEAR(valueIn(*table->getDefaultParams(), FURNITURE_WIDTH), width, 1e-9);
        EXPECT_NEAR(valueIn(*table->getDefaultParams(), FURNITURE_HEIGHT), width / 3, 1e-9);
    }
};

TEST_F(FamilyValuesTest, SettingAValueUpdatesTheShape) {
    ASSERT_EQ(change([&] { EXPECT_EQ(table->setValue(FURNITURE_WIDTH, 5.0), Err_Success); }), Err_Success);
    expectWidth(5);
    // The board is looked up by its id, because the pointer belongs to the first document.
    const Owner<ADocument> opened = reopen();
    EXPECT_NEAR(widthOf(opened->getElement(board->getId())), 5, 1e-9);
    // One undo has to take back the value, the formula's result and the shape, since all of them
    // changed in a single transaction.
    ASSERT_TRUE(doc.getTransactions().undo());
    expectWidth(3);
    ASSERT_TRUE(doc.getTransactions().redo());
    expectWidth(5);
}

TEST_F(FamilyValuesTest, CommitAppliesPendingParameterValues) {
    // Writes into the default parameters without setValue, so nothing has been evaluated when the
    // work ends. The commit has to calculate the height and move the planes.
    const auto write = [&](double width) { table->getDefaultParamsForWrite()->setParam(FURNITURE_WIDTH, width); };
    ASSERT_EQ(change([&] { write(5); }), Err_Success);
    expectWidth(5);
    // Changes made in an inner transaction are undone when it is rolled back.
    ASSERT_EQ(change([&] {
                  // The outer transaction has 7 pending when the inner one sets the same 7 and is
                  // rolled back. The commit must still apply the outer value: if the inner call
                  // counted as having applied it, the board would stay 5 wide.
                  write(7);
                  Transaction inner({}, &doc, AString("Inner"));
                  EXPECT_EQ(table->setValue(FURNITURE_WIDTH, 7.0), Err_Success);
                  inner.rollBack();
              }),
              Err_Success);
    expectWidth(7);
    // The direct write itself reports no error here, so the refusal has to come from the commit,
    // which must also restore the 7.
    EXPECT_NE(change([&] { write(-1); }), Err_Success);
    expectWidth(7);
}

TEST_F(FamilyValuesTest, CorrectedInvalidValueIsIgnored) {
    EXPECT_EQ(change([&] {
                  table->getDefaultParamsForWrite()->setParam(FURNITURE_WIDTH, -1.0);
                  // Tries to apply the invalid width in the middle of the transaction. The error
                  // this causes must not outlast the valid 4 that follows, or the commit would
                  // fail.
                  table->applyDefaultParams();
                  EXPECT_EQ(table->setValue(FURNITURE_WIDTH, 4.0), Err_Success);
              }),
              Err_Success);
    expectWidth(4);
}

TEST_F(FamilyValuesTest, RefusedValueChangesNothingAndReportsAReason) {
    // Each row is a value to refuse and a part of the message that explains it. The Height row
    // conflicts with the formula, which gives 5 / 3 and not 2 for the width of 5 that is set along
    // with it. In the third row, the 5 is an integer where a double is needed.
    const struct {
        ElementId id;
        ParamStorage value;
        const char* reason;
    } cases[] = {
        {FURNITURE_HEIGHT, 2.0, "\"Height\" has a formula that gives another value."},
        {FURNITURE_WIDTH, "wide", "\"Width\" can't have the value \"wide\"."},
        {FURNITURE_WIDTH, 5, "\"Width\" needs a number with a point: 5.0 instead of 5."},
        {FURNITURE_THICKNESS, 1.0, "The family has no parameter"},
        {FURNITURE_WIDTH, -1.0, "This parameter value is not allowed: Width = -30"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.reason);
        EXPECT_EQ(change([&] {
                      StdMessage reason;
                      kvo::Map<ElementId, ParamStorage> values{{FURNITURE_WIDTH, 5.0}};
                      // A row for Width replaces the 5.0 in the map. Rows for other parameters
                      // leave it there, so a valid width is refused together with the invalid
                      // value.
                      values[test.id] = test.value;
                      // Runs before the refused call in the same transaction. The refusal must
                      // bring back this 4, neither the 5 from the map nor the width from before
                      // the transaction, and must not stop the commit.
                      EXPECT_EQ(table->setValue(FURNITURE_WIDTH, 4.0), Err_Success);
                      EXPECT_NE(table->setValues(values, &reason), Err_Success);
                      // Searches for a part of the text, so the message may say more than the row
                      // does.
                      EXPECT_NE(reason.getText().str().find(test.reason), std::string::npos) << reason.getText();
                  }),
                  Err_Success);
        expectWidth(4);
    }
}

// The tangent of a right angle is no length that planes can be apart.
TEST_F(FamilyValuesTest, AFormulaWithAnEndlessLengthIsRefused) {
    AString reason;
    // Uses a transaction of its own so that commit can hand over its reason as text.
    Transaction transaction({}, &doc, AString("Formula"));
    // The formula can be set without an error. Its value is refused when the transaction commits,
    // and the width then goes back to 3.
    EXPECT_EQ(table->setFormula(FURNITURE_WIDTH, "1 m * tan(90°)"), Err_Success);
    EXPECT_NE(transaction.commit(&reason), Err_Success);
    EXPECT_EQ(reason, "This parameter value is not allowed: Width");
    expectWidth(3);
}

// The type Small is 3 wide; Large is 6 wide and current.
struct FamilyTypesTogetherTest : FamilyValuesTest {
    // The dimension labeled with Width, which lets a test edit the value through the drawing
    // instead of the table.
    LinearConstraint* width = nullptr;

    FamilyTypesTogetherTest() {
        change([&] {
            // Keeps the current result when a dimension has no label, so an unlabeled one found
            // later doesn't overwrite it.
            for (ElementId id : table->getContents().getIds())
                if (auto* dimension = doc.getElementAs<LinearConstraint>(id))
                    width = dimension->isLabeled(evaluator) ? dimension : width;
            // A type that was just added is current, so setValue writes to its row. The order
            // gives Small index 0 and Large index 1, which the tests rely on, and leaves Large
            // current.
            for (const auto& [name, value] : {std::pair("Small", 3.0), std::pair("Large", 6.0)}) {
                EXPECT_EQ(table->addType(name), Err_Success);
                EXPECT_EQ(table->setValue(FURNITURE_WIDTH, value), Err_Success);
            }
        });
        expectWidth(6);
    }
    const FamilyParams& row(int index) const { return (*table->getFamilyTypeTable())[index].m_params; }
    // Runs the work in one transaction, then checks that the default parameters equal the row of
    // the current type. The other rows may hold different values, so they only have to be similar.
    // A failed ASSERT_EQ leaves this function but not the test that called it.
    void apply(const std::function<void()>& work) {
        ASSERT_EQ(change(work), Err_Success);
        const FamilyParams& defaults = *table->getDefaultParams();
        EXPECT_TRUE(defaults.areParamsEqual(&doc, row(table->getFamilyTypeTable()->getIndex()), false));
        for (int i = 0; i < table->getFamilyTypeTable()->size(); ++i)
            EXPECT_TRUE(defaults.areParamsSimilar(row(i))) << i;
    }
};

TEST_F(FamilyTypesTogetherTest, DefaultsAndCurrentTypeStayConsistent) {
    apply([&] { table->setCurrentType(0); });
    expectWidth(3);
    ElementId gap;
    apply([&] {
        Owner<ParamDef> definition(new ParamDefValue);
        definition->setName_("Gap");
        gap = table->createParam(std::move(definition), 0.5);
        // Gap cancels out, so the height is still a third of the width and expectWidth stays
        // usable, while the formula now depends on a second parameter.
        EXPECT_EQ(table->setFormula(FURNITURE_HEIGHT, "Width / 3 + Gap - Gap"), Err_Success);
    });
    // Editing the dimension changes the parameter that labels it, in the current type only: Small
    // becomes 4 wide and Large keeps its 6.
    apply([&] { EXPECT_EQ(width->editSegValue(0, 4), Err_Success); });
    expectWidth(4);
    apply([&] { table->setCurrentType(1); });
    expectWidth(6);
    EXPECT_NEAR(valueIn(row(0), FURNITURE_WIDTH), 4, 1e-9);

    // A reporting parameter whose dimension had been locked before.
    apply([&] {
        EXPECT_EQ(table->setFormula(FURNITURE_HEIGHT, "Width / 3"), Err_Success);
        // The two planes are 7 apart. Once Gap reports this dimension, its value must become 7 in
        // place of the 0.5 it was created with.
        LinearConstraint* depth = addDimension(addPlane(1, 0), addPlane(1, 7), {0, 1, 0}, nullptr, true);
        table->getDefaultParamsForWrite()->setReportingParam(gap, true);
        depth->setSegParamId(evaluator, 0, gap);
    });
    EXPECT_NEAR(valueIn(row(1), gap), 7, 1e-9);

    // Large is current when it is removed, so Small has to take over with its edited width of 4.
    apply([&] { EXPECT_EQ(table->removeType(1), Err_Success); });
    expectWidth(4);
    apply([&] { EXPECT_EQ(table->setValue(FURNITURE_WIDTH, 5.0), Err_Success); });
    // The first undo takes back the width of 5. The second brings back Large, which is current
    // again with its 6.
    for (double before : {4.0, 6.0}) {
        ASSERT_TRUE(doc.getTransactions().undo());
        expectWidth(before);
    }
}

// The type table can also be changed directly.
TEST_F(FamilyTypesTogetherTest, NewCurrentTableRowIsApplied) {
    // Goes around removeType, so the commit itself has to notice that another row is current and
    // apply its width of 3.
    apply([&] { table->getFamilyTypeTableForWrite()->remove(1); });
    expectWidth(3);
    // A parameter with a formula accepts the value that the formula gives anyway, here 3 / 3 = 1.
    apply([&] { EXPECT_EQ(table->setValue(FURNITURE_HEIGHT, 1.0), Err_Success); });
    expectWidth(3);
}

TEST_F(FamilyTypesTogetherTest, SelectingATypeWithAnInvalidFormulaWarns) {
    ElementId gap;
    apply([&] {
        Owner<ParamDef> definition(new ParamDefValue);
        definition->setName_("Gap");
        gap = table->createParam(std::move(definition), 1.0);
        // For Large the height is 6 * 1 / (6 - 3) / 3, about 0.67. For Small, which is 3 wide, the
        // divisor is zero and the formula has no value.
        EXPECT_EQ(table->setFormula(FURNITURE_HEIGHT, "Width * Gap / (Width - 3 ft) / 3"), Err_Success);
    });
    // Forgets earlier messages, so that the count below covers only the change of type.
    doc.getFailures()->clearShown();
    // The commit still succeeds, as apply requires. The missing value is reported as a message
    // that names the type.
    apply([&] { table->setCurrentType(0); });
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_EQ(doc.getFailures()->getShown()[0].text,
              AString("Type \"Small\": The formula of \"Height\" has no value."));
}

TEST_F(FamilyValuesTest, ParameterNamesMustBeUniqueAndNotEmpty) {
    change([&] {
        const auto create = [&](const char* name) {
            Owner<ParamDef> definition(new ParamDefValue);
            definition->setName_(name);
            return table->createParam(std::move(definition), 1.0);
        };
        const ElementId gap = create("Gap");
        EXPECT_TRUE(gap.isValid());
        // Counted after Gap exists, to show that refused definitions leave no element behind.
        const size_t numElements = doc.getAllElementIds().size();
        // Covers a name taken by a user's parameter, one taken by the family's own, an empty one,
        // a blank one and one with a line break.
        for (const char* name : {"Gap", "Width", "", " ", "Low\nHigh"}) {
            StdMessage reason;
            EXPECT_FALSE(create(name).isValid()) << name;
            // Renaming Gap to its own name is no conflict and must succeed without a reason,
            // although creating a second Gap fails. The other names are refused with a reason in
            // both cases.
            EXPECT_EQ(table->renameParam(gap, name, &reason) == Err_Success, AString("Gap") == name) << name;
            EXPECT_EQ(reason.isEmpty(), AString("Gap") == name) << name;
        }
        EXPECT_EQ(doc.getAllElementIds().size(), numElements);
        EXPECT_EQ(table->renameParam(gap, "Play"), Err_Success);
        EXPECT_EQ(table->getDefaultParams()->lookup_(&doc, "Play"), gap);
    });
}

TEST_F(FamilyValuesTest, LabelsFollowTheirParameterUntilItIsDeleted) {
    ElementId count;
    BaseArray* boards = nullptr;
    ASSERT_EQ(change([&] {
                  Owner<ParamDef> definition(new ParamDefInt);
                  definition->setName_("Boards");
                  count = table->createParam(std::move(definition), 0);
                  boards = BaseArray::create(&doc, {board->getId()}, Trf::translation({0, 5, 0}), 3);
                  boards->setCountParam(count);  // has no value yet, so it gets the array's count
              }),
              Err_Success);
    EXPECT_EQ(boards->getCount(), 3);
    // Changing the array itself must also reach the parameter. Otherwise the next update, caused
    // below by the new width, could set the count back to 3.
    change([&] { EXPECT_EQ(boards->setCount(4), Err_Success); });
    change([&] { EXPECT_EQ(table->setValue(FURNITURE_WIDTH, 5.0), Err_Success); });
    EXPECT_EQ(boards->getCount(), 4);

    doc.getFailures()->clearShown();
    change([&] {
        EXPECT_EQ(table->removeUserParam(count), Err_Success);
        EXPECT_EQ(table->removeUserParam(FURNITURE_WIDTH), Err_Success);
    });
    // Deleting a parameter frees what it labeled: the array loses its count parameter and the
    // dimensions their labels.
    EXPECT_FALSE(boards->getCountParam().isValid());
    for (ElementId id : table->getContents().getIds())
        if (const auto* dimension = doc.getElementAs<Dimension>(id)) {
            EXPECT_FALSE(dimension->isLabeled(evaluator));
        }
    // Two parameters are deleted but one message is expected, as no formula used Boards.
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("formulas of these parameters")) << "Height used Width";
}

}  // namespace
