// If two walls overlap, quantities count the shared volume twice. A warning appears once.
#include "Kernova/Curves/AutoJoin.h"
#include "Pictal/GArc.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CompoundStructure.h"
#include "Wallix/VWall.h"
#include "tests/Kernova/World.h"

namespace {

// Walls are 0.5 thick and 10 high, as far as the two levels are apart, so walls on the two floors
// touch without overlapping.
struct OverlappingWallsTest : World {
    ElementId type;
    Level *floor = nullptr, *upper = nullptr;
    OverlappingWallsTest() {
        change([&] {
            type = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
            floor = addLevel(0), upper = addLevel(10);
        });
    }
    VWall* addWall(const GCurve& curve, const Level* level = nullptr) {
        return makeNewWall(WallClass::Basic, &doc, curve, type, (level ? level : floor)->getId(), 10);
    }
    // True only if the work leads to exactly one message about an overlap, naming two elements.
    // Earlier messages are cleared first, so they do not count. The tests therefore arrange for a
    // single new pair to overlap at a time.
    template <class Work>
    bool isToldAfter(Work work) {
        doc.getFailures()->clearShown();
        EXPECT_EQ(change(work), Err_Success);
        const auto& shown = doc.getFailures()->getShown();
        return shown.size() == 1 && shown[0].text.contains("overlap, so") && shown[0].elements.size() == 2;
    }
    // Round the origin, starting from the x axis.
    static GArc makeArc(double radius, double from, double to) {
        return GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, radius, from, to);
    }
};

TEST_F(OverlappingWallsTest, DrawingAWallOverAnotherWarns) {
    change([&] {
        addWall(GLine({0, 0, 0}, {20, 0, 0}));
        addWall(makeArc(50, 0, 1.5));
    });
    // A wall reaches 0.25 to each side of its curve. At y = 0.3 it starts at 0.05, inside the
    // first wall, while at 0.5 it starts at 0.25, right at its side. The wall at x = 20.1 reaches
    // 0.15 into the end of the first one, and no warning is expected for that. The arc of radius
    // 50.2 shares the angles 1.4 to 1.5 with the drawn arc; the last one begins where that arc
    // ends.
    const struct {
        Owner<GCurve> curve;
        bool isOnUpper, isTold;
    } cases[] = {{GLine({27, 0, 0}, {17, 0, 0}).copy(), false, true},
                 {GLine({5, 0.3, 0}, {9, 0.3, 0}).copy(), false, true},
                 {GLine({5, 0.5, 0}, {9, 0.5, 0}).copy(), false, false},  // touches the side
                 {GLine({27, 0, 0}, {20, 0, 0}).copy(), false, false},    // continues the wall
                 {GLine({7, -5, 0}, {7, 5, 0}).copy(), false, true},      // crosses the wall
                 {GLine({3, -4, 0}, {9, 0.4, 0}).copy(), false, false},   // ends at the wall
                 {GLine({20.1, -5, 0}, {20.1, 5, 0}).copy(), false, false},
                 {GLine({0, 0, 10}, {20, 0, 10}).copy(), true, false},  // above the wall
                 {makeArc(50.2, 1.4, 3).copy(), false, true},
                 {makeArc(50, 1.5, 6.2).copy(), false, false}};
    for (const auto& [curve, isOnUpper, isTold] : cases) {
        EXPECT_EQ(
            isToldAfter([&, &curve = curve, isOnUpper = isOnUpper] { addWall(*curve, isOnUpper ? upper : floor); }),
            isTold)
            << &curve - &cases[0].curve;
        // Each case must meet only the two walls drawn above, so the test stops if its wall cannot
        // be removed.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

TEST_F(OverlappingWallsTest, WallsThatComeToOverlapWarn) {
    VWall *wall = nullptr, *above = nullptr, *beside = nullptr;
    change([&] {
        wall = addWall(GLine({0, 0, 0}, {20, 0, 0}));
        beside = addWall(GLine({3, 0.5, 0}, {8, 0.5, 0}));
        above = addWall(GLine({0, 0, 10}, {20, 0, 10}), upper);
    });
    // The upper wall now starts at 9 and the lower one still ends at 10. The wall beside only
    // touches them, so one pair overlaps.
    EXPECT_TRUE(isToldAfter([&] { upper->setElevation_(9); }));
    EXPECT_FALSE(isToldAfter([&] {
        transformElements(&doc, {wall->getId(), above->getId()}, Trf::translation({0, 30, 0}));
    })) << "they did before";
    // Follows the moved wall, so that the two touch along their sides again.
    change([&] { transformElements(&doc, {beside->getId()}, Trf::translation({0, 30, 0})); });
    EXPECT_TRUE(isToldAfter([&] {
        // Without this wall, only one pair can overlap. At a width of 0.8, the remaining walls
        // reach 0.4 to each side of curves that are 0.5 apart, so they share 0.3.
        doc.deleteElementAndChildren(above->getId());
        CompoundStructure layers = doc.getElementAs<BasicWallType>(type)->getCompoundStructure();
        layers.getLayersForWrite()[0].m_width = 0.8;
        doc.getElementAs<BasicWallType>(type)->setCompoundStructure(layers);
    }));
}

// The copy is joined to what it meets, including the side of its original.
TEST_F(OverlappingWallsTest, ACopyThatOverlapsItsJoinedOriginalWarns) {
    VWall* wall = nullptr;
    change([&] {
        wall = addWall(GLine({0, 0, 0}, {20, 0, 0}));
        addWall(GLine({20, 0, 0}, {20, 10, 0}));
        autoJoin(&doc, true, {});
    });
    // The copy spans x from 3 to 23 and shares 3 to 20 with its original. It also runs across the
    // start of the wall at x = 20, yet only one message is expected.
    EXPECT_TRUE(isToldAfter([&] {
        kvo::Map<ElementId, ElementId> copies;
        copyElementsInPlace(&doc, nullptr, {wall->getId()}, &copies);
        transformElements(&doc, {copies.at(wall->getId())}, Trf::translation({3, 0, 0}));
    }));
}

}  // namespace
