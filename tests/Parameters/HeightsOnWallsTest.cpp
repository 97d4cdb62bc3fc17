// Height parameters of components on walls, and the positions that result from changing them.
#include "Ostrel/Outline.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/ElementNames.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/Instances/FurnishedProject.h"

namespace {

// Whether or not the family uses the category's parameter for the height of its opening.
TEST_F(FurnishedProject, HeadHeightPositionsDoorsAndWindows) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {20, 0, 0}, addLayers(0.3), 9); });
    // An invalid id stands for a family without the category's height parameter. Its opening is
    // just as high, but the height has to be found in another way.
    const struct {
        ElementId category, height;
        const char* name;
    } rows[] = {{OST_Doors, DOOR_HEIGHT, "Door"},
                {OST_Doors, ElementId(), "Plain door"},
                {OST_Windows, WINDOW_HEIGHT, "Window"},
                {OST_Windows, ElementId(), "Plain window"}};
    double x = 0;
    for (const auto& [category, height, name] : rows) {
        // The block reaches from 0 to 2, so both kinds of family have a height of 2.
        FamilySymbol* type = addInsertFamily(name, category, {-0.5, 0, 0}, {0.5, 0, 2});
        const DoubleParameterValue two(2), eight(8);
        if (height.isValid())
            change([&] { EXPECT_EQ(type->setParameterValue(height, &two), Err_Success) << name; });
        // Moves on by 4 for each row, to 4, 8, 12 and 16, so the inserts don't overlap. Placed at
        // height 1, the head is at 1 + 2 = 3.
        FamilyInstance* insert = placeIn(type, {x += 4, 0, 1}, wall);
        EXPECT_DOUBLE_EQ(insert->getParameterValue(INSTANCE_HEAD_HEIGHT_PARAM)->asDouble(), 3) << name;
        // Asks for the position of the head, so the top of the insert's box has to end up at 8.
        change([&] { EXPECT_EQ(insert->setParameterValue(INSTANCE_HEAD_HEIGHT_PARAM, &eight), Err_Success); });
        Outline box;
        EXPECT_TRUE(insert->getBBox(&box));
        EXPECT_NEAR(box.getMax().z, 8, 1e-9) << name;
    }
}

// On both sides of a straight wall, and on a round wall, whose face isn't planar.
TEST_F(FurnishedProject, ElevationMovesALampOnItsWall) {
    VWall *straight = nullptr, *round = nullptr;
    change([&] {
        straight = addWall({0, 0, 0}, {20, 0, 0}, addLayers(0.5));
        // An arc of radius 8 around (0, 9), from angle 0 to 1.
        round = makeNewWall(WallClass::Basic, &doc, GArc({0, 9, 0}, {1, 0, 0}, {0, 1, 0}, 8, 0, 1), addLayers(0.5),
                            floor->getId(), 3);
    });
    FamilySymbol* type = addSocketFamily();
    // Makes the elevation editable. The same family without this line is used for the sign below,
    // where the elevation is refused.
    change([&] { type->getSymbolFamily()->addDummyRefTypeId(FamHost::WorkPlane); });
    // Points on the wall faces at height 1. The straight wall is 0.5 thick, so its faces are 0.25
    // from its line on either side. The inner face of the round wall has a radius of 8 - 0.25 =
    // 7.75, and the point is at its middle angle, 0.5.
    const std::pair<VWall*, XYZ> rows[] = {{straight, {3, 0.25, 1}},
                                           {straight, {3, -0.25, 1}},
                                           {round, {7.75 * std::cos(0.5), 9 + 7.75 * std::sin(0.5), 1}}};
    for (const auto& [wall, at] : rows) {
        FamilyInstance* lamp = nullptr;
        change([&] { lamp = asKindOf<FamilyInstance>(Drawing::place(type, at, wall)); });
        // Everything below uses the lamp, so a failed placement ends the test here and prints the
        // reason.
        ASSERT_TRUE(lamp) << reason;
        expectAt(lamp, at);
        EXPECT_EQ(lamp->getParameterValue(INSTANCE_FREE_HOST_PARAM)->asString(), getShortDescriptiveName(wall));
        EXPECT_DOUBLE_EQ(lamp->getParameterValue(INSTANCE_ELEVATION_PARAM)->asDouble(), 1);
        EXPECT_TRUE(lamp->isParameterModifiable(INSTANCE_ELEVATION_PARAM));
        const DoubleParameterValue two(2);
        EXPECT_EQ(change([&] { lamp->setParameterValue(INSTANCE_ELEVATION_PARAM, &two); }), Err_Success);
        // Going from 1 to 2 may change the height only. On the round wall, any sideways shift
        // would take the lamp off the face.
        expectAt(lamp, at + XYZ(0, 0, 1));
    }
}

// Face-based components only show their distance from the face.
TEST_F(FurnishedProject, FaceBasedSignShowsOnlyItsOffset) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {20, 0, 0}, addLayers(0.5)); });
    FamilyInstance* sign = nullptr;
    FamilySymbol* type = addSocketFamily();
    // The same point as in the first row of the lamp test, so the different result comes from the
    // family and not from the position.
    change([&] { sign = asKindOf<FamilyInstance>(Drawing::place(type, {3, 0.25, 1}, wall)); });
    ASSERT_TRUE(sign) << reason;
    Arr<ElementId> listed;
    sign->publicListParams(&listed);
    EXPECT_FALSE(listed.contains(INSTANCE_ELEVATION_PARAM));
    EXPECT_TRUE(listed.contains(INSTANCE_FREE_HOST_OFFSET_PARAM));
    EXPECT_FALSE(sign->isParameterModifiable(INSTANCE_ELEVATION_PARAM));
    const DoubleParameterValue two(2);
    // A parameter that isn't listed can still be set by its id, so the call itself must refuse it
    // and leave the sign at height 1.
    change([&] { EXPECT_EQ(sign->setParameterValue(INSTANCE_ELEVATION_PARAM, &two), Err_NotApplicable); });
    expectAt(sign, {3, 0.25, 1});
}

}  // namespace
