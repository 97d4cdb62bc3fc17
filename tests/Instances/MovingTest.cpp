// Components are moved, turned and mirrored by themselves, with what they stand in, and undone.
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/HeightHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Family/FamilyWorld.h"
#include "tests/Instances/SamePlaces.h"

#include <gtest/gtest.h>

#include <cmath>

namespace {

// A wall from (0, 0) to (8, 0) with a window at (3, 0), and a table at (2, 4).
struct MovingTest : testing::Test, FamilyWorld {
    Family* tables = nullptr;
    Level* level = nullptr;
    VWall* wall = nullptr;
    FamilyInstance *window = nullptr, *table = nullptr;

    // The types, level and wall are made in a first change and the instances in a second, which
    // needs the types and the wall to be there already.
    MovingTest() {
        FamilySymbol *windowType = nullptr, *tableType = nullptr;
        change([&] {
            family->setFamilyCategoryId(OST_Windows);
            family->addDummyRefTypeId(FamHost::Wall);
            tables = add(new Family(&doc));
            tables->setName("Table");
            tables->setFamilyCategoryId(OST_Furniture);
            level = Level::create(&doc, ElementId(), ElementId(), {0, 1, 0}, {0, 0, 0}, {1, 0, 0}, "Level", 0.0, false);
            const ElementId wallType = add(new BasicWallType(&doc, 0.3, WallFunction::Exterior))->getId();
            family->addDummyRefId(wallType, ElementId());
            wall = makeNewWall(WallClass::Basic, &doc, GLine(XYZ(0, 0, 0), XYZ(8, 0, 0)), wallType, level->getId(), 3.0);
            windowType = add(family->createSymbol());
            // The window type gets a reference to the wall type, matching the one added to its
            // family above.
            windowType->getRefsForWrite()->append(new FamilyElemRef(wallType));
            tableType = add(tables->createSymbol());
        });
        change([&] {
            window = place(windowType, {3, 0, 0}, wall->getId());
            table = place(tableType, {2, 4, 0}, ElementId());
        });
    }
    // Must be called inside a change. An invalid host, as for the table, leaves the instance
    // standing free on the level.
    FamilyInstance* place(const FamilySymbol* type, XYZ at, ElementId host) {
        auto* instance = FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, host, level->getId());
        doc.addElement(instance);
        return instance;
    }
    // Holds the window as well as the wall it stands in, so moving this set could reach the window
    // twice.
    kvo::Set<ElementId> all() const { return {wall->getId(), window->getId(), table->getId()}; }
    static XYZ at(const FamilyInstance* instance) { return instance->getTrf().getOrigin(); }
};

TEST_F(MovingTest, ARoomIsTurnedAndMovedWithAllThatStandsInIt) {
    // A quarter turn about the z axis takes (x, y) to (-y, x): the window goes from (3, 0) to (0,
    // 3) and the table from (2, 4) to (-4, 2). The x axes turn along.
    change([&] { EXPECT_EQ(rotateElements(&doc, all(), GLine(XYZ(0, 0, 0), XYZ(0, 0, 1)), M_PI / 2), Err_Success); });
    EXPECT_TRUE(vecAlmostEqual(at(window), XYZ(0, 3, 0)));
    EXPECT_TRUE(vecAlmostEqual(at(table), XYZ(-4, 2, 0)));
    EXPECT_TRUE(vecAlmostEqual(window->getTrf().getX(), XYZ(0, 1, 0)));
    EXPECT_TRUE(vecAlmostEqual(table->getTrf().getX(), XYZ(0, 1, 0)));
    change([&] { EXPECT_EQ(transformElements(&doc, all(), Trf::translation({10, 0, 0})), Err_Success); });
    // The window has moved by 10 and not by 20, though both it and its wall were in the set.
    EXPECT_TRUE(vecAlmostEqual(at(window), XYZ(10, 3, 0)));
    EXPECT_TRUE(vecAlmostEqual(at(table), XYZ(6, 2, 0)));
    ASSERT_TRUE(undo() && undo());
    EXPECT_TRUE(vecAlmostEqual(at(window), XYZ(3, 0, 0)));
    EXPECT_TRUE(vecAlmostEqual(at(table), XYZ(2, 4, 0)));
}

TEST_F(MovingTest, AWindowSlidesAlongItsWall) {
    // A step that isn't a number is refused before it can reach the window's position.
    change([&] { EXPECT_EQ(window->move(XYZ(std::nan(""), 0, 0).data(), nullptr), Err_InvalidInput); });
    Arr<Atom> atoms;
    const XYZ step(2, 5, 0.5);
    // With a list for atoms, move only reports what would be affected and leaves the window in
    // place. That is why it can be called outside a change; the real move below passes null.
    EXPECT_EQ(window->move(step.data(), &atoms), Err_Success);
    EXPECT_FALSE(atoms.empty());
    EXPECT_TRUE(vecAlmostEqual(at(window), XYZ(3, 0, 0))) << "it was only asked";
    change([&] { window->move(step.data(), nullptr); });
    // The wall runs along x, so of the step (2, 5, 0.5) the 5 across the wall is dropped, while
    // the parts along it and upwards count.
    EXPECT_TRUE(vecAlmostEqual(at(window), XYZ(5, 0, 0.5)));
    expectSamePlacesInFile(doc);
    ASSERT_TRUE(undo());
    EXPECT_TRUE(vecAlmostEqual(at(window), XYZ(3, 0, 0)));
}

