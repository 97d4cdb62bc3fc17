// Rows turn with the wall that carries their members.
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Drawing.h"
#include "Pictal/GArc.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/OldDocument.h"

#include <cmath>
#include <functional>

namespace {

// Three windows, 4 apart.
struct RowsOnWallsTest : FurnishedProject {
    // The row starts on wall, which runs along x. The other one, across, runs along y at x = 40,
    // so a window that changes to it also gets a new direction.
    VWall *wall = nullptr, *across = nullptr;
    ElementId row;

    RowsOnWallsTest() {
        const FamilySymbol* windows = addInsertFamily("Window", OST_Windows, {-0.5, 0, 1}, {0.5, 0, 2});
        change([&] {
            const ElementId layers = addLayers(0.5);
            wall = addWall({0, 0, 0}, {20, 0, 0}, layers);
            across = addWall({40, 0, 0}, {40, 20, 0}, layers);
        });
        change([&] {
            // The windows stand at x = 3, 7 and 11, all on the wall that ends at x = 20.
            row = BaseArray::create(&doc, {Drawing::place(windows, {3, 0, 0}, wall)->getId()},
                                    Trf::translation({4, 0, 0}), 3)
                      ->getId();
        });
    }
    // The curve is handed over to an Owner here, so callers pass one fresh from new and don't keep
    // it.
    static void setLine(VWall* wall, GCurve* curve) {
        EXPECT_EQ(wall->getCurveDriverForWrite()->setCurve(wall, Owner<GCurve>(curve), true, true), Err_Success);
    }
    // Compares the stored step as well as the real places of the windows, since either could be
    // updated without the other. The places are measured from the first window, so a case doesn't
    // have to say where the row itself ends up.
    void expectStep(const ADocument& in, const XYZ& step, const char* when) const {
        const auto* array = in.getElementAs<BaseArray>(row);
        const auto getPlace = [&](int i) {
            return in.getElementAs<FamilyInstance>(array->getMember(i)[0])->getTrf().getOrigin();
        };
        EXPECT_LT(vecDist(array->getStep().getOrigin(), step), 1e-6) << when;
        for (const int i : {1, 2})
            EXPECT_LT(vecDist(getPlace(i), getPlace(0) + i * step), 1e-6) << when << ", " << i;
    }
};

TEST_F(RowsOnWallsTest, ARowTurnsWithItsWall) {
    const GLine axis({0, 0, 0}, {0, 0, 1});
    const struct {
        const char* name;
        XYZ step;
        std::function<void()> work;
    } changes[] = {
        {"rotated", {0, 4, 0}, [&] { rotateElements(&doc, {wall->getId()}, axis, M_PI / 2); }},
        {"mirrored",
         {-4, 0, 0},
         [&] {
             // The mirror plane is perpendicular to x, so the step changes its sign but not its
             // length.
             mirrorElements(&doc, {wall->getId()}, Plane({1, 0, 0}, {-10, 0, 0}));
         }},
        {"end dragged",
         {3.2, 2.4, 0},
         [&] {
             // The new wall is 25 long with the direction (0.8, 0.6), and 4 times that is (3.2,
             // 2.4). The distance between the windows stays the same although the wall gets
             // longer.
             setLine(wall, new GLine({0, 0, 0}, {20, 15, 0}));
         }},
        {"first window moved to another wall",
         {0, 4, 0},
         [&] {
             // No wall moves in this case. The other windows have to follow the first one to a
             // wall along y, so the step turns as well.
             const ElementId first = doc.getElementAs<BaseArray>(row)->getMember(0)[0];
             doc.getElementAs<FamilyInstance>(first)->changeHost(across->getId(), 3);
         }},
    };
    // Undoing after each case gives the next one the original row, so the cases don't depend on
    // their order.
    for (const auto& [name, step, work] : changes) {
        EXPECT_EQ(change(work), Err_Success) << name;
        expectStep(doc, step, name);
        EXPECT_TRUE(doc.getTransactions().undo());
        expectStep(doc, {4, 0, 0}, "undone");
    }
}

TEST_F(RowsOnWallsTest, ARowStaysStraightWhenItsWallBecomesCurved) {
    // Half the chord is 10, and 20² - 10² = 300. With this centre and 30 degrees to either side,
    // the arc ends at (0, 0) and (20, 0), exactly where the straight wall did.
    const double toSide = std::sqrt(300);  // the radius is 20
    change([&] { EXPECT_EQ(doc.getElementAs<BaseArray>(row)->setCount(2), Err_Success); });
    change([&] { setLine(wall, new GArc({10, -toSide, 0}, {0, 1, 0}, {1, 0, 0}, 20, -M_PI / 6, M_PI / 6)); });
    EXPECT_TRUE(vecAlmostEqual(doc.getElementAs<BaseArray>(row)->getStep().getOrigin(), {4, 0, 0}));
}

TEST_F(RowsOnWallsTest, AWindowStaysInAWallThatWasChosenForIt) {
    const auto getWindow = [&](int i) {
        return doc.getElementAs<FamilyInstance>(doc.getElementAs<BaseArray>(row)->getMember(i)[0]);
    };
    // The last window gets its own wall, 10 from the start of it. Moving the first window
    // afterwards takes the second from x = 7 to 8, but must not bring the last one back into the
    // row's wall at x = 12.
    change([&] { getWindow(2)->changeHost(across->getId(), 10); });
    change([&] { transformElements(&doc, {getWindow(0)->getId()}, Trf::translation({1, 0, 0})); });
    expectAt(getWindow(1), {8, 0, 0});
    expectAt(getWindow(2), {40, 10, 0});
}

// Older files don't contain the wall's position.
TEST_F(RowsOnWallsTest, ARowFromAnOldFileTurnsWithItsWall) {
    OldDocument file(doc, OldDocument::kLastNumber);
    // With -1 in place of the wall's id, the opened row can't read from this field which wall it
    // is on.
    file.rewrite(row, "\"m_carrierId\":" + std::to_string(wall->getId().getInt()), "\"m_carrierId\":-1");
    ADocument* opened = file.open();
    ASSERT_TRUE(opened);
    World::changeIn(opened, [&] { rotateElements(opened, {wall->getId()}, GLine({0, 0, 0}, {0, 0, 1}), M_PI / 2); });
    expectStep(*opened, {0, 4, 0}, "opened");
}

TEST_F(RowsOnWallsTest, SocketsBelongToTheWallWhereTheyAre) {
    const FamilySymbol* sockets = addSocketFamily();
    VWall* next = nullptr;
    BaseArray* along = nullptr;
    // This wall begins 1 after the end of the first one, so a longer row can reach it.
    change([&] { next = addWall({21, 0, 0}, {60, 0, 0}, wall->getTypeId()); });
    change([&] {
        along = BaseArray::create(&doc, {Drawing::place(sockets, {2, 0.25, 1}, wall)->getId()},
                                  Trf::translation({7, 0, 0}), 3);
    });
    const DoubleParameterValue distance(15);
    // The sockets go from x = 2, 9 and 16 to x = 2, 17 and 32. The second is still on the first
    // wall, and the third is past x = 21 and so on the next one.
    change([&] { along->setParameterValue(ARRAY_DISTANCE, &distance); });
    // Moving the second wall shows which sockets it carries: the one at x = 32 goes along to y =
    // 1.25, and the one at x = 17 stays at 0.25.
    change([&] { transformElements(&doc, {next->getId()}, Trf::translation({0, 1, 0})); });
    for (const auto& [i, place] : {std::pair(1, XYZ(17, 0.25, 1)), {2, {32, 1.25, 1}}})
        expectAt(doc.getElementAs<FamilyInstance>(along->getMember(i)[0]), place);
}

}  // namespace
