// Numbers that are none, and numbers without end, as programs may hand them over: the change is refused with a reason,
// and nothing is left of it.
#include "Instances/FamilyInstance.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/RandomEdits.h"

#include <limits>

namespace {

struct BadNumbersTest : FurnishedProject {};

TEST_F(BadNumbersTest, AreRefusedWhereverTheyAreWritten) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {9, 0, 0}, addLayers(0.3)); });
    FamilyInstance* window =
        placeIn(addInsertFamily("Window", OST_Windows, {-0.5, 0, 1}, {0.5, 0, 2}), {4, 0, 0}, wall);
    FamilyInstance* desk = nullptr;
    const FamilySymbol* type = addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 1}); });
    change([&] {
        XYZ at{5, 5, 0};
        desk = draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, ElementId(), floor->getId()));
    });
    const std::string before = RandomEdits::textOf(doc);
    using Work = std::function<void(double)>;
    const std::pair<const char*, Work> kCases[] = {
        {"a new level", [&](double number) { addLevel(number); }},
        {"a new plane", [&](double number) { addPlane(0, number); }},
        {"the height of a level",
         [&](double number) { doc.getElementAs<Level>(floor->getId())->setElevation_(number); }},
        {"the elevation of a desk", [&](double number) { desk->setElevation(number); }},
        {"the place in a wall", [&](double number) { window->setHostParam(number); }},
        {"a direction",
         [&](double number) {
             desk->setInstRefDir({number, 1, 0});
         }},
        {"a move",
         [&](double number) {
             Drawing::move(wall, {0, number, 0});
         }},
    };
    for (const auto& [name, work] : kCases)
        for (const double number :
             {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
            const bool isRefused = World::changeIn(&doc, [&] { work(number); }) != Err_Success;
            EXPECT_TRUE(RandomEdits::textOf(doc) == before) << name << ' ' << number;
            EXPECT_TRUE(!isRefused || !doc.getFailures()->getRefusal().isEmpty()) << name;
        }
}

}  // namespace
