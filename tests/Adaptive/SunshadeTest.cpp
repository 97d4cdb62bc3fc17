// Panels that hang on points of their own bend with them.
#include "tests/Adaptive/PanelProject.h"

namespace {

struct SunshadeTest : PanelProject {
    FamilySymbol* type = loadPanel("Sunshade", kSquare);
};

TEST_F(SunshadeTest, ASunshadeBendsWithItsCorners) {
    const FamilyInstance* shade = place(type);
    ASSERT_TRUE(shade);
    EXPECT_EQ(doc.getElementTable().getIds(PointElement::s_GetARunTimeClass()).size(), 5u);
    EXPECT_NEAR(volumeOfAll(shade), 1.6, 1e-6);

    EXPECT_EQ(moveCorner(shade, 3, {6, 7, 0}), Err_Success);
    EXPECT_NEAR(volumeOfAll(shade), 2.6, 1e-6);

    EXPECT_EQ(moveCorner(shade, 3, {4, 4, 0}), Err_Success);
    EXPECT_EQ(change([&] {
                  corner(shade, 2)->setPosition({4, 0, 1});
                  corner(shade, 4)->setPosition({0, 4, 1});
              }),
              Err_Success);
    EXPECT_NEAR(volumeOfAll(shade), 1.6, 1e-6);
    expectHeights(shade, 0, 1.1);
    EXPECT_TRUE(shade->getTrf().isEqual(Trf::translation({0, 0, 0.5}), 1e-9));
}

}  // namespace
