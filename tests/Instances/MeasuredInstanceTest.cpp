// Dimensions hold on to the sides of a component.
#include "Instances/FamilyInstance.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/Regeneration/LoadedBoard.h"

namespace {

// A cupboard, drawn about its middle, 1 wide, at x = 4.
struct MeasuredInstanceTest : ProjectWithFamily {
    FamilySymbol* type = nullptr;
    RefPlane* wall = nullptr;
    FamilyInstance* cupboard = nullptr;
    LinearConstraint* dimension = nullptr;

    MeasuredInstanceTest() {
        change([&] {
            table->addUserParam(FURNITURE_WIDTH, 1.0);
            RefPlane* middle = addPlane(0, 0, "Middle");
            RefPlane* sides[] = {addPlane(0, -0.5, "Left"), addPlane(0, 0.5, "Right")};
            sides[0]->setReferenceName(FamilyPredefRef::Left);
            sides[1]->setReferenceName(FamilyPredefRef::Right);
            label(sides[0], sides[1], FURNITURE_WIDTH);
            LinearConstraint::create(&doc, {refTo(sides[0]), refTo(middle), refTo(sides[1])}, {1, 0, 0}, {0, 0, 1})
                ->setSegsEqual(true);
        });
        change([&] {
            load("Cupboard");
            type = addType("One", 1.0);
        });
        change([&] {
            wall = addPlane(0, 0);
            XYZ at(4, 0, 0);
            cupboard =
                draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, ElementId(), addLevel(0)->getId()));
        });
        change([&] {
            const GeomRef left(cupboard->getId(), type->getRefFaceId(0), true);
            dimension = LinearConstraint::create(&doc, {refTo(wall), left}, {1, 0, 0}, {0, 0, 1});
        });
    }
};

TEST_F(MeasuredInstanceTest, ADimensionFollowsTheSideOfACupboard) {
    ASSERT_NE(type->getRefFaceId(0), -1);
    ASSERT_TRUE(dimension);
    EXPECT_NEAR(valueOf(dimension), 3.5, 1e-9);
    change([&] { setWidth(type, 2.0); });
    EXPECT_NEAR(valueOf(dimension), 3, 1e-9);
    const XYZ step(1, 0, 0);
    change([&] { cupboard->move(step.data(), nullptr); });
    EXPECT_NEAR(valueOf(dimension), 4, 1e-9);

    const Owner<ADocument> again = reopen();
    changeIn(again.get(), [&] { again->getElementAs<FamilyInstance>(cupboard->getId())->move(step.data(), nullptr); });
    EXPECT_NEAR(valueOf(again->getElementAs<LinearConstraint>(dimension->getId())), 5, 1e-9);
    ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
    EXPECT_NEAR(valueOf(dimension), 3.5, 1e-9);
}

}  // namespace
