// A floor of joists between girders, drawn, changed and taken apart as one thing.
#include "Kernova/Curves/CurveDriver.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "Trussel/BeamSystem.h"
#include "tests/Positioning/FramingWorld.h"

namespace {

// Girders from (0, 0, 10) and (0, 6, 10), twelve long; joists at x = 2, 5 and 8.
struct JoistsTest : FramingWorld {
    Drawing building{&project};
    Level* level = nullptr;
    BeamSystem* floor = nullptr;
    const FamilyInstance* girders[2] = {};

    JoistsTest() {
        change([&] { level = building.addLevel(10); });
        for (int i : {0, 1})
            girders[i] = draw(new GLine({0, 6.0 * i, 10}, {12, 6.0 * i, 10}));
        change([&] {
            floor = BeamSystem::create(&project, type->getId(), level->getId(), {2, 0, 0}, {8, 6, 0}, {0, 1, 0}, 3);
        });
    }
    static std::string describe(ADocument* doc, const BeamSystem* floor) {
        std::string text;
        for (const auto& [number, id] : floor->getMembers())
            if (const auto* joist = doc->getElementAs<FamilyInstance>(id)) {
                char line[60];
                std::snprintf(line, sizeof line, "%.2f:%.2f ", joist->getCurveDriver()->getStart().x, volumeOf(joist));
                text += line;
            } else {
                text += "- ";
            }
        return text;
    }
    // Done, undone, done again, saved and reopened.
    template <class Work>
    void edit(const std::string& expected, Work work) {
        const std::string before = describe(&project, floor);
        change(work);
        EXPECT_EQ(describe(&project, floor), expected);
        const ElementId id = floor->getId();
        ASSERT_TRUE(project.getTransactions().undo());
        floor = project.getElementAs<BeamSystem>(id);
        EXPECT_EQ(describe(&project, floor), before);
        ASSERT_TRUE(project.getTransactions().redo());
        floor = project.getElementAs<BeamSystem>(id);
        EXPECT_EQ(describe(&project, floor), expected);
        const Owner<ADocument> opened = reopen();
        EXPECT_EQ(describe(opened.get(), opened->getElementAs<BeamSystem>(id)), expected);
    }
    void shift(ElementId id, const XYZ& way) {
        EXPECT_EQ(transformElements(&project, {id}, Trf::translation(way)), Err_Success);
    }
    ElementId joist(int number) const { return floor->getMembers().at(number); }
};

TEST_F(JoistsTest, JoistsFollowTheirFloorAndTheirGirders) {
    ASSERT_TRUE(floor);
    EXPECT_EQ(describe(&project, floor), "2.00:2.75 5.00:2.75 8.00:2.75 ");
    edit("2.00:3.25 5.00:3.25 8.00:3.25 ", [&] { shift(girders[1]->getId(), {0, 1, 0}); });
    const ElementId middle = joist(1);
    EXPECT_EQ(
        World::changeIn(
            &project,
            [&] {
                EXPECT_EQ(transformElements(&project, {middle}, Trf::translation({0.5, 0, 0})), Err_NotApplicable);
            }),
        Err_Success);
    edit("2.00:3.25 5.50:3.25 8.00:3.25 ", [&] {
        lockElement(&project, middle, false);
        shift(middle, {0.5, 0, 0});
    });
    edit("3.00:3.25 5.50:3.25 9.00:3.25 ", [&] { shift(floor->getId(), {1, 0, 0}); });
    edit("3.00:3.25 6.00:3.25 9.00:3.25 ", [&] { lockElement(&project, middle, true); });
}

}  // namespace
