// A row of walls, and one of groups with a window in each of them.
#include "Gathra/ElementGroup.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/Opening.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/Instances/FurnishedProject.h"

#include <functional>

namespace {

struct RowsWithGroupsTest : FurnishedProject {
    VWall* wall = nullptr;
    ElementGroup* group = nullptr;
    BaseArray *walls = nullptr, *row = nullptr;

    RowsWithGroupsTest() {
        const FamilySymbol *windows = addInsertFamily("Window", OST_Windows, {-0.5, 0, 1}, {0.5, 0, 2}),
                           *benches = addStretchedFamily("Bench", OST_Furniture);
        const Trf step = Trf::translation({0, 10, 0});
        change([&] {
            wall = addWall({0, 0, 0}, {8, 0, 0}, addLayers(0.3));
            walls = BaseArray::create(&doc, {wall->getId()}, step, 3);
        });
        change([&] {
            group = ElementGroup::create(
                &doc, {Drawing::place(windows, {3, 0, 0}, wall)->getId(), Drawing::place(benches, {2, 3, 0})->getId()},
                "Window and bench");
            row = BaseArray::create(&doc, {group->getId()}, step, 3);
        });
    }
    void expectPlaces(const XYZ& window, const XYZ& bench, double distance) const {
        for (int i = 0; i < 3; ++i) {
            const auto* own = doc.getElementAs<ElementGroup>(row->getMember(i)[0]);
            ASSERT_EQ(own->getMembers().size(), 2u);
            const XYZ way(0, i * distance, 0);
            expectAt(doc.getElementAs<FamilyInstance>(own->getMembers().begin()->second), window + way);
            expectAt(doc.getElementAs<FamilyInstance>(own->getMembers().rbegin()->second), bench + way);
        }
    }
};

TEST_F(RowsWithGroupsTest, WindowsStayInTheirWalls) {
    const auto move = [&](const kvo::Set<ElementId>& ids, const XYZ& way) {
        EXPECT_EQ(transformElements(&doc, ids, Trf::translation(way)), Err_Success);
    };
    const struct {
        const char* name;
        XYZ window, bench;
        double distance;
        std::function<void()> work;
    } changes[] = {
        {"wall moved",
         {3, 1, 0},
         {2, 3, 0},
         10,
         [&] {
             move({wall->getId()}, {0, 1, 0});
         }},
        {"group moved",
         {4, 0, 0},
         {3, 3, 0},
         10,
         [&] {
             move({group->getId()}, {1, 0, 0});
         }},
        {"both moved",
         {4, 1, 0},
         {3, 4, 0},
         10,
         [&] {
             move({wall->getId(), group->getId()}, {1, 1, 0});
         }},
        {"further apart",
         {3, 0, 0},
         {2, 3, 0},
         12,
         [&] {
             const DoubleParameterValue distance(12);
             EXPECT_EQ(walls->setParameterValue(ARRAY_DISTANCE, &distance), Err_Success);
             EXPECT_EQ(row->setParameterValue(ARRAY_DISTANCE, &distance), Err_Success);
         }},
    };
    for (const auto& [name, window, bench, distance, work] : changes) {
        SCOPED_TRACE(name);
        EXPECT_EQ(change(work), Err_Success);
        expectPlaces(window, bench, distance);
        EXPECT_TRUE(doc.getTransactions().undo());
        expectPlaces({3, 0, 0}, {2, 3, 0}, 10);
    }
}

TEST_F(RowsWithGroupsTest, GroupsAreNotRepeatedTogetherWithOtherElements) {
    const Arr<ElementId> both{wall->getId(), group->getId()};
    EXPECT_NE(change([&] {
                  EXPECT_FALSE(BaseArray::create(&doc, both, Trf::translation({10, 0, 0}), 2));
              }),
              Err_Success);
}

TEST_F(RowsWithGroupsTest, GroupsOfCopiesStayWhenTheFirstOneIsDissolved) {
    ElementGroup* lamps = nullptr;
    change([&] {
        const FamilySymbol* type = addStretchedFamily("Lamp", OST_LightingFixtures);
        lamps = ElementGroup::create(&doc, {Drawing::place(type, {20, 3, 0})->getId()}, "Lamp");
        group = ElementGroup::create(&doc, {Drawing::place(type, {22, 3, 0})->getId()}, "Other lamp");
        row = BaseArray::create(&doc, {lamps->getId(), group->getId()}, Trf::translation({0, 10, 0}), 3);
    });
    const ElementId second = row->getMember(1)[1], lamp = doc.getElementAs<ElementGroup>(second)->getMembers().at(1);
    EXPECT_EQ(change([&] { doc.deleteElementAndChildren(group->getId()); }), Err_Success);
    EXPECT_EQ(change([&] { transformElements(&doc, {lamps->getId()}, Trf::translation({0, 1, 0})); }), Err_Success);
    ASSERT_TRUE(doc.getElement(second));
    expectAt(doc.getElementAs<FamilyInstance>(lamp), {22, 13, 0});
    EXPECT_EQ(row->getMember(1).size(), 1);
    EXPECT_EQ(change([&] { doc.deleteElementAndChildren(lamps->getId()); }), Err_Success);
    EXPECT_TRUE(doc.getElement(second));
}

// They are in a group of their own.
TEST_F(RowsWithGroupsTest, GroupedHolesAreNotRepeatedWithTheirSlab) {
    ElementGroup* holes = nullptr;
    const auto count = [&] { return doc.getElementTable().getIds(Opening::s_GetARunTimeClass()).size(); };
    const size_t before = count();
    change([&] {
        const Floor* slab = addSlab({20, 0, 0}, {28, 5, 0}, addLayers(0.5), floor);
        const auto* hole = Opening::create(&doc, slab->getId(),
                                           addSketch(addSketchPlane(floor), {{21, 1, 0}, {22, 1, 0}, {22, 2, 0}}));
        holes = ElementGroup::create(&doc, {hole->getId()}, "Hole");
        BaseArray::create(&doc, {slab->getId()}, Trf::translation({0, 10, 0}), 3);
    });
    EXPECT_EQ(count(), before + 1);
    change([&] { BaseArray::create(&doc, {holes->getId()}, Trf::translation({0, 10, 0}), 3); });
    EXPECT_EQ(count(), before + 3);
}

}  // namespace
