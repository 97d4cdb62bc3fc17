// NaN and infinite numbers passed in by programs: the change is refused with a reason, and nothing is left behind.
#include "Instances/FamilyInstance.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/RandomEdits.h"

#include <limits>

namespace {

// Feeds NaN and infinity to functions that create, place or move things and checks that the
// document's text is the same afterwards. A table holds one small function per case, which returns
// true if the call itself answered with an error and false if the refusal is left to the end of
// the transaction. One loop runs the whole table with both numbers on the same document.
struct BadNumbersTest : FurnishedProject {};

TEST_F(BadNumbersTest, NonFiniteNumbersAreRefusedEverywhere) {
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
    // Taken once for all cases. Nothing is restored between them, so something left behind by one
    // case would also show in those after it.
    const std::string before = RandomEdits::textOf(doc);
    // Some functions return an error themselves. For the others, the whole transaction is refused.
    const std::pair<const char*, std::function<bool(double)>> kCases[] = {
        {"a new level", [&](double number) { return !addLevel(number) && !reason.isEmpty(); }},
        {"a new plane", [&](double number) { return !addPlane(0, number) && !reason.isEmpty(); }},
        {"the height of a level", [&](double number) { return floor->setElevation_(number) != Err_Success; }},
        {"the elevation of a desk",
         [&](double number) {
             // This setter gives no answer that could be checked, so the case returns false and
             // relies on the refusal of the transaction.
             desk->setElevation(number);
             return false;
         }},
        {"the place in a wall",
         [&](double number) {
             window->setHostParam(number);
             return false;
         }},
        {"a direction",
         [&](double number) {
             // One bad component is enough to spoil the direction, though the others are ordinary.
             desk->setInstRefDir({number, 1, 0});
             return false;
         }},
        {"a move",
         [&](double number) {
             return Drawing::move(wall, {0, number, 0}) != Err_Success;
         }},
    };
    for (const auto& [name, work] : kCases)
        for (const double number :
             {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}) {
            bool isAnswered = false;
            const Err commit = World::changeIn(&doc, [&] { isAnswered = work(number); });
            EXPECT_TRUE(RandomEdits::textOf(doc) == before) << name << ' ' << number;
            // Exactly one of the two must hold: either the function answered, or the transaction
            // failed and gave a reason. A failure without a reason leaves both sides false and is
            // caught here too.
            EXPECT_NE(isAnswered, commit && !doc.getFailures()->getRefusal().isEmpty()) << name << ' ' << number;
        }
}

}  // namespace
