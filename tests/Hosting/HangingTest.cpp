// Components attached to nothing: a sign and a lamp whose wall and ceiling were deleted, and a ledge placed in mid-air.
#include "Pictal/GArc.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "tests/Instances/FurnishedProject.h"

#include <gmock/gmock.h>

namespace {

// Each test starts with four components that have no host. The constructor places them and deletes
// the walls and the ceiling in a second transaction. The pointers remain in use after that, so the
// components have to outlive their hosts. The positions in expectAll repeat those of the
// constructor and must be changed along with them.
struct HangingTest : FurnishedProject {
    Level* upper = nullptr;
    FamilyInstance *sign = nullptr, *lamp = nullptr, *onRound = nullptr, *ledge = nullptr;

    HangingTest() {
        const FamilySymbol* signs = addSocketFamily();
        const FamilySymbol* ledges = addFamily("Ledge", OST_GenericModel, [&](Family* family) {
            // This is why the ledge is placed between two points with placeAlong. It is given no
            // host, so the deletion below takes nothing from it.
            family->setCurveBased(true);
            addBlock({0, 0, 0}, {1, 0.2, 0.1});
        });
        kvo::Set<ElementId> hosts;
        change([&] {
            upper = addLevel(10);
            const ElementId layers = addLayers(0.5);
            const VWall* wall = addWall({0, 2, 0}, {9, 2, 0}, layers, 8);
            // The arc has a radius of 5 and the wall is 0.5 thick, so the inner face is at 4.75,
            // where `onRound` is placed. In the same way the straight wall along y = 2 has its
            // face at 1.75.
            const VWall* round = makeNewWall(WallClass::Basic, &doc, GArc({20, 0, 0}, {1, 0, 0}, {0, 1, 0}, 5, 0, 2),
                                             layers, floor->getId(), 8);
            Ceiling* ceiling = Ceiling::create(
                &doc, layers, addSketch(addSketchPlane(floor), {{0, 0, 0}, {9, 0, 0}, {9, 5, 0}, {0, 5, 0}}));
            ceiling->setHeightAboveLevel(7.5);
            sign = put(Drawing::place(signs, {3, 1.75, 5}, wall));
            lamp = put(Drawing::place(signs, {3, 3, 7.5}, ceiling));
            onRound = put(Drawing::place(signs, {20, 4.75, 4}, round));
            ledge = put(placeAlong(ledges, {1, -3, 4}, {3, -3, 4}));
            hosts = {wall->getId(), round->getId(), ceiling->getId()};
        });
        change([&] { doc.deleteElementsAndChildren(hosts); });
    }
    static FamilyInstance* put(Element* element) { return asKindOf<FamilyInstance>(element); }
    kvo::Set<ElementId> all() const { return {sign->getId(), lamp->getId(), onRound->getId(), ledge->getId()}; }
    // The offset counts from the places in the constructor, not from where the components were
    // last.
    void expectAll(const ADocument& document, const XYZ& way) const {
        expectAt(in(document, sign), XYZ(3, 1.75, 5) + way);
        expectAt(in(document, lamp), XYZ(3, 3, 7.5) + way);
        expectAt(in(document, onRound), XYZ(20, 4.75, 4) + way);
        expectAt(in(document, ledge), XYZ(1, -3, 4) + way);
    }
    // Checks the places with and without the change. The change is in force afterwards, so the
    // `from` of the next call has to be the `to` of this one.
    template <class Work>
    void expectMoved(const XYZ& from, const XYZ& to, Work work) {
        changeAndBack(work, [&](const ADocument& document, bool isMoved) { expectAll(document, isMoved ? to : from); });
    }
};

}  // namespace

