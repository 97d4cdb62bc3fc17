// A family's solids follow its parameters: a label moves a plane, the plane a line, the line a solid; a label also holds
// the height of a solid.
#include "Elem/Family.h"
#include "TovelDB/BuiltInIds.h"
#include "TovelDB/FamilyParams.h"
#include "TovelDB/StyleSettings.h"
#include "tests/Kernova/World.h"

namespace {

struct ParametricContentTest : World {
    Family* table = nullptr;
    RefPlane* left = nullptr;
    RefPlane* right = nullptr;
    Level* floor = nullptr;
    VarSketch* sketch = nullptr;
    ExtrusionElem* board = nullptr;

    ParametricContentTest() {
        initStyleSettings(&doc, UnitSystem::Metric);
        change([&] {
            table = new Family(&doc);
            doc.addElement(table);
            doc.setOwnerFamilyId(table->getId());
            doc.setFamilyOwned(true);
            table->setFamilyCategoryId(OST_Furniture);
            table->addUserParam(FURNITURE_WIDTH, 3.0);
            table->addUserParam(FURNITURE_HEIGHT, 1.0);
            left = addPlane(0, 0);
            right = addPlane(0, 3);
            floor = addLevel(0);
            sketch = addSketch(addSketchPlane(floor), {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
            addDimension(left, sketch->getCurveElem(3), {1, 0, 0}, sketch, true);
            addDimension(right, sketch->getCurveElem(1), {1, 0, 0}, sketch, true);
            board = ExtrusionElem::create(&doc, sketch, 0, 1);
        });
    }
    // The distance of two references is what the parameter says.
    void label(const GeomRef& first, const GeomRef& second, const XYZ& dir, const XYZ& normal, ElementId param) {
        change([&] {
            LinearConstraint* dimension = LinearConstraint::create(&doc, {first, second}, dir, normal, ElementId());
            ASSERT_TRUE(dimension);
            dimension->setSegParamId(evaluator, 0, param);
        });
    }
    Err set(ElementId param, double value) {
        FamilyParams params(*table->getDefaultParams());
        params.setParam(param, value);
        Err result = Err_Success;
        const Err commit = change([&] { result = Family::applyParams(&doc, table->getId(), params, nullptr, nullptr); });
        return result == Err_Success ? commit : result;
    }
};

TEST_F(ParametricContentTest, SolidFollowsThePlanesThatAParameterMoves) {
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    EXPECT_NEAR(volumeOf(board), 6, 1e-9);
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    EXPECT_NEAR(right->getOrigin().x, 5, 1e-9);
    EXPECT_NEAR(volumeOf(board), 10, 1e-9);
    doc.getTransactions().undo();
    EXPECT_NEAR(volumeOf(board), 6, 1e-9);
}

TEST_F(ParametricContentTest, LabelBetweenTheEndsOfASolidDrivesItsHeight) {
    label(refTo(floor), GeomRef(board->getId(), board->getEndFaceId(1)), {0, 0, 1}, {0, 1, 0}, FURNITURE_HEIGHT);
    EXPECT_EQ(set(FURNITURE_HEIGHT, 2.5), Err_Success);
    EXPECT_NEAR(board->getEndParam(1), 2.5, 1e-9);
    EXPECT_NEAR(volumeOf(board), 15, 1e-9);
    EXPECT_EQ(set(FURNITURE_HEIGHT, 0.5), Err_Success);
    EXPECT_NEAR(volumeOf(board), 3, 1e-9);
}

TEST_F(ParametricContentTest, LabelBetweenLinesOfASketchDrivesTheSketch) {
    change([&] {
        LinearConstraint* depth = addDimension(sketch->getCurveElem(0), sketch->getCurveElem(2), {0, 1, 0}, sketch, false);
        depth->setSegParamId(evaluator, 0, FURNITURE_HEIGHT);
    });
    EXPECT_EQ(set(FURNITURE_HEIGHT, 4), Err_Success);
    EXPECT_NEAR(volumeOf(board), 12, 1e-9);
}

}  // namespace
