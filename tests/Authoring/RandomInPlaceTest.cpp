// A shelf is drawn on a wall, opened, changed, finished, turned, mirrored, saved and undone in random order.
#include "Formex/Plane.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "tests/Authoring/Building.h"

#include <algorithm>
#include <random>

namespace {

// Applies 25 random steps for each of four seeds to one wall and the shelf drawn on it, and checks
// after each step that the two still touch. While the family is open, the board inside it is
// measured, otherwise the placed shelf. Each seed ends with a check of the reopened document and
// with undoing its steps, because the next seed continues in the same document.
struct RandomInPlaceTest : Building {
    VWall* wall = nullptr;
    ElementId shelf, board;

    RandomInPlaceTest() {
        change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
        shelf = drawShelf(wall, &board)->getId();
    }
    bool isOpen() const { return doc.getOwnerFamilyId().isValid(); }
    // The shelf must touch its wall, whether its family is open or not.
    void expectShelfOnWall(const ADocument& building) const {
        const Outline face = boxOf(building.getElement(wall->getId()));
        const bool open = building.getOwnerFamilyId().isValid();
        const Outline own = boxOf(building.getElement(open ? board : shelf));
        // The wall runs along X or Y, and the shelf may be on either side.
        const XYZ before = own.getMin() - face.getMax(), behind = face.getMin() - own.getMax();
        // The largest of the four signed gaps is the distance between the boxes: positive if
        // apart, negative if they overlap. With a wall up to y = 0.5 and a shelf from y = 0.5,
        // before.y is 0 and the others are negative.
        EXPECT_NEAR(std::max({before.x, before.y, behind.x, behind.y}), 0.0, 1e-6);
    }
    void turnOrMirrorBoth(unsigned how) {
        const kvo::Set<ElementId> both{wall->getId(), shelf};
        change([&] {
            // A multiple of 3 mirrors, and its parity picks the plane; other values turn by 90 or
            // 180 degrees. So 3 mirrors at x = 3, and 5 turns by 180 degrees.
            if (how % 3 == 0)
                mirrorElements(&doc, both, Plane(how % 2 ? XYZ(1, 0, 0) : XYZ(0, 1, 0), XYZ(3, 4, 0)));
            else
                rotateElements(&doc, both, GLine(XYZ(3, 4, 0), XYZ(3, 4, 1)), M_PI / 2 * (how % 3));
        });
    }
};

TEST_F(RandomInPlaceTest, AShelfStaysOnItsWallThroughRandomEdits) {
    for (unsigned seed = 0; seed < 4; ++seed) {
        std::mt19937 random(seed);
        const int numBefore = doc.getTransactions().getNumUndoSteps();
        const size_t numElements = doc.getAllElementIds().size();
        for (int step = 0; step < 25 && !HasFailure(); ++step) {
            switch (random() % 6) {
                case 0:
                    change([&] { move(wall, {0, double(random() % 5) - 2, 0}); });
                    break;
                case 1:
                    // The cast gives both branches the type void, as the conditional operator
                    // needs here.
                    isOpen() ? void(finish(doc)) : open(doc, shelf);
                    break;
                case 2:
                    if (isOpen())
                        change([&] {
                            auto* form = doc.getElementAs<ExtrusionElem>(board);
                            // Keeps the sign, so the board stays on its side of the sketch. Its
                            // depth becomes 0.5, 1, 1.5 or 2.
                            form->setEndParam(1, (form->getEndParam(1) < 0 ? -0.5 : 0.5) * (1 + random() % 4));
                        });
                    break;
                case 3:
                    // Stops at the count from before this seed, so the wall and the shelf
                    // themselves are not undone.
                    if (doc.getTransactions().getNumUndoSteps() > numBefore)
                        doc.getTransactions().undo();
                    break;
                case 4:
                    doc.getTransactions().redo();
                    break;
                case 5:
                    if (!isOpen())
                        turnOrMirrorBoth(random());
                    break;
            }
            expectShelfOnWall(doc);
        }
        expectShelfOnWall(*reopen());
        while (doc.getTransactions().getNumUndoSteps() > numBefore)
            ASSERT_TRUE(doc.getTransactions().undo());
        // Undoing must also close a family that was left open, and restore the number of elements.
        EXPECT_FALSE(isOpen());
        EXPECT_EQ(EditModeMgr::getDepth(&doc), 0);
        EXPECT_EQ(doc.getAllElementIds().size(), numElements);
        ASSERT_FALSE(HasFailure()) << seed;
    }
}

}  // namespace
