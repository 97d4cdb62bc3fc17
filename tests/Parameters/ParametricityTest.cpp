// Parameters, labelled dimensions and reference planes in a real family document.
#include "Ostrel/ReportSinks.h"
#include "Parameters/MakeFamilyNonParametricCB.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Family/FurnitureFamily.h"

#include <cmath>
#include <numbers>

namespace {

// The parameter and the distance between the planes both start at 3, so labelling the dimension
// doesn't move anything by itself. The dimension has no label until a test calls label(), which
// lets the tests compare both states.
struct ParametricityTest : FurnitureFamily {
    RefPlane* left = nullptr;
    RefPlane* right = nullptr;
    LinearConstraint* width = nullptr;

    ParametricityTest() {
        change([&] {
            table->addUserParam(FURNITURE_WIDTH, 3.0);
            left = addPlane(0, 0);
            right = addPlane(0, 3);
            width = addDimension(left, right, {1, 0, 0}, nullptr, false);
        });
    }
    void label() {
        change([&] { width->setSegParamId(evaluator, 0, FURNITURE_WIDTH); });
    }
    // This is measured on the planes and not read from the dimension, so it shows whether the
    // geometry has really followed.
    double distance() const { return right->getOrigin().x - left->getOrigin().x; }
};

TEST_F(ParametricityTest, FamilyIsParametricWhileItHasLabels) {
    EXPECT_FALSE(table->isParametric());
    EXPECT_TRUE(canMakeFamilyNonParametric(table));
    label();
    EXPECT_TRUE(table->isParametric());
    EXPECT_FALSE(canMakeFamilyNonParametric(table));
    // An empty id takes the label off again. The family must then be as it was before the first
    // label, not parametric for good.
    change([&] { width->setSegParamId(evaluator, 0, ElementId()); });
    EXPECT_FALSE(table->isParametric());
}

TEST_F(ParametricityTest, PlanesFollowTheLabellingParameter) {
    label();
    FamilyParams params(*table->getDefaultParams());
    params.setParam(FURNITURE_WIDTH, 5.0);
    // The inner result is that of applying the values, the outer one that of the transaction. Both
    // have to be 0, since a transaction could still fail when it ends.
    EXPECT_EQ(change([&] { EXPECT_EQ(Family::applyParams(&doc, table->getId(), params, nullptr, nullptr), 0); }), 0);
    EXPECT_NEAR(distance(), 5.0, 1e-9);
    EXPECT_NEAR(valueOf(width), 5.0, 1e-9);
    // The planes have to go back and forth together with the values, from 5 to 3 and to 5 again.
    doc.getTransactions().undo();
    EXPECT_NEAR(distance(), 3.0, 1e-9);
    doc.getTransactions().redo();
    EXPECT_NEAR(distance(), 5.0, 1e-9);
}

// More than a thousand lines can't be dimensioned in a useful way.
TEST_F(ParametricityTest, OutlineTooLargeForDimensionsOnlyWarns) {
    const auto drawLarge = [&] {
        std::vector<XYZ> ring;
        // 1100 steps of pi / 550 make exactly one full circle, here with a radius of 99. The last
        // point isn't the first one again.
        for (int i = 0; i < 1100; ++i)
            ring.push_back({99 * std::cos(i * std::numbers::pi / 550), 99 * std::sin(i * std::numbers::pi / 550), 0});
        addSketch(addSketchPlane(addLevel(0)), ring);
    };
    const auto addLabel = [&] { EXPECT_EQ(width->setSegParamId(evaluator, 0, FURNITURE_WIDTH), Err_Success); };
    // The warning needs both the label and the large outline, so both orders are tried, for each
    // setting of the flag.
    for (const bool isNewer : {false, true})
        for (const bool isLabelledFirst : {false, true}) {
            SCOPED_TRACE(isLabelledFirst);
            change([&] { table->setNew2010(isNewer); });
            EXPECT_EQ(change([&] { isLabelledFirst ? addLabel() : drawLarge(); }), Err_Success);
            EXPECT_TRUE(doc.getDocWarnings()->getWarnings().empty());
            // The second of the two steps completes the combination. It has to succeed with
            // exactly one warning, and the width must still work afterwards.
            EXPECT_EQ(change([&] { isLabelledFirst ? drawLarge() : addLabel(); }), Err_Success);
            EXPECT_EQ(doc.getDocWarnings()->getWarnings().size(), 1u);
            EXPECT_EQ(change([&] { EXPECT_EQ(table->setValue(FURNITURE_WIDTH, 5.0), Err_Success); }), Err_Success);
            EXPECT_NEAR(distance(), 5, 1e-9);
            // Three steps go back: the outline, the label, and the width of 5. The next round then
            // starts without a label or warnings, and with a distance of 3. The flag isn't undone,
            // but each round sets it anew.
            for (int i = 0; i < 3; ++i)
                ASSERT_TRUE(doc.getTransactions().undo());
        }
}

TEST_F(ParametricityTest, ReplacingAParameterKeepsItsLabels) {
    label();
    // The label moves to the new parameter, and the old one disappears from the default values. A
    // label with the old id would refer to nothing.
    change([&] { EXPECT_EQ(table->replaceParam(FURNITURE_WIDTH, FURNITURE_HEIGHT), 0); });
    EXPECT_EQ(width->getSegParamId(evaluator, 0), FURNITURE_HEIGHT);
    EXPECT_FALSE(table->getDefaultParams()->lookup(FURNITURE_WIDTH));
}

}  // namespace
