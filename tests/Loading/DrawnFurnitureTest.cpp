// Furniture is drawn in a new family, loaded and placed.
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Ostrel/Outline.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "tests/Regeneration/LoadedFamily.h"

namespace {

// A board 2 feet wide, or with the width given by its type. Its origin is in its centre.
struct DrawnFurnitureTest : LoadedFamily {
    DrawnFurnitureTest() {
        change(&familyDoc, [&] { draw(); });
        claimReport("Default DBViewType is not found");
    }
    void draw() {
        EXPECT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&familyDoc, AString(), OST_Furniture));
        const ElementId width = author.addParameter("Width", 2);
        RefPlane *left = author.addPlane(0, -1), *middle = author.addPlane(0, 0), *right = author.addPlane(0, 1);
        RefPlane* back = author.addPlane(1, 0);
        // The middle plane sets the origin across the width and the back plane sets it along y.
        // The board extends from y = 0 to y = 1, so its origin lies at the middle of its back
        // edge.
        middle->setDefinesOrigin(true);
        back->setDefinesOrigin(true);
        const Arr<GeomRef> across = {Drawing::refTo(left), Drawing::refTo(middle), Drawing::refTo(right)};
        // Keeps the middle plane halfway between the others. With a width of 5, they move to -2.5
        // and 2.5, and the origin stays in the middle.
        LinearConstraint::create(&familyDoc, across, {1, 0, 0}, {0, 0, 1})->setSegsEqual(true);
        author.addDimension(left, right, {1, 0, 0})->setSegParamId(author.evaluator, 0, width);
        VarSketch* outline =
            author.addSketch(author.addSketchPlane(author.addLevel(0)), {{-1, 0, 0}, {1, 0, 0}, {1, 1, 0}, {-1, 1, 0}});
        // Curve 1 runs from the second point to the third, which is the right edge, and curve 3 is
        // the left one. Locking them to the planes makes the outline follow the width.
        author.addDimension(right, outline->getCurveElem(1), {1, 0, 0}, outline, true);
        author.addDimension(left, outline->getCurveElem(3), {1, 0, 0}, outline, true);
        ExtrusionElem::create(&familyDoc, outline, 0, 0.1);
        EXPECT_EQ(author.addType("Narrow", {{width, 2.0}}), Err_Success);
        EXPECT_EQ(author.addType("Wide", {{width, 5.0}}), Err_Success);
    }
};

TEST_F(DrawnFurnitureTest, DrawnTypesHaveTheRightSizeAndPosition) {
    const auto types = load();
    for (const auto& [name, width] : std::map<std::string, double>{{"Narrow", 2}, {"Wide", 5}}) {
        ASSERT_TRUE(types.count(name));
        FamilyInstance* board = nullptr;
        const Err result = change(&project, [&] {
            XYZ at(10, 20, 0);
            board = FamilyInstance::create(&project, at.data(), types.at(name)->getId());
            project.addElement(board);
        });
        ASSERT_EQ(result, Err_Success);
        Outline box;
        ASSERT_TRUE(board->getBBox(&box));
        // For "Wide", x runs from 10 - 2.5 = 7.5 to 12.5. This would fail if the board grew to one
        // side only. Depth and thickness are the same for both types.
        EXPECT_TRUE(vecAlmostEqual(box.getMin(), XYZ(10 - width / 2, 20, 0))) << name;
        EXPECT_TRUE(vecAlmostEqual(box.getMax(), XYZ(10 + width / 2, 21, 0.1))) << name;
    }
}

}  // namespace