// From the x axis towards the y axis: an eighth of the circle.
TEST_F(MovingTest, AWindowGoesRoundWithItsWall) {
    FamilyInstance* inRound = nullptr;
    change([&] {
        // The arc has radius 10 and runs from -1 to 3 radians, so it covers both the window's
        // first place at angle 0 and its last at a quarter of pi.
        const VWall* round = makeNewWall(WallClass::Basic, &doc, GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, -1, 3),
                                         wall->getTypeId(), level->getId(), 3.0);
        inRound = place(window->getComputedSymbol(), {10, 0, 1}, round->getId());
    });
    // At angle 0 the direction away from the centre is the x axis. The value is 1 or -1, depending
    // on which side the window faces, and must be the same after the move.
    const double outwards = vecDot(inRound->getTrf().getY(), {1, 0, 0});
    // The step leads to (10, 10), which lies off the wall. The window lands on the arc in that
    // direction, at 10 / sqrt(2) in x and y, and keeps its height of 1.
    const XYZ step(0, 10, 0);
    change([&] { inRound->move(step.data(), nullptr); });
    const double r = 10 / std::sqrt(2.0);
    EXPECT_TRUE(vecAlmostEqual(at(inRound), XYZ(r, r, 1)));
    // Compared with the new outward direction, as the window has to turn with the wall and not
    // just shift.
    EXPECT_NEAR(vecDot(inRound->getTrf().getY(), XYZ(r, r, 0).unit()), outwards, 1e-9);
    EXPECT_NEAR(std::abs(outwards), 1, 1e-9);
    expectSamePlacesInFile(doc);
}

TEST_F(MovingTest, WhatIsMirroredTwiceIsAsItWas) {
    const Plane middle(XYZ(1, 0, 0), XYZ(6, 0, 0));
    const Trf before = table->getTrf();
    const kvo::Set<ElementId> ids{table->getId()};
    const auto mirror = [&] { EXPECT_EQ(mirrorElements(&doc, ids, middle), Err_Success); };
    change(mirror);
    // The first mirroring is undone before the real checks, to see that a reference point set by
    // it doesn't stay behind.
    ASSERT_TRUE(undo());
    EXPECT_FALSE(table->getRefPnt()) << "as before it was first mirrored";
    change(mirror);
    // Mirroring at x = 6 takes x to 12 - x: 2 becomes 10, and the second time 10 becomes 2 again.
    EXPECT_TRUE(vecAlmostEqual(at(table), XYZ(10, 4, 0)));
    EXPECT_TRUE(table->isMirrored());
    change(mirror);
    EXPECT_TRUE(vecAlmostEqual(at(table), XYZ(2, 4, 0)));
    EXPECT_TRUE(vecAlmostEqual(table->getTrf().getX(), before.getX()));
    EXPECT_FALSE(table->isMirrored());
    // A failed change must leave no undo step, so the count is taken just before it.
    const int steps = numUndoSteps();
    EXPECT_NE(change([&] { mirrorElements(&doc, {window->getId()}, middle); }), Err_Success) << "its wall stays";
    EXPECT_EQ(numUndoSteps(), steps);
}

TEST_F(MovingTest, AnInstanceKeepsItsHeightOnAnotherLevel) {
    Level* upper = nullptr;
    change([&] {
        upper = Level::create(&doc, ElementId(), ElementId(), {0, 1, 0}, {0, 0, 3}, {1, 0, 3}, "Upper", 3.0, false);
    });
    const Owner<HeightHelper> heights = HeightHelper::createHelper(table);
    ASSERT_TRUE(heights);
    EXPECT_EQ(heights->getNumLevels(), 1);
    // Changing the level through the helper keeps the table where it is in space. Its height is
    // then counted from the upper level: 0 - 3 = -3.
    change([&] { EXPECT_EQ(heights->setLevelId(&doc, 0, upper->getId()), Err_Success); });
    EXPECT_TRUE(vecAlmostEqual(at(table), XYZ(2, 4, 0)));
    EXPECT_DOUBLE_EQ(table->getHeightAboveLevel(), -3.0);
    const ElementIdParameterValue ground(level->getId());
    // Setting the level as a parameter works the other way round: the height of -3 is kept and now
    // counts from the lower level at 0, so the table ends at z = -3.
    change([&] { EXPECT_EQ(table->setParameterValue(FAMILY_LEVEL_PARAM, &ground), Err_Success); });
    EXPECT_TRUE(vecAlmostEqual(at(table), XYZ(2, 4, -3))) << "the parameter keeps what it is above its level";
}

}  // namespace