TEST_F(HangingTest, UnattachedComponentsMoveWithTheirStorey) {
    const ElementId level = floor->getId();
    // The height is an absolute elevation: going from 1.5 to 0.5 lowers the components by 1.
    const auto raise = [&](double height) {
        return [=, this] { doc.getElementAs<Level>(level)->setElevation_(height); };
    };
    expectMoved({0, 0, 0}, {0, 0, 1.5}, raise(1.5));
    expectMoved({0, 0, 1.5}, {1, 2, 1}, [&] { transformElements(&doc, all(), Trf::translation({1, 2, -0.5})); });
    expectMoved({1, 2, 1}, {1, 2, 0}, raise(0.5));
    // The level and its components move together, but the rise of 1 may count only once: they go
    // from 0 to 1 and not to 2.
    expectMoved({1, 2, 0}, {1, 3, 1}, [&] {
        kvo::Set<ElementId> ids = all();
        ids.insert(level);
        transformElements(&doc, ids, Trf::translation({0, 1, 1}));
    });
    // The components don't belong to this level, so they have to stay.
    change([&] { upper->setElevation_(12); });
    expectAll(doc, {1, 3, 1});
}

TEST_F(HangingTest, CopiesOnAnotherStoreyFollowItsLevel) {
    Arr<ElementId> copies;
    change([&] {
        copyToClipboard(&doc, nullptr, {sign->getId(), lamp->getId(), onRound->getId(), ledge->getId()});
        PasteOptions options;
        // The copies are 10 higher, so the heights 5, 7.5, 4 and 4 become 15, 17.5, 14 and 14.
        // They get the upper level, which is itself at 10.
        options.trf = Trf::translation({0, 0, 10});
        options.levelId = upper->getId();
        EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &copies), Err_Success);
    });
    const auto expectCopies = [&](double rise) {
        std::vector<double> heights;
        for (const ElementId id : copies)
            if (const auto* copy = doc.getElementAs<FamilyInstance>(id))
                heights.push_back(copy->getTrf().getOrigin().z);
        // The order of the pasted elements isn't relied on, hence the unordered comparison.
        EXPECT_THAT(heights, testing::UnorderedElementsAre(
                                 testing::DoubleNear(15 + rise, 1e-9), testing::DoubleNear(17.5 + rise, 1e-9),
                                 testing::DoubleNear(14 + rise, 1e-9), testing::DoubleNear(14 + rise, 1e-9)));
    };
    expectCopies(0);
    // Moves the originals, as the last check shows, but not the copies, which follow the upper
    // level.
    change([&] { floor->setElevation_(1); });
    expectCopies(0);
    change([&] { upper->setElevation_(12); });
    expectCopies(2);
    expectAll(doc, {0, 0, 1});
}

TEST_F(HangingTest, DetachedSignsCanBeRotatedAndMirrored) {
    Outline before, after;
    ASSERT_TRUE(onRound->getBBox(&before));
    // The sign is 10 and 4.75 away from the axis in x and y. A quarter turn makes that -4.75 and
    // 10, which gives {5.25, 10}.
    change([&] { rotateElements(&doc, {onRound->getId()}, GLine({10, 0, 0}, {10, 0, 1}), M_PI / 2); });
    expectAt(onRound, {5.25, 10, 4});
    ASSERT_TRUE(onRound->getBBox(&after));
    // The turn maps x to 10 - y and y to x - 10, so the new lowest x comes from the old highest y.
    // The box shows that the shape was turned and not just its origin.
    EXPECT_NEAR(after.getMin().x, 10 - before.getMax().y, 1e-9);
    EXPECT_NEAR(after.getMin().y, before.getMin().x - 10, 1e-9);
    change([&] { mirrorElements(&doc, {onRound->getId()}, Plane({1, 0, 0}, {0, 0, 0})); });
    Outline mirrored;
    ASSERT_TRUE(onRound->getBBox(&mirrored));
    EXPECT_NEAR(mirrored.getMin().x, -after.getMax().x, 1e-9);
    EXPECT_NEAR(mirrored.getMin().y, after.getMin().y, 1e-9);
    EXPECT_NEAR(mirrored.getMin().z, after.getMin().z, 1e-9);
}
